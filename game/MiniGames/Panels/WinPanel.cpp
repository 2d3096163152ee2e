/*
 * Shows what a win has brought: one reward large as a preview and every reward as a cell below.
 * Rewards that arrive while the panel is absent wait in an application service until OnEnter takes
 * them; otherwise they go straight to Show. The way to the next level passes the energy check,
 * which either lets it go on at once or runs NextLevel later from the stamina window.
 */
#include "MiniGames/Panels/WinPanel.h"

#include "MainGame/Bag/ItemCatalog.h"
#include "MiniGames/Panels/StaminaWindow.h"
#include "MiniGames/Session/SessionController.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Children.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "ui/Motion.h"

namespace MiniGames {

void RewardItemElement::Show(const RewardItem& reward) {
    itemCode = reward.itemCode;
    auto* cell = node.Get<ItemCell>();
    if (!cell) return node.Get<Image>()->SetSprite(reward.icon);
    const std::string rarity = ToLower(ItemCatalog::GetRarity(itemCode).Id);
    const bool hasFrame = rarity == "r" || rarity == "sr" || rarity == "ssr" || rarity == "ur";
    // A rarity outside these four gets the frame "none". A quantity of 3 reads "x3", and 0 or less
    // leaves the text empty.
    cell->SetItem(reward.icon, hasFrame ? rarity : "none", reward.quantity > 0 ? Format("x{0}", reward.quantity) : "");
}

void WinPanel::DeliverRewards(std::vector<RewardItem> rewards) {
    auto* panel = Panels::Get<WinPanel>(PanelType::WinPanel);
    if (panel && Panels::IsPresent(PanelType::WinPanel)) return panel->Show(rewards);
    // Replaces rewards still waiting there; it does not add to them.
    Application::Current().Service<Pending>().rewards = std::move(rewards);
}

void WinPanel::ClearPendingRewards() {
    Application::Current().Service<Pending>().rewards.clear();
}

void WinPanel::OnEnter() {
    PlayUISound("won");
    // Show only adds cells and returns early without rewards, so the cells and preview of the last
    // win must go here.
    DestroyChildren(*rewardContent);
    previewItem->node.SetActive(false);
    // Taking them out keeps the next win from showing them again.
    Show(std::exchange(Application::Current().Service<Pending>().rewards, {}));
    const auto* session = MiniGameSessionController::Instance();
    // Must follow Show, which switches this node off.
    coming->SetActive(session && session->IsWinOwed());
}

void WinPanel::Show(const std::vector<RewardItem>& rewards) {
    coming->SetActive(false);
    if (rewards.empty()) return;
    auto best = std::ranges::find(rewards, SrFragmentItemCode, &RewardItem::itemCode);
    if (best != rewards.end() && best->icon.empty())
        Log::Warning("[WinPanel] 奖励含 SR 碎片（01201）但未解析到图标，预览位退回首个奖励。");
    // The SR fragment is preferred only if it has an icon; otherwise the first reward is
    // previewed.
    if (best == rewards.end() || best->icon.empty()) best = rewards.begin();
    previewItem->node.SetActive(!best->icon.empty());
    previewItem->Show(*best);
    PopFrom(previewItem->node, 0, 0.5f);
    float delay = 0;
    for (const RewardItem& reward : rewards) {
        Node& cell = rewardItemPrefab->Instantiate(*rewardContent);
        // The cells pop up one after another, at 0.05 s, 0.10 s, 0.15 s and so on.
        PopFrom(cell, 0, 0.5f).SetDelay(delay += 0.05f);
        cell.Get<RewardItemElement>()->Show(reward);
    }
}

void WinPanel::OnClickNext() {
    if (MiniGameEnergyGuard::TryPass("WinPanel/下一关", {this, &WinPanel::NextLevel})) NextLevel();
}

void WinPanel::NextLevel() {
    CloseAndStart(*this);
}

void WinPanel::OnClickBack() {
    ClosePage();
    EventCenter::Trigger(RoundEvents::ReturnStart);
}

REGISTER(RewardItemElement, WinPanel)

}  // namespace MiniGames
