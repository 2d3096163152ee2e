#include "MainGame/Comic/RebirthTimelinePlayer.h"

#include "MainGame/Comic/Cutscene.h"
#include "MainGame/Comic/MangaPages.h"
#include "ReZazerove/Answer.h"
#include "assets/Catalog.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "motion/Timeline.h"
#include "ui/Motion.h"

namespace MainGame {

REGISTER(RebirthTimelinePlayer)

namespace {

constexpr float PlaybackSpeed = 0.75f;
constexpr int OverlayOrder = 32760;
constexpr double LongestWaitOnBlack = 10;  // seconds

Task Fade(Ref<Image> image, float to, float seconds) {
    if (seconds > 0) co_await FadeTo(*image, to, seconds).SetEase(Ease::Linear);
    if (image) image->SetAlpha(to);
}

}  // namespace

void RebirthTimelinePlayer::Preload(const Cutscene& asset) {
    if (!asset.HasValidKey()) return Log::Warning("[RebirthTimelinePlayer] 重生剧情未配置，跳过预加载");
    if (timelineLoadHandle.Valid()) return Log::Info("[RebirthTimelinePlayer] Timeline 资源已加载/加载中，跳过预加载");
    Load(asset);
}

void RebirthTimelinePlayer::Play(const Cutscene& asset) {
    if (IsPlaying()) return Log::Info("[RebirthTimelinePlayer] 已在播放，忽略重复 Play");
    if (!asset.HasValidKey()) {
        Log::Error("[RebirthTimelinePlayer] 重生剧情未配置，跳过播放");
        return FinishPlayback();
    }
    if (!timelineLoadHandle.Valid() || timelineLoadHandle.Key() != asset.key) Load(asset);
    stage = Stage::Playing;
    Start(Present());
}

void RebirthTimelinePlayer::Load(const Cutscene& asset) {
    timelineLoadHandle.Release();
    timelineLoadHandle = Application::Current().Service<Catalog>().Load(asset);
}

Task RebirthTimelinePlayer::Present() {
    co_await timelineLoadHandle.Wait();
    co_await Until([] { return Attention::Current().IsClear(); });  // the login may have lapsed meanwhile
    turn = Attention::Current().Seize(timelineLoadHandle.Key());
    if (Instantiate() && Bind(*timelineInstance))
        std::exchange(OnReady, {})();
    else
        FinishPlayback();
}

bool RebirthTimelinePlayer::Instantiate() {
    if (const auto content = timelineLoadHandle.Result())
        Guarded([&] { timelineInstance = &content->Instantiate(Application::Current().world.Scene()); });
    if (!timelineInstance) return Log::Error("[RebirthTimelinePlayer] Timeline 资源加载失败，跳过播放"), false;
    Log::Info("[RebirthTimelinePlayer] Timeline 已实例化: {}", timelineInstance->Name());
    return true;
}

bool RebirthTimelinePlayer::Bind(Node& content) {
    if (Timeline* director = FindDirector(content)) {
        director->stopped.Add({this, &RebirthTimelinePlayer::OnTimelineStopped});
        director->speed = PlaybackSpeed;
        director->Play();
        Log::Info("[RebirthTimelinePlayer] Timeline 开始播放，duration={:.2f}s", director->Duration());
        return true;
    }
    auto* presenter = content.InSubtree<IMangaSequencePresenter>();
    if (!presenter)
        return Log::Error("[RebirthTimelinePlayer] 内容既没有 Timeline 也没有 IMangaSequencePresenter"), false;
    presenter->Finished.Add({this, &RebirthTimelinePlayer::OnPresenterFinished});
    if (auto* transition = dynamic_cast<IMangaCloseTransition*>(presenter))
        transition->Closing.Add({this, &RebirthTimelinePlayer::OnPresenterClosing});
    return true;
}

// ---- The hand-over

void RebirthTimelinePlayer::PrepareNextView(const Delegate<void()>& ready) {
    if (OnPrepareNextView.Count() == 0) return ready();
    std::exchange(OnPrepareNextView, {})(ready);
}

void RebirthTimelinePlayer::OnPresenterClosing(const Delegate<void()>& ready) {
    stage = Stage::OverNextView;
    PrepareNextView(ready);
}

void RebirthTimelinePlayer::OnPresenterFinished() {
    if (stage == Stage::OverNextView) return FinishPlayback();
    HandlePlaybackFinished("静态漫画展示结束");
}

void RebirthTimelinePlayer::HandlePlaybackFinished(std::string_view reason) {
    if (stage != Stage::Playing) return;
    stage = Stage::ThroughBlack;
    Log::Info("[RebirthTimelinePlayer] {}，开始黑场收尾", reason);
    Start(FadeOutAndFinish());
}

Task RebirthTimelinePlayer::FadeOutAndFinish() {
    const Ref<Image> black = &MakeFadeOverlay();
    co_await Fade(black, 1, fadeToBlackDuration);
    if (timelineInstance) timelineInstance->SetActive(false);
    const Answer<bool> nextView;
    PrepareNextView({this, [nextView] { nextView.Give(true); }});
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
    stage = Stage::Idle;
    std::exchange(OnComplete, {})();
}

void RebirthTimelinePlayer::ReleaseAll() {
    Destroy(std::exchange(timelineInstance, nullptr).Get());
    Destroy(std::exchange(fadeOverlay, nullptr).Get());
    timelineLoadHandle.Release();
    turn.reset();
}

}  // namespace MainGame
