/*
 * Ranks neighbours and players together by wealth, stars or worship, and lets a player worship
 * somebody for coins. Ranking builds a fresh sorted list for each request, and all three endpoints
 * start from it, so they know the same people. Worship received is kept in one map of the world by
 * id, for neighbours and players alike, so their ids must not overlap. The daily limit is kept
 * with the worshipper.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// The ranking with its worship: the neighbours of the table and the players of this server.
namespace localserver {

namespace {

// A snapshot of one entry, whose texts and numbers are copies. The pointer leads into the world's
// list of players and holds just as long as that list is not changed.
struct Ranked {
    Count id;
    std::string identity, name, rank;
    Count wealth, star;
    Count worshipped;
    const Player* player;  // none for a neighbour
};

std::string BoardOf(const Call& call) {
    return call.Text("rankCode").empty() ? "wealth" : call.Text("rankCode");
}

std::vector<Ranked> Ranking(const Call& call) {
    // The map both checks the name of a board and says which field to sort by. A new board needs
    // an entry here and a field in Ranked.
    static const std::map<std::string, Count Ranked::*> boards = {
        {"wealth", &Ranked::wealth}, {"star", &Ranked::star}, {"worship", &Ranked::worshipped}};
    const auto board = boards.find(BoardOf(call));
    if (board == boards.end()) throw Refusal{"RankMessages.BOARD_UNKNOWN"};
    const World& world = call.world;
    std::vector<Ranked> all;
    for (const Row& row : world.tables.Rows("Neighbours")) {
        const auto found = world.state.worships.find(static_cast<int>(row.Integer("PlayerID")));
        // A neighbour starts with the worships of the table and adds those received here: 120 and
        // 3 make 123. Players start at 0.
        all.push_back({row.Integer("PlayerID"), row.Text("Identity"), row.Text("Nickname"), row.Text("Rank"),
                       row.Integer("Wealth"), row.Integer("Star"),
                       row.Integer("Worships") + (found == world.state.worships.end() ? 0 : found->second), nullptr});
    }
    for (const Player& player : world.state.players) {
        // A player without an identity code is not ranked, and so can be neither looked up nor
        // worshipped.
        if (player.identityCode.empty()) continue;
        const auto found = world.state.worships.find(player.id);
        all.push_back({player.id, player.identityCode, player.nickname, player.rank, Owned(player, item::Wealth),
                       player.starLevel, found == world.state.worships.end() ? 0 : found->second, &player});
    }
    // Highest first. Equal values keep the order in which they were added, so neighbours stand
    // before players.
    std::ranges::stable_sort(all, std::greater(), board->second);
    return all;
}

json::object RankRow(const Ranked& ranked, std::size_t place) {
    return {{"rankNo", place},
            {"playerId", ranked.id},
            {"identityCode", ranked.identity},
            {"displayName", ranked.name},
            {"nickname", ranked.name},
            {"realLevel", ranked.rank},
            {"worshipCount", ranked.worshipped}};
}

json::value RankList(Call& call) {
    json::array rows;
    // The size before the row is added gives its place, so the first one is 1.
    for (const Ranked& ranked : Ranking(call)) rows.push_back(RankRow(ranked, rows.size() + 1));
    const std::size_t total = rows.size();
    return {{"rankCode", BoardOf(call)}, {"total", total}, {"rows", std::move(rows)}};
}

json::value RankDetail(Call& call) {
    std::size_t place = 0;
    for (const Ranked& ranked : Ranking(call)) {
        ++place;
        if (ranked.id != call.Integer("playerId")) continue;
        json::object detail = RankRow(ranked, place);
        // A neighbour has no Player, so an empty one with the right id stands in and the views
        // show its default values.
        Player neighbour;
        neighbour.id = static_cast<int>(ranked.id);
        const Player& player = ranked.player ? *ranked.player : neighbour;
        detail["fashion"] = FashionView(call.world, player);
        detail["equipment"] = EquipmentView(player);
        detail["aura"] = "";
        detail["pet"] = "";
        detail["level"] = ranked.star;
        const Quotients quotients = QuotientsOf(call.world, player);
        detail["iq"] = quotients.iq;
        detail["eq"] = quotients.eq;
        detail["aq"] = quotients.aq;
        detail["influence"] = player.influence;
        return detail;
    }
    throw Refusal{"RankMessages.PLAYER_NOT_FOUND"};
}

json::value Worship(Call& call) {
    constexpr int WorshipsADay = 10;
    constexpr Count Thanks = 10;
    Player& player = call.player;
    // Taken before the worship is counted, so the answer adds 1 to the old number. An unknown id
    // is refused before it can use up one of the day's worships.
    const auto ranking = Ranking(call);
    const auto whom = std::ranges::find(ranking, call.Integer("playerId"), &Ranked::id);
    if (whom == ranking.end()) throw Refusal{"RankMessages.PLAYER_NOT_FOUND"};
    // The first worship on another day starts the count again. The day is stored before the limit
    // is checked, which lets the tenth pass and refuses the eleventh.
    if (player.worshipDay != Day(call.world.Now())) player.worships = 0;
    player.worshipDay = Day(call.world.Now());
    if (player.worships >= WorshipsADay) throw Refusal{"RankMessages.WORSHIP_LIMIT"};
    Give(player, item::Coin, Thanks);
    ++call.world.state.worships[static_cast<int>(whom->id)];
    // The day's count goes up here, while the answer is built, and would stand still if this field
    // were dropped.
    return {{"worshipCount", whom->worshipped + 1},
            {"dailyWorshipCount", ++player.worships},
            {"rewardItemCode", "coin"},
            {"rewardQuantity", Thanks},
            {"rewardKind", "currency"},
            {"coinBalanceAfter", Owned(player, item::Coin)}};
}

}  // namespace

std::span<const Endpoint> LeaderboardEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/rank/list", "rankCode s?", RankList},
        {"GET", "/game/rank/detail", "playerId i, rankCode s?", RankDetail},
        {"POST", "/game/rank/worship", "playerId i, listType s?", Worship},
    };
    return table;
}

}  // namespace localserver
