#pragma once
#include <memory>
#include <string>
#include <vector>

#include "ReZazerove/Contracts/IStoryModule.h"

namespace engine::narrative {
struct Document;
class Story;
}  // namespace engine::narrative

namespace ReZazerove {

class ILocalizationModule;

// The story module's hand on the engine's runtime: one loaded story, its texts in the player's language, its troubles
// in the log. Without a story every question has an empty answer.
class StoryService {
public:
    using DocumentRef = std::shared_ptr<const narrative::Document>;
    explicit StoryService(ILocalizationModule* localization) : localizationModule(localization) {}
    void SetLocalizationModule(ILocalizationModule* localization) { localizationModule = localization; }

    // The document, for further loads; none when the text is empty (the loaded story stays) or damaged (it goes).
    DocumentRef LoadStory(const std::string& storyId, const std::string& scriptText);
    void LoadStory(const std::string& storyId, DocumentRef document);
    void StartStory(const std::string& savedStateJson);
    void Unload();
    bool HasStory() const { return currentStory != nullptr; }
    const std::string& CurrentStoryId() const { return currentStoryId; }
    // Another number after every load and unload: listeners and called functions may replace the story at any time.
    uint32_t Session() const { return session; }

    bool CanContinue() const;
    StoryLineResult Continue();
    std::vector<StoryChoice> GetCurrentChoices();
    bool ChooseChoiceIndex(int32_t index);

    std::string SaveState() const;
    std::string StateHash() const;
    bool LoadState(const std::string& stateJson);
    std::string GetCurrentNodePath() const;
    std::string GetPreviousNodePath() const;
    std::vector<std::string> GetGlobalTags() const;
    int32_t GetNodeVisitCount(const std::string& nodePath) const;

    void BindExternalFunction(const std::string& name, IStoryModule::Function function);
    void UnbindExternalFunction(const std::string& name);

private:
    std::string Localized(std::string_view text) const;
    void BindAction(const std::string& name, void (StoryService::*action)(const std::string&));
    void GrantReward(const std::string& rewardId);
    void LoadPanel(const std::string& panelKey);

    ILocalizationModule* localizationModule;  // lives as long as the application; none leaves texts as they are
    std::shared_ptr<narrative::Story> currentStory;
    std::string currentStoryId;
    bool localizationSuppressed = false;
    uint32_t session = 0;
    int choicesGeneration = 0, lastGetChoicesGeneration = 0;
};

}  // namespace ReZazerove
