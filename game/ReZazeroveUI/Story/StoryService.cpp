/*
 * Wraps one narrative story and guards it against calls that come at the wrong moment. Loading
 * builds a new Story from a document and binds the built-in functions to it; Continue and
 * GetCurrentChoices then pass its texts through localisation. Two counters carry the safeguards:
 * session tells callers that the story was swapped, and choicesGeneration tells whether fetched
 * choices still match the story's position. Functions called by a story run inside Continue and
 * may unload it.
 */
#include "ReZazeroveUI/Story/StoryService.h"

#include <algorithm>

#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Story/StorySystemSettingsSO.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "narrative/Sealed.h"
#include "narrative/Story.h"

namespace ReZazerove {

using narrative::Story;

StoryService::DocumentRef StoryService::LoadStory(const std::string& storyId, const std::string& scriptText) {
    if (scriptText.empty()) return Log::Error("StoryService.LoadStory: scriptText 为空，storyId={}", storyId), nullptr;
    std::string error;
    DocumentRef document = narrative::Document::Read(scriptText, error);
    if (document) return LoadStory(storyId, document), document;
    Log::Error("StoryService.LoadStory: 剧情文档无法读取 storyId={} 开头={}: {}", storyId,
               FirstCharacters(scriptText, 200), error);
    Unload();
    return nullptr;
}

void StoryService::LoadStory(const std::string& storyId, DocumentRef document) {
    Unload();
    // The id is captured by value, so messages keep the right name whatever currentStoryId
    // becomes.
    currentStory = std::make_shared<Story>(std::move(document), [storyId](auto trouble, const std::string& message) {
        Log::Write(trouble == Story::Trouble::Warning ? Severity::Warning : Severity::Error,
                   "[Narrative] " + storyId + " " + message);
    });
    currentStoryId = storyId;
    localizationSuppressed = std::ranges::count(currentStory->GlobalTags(), LocalizationOffTag) > 0;
    if (localizationSuppressed)
        Log::Info("[StoryService] 剧情 {} 已关闭多语言（localization:off），文本直接显示原文。", storyId);
    // Binding needs currentStory to be set already, since BindExternalFunction does nothing
    // without one. Bindings belong to the Story object, so callers have to add theirs again after
    // every load.
    BindAction("grant_reward", &StoryService::GrantReward);
    BindAction("ui_load", &StoryService::LoadPanel);
}

void StoryService::StartStory(const std::string& savedStateJson) {
    if (!currentStory) return Log::Warning("StoryService.StartStory: 未加载故事，请先 LoadStory。");
    // An empty or rejected state leaves the story where it stands; nothing here rewinds it.
    LoadState(savedStateJson);
}

void StoryService::Unload() {
    currentStory.reset();
    currentStoryId.clear();
    localizationSuppressed = false;
    ++session;
    // Choices fetched from the old story thereby count as expired in the next one.
    ++choicesGeneration;
}

// ---- Lines and choices

bool StoryService::CanContinue() const {
    return currentStory && currentStory->CanContinue();
}

StoryLineResult StoryService::Continue() {
    if (!CanContinue()) return {};
    ++choicesGeneration;
    const auto story = currentStory;  // a function that it calls may unload it
    const Story::Line line = story->Continue();
    // The local pointer keeps the old story alive, so a new one cannot get the same address and
    // the comparison is reliable. The line of a replaced story is dropped.
    if (story != currentStory) return {};
    return {.Text = Localized(line.text), .Tags = {line.tags.begin(), line.tags.end()}};
}

std::string StoryService::Localized(std::string_view text) const {
    if (!localizationModule || localizationSuppressed || IsBlank(text)) return std::string(text);
    // The trimmed source text is itself the key. " Hello " is looked up as "Hello" and, if nothing
    // is found, shown as "Hello"; with localisation off it keeps its spaces.
    std::string found = localizationModule->GetText(Trim(text));
    return found.empty() ? std::string(Trim(text)) : found;
}

std::vector<StoryChoice> StoryService::GetCurrentChoices() {
    std::vector<StoryChoice> choices;
    if (!currentStory) return choices;
    // Fetching is what makes an index valid: ChooseChoiceIndex accepts one only while this stamp
    // equals the current generation.
    lastGetChoicesGeneration = choicesGeneration;
    for (const narrative::Choice& choice : currentStory->Choices())
        choices.push_back({static_cast<int32_t>(choices.size()), Localized(choice.text), choice.tags});
    return choices;
}

bool StoryService::ChooseChoiceIndex(int32_t index) {
    if (!currentStory) return false;
    // If choices were fetched at generation 4 and Continue has since made it 5, the index may mean
    // another branch and is refused.
    if (choicesGeneration != lastGetChoicesGeneration) {
        Log::Warning(
            "StoryService.ChooseChoiceIndex: 选项已过期（获取选项后 Continue 被调用），"
            "generation={} vs lastGet={}，索引可能不一致",
            choicesGeneration, lastGetChoicesGeneration);
        return false;
    }
    // The sign is tested before the cast, which would turn -1 into a huge index.
    if (index >= 0 && currentStory->Choose(static_cast<size_t>(index))) return true;
    Log::Warning("StoryService.ChooseChoiceIndex: 索引越界 index={}，choices={}", index,
                 currentStory->Choices().size());
    return false;
}

// ---- Where the story stands

std::string StoryService::SaveState() const {
    return currentStory ? currentStory->SaveState() : "";
}

std::string StoryService::StateHash() const {
    return std::to_string(currentStory ? narrative::Checksum(SaveState()) : 0);
}

bool StoryService::LoadState(const std::string& stateJson) {
    if (!currentStory || stateJson.empty()) return false;
    std::string error;
    if (!currentStory->LoadState(stateJson, error)) return Log::Error("StoryService.LoadState: {}", error), false;
    // Fetched choices expire, but the session stays, so StoryModule has to clear its pending end
    // itself.
    ++choicesGeneration;
    return true;
}

std::string StoryService::GetCurrentNodePath() const {
    return currentStory ? currentStory->CurrentPath() : "";
}

std::string StoryService::GetPreviousNodePath() const {
    return currentStory ? currentStory->PreviousPath() : "";
}

std::vector<std::string> StoryService::GetGlobalTags() const {
    return currentStory ? currentStory->GlobalTags() : std::vector<std::string>();
}

int32_t StoryService::GetNodeVisitCount(const std::string& nodePath) const {
    return currentStory ? currentStory->Visits(nodePath) : 0;
}

// ---- Functions that stories call

void StoryService::BindExternalFunction(const std::string& name, IStoryModule::Function function) {
    if (!currentStory) return;
    currentStory->Bind(name, [function = std::move(function)](std::span<const narrative::Value> values) {
        std::vector<std::string> arguments;
        for (const narrative::Value& value : values) arguments.push_back(narrative::ToText(value));
        // Functions deal in text only: arguments are turned into strings, and the returned string
        // is parsed back into a story value.
        return narrative::ParseLiteral(function(arguments));
    });
}

void StoryService::UnbindExternalFunction(const std::string& name) {
    if (currentStory) currentStory->Unbind(name);
}

void StoryService::BindAction(const std::string& name, void (StoryService::*action)(const std::string&)) {
    BindExternalFunction(name, [this, action](const std::vector<std::string>& arguments) {
        (this->*action)(arguments.at(0));
        return std::string();
    });
}

void StoryService::GrantReward(const std::string& rewardId) {
    // Filled before publishing, so the log still names the right node and story if a listener
    // unloads it.
    const StoryRewardEvent reward{rewardId, GetCurrentNodePath(), currentStoryId};
    SignalBus::Publish(reward);
    Log::Info("StoryService: grant_reward 触发 rewardId={} node={} story={}", rewardId, reward.NodePath,
              reward.StoryId);
}

void StoryService::LoadPanel(const std::string& panelKey) {
    UIManager* panels = UIManager::Instance();
    if (!panels) return Log::Error("[StoryService] ui_load: UIManager.Instance 为 null");
    // Copied because opening the panel may change the loaded story.
    const std::string storyId = currentStoryId;
    panels->LoadPanel(panelKey);
    Log::Info("StoryService: ui_load 触发 panelKey={} story={}", panelKey, storyId);
}

}  // namespace ReZazerove
