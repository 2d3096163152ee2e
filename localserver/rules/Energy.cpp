/*
 * Shows a player's energy, grants more for finished videos, and sets the rules for how much is
 * full and how much time brings back. EnergyView only reads the stored value, so regained energy
 * shows up there once RecoverEnergy has run.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// The energy that games cost: it comes back with time and for videos.
namespace localserver {

namespace {

constexpr Time EnergyComesBackEvery = 5 * 60;
constexpr int VideosADay = 5;
constexpr Count VideoEnergy = 10;

// Videos start again at the town's midnight.
int VideosToday(const World& world, const Energy& energy) {
    // An old count is not cleared, just read as 0; CompleteVideo later replaces count and day
    // together.
    return energy.videoDay == Day(world.Now()) ? energy.videos : 0;
}

json::value EnergyView(Call& call) {
    const Energy& energy = call.player.energy;
    const Time now = call.world.Now();
    const int videos = VideosToday(call.world, energy);
    const Count full = FullEnergy(call.world, call.player);
    // Shifts to the town's clock, rounds down to the day, adds one day and shifts back. Were the
    // town 3600 seconds ahead, 90000 would give 86400 + 86400 - 3600 = 169200.
    const Time midnight = (now + AheadOfUtc) / 86400 * 86400 + 86400 - AheadOfUtc;
    return {{"energy", energy.value},
            {"naturalRecoveryLimit", full},
            {"recoveryIntervalSeconds", EnergyComesBackEvery},
            {"nextRecoveryAt", energy.value < full ? Moment(energy.since + EnergyComesBackEvery) : ""},
            {"unlimitedActive", energy.unlimitedUntil > now},
            {"unlimitedUntil", energy.unlimitedUntil > now ? Moment(energy.unlimitedUntil) : ""},
            {"unlimitedTicketCount", Owned(call.player, item::UnlimitedEnergy)},
            {"videoRewardLimit", VideosADay},
            {"videoRewardCount", videos},
            {"videoRewardRemaining", VideosADay - videos},
            {"videoRewardResetAt", Moment(midnight)},
            {"canClaimVideoReward", videos < VideosADay && energy.value < full},
            {"serverTime", Moment(now)}};
}

json::value CompleteVideo(Call& call) {
    Energy& energy = call.player.energy;
    const Time now = call.world.Now();
    if (!call.Flag("completed")) throw Refusal{"EnergyMessages.VIDEO_INCOMPLETE"};
    const int videos = VideosToday(call.world, energy);
    const char* outcome = "GRANTED";
    if (energy.value >= FullEnergy(call.world, call.player)) outcome = "REJECTED_FULL";
    // Comes second so that the daily limit wins when both reasons hold. Either one is answered as
    // an outcome, not thrown as a refusal.
    if (videos >= VideosADay) outcome = "REJECTED_DAILY_LIMIT";
    const bool granted = std::string_view(outcome) == "GRANTED";
    if (granted) {
        // Not capped at full: 29 of 30 becomes 39, and RecoverEnergy leaves such a surplus alone.
        energy.value += VideoEnergy;
        energy.videos = videos + 1;
        energy.videoDay = Day(now);
    }
    return {{"clientEventId", call.Text("clientEventId")},
            {"outcome", outcome},
            {"rewardedEnergy", granted ? VideoEnergy : 0},
            {"rewardDate", Day(now)},
            {"processedAt", Moment(now)}};
}

}  // namespace

std::span<const Endpoint> EnergyEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/energy/status", "", EnergyView},
        {"POST", "/game/energy/settle", "clientEventId s", EnergyView, EachCounts},
        {"POST", "/game/energy/video/complete", "clientEventId s, completed b, videoId s?", CompleteVideo},
    };
    return table;
}

Count FullEnergy(const World& world, const Player& player) {
    // Bonus minutes count as the points regained in that time: 50 minutes are 3000 / 300 = 10, so
    // full is 40.
    return 30 + BonusesOf(world, player).energyMinutes * 60 / EnergyComesBackEvery;
}

void RecoverEnergy(const World& world, Player& player) {
    Energy& energy = player.energy;
    const Time now = world.Now();
    const Count full = FullEnergy(world, player);
    // While full, the start moves along with the clock, so no time is saved up for later. A clock
    // behind the start also begins anew.
    if (energy.value >= full || now < energy.since) {
        energy.since = now;
        return;
    }
    const Count points = (now - energy.since) / EnergyComesBackEvery;
    energy.value = std::min(full, energy.value + points);
    // Keeps the unfinished interval: from 1000 to 1700 brings 2 points and moves the start to
    // 1600, leaving 100 seconds to count next time.
    energy.since = energy.value == full ? now : energy.since + points * EnergyComesBackEvery;
}

}  // namespace localserver
