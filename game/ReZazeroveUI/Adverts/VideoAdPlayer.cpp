/*
 * Asks for the ad window, shows a film in it, and answers false when that cannot be done. Play
 * puts the callback into a shared slot that the window's arrival, the time limit and each refusal
 * can reach; the first to empty it settles the request. When the window opens, the callback moves
 * on into its parameter, and from then on the window has to answer.
 */
#include "ReZazeroveUI/Adverts/VideoAdPlayer.h"

#include "ReZazeroveUI/Adverts/MiniGameAdPopupWindow.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"

namespace ReZazerove {

namespace {
// Whoever takes the callback out answers; everybody else comes too late.
using Request = std::shared_ptr<std::function<void(bool)>>;

// The slot is emptied before the call, so a second refusal, even one from inside the callback,
// finds nothing to do.
void Refuse(const Request& request) {
    if (const auto onFinished = std::exchange(*request, nullptr)) onFinished(false);
}

bool IsPlaying(const UIManager& manager) {
    const AbstractBasePanel* window = manager.GetPanel(VideoAdPlayer::AdPanelKey);
    return window && window->State() == PanelState::Running;
}

void RefuseSecond(const Request& request) {
    Log::Warning("[VideoAdPlayer] 广告窗已在播放中，本次请求被拒绝。");
    Refuse(request);
}

void RefuseWithoutWindow(const Request& request) {
    Log::Error(
        "[VideoAdPlayer] 广告窗 {} 无法就绪。请检查：1) 已以该地址登记在远程资源目录的 AdVideo 分组；"
        "2) 已列入页面 registry；3) 启动时已注册 RemoteCatalogs 页面 provider。",
        VideoAdPlayer::AdPanelKey);
    Refuse(request);
}

void ShowWindow(AbstractBasePanel* window, const Request& request, const std::string& videoId) {
    // A window that arrives after the time limit finds the slot empty and must not open, for its
    // caller has already been told false.
    if (!*request) return;
    UIManager* manager = UIManager::Instance();
    // The cast also gives null for a null window, so a failed load and a panel of another type end
    // in the same refusal.
    if (!manager || !dynamic_cast<MiniGameAdPopupWindow*>(window)) return RefuseWithoutWindow(request);
    // Asked again because two requests can both pass the check in Play while the window is still
    // loading.
    if (IsPlaying(*manager)) return RefuseSecond(request);
    manager->Show(VideoAdPlayer::AdPanelKey,
                  MiniGameAdPopupParam{{&Application::Current(), std::exchange(*request, nullptr)}, videoId});
}

Task LimitWait(Request request) {
    // Unscaled, so that a game slowed or halted by its time scale does not stretch the wait.
    co_await Seconds(VideoAdPlayer::ReadyTimeout, Clock::Unscaled);
    if (*request) RefuseWithoutWindow(request);
}
}  // namespace

void VideoAdPlayer::Play(const std::string& videoId, std::function<void(bool)> onFinished) {
    // An empty slot means answered, so a caller without a callback gets one that does nothing.
    const auto request = std::make_shared<std::function<void(bool)>>(onFinished ? std::move(onFinished) : [](bool) {});
    UIManager* manager = UIManager::Instance();
    if (!manager) {
        Log::Error("[VideoAdPlayer] UIManager 不存在，无法打开广告窗。");
        return Refuse(request);
    }
    if (IsPlaying(*manager)) return RefuseSecond(request);
    manager->EnsurePanelReady(AdPanelKey, {&Application::Current(), [request, videoId](AbstractBasePanel* panel) {
                                               ShowWindow(panel, request, videoId);
                                           }});
    // No time limit is needed if the request was settled during the call above.
    if (*request) Application::Current().Start(LimitWait(request));
}

}  // namespace ReZazerove
