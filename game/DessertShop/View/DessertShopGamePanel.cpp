/*
 * Turns taps into calls on the manager, and what the manager and its floor report into pictures.
 * Events do not move customers themselves: they leave a delivery at the place, if there is one,
 * and call Attend, which starts Follow unless it is still at work there. Follow then compares
 * floor and slot, one step at a time, until they agree. ShowStock and Deliver share
 * pendingConsumedFoodPositions, so that desserts fly from where they lay on the tray. OnEnterShop
 * subscribes first and draws the present state after that; OnExit unsubscribes before it stops the
 * tasks.
 */
#include "DessertShop/View/DessertShopGamePanel.h"

#include "MainGame/Common/People/Characters.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/FriendRules.h"
#include "MiniGames/MiniGames.h"
#include "ReZazerove/Tools/MyTool.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Pieces.h"

namespace DessertShop {

namespace {

// She hands over the key, and is no guest.
constexpr std::string_view OnboardingCustomer = MainGame::FriendGiftRules::LinJiaHuiCode;
constexpr size_t MostFlyingFoodKept = 20;
constexpr float FlightSeconds = 0.4f;
// A double holds 15 decimal digits faithfully; with 17 a sum such as 0.1 + 0.2 would read
// 0.30000000000000004.
constexpr int SignificantDigits = 15;

}  // namespace

void DessertShopGamePanel::OnStart() {
    // The index is captured by value, so each button still knows its own cooker when the loop is
    // over.
    for (int index = 0; index < CookerCount; ++index)
        Cooker(index).GetButton().clicked.Add({this, [this, index] { OnClickKitchen(index); }});
    for (int slot = 0; slot < CustomerSlotCount; ++slot) {
        Slot(slot).clickButton->clicked.Add({this, [this, slot] { ServeCustomerAt(slot); }});
        // Anchors count from 1: slot 0 is "dessert_pos1".
        Slot(slot).clickButton->node.Get<GuideAnchor>()->SetAnchorId(Format("dessert_pos{0}", slot + 1));
        Slot(slot).SetKaomojiPool(angryKaomoji, happyKaomoji);
    }
    flyingFoodPool.emplace(
        [this]() -> FlyingFood& { return *flyingFoodTemplate->Instantiate(*flyingFoodContainer).Get<FlyingFood>(); },
        MostFlyingFoodKept);
}

void DessertShopGamePanel::OnEnterShop() {
    using Self = DessertShopGamePanel;
    Log::Info("[GuideTrace] GamePanel OnEnter topPage={}", UIManager::Instance()->PeekTopmostPage());
    ShopFloor& floor = manager->floor;
    // What Hear adds lasts until ShopScreen::OnExit, so it is added anew on each entry.
    Hear(floor.OnFoodStockChanged, &Self::ShowStock);
    Hear(floor.OnProduceStateChanged, &Self::ShowRun);
    Hear(floor.OnCustomerChanged, &Self::OnCustomerChanged);
    Hear(floor.OnCustomerServed, &Self::HandleCustomerServed);
    Hear(floor.OnCustomerShouldLeave, &Self::Attend);
    Hear(manager->OnCoinChanged, &Self::ShowCoins);
    Hear(manager->OnLevelChanged, &Self::ShowLevel);
    Hear(manager->OnStatusRefreshed, &Self::ShowStatus);
    Hear(manager->icons.OnVisualDataReady, &Self::ShowIcons);
    FriendDataService::Current().EnsureLoadedQuietly();  // who may come
    CommandSlots& growth = DessertShopDataService::Current().growth;
    Hear(growth.changed, &Self::ShowStatus);
    WaitsFor(*upgradePrice->node.Get<Button>(), growth, "level", Alike::WaitToo);
    WaitsFor(*expandPrice->node.Get<Button>(), growth, "expansion", Alike::WaitToo);

    for (int index = 0; index < CookerCount; ++index) {
        floor.SetMaxStockFromUI(index, Cooker(index).Capacity());
        // The places it returns are dropped: a difference found on entering belongs to no
        // delivery, and nothing is to fly from it.
        Cooker(index).ShowStock(floor.GetStock(index));
        // A run that began before the screen opened is shown as if its event had just come;
        // ShowRun asks the floor how far it is.
        if (floor.IsProducing(index)) ShowRun({index, floor.GetCookerFoodType(index), true});
    }
    ShowCoins({manager->TotalCoins(), 0});
    ShowLevel({manager->CurrentLevel()});
    ShowStatus();

    // Set before the first Attend, because Follow reads it when it brings a customer in. It counts
    // arrivals, not places.
    skipAnimationRemaining = CustomerSlotCount;
    // Follow gives an entrance only to a slot that shows nobody, so what is left of an earlier
    // visit goes first.
    for (int slot = 0; slot < CustomerSlotCount; ++slot) Slot(slot).Clear();
    for (int slot = 0; slot < CustomerSlotCount; ++slot) Attend(slot);
    // The listeners are in place by now, so a customer who comes here can reach his slot through
    // OnCustomerChanged.
    floor.SpawnInitialCustomers();
}

void DessertShopGamePanel::OnExit() {
    // Unsubscribes first, so that no event can start a task again behind the loop below.
    ShopScreen::OnExit();
    // A delivery left here would have its desserts fly on the next visit.
    for (Place& place : places) place.attending.Stop(), place.delivery.reset();
    for (const auto& cooker : classRoots) cooker->Rest();
}

// ---- Taps

void DessertShopGamePanel::OnClickKitchen(int cooker) {
    if (!manager) return;
    Cooker(cooker).Press();
    manager->StartProduce(cooker);
}

void DessertShopGamePanel::ServeCustomerAt(int slot) {
    // While the task of the place runs, the customer is coming, going or being handed his
    // desserts; while IsServing holds, an earlier tap still has no answer. A tap counts in neither
    // case.
    if (!manager || PlaceOf(slot).attending.Running() || manager->IsServing(slot)) return;
    const Answer<bool> served = manager->TryServeCustomer(slot);
    // With the answer there at once, neither the lock nor the sign is needed.
    if (served.IsReady()) return;
    Start(Lock([served] { return served.IsReady(); }));
    Slot(slot).waitingSign->SetActive(true);
    served.Then(this, [this, slot](bool) { Slot(slot).waitingSign->SetActive(false); });
}

void DessertShopGamePanel::LevelUp() {
    if (manager) manager->LevelUp();
}

void DessertShopGamePanel::Expand() {
    if (manager) manager->Expand();
}

void DessertShopGamePanel::OpenUpgradePanel() {
    Panels::Load(DessertShopPanels::UpgradeDessertshopPanel);
}

void DessertShopGamePanel::OpenNotes() {
    Panels::Load(DessertNotesPanelName);
}

void DessertShopGamePanel::BackToMain() {
    MiniGames::ReturnHome();
}

// ---- Figures and cookers

void DessertShopGamePanel::ShowCoins(const CoinChangedEvent& change) {
    coinText->SetText(std::to_string(change.total));
    // The price of the expansion contains the coins in hand, and its colour depends on them.
    ShowPrices();
}

void DessertShopGamePanel::ShowLevel(const LevelChangedEvent& change) {
    levelText->SetText(manager->IsKnown() ? LevelText(change.level) : "");
}

void DessertShopGamePanel::ShowStatus() {
    const ManagementStatusModel& status = manager->CachedStatus();
    baseCoinPerSecText->SetText(General(status.baseCoinPerSec, SignificantDigits));
    effectiveCoinPerSecText->SetText(General(status.effectiveCoinPerSec, SignificantDigits));
    totalBonusPercentText->SetText(General(status.totalCoinBonusPercent, SignificantDigits) + "%");
    // A shop that is not unlocked shows no badge, whatever its rows say.
    rewardBadge->SetCount(status.unlocked ? status.ClaimableDesserts() + status.ClaimableExpansions() : 0);
    opening->SetActive(DessertShopDataService::Current().growth.IsBusy("unlock"));
    ShowCookers();
    ShowIcons();
    ShowPrices();
}

void DessertShopGamePanel::ShowPrices() {
    const ManagementStatusModel& status = manager->CachedStatus();
    const std::optional<double> upgradeCost = manager->NextUpgradeCost();
    // An empty cost means the highest level to PriceTag, but only once the status is known; before
    // that it shows "--".
    upgradePrice->Show({.cost = upgradeCost ? General(*upgradeCost, SignificantDigits) : "",
                        .isKnown = status.basic.has_value(),
                        .isPresent = manager->KnowsPrices()});

    const ManagementStatusExpansion next = status.expansion.value_or(ManagementStatusExpansion());
    const double expandCost = next.nextLevelCoinCost.value_or(0);
    const bool costs = next.canExpand && expandCost > 0;
    // With 1500 coins and a cost of 2000.5 the text is "1500/2000.5" and the price is too dear.
    // Without a next step, or with no cost given, it stays empty.
    expandPrice->Show({.cost = costs ? Format("{0}/{1}", manager->TotalCoins(), FormatCost(expandCost)) : "",
                       .isKnown = status.expansion.has_value(),
                       .isPresent = manager->KnowsPrices(),
                       .isTooDear = costs && expandCost > static_cast<double>(manager->TotalCoins())});
    expandBeforeText->SetText(std::to_string(next.expansionLevel));
    // The parent is hidden, and with it all that stands beside the old level, so that one figure
    // is left when there is no next step.
    expandBeforeText->node.Parent()->SetActive(next.canExpand);
    // canExpand counts as 0 or 1: level 3 is followed by 4 if there is a next step, and by 3 if
    // not.
    expandAfterText->SetText(std::to_string(next.expansionLevel + next.canExpand));
}

void DessertShopGamePanel::ShowCookers() {
    for (int index = 0; index < CookerCount; ++index) {
        const bool isThere = manager->IsKnown() && manager->floor.IsCookerAvailable(index);
        Cooker(index).node.SetActive(isThere);
        // The same rule as in ShowRun, so it does not matter which of the two comes last.
        Cooker(index).GetButton().SetInteractable(isThere && !manager->floor.IsProducing(index));
    }
}

void DessertShopGamePanel::ShowIcons() {
    const ShopFloor& floor = manager->floor;
    // This may run before the pictures are known; OnVisualDataReady calls it again.
    for (int index = 0; index < CookerCount; ++index)
        Cooker(index).SetIcons(manager->icons.GetToolIcon(floor.GetCookerToolCode(index)),
                               manager->icons.GetFoodIcon(floor.GetCookerFoodType(index)));
    for (int slot = 0; slot < CustomerSlotCount; ++slot)
        if (const auto customer = floor.GetCustomer(slot))
            Slot(slot).SetWishIcon(manager->icons.GetFoodIcon(customer->foodType));
}

void DessertShopGamePanel::ShowStock(const FoodStockChangedEvent& change) {
    CookerNode& cooker = Cooker(change.cookerIndex);
    cooker.SetIcons("", manager->icons.GetFoodIcon(change.foodType));
    // Replaces what was noted before. If the stock falls from 5 to 3, two places are kept, and
    // Deliver lets two desserts fly from them.
    pendingConsumedFoodPositions.at(static_cast<size_t>(change.cookerIndex)) = cooker.ShowStock(change.stock);
}

void DessertShopGamePanel::ShowRun(const ProduceStateEvent& run) {
    const ShopFloor& floor = manager->floor;
    CookerNode& cooker = Cooker(run.cookerIndex);
    const float progress = floor.GetProduceProgress(run.cookerIndex);
    cooker.GetButton().SetInteractable(!run.isProducing && floor.IsCookerAvailable(run.cookerIndex));
    // The rest of the run: at a progress of 0.25, a run of 10 seconds has 7.5 left.
    if (run.isProducing) return cooker.BeginRun(progress, floor.config.produceTime * (1 - progress));
    run.hasBaked ? cooker.EndRun() : cooker.Rest();
}

// ---- Customers

void DessertShopGamePanel::OnCustomerChanged(const CustomerChangedEvent& change) {
    Attend(change.slotIndex);
}

void DessertShopGamePanel::HandleCustomerServed(const CustomerServedEvent& served) {
    // Put down before Attend, so that a task starting now finds it in its first round, and one at
    // work in its next.
    PlaceOf(served.slotIndex).delivery = served;
    Attend(served.slotIndex);
}

// A task that is at work looks at the floor again by itself.
void DessertShopGamePanel::Attend(int slot) {
    Place& place = PlaceOf(slot);
    // Two tasks in one place would move the same customer against each other.
    if (place.attending.Running()) return;
    // Follow may be over at once, when slot and floor already agree; then there is no handle worth
    // keeping.
    if (const TaskHandle task = Start(Follow(slot)); task.Running()) place.attending = task;
}

// Each round reads the floor afresh, since it may change during any wait. A customer who should
// leave takes several rounds: his exit is played, then the hidden slot makes the floor let him go,
// and then the place is either empty, which ends the task, or has someone new, who gets his
// entrance.
Task DessertShopGamePanel::Follow(int index) {
    ShopFloor& floor = manager->floor;
    CustomerSlot& slot = Slot(index);
    Place& place = PlaceOf(index);
    bool isDelighted = false;
    for (;;) {
        const std::optional<CustomerDemand> customer = floor.GetCustomer(index);
        // Taken out, so that it is played once. If the customer is gone already, it is dropped
        // with him.
        const std::optional<CustomerServedEvent> delivery = std::exchange(place.delivery, {});
        if (!customer) co_return slot.Clear();
        if (delivery) {
            // Asked before the flight, so that its time does not count as waiting. The answer is
            // kept for the exit, some rounds later.
            isDelighted = delivery->isFullySatisfied && slot.IsQuickServe();
            co_await Deliver(*delivery);
            continue;
        }
        if (!floor.ShouldLeave(index)) {
            slot.SetWishIcon(manager->icons.GetFoodIcon(customer->foodType));
            // Comes before the check below: a customer who is there gets his new wish, and one who
            // is not has it ready when he comes.
            slot.SetWish(*customer);
            if (slot.IsShowing()) co_return;
            AssignCharacterToSlot(slot);
            Task entrance = skipAnimationRemaining > 0 ? slot.Appear() : slot.PlayEntranceAnimation();
            // Lowered before the wait, so that the tasks of other places see the new count during
            // it.
            skipAnimationRemaining = std::max(0, skipAnimationRemaining - 1);
            co_await std::move(entrance);
        } else if (!slot.IsShowing()) {
            // The place is given up only when he is out of sight.
            floor.HandleCustomerLeft(index);
        } else if (manager->IsServing(index)) {
            // The answer may still bring him his desserts, so he does not walk off yet.
            co_await NextFrame();
        } else {
            // Taken back to false, since the next customer here may be handled by the same task
            // and must not inherit the joy.
            Task exit = std::exchange(isDelighted, false) ? slot.PlayHappyExitAnimation() : slot.PlayExitAnimation();
            co_await std::move(exit);
        }
    }
}

Task DessertShopGamePanel::Deliver(CustomerServedEvent served) {
    CustomerSlot& slot = Slot(served.slotIndex);
    const glm::vec3 target = slot.GetTargetIconWorldPosition();
    const glm::vec3 purse = image_coin->WorldPosition();
    Log::Verbose("[CoinTrace] HandleCustomerServed slot={} coinFrom=({}, {}) coinTo=({}, {})", served.slotIndex,
                 target.x, target.y, purse.x, purse.y);
    // Nobody waits for the coins; they fly alongside the desserts.
    flyingCoin->Play(target, purse);
    PlaySound("gold");

    // What he has asked for: the cooker may make something else by now.
    const std::optional<CustomerDemand> customer = manager->floor.GetCustomer(served.slotIndex);
    const std::string icon = customer ? manager->icons.GetFoodIcon(customer->foodType) : "";
    // Without a customer or a picture the coins have flown all the same, but no dessert does, and
    // "served" is not played.
    if (icon.empty()) co_return;
    // Emptied, so that the next delivery cannot start from the same places.
    auto starts = std::exchange(pendingConsumedFoodPositions.at(static_cast<size_t>(served.cookerIndex)), {});
    // At least one dessert flies, even if no place was noted.
    if (starts.empty()) starts.push_back(Cooker(served.cookerIndex).TrayPosition());
    Tween flight;
    for (const glm::vec3& start : starts) {
        const Ref<FlyingFood> food = &flyingFoodPool->Get();
        flight = food->Fly(icon, start, target, FlightSeconds);
        flight.OnEnded(this, [this, food] {
            if (food) flyingFoodPool->Release(*food);
        });
    }
    // All start together and take the same time, so the last one stands for all. The list is never
    // empty here, so there is one to wait for.
    co_await flight;
    PlaySound("served");
}

// Nobody stands at the counter twice, and the rarer people come only once they are friends.
void DessertShopGamePanel::AssignCharacterToSlot(CustomerSlot& slot) {
    const auto* cast = ServiceContainer::Find<NpcCatalogConfigSO>();
    if (!cast) return;
    std::vector<std::string> candidates;
    for (const NpcConfigSO& npc : cast->npcList) {
        const std::string& code = npc.identityCode;
        // This slot is among those compared, so while its last character is still assigned he is
        // not chosen again.
        const auto plays = [&](const Ref<CustomerSlot>& other) { return other->AssignedCharacterCode() == code; };
        if (npc.characterClass == CharacterClass::None || code.empty() || code == OnboardingCustomer) continue;
        // A friend missing from the cache counts as none, so SR characters stay away until the
        // data is there.
        if (npc.characterClass == CharacterClass::SR && !FriendDataCache::Current().TryGetByFriendCode(code)) continue;
        if (slot.CanDisplayCharacter(npc) && std::ranges::none_of(customerSlots, plays)) candidates.push_back(code);
    }
    Luck().Shuffle(candidates);
    // If nobody is left the slot gets an empty code, and Follow goes on to the entrance all the
    // same.
    slot.SetAssignedCharacter(candidates.empty() ? "" : candidates.front());
}

REGISTER(DessertShopGamePanel)

}  // namespace DessertShop
