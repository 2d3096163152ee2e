/*
 * Plays the whole visit to the gate as a player would: rules, cards, two tickets earned, two
 * draws, one card redeemed, and back to the town. The steps build on each other's account:
 * EarnTickets leaves exactly the two tickets that the two DrawOnce calls spend, and the shards set
 * at the start pay for the card. After each reward the quantities held in the game are compared
 * with those of the account.
 */
#include <algorithm>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Draw/PrizeRing.h"
#include "MainGame/Guides/Guides.road.h"
#include "tour/Road.h"
#include "ui/widgets/Image.h"

namespace {

using Tour::Player;
constexpr const char *Ticket = "02401", *Shard = "01201";

// Every reward ends here. The window for a rare item comes only with some prizes and lies before
// the list of what was won, so it is closed first if it is there.
void TakeReward(Player& player, const std::string& picture) {
    MainGame::GuideRoad::SeeReward(player);
    player.Run(1);
    player.Picture(picture);
    if (player.Has("GetRareItemWindow")) player.Tap("GetRareItemWindow/收下").Gone("GetRareItemWindow");
    player.Tap("获得奖励").Gone("ItemObtainedWindow");
}

void CheckHeld(Player& player, const std::string& itemCode) {
    // An unknown quantity becomes -1, so that it does not pass for an item of which the player has
    // none.
    player.CheckEqual(MainGame::BagDataService::Current().TryGetQty(itemCode).value_or(-1), player.Owned(itemCode),
                      itemCode);
    player.CheckEqual(player["tickets/amount"].Text(), std::to_string(player.Owned(Ticket)), "the tickets shown");
}

void EarnTickets(Player& player) {
    // With no ticket in the bag the button must answer with a toast and begin no draw.
    player.Tap("machine/btn_draw").SeeToast("抽奖券不足").Tap("task1/btn_go");
    TakeReward(player, "free-ticket");
    player.Check(!player["task1/btn_go"].Interactable(), "there is one free ticket a day");
    player.Tap("task3/btn_go").See("MiniGameAdPopupWindow");
    player.Gone("MiniGameAdPopupWindow", 60);
    TakeReward(player, "advert-ticket");
    player.CheckEqual(player.Owned(Ticket), 2, "tickets earned");
    CheckHeld(player, Ticket);
}

void DrawOnce(Player& player) {
    const auto& ring = player["Items"].As<MainGame::PrizeRing>();
    const int64_t tickets = player.Owned(Ticket);
    // The second tap follows at once and must not begin a second draw; the check for one ticket
    // less below would show it.
    player.Tap("machine/btn_draw").TapNow("machine/btn_draw");
    player.Run(1);
    // True as soon as the frame of one cell is partly transparent, which is the sign that the
    // light has reached the prize.
    const auto flickers = [&ring] {
        return std::ranges::any_of(ring.node.Children(), [](engine::Node* cell) {
            return cell->Find("frame")->Get<engine::Image>()->color.alpha < 255;
        });
    };
    player.Picture("spinning").Await("the prize flickers", flickers);
    // The first record is taken for the draw just made; the light must stand on its item.
    const std::string chosen = player.Account()["draws"]["records"][0]["itemCode"].To<std::string>().value_or("");
    player.CheckEqual(ring.LitItemCode(), chosen, "the prize on which the light stands");
    player.Run(0.5);
    player.Picture("landed");
    TakeReward(player, "prize");
    player.CheckEqual(player.Owned(Ticket), tickets - 1, "tickets after a draw");
    CheckHeld(player, chosen);
    player.Run(3);
}

void RedeemACard(Player& player) {
    // Read just before the card is bought, so that the check does not depend on what the draws
    // have given.
    const int64_t shards = player.Owned(Shard);
    player.Check(!player["card_skx/btn_redeem"].Interactable(), "苏可欣 asks for a third downline");
    player.Tap("card_lx/btn_redeem").See("GetClientWindow");
    player.Run(1);
    player.Picture("new-friend").Tap("GetClientWindow/btn_close").Gone("GetClientWindow").See("card_lx/已兑换");
    player.CheckEqual(player.Owned(Shard), shards - 30, "shards after a card");
    player.CheckEqual(player["fragments"].Text(), std::to_string(shards - 30), "the shards shown");
    player.Picture("redeemed");
}

}  // namespace

ROAD("draw") {
    // No tickets, so that the first tap is refused, and 45 shards, enough for one card at 30.
    player.server.Change(Rich, R"({"bag":{"02401":0,"01201":45}})");
    player.LogInAs(Rich).Tap("gate").See("btn_enter");
    player.Picture("gate").Tap("btn_enter").See("GateOfOpportunityDesc");
    player.Picture("rules").Tap("知道了").Gone("GateOfOpportunityDesc").Picture("cards").Tap("去抽奖").See("machine");
    player.Picture("ring");
    EarnTickets(player);
    DrawOnce(player);
    DrawOnce(player);
    player.Tap("GateOfOpportunityDraw/btn_close").Gone("GateOfOpportunityDraw");
    RedeemACard(player);
    player.Tap("GateOfOpportunityAction/btn_back").See("btn_enter");
    player.Tap("townTab").See("TownPanel");
    player.Run(1);
    // Leaving the gate for the town is a second exit from its page, and the rules were already
    // shown at the first.
    player.Check(!player.Has("GateOfOpportunityDesc"), "the rules are told once");
}
