/*
 * Shows the player's account and changes the parts he may set himself: character, nickname,
 * tutorial, guides, language and saves. Profile gathers its figures afresh from the player, his
 * relations and the tables on each call, so the setters only store a value and answer null or a
 * short result. A character is chosen once and brings starting quotients and a first friend. Saves
 * lie in the world's state, not in the player, and restoring one replaces the player as a whole.
 */
#include <algorithm>
#include <array>
#include <utility>

#include "localserver/Login.h"
#include "localserver/TableChanges.h"
#include "localserver/rules/Rules.h"

// The player's own account: profile, character, guides and saves.
namespace localserver {

namespace {

constexpr int LongestNickname = 16;  // letters, as many as the field takes in which he chooses it

json::value Profile(Call& call) {
    const Player& player = call.player;
    const Row& identity = call.world.tables.Find("game_identity_config", "Identity_code", player.identityCode);
    const Time now = call.world.Now();
    // The lower bound of 1 lets a player who has died this very second still be told from a living
    // one. The time to the next loss of a member comes from the remainder: 10 seconds into a
    // period, the period's length less 10 is left.
    const Count weak = player.dead ? std::max<Count>(1, WeakSeconds(call.world, player)) : 0;  // 0: he is not
    const Quotients quotients = QuotientsOf(call.world, player);
    int rings[5] = {};  // one for each trained member, in a higher colour with each training
    // The colour follows from the number of trainings, capped at five: 1 counts in rings[0],
    // white, 5 in rings[4], red, and 7 is cut to 5 and lands in red as well. Members without
    // training wear no ring.
    for (const Relation& member : player.relations)
        if (member.status == Relation::Downline && member.trainings > 0) ++rings[std::min(member.trainings, 5) - 1];
    json::object profile = {
        {"playerId", player.id},
        {"subId", "S" + std::to_string(player.id)},
        {"masterId", "M" + std::to_string(player.id)},
        {"phone", player.phone},
        {"nickname", player.nickname},
        {"identityCode", player.identityCode},
        {"roles", json::array{"player"}},
        {"starLevel", player.starLevel},
        {"skillCode", identity.Text("Occupation")},
        {"skillName", identity.Text("Skill_name")},
        {"skillEffect", identity.Text("Skill_effect")},
        {"skillPosition", identity.Text("Skill_position")},
        {"worldLevel", player.worldLevel},
        {"goldWealth", Owned(player, item::Wealth)},
        {"lifeExpireAt",
         player.tutorialCompleted == 1 ? Moment(player.lifeExpiresAt) : ""},  // it stands still till then
        {"lifeRemainingSeconds", std::max<Count>(0, player.lifeExpiresAt - now)},
        {"lifeMax", LongestLife(call.world, player)},
        {"energy", player.energy.value},
        {"energyMax", FullEnergy(call.world, player)},
        {"isDead", player.dead ? 1 : 0},
        {"deadNum", player.deaths},
        {"tutorialCompleted", player.tutorialCompleted},
        {"tutorialPoints", player.tutorialPoints.is_object() ? player.tutorialPoints : json::value(nullptr)},
        {"guideIds", ToJson(player.guideIds)},
        {"isBinded", 1},
        {"rank", player.rank},
        {"leaderboard", 0},
        {"ringWhite", rings[0]},
        {"ringYellow", rings[1]},
        {"ringPurple", rings[2]},
        {"ringBlack", rings[3]},
        {"ringRed", rings[4]},
        {"iq", quotients.iq},
        {"eq", quotients.eq},
        {"aq", quotients.aq},
        {"coin", Owned(player, item::Coin)},
        {"influence", player.influence},
        {"trainingStatus", ""},
        {"trainingFinishTime", ""},
        {"language", player.language},
        {"iqCap", 100},
        {"eqCap", 100},
        {"aqCap", 100},
        {"weakElapsedSeconds", weak},
        {"weakLoseDownlineInSeconds", player.dead ? WeakLosesDownlineAfter - weak % WeakLosesDownlineAfter : 0},
        {"weakIncomeReductionPct", player.dead ? WeakIncomeReductionPct : 0},
    };
    // Added only once a character is chosen; before that there is no identity row to take the id
    // from.
    if (!player.identityCode.empty()) profile["identityId"] = identity.Integer("Identity_id");
    // Only his own training is shown here, not those of others. It reads "training" while the
    // finish lies ahead and "video" from that very second on. If there were several, the last in
    // the list would stand.
    for (const Training& training : player.trainings) {
        if (training.type != Training::Own) continue;
        profile["trainingStatus"] = training.finishesAt > now ? "training" : "video";
        profile["trainingFinishTime"] = Moment(training.finishesAt);
    }
    return profile;
}

json::value Identities(Call& call) {
    json::array identities;
    for (const Row& row : call.world.tables.Rows("game_identity_config")) {
        // The filter applies only when the call names a gender. Inactive characters are listed
        // too, with isActive to tell them apart, though SetIdentity refuses them.
        if (call.Has("gender") && row.Integer("Gender") != call.Integer("gender")) continue;
        identities.push_back({{"identityId", row.Integer("Identity_id")},
                              {"identityCode", row.Text("Identity_code")},
                              {"identityName", row.Text("Identity_name")},
                              {"description", row.Text("Description")},
                              {"gender", row.Integer("Gender")},
                              {"iq", row.Integer("Iq")},
                              {"eq", row.Integer("Eq")},
                              {"aq", row.Integer("Aq")},
                              {"isActive", row.Integer("Is_active")},
                              {"createdAt", TablesWrittenAt},
                              {"updatedAt", TablesWrittenAt},
                              {"skillCode", row.Text("Occupation")},
                              {"skillName", row.Text("Skill_name")},
                              {"skillEffect", row.Text("Skill_effect")},
                              {"skillPosition", row.Text("Skill_position")},
                              {"skillBuffMap", json::object()},
                              {"skillBuffs", json::object()},
                              {"bonuses", json::object()}});
    }
    return identities;
}

json::value SetIdentity(Call& call) {
    Player& player = call.player;
    const std::string code = call.Text("identityCode");
    const Row& identity = call.world.tables.Find("game_identity_config", "Identity_code", code);
    if (identity.Integer("Is_active") == 0) throw Refusal{"UserMessages.IDENTITY_UNKNOWN"};
    // Sending the same code again is accepted and changes nothing, so a repeated request does no
    // harm; a different code is refused.
    if (!player.identityCode.empty() && player.identityCode != code) throw Refusal{"UserMessages.IDENTITY_ALREADY_SET"};
    // The quotients are overwritten with the character's starting values, so this may run only on
    // the first choice. Run again, it would wipe out what the player has gained since.
    if (player.identityCode.empty()) {
        player.iq = identity.Number("Iq");
        player.eq = identity.Number("Eq");
        player.aq = identity.Number("Aq");
        player.identityCode = code;
        Befriend(call.world, player, "ljh");
        TellOfAchievements(call.world, player, {.event = "evt.friend.made", .friendCode = "ljh"});
    }
    return nullptr;
}

// Without what leaves no ink at its ends.
std::string_view Inked(std::string_view text) {
    // Whole UTF-8 sequences, compared as text, so a letter is not cut in the middle of its bytes.
    static constexpr std::string_view Blanks[] = {
        " ",      "\t",     "\n",     "\r",     "\u0085", "\u00A0", "\u00AD", "\u1680", "\u2000", "\u2001",
        "\u2002", "\u2003", "\u2004", "\u2005", "\u2006", "\u2007", "\u2008", "\u2009", "\u200A", "\u200B",
        "\u200C", "\u200D", "\u2028", "\u2029", "\u202F", "\u205F", "\u2060", "\u3000", "\u3164", "\uFEFF"};
    // Goes round until a pass removes nothing, because one blank may hide another that stands
    // earlier in the list. For an ideographic space, a plain space and "Li", the first pass takes
    // the wide space, the second the plain one, and the third finds nothing and ends it. An empty
    // text does not enter the loop.
    for (std::size_t before = 0; std::exchange(before, text.size()) != text.size();) {
        for (const std::string_view blank : Blanks) {
            if (text.starts_with(blank)) text.remove_prefix(blank.size());
            if (text.ends_with(blank)) text.remove_suffix(blank.size());
        }
    }
    return text;
}

json::value SetNickname(Call& call) {
    // Inked returns a view into the text it was given, which here is gone at the end of the
    // statement; hence the copy into a string.
    const std::string name(Inked(call.Text("nickname")));
    // Counts characters and not bytes by leaving out UTF-8 continuation bytes, which have the form
    // 10xxxxxx. "é" is C3 A9: C3 counts, A9 does not, so it is one letter.
    const auto letters = std::count_if(name.begin(), name.end(), [](char c) { return (c & 0xC0) != 0x80; });
    // The byte is taken as unsigned because a signed char would make the bytes of non-Latin
    // letters negative, and they would pass for control characters.
    const bool hasControls = std::ranges::any_of(name, [](unsigned char c) { return c < ' ' || c == 127; });
    // Inked removes these line ends at the edges only; one in the middle of the name is caught
    // here.
    const bool hasLines = std::ranges::any_of(std::array{"\u0085", "\u2028", "\u2029"},
                                              [&](const char* end) { return name.find(end) != name.npos; });
    // The length is judged after trimming, so a name made of blanks alone has 0 letters and is
    // refused.
    if (letters < 1 || letters > LongestNickname || hasControls || hasLines)
        throw Refusal{"UserMessages.NICKNAME_INVALID"};
    call.player.nickname = name;
    return nullptr;
}

// Life runs once the tutorial is over: who begins it anew would live for ever.
json::value SetTutorial(Call& call) {
    int& completed = call.player.tutorialCompleted;
    // Once it is 1 the value no longer changes, and later calls are accepted without effect on it.
    // The tutorial points below are still replaced whenever they are sent.
    if (completed != 1) completed = static_cast<int>(call.Integer("tutorialCompleted"));
    if (call.Has("tutorialPoints")) call.player.tutorialPoints = call.values.at("tutorialPoints");
    return nullptr;
}

json::value ReportGuide(Call& call) {
    auto& guides = call.player.guideIds;
    const std::string id = call.Text("guideId");
    // A guide is kept once, however often it is reported; idempotentHit tells the client that it
    // was already there.
    const bool known = std::find(guides.begin(), guides.end(), id) != guides.end();
    if (!known) guides.push_back(id);
    return {{"guideIds", ToJson(guides)}, {"idempotentHit", known}};
}

json::value SetLanguage(Call& call) {
    call.player.language = call.Text("language");
    return nullptr;
}

// A save is the whole player. His oldest goes when there are too many.
json::value SaveArchive(Call& call) {
    constexpr int ArchivesKept = 5;
    State& state = call.world.state;
    // Ids come from the counter that letters also use and only rise, so a save with a higher id is
    // the newer one. The two loops over the archives rely on that order.
    const int id = ++state.lastId;
    state.archives[id] = ToJson(call.player);
    int newer = 0;
    // Walks from the newest save to the oldest and counts only this player's own. With six of his,
    // the five newest bring the count to 5 and the sixth makes it 6, so it is erased. Erasing
    // yields the entry after it, and the next step back from there lands on the entry before the
    // erased one.
    for (auto archive = state.archives.end(); archive != state.archives.begin();)
        if ((--archive)->second.at("id") == call.player.id && ++newer > ArchivesKept)
            archive = state.archives.erase(archive);
    return {{"archiveId", id}, {"label", call.Text("label")}};
}

json::value RestoreArchive(Call& call) {
    const auto& archives = call.world.state.archives;
    const int asked = static_cast<int>(call.Integer("archiveId"));
    // Newest first, so that asking for 0 restores the player's latest save. Any other number must
    // match exactly.
    for (auto archive = archives.rbegin(); archive != archives.rend(); ++archive) {
        if (asked != 0 && archive->first != asked) continue;
        Player saved;
        FromJson(archive->second, saved);
        // Saves of different players share one store. An id that belongs to somebody else is
        // passed over and ends in the same refusal as an unknown one.
        if (saved.id != call.player.id) continue;
        // Whatever happened since the save is lost with the replaced player. FollowTables runs
        // afterwards, on the restored player, who may have been saved under other tables.
        call.player = std::move(saved);
        FollowTables(call.world, call.player);
        return nullptr;
    }
    throw Refusal{"UserMessages.ARCHIVE_UNKNOWN"};
}

json::object VipLevel(const Row& row) {
    return {{"level", row.Integer("Level")},
            {"name", row.Text("Name")},
            {"minScore", row.Integer("MinScore")},
            {"color", row.Text("Color")}};
}

json::value VipLevels(Call& call) {
    json::array levels;
    for (const Row& row : call.world.tables.Rows("VipLevels")) levels.push_back(VipLevel(row));
    return levels;
}

json::value CalculateVip(Call& call) {
    json::object reached;
    // The last row that fits wins, so the rows must stand in rising order of MinScore. With 0, 100
    // and 500, a score of 250 passes the first two and ends on the second. A score below the
    // lowest row gets an answer with the score alone.
    for (const Row& row : call.world.tables.Rows("VipLevels"))
        if (row.Integer("MinScore") <= call.Integer("score")) reached = VipLevel(row);
    reached["score"] = call.Integer("score");
    return reached;
}

json::value LeaveGame(Call& call) {
    LogOut(call.world, call.accessToken);
    return nullptr;
}

}  // namespace

std::span<const Endpoint> ProfileEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/user/profile", "", Profile},
        {"GET", "/game/user/identity_config", "gender i?", Identities},
        {"POST", "/game/user/set_identity", "identityCode s", SetIdentity},
        {"POST", "/game/user/set_nickname", "nickname s", SetNickname},
        {"POST", "/game/user/tutorial", "tutorialCompleted i, tutorialPoints j?", SetTutorial},
        {"POST", "/game/user/guide", "guideId s", ReportGuide},
        {"POST", "/game/logout", "", LeaveGame},
        {"POST", "/game/player/language", "language s", SetLanguage},
        {"POST", "/game/archive/save", "label s?", SaveArchive},
        {"POST", "/game/archive/restore", "archiveId i?", RestoreArchive},
        {"GET", "/game/vip/levels", "", VipLevels},
        {"GET", "/game/vip/calculate/{score}", "score i", CalculateVip},
    };
    return table;
}

}  // namespace localserver
