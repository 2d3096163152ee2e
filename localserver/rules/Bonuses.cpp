/*
 * Adds up the row of the player's occupation in Skills and the piece in each of his slots into one
 * Bonuses. It is read from the tables at each call and not stored, so a change of equipment counts
 * at once. Columns ties column names to members, and QuotientsOf applies the result to the
 * player's own values.
 */
#include "localserver/rules/Bonuses.h"

#include <algorithm>

namespace localserver {

namespace {

// The columns of Equips.xml and server/Profile.xml.
constexpr std::pair<const char*, Count Bonuses::*> Columns[] = {
    {"Power", &Bonuses::energyMinutes},
    {"HP", &Bonuses::lifeMinutes},
    {"TrainingBonus", &Bonuses::trainingPercent},
    {"IQ", &Bonuses::iq},
    {"EQ", &Bonuses::eq},
    {"AQ", &Bonuses::aq},
    {"Bonus_IQ", &Bonuses::iqPercent},
    {"Bonus_EQ", &Bonuses::eqPercent},
    {"Bonus_AQ", &Bonuses::aqPercent},
    {"GiftBonus", &Bonuses::giftPercent},
    {"Intimacy", &Bonuses::intimacyPercent},
    {"ShopBonus", &Bonuses::shopPercent},
    {"GameBonus", &Bonuses::gamePercent},
    {"TrafficBonus", &Bonuses::dispatchCoinPercent},
    {"BonusRate", &Bonuses::dispatchChancePercent},
};

void Add(Bonuses& bonuses, const Row& row) {
    // Tables carry different columns; one that a row lacks adds nothing.
    for (const auto& [column, member] : Columns)
        if (row.Has(column)) bonuses.*member += row.Integer(column);
}

const Row& IdentityOf(const World& world, const Player& player) {
    return world.tables.Find("game_identity_config", "Identity_code", player.identityCode);
}

std::string TypeOf(const World& world, int slot) {
    return world.tables.Find("EquipType", "Type", slot).Text("TypeName");
}

}  // namespace

const std::vector<Row>& PiecesOf(const World& world, const Player& player, int slot) {
    const std::string type = TypeOf(world, slot);
    const auto& own =
        world.tables.Rows(type + (IdentityOf(world, player).Integer("Gender") == 1 ? "_Male" : "_Female"));
    // Pieces made for the gender go first, as in "Tool_Male"; without such rows the table of the
    // bare type serves both.
    return own.empty() ? world.tables.Rows(type) : own;
}

Bonuses BonusesOf(const World& world, const Player& player) {
    Bonuses bonuses;
    Add(bonuses, world.tables.Find("Skills", "Occupation", IdentityOf(world, player).Text("Occupation")));
    for (const auto& [slot, level] : player.equipment) {
        const auto& pieces = PiecesOf(world, player, slot);
        if (pieces.empty()) continue;
        // Levels count from 0, and one beyond the table gets the last piece: level 7 of 5 pieces
        // reads index 4.
        const Row& piece = pieces[std::min<std::size_t>(level, pieces.size() - 1)];
        // ReduceTime is missing from Columns because its meaning depends on the slot: minutes of
        // training for a Tool, per cent of dispatch for the others.
        Add(bonuses, piece);
        (TypeOf(world, slot) == "Tool" ? bonuses.trainingMinutes : bonuses.dispatchPercent) +=
            piece.Integer("ReduceTime");
    }
    return bonuses;
}

Quotients QuotientsOf(const World& world, const Player& player) {
    const Bonuses bonuses = BonusesOf(world, player);
    const auto with = [](double own, Count more, Count percent) {
        // Fixed points come before the percentage: 50 of his own, 10 more and 20 per cent give 72.
        return (own + static_cast<double>(more)) * static_cast<double>(100 + percent) / 100;
    };
    return {with(player.iq, bonuses.iq, bonuses.iqPercent), with(player.eq, bonuses.eq, bonuses.eqPercent),
            with(player.aq, bonuses.aq, bonuses.aqPercent)};
}

}  // namespace localserver
