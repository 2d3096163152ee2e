/*
 * Loads one cut-scene, waits for its turn on the screen, shows it and then hands over to the next
 * view. A comic announces its closing, so the next view is built beneath it while it fades; any
 * other ending goes through a black overlay, beneath which the scene is swapped. Success and
 * failure both end in FinishPlayback, which lets go of everything and raises OnComplete. The stage
 * decides which of these events still count.
 */
#include "MainGame/Comic/RebirthTimelinePlayer.h"

#include "MainGame/Comic/MangaPages.h"
#include "ReZazerove/Answer.h"
#include "core/Application.h"
#include "core/Log.h"
#include "motion/Timeline.h"
#include "ui/Motion.h"

namespace MainGame {

REGISTER(RebirthTimelinePlayer)

namespace {

constexpr int OverlayOrder = 32760;
constexpr double LongestWaitOnBlack = 10;  // seconds

Task Fade(Ref<Image> image, float to, float seconds) {
    if (seconds > 0) co_await FadeTo(*image, to, seconds).SetEase(Ease::Linear);
    // The image may have been destroyed while the tween ran, hence the test. This line alone does
    // the work when the duration is 0.
    if (image) image->SetAlpha(to);
}

}  // namespace

void RebirthTimelinePlayer::Preload(const Cutscene& asset) {
    if (!asset.HasValidKey()) return Log::Warning("[RebirthTimelinePlayer] 重生剧情未配置，跳过预加载");
    if (cutscene.File().Valid()) return Log::Info("[RebirthTimelinePlayer] Timeline 资源已加载/加载中，跳过预加载");
    cutscene.Load(asset);
}

void RebirthTimelinePlayer::Play(const Cutscene& asset) {
    if (IsPlaying()) return Log::Info("[RebirthTimelinePlayer] 已在播放，忽略重复 Play");
    if (!asset.HasValidKey()) {
        Log::Error("[RebirthTimelinePlayer] 重生剧情未配置，跳过播放");
        // Raises OnComplete even though nothing was shown, so that whoever waits for the end can
        // go on.
        return FinishPlayback();
    }
    cutscene.Load(asset);
    // Set before loading ends, so that IsPlaying already holds and a second Play is turned away.
    stage = Stage::Playing;
    Start(Present());
}

Task RebirthTimelinePlayer::Present() {
    co_await cutscene.File().Wait();
    co_await Until([] { return Attention::Current().IsClear(); });  // the login may have lapsed meanwhile
    // Seized only after the file has loaded, so a slow load does not hold the turn. ReleaseAll
    // gives it back.
    turn = Attention::Current().Seize(cutscene.File().Key());
    if (!co_await cutscene.Enter()) {
        Log::Error("[RebirthTimelinePlayer] Timeline 资源加载失败，跳过播放");
        co_return FinishPlayback();
    }
    // The listeners are taken out before they are called, so each hears of it once and may add
    // itself anew for a later run.
    Begin() ? std::exchange(OnReady, {})() : FinishPlayback();
}

bool RebirthTimelinePlayer::Begin() {
    if (!cutscene.Begin()) return false;
    // A Timeline takes precedence; only without one is a closing transition looked for, and only
    // then can the stage become OverNextView.
    if (const Timeline* director = FindDirector(*cutscene.Scene()))
        Log::Info("[RebirthTimelinePlayer] Timeline 开始播放，duration={:.2f}s", director->Duration());
    else if (auto* transition = cutscene.Scene()->InSubtree<IMangaCloseTransition>())
        transition->Closing.Add({this, &RebirthTimelinePlayer::OnPresenterClosing});
    return true;
}

// ---- The hand-over

void RebirthTimelinePlayer::PrepareNextView(const Delegate<void()>& ready) {
    // Without a listener there is nothing to build, so the hand-over goes on at once instead of
    // waiting for an answer.
    if (OnPrepareNextView.Count() == 0) return ready();
    std::exchange(OnPrepareNextView, {})(ready);
}

void RebirthTimelinePlayer::OnPresenterClosing(const Delegate<void()>& ready) {
    stage = Stage::OverNextView;
    PrepareNextView(ready);
}

void RebirthTimelinePlayer::OnEnded(std::string_view reason) {
    // The comic has already faded out over the next view, so no black is needed.
    if (stage == Stage::OverNextView) return FinishPlayback();
    // An end reported again during the black fade, or when idle, must not start a second fade.
    if (stage != Stage::Playing) return;
    stage = Stage::ThroughBlack;
    Log::Info("[RebirthTimelinePlayer] {}，开始黑场收尾", reason);
    Start(FadeOutAndFinish());
}

Task RebirthTimelinePlayer::FadeOutAndFinish() {
    const Ref<Image> black = &MakeFadeOverlay();
    co_await Fade(black, 1, fadeToBlackDuration);
    // Hidden while the black is opaque, so that the lifting black uncovers the next view and not
    // the old scene.
    if (Node* scene = cutscene.Scene()) scene->SetActive(false);
    const Answer<bool> nextView;
    PrepareNextView({this, [nextView] { nextView.Give(true); }});
    // If ready is never called, the black still lifts after this limit.
    co_await Until([nextView] { return nextView.IsReady(); }, LongestWaitOnBlack);
    co_await Fade(black, 0, fadeFromBlackDuration);
    FinishPlayback();
}

Image& RebirthTimelinePlayer::MakeFadeOverlay() {
    fadeOverlay = &StretchFrame("RebirthFadeOverlay", node);
    fadeOverlay->Add<Canvas>().SetOrder(OverlayOrder);
    auto& black = StretchFrame("BlackImage", *fadeOverlay).Add<Image>();
    black.hit = false;
    black.SetColor(Color::Hex(0x000000, 0));
    return black;
}

// Everything is let go first, so that a listener may play the next cut-scene.
void RebirthTimelinePlayer::FinishPlayback() {
    ReleaseAll();
    // Must come before OnComplete, since Play refuses to start in any other stage.
    stage = Stage::Idle;
    std::exchange(OnComplete, {})();
}

void RebirthTimelinePlayer::ReleaseAll() {
    cutscene.Release();
    // There is an overlay only after a fade through black. The field is emptied first, so a second
    // call, as on destruction, finds nothing left to destroy.
    Destroy(std::exchange(fadeOverlay, nullptr).Get());
    turn.reset();
}

}  // namespace MainGame
