#pragma once
#include <map>

#include "ReZazeroveUI/Story/StoryService.h"

namespace ReZazerove {

// Finds stories, keeps what it has read of them, and tells on the signal bus what the loaded one says.
class StoryModule final : public IStoryModule {
public:
    // Both may be missing. A registered localisation module takes the place of the given one.
    StoryModule(std::shared_ptr<IStoryAssetProvider> provider, ILocalizationModule* localization)
        : service(localization), assetProvider(std::move(provider)) {}

    int MaxLinesPerPump = 1;             // published after a start or a choice; 0: all up to the next choice or the end
    bool RequireExtraClickToEnd = true;  // the last line stays until one more Continue

    ModuleMetadata Metadata() const override;
    void OnInit(IServiceContainer& container) override;
    void OnExitGame() override { service.Unload(); }
    void OnDestroyModule() override;

    bool IsReady() const override { return !loadedStories.empty() || service.HasStory(); }
    bool IsStoryRunning() const override { return service.HasStory(); }
    std::string CurrentStoryId() const override { return service.CurrentStoryId(); }
    bool LoadStory(const std::string& storyId) override;
    bool StartStory(const std::string& storyId, const std::string& savedStateJson = {}) override;
    void SetOwner(Object* newOwner) override;
    Object* Owner() const override;

    StoryLineResult Continue() override;
    bool CanContinue() const override { return service.CanContinue(); }
    bool IsEndPending() const override { return endPendingIn == service.Session(); }
    std::vector<StoryChoice> GetCurrentChoices() override { return service.GetCurrentChoices(); }
    void ChooseChoiceIndex(int32_t index) override;

    std::string SaveState() const override { return service.SaveState(); }
    bool LoadState(const std::string& stateJson) override;
    std::string GetCurrentNodePath() const override { return service.GetCurrentNodePath(); }
    std::string GetPreviousNodePath() const override { return service.GetPreviousNodePath(); }
    std::string GetLocalizationPackKey(const std::string& storyId) const override {
        return storyId.empty() ? "" : "story";
    }
    std::vector<std::string> GetGlobalTags() const override { return service.GetGlobalTags(); }
    int32_t GetNodeVisitCount(const std::string& nodePath) const override {
        return service.GetNodeVisitCount(nodePath);
    }

    void BindExternalFunction(const std::string& name, Function function) override {
        service.BindExternalFunction(name, std::move(function));
    }
    void UnbindExternalFunction(const std::string& name) override { service.UnbindExternalFunction(name); }

    void StopStory(bool publishEnded) override;
    bool Tick() override;

private:
    void Pump(int mostLines);
    void PresentChoicesOrEnd();
    bool PresentChoices();
    void FireEnd();

    StoryService service;
    std::shared_ptr<IStoryAssetProvider> assetProvider;
    std::map<std::string, StoryService::DocumentRef> loadedStories;
    // Both hold for one session of the service, so that neither outlives its story.
    std::optional<uint32_t> endPendingIn, ownedIn;
    AnyRef owner;
};

}  // namespace ReZazerove
