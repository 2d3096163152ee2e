/*
 * Keeps the player's daily sign-in and pays its rewards. Both endpoints first bring the stored
 * counts to the present day with Current. SignInStatus only shows the result and what today is
 * worth, while SignInToday raises the counts, stores them and gives the reward of the day together
 * with that of a milestone reached by it.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// A reward for every day, and more for many days of one month.
namespace localserver {

namespace {

// Starts over when the table is shorter than the month: with 7 rows, day 7 takes the last and day
// 8 the first again. The day counts from 1; 0 would not give a proper index.
std::vector<Amount> RewardOfDay(const World& world, int day) {
    const auto& rows = world.tables.Rows("SignInDays");
    return rows.empty() ? std::vector<Amount>() : rows[(day - 1) % rows.size()].Amounts("Rewards");
}

// The counts as they stand today: a new month starts at none, a missed day ends the row of days.
SignIn Current(const SignIn& stored, Time now) {
    // A copy, which only SignInToday stores. lastDay stays as it was, so that the callers can
    // still compare it with today.
    SignIn signIn = stored;
    // The first seven characters of a day are its year and month, so the same month of another
    // year counts as new. Milestones go with the count, as they can be reached again each month.
    if (signIn.lastDay.substr(0, 7) != Day(now).substr(0, 7)) {
        signIn.monthDays = 0;
        signIn.milestones.clear();
    }
    // The row also goes on across the end of a month. Last signed on the 3rd, it is still whole on
    // the 4th; on the 5th it falls to 0, and signing makes it 1.
    if (signIn.lastDay != Day(now) && signIn.lastDay != Day(now - 86400)) signIn.inARow = 0;
    return signIn;
}

json::object Config(const std::vector<Amount>& rewards) {
    return {{"rewards", AsRewards(rewards)}};
}

json::value SignInStatus(Call& call) {
    const Time now = call.world.Now();
    const SignIn signIn = Current(call.player.signIn, now);
    const bool signedToday = signIn.lastDay == Day(now);
    // The number that today has or would get among the signed days of the month: after 4 of them
    // it is 5 before signing and stays 5 afterwards, so the reward shown does not jump ahead.
    const int today = signIn.monthDays + (signedToday ? 0 : 1);
    json::array milestones, reachedToday, days;
    for (const Row& row : call.world.tables.Rows("SignInMilestones")) {
        const int id = static_cast<int>(row.Integer("MilestoneID")), needed = static_cast<int>(row.Integer("Days"));
        const auto rewards = row.Amounts("Rewards");
        const bool claimed = std::count(signIn.milestones.begin(), signIn.milestones.end(), id) > 0;
        milestones.push_back({{"milestoneId", id},
                              {"requiredDays", needed},
                              {"rewardConfig", Config(rewards)},
                              {"isClaimed", claimed},
                              {"isUnlocked", signIn.monthDays >= needed}});
        // Compared with today's number, so it appears before signing too, while isUnlocked above
        // waits until the day is counted.
        if (needed == today)
            reachedToday.push_back({{"milestoneId", id}, {"requiredDays", needed}, {"rewards", AsRewards(rewards)}});
    }
    for (int day = 1; day <= static_cast<int>(call.world.tables.Rows("SignInDays").size()); ++day)
        days.push_back({{"dayIndex", day},
                        {"rewardConfig", Config(RewardOfDay(call.world, day))},
                        {"isClaimed", day <= signIn.monthDays}});
    return {{"lastSigninDate", signIn.lastDay},
            {"monthSigninCount", signIn.monthDays},
            {"continuousSigninDays", signIn.inARow},
            {"totalSigninDays", signIn.total},
            {"todaySigned", signedToday},
            {"canSigninToday", !signedToday},
            {"milestones", std::move(milestones)},
            {"dailyRewards", std::move(days)},
            {"todayReward",
             {{"rewards", AsRewards(RewardOfDay(call.world, today))}, {"milestoneRewards", std::move(reachedToday)}}}};
}

json::value SignInToday(Call& call) {
    const Time now = call.world.Now();
    SignIn signIn = Current(call.player.signIn, now);
    // Must come before the counts are raised: it is what keeps a second call on the same day from
    // paying again.
    if (signIn.lastDay == Day(now)) throw Refusal{"SignInMessages.ALREADY_SIGNED"};
    signIn.lastDay = Day(now);
    ++signIn.monthDays;
    ++signIn.inARow;
    ++signIn.total;
    // Uses the count that was just raised, so the first day of a month takes the first row.
    std::vector<Amount> rewards = RewardOfDay(call.world, signIn.monthDays);
    for (const Row& row : call.world.tables.Rows("SignInMilestones")) {
        // Equality is enough, since the count grows by one at a time and so meets each number once
        // a month. A milestone added to the table below the present count is not made up for.
        if (row.Integer("Days") != signIn.monthDays) continue;
        signIn.milestones.push_back(static_cast<int>(row.Integer("MilestoneID")));
        for (const Amount& amount : row.Amounts("Rewards")) rewards.push_back(amount);
    }
    // Stored before Happened and Reward, so that whatever they set off finds today signed.
    call.player.signIn = signIn;
    Happened(call.world, call.player, {.event = "evt.signin.done"});
    return {{"signinDate", signIn.lastDay},
            {"monthSigninCount", signIn.monthDays},
            {"continuousSigninDays", signIn.inARow},
            {"totalSigninDays", signIn.total},
            {"rewards", Reward(call.player, rewards)}};
}

}  // namespace

std::span<const Endpoint> SigninEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/signin/status", "", SignInStatus},
        {"POST", "/game/signin/signin", "", SignInToday},
    };
    return table;
}

}  // namespace localserver
