#include "localserver/Pages.h"

#include <algorithm>

namespace localserver {

namespace {

constexpr std::string_view Head = R"(<!doctype html><html lang="zh-CN"><meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1"><title>午后小镇 · 本地服务器</title><style>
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
input,select{font:inherit;padding:8px 14px;border:2px solid #EBCB9B;border-radius:14px;margin:0 8px 8px 0;background:#fff}
.dot{display:inline-block;width:10px;height:10px;border-radius:5px;background:#DEDAE6;margin-right:8px}.on{background:#368448}
</style><script>
async function act(path, body) {
  const answer = await fetch(path, {method: 'POST', body: JSON.stringify(body || {})});
  if (!answer.ok) alert((await answer.json()).detail || '没有成功，请再试一次'); else location.reload();
}</script><main>)";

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

std::string TownTime(Time time) {
    const std::string moment = Moment(time + 8 * 3600);
    return moment.substr(0, 10) + " " + moment.substr(11, 8);
}

std::string Page(std::string_view title, const std::string& content) {
    return std::string(Head) + "<h1>" + Escape(title) + "</h1>" + content + "</main>";
}

std::string Button(std::string_view label, std::string_view path, const json::value& body,
                   std::string_view style = "") {
    return "<button class='" + std::string(style) + "' onclick='act(\"" + std::string(path) + "\"," +
           Escape(json::serialize(body)) + ")'>" + std::string(label) + "</button>";
}

}  // namespace

std::string Masked(std::string_view phone) {
    if (phone.size() < 8) return "****";
    return std::string(phone.substr(0, 3)) + std::string(phone.size() - 7, '*') +
           std::string(phone.substr(phone.size() - 4));
}

std::string OverviewPage(const World& world, const std::deque<Event>& events,
                         const std::function<int(int)>& openChannels, const std::string& maintenance) {
    std::string players;
    for (const Player& player : world.state.players) {
        const bool online = openChannels(player.id) > 0;
        const auto& sessions = world.state.sessions;
        const bool loggedIn = std::any_of(sessions.begin(), sessions.end(), [&](const Session& session) {
            return session.playerId == player.id && session.refreshExpiresAt > world.Now();
        });
        players += "<tr><td><span class='dot" + std::string(online ? " on" : "") + "'></span>" + Escape(player.phone) +
                   "<td>" + Escape(player.nickname.empty() ? "（还没有名字）" : player.nickname) + "<br><small>" +
                   Escape(player.about) + "</small><td>" +
                   (online     ? "在线"
                    : loggedIn ? "已登录"
                               : "未登录");
    }
    std::string lines;
    for (const Event& event : events)
        lines += "<tr><td class='soft'>" + TownTime(event.time).substr(11) + "<td>" + Escape(event.who) + "<td>" +
                 Escape(event.what) + (event.times > 1 ? " ×" + std::to_string(event.times) : "") + "<td class='" +
                 (event.good ? "good" : "bad") + "'>" + Escape(event.outcome);

    std::string content =
        "<section><h2>账号</h2><p class='soft'>在游戏里输入手机号登录，然后到<a "
        "href='/approve'>登录放行</a>页点一下“放行”。"
        "需要新账号，就<a href='/accounts/new'>创建一个</a>。</p><table><tr><th>手机号<th>玩家<th>状态" +
        players + "</table></section>";
    content += "<section><h2>小镇时间 " + TownTime(world.Now()) + "</h2>" +
               Button("快进 1 小时", "/control/clock", {{"seconds", 3600}}) +
               Button("快进 1 天", "/control/clock", {{"seconds", 86400}}) +
               Button("让登录令牌过期", "/control/expire-tokens", json::object(), "second") +
               Button(maintenance.empty() ? "开始维护" : "结束维护", "/control/maintenance",
                      {{"message", maintenance.empty() ? "小镇正在打扫，请稍后再来" : ""}}, "second") +
               "</section>";
    content += "<section><h2>最近发生的事</h2><table>" + (lines.empty() ? "<tr><td class='soft'>还没有人来过" : lines) +
               "</table></section>";
    return Page("午后小镇 · 本地服务器", content);
}

std::string ApprovalPage(const World& world) {
    std::string rows;
    for (auto login = world.state.logins.rbegin(); login != world.state.logins.rend(); ++login) {
        const Player* player = world.FindPlayer(login->phone);
        if (login->expiresAt <= world.Now() || !player || player->approval == "never") continue;
        const std::string path = "/approve/" + login->sessionId;
        rows += "<tr><td>" + Escape(Masked(login->phone)) + "<br><small>" + Escape(player->nickname) + "</small><td>";
        rows += login->status == "approved"  ? "<span class='good'>已放行，回到游戏继续吧</span>"
                : login->status == "refused" ? "<span class='bad'>已拒绝</span>"
                                             : Button("放行", path, {{"approved", true}}) +
                                                   Button("拒绝", path, {{"approved", false}}, "second");
    }
    if (rows.empty()) rows = "<tr><td class='soft'>现在没有等待放行的登录。在游戏里输入手机号后，再回到这里。";
    return Page("登录放行", "<section><table>" + rows +
                                "</table></section><script>setTimeout(()=>location.reload(),3000)</script>");
}

std::string AccountPage(const World& world) {
    std::string starts;
    for (const Player& player : world.state.players)
        if (!player.about.empty()) starts += "<option value='" + Escape(player.phone) + "'>" + Escape(player.about);
    return Page("创建账号",
                "<section><p class='soft'>填写手机号，创建后就可以在游戏里用它登录。</p>"
                "<input id='phone' inputmode='numeric' placeholder='请输入手机号'><select id='like'>" +
                    starts +
                    "</select><button "
                    "onclick=\"act('/accounts/new',{phone:phone.value,like:like.value})\">创建</button></section>");
}

std::string NoticePage(const World& world, std::string_view path) {
    const Row& notice = world.tables.Find("Notices", "NoticeID", std::atoi(std::string(path.substr(13)).c_str()));
    if (notice.attributes.empty()) return MessagePage("公告", "这条公告已经撤下。");
    return MessagePage(notice.Text("Title"), notice.Text("Content"));
}

std::string MessagePage(std::string_view title, std::string_view text) {
    return Page(title, "<section><p>" + Escape(text) + "</p></section>");
}

}  // namespace localserver
