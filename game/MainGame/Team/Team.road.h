#pragma once
#include <string>

#include "localserver/rules/Rules.h"
#include "tour/Road.h"

// From a full heart to the player's next star. Each step holds what the screen says against the server.
namespace TeamSteps {

using Tour::Player;

inline bool Says(const Player& player, std::string_view where, std::string_view part) {
    return player[where].Text().find(part) != std::string::npos;
}

// For what other roads walk, such as lessons. No push tells of it.
inline void EditAccount(Player& player, const std::function<void(localserver::Player&)>& edit) {
    player.server.Edit(player.Number(), [&](localserver::World&, localserver::Player& account) { edit(account); });
}

// Lessons, the quiz and a good month.
inline void EarnNextStar(localserver::Player& account) {
    account.starTrainings = 2 * account.starLevel;
    account.quizPassed = true;
    for (localserver::Relation& relation : account.relations) relation.monthlyD += 3 * account.starLevel;
}

// ---- In the battle

inline void TapUntilCharging(Player& player) {
    player.Await("the next round", [&] { return player["btn_battle"].Interactable(); });
    for (int tap = 0; tap < 10; ++tap) player.Tap("btn_battle");
    player.See("longPressProgressFill");
}

inline void FightRound(Player& player) {
    TapUntilCharging(player);
    player.Hold("btn_battle", 1.6);
}

// To the last release; the verdict follows.
inline void FightBattle(Player& player) {
    player.See("btn_battle");
    for (int round = 0; round < 4; ++round) FightRound(player);
}

// `gap` is how it is written: "14/18". Returns to the screen below.
inline void LoseBattle(Player& player, const std::string& gap) {
    FightBattle(player);
    player.See("btn_fail");
    player.Picture("lost").Check(Says(player, "txt_failGap", gap), "what is missing: " + gap);
    player.Tap("btn_fail").Gone("PromoteBattlePanel");
}

inline void WinBattle(Player& player) {
    FightBattle(player);
    player.See("btn_success");
    player.Run(1);
    player.Picture("won").Tap("btn_success").Gone("PromoteBattlePanel");
}

// ---- Out from the dispatch window, and home

inline void SendAway(Player& player) {
    player.See("img_city");
    player.Picture("city").Tap("btn_go").SeeToast("派遣成功").See("txt_time");
    player.CheckEqual(player.Account()["dispatches"].AsList()->size(), 1u, "members who are away");
    player.Skip(5min);
    player.Picture("away");
}

inline void TakeRewards(Player& player, const std::function<void()>& callHome) {
    const int64_t coins = player.Owned("03302");
    callHome();
    while (!player.Has("btn_ok")) {
        player.Await("a reward", [&] { return player.Has("btn_ok") || player.Has("GetRareItemWindow"); });
        if (player.Has("GetRareItemWindow")) player.Tap("GetRareItemWindow/收下").Gone("GetRareItemWindow");
    }
    const std::string brought = std::to_string(player.Owned("03302") - coins);
    player.Picture("rewards").Check(Says(player, "DispatchFinishWindow/rewards", brought), "coins " + brought);
    player.Tap("btn_ok").Gone("DispatchFinishWindow");
}

// ---- From the hub

// With so much D waiting in each area.
inline void CollideD(Player& player, int left, int right) {
    const auto shows = [&](int onLeft, int onRight) {
        player.Await("the D of both areas", [&] {
            return player["txt_leftDNum"].Text() == fmt::format("{}\nD", onLeft) &&
                   player["txt_rightDNum"].Text() == fmt::format("{}\nD", onRight);
        });
    };
    const int pairs = std::min(left, right);
    const int64_t wealth = player.Owned("03301");
    player.Tap("teamTab").See("txt_leftDNum");
    shows(left, right);
    player.Picture("team").Tap("TeamPanel/btn_claim").See("TeamGetGWTipPanel");
    player.Run(1.2);
    player.Picture("collision").Check(Says(player, "pairs", std::to_string(pairs)), "the pairs");
    player.Check(Says(player, "gw", std::to_string(player.Owned("03301") - wealth)), "the wealth that was paid");
    player.Tap("Button Close").Gone("TeamGetGWTipPanel");
    shows(left - pairs, right - pairs);
}

// For a player who has all that it takes.
inline void TakeNextStar(Player& player) {
    const auto star = [&] { return player.Account()["starLevel"].To<int>().value_or(0); };
    const int before = star();
    player.Tap("townTab").Tap("promote").Await(
        "all three ticks", [&] { return player.Has("btn_submit") && player["btn_submit"].Interactable(); });
    const std::string next = player["txtNext"].Text();
    player.Picture("star").Tap("btn_submit").SeeToast("晋升成功");
    player.Await("the new rank", [&] { return player.Has("txtNow") && player["txtNow"].Text() == next; });
    player.Picture("promoted").CheckEqual(star(), before + 1, "the star");
    player.Tap("PromoteWindow/close").Gone("PromoteWindow");
}

}  // namespace TeamSteps
