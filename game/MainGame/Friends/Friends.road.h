#pragma once
#include <string>

#include "tour/Road.h"

// Steps with one character. Each holds what the screen says against the server.
namespace FriendSteps {

using Tour::Player;

// As the server has it: "id", "status", "zone", "metric", "position" (of today's answer).
inline int64_t OnServer(const Player& player, std::string_view code, std::string_view field) {
    const engine::Json account = player.Account();
    for (const engine::Json& relation : *account["relations"].AsList())
        if (relation["friendCode"] == code) return relation[field].To<int64_t>().value_or(-1);
    return -1;
}

// ---- From the hub

inline void OpenFriend(Player& player, const std::string& name) {
    player.Tap("friendsTab").Tap("FriendsClientsWindow/" + name).See("MyTeamPanel");
}

// Answers everybody who has an open question, and is back in the town.
inline void AnswerQuiz(Player& player) {
    player.Tap("townTab").Tap("quiz").See("btn_start");
    player.Picture("quiz").Tap("btn_start");
    for (bool isFirst = true;; isFirst = false) {
        player.Await("a question or the end", [&] { return player.Has("Selection_1") || player.Has("btn_done"); });
        if (player.Has("btn_done")) break;
        player.Run(1);
        if (isFirst) player.Picture("question");
        player.Tap("Selection_1").See("btn_next");
        if (isFirst) player.Picture("answered");
        player.Tap("btn_next");
    }
    player.Picture("quiz-done").Tap("btn_done").Gone("DailyProblemWindow");
}

// ---- On the character's own screen

inline void CheckMetric(Player& player, const std::string& code) {
    player.CheckEqual(player.See("txt_affection").Text(), fmt::format("{}%", OnServer(player, code, "metric")),
                      "the metric");
}

// Until the friend has replied.
inline void Answer(Player& player, const std::string& choice) {
    const auto lines = [&] { return player["bubbles"].node.Children().size(); };
    const size_t before = lines();
    player.Tap(choice).Await("the reply", [&] { return lines() == before + 2; });
}

inline void ChatOnce(Player& player, const std::string& code) {
    player.Tap("btn_message").See("Selection_1");
    player.Picture("chat");
    Answer(player, "Selection_1");
    player.Run(0.5);
    player.Picture("reply");
    player.CheckEqual(OnServer(player, code, "position"), 1, "the answer");
    player.Tap("MainMessageWindow/btn_back").Gone("MainMessageWindow").Gone("FavorabilityChangeWindow");
    CheckMetric(player, code);
}

// Back to the list.
inline void ReadOpenStory(Player& player) {
    player.ReadTranscript().Tap("StoryReviewPanel/close").Gone("StoryReviewPanel");
}

// The one that waits in the character's list.
inline void ReadNewStory(Player& player) {
    if (!player.Has("StoryReviewPanel")) {  // or the hand has led here
        if (!player.Has("StoryListWindow")) player.Tap("btn_story");
        player.Tap(*player.See("StoryListWindow/redDot").node.Parent()).Tap("阅读");
    }
    ReadOpenStory(player);
    player.Tap("StoryListWindow/close").Gone("StoryListWindow");
}

// Among the gifts. Returns how many, when the thanks show.
inline int SendAllThatAreTaken(Player& player, const std::string& itemCode, const std::string& picture = "") {
    player.Tap("gift_" + itemCode).Await("the preview", [&] { return player["Button +"].Interactable(); });
    const std::string range = player["txt_quantity"].Text();
    const int most = std::stoi(range.substr(range.find('/') + 1));
    for (int chosen = 1; chosen < most; ++chosen) player.Tap("Button +");
    if (!picture.empty()) player.Picture(picture);
    player.Tap("send").See("FavorabilityChangeWindow");
    return most;
}

inline void GiveGifts(Player& player, const std::string& code, const std::string& itemCode) {
    const int64_t owned = player.Owned(itemCode);
    const int most = SendAllThatAreTaken(player.Tap("btn_gift"), itemCode, "gifts");
    player.Run(0.5);
    player.Picture("thanks").Gone("FavorabilityChangeWindow");
    player.CheckEqual(player.Owned(itemCode), owned - most, "gifts in the bag");
    CheckMetric(player, code);
}

// ---- In the area window: 1 is left, 2 right. A forced guide shows the way by itself.

inline void ChooseArea(Player& player, const std::string& code, int zone) {
    player.See("ChoiceDownlineAreaWindow");
    if (code == "zsf" || code == "ltc") {
        player.See("hole");
        player.Run(0.5);
        player.Picture("area").Tap("hole");
        player.Run(0.5);
        player.Tap("hole");
    } else {
        player.Tap(zone == 1 ? "toggle_left" : "toggle_right").Picture("area").Tap("confirm");
    }
    player.Gone("ChoiceDownlineAreaWindow");
    player.CheckEqual(OnServer(player, code, "zone"), zone, "the area");
}

}  // namespace FriendSteps
