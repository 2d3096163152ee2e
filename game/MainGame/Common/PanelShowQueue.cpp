#include "MainGame/Common/PanelShowQueue.h"

#include <algorithm>

#include "ReZazeroveUI/Panels/Pictures.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MainGame {

static Ref<PanelShowQueue>& Latest() {
    struct Slot {
        Ref<PanelShowQueue> queue;
    };
    return Application::Current().Service<Slot>().queue;
}

void LoadQueued(const PanelName& panel, PanelData data, const PanelShowOptions& options) {
    if (PanelShowQueue* queue = PanelShowQueue::Instance()) queue->Enqueue(panel, std::move(data), options);
}

PanelShowQueue::PanelShowQueue(IModalGate& gate) : gate(&gate) {
    Latest() = this;
}

PanelShowQueue* PanelShowQueue::Instance() {
    return Latest().Get();
}

void PanelShowQueue::Initialize() {
    if (!First(subscribed)) return;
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
    const Request request{panel.key, std::move(data), options.asWindow, options.priority, options.cannotWait};
    if (options.preempt && IsHead(panel.key)) {
        Log::Info("[PanelShowQueue] 抢占刷新当前队首 '{}'（同面板新参数）。", panel.key);
        head = request;
        if (Panels::IsPresent(panel.key)) ShowHead();
        return;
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
    if (head && !turn) LetUrgentOnesOvertake();
    if (head) return;
    asking.Stop();
    if (queue.empty() || !UIManager::Instance()) return;
    // One that is over at once may have begun to ask for the next.
    if (const TaskHandle started = Application::Current().Start(ShowNext()); started.Running()) asking = started;
}

Task PanelShowQueue::ShowNext() {
    while (!queue.empty()) {
        const bool isUrgent = std::ranges::any_of(queue, &Request::CannotWait);
        turn = co_await Attention::Current().Take(
            {.who = "pop-ups", .rank = isUrgent ? Attention::Rank::Question : Attention::Rank::PopUp, .when = [this] {
                 return Next() != queue.end();
             }});
        const auto next = Next();
        if (Panels::IsPresent(next->PanelKey)) {  // opened out of turn, and its words are not to be replaced
            head = Request{.PanelKey = next->PanelKey};
            co_return;
        }
        head = std::move(*next);
        queue.erase(next);
        const bool isLoaded = co_await LoadHead();
        // Meanwhile a round may have begun, or somebody have opened the same panel out of turn.
        if (isLoaded && turn && MayCome(*head) && !Panels::IsPresent(head->PanelKey)) co_return ShowHead();
        if (isLoaded) queue.insert(queue.begin(), *head);
        head.reset();
        turn.reset();
    }
}

// Others wait while it comes from the phone, but not for a download: then it asks for another turn.
TaskOf<bool> PanelShowQueue::LoadHead() {
    constexpr double LongestInTurn = 1;
    const std::string panelKey = head->PanelKey;
    if (!Panels::Get(panelKey)) {
        const TaskHandle load = Panels::PreloadAsync(panelKey);
        if (!co_await Until([load] { return !load.Running(); }, LongestInTurn)) {
            turn.reset();
            TryShowNext();  // one that cannot wait may have come since
        }
        co_await load;
    }
    co_await Until([&panelKey] { return HasItsPictures(panelKey); }, LongestWaitForPictures);
    if (!Panels::Get(panelKey)) Log::Error("[PanelShowQueue] 面板 '{}' 预载失败，跳过该项。", panelKey);
    co_return Panels::Get(panelKey);
}

// The head is still being downloaded, and comes next.
void PanelShowQueue::LetUrgentOnesOvertake() {
    const auto others = std::ranges::stable_partition(queue, &Request::CannotWait).begin();
    if (others != queue.begin()) queue.insert(others, *std::exchange(head, {}));
}

void PanelShowQueue::ShowHead() {
    const Request shown = *head;  // it may be over within this call
    shown.AsWindow ? Panels::ShowAsWindow(shown.PanelKey, shown.Data) : Panels::Load(shown.PanelKey, shown.Data);
}

bool PanelShowQueue::MayCome(const Request& request) const {
    return request.CannotWait || (gate && gate->CanShowModal());
}

std::vector<PanelShowQueue::Request>::iterator PanelShowQueue::Next() {
    return std::ranges::find_if(queue, [this](const Request& request) { return MayCome(request); });
}

void PanelShowQueue::AdvanceAfterHead(const std::string& panelKey) {
    if (IsHead(panelKey)) head.reset(), turn.reset();
    TryShowNext();
}

void PanelShowQueue::OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible) {
    if (!isVisible && IsHead(panelKey)) AdvanceAfterHead(panelKey);
}

void PanelShowQueue::OnSceneUnloaded(const std::string&) {
    if (!queue.empty()) Log::Info("[PanelShowQueue] 场景卸载，清空 {} 条待显示弹窗。", queue.size());
    Clear();
}

}  // namespace MainGame
