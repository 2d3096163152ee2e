#include "MainGame/Common/PanelShowQueue.h"

#include <algorithm>

#include "MainGame/Push/PushDeliveryGate.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

static Ref<PanelShowQueue>& Latest() {
    struct Slot {
        Ref<PanelShowQueue> queue;
    };
    return Application::Current().Service<Slot>().queue;
}

void LoadQueued(const PanelName& panel, PanelData data, const PanelShowOptions& options) {
    if (PanelShowQueue* queue = PanelShowQueue::Instance()) return queue->Enqueue(panel, std::move(data), options);
    Panels::Load(panel, std::move(data));
}

PanelShowQueue::PanelShowQueue(IModalGate& gate) : gate(&gate) {
    Latest() = this;
}

PanelShowQueue* PanelShowQueue::Instance() {
    return Latest().Get();
}

void PanelShowQueue::Initialize() {
    if (std::exchange(subscribed, true)) return;
    UIManager::Instance()->OnPanelVisibilityChanged.Add({this, &PanelShowQueue::OnPanelVisibilityChanged});
    gate->ModalBecameAllowed.Add({this, &PanelShowQueue::TryShowNext});
    Scenes& scenes = Application::Current().scenes;
    scenes.unloaded.Add({this, &PanelShowQueue::OnSceneUnloaded});
    scenes.loaded.Add({this, &PanelShowQueue::OnSceneLoaded});
    Log::Info("[PanelShowQueue] 已订阅面板可见性/门控/场景事件");
}

void PanelShowQueue::Dispose() {
    if (!std::exchange(subscribed, false)) return;
    if (UIManager* panels = UIManager::Instance())
        panels->OnPanelVisibilityChanged.Remove({this, &PanelShowQueue::OnPanelVisibilityChanged});
    if (gate) gate->ModalBecameAllowed.Remove({this, &PanelShowQueue::TryShowNext});
    Scenes& scenes = Application::Current().scenes;
    scenes.unloaded.Remove({this, &PanelShowQueue::OnSceneUnloaded});
    scenes.loaded.Remove({this, &PanelShowQueue::OnSceneLoaded});
    Clear();
    if (Latest() == this) Latest() = nullptr;
}

// ---- Waiting

void PanelShowQueue::Enqueue(const PanelName& panel, PanelData data, const PanelShowOptions& options) {
    if (panel.key.empty()) return Log::Warning("[PanelShowQueue] Enqueue: panelKey 为空，已忽略");
    const Request request{panel.key, std::move(data), options.asWindow, options.priority, ++sequenceCounter};
    if (options.preempt && currentHeadKey == panel.key) {
        Log::Info("[PanelShowQueue] 抢占刷新当前队首 '{}'（同面板新参数）。", panel.key);
        return ShowRequest(request);
    }

    // From the tail: one that was put first out of turn keeps its place before those that were there.
    const auto staysAhead = [&](const Request& waiting) { return waiting.Priority >= request.Priority; };
    const bool goesFirst = options.showNow || options.preempt;
    queue.insert(goesFirst ? queue.begin() : std::find_if(queue.rbegin(), queue.rend(), staysAhead).base(), request);
    if (queue.size() >= WarnThreshold)
        Log::Warning("[PanelShowQueue] 队列积压 {} 条（panelKey={}），请检查是否有弹窗未关闭。", queue.size(),
                     panel.key);
    if (!options.preempt || currentHeadKey.empty()) return TryShowNext();

    const std::string preempted = currentHeadKey;
    Log::Info("[PanelShowQueue] 抢占式弹窗 '{}' 关闭当前队首 '{}'。", panel.key, preempted);
    Panels::Close(preempted);
    AdvanceAfterHead(preempted);  // one that still loads can't be closed
}

bool PanelShowQueue::Cancel(const PanelName& panel) {
    return std::erase_if(queue, [&](const Request& request) { return request.PanelKey == panel.key; }) > 0;
}

void PanelShowQueue::Clear() {
    queue.clear();
    currentHeadKey.clear();
}

bool PanelShowQueue::IsQueued(const PanelName& panel) const {
    return (!panel.key.empty() && currentHeadKey == panel.key) ||
           std::ranges::any_of(queue, [&](const Request& request) { return request.PanelKey == panel.key; });
}

// ---- Showing. The panel manager calls back from inside its own calls, so the head is set before anything is shown.

void PanelShowQueue::TryShowNext() {
    const UIManager* panels = UIManager::Instance();
    if (!currentHeadKey.empty() || !panels || panels->IsClearingLayers()) return;
    if (!gate || !gate->CanShowModal() || queue.empty()) return;
    if (Panels::IsPresent(queue.front().PanelKey)) {  // opened out of turn, and its words are not to be replaced
        currentHeadKey = queue.front().PanelKey;
        return;
    }
    const Request next = std::move(queue.front());
    queue.erase(queue.begin());
    ShowRequest(next);
}

void PanelShowQueue::ShowRequest(const Request& request) {
    currentHeadKey = request.PanelKey;
    currentHeadSequence = request.Sequence;
    if (Panels::Get(request.PanelKey)) return OnPreloaded(request, true);
    Panels::PreloadAsync(request.PanelKey,
                         {this, [this, request](AbstractBasePanel* panel) { OnPreloaded(request, panel != nullptr); }});
}

void PanelShowQueue::OnPreloaded(const Request& request, bool succeeded) {
    if (!succeeded) Log::Error("[PanelShowQueue] 面板 '{}' 预载失败，跳过该项。", request.PanelKey);
    if (currentHeadKey.empty() || currentHeadSequence != request.Sequence) return;
    if (!succeeded) return AdvanceAfterHead(request.PanelKey);
    request.AsWindow ? Panels::ShowAsWindow(request.PanelKey, request.Data)
                     : Panels::Load(request.PanelKey, request.Data);
}

void PanelShowQueue::AdvanceAfterHead(const std::string& panelKey) {
    if (currentHeadKey == panelKey) currentHeadKey.clear();
    TryShowNext();
}

void PanelShowQueue::OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible) {
    if (!isVisible && panelKey == currentHeadKey) AdvanceAfterHead(panelKey);
}

void PanelShowQueue::OnSceneUnloaded(const std::string&) {
    if (!queue.empty()) Log::Info("[PanelShowQueue] 场景卸载，清空 {} 条待显示弹窗。", queue.size());
    Clear();
}

}  // namespace MainGame
