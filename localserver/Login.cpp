/*
 * Lets players in and keeps their sessions. A login waits for a decision or its time of approval
 * while the game polls it, and once approved it yields a pair of tokens. An approved login or a
 * refresh token can be handed in repeatedly and gives another pair each time, so a lost answer
 * does no harm. The first pair put to use ends this: Use drops the login or old session it came
 * from, along with the sibling pairs.
 */
#include "localserver/Login.h"

#include <algorithm>
#include <utility>

namespace localserver {

namespace {

constexpr Time LoginLasts = 10 * 60;  // the game gives up sooner
constexpr Time AccessLasts = 2 * 3600;
constexpr Time RefreshLasts = 30 * 24 * 3600;

Player& Welcome(World& world, const std::string& phone) {
    Player* player = world.FindPlayer(phone);
    if (!player) throw Refusal{"AuthMessages.THIRD_PARTY_PUSH_LOGIN_USER_NOT_FOUND"};
    if (player->approval == "banned") throw Refusal{"AuthMessages.ACCOUNT_BANNED", {}, nullptr, 403};
    return *player;
}

json::object GiveTokens(World& world, const Player& player, const std::string& givenFor) {
    const Time now = world.Now();
    // Sessions are cleared by the end of the refresh token, because one whose access token has run
    // out can still be renewed.
    std::erase_if(world.state.sessions, [&](const Session& old) { return old.refreshExpiresAt <= now; });
    const std::string access = Secret(), refresh = Secret();
    const Session& session = world.state.sessions.emplace_back(
        Session{player.id, Hash(access), Hash(refresh), givenFor, now + AccessLasts, now + RefreshLasts});
    return {{"accessToken", access},
            {"refreshToken", refresh},
            {"accessEx", Moment(session.accessExpiresAt)},
            {"refreshEx", Moment(session.refreshExpiresAt)}};
}

json::object Enter(World& world, const Player& player, const std::string& sessionId) {
    json::object answer = GiveTokens(world, player, sessionId);
    answer["status"] = "approved";
    answer["sessionId"] = sessionId;
    answer["nickname"] = player.nickname;
    answer["playerId"] = player.id;
    answer["starLevel"] = player.starLevel;
    answer["subId"] = "S" + std::to_string(player.id);
    answer["masterId"] = "M" + std::to_string(player.id);
    answer["isBinded"] = 1;
    answer["roles"] = json::array{"player"};
    answer["rank"] = player.rank;
    answer["identityId"] =
        world.tables.Find("game_identity_config", "Identity_code", player.identityCode).Integer("Identity_id");
    answer["lifeExpireAt"] = Moment(player.lifeExpiresAt);
    return answer;
}

json::object RequestLogin(World& world, const Fields& fields) {
    const Player& player = Welcome(world, fields.Text("phone"));
    const Time now = world.Now();
    // A phone has at most one login here: asking again drops the earlier one, and polling the old
    // id then ends in LOGIN_EXPIRED.
    std::erase_if(world.state.logins,
                  [&](const Login& old) { return old.expiresAt <= now || old.phone == player.phone; });
    Login& login = world.state.logins.emplace_back(Login{Secret(), player.phone, "waiting", now + LoginLasts});
    // Asked for at 100 with 2 seconds to wait, a login gets approvesAt 102, and the first poll
    // from then on approves it. Accounts marked "never" get no such time and wait until the login
    // expires.
    if (world.approveLogins && player.approval != "never") login.approvesAt = now + world.approvalTakes;
    return {{"status", "waiting"}, {"sessionId", login.sessionId}, {"expiresAt", Moment(login.expiresAt)}};
}

// The player whose session it is. He has this pair now, so nothing else is left of what he got it for.
Player& Use(World& world, Session& session) {
    Player& player = *world.FindPlayer(session.playerId);
    // givenFor is emptied before the erasing, or this session would match as its own sibling and
    // go too. The erasing can move the sessions, so both callers leave their loops without
    // touching session again.
    if (const std::string spent = std::exchange(session.givenFor, ""); !spent.empty()) {
        std::erase_if(world.state.logins, [&](const Login& login) { return login.sessionId == spent; });
        std::erase_if(world.state.sessions,
                      [&](const Session& other) { return other.refreshHash == spent || other.givenFor == spent; });
    }
    return player;
}

json::object LoginStatus(World& world, const Fields& fields) {
    for (Login& login : world.state.logins) {
        if (login.sessionId != fields.Text("sessionId") || login.expiresAt <= world.Now()) continue;
        // The refusal is looked at before the time of approval, so the clock can't approve a login
        // that was refused earlier.
        if (login.status == "refused") throw Refusal{"AuthMessages.LOGIN_REFUSED"};
        if (login.approvesAt > 0 && login.approvesAt <= world.Now()) login.status = "approved";
        // Welcome is asked again because the account may have been banned while the login waited.
        if (login.status == "approved") return Enter(world, Welcome(world, login.phone), login.sessionId);
        return {{"status", login.status}, {"sessionId", login.sessionId}};
    }
    throw Refusal{"AuthMessages.LOGIN_EXPIRED"};
}

json::object TestLogin(World& world, const Fields& fields) {
    return Enter(world, Welcome(world, fields.Text("phone")), "");
}

json::object Refresh(World& world, const Fields& fields) {
    const std::string hash = Hash(fields.Text("refreshToken"));
    for (Session& session : world.state.sessions) {
        if (session.refreshHash != hash || session.refreshExpiresAt <= world.Now()) continue;
        // The old session stays, and the new pair gets its hash as givenFor, so the same refresh
        // token works again until one of the new pairs is used.
        const Player& player = Welcome(world, Use(world, session).phone);
        json::object answer = GiveTokens(world, player, hash);
        answer["phone"] = player.phone;
        answer["thirdPartyRefreshed"] = true;
        return answer;
    }
    throw Refusal{"AuthMessages.YOUR_USER_TOKEN_HAS_EXPIRED_PLEASE_LOG_IN_AGAIN", {}, nullptr, 401};
}

constexpr EntryEndpoint Table[] = {
    {"POST", "/game/login", "phone s, application s", RequestLogin},
    {"GET", "/game/login/status/{sessionId}", "", LoginStatus},
    {"POST", "/game/dev-login", "phone s", TestLogin},
    {"POST", "/game/refresh", "refreshToken s", Refresh},
};

}  // namespace

std::span<const EntryEndpoint> EntryEndpoints() {
    return Table;
}

Player* Authorise(World& world, std::string_view accessToken) {
    if (accessToken.empty()) return nullptr;
    const std::string hash = Hash(accessToken);
    for (Session& session : world.state.sessions) {
        if (session.accessHash != hash || session.accessExpiresAt <= world.Now()) continue;
        return &Use(world, session);
    }
    return nullptr;
}

bool Decide(World& world, std::string_view sessionId, bool approved) {
    for (Login& login : world.state.logins) {
        if (login.sessionId != sessionId || login.status != "waiting") continue;
        // For an account marked "never" even a refusal is turned down: the login stays waiting and
        // the caller gets false, as for an unknown id.
        if (const Player* player = world.FindPlayer(login.phone); !player || player->approval == "never") return false;
        login.status = approved ? "approved" : "refused";
        return true;
    }
    return false;
}

void LogOut(World& world, std::string_view accessToken) {
    const std::string hash = Hash(accessToken);
    std::erase_if(world.state.sessions, [&](const Session& session) { return session.accessHash == hash; });
}

void ExpireTokens(World& world) {
    // Zero lies before the clock's time, so Authorise passes over these sessions, while the
    // untouched refreshExpiresAt still lets Refresh renew them.
    for (Session& session : world.state.sessions) session.accessExpiresAt = 0;
}

}  // namespace localserver
