#include "MainGame/Common/PanelShowQueue.h"

#include <algorithm>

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
    Application::Current().scenes.unloaded.Add({this, &PanelShowQueue::OnSceneUnloaded});
    Log::Info("[PanelShowQueue] 已订阅面板可见性/门控/场景事件");
}

void PanelShowQueue::Dispose() {
    if (!std::exchange(subscribed, false)) return;
    if (UIManager* panels = UIManager::Instance())
        panels->OnPanelVisibilityChanged.Remove({this, &PanelShowQueue::OnPanelVisibilityChanged});
    Application::Current().scenes.unloaded.Remove({this, &PanelShowQueue::OnSceneUnloaded});
    Clear();
    if (Latest() == this) Latest() = nullptr;
}

// ---- Waiting

void PanelShowQueue::Enqueue(const PanelName& panel, PanelData data, const PanelShowOptions& options) {
    if (panel.key.empty()) return Log::Warning("[PanelShowQueue] Enqueue: panelKey 为空，已忽略");
    const Request request{panel.key,        std::move(data),       options.asWindow,
                          options.priority, options.outlivesScene, options.cannotWait,
                          ++sequenceCounter};
    if (options.preempt && IsHead(panel.key)) {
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
    if (!options.preempt || !head) return TryShowNext();

    const std::string preempted = head->PanelKey;
    Log::Info("[PanelShowQueue] 抢占式弹窗 '{}' 关闭当前队首 '{}'。", panel.key, preempted);
    Panels::Close(preempted);
    AdvanceAfterHead(preempted);  // one that still loads can't be closed
}

bool PanelShowQueue::Cancel(const PanelName& panel) {
    return std::erase_if(queue, [&](const Request& request) { return request.PanelKey == panel.key; }) > 0;
}

void PanelShowQueue::Clear() {
    queue.clear();
    head.reset();
    turn.reset();
    asking.Stop();
}

bool PanelShowQueue::IsQueued(const PanelName& panel) const {
    return IsHead(panel.key) ||
           std::ranges::any_of(queue, [&](const Request& request) { return request.PanelKey == panel.key; });
}

// ---- Showing. The panel manager calls back from inside its own calls, so the head is set before anything is shown.

// Each pop-up has a turn of its own, so that what cannot wait comes between two of them.
void PanelShowQueue::TryShowNext() {
    asking.Stop();
    if (head || queue.empty() || !UIManager::Instance()) return;
    // One that is over at once may have begun to ask for the next.
    if (const TaskHandle started = Application::Current().Start(TakeTurnAndShow()); started.Running()) asking = started;
}

Task PanelShowQueue::TakeTurnAndShow() {
    const bool isUrgent = std::ranges::any_of(queue, &Request::CannotWait);
    turn = co_await Attention::Current().Take({.who = "pop-ups",
                                               .rank = isUrgent ? Attention::Rank::Question : Attention::Rank::PopUp,
                                               .when = [this] { return Next() != queue.end(); }});
    const auto next = Next();
    if (Panels::IsPresent(next->PanelKey)) {  // opened out of turn, and its words are not to be replaced
        head = Request{.PanelKey = next->PanelKey};
        co_return;
    }
    const Request request = std::move(*next);
    queue.erase(next);
    ShowRequest(request);
}

// None while the gate is closed, but for those that cannot wait.
std::vector<PanelShowQueue::Request>::iterator PanelShowQueue::Next() {
    const bool isOpen = gate && gate->CanShowModal();
    return std::ranges::find_if(queue, [=](const Request& request) { return isOpen || request.CannotWait; });
}

void PanelShowQueue::ShowRequest(const Request& request) {
    head = request;
    if (Panels::Get(request.PanelKey)) return OnPreloaded(request, true);
    Panels::PreloadAsync(request.PanelKey,
                         {this, [this, request](AbstractBasePanel* panel) { OnPreloaded(request, panel != nullptr); }});
}

void PanelShowQueue::OnPreloaded(const Request& request, bool succeeded) {
    if (!succeeded) Log::Error("[PanelShowQueue] 面板 '{}' 预载失败，跳过该项。", request.PanelKey);
    if (!head || head->Sequence != request.Sequence) return;
    if (!succeeded) return AdvanceAfterHead(request.PanelKey);
    request.AsWindow ? Panels::ShowAsWindow(request.PanelKey, request.Data)
                     : Panels::Load(request.PanelKey, request.Data);
}

void PanelShowQueue::AdvanceAfterHead(const std::string& panelKey) {
    if (IsHead(panelKey)) head.reset(), turn.reset();
    TryShowNext();
}

void PanelShowQueue::OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible) {
    if (isVisible || !IsHead(panelKey)) return;
    UIManager::Instance()->IsClearingLayers() ? SweepHead() : AdvanceAfterHead(panelKey);
}

// ---- A change of scenes

// The player has not closed it.
void PanelShowQueue::SweepHead() {
    Request swept = *std::exchange(head, {});
    turn.reset();
    swept.Sequence = ++sequenceCounter;  // a load that is still under way was for the old scene
    if (swept.OutlivesScene) queue.insert(queue.begin(), std::move(swept));
    TryShowNext();
}

void PanelShowQueue::OnSceneUnloaded(const std::string&) {
    if (const auto dropped = std::erase_if(queue, [](const Request& request) { return !request.OutlivesScene; }))
        Log::Info("[PanelShowQueue] 场景卸载，清空 {} 条待显示弹窗。", dropped);
    if (head && !Panels::IsPresent(head->PanelKey)) return SweepHead();  // it still loads
    TryShowNext();
}

}  // namespace MainGame
