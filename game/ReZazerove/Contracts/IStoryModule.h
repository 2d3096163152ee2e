#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/GameModule.h"

namespace ReZazerove {

// One line of a story, in the present language unless it says otherwise. Without text and tags it is no line at all.
struct StoryLineResult {
    std::string Text;
    std::vector<std::string> Tags;
    bool IsLocalizationKey = false;
    bool IsEmpty() const { return Text.empty() && Tags.empty(); }
};
struct StoryChoice {
    int32_t Index = 0;  // for ChooseChoiceIndex
    std::string Text;
    std::vector<std::string> Tags;
    bool IsLocalizationKey = false;
};

// Where a story stands, in the shape in which it would be stored.
struct StoryStateDTO {
    std::string storyId, stateJson, currentNodePath;
    std::map<std::string, int32_t> visitedNodes;
    std::map<std::string, std::string> variables;
    int64_t updatedAt = 0;
};

struct StoryLinePresentedSignal {
    std::string StoryId;
    StoryLineResult Line;
};
struct StoryChoicesPresentedSignal {
    std::string StoryId;
    std::vector<StoryChoice> Choices;
};
struct StoryEndedSignal {
    std::string StoryId;
};
// Just before a choice is applied.
struct StoryChoiceRequest {
    std::string StoryId;
    int32_t ChoiceIndex;
    std::string CurrentNodePath, StateJsonHash;
};
// A story has called its function "grant_reward"; nothing is granted by that.
struct StoryRewardEvent {
    std::string RewardId, NodePath, StoryId;
};

// Where compiled stories come from.
class IStoryAssetProvider {
public:
    virtual ~IStoryAssetProvider() = default;
    virtual std::optional<std::string> LoadStoryAsset(const std::string& storyId) = 0;
};

// Runs one story at a time, line by line, and tells what happens on the signal bus. Stories are known by their titles.
class IStoryModule : public IGameModule {
public:
    virtual bool IsReady() const = 0;
    virtual bool IsStoryRunning() const = 0;  // from its load until it is stopped or replaced, also after its end
    virtual std::string CurrentStoryId() const = 0;
    virtual bool LoadStory(const std::string& storyId) = 0;  // from its beginning; false when it is missing or damaged
    // Also publishes the first line.
    virtual bool StartStory(const std::string& storyId, const std::string& savedStateJson = {}) = 0;

    // Who drives the loaded story. Every load and stop, and the owner's own end, leave it without one: so a driver can
    // tell that its story was taken away, and a clean-up that nobody will miss it.
    virtual void SetOwner(Object* owner) = 0;
    virtual Object* Owner() const = 0;

    // The next line, for the caller alone. Before it returns, choices or the end that follow are published.
    virtual StoryLineResult Continue() = 0;
    virtual bool CanContinue() const = 0;
    virtual bool IsEndPending() const = 0;  // over, but for one more Continue
    virtual std::vector<StoryChoice> GetCurrentChoices() = 0;
    // An index that is not among the choices last read is refused, and the open choices are published again.
    virtual void ChooseChoiceIndex(int32_t index) = 0;

    virtual std::string SaveState() const = 0;                 // empty when no story is loaded
    virtual bool LoadState(const std::string& stateJson) = 0;  // all or nothing
    virtual std::string GetCurrentNodePath() const = 0;
    virtual std::string GetPreviousNodePath() const = 0;
    virtual std::string GetLocalizationPackKey(const std::string& storyId) const = 0;
    virtual std::vector<std::string> GetGlobalTags() const = 0;
    virtual int32_t GetNodeVisitCount(const std::string& nodePath) const = 0;

    // Functions that the loaded story may call. They go with it.
    using Function = std::function<std::string(const std::vector<std::string>& arguments)>;
    virtual void BindExternalFunction(const std::string& name, Function function) = 0;
    virtual void UnbindExternalFunction(const std::string& name) = 0;

    virtual void StopStory(bool publishEnded) = 0;
    virtual bool Tick() = 0;  // publishes one line; whether more can follow
};

}  // namespace ReZazerove
