/*
 * Serves the notices written in the Notices table and sends short messages to the players who are
 * present. Reading goes through NoticeView, which list and single notice share. The login
 * announcements go out through Announce once the caller's world level is high enough, while system
 * notices and game events are passed on as they were sent. Nothing is stored by any of these
 * handlers.
 */
#include "localserver/rules/Rules.h"

// What is told to everybody: the notices to read, and what runs over the screen.
namespace localserver {

namespace {

// Leaves the content out, so the list stays short; Notice adds it for the one that is opened. The
// id doubles as the sort order.
json::object NoticeView(const Row& row) {
    return {{"noticeId", row.Integer("NoticeID")},  {"noticeTitle", row.Text("Title")},
            {"noticeType", row.Integer("Type")},    {"status", 0},
            {"sortOrder", row.Integer("NoticeID")}, {"createTime", row.Text("Date")},
            {"updateTime", row.Text("Date")}};
}

json::value Notices(Call& call) {
    json::array all;
    // Without a noticeType in the call the filter is skipped and notices of each type are listed.
    for (const Row& row : call.world.tables.Rows("Notices"))
        if (!call.Has("noticeType") || row.Integer("Type") == call.Integer("noticeType"))
            all.push_back(NoticeView(row));
    return Page(all, call.Integer("pageNum", 1), call.Integer("pageSize", 20));
}

json::value Notice(Call& call) {
    const Row& row = call.world.tables.Find("Notices", "NoticeID", call.Integer("id"));
    if (!row) throw Refusal{"NoticeMessages.NOTICE_NOT_FOUND"};
    json::object notice = NoticeView(row);
    notice["noticeContent"] = row.Text("Content");
    return notice;
}

void Announce(Call& call, const char* type) {
    const Player& player = call.player;
    // The player is handed over as the last argument, which SendNotice and Broadcast leave out
    // because their messages concern no one player.
    call.world.TellWhoIsHere(
        "LOGIN_ANNOUNCEMENT",
        {{"noticeType", type},
         {"playerId", player.id},
         {"nickname", player.nickname},
         {"rank", player.rank},
         {"rankName", call.world.tables.Find("RankLevels", "Code", player.rank).Text("Name_Male")}},
        &player);
}

json::value AnnounceVip(Call& call) {
    if (call.player.worldLevel >= 3) Announce(call, "vip_login");
    return nullptr;
}

json::value AnnounceGod(Call& call) {
    // Here the answer tells whether the announcement went out, 1 or 0. AnnounceVip answers null in
    // both cases, with its threshold at 3. A player of level 10 can therefore be announced by
    // either.
    if (call.player.worldLevel < 10) return 0;
    Announce(call, "god_login");
    return 1;
}

json::value SendNotice(Call& call) {
    call.world.TellWhoIsHere("SYSTEM_NOTICE", {{"title", call.Text("title")}, {"content", call.Text("content")}});
    return nullptr;
}

json::value Broadcast(Call& call) {
    // The values of the call are sent on whole, with no field picked out or checked here.
    call.world.TellWhoIsHere("GAME_EVENT", call.values);
    return nullptr;
}

}  // namespace

std::span<const Endpoint> NoticesEndpoints() {
    static constexpr Endpoint table[] = {
        {"GET", "/game/notice/list", "noticeType i?, pageNum i?, pageSize i?", Notices},
        {"GET", "/game/notice/{id}", "id i", Notice},
        {"GET", "/game/vip/notify-login", "", AnnounceVip},
        {"GET", "/game/god/notify-login", "", AnnounceGod},
        {"POST", "/game/system/notice", "title s, content s, noticeType s?, priority i?", SendNotice},
        {"POST", "/game/event/broadcast/{eventType}", "eventType s", Broadcast},
    };
    return table;
}

}  // namespace localserver
