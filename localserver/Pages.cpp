/*
 * Builds the HTML pages for people as plain strings, reading the world without changing it. Small
 * helpers nest: Say escapes a text in both languages, Section and Button wrap what Say returns,
 * and Page puts the shared head before the content and closes it. Texts are escaped where they
 * enter the markup, and finished pieces are then joined as they are, so escaping a piece again
 * would show its tags. The buttons call the script function act from the head, which posts JSON to
 * the server and then shows the new state. Table rows and cells leave out their end tags, which
 * HTML allows.
 */
#include "localserver/Pages.h"

#include <algorithm>

namespace localserver {

namespace {

// Opens main, which Page closes. In the script, act expects a JSON object in answer: on failure a
// detail that is a text is shown, while any other, such as the list that Check makes, gives the
// general message. On success a page replaces the document, and without one the current page is
// loaded again. Scripts put in through innerHTML don't run, but act stays defined from the first
// load.
constexpr std::string_view Head = R"(<!doctype html><html lang="zh-CN"><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1"><title>午后小镇 · Afternoon Town</title><style>
body{margin:0;background:#FFF6E6;color:#2F2E4D;font:16px/1.6 "Noto Sans CJK SC","Noto Sans SC",sans-serif}
main{max-width:1040px;margin:0 auto;padding:24px 16px 64px}
h1{margin:0 0 24px;padding:14px 24px;border-radius:18px;background:#CF4532;color:#fff;font-size:26px;box-shadow:0 5px #8F2B33}
h2{font-size:20px;margin:0 0 12px}
section{background:#fff;border-radius:18px;padding:20px 24px;margin:0 0 20px;box-shadow:0 4px #EBCB9B}
table{width:100%;border-collapse:collapse}td,th{text-align:left;padding:8px 12px 8px 0;vertical-align:top}
tr+tr td{border-top:1px solid #FBE6C6}th{color:#66627F;font-weight:400}
a{color:#24528C}small,.soft{color:#66627F}.bad{color:#CF4532}.good{color:#368448}
button{font:inherit;font-weight:700;color:#2F2E4D;background:#FFC93F;border:0;border-radius:14px;padding:8px 20px;
margin:0 8px 8px 0;box-shadow:0 4px #F4A02B;cursor:pointer}button:active{transform:translateY(3px);box-shadow:0 1px #F4A02B}
button.second{background:#17847F;color:#fff;box-shadow:0 4px #145F66}
input,select{font:inherit;max-width:100%;box-sizing:border-box;padding:8px 14px;border:2px solid #EBCB9B;border-radius:14px;margin:0 8px 8px 0;background:#fff}
[lang=en]{font-weight:400;opacity:.8}h1 [lang=en],h2 [lang=en]{font-size:.75em}p [lang=en]{display:block}
.dot{display:inline-block;width:10px;height:10px;border-radius:5px;background:#DEDAE6;margin-right:8px}.on{background:#368448}
</style><script>
async function act(path, body) {
  const answer = await fetch(path, {method: 'POST', body: JSON.stringify(body || {})});
  const {detail, page} = await answer.json();
  if (!answer.ok) alert(typeof detail == 'string' ? detail : '没有成功，请再试一次 That failed. Please try again');
  else if (page) document.documentElement.innerHTML = page;
  else location.reload();
}</script><main>)";

// Both kinds of quotes are replaced because the pages put values into attributes. Each character
// is looked at once, so the & of an entity just written isn't escaped again. The bytes of Chinese
// characters pass through unchanged.
std::string Escape(std::string_view text) {
    std::string safe;
    for (const char c : text) {
        switch (c) {
            case '<':
                safe += "&lt;";
                break;
            case '>':
                safe += "&gt;";
                break;
            case '&':
                safe += "&amp;";
                break;
            case '"':
                safe += "&quot;";
                break;
            case '\'':
                safe += "&#39;";
                break;
            default:
                safe += c;
        }
    }
    return safe;
}

// Shifts the time to the town's clock before it is written out, then joins the ten characters of
// the date and the eight of the time with a space. EventsSection counts on this layout when it
// cuts the date off.
std::string TownTime(Time time) {
    const std::string moment = Moment(time + AheadOfUtc);
    return moment.substr(0, 10) + " " + moment.substr(11, 8);
}

// Without an English text the span is left out too, which suits names that exist in one form only.
std::string Say(Words words) {
    return Escape(words.chinese) +
           (words.english.empty() ? "" : " <span lang='en'>" + Escape(words.english) + "</span>");
}

// The title is escaped here through Say, but content must already be HTML, with its texts escaped
// by whoever built it. The same holds for Section.
std::string Page(Words title, const std::string& content) {
    return std::string(Head) + "<h1>" + Say(title) + "</h1>" + content + "</main>";
}

std::string Section(Words title, const std::string& content) {
    return "<section><h2>" + Say(title) + "</h2>" + content + "</section>";
}

// The body is written as JSON and escaped for the attribute; the browser turns the entities back
// before it runs the script. So {"seconds":3600} is stored with &quot; for its quotes, yet act
// receives it as an object.
std::string Button(Words label, std::string_view path, const json::value& body, std::string_view style = "") {
    return "<button class='" + std::string(style) + "' onclick='act(\"" + std::string(path) + "\"," +
           Escape(json::serialize(body)) + ")'>" + Say(label) + "</button>";
}

std::string Link(Words label, std::string_view path) {
    return "<div><a href='" + std::string(path) + "'>" + Say(label) + "</a></div>";
}

std::string AccountRow(const World& world, const Player& player, bool online) {
    // Logged in means that a refresh token has not run out yet. An expired access token alone
    // doesn't log a player out, since the pair can still be renewed.
    const bool loggedIn = std::ranges::any_of(world.state.sessions, [&](const Session& session) {
        return session.playerId == player.id && session.refreshExpiresAt > world.Now();
    });
    // An open channel goes before a session: it lights the dot and shows "Online", and only
    // without one does the session decide between the other two states.
    return "<tr><td><span class='dot" + std::string(online ? " on" : "") + "'></span>" + Escape(player.phone) + "<td>" +
           Say(player.nickname.empty() ? Words{"还没有名字", "No name yet"} : Words{player.nickname}) + "<br><small>" +
           Say({player.about, world.tables.Find("Accounts", "About", player.about).Text("AboutEnglish")}) +
           "</small><td>" +
           Say(online     ? Words{"在线", "Online"}
               : loggedIn ? Words{"已登录", "Logged in"}
                          : Words{"未登录", "Logged out"});
}

std::string AccountsSection(const World& world, const std::function<int(int)>& openChannels) {
    const Words how = world.approveLogins
                          ? Words{"在游戏里输入其中一个手机号，登录会自动放行。",
                                  "Type one of these numbers into the game; the login is approved by itself."}
                          : Words{"在游戏里输入其中一个手机号，然后到登录放行页点一下“放行”。",
                                  "Type one of these numbers into the game, then approve the login."};
    std::string content = "<p class='soft'>" + Say(how) + "</p><table><tr><th>" + Say({"手机号", "Number"}) + "<th>" +
                          Say({"玩家", "Player"}) + "<th>" + Say({"状态", "State"});
    // Whether somebody is online isn't part of the world's state, so the caller hands in a
    // function that gives the number of open channels for a player's id.
    for (const Player& player : world.state.players) content += AccountRow(world, player, openChannels(player.id) > 0);
    return Section({"账号", "Accounts"}, content + "</table>" + Link({"登录放行", "Approve a login"}, "/approve") +
                                             Link({"创建账号", "Create an account"}, "/accounts/new"));
}

std::string ClockSection(const World& world, const std::string& maintenance) {
    // An empty maintenance text means that the town is open. The last button turns with it: its
    // label and the message that it posts both depend on this value, so they have to change
    // together.
    const bool isOpen = maintenance.empty();
    return Section(
        {"小镇时间", "Town time"},
        "<p>" + TownTime(world.Now()) + "</p>" +
            Button({"快进 1 小时", "1 hour on"}, "/control/clock", {{"seconds", 3600}}) +
            Button({"快进 1 天", "1 day on"}, "/control/clock", {{"seconds", 86400}}) +
            Button({"让登录令牌过期", "Expire tokens"}, "/control/expire-tokens", json::object(), "second") +
            Button(isOpen ? Words{"开始维护", "Begin maintenance"} : Words{"结束维护", "End maintenance"},
                   "/control/maintenance", {{"message", isOpen ? "小镇正在打扫，请稍后再来" : ""}}, "second"));
}

std::string EventsSection(const std::deque<Event>& events) {
    std::string lines;
    // Rows keep the order of the deque. TownTime gives "2026-12-26 08:30:00", of which substr(11)
    // leaves "08:30:00". A repeated event is one row with its number, such as ×3, and a single one
    // has none.
    for (const Event& event : events)
        lines += "<tr><td class='soft'>" + TownTime(event.time).substr(11) + "<td>" + Escape(event.who) + "<td>" +
                 Escape(event.what) + (event.times > 1 ? " ×" + std::to_string(event.times) : "") + "<td class='" +
                 (event.good ? "good" : "bad") + "'>" + Escape(event.outcome);
    if (lines.empty()) lines = "<tr><td class='soft'>" + Say({"还没有人来过", "Nobody has come yet"});
    return Section({"最近发生的事", "What happened last"}, "<table>" + lines + "</table>");
}

}  // namespace

std::string Masked(std::string_view phone) {
    // Three digits in front and four at the end stay readable, so a text of seven would be shown
    // whole, and for a shorter one size() - 7 would wrap round to a huge number. Eight characters
    // are the least that leave one star; eleven give four.
    if (phone.size() < 8) return "****";
    return std::string(phone.substr(0, 3)) + std::string(phone.size() - 7, '*') +
           std::string(phone.substr(phone.size() - 4));
}

std::string OverviewPage(const World& world, const std::deque<Event>& events,
                         const std::function<int(int)>& openChannels, const std::string& maintenance) {
    return Page({"午后小镇 · 本地服务器", "Afternoon Town · local server"},
                AccountsSection(world, openChannels) + ClockSection(world, maintenance) + EventsSection(events));
}

std::string ApprovalPage(const World& world) {
    std::string rows;
    // Goes from the back of the list, so the login added last stands on top.
    for (auto login = world.state.logins.rbegin(); login != world.state.logins.rend(); ++login) {
        const Player* player = world.FindPlayer(login->phone);
        // Left out are logins that have run out, those whose number has no player, and those of
        // players whom nobody may approve. If nothing remains, the page says that no login is
        // waiting.
        if (login->expiresAt <= world.Now() || !player || player->approval == "never") continue;
        const std::string path = "/approve/" + login->sessionId;
        rows += "<tr><td>" + Escape(Masked(login->phone)) + "<br><small>" + Escape(player->nickname) + "</small>";
        // A decided login stays in the list with its result until it expires; only one that is
        // still waiting gets the two buttons, which post to the same path and differ in the
        // approved flag.
        if (login->status == "approved")
            rows += "<td class='good'>" + Say({"已放行，回到游戏继续吧", "Approved. Go back to the game"});
        else if (login->status == "refused")
            rows += "<td class='bad'>" + Say({"已拒绝", "Refused"});
        else
            rows += "<td>" + Button({"放行", "Approve"}, path, {{"approved", true}}) +
                    Button({"拒绝", "Refuse"}, path, {{"approved", false}}, "second");
    }
    if (rows.empty())
        rows = "<tr><td class='soft'>" + Say({"现在没有等待放行的登录。", "No login is waiting just now."});
    // Each load sets the timer anew, so the page refreshes every three seconds and new logins show
    // up without a click.
    return Page(
        {"登录放行", "Approve a login"},
        "<section><table>" + rows + "</table></section><script>setTimeout(()=>location.reload(),3000)</script>");
}

std::string AccountPage(const World& world) {
    std::string starts;
    // The value sent as "like" is the phone number of a row in the Accounts table; the
    // descriptions are only what the person reads.
    for (const Row& row : world.tables.Rows("Accounts"))
        starts += "<option value='" + Escape(row.Text("Phone")) + "'>" +
                  Escape(row.Text("About") + " · " + row.Text("AboutEnglish"));
    // Button can't be used here, as its body is fixed when the page is built. This one reads the
    // two inputs at the click, through the ids phone and like, which browsers offer as global
    // names; renaming an id means changing the script too.
    return Page(
        {"创建账号", "Create an account"},
        "<section><p class='soft'>" +
            Say({"填写手机号，再选择从哪里开始。", "Make up a phone number and choose where its story begins."}) +
            "</p><input id='phone' inputmode='numeric' placeholder='手机号 Phone number'><select id='like'>" + starts +
            "</select><button onclick=\"act('/accounts/new',{phone:phone.value,like:like.value})\">" +
            Say({"创建", "Create"}) + "</button></section>");
}

std::string NewAccountPage(std::string_view phone) {
    const std::string number(phone);
    // Words holds only views. The joined strings are temporaries that live until the end of this
    // full expression, long enough for MessagePage to copy them; a Words kept in a variable would
    // outlive them.
    return MessagePage({"账号已创建", "Your account is ready"},
                       {"回到游戏，用 " + number + " 登录吧。", "Go back to the game and log in with " + number + "."});
}

std::string NoticePage(const World& world, std::string_view path) {
    // "/game/notice/" has 13 characters, so the id begins at 13 and ends before the next slash:
    // "/game/notice/7/page/zh" gives "7". The language at the end isn't read, as the page shows
    // both.
    const Row& notice = world.tables.Find("Notices", "NoticeID", path.substr(13, path.find('/', 13) - 13));
    if (!notice) return MessagePage({"公告", "Notice"}, {"这条公告已经撤下。", "This notice has been taken down."});
    return MessagePage({notice.Text("Title"), notice.Text("TitleEnglish")},
                       {notice.Text("Content"), notice.Text("ContentEnglish")});
}

// The text goes through Say, so markup in a notice appears as written instead of taking effect.
std::string MessagePage(Words title, Words text) {
    return Page(title, "<section><p>" + Say(text) + "</p></section>");
}

}  // namespace localserver
