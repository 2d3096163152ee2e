/*
 * Answers what a player wears, changes it, and tells which outfits the player's world level opens.
 * The change and the box both ask MayWear, so the box lists just the ids that a change would
 * accept besides 0. FashionView builds the description of a worn outfit and serves callers outside
 * these endpoints as well.
 */
#include "localserver/rules/Rules.h"

// What a player wears, and the box that opens more of it.
namespace localserver {

namespace {

// The stranger is declared here so that it is still alive while FashionView reads whatever
// Somebody returned.
json::value Fashion(Call& call) {
    Player stranger;
    return FashionView(call.world, Somebody(call, stranger));
}

bool MayWear(const Player& player, const Row& fashion) {
    // The row is tested first, so an id without a row never gets as far as the level. The limit
    // itself counts as reached: OpenLevel 5 suits world level 5.
    return fashion && fashion.Integer("OpenLevel") <= player.worldLevel;
}

json::value ChangeFashion(Call& call) {
    const Count id = call.Integer("fashionId");
    // Id 0 needs no row and leaves the player without an outfit. The refusal comes before anything
    // is written, so a locked outfit changes neither fashion nor wornAt.
    if (id != 0 && !MayWear(call.player, call.world.tables.Find("Fashions", "ID", id)))
        throw Refusal{"FashionMessages.FASHION_LOCKED"};
    call.player.fashion = static_cast<int>(id);
    call.player.wornAt = call.world.Now();
    return {{"playerId", call.player.id}, {"fashionId", id}, {"wornAt", Moment(call.player.wornAt)}};
}

// The box shows what the player's level may wear and is not used up: the rings of honour are for those who keep it.
json::value OpenFashionBox(Call& call) {
    const Player& player = call.player;
    if (Owned(player, item::FashionBox) < 1) throw Refusal{"CommonMessages.ITEM_QUANTITY_INSUFFICIENT"};
    json::array unlocked;
    for (const Row& row : call.world.tables.Rows("Fashions"))
        if (MayWear(player, row)) unlocked.push_back(row.Integer("ID"));
    // Counted before the array is moved into the answer, since fashionCount is filled in after
    // that.
    const std::size_t count = unlocked.size();
    return {{"playerId", player.id},
            {"itemCode", item::FashionBox},
            {"useCount", 0},
            {"remainQuantity", Owned(player, item::FashionBox)},
            {"worldLevel", player.worldLevel},
            {"fashionIds", std::move(unlocked)},
            {"fashionCount", count}};
}

}  // namespace

std::span<const Endpoint> FashionEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/fashion/current", "playerId i?", Fashion},
        {"POST", "/game/fashion/change", "fashionId i", ChangeFashion},
        {"POST", "/game/fashion/use_unlock_item", "", OpenFashionBox},
    };
    return table;
}

json::object FashionView(const World& world, const Player& player) {
    // A player who has never changed has wornAt 0 and gets an empty text instead of a moment.
    return {{"playerId", player.id},
            {"fashionId", player.fashion},
            {"fashionName", world.tables.Find("Fashions", "ID", player.fashion).Text("Name")},
            {"wornAt", player.wornAt > 0 ? Moment(player.wornAt) : ""}};
}

}  // namespace localserver
