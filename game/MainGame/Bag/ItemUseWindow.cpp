/*
 * Shows one item and either uses it on the spot, for capsules, or leads to the panel where it is
 * spent. OnEnter chooses the context, Setup derives the route and the layout from it, and the
 * texts, quantity and buttons are then filled from currentData. Changes in the bag come in through
 * OnBagChanged. While UseCapsules runs, usingItem keeps both buttons off, and the outcome goes to
 * AnnounceCapsules or ExplainFailure.
 */
#include "MainGame/Bag/ItemUseWindow.h"

#include <algorithm>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemDataConfig.h"
#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/SelectionsWindow.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/ServerMessageResolver.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "ui/widgets/TextField.h"

namespace MainGame {
namespace {

// Keeps one context between SetPendingCapsuleContext and the opening that takes it. A second call
// before then replaces the first.
struct PendingContext {
    static auto& Slot() { return Application::Current().Service<PendingContext>().context; }
    ItemUseWindowContext context;
};

std::string_view RouteName(ItemUseRouteCatalog::UseRoute route) {
    // Indexed by the enum's value, so the names must follow the order of UseRoute, and a new route
    // needs its name here.
    constexpr std::string_view Names[] = {"None",       "Capsule",    "TrainingMaterial", "Gift",
                                          "SrFragment", "DrawTicket", "ExchangeTicket"};
    return Names[static_cast<size_t>(route)];
}

void DismissFailure() {
    BagDataService::Current().NotifyMutation();
    Panels::Close(PanelType::ItemUseWindow);
}

void AnnounceCapsules(const RequestResult<UseConsumableResultModel>& used) {
    Log::Info("[ItemUseWindow] 使用消耗品成功: itemCode={}, used={}, remain={}", used.data->itemCode,
              used.data->usedCount, used.data->remainQuantity);
    SignalBus::Publish(CapsuleUsedSignal{ItemUseWindow::CapsuleItemCode});
    UserProfileRefresher::Refresh();
    BagDataService::Current().NotifyMutation();
}

std::string ExplainFailure(const RequestResult<UseConsumableResultModel>& used) {
    Log::Warning("[ItemUseWindow] 使用消耗品失败: err={}", used.errorMessage);
    // The item window stays open behind this dialog; DismissFailure closes it once the player
    // confirms.
    SelectionsWindow::Open({.Title = GetText("使用失败"),
                            .Description = ItemUseWindow::FailureText(used.errorMessage),
                            .Options = {{GetText("确定"), {&BagDataService::Current(), DismissFailure}}}});
    return "";
}

}  // namespace

// ---- Texts

std::string ItemUseWindow::HowToObtainText(std::string_view obtainPath) {
    constexpr std::string_view Comma = "、";
    std::string text;
    while (!obtainPath.empty()) {
        // Ways are parted by either mark, and a mark not found is npos, which min discards. The
        // comma takes three bytes in UTF-8, the bar one. "A、B|C" is cut at 1 and loses 4 bytes,
        // "B|C" is cut at 1 and loses 2, and "C" runs to its end, where the outer min keeps
        // remove_prefix within the text.
        const size_t comma = obtainPath.find(Comma), end = std::min({comma, obtainPath.find('|'), obtainPath.size()});
        // Each way is translated by itself, because the table holds them in Chinese. Blank parts,
        // as between two marks in a row, add no separator.
        if (const auto way = Trim(obtainPath.substr(0, end)); !way.empty())
            text.append(text.empty() ? "" : GetText("、")).append(GetText(way));
        obtainPath.remove_prefix(std::min(obtainPath.size(), end + (end == comma ? Comma.size() : 1)));
    }
    return text.empty() ? GetText("暂无") : text;
}

std::string ItemUseWindow::FailureText(const std::string& error) {
    if (error.empty()) return GetText("请稍后重试");
    // Text without "Messages." is shown to the player as it came. Otherwise the resolver is asked,
    // and a general sentence stands in when it has nothing to offer.
    if (error.find("Messages.") == std::string::npos) return error;
    const std::string_view text = ServerMessageResolver::OwnText(error, ServerMessageResolver::UsingAnItem);
    return GetText(text.empty() ? "操作失败，请稍后重试" : text);
}

// ---- Showing an item

void ItemUseWindow::SetPendingCapsuleContext(ItemUseWindowContext context) {
    PendingContext::Slot() = std::move(context);
}

void ItemUseWindow::OnStart() {
    capsuleUseNumInput->ended.Add({this, [this](const std::string&) { TakeUseQuantity(); }});
    BagDataService::Current().CacheChanged.Add({this, &ItemUseWindow::OnBagChanged});
}

void ItemUseWindow::OnEnter() {
    WaitsFor(*capsuleUseButton, BagDataService::Current().uses);
    const auto given = GetParameter<ItemUseWindowContext>();
    // An item code of 0 means that the opening brought no context. The exchange empties the slot,
    // so a pending context serves one opening; if the opening has its own, the pending one stays
    // for a later one.
    Setup(given.itemCode != 0 ? given : std::exchange(PendingContext::Slot(), {}));
}

void ItemUseWindow::OnExit() {
    StopTasks();
    // A use that is stopped here, or that ended by closing the page, does not reach its own reset.
    // Without this line the next opening would start with both buttons off.
    usingItem = false;
}

void ItemUseWindow::Setup(ItemUseWindowContext context) {
    currentData = std::move(context);
    const bool isCapsule = currentData.itemCode == CapsuleItemCode;
    // The capsule is settled by its number, so its type is not checked against the route table.
    route = isCapsule ? UseRoute::Capsule : ItemUseRouteCatalog::Resolve(currentData.itemType, Code5());
    Log::Info("[ItemUseWindow] 打开: itemCode={} ({}), itemType={}, qty={}, capsule={}, route={}", currentData.itemCode,
              Code5(), currentData.itemType, currentData.totalQuantity, TrueOrFalse(isCapsule), RouteName(route));
    usuallyRoot->SetActive(!isCapsule);
    capsuleRoot->SetActive(isCapsule);
    shownTexts.Open(*this, &ItemUseWindow::RefreshTexts, {ItemDataConfig::Current()});
    ShowQuantity();
}

void ItemUseWindow::RefreshTexts() {
    const LocalizedItemView view = item->BindItem(Code5(), currentData.displayName, currentData.description);
    item->ApplyRarity(view.Rarity);
    // Has to follow BindItem, so that an icon given with the context wins over the one found by
    // code.
    if (!currentData.icon.empty()) item->SetIcon(currentData.icon);
    descText->SetText(view.IsValid() ? view.Description : currentData.description);
    const ItemDataConfig::Entry* entry = ItemDataConfig::Current().TryGet(currentData.itemCode);
    // An item missing from the table passes an empty text, which HowToObtainText turns into its
    // "none yet" wording.
    howToObtainText->SetText(HowToObtainText(entry ? entry->obtainPath : ""));
}

// A fetch that changes nothing leaves alone what the player has typed.
void ItemUseWindow::OnBagChanged() {
    const std::optional<int32_t> held = BagDataService::Current().TryGetQty(Code5());
    // A code for which the cache has no quantity leaves the window as it is. ShowQuantity puts the
    // input back to 1, hence the test for a real change.
    if (held && Changes(currentData.totalQuantity, *held)) ShowQuantity();
}

void ItemUseWindow::ShowQuantity() {
    for (const Ref<Label>& label : {totalText, capsuleTotalText})
        label->SetText(std::to_string(currentData.totalQuantity));
    // With nothing held the input is locked and still reads 1; UpdateButtons turns the use button
    // off in that case.
    capsuleUseNumInput->SetInteractable(currentData.totalQuantity > 0);
    capsuleUseNumInput->SetTextSilently("1");
    UpdateButtons();
}

void ItemUseWindow::UpdateButtons() {
    // Both states are worked out afresh from usingItem, route and quantity, so this must be called
    // after any of them changes.
    goUseButton->SetInteractable(!usingItem && route != UseRoute::None);
    capsuleUseButton->SetInteractable(!usingItem && currentData.totalQuantity > 0);
}

// ---- Leading on

void ItemUseWindow::OnGoUseClicked() {
    if (usingItem) return;
    Log::Info("[ItemUseWindow] 前往使用: itemCode={}, itemType={}, route={}", currentData.itemCode,
              currentData.itemType, RouteName(route));
    // Checked before the page closes, so that a route without a panel leaves the window open.
    // Capsules belong here because they are used in this window.
    if (route == UseRoute::None || route == UseRoute::Capsule)
        return Log::Warning("[ItemUseWindow] route={}（itemCode={}, itemType={}）无对应界面，按钮应已置灰",
                            RouteName(route), currentData.itemCode, currentData.itemType);
    ClosePage();
    switch (route) {
        case UseRoute::TrainingMaterial:
            return GoToTab(PanelType::TrainPanel);
        case UseRoute::Gift:
            return GoToTab(PanelType::FriendsClientsWindow);
        case UseRoute::SrFragment:
            return GoToTab(PanelType::GateOfOpportunity);
        case UseRoute::DrawTicket:
            return Panels::Load(PanelType::GateOfOpportunityDraw);
        // Only ExchangeTicket gets here, since None and Capsule have returned above.
        default:
            return Panels::Load(PanelType::ShopPanel);
    }
}

// The bag would lie over it.
void ItemUseWindow::GoToTab(PanelType tab) {
    MainSceneGuidePanel* hub = MainSceneGuidePanel::Instance();
    if (!hub) return Log::Warning("[ItemUseWindow] 未取到 MainSceneGuidePanel，无法切到 {} Tab", Key(tab));
    // Closed only after the hub has been found; otherwise the player would lose the bag and arrive
    // nowhere.
    Panels::Close(PanelType::BagPanel);
    hub->SwitchPanel(std::string(Key(tab)));
}

void ItemUseWindow::OnBuyClicked() {
    ClosePage();
    // The shop is opened with its own text code for capsules, not with the bag's number 1101.
    Panels::Load(PanelType::ShopPanel, std::string(CapsuleShopItemCode));
}

// ---- Capsules

int32_t ItemUseWindow::TakeUseQuantity() {
    const int32_t typed = ParseInt(capsuleUseNumInput->Text()).value_or(0);
    // Text that is no number counts as 0. The inner max keeps the upper bound from falling below
    // 0, which std::clamp does not allow. With 5 held, "9" becomes 5 and "-2" becomes 0, and the
    // input is rewritten to match.
    const int32_t quantity = std::clamp(typed, 0, std::max(currentData.totalQuantity, 0));
    capsuleUseNumInput->SetTextSilently(std::to_string(quantity));
    return quantity;
}

void ItemUseWindow::OnCapsuleUseClicked() {
    if (usingItem) return;
    const int32_t count = TakeUseQuantity();
    // TakeUseQuantity can return 0, for an empty input for instance, and that must not become a
    // request.
    if (count < 1) return Toast("请输入有效的使用数量");
    Start(UseCapsules(count));
}

Task ItemUseWindow::UseCapsules(int32_t count) {
    // Set before the first co_await, so that a second click during the request returns early.
    usingItem = true;
    UpdateButtons();
    Log::Info("[ItemUseWindow] 使用消耗品上报: itemCode={}, count={}", Code5(), count);
    const auto use = BagDataService::Current().UseConsumable(Code5(), count);
    Tell(use, {.done = "使用成功"}, AnnounceCapsules, ExplainFailure);
    // After a success the page closes only when the wait for the latest profile is over. usingItem
    // stays set on this path, which keeps the buttons off until OnExit clears it; a failure falls
    // through and frees them at once.
    if (co_await use.truth) {
        co_await UserProfileRefresher::Latest();
        co_return ClosePage();
    }
    usingItem = false;
    UpdateButtons();
}

REGISTER(ItemUseWindow)

}  // namespace MainGame
