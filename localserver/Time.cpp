#include "localserver/Rules.h"

// What happens by itself while time passes.
namespace localserver {

namespace {

constexpr Count LifeRunsFromTask = 16;  // until the main line has explained it, nobody gets weak

// A weak character loses a member of the team a day: the first one becomes a customer again.
void LoseDownline(World& world, Player& player) {
    for (Relation& relation : player.relations) {
        if (relation.status != 2) continue;
        const int intimacy = relation.metric;
        relation.status = 1;
        relation.metric = 50;
        world.Tell(player, "FRIEND_DOWNGRADED",
                   {{"relationId", relation.id},
                    {"friendId", world.tables.Find("Friends", "FriendCode", relation.friendCode).Integer("FriendID")},
                    {"friendCode", relation.friendCode},
                    {"trigger", "death_weakness"},
                    {"intimacyPct", intimacy},
                    {"intimacyBonusPct", 0},
                    {"thresholdPct", 50},
                    {"probabilityPct", 100},
                    {"rollPct", 0},
                    {"trustAfter", relation.metric},
                    {"downlineCountAfter", DownlineCount(player)},
                    {"downgradedAt", Moment(world.Now())}});
        return;
    }
}

void PassLife(World& world, Player& player) {
    const Time now = world.Now();
    if (MainTaskOrder(world, player) < LifeRunsFromTask) player.lifeExpiresAt = now + LongestLife;
    if (player.lifeExpiresAt > now) return;
    if (!player.dead) {
        player.dead = true;
        player.downlinesLost = 0;
        ++player.deaths;
        world.Tell(player, "PLAYER_DEAD", {{"playerId", player.id}});
    }
    while (player.downlinesLost < (now - player.lifeExpiresAt) / WeakLosesDownlineAfter) {
        ++player.downlinesLost;
        LoseDownline(world, player);
    }
}

}  // namespace

Count Random(Count limit) {
    Count random = 0;
    for (const char digit : Secret(7)) random = random * 16 + (digit <= '9' ? digit - '0' : digit - 'a' + 10);
    return random % limit;  // 56 bits against small limits: as good as even
}

void PassTime(World& world, Player& player) {
    if (const std::string month = Day(world.Now()).substr(0, 7); player.month != month) {
        player.month = month;
        for (Relation& relation : player.relations) relation.monthlyD = 0;
    }
    RenewDailyTasks(world, player);
    RecoverEnergy(player.energy, world.Now());
    PassLife(world, player);
    FinishTrainings(world, player);
    FinishDispatches(world, player);
}

}  // namespace localserver
