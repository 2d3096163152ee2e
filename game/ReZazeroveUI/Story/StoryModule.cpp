/*
 * Drives one story at a time and reports its progress as signals. A load takes the document from
 * the cache or the asset provider, a start pumps the first lines, and from then on Continue, Tick
 * or a choice moves the story forward. Continue hands its line back to the caller, while Pump
 * publishes lines; both then present choices or deal with the end. Any publish or story function
 * may swap the story, so the service's session number is compared before going on.
 */
#include "ReZazeroveUI/Story/StoryModule.h"

#include <climits>

#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace ReZazerove {

ModuleMetadata StoryModule::Metadata() const {
    return ModuleMetadata::Of<StoryModule>().Provides<IStoryModule>().Optionally<ILocalizationModule>();
}

void StoryModule::OnInit(IServiceContainer& container) {
    if (auto* localization = container.Resolve<ILocalizationModule>()) service.SetLocalizationModule(localization);
}

void StoryModule::OnDestroyModule() {
    service.Unload();
    loadedStories.clear();
}

// ---- Loading, starting and stopping

bool StoryModule::LoadStory(const std::string& storyId) {
    if (storyId.empty()) return false;
    // A cached document still goes through service.LoadStory, so loading the current story again
    // restarts it in a new session.
    if (const auto known = loadedStories.find(storyId); known != loadedStories.end())
        return service.LoadStory(storyId, known->second), true;
    if (!assetProvider)
        return Log::Warning("StoryModule.LoadStory: 无 assetProvider，无法加载 storyId={}", storyId), false;
    const auto scriptText = assetProvider->LoadStoryAsset(storyId);
    if (!scriptText) return Log::Warning("StoryModule.LoadStory: 未找到故事资源 storyId={}", storyId), false;
    try {
        const auto document = service.LoadStory(storyId, *scriptText);
        // Only a readable document is kept; after a failure the next load asks the provider again.
        if (document) loadedStories.emplace(storyId, document);
        return document != nullptr;
    } catch (const std::exception& error) {
        Log::Error("[StoryModule] service.LoadStory 异常 storyId={}: {}", storyId, error.what());
        return false;
    }
}

bool StoryModule::StartStory(const std::string& storyId, const std::string& savedStateJson) {
    // A story that is already loaded is not loaded again, so it keeps its position and its bound
    // functions. To play it from the top, call LoadStory first.
    if (storyId.empty() || (storyId != service.CurrentStoryId() && !LoadStory(storyId))) return false;
    service.StartStory(savedStateJson);
    endPendingIn.reset();
    Log::Info(Format("StoryModule.StartStory: storyId={0} hasSave={1}", storyId, !savedStateJson.empty()));
    Pump(MaxLinesPerPump);
    return true;
}

bool StoryModule::LoadState(const std::string& stateJson) {
    if (!service.LoadState(stateJson)) return false;
    endPendingIn.reset();
    return true;
}

void StoryModule::StopStory(bool publishEnded) {
    if (!service.HasStory()) return;
    // Unload clears the id, so it is copied for the signal. Listeners then find no story loaded
    // and may start another.
    const std::string storyId = service.CurrentStoryId();
    service.Unload();
    if (publishEnded) SignalBus::Publish(StoryEndedSignal{storyId});
    Log::Info(Format("[StoryModule] StopStory storyId={0} publishEnded={1}", storyId, publishEnded));
}

void StoryModule::SetOwner(Object* newOwner) {
    owner = AnyRef(service.HasStory() ? newOwner : nullptr);
    ownedIn = service.Session();
}

Object* StoryModule::Owner() const {
    return ownedIn == service.Session() && owner.Live() ? owner.Target() : nullptr;
}

// ---- Going on

StoryLineResult StoryModule::Continue() {
    if (IsEndPending()) return FireEnd(), StoryLineResult();
    const uint32_t session = service.Session();
    StoryLineResult line = service.Continue();
    // If the story was swapped during the call, whatever is loaded now has to present its own
    // choices or end.
    if (session == service.Session()) PresentChoicesOrEnd();
    return line;
}

void StoryModule::ChooseChoiceIndex(int32_t index) {
    SignalBus::Publish(
        StoryChoiceRequest{service.CurrentStoryId(), index, service.GetCurrentNodePath(), service.StateHash()});
    // Presenting again after a refusal also renews the service's record of fetched choices, so the
    // next valid tap is accepted.
    if (service.ChooseChoiceIndex(index))
        Pump(MaxLinesPerPump);
    else
        PresentChoices();  // and no line: a stray tap must not move the story on
}

bool StoryModule::Tick() {
    if (!service.CanContinue()) return false;
    Pump(1);
    return service.CanContinue();
}

void StoryModule::Pump(int mostLines) {
    const uint32_t session = service.Session();
    for (int left = mostLines == 0 ? INT_MAX : mostLines; left > 0 && service.CanContinue(); --left) {
        StoryLineResult line = service.Continue();
        if (line.IsEmpty()) break;
        SignalBus::Publish(StoryLinePresentedSignal{service.CurrentStoryId(), std::move(line)});
        // A listener may have loaded another story; without this check the loop would go on to
        // publish that one's lines.
        if (session != service.Session()) break;
    }
    if (session == service.Session()) PresentChoicesOrEnd();
}

void StoryModule::PresentChoicesOrEnd() {
    if (!service.HasStory() || service.CanContinue() || PresentChoices()) return;
    if (!RequireExtraClickToEnd) return FireEnd();
    endPendingIn = service.Session();
    Log::Info("StoryModule: 故事 '{}' 已到结尾，等待再次点击继续以结束。", service.CurrentStoryId());
}

bool StoryModule::PresentChoices() {
    std::vector<StoryChoice> choices = service.GetCurrentChoices();
    if (choices.empty()) return false;
    SignalBus::Publish(StoryChoicesPresentedSignal{service.CurrentStoryId(), std::move(choices)});
    return true;
}

void StoryModule::FireEnd() {
    // Cleared before publishing, so a listener that calls Continue does not fire the end twice.
    endPendingIn.reset();
    SignalBus::Publish(StoryEndedSignal{service.CurrentStoryId()});
}

}  // namespace ReZazerove
