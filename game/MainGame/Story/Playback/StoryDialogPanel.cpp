/*
 * Turns the signals of the story module into a staged conversation: text typed out, speaker,
 * portraits, background, items and choices. A presented line waits for a scene change if there is
 * one, then goes through TellLine, while choices wait until that line has been typed. Taps reach
 * HandleContinueClicked, which finishes the line or asks for the next, unless the click gate or a
 * stage line holds them off. Stage lines hide the conversation and go on by themselves in one
 * routine. ClearVisualState brings everything back to the start, and runs on entering, leaving and
 * being disabled.
 */
#include "MainGame/Story/Playback/StoryDialogPanel.h"

#include "MainGame/Core/Signals.h"
#include "MainGame/Guides/SingleClickGuide.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Story/Playback/Curtain.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Panels/Pictures.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Panels/Veil.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"
#include "ui/Motion.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {

REGISTER(StoryDialogPanel)

namespace {

constexpr float LineVolume = 0.3f, FarewellSeconds = 0.12f;

bool IsBehindDoor() {
    const SceneTransitionManager* scenes = SceneTransitionManager::Instance();
    return scenes && scenes->IsLoading();
}

}  // namespace

// ---- The panel's life

void StoryDialogPanel::OnStart() {
    bgSlot->loadChanged.Add({this, [this](StoryLoad change) { gate.Hear(StoryClickGate::Background, change); }});
    portraits->loadChanged.Add({this, [this](StoryLoad change) { gate.Hear(StoryClickGate::Portrait, change); }});
    // The button's place is only a position on screen; the story is answered with the Index that
    // the choice itself carries.
    choices->chosen.Add({this, [this](size_t place) { ChooseChoice(CurrentChoices[place].Index); }});
}

void StoryDialogPanel::OnEnter() {
    // Leaves both groups at alpha 1 through AbortHideConversation, so the zeros below have to come
    // after it.
    ClearVisualState();
    contentGroup->SetAlpha(0);  // until there is something to read
    shade->SetAlpha(0);
    storyId = StoryModule() ? StoryModule()->CurrentStoryId() : "";
    isSelectionGuideEligible = ILocalStorage::Current().GetInt(PREF_KEY_SELECTION_GUIDE) == 0;
}

// Whoever has talked leaves first, with his words: others, or he himself, may stand behind them.
Tween StoryDialogPanel::PlayCustomExitAnimation(Callback) {
    // The veil is given the shade's colour before the shade drops to 0 at once; the words then
    // fade on their own.
    if (hasShownFirstLine) Veil::TakeOver(shade->node.InSubtree<Image>()->color);
    shade->SetAlpha(0);
    return FadeTo(*contentGroup, 0, FarewellSeconds);
}

// Null while the panel is inactive or its slot holds no picture, so callers have to check.
const Node* StoryDialogPanel::Place() const {
    const auto& pictures = bgSlot->node.Children();
    return node.Active() && !pictures.empty() ? pictures.back() : nullptr;
}

// Asks for loading only, not for the moment after it: the panel is whole as soon as its pictures
// are in, even if taps are still held.
bool StoryDialogPanel::IsWhole() const {
    return hasShownFirstLine && !IsPlayingAnimation() && !gate.IsAssetLoading() && HasItsPictures(node);
}

void StoryDialogPanel::OnExit() {
    SingleClickGuide::Current().Cancel("剧情面板退出");
    // Has to come before ClearVisualState, which hides the very background that is copied here.
    if (Place()) Curtain::HoldCopy(*Place());
    ClearVisualState();
    if (std::exchange(isSelectionGuideEligible, false)) ILocalStorage::Current().SetInt(PREF_KEY_SELECTION_GUIDE, 1);
    if (auto* controller = ServiceContainer::Find<IStoryPlaybackController>()) controller->OnPanelClosed();
}

// Unlike OnExit, this neither marks the selection guide as done nor tells the controller that the
// panel has closed.
void StoryDialogPanel::OnDisabled() {
    SingleClickGuide::Current().Cancel("剧情面板禁用");
    ClearVisualState();
    StoryDialogPanelBase::OnDisabled();
}

void StoryDialogPanel::OnUpdate() {
    // The gate has no timer of its own: without this call neither its delay nor its timeout would
    // ever run out.
    gate.Update();
}

// Not while the story still waits for its pictures: nobody would be there.
void StoryDialogPanel::OnLateUpdate() {
    // The order of the two conditions matters: the flag is used up only once loading is over, so a
    // newcomer whose picture is late is not forgotten.
    if (!gate.IsAssetLoading() && std::exchange(isSomebodyNew, false)) bystanders.StepBack();
}

void StoryDialogPanel::ClearVisualState() {
    // The tasks are stopped before what they work on is emptied, or a waiting line could still
    // write into the cleared panel.
    opening.Stop();
    typewriter.Cancel();
    AbortHideConversation();
    HideLoadingProgress();
    DropChoices();
    showcase->HideAtOnce();
    dialogueText->SetText("");
    speakerNameText->node.SetActive(false);
    portraits->Clear();
    isSomebodyNew = false;
    bystanders.Return();
    bgSlot->Hide();
    // Comes after portraits and background are taken away, so that whatever they report on the way
    // is wiped as well.
    gate.Open();
    nextClickAllowedTime = 0;
    hasShownFirstLine = false;
}

bool StoryDialogPanel::IsCurrent(const std::string& id) const {
    return Running() && StoryModule() && id == StoryModule()->CurrentStoryId();
}

// A story that was stopped is no longer the module's when it says so.
void StoryDialogPanel::OnStoryEnded(const StoryEndedSignal& signal) {
    if (!Running() || signal.StoryId != storyId) return;
    // Stops what is under way but leaves text and pictures for the exit animation; OnExit clears
    // them.
    opening.Stop();
    typewriter.Cancel();
    AbortHideConversation();
    DropChoices();
    ClosePage();
}

// ---- Lines

void StoryDialogPanel::OnLinePresented(const StoryLinePresentedSignal& signal) {
    if (!IsCurrent(signal.StoryId)) return;
    storyId = signal.StoryId;
    // A line that still waits for the door is dropped in favour of the new one.
    opening.Stop();
    IsBehindDoor() ? void(opening = Start(TellOnceDoorIsOpen(signal))) : TellLine(signal);
}

// Its place is what the door to a scene opens on, or the scene, which is dark already.
Task StoryDialogPanel::TellOnceDoorIsOpen(StoryLinePresentedSignal signal) {
    if (!StoryLineRules::TryParseHideConversation(signal.Line.Tags)) shade->SetAlpha(1);
    UpdateBackground(signal.Line.Tags);
    co_await Until([] { return !IsBehindDoor(); });
    TellLine(signal);
}

void StoryDialogPanel::TellLine(const StoryLinePresentedSignal& signal) {
    const std::vector<std::string>& tags = signal.Line.Tags;
    const std::string text = ResolveStoryText(signal.Line.Text);
    const bool isContinue = StoryLineRules::ParseContinueTag(tags);
    const std::optional<float> hiddenSeconds = StoryLineRules::TryParseHideConversation(tags);
    const StorySpeaker speaker = StorySpeaker::Of(tags);
    LogLine(speaker, text, isContinue, hiddenSeconds.has_value());

    if (!hiddenSeconds) PlaySound("place", LineVolume);
    const int from = WriteText(text, isContinue);
    // A continued line is typed from where the old text ends; a stage line passes speed 0, for it
    // is to stand there whole.
    typewriter.Play(dialogueText.Get(), hiddenSeconds ? 0 : typewriterCharsPerSecond, from);
    if (hiddenSeconds)
        Log::Info("[StoryDialogPanel] 全显(hideConv)写入: isContinue={} textLen={}", isContinue, CharacterCount(text));
    LogTextState(hiddenSeconds ? "全显(hideConv)"
                               : fmt::format("逐字开始 from={} to={}", from, dialogueText->CharacterCount()));
    ShowSpeakerName(speaker);
    UpdateBackground(tags);
    // Only noted here; OnLateUpdate lets the bystanders step back once the pictures have loaded.
    if (speaker.Art() && !hiddenSeconds) isSomebodyNew = true;
    portraits->Show(speaker);
    showcase->HandleShowItemTag(tags);
    if (hiddenSeconds)
        StartHideConversation(*hiddenSeconds);
    else if (!hasShownFirstLine)
        FadeConversation(1, HideConvFadeOutDuration);
    // Set after the branch above, which needs to know whether this is the first line, and before
    // the signal, whose listeners may ask IsWhole.
    hasShownFirstLine = true;
    SignalBus::Publish(StoryLineDisplayedSignal{storyId, signal.Line});
}

// Returns how many of the characters were there before.
int StoryDialogPanel::WriteText(const std::string& text, bool isContinue) {
    const bool appends = isContinue && !dialogueText->text.empty();
    const int from = appends ? dialogueText->CharacterCount() : 0;
    dialogueText->SetText(appends ? dialogueText->text + "\n" + text : text);
    return from;
}

void StoryDialogPanel::ShowSpeakerName(const StorySpeaker& speaker) {
    const std::string name = speaker.Name();
    speaker.Label(*speakerNameText, name);
    LogSpeaker(speaker, name);
}

// A line without a bg tag keeps the picture, and so does one that names the current id, which
// spares a reload and another closed gate. An empty id is a value too and is passed on.
void StoryDialogPanel::UpdateBackground(StoryLineRules::Tags tags) {
    const std::optional<std::string> bgId = StoryLineRules::ParseBgTag(tags);
    if (bgId && *bgId != bgSlot->CurrentBgId()) bgSlot->Show(*bgId, LocalizationPackKey());
}

void StoryDialogPanel::HandleContinueClicked() {
    // With a cooldown of 0.15, a tap at 10.0 that completes the line makes one at 10.1 count for
    // nothing, while one at 10.2 moves on. A tap that the gate keeps away starts no cooldown.
    if (Now(Clock::Unscaled) < nextClickAllowedTime) return;
    if (IsInputGated()) return LogTapKeptAway();
    nextClickAllowedTime = Now(Clock::Unscaled) + clickCooldownSeconds;
    if (!IsTyping()) return AdvanceStory();
    typewriter.Skip();
    LogTextState("逐字跳过");
}

// ---- Stage lines: only the scene shows, then the story goes on by itself

void StoryDialogPanel::StartHideConversation(float seconds) {
    // Stored before the check below, because a routine already running finds its next stage line
    // here.
    stageSeconds = seconds;
    Log::Info("[StoryDialogPanel] hideConversation 启动: seconds={} firstLine={} textLen={} alpha={:.2f}", seconds,
              !hasShownFirstLine, dialogueText->CharacterCount(), contentGroup->Alpha());
    if (!Changes(isHideConversationActive, true)) return;  // the one before has led here, and goes on
    SetInputBlocked(true);
    hideRoutine = Start(HideConversationRoutine());
}

// As many as follow one another. On unscaled time: the panel is locked meanwhile, and a story may lie over a paused
// game.
Task StoryDialogPanel::HideConversationRoutine() {
    Log::Info("[StoryDialogPanel] hideConversation 步骤1-隐藏: firstLine={} textLen={}", !hasShownFirstLine,
              dialogueText->CharacterCount());
    // Skipped if nothing is visible, as when a story opens with a stage line.
    if (contentGroup->Alpha() > 0) co_await FadeConversation(0, HideConvFadeOutDuration);
    bystanders.Return();
    while (stageSeconds) {
        // Emptied before the wait, so that a value found afterwards belongs to a new stage line.
        // For stage lines of 1.5 and 2 seconds followed by talk, the loop waits 1.5, advances,
        // waits 2, advances, finds nothing and fades the conversation in.
        co_await Seconds(*std::exchange(stageSeconds, std::nullopt));
        LogWaitForPictures();
        // Waits out the moment after loading too, so a new background is seen before the story
        // moves on.
        co_await Until([this] { return !gate.IsResourceGated(); });
        // Where the story cannot go on by itself, the conversation returns at once and input is
        // freed; choices waiting for the stage line to end can then appear.
        if (!StoryModule()->CanContinue()) co_return AbortHideConversation();
        AdvanceStory();
        if (!isHideConversationActive) co_return;  // the story has ended
        Log::Info("[StoryDialogPanel] hideConversation 自动续行 -> textLen={}", dialogueText->CharacterCount());
    }
    // Input stays blocked until the words are fully back.
    co_await FadeConversation(1, HideConvFadeInDuration);
    AbortHideConversation();
}

// What the story lies over is in the light while nobody talks.
Tween StoryDialogPanel::FadeConversation(float alpha, float seconds) {
    const Color dark = shade->node.InSubtree<Image>()->color;
    // Scales the shade's own opacity by the panel's: an alpha of 200 at half fade counts as 100.
    const auto seen =
        static_cast<uint8_t>(group->Alpha() * static_cast<float>(dark.alpha));  // the panel may still fade in
    // Starts from the darker of the two values, so the shade does not drop before it fades in.
    if (alpha > 0) shade->SetAlpha(std::max(shade->Alpha(), Veil::GiveWay(dark.WithAlpha(seen))));
    FadeTo(*shade, alpha, seconds);
    // Both fades take equally long, so awaiting this one covers the shade as well.
    return FadeTo(*contentGroup, alpha, seconds);
}

// Also serves as a plain reset when no stage line is running: the conversation ends up fully
// visible either way.
void StoryDialogPanel::AbortHideConversation() {
    hideRoutine.Stop();
    stageSeconds.reset();
    // Unblocks only if a stage line had blocked, so the block is lifted once for each time it was
    // set.
    if (Changes(isHideConversationActive, false)) SetInputBlocked(false);
    for (const Ref<CanvasGroup>& part : {contentGroup, shade}) {
        // A fade left alive would overwrite the alpha set next.
        Tweens::Current().Kill(*part);
        part->SetAlpha(1);
    }
}

// ---- Choices

void StoryDialogPanel::OnChoicesPresented(const StoryChoicesPresentedSignal& signal) {
    if (!IsCurrent(signal.StoryId)) return;
    // A newer offer replaces one that has not been shown yet.
    pendingChoicesRoutine.Stop();
    pendingChoicesRoutine = Start(DeferChoicesRoutine(signal.Choices));
}

// They are announced before the line that leads to them.
Task StoryDialogPanel::DeferChoicesRoutine(std::vector<StoryChoice> offered) {
    // Without this frame the wait below could find the panel idle, before the line has even
    // arrived, and show the choices too early.
    co_await NextFrame();
    co_await Until([this] { return !opening.Running() && !IsTyping() && !isHideConversationActive; });
    CurrentChoices = std::move(offered);
    // Choices may come with no line before them; the content is then still at alpha 0 and they
    // would be invisible.
    if (!hasShownFirstLine) FadeConversation(1, HideConvFadeOutDuration);
    co_await choices->Show(CurrentChoices);
    // Show has ended by now, so the guide points at buttons that already take taps.
    if (isSelectionGuideEligible) SingleClickGuide::Current().Show(SELECTION_ANCHOR_ID);
}

void StoryDialogPanel::DropChoices() {
    // Stopped first, or the waiting routine could bring the buttons back after they were hidden.
    pendingChoicesRoutine.Stop();
    CurrentChoices.clear();
    choices->Hide();
}

// ---- Before the story

void StoryDialogPanel::ShowLoadingProgress() {
    loadingMask->SetActive(true);
    SetLoadingProgress(0);
}

void StoryDialogPanel::SetLoadingProgress(float progress) {
    loadingFillImage->SetFill(std::clamp(progress, 0.0f, 1.0f));
}

void StoryDialogPanel::HideLoadingProgress() {
    loadingMask->SetActive(false);
}

// ---- For the trace

void StoryDialogPanel::LogLine(const StorySpeaker& speaker, std::string_view text, bool isContinue,
                               bool isHidden) const {
    Log::Info(
        "[StoryDialogPanel] 行呈现: storyId={} speaker={} isSelf={} continue={} hideConv={} textLen={} firstLine={} "
        "contentAlpha={:.2f}",
        storyId, speaker.tag.empty() ? "(无)" : speaker.tag, speaker.IsSelf(), isContinue, isHidden,
        CharacterCount(text), !hasShownFirstLine, contentGroup->Alpha());
}

void StoryDialogPanel::LogTextState(std::string_view context) const {
    Log::Info("[StoryDialogPanel] 文本状态[{}] textLen={} charCount={} maxVisible={} active={} alpha={:.2f}", context,
              CharacterCount(dialogueText->text), dialogueText->CharacterCount(), dialogueText->visible,
              dialogueText->Running(), contentGroup->Alpha());
}

void StoryDialogPanel::LogSpeaker(const StorySpeaker& speaker, std::string_view name) const {
    // There may be no profile yet; the log then shows -1 and a placeholder name.
    const UserData* user = UserDataService::Current().Profile();
    Log::Info(
        "[StoryDialogPanel] 说话人解析: storyId={} rawSpeaker={} isSelf={} speakerId={} playerId={} nickname={} "
        "hasCharConfig={} hasNpcConfig={} source={} shown={}",
        storyId, speaker.tag, speaker.IsSelf(), speaker.id.empty() ? "<null>" : speaker.id, user ? user->PlayerId : -1,
        user ? user->Nickname : "<no-data>", speaker.character != nullptr, speaker.npc != nullptr,
        speaker.Nickname().empty() ? "fallback" : "nickname", name);
}

void StoryDialogPanel::LogTapKeptAway() const {
    Log::Info(
        "[StoryDialogPanel] 点击被资源闸门拦下: bgLoading={} portraitLoading={} holdActive={} hideConvActive={} "
        "isTyping={} frame={}",
        gate.IsLoading(StoryClickGate::Background), gate.IsLoading(StoryClickGate::Portrait), gate.IsClickHoldActive(),
        isHideConversationActive, IsTyping(), FrameNumber());
}

void StoryDialogPanel::LogWaitForPictures() const {
    Log::Info(
        "[StoryDialogPanel] hideConversation 步骤3-等资源: resourceGated={} bgLoading={} portraitLoading={} "
        "holdActive={}",
        gate.IsResourceGated(), gate.IsLoading(StoryClickGate::Background), gate.IsLoading(StoryClickGate::Portrait),
        gate.IsClickHoldActive());
}

}  // namespace MainGame
