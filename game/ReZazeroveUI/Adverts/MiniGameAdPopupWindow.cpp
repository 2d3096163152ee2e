/*
 * Shows an advert film in a window and answers the request with whether the reward was earned.
 * OnEnter settles a request left over, takes the new one and starts Play, which loads the list and
 * the film, prepares the player and runs the countdown. The film's end, an error, a timeout or the
 * close button lead to Finish, which moves stage to Over, settles earned and closes the window.
 * CompleteRequest gives the answer and empties param, so that a later call finds no request.
 */
#include "ReZazeroveUI/Adverts/MiniGameAdPopupWindow.h"

#include <algorithm>
#include <cmath>

#include "ReZazeroveUI/Adverts/MiniGameAdVideosSO.h"
#include "ReZazeroveUI/Localization/Films.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "assets/Catalog.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace ReZazerove {

namespace {
constexpr const char* AdVideosAddress = "MiniGameAdVideosSO";
constexpr double CountdownSeconds = 30;  // at most

// What the log says of a load that brought nothing.
std::string StatusOf(const Operation& load) {
    return load.Valid() ? EnumName(load.Status()) : "Invalid";
}
}  // namespace

void MiniGameAdPopupWindow::Show(const MiniGameAdPopupParam& param) {
    // Each delegate keeps its own copy of onFinished, because param is a reference and the answer
    // may come after Show has returned.
    const auto answer = [&](bool earned) -> Delegate<void()> {
        return {&Application::Current(), [onFinished = param.onFinished, earned] { onFinished(earned); }};
    };
    PlatformBridge::Instance().ShowVideoAd("local_video", answer(true), answer(false), param.videoId);
}

// ---- Life

void MiniGameAdPopupWindow::OnStart() {
    if (!closeButton)
        Log::Error(
            "[MiniGameAdPopupWindow] closeButton "
            "未接线且按名兜底未命中：关闭按钮将无功能（预制体需重新导入以恢复序列化引用）。");
    else
        closeButton->clicked.AddOnce({this, &MiniGameAdPopupWindow::OnClickClose});
    if (!countdownText)
        Log::Error(
            "[MiniGameAdPopupWindow] countdownText "
            "未接线且按名兜底未命中：倒计时/领取文案将不显示（预制体需重新导入以恢复序列化引用）。");
    if (!videoPlayer) videoPlayer = &node.GetOrAdd<VideoPlayer>();
    videoPlayer->ended.AddOnce({this, &MiniGameAdPopupWindow::OnClipEnded});
    videoPlayer->failed.AddOnce({this, &MiniGameAdPopupWindow::OnVideoError});
    if (videoImage) videoImage->SetTexture(videoPlayer->Picture());
}

void MiniGameAdPopupWindow::OnEnter() {
    // The old request is answered before param and earned are overwritten: with what Finish
    // settled if the window was still closing, otherwise with false.
    StopTasks();
    CompleteRequest();  // of a showing that this one replaces
    turn = Attention::Current().Seize("advert");
    param = GetParameter<MiniGameAdPopupParam>();
    stage = Stage::Counting;
    earned = false;
    if (hall) hall->SetActive(false);
    ShowSecondsLeft(static_cast<int>(CountdownSeconds));
    if (videoImage) videoImage->SetAlpha(0);  // its node may be the player's, which must stay active
    if (loadIcon) loadIcon->SetActive(true);
    Start(Play(param.videoId));
}

void MiniGameAdPopupWindow::OnExit() {
    StopTasks();
    turn.reset();
    ResumeBgm();
    videoPlayer->SetClip(nullptr);
    // True only when something other than Finish closes the window. After Finish the stage is Over
    // already, and the answer comes through the callback given to Panels::Close.
    if (Changes(stage, Stage::Over)) CompleteRequest();
}

void MiniGameAdPopupWindow::OnDestroyed() {
    stage = Stage::Over;
    ResumeBgm();
    // Answers a request that is still open when the window goes; if it was answered before, param
    // is empty.
    CompleteRequest();
    BasePanel::OnDestroyed();
}

// ---- The film

Task MiniGameAdPopupWindow::Play(std::string videoId) {
    const auto clip = co_await LoadClip(std::move(videoId));
    if (!clip) co_return Fail();
    videoPlayer->SetClip(clip);
    videoPlayer->Prepare();
    // Measured on the unscaled clock, since a time scale of 0 would keep the limit from being
    // reached.
    if (!co_await Until([this] { return videoPlayer->Prepared(); }, prepareTimeout, Clock::Unscaled)) {
        Log::Warning("[MiniGameAdPopupWindow] 视频 Prepare 超时（{} 秒）", prepareTimeout);
        co_return Fail();
    }
    if (videoImage) {
        videoImage->SetAlpha(1);
        videoImage->Rebuild();  // the film may have another shape than the last one
    }
    if (loadIcon) loadIcon->SetActive(false);
    if (hall) hall->SetActive(true);
    PauseBgm();
    videoPlayer->Play();
    Log::Info("[MiniGameAdPopupWindow] 广告视频开始播放 ({}x{})", videoPlayer->Size().x, videoPlayer->Size().y);
    // A 6-second film counts down from 6, a 40-second one from 30. A length that is not above 0
    // gives 30 as well.
    const double length = videoPlayer->Seconds();
    co_await Countdown(length > 0 ? std::min(length, CountdownSeconds) : CountdownSeconds);
}

TaskOf<std::shared_ptr<const VideoClip>> MiniGameAdPopupWindow::LoadClip(std::string videoId) {
    auto& application = Application::Current();
    auto& catalog = application.Service<Catalog>();
    // One deadline covers the list and the film: if the list takes 2 of the 5 seconds, the film
    // has 3 left.
    const double deadline = application.clocks.Now(Clock::Unscaled) + loadTimeout;
    // The wait refers to the operation itself, so it must be a variable that outlives the
    // co_await, as list and film are. Whether time ran out is not passed on; the code after each
    // wait looks at the result.
    const auto arrives = [&](const Operation& load) {
        const double left = std::max(1e-3, deadline - application.clocks.Now(Clock::Unscaled));  // 0 would be no limit
        return Until([&load] { return !load.Valid() || load.Done(); }, left, Clock::Unscaled);
    };

    const auto list = catalog.Load<MiniGameAdVideosSO>(AdVideosAddress);
    co_await arrives(list);
    const auto videos = list.Result();
    if (!videos) {
        Log::Warning("[MiniGameAdPopupWindow] 广告视频配置表加载失败: address={}, status={}", AdVideosAddress,
                     StatusOf(list));
        co_return nullptr;
    }
    // The entry points into the list, which must therefore stay held until the last log line
    // below. An empty id simply asks for a random film and is not logged as an error.
    const MiniGameAdVideoEntry* entry = videos->TryGetById(videoId);
    if (!entry && !videoId.empty()) Log::Error("[MiniGameAdPopupWindow] 广告视频 id 不存在: {}，随机兜底", videoId);
    if (!entry) entry = videos->TryGetRandom();
    if (!entry) {
        Log::Warning("[MiniGameAdPopupWindow] 广告视频配置表未配置任何可用视频");
        co_return nullptr;
    }
    const auto film = catalog.Load<VideoClip>(co_await FilmInThePlayersLanguage(entry->video.key));
    co_await arrives(film);
    if (film.Result())
        Log::Info("[MiniGameAdPopupWindow] 开始加载广告视频: id={}, name={}", entry->id, entry->name);
    else
        Log::Warning("[MiniGameAdPopupWindow] 广告视频加载失败: id={}, status={}", entry->id, StatusOf(film));
    co_return film.Result();
}

// Measures against a fixed end, so uneven frames do not add up to an error. At 0 the window stays
// open and the film goes on; what changes is that closing now earns the reward.
Task MiniGameAdPopupWindow::Countdown(double seconds) {
    const Clocks& clocks = Application::Current().clocks;
    const double end = clocks.Now(Clock::Unscaled) + seconds;
    // No count of seconds is -1, so the first pass writes the text; later passes write it when the
    // whole number changes.
    int shown = -1;
    while (shown != 0) {
        // Rounded up, so 2.8 seconds show as 3, and 0 comes when the time is over. The small
        // subtraction keeps a rounding error such as 3.0000001 from showing as 4.
        const int left = std::max(0, static_cast<int>(std::ceil(end - clocks.Now(Clock::Unscaled) - 1e-6)));
        if (Changes(shown, left)) ShowSecondsLeft(left);
        if (shown > 0) co_await NextFrame();
    }
    stage = Stage::Earned;
    if (countdownText) countdownText->SetText(GetText("关闭视频，领取奖励"));
    Log::Info("[MiniGameAdPopupWindow] 倒计时结束（{:.1f} 秒），切换领取奖励文案", seconds);
}

void MiniGameAdPopupWindow::ShowSecondsLeft(int seconds) {
    if (countdownText) countdownText->SetText(Fill(GetText("倒计时 {{time}}s"), {{"time", seconds}}));
}

// The film's end earns the reward even if the countdown still shows seconds, so the stage is
// checked only for Over.
void MiniGameAdPopupWindow::OnClipEnded() {
    if (stage == Stage::Over) return;
    Log::Info("[MiniGameAdPopupWindow] 广告视频播放完成");
    Finish(true);
}

void MiniGameAdPopupWindow::OnVideoError(const std::string& message) {
    if (stage == Stage::Over) return;
    Log::Warning("[MiniGameAdPopupWindow] 广告视频错误: {}", message);
    Fail();
}

// ---- The end

void MiniGameAdPopupWindow::OnClickClose() {
    if (stage == Stage::Over) return;
    Log::Info("[MiniGameAdPopupWindow] 点击关闭按钮（倒计时{}）",
              stage == Stage::Earned ? "已结束，回调 true" : "未结束，回调 false");
    Finish(stage == Stage::Earned);
}

void MiniGameAdPopupWindow::Fail() {
    if (stage == Stage::Over) return;
    Toast("视频加载失败，请重试");
    Finish(false);
}

// The first caller decides. The stage is Over before the window closes, so that OnExit leaves the
// answer alone, and earned is set before Close because CompleteRequest reads it. If Close returns
// false, the answer goes out here instead of through the callback.
void MiniGameAdPopupWindow::Finish(bool completed) {
    if (!Changes(stage, Stage::Over)) return;
    earned = completed;
    StopTasks();
    if (!Panels::Close(PanelKey(), {this, &MiniGameAdPopupWindow::CompleteRequest})) CompleteRequest();
}

void MiniGameAdPopupWindow::CompleteRequest() {
    // param is emptied before the callback runs, so a callback that opens the next advert does not
    // have its new request wiped.
    std::exchange(param, {}).onFinished(earned);
}

void MiniGameAdPopupWindow::PauseBgm() {
    if (musicPause.Begin()) Log::Info("[MiniGameAdPopupWindow] 背景音乐已暂停");
}

void MiniGameAdPopupWindow::ResumeBgm() {
    if (musicPause.End()) Log::Info("[MiniGameAdPopupWindow] 背景音乐已恢复");
}

REGISTER(MiniGameAdPopupWindow)

}  // namespace ReZazerove
