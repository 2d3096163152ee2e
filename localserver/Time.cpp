/*
 * Brings a player up to the present when PassTime is called: month and daily tasks, energy, life,
 * then trainings and dispatches, rank and mail. PassLife declares him dead once lifeExpiresAt is
 * reached, then has LoseDownline run for each full WeakLosesDownlineAfter since. It keeps count in
 * downlinesLost, so that no interval counts twice however often it is called. WeakSeconds measures
 * from the same moment.
 */
#include <algorithm>
#include <limits>
#include <utility>

#include "localserver/rules/Rules.h"

// What happens by itself while time passes.
namespace localserver {

namespace {

bool IsBusy(const Player& player, const Relation& relation) {
    return std::ranges::count(player.dispatches, relation.id, &Dispatch::relationId) > 0 ||
           std::ranges::count(player.trainings, relation.id, &Training::relationId) > 0;
}

// A weak character loses a member of the team a day, who becomes a customer again: the first who has nothing to do, if
// there is one.
void LoseDownline(World& world, Player& player) {
    Relation* lost = nullptr;
    for (Relation& relation : player.relations)
        if (relation.status == Relation::Downline && (!lost || (IsBusy(player, *lost) && !IsBusy(player, relation))))
            lost = &relation;
    if (!lost) return;
    CallOff(world, player, *lost);
    const int intimacy = std::exchange(lost->metric, 50);
    // Changed before the message is put together, so that downlineCountAfter no longer has this
    // one in it.
    lost->status = Relation::Customer;
    world.Tell(player, "FRIEND_DOWNGRADED",
               {{"relationId", lost->id},
                {"friendId", world.tables.Find("Friends", "FriendCode", lost->friendCode).Integer("FriendID")},
                {"friendCode", lost->friendCode},
                {"trigger", "death_weakness"},
                {"intimacyPct", intimacy},
                {"intimacyBonusPct", 0},
                {"thresholdPct", 50},
                {"probabilityPct", 100},
                {"rollPct", 0},
                {"trustAfter", lost->metric},
                {"downlineCountAfter", DownlineCount(player)},
                {"downgradedAt", Moment(world.Now())}});
}

void PassLife(World& world, Player& player) {
    const Time now = world.Now();
    // Until the tutorial is completed, the end of life moves along with the clock.
    if (player.tutorialCompleted != 1) player.lifeExpiresAt = now + LongestLife(world, player);
    if (player.lifeExpiresAt > now) return;
    if (!player.dead) {
        player.dead = true;
        player.downlinesLost = 0;
        ++player.deaths;
        world.Tell(player, "PLAYER_DEAD", {{"playerId", player.id}});
    }
    // The division drops the unfinished interval: after two and a half, downlinesLost climbs to 2,
    // also in a single call after a long absence. It climbs even when nobody is left to lose, or
    // the loop would not end.
    while (player.downlinesLost < (now - player.lifeExpiresAt) / WeakLosesDownlineAfter) {
        ++player.downlinesLost;
        LoseDownline(world, player);
    }
}

}  // namespace

Count WeakSeconds(const World& world, const Player& player) {
    // 0 for the living, whose lifeExpiresAt lies ahead.
    return std::clamp<Count>(world.Now() - player.lifeExpiresAt, 0, std::numeric_limits<std::int32_t>::max());
}

Count Random(World& world, Count limit) {
    // With byHand the digits come from the hash of a running number, so the same count gives the
    // same draw. Fourteen hex digits fit a signed 64-bit number.
    const std::string digits = world.byHand ? Hash(std::to_string(++world.draws)).substr(0, 14) : Secret(7);
    const Count random = std::stoll(digits, nullptr, 16);
    return random % limit;  // 56 bits against small limits: as good as even
}

void PassTime(World& world, Player& player) {
    if (const std::string month = Day(world.Now()).substr(0, 7); player.month != month) {
        player.month = month;
        for (Relation& relation : player.relations) relation.monthlyD = 0;
    }
    RenewDailyTasks(world, player);
    RecoverEnergy(world, player);
    PassLife(world, player);
    FinishTrainings(world, player);
    FinishDispatches(world, player);
    RaiseRank(world, player);
    DeliverMails(world, player);
}

}  // namespace localserver
