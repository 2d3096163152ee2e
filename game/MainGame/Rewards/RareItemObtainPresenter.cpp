/*
 * Turns received entries into panels in the pop-up queue. Each entry that the configured table
 * lists gets a GetRareItemWindow of its own, and then comes the full list, a panel of the caller's
 * or nothing more, depending on the method called. Without a queue the reveals are dropped:
 * Present and PresentThenShow load their last panel directly if there is a UIManager, while
 * PresentRareOnly reports 0.
 */
#include "MainGame/Rewards/RareItemObtainPresenter.h"

#include <algorithm>

#include "MainGame/Bag/ItemLists.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"

namespace MainGame {

// Queues one reveal for each rare entry, not for each unit: a quantity of 2 is one round, but two
// entries with the same code are two. High priority lets these go ahead of lists that are already
// waiting.
static int EnqueueRareRounds(PanelShowQueue& queue, const RareItemObtainPresenter::Entries& entries) {
    int rounds = 0;
    for (const ItemObtainedEntry& entry : entries) {
        if (!RareItemObtainPresenter::NeedsShow(entry.ItemCode)) continue;
        queue.Enqueue(PanelType::GetRareItemWindow, GetRareItemContext{entry.ItemCode, entry.Quantity},
                      {.priority = PanelShowPriority::High});
        ++rounds;
    }
    return rounds;
}

void RareItemObtainPresenter::Present(const Entries& entries) {
    if (entries.empty()) return;
    if (PanelShowQueue* queue = PanelShowQueue::Instance()) {
        // The call in the condition does the queuing; only the log line depends on its result.
        if (const int rounds = EnqueueRareRounds(*queue, entries))
            Log::Info("[RareItemObtainPresenter] 入队 {} 轮稀有物品演出 + 1 条获得列表", rounds);
    } else {
        Log::Warning("[RareItemObtainPresenter] PanelShowQueue 未初始化，直接显示获得列表（跳过稀有物品演出）");
        if (!UIManager::Instance()) return Log::Warning("[RareItemObtainPresenter] UIManager 未就绪，跳过获得列表显示");
        return Panels::Load(PanelType::ItemObtainedWindow, ItemObtainedContext{entries});
    }
    LoadQueued(PanelType::ItemObtainedWindow, ItemObtainedContext{entries});
}

void RareItemObtainPresenter::PresentThenShow(const Entries& entries, const PanelName& followUpPanel,
                                              PanelData followUpData) {
    const std::string& key = followUpPanel.key;
    // Checked before anything is queued, so a refused call leaves no reveals behind. Empty entries
    // are no reason to refuse: the follow-up panel is then shown alone.
    if (key.empty())
        return Log::Warning(
            "[RareItemObtainPresenter] PresentThenShow: followUpPanelKey 为空，已忽略（否则会吞掉调用方的展示窗）");
    if (PanelShowQueue* queue = PanelShowQueue::Instance()) {
        if (const int rounds = EnqueueRareRounds(*queue, entries))
            Log::Info("[RareItemObtainPresenter] 入队 {} 轮稀有物品演出 + 后续面板 '{}'", rounds, key);
    } else {
        Log::Warning("[RareItemObtainPresenter] PanelShowQueue 未初始化，直接显示后续面板（跳过稀有物品演出）");
        if (!UIManager::Instance())
            return Log::Warning("[RareItemObtainPresenter] UIManager 未就绪，跳过后续面板显示：{}", key);
        return Panels::Load(followUpPanel, std::move(followUpData));
    }
    LoadQueued(followUpPanel, std::move(followUpData));
}

// A result of 0 means either that nothing was rare or that there is no queue. In both cases no
// reveal will come.
int RareItemObtainPresenter::PresentRareOnly(const Entries& entries) {
    PanelShowQueue* queue = PanelShowQueue::Instance();
    if (!queue) {
        Log::Warning("[RareItemObtainPresenter] PanelShowQueue 未初始化，跳过稀有物品演出（调用方自行展示奖励）");
        return 0;
    }
    const int rounds = EnqueueRareRounds(*queue, entries);
    if (rounds > 0) Log::Info("[RareItemObtainPresenter] 入队 {} 轮稀有物品演出（不弹获得列表）", rounds);
    return rounds;
}

bool RareItemObtainPresenter::NeedsShow(std::string_view itemCode) {
    // Without the table no item counts as rare, and rewards go straight to the list.
    const auto table = ConfigRegistry::Get<GetRareItemTableSO>(GetRareItemTableSO::ResourcesPath);
    return table && table->Contains(itemCode);
}

bool RareItemObtainPresenter::AnyNeedsShow(const std::vector<std::string>& itemCodes) {
    return std::ranges::any_of(itemCodes, NeedsShow);
}

void RareItemObtainPresenter::PreloadIfAnyNeedsShow(const std::vector<std::string>& itemCodes) {
    if (AnyNeedsShow(itemCodes)) Panels::PreloadAsync(PanelType::GetRareItemWindow);
}

}  // namespace MainGame
