/*
 * Answers the calls for sign-in, mail, notices and the ranking; days and months turn at the town's
 * midnight, through Day. Nothing runs at midnight itself: old sign-in counts and worships are
 * reset when a call next needs them, and expired mail is dropped when the list is fetched.
 * SendMail fills the list that the mail handlers work on. The ranking is built and sorted anew for
 * each call from the Neighbours table and the players, and its entries point into the state, so
 * they must not be kept.
 */
#include <algorithm>

#include "localserver/rules/Rules.h"

// What comes with the days: sign-in, mail, notices, and the ranking with its worship.
namespace localserver {

namespace {

constexpr Time MailLasts = 30 * 24 * 3600;

// --- Signing in

std::vector<Amount> RewardOfDay(const World& world, int day) {
    const auto& rows = world.tables.Rows("SignInDays");
    // Days start at 1 and the table repeats when it is shorter than the month: with 7 rows, day 8
    // earns the reward of day 1 again.
    return rows.empty() ? std::vector<Amount>() : Amounts(rows[(day - 1) % rows.size()].Text("Rewards"));
}

// The counts as they stand today: a new month starts at none, a missed day ends the row of days.
SignIn Current(const SignIn& stored, Time now) {
    // Works on a copy, so that merely looking at the status changes nothing; SignInToday is the
    // one to store the result.
    SignIn signIn = stored;
    // The first seven characters are year and month, as in "2026-12". A player who never signed in
    // has no such day and starts at none as well.
    if (signIn.lastDay.substr(0, 7) != Day(now).substr(0, 7)) {
        signIn.monthDays = 0;
        signIn.milestones.clear();
    }
    // The row of days outlives the change of month: signed in on 31 December, he begins January
    // with no days of the month but his row intact. The town's clock has a fixed offset, so 86400
    // seconds back is always the day before.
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
    // The number that today's sign-in has or would have. After four sign-ins it is 5, and once he
    // has signed it is still 5, so todayReward stays the same all day.
    const int today = signIn.monthDays + (signedToday ? 0 : 1);
    json::array milestones, reachedToday, days;
    for (const Row& row : call.world.tables.Rows("SignInMilestones")) {
        const int id = static_cast<int>(row.Integer("MilestoneID")), needed = static_cast<int>(row.Integer("Days"));
        const auto rewards = Amounts(row.Text("Rewards"));
        const bool claimed = std::count(signIn.milestones.begin(), signIn.milestones.end(), id) > 0;
        // Unlocked goes by the days already signed, claimed by the milestones noted at sign-in.
        milestones.push_back({{"milestoneId", id},
                              {"requiredDays", needed},
                              {"rewardConfig", Config(rewards)},
                              {"isClaimed", claimed},
                              {"isUnlocked", signIn.monthDays >= needed}});
        // Only a milestone that falls exactly on today's number belongs to today's reward.
        if (needed == today)
            reachedToday.push_back({{"milestoneId", id}, {"requiredDays", needed}, {"rewards", AsRewards(rewards)}});
    }
    // These are sign-ins of the month, not dates: after three of them days 1 to 3 show as claimed,
    // whichever dates they fell on.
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
    // Changed as a copy and stored further down, so a refusal leaves the player as he was.
    SignIn signIn = Current(call.player.signIn, now);
    if (signIn.lastDay == Day(now)) throw Refusal{"SignInMessages.ALREADY_SIGNED"};
    signIn.lastDay = Day(now);
    // Raised before the reward is looked up, so the first sign-in of a month gets day 1.
    ++signIn.monthDays;
    ++signIn.inARow;
    ++signIn.total;
    std::vector<Amount> rewards = RewardOfDay(call.world, signIn.monthDays);
    for (const Row& row : call.world.tables.Rows("SignInMilestones")) {
        // Equality is enough, as the count grows by one at a time and so meets each milestone once
        // a month. Its reward is paid along with the day's, without a claim of its own.
        if (row.Integer("Days") != signIn.monthDays) continue;
        signIn.milestones.push_back(static_cast<int>(row.Integer("MilestoneID")));
        for (const Amount& amount : Amounts(row.Text("Rewards"))) rewards.push_back(amount);
    }
    // Stored before Happened is told, so that whatever looks at the player there finds today
    // signed.
    call.player.signIn = signIn;
    Happened(call.world, call.player, {.event = "evt.signin.done"});
    return {{"signinDate", signIn.lastDay},
            {"monthSigninCount", signIn.monthDays},
            {"continuousSigninDays", signIn.inARow},
            {"totalSigninDays", signIn.total},
            {"rewards", Reward(call.player, rewards)}};
}

// --- Mail

json::value Mails(Call& call) {
    auto& mails = call.player.mails;
    // Expired mail goes for good here, together with any attachment not yet claimed.
    std::erase_if(mails, [&](const Mail& mail) { return mail.expiresAt <= call.world.Now(); });
    json::array all;
    // SendMail appends, so walking backwards puts the newest first.
    for (auto newest = mails.rbegin(); newest != mails.rend(); ++newest) {
        const Mail& mail = *newest;
        json::array attachment;
        for (const auto& [code, quantity] : mail.attachment)
            attachment.push_back({{"itemCode", code}, {"quantity", quantity}});
        all.push_back({{"mailId", mail.id},
                       {"mailType", mail.type},
                       {"title", mail.title},
                       {"content", mail.content},
                       {"sender", mail.sender},
                       {"status", mail.status},
                       {"attachment", std::move(attachment)},
                       {"typeIdentifier", mail.typeIdentifier},
                       {"createTime", mail.createdAt},
                       {"expireTime", mail.expiresAt},
                       {"readTime", mail.readAt},
                       {"receiveTime", mail.claimedAt}});
    }
    return Page(all, call.Integer("page_num"), call.Integer("page_size"));
}

std::vector<Count> AskedMails(const Call& call) {
    std::vector<Count> ids;
    // Throws if the call has no mailIds, so it is only for handlers whose entry in Table asks for
    // them.
    FromJson(call.values.at("mailIds"), ids);
    return ids;
}

Mail* Find(Player& player, Count id) {
    for (Mail& mail : player.mails)
        if (mail.id == id) return &mail;
    return nullptr;
}

json::value ReadMails(Call& call) {
    int updated = 0;
    for (const Count id : AskedMails(call)) {
        Mail* mail = Find(call.player, id);
        // Status goes from 0, unread, to 1, read, to 2, claimed. Only unread mail may move to 1:
        // setting a claimed one back would let ClaimMails pay it out again.
        if (!mail || mail->status != 0) continue;
        mail->status = 1;
        mail->readAt = call.world.Now();
        ++updated;
    }
    return {{"updated", updated}};
}

json::value DeleteMails(Call& call) {
    const auto asked = AskedMails(call);
    const auto deleted = std::erase_if(call.player.mails, [&](const Mail& mail) {
        // Mail with an attachment that is not claimed yet stays, even when asked for, and is not
        // counted as deleted.
        return std::count(asked.begin(), asked.end(), mail.id) > 0 && (mail.attachment.empty() || mail.status == 2);
    });
    return {{"deleted", deleted}};
}

json::value ClaimMails(Call& call) {
    json::array results;
    for (const Count id : AskedMails(call)) {
        Mail* mail = Find(call.player, id);
        // An empty text means that the claim succeeds. The missing mail is asked about first
        // because the other questions follow the pointer.
        const char* problem = !mail                      ? "邮件不存在"
                              : mail->status == 2        ? "邮件已领取"
                              : mail->attachment.empty() ? "邮件无可领附件"
                                                         : "";
        if (!*problem) {
            for (const auto& [code, quantity] : mail->attachment) Give(call.player, code, quantity);
            // Set within the loop, so an id named twice in one call is paid once and reported as
            // already claimed the second time.
            mail->status = 2;
            mail->claimedAt = call.world.Now();
        }
        results.push_back({{"mailId", id}, {"success", !*problem}, {"message", problem}});
    }
    return results;
}

// --- Notices

json::object NoticeView(const Row& row) {
    // Used for the list and the single notice alike; the content is left out here and added by
    // Notice alone.
    return {{"noticeId", row.Integer("NoticeID")},  {"noticeTitle", row.Text("Title")},
            {"noticeType", row.Integer("Type")},    {"status", 0},
            {"sortOrder", row.Integer("NoticeID")}, {"createTime", row.Text("Date")},
            {"updateTime", row.Text("Date")}};
}

json::value Notices(Call& call) {
    json::array all;
    for (const Row& row : call.world.tables.Rows("Notices"))
        if (!call.Has("noticeType") || row.Integer("Type") == call.Integer("noticeType"))
            all.push_back(NoticeView(row));
    return Page(all, call.Integer("pageNum", 1), call.Integer("pageSize", 20));
}

json::value Notice(Call& call) {
    const Row& row = call.world.tables.Find("Notices", "NoticeID", call.Integer("id"));
    if (row.attributes.empty()) throw Refusal{"NoticeMessages.NOTICE_NOT_FOUND"};
    json::object notice = NoticeView(row);
    notice["noticeContent"] = row.Text("Content");
    return notice;
}

// --- The ranking: the neighbours of the table and the players of this server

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
    // Each board is a member of Ranked, so the sort below can take its column from this map.
    static const std::map<std::string, Count Ranked::*> boards = {
        {"wealth", &Ranked::wealth}, {"star", &Ranked::star}, {"worship", &Ranked::worshipped}};
    const auto board = boards.find(BoardOf(call));
    if (board == boards.end()) throw Refusal{"RankMessages.BOARD_UNKNOWN"};
    const World& world = call.world;
    std::vector<Ranked> all;
    for (const Row& row : world.tables.Rows("Neighbours")) {
        // Neighbours and players share one map of worships, keyed by id.
        const auto found = world.state.worships.find(static_cast<int>(row.Integer("PlayerID")));
        all.push_back({row.Integer("PlayerID"), row.Text("Identity"), row.Text("Nickname"), row.Text("Rank"),
                       row.Integer("Wealth"), row.Integer("Star"),
                       found == world.state.worships.end() ? 0 : found->second, nullptr});
    }
    for (const Player& player : world.state.players) {
        // A player who has no identity yet does not appear, and so can be neither looked up nor
        // worshipped.
        if (player.identityCode.empty()) continue;
        const auto found = world.state.worships.find(player.id);
        all.push_back({player.id, player.identityCode, player.nickname, player.rank, Owned(player, item::Wealth),
                       player.starLevel, found == world.state.worships.end() ? 0 : found->second, &player});
    }
    // Highest first. Equals keep the order in which they were added, so a neighbour stands above a
    // player with the same wealth.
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
    // The size before the row is added gives its place: the first gets 1. Equals do not share a
    // place.
    for (const Ranked& ranked : Ranking(call)) rows.push_back(RankRow(ranked, rows.size() + 1));
    const std::size_t total = rows.size();
    return {{"rankCode", BoardOf(call)}, {"total", total}, {"rows", std::move(rows)}};
}

json::value RankDetail(Call& call) {
    std::size_t place = 0;
    for (const Ranked& ranked : Ranking(call)) {
        // Counted before the comparison, so that the place agrees with the one in RankList.
        ++place;
        if (ranked.id != call.Integer("playerId")) continue;
        json::object detail = RankRow(ranked, place);
        // A neighbour has no Player, so an otherwise fresh one with his id stands in: his looks,
        // equipment and quotients come from that, while name, level and worships come from the
        // table and the state.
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
    const auto ranking = Ranking(call);
    const int whom = static_cast<int>(call.Integer("playerId"));
    // Keeps ids that nobody has out of the map, where the increment below would create an entry.
    if (std::none_of(ranking.begin(), ranking.end(), [&](const Ranked& ranked) { return ranked.id == whom; }))
        throw Refusal{"RankMessages.PLAYER_NOT_FOUND"};
    // Has to come before the limit is checked, or yesterday's ten would still block him. With 9
    // used the tenth goes through, and the eleventh is refused.
    if (player.worshipDay != Day(call.world.Now())) player.worships = 0;
    player.worshipDay = Day(call.world.Now());
    if (player.worships >= WorshipsADay) throw Refusal{"RankMessages.WORSHIP_LIMIT"};
    // The coins go to the one who worships, not to the one worshipped, and are given first so that
    // coinBalanceAfter includes them: 90 before is answered as 100.
    Give(player, item::Coin, Thanks);
    return {{"worshipCount", ++call.world.state.worships[whom]},
            {"dailyWorshipCount", ++player.worships},
            {"rewardItemCode", "coin"},
            {"rewardQuantity", Thanks},
            {"rewardKind", "currency"},
            {"coinBalanceAfter", Owned(player, item::Coin)}};
}

constexpr Endpoint Table[] = {
    {"GET", "/game/signin/status", "", SignInStatus},
    {"POST", "/game/signin/signin", "", SignInToday},
    {"GET", "/game/mail/list", "page_num i, page_size i", Mails},
    {"POST", "/game/mail/read", "mailIds l", ReadMails},
    {"POST", "/game/mail/delete", "mailIds l", DeleteMails},
    {"POST", "/game/mail/claim", "mailIds l", ClaimMails},
    {"GET", "/game/notice/list", "noticeType i?, pageNum i?, pageSize i?", Notices},
    {"GET", "/game/notice/{id}", "id i", Notice},
    {"GET", "/game/rank/list", "rankCode s?", RankList},
    {"GET", "/game/rank/detail", "playerId i, rankCode s?", RankDetail},
    {"POST", "/game/rank/worship", "playerId i, listType s?", Worship},
};

}  // namespace

std::span<const Endpoint> CalendarEndpoints() {
    return Table;
}

std::string InAllLanguages(const std::string& simplified, const std::string& traditional, const std::string& english) {
    // All three texts travel as one string of JSON, keyed by language.
    return json::serialize(json::object{{"zh-CN", simplified}, {"zh-HK", traditional}, {"en-US", english}});
}

Count SendMail(World& world, Player& player, const Letter& letter) {
    Mail& mail = player.mails.emplace_back();
    // The counter belongs to the whole state, so no two mails sent here share an id, whoever gets
    // them.
    mail.id = ++world.state.lastId;
    mail.title = letter.title;
    mail.content = letter.content;
    mail.typeIdentifier = letter.typeIdentifier;
    // Amounts of the same code are added together: 5 and 10 become one entry of 15. Nothing
    // reaches the bag until ClaimMails hands it to Give.
    for (const Amount& amount : letter.attachment) mail.attachment[amount.itemCode] += amount.quantity;
    mail.createdAt = world.Now();
    mail.expiresAt = mail.createdAt + MailLasts;
    world.Tell(player, "MAIL_NEW", {{"mailIds", json::array{mail.id}}});
    return mail.id;
}

}  // namespace localserver
