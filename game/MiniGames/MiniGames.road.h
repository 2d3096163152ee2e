#pragma once
#include <functional>
#include <map>
#include <string>

#include "MainGame/Map/Map.road.h"
#include "MainGame/Map/SceneDataService.h"
#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Items/UseItemPanel.h"
#include "MiniGames/Panels/WinPanel.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "tour/Road.h"

// The steps that every game's road and tests share. Rich has all venues open.
namespace MiniGames::Road {
using Tour::Player;

// ---- What the server knows

// Oldest first; each has "result" ("" while it is open), "level" and "rewards".
inline Json::List Matches(const Player& player) {
    const Json account = player.Account();
    return account["matches"].AsList() ? *account["matches"].AsList() : Json::List();
}

// Before he goes there: the level that comes next at the venue, and energy for some rounds.
inline void Arrange(Player& player, const std::string& venue, int level, int energy = 60) {
    const int32_t id = SceneDataService::Current().GetSceneIdByName(venue);
    player.server.Change(player.Number(),
                         fmt::format(R"({{"venues":{{"{}":{{"unlocked":true,"level":{}}}}},"energy":{{"value":{}}}}})",
                                     id, level, energy));
}

// ---- There and back

// Those that a venue or a reward brings the first time, the new friend whom one may end with, and a reminder that is
// due.
inline void ReadStories(Player& player) {
    const auto isTelling = [] { return Panels::IsPresent(PanelType::StoryDialogPanel); };
    const auto isReminding = [] { return Panels::IsPresent(PanelType::CommonBlockTipsPanel); };
    const auto hasMet = [] { return Panels::IsPresent(PanelType::GetClientWindow); };
    while (player.RunUntil([&] { return isTelling() || isReminding() || hasMet(); }, 1)) {
        if (isTelling())
            player.ReadStory();
        else if (isReminding())
            player.Tap("CommonBlockTipsPanel/btn_back").Gone("CommonBlockTipsPanel");
        else
            player.Tap("GetClientWindow/btn_close").Gone("GetClientWindow");
    }
}

// From the town, over the map, to the venue's start panel.
inline void GoToVenue(Player& player, const std::string& venue) {
    MapRoad::TapHouse(player, venue);
    player.AwaitScene(venue);
    ReadStories(player);
    player.See("StartPanel");
}

// From "StartPanel", "PausePanel", "WinPanel", a fail panel, or the "bar" above a board.
inline void GoHome(Player& player, const std::string& panel) {
    const std::string venue = player.App().scenes.Active();
    player.Tap(panel + "/home");
    player.AwaitScene("MainScene");
    player.See("ZonePanel");
    player.Check(std::abs(MapRoad::HeightOf(player, venue)) < 0.3f, "the map shows where he comes from");
}

// ---- Rounds

// Taps a button of `panel` that starts a round, which must open exactly one match where the game has a session.
inline void PayForRound(Player& player, const std::string& panel, const std::string& button) {
    const int before = player.server.Requests("/game/scene/{id}/enter");
    const bool isVenue = SceneDataService::Current().GetSceneIdByName(player.App().scenes.Active()) > 0;
    player.Tap(panel + "/" + button).Gone(panel);
    player.CheckEqual(player.server.Requests("/game/scene/{id}/enter"), before + isVenue, "matches that were opened");
}
inline void StartRound(Player& player) {
    PayForRound(player, "StartPanel", "start");
}
inline void NextLevel(Player& player) {
    const int32_t won = Matches(player).empty() ? 0 : *Matches(player).back()["level"].To<int32_t>();
    PayForRound(player, "WinPanel", "next");
    if (won > 0) player.CheckEqual(*Matches(player).back()["level"].To<int32_t>(), won + 1, "the next level");
}

// `play` makes the winning moves. The win panel must then show what the server has paid, and the account hold it.
inline void Win(Player& player, const std::function<void()>& play) {
    const Json bagBefore = player.Account()["bag"];
    play();
    player.See("WinPanel/preview");
    player.Run(1);  // it counts
    ReadStories(player);
    const Json match = Matches(player).back();
    player.CheckEqual(match["result"].To<std::string>().value_or(""), "win", "the match on the server");
    std::map<std::string, std::string> paid, shown;
    for (const Json& reward : match["rewards"].AsList() ? *match["rewards"].AsList() : Json::List()) {
        const std::string code = *reward["itemCode"].To<std::string>();
        const int64_t quantity = *reward["quantity"].To<int64_t>();
        paid[code] = fmt::format("x{}", quantity);
        const std::string held = code == "coin" ? "03302" : code;
        player.Check(player.Owned(held) >= bagBefore[held].To<int64_t>().value_or(0) + quantity, code + " is paid");
    }
    for (const Node* cell : player["WinPanel/rewards"].node.Children())
        shown[cell->Get<RewardItemElement>()->ItemCode()] = cell->Get<ItemCell>()->text;
    player.Check(paid.contains(player["WinPanel/preview"].As<RewardItemElement>().ItemCode()), "one of it is large");
    player.Check(!paid.empty() && shown == paid, "the win panel shows what the server has paid");
}

// ---- In a round

inline Player& AwaitHand(Player& player, const std::string& atWhat) {
    return player.Await("the hand points at " + atWhat, MiniGameGuide::IsShowing);
}
inline Node& HandTarget() {
    return GuideAnchorRegistry::TryGet(MiniGameGuide::CurrentAnchorId())->Target();
}

inline void WatchFilm(Player& player) {
    player.See("MiniGameAdPopupWindow");
    const double frame = std::exchange(player.frameSeconds, 0.1);
    player.Gone("MiniGameAdPopupWindow", 60);
    player.frameSeconds = frame;
}

// Gets the item for a film, without using it.
inline void GetItem(Player& player, const std::string& key) {
    player.Tap(key).Tap("UseItemPanel/get");
    WatchFilm(player);
    player.Gone("UseItemPanel");
    player.CheckEqual(UseItemPanel::GetUseCount(key), 1, key + " in hand");
}
inline void UseItem(Player& player, const std::string& key) {
    GetItem(player, key);
    player.Tap(key);
    player.Check(UseItemPanel::IsUsed(key), key + " is used");
}

inline void Pause(Player& player) {
    player.Tap("pause").See("PausePanel");
    player.Settle();
}
inline void Resume(Player& player) {
    player.Tap("PausePanel/resume").Gone("PausePanel");
}

// To the start panel. GoHome(player, "bar") leads out, too.
inline void LeaveRound(Player& player) {
    player.Tap("bar/back").See("StartPanel");
    player.Settle();
}

// Does nothing until the round is lost.
inline void LetTimeRunOut(Player& player) {
    const double frame = std::exchange(player.frameSeconds, 0.25);
    player.See("FailPanel", 600);
    player.frameSeconds = frame;
    player.Settle();
}

// After the game has been lost: the same match goes on.
inline void Revive(Player& player, const std::string& panel = "FailPanel") {
    const Json::List before = Matches(player);
    player.Tap(panel + "/revive");
    WatchFilm(player);
    player.Gone(panel);
    player.Check(Matches(player) == before, "a revival neither ends a match nor opens one");
}

// After the game has been lost: its match is settled as failed, and another is paid for.
inline void GiveUpAndRestart(Player& player, const std::string& panel = "FailPanel") {
    PayForRound(player, panel, "restart");
    if (const Json::List matches = Matches(player); matches.size() > 1)
        player.CheckEqual(matches[matches.size() - 2]["result"].To<std::string>().value_or(""), "fail",
                          "the lost match");
}

}  // namespace MiniGames::Road
