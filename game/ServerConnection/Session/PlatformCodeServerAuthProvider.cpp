/*
 * Logs in to the game server with a code from the host platform. Login asks the registered
 * IPlatformLogin for a code, posts it to the login endpoint of the profile and maps the answer's
 * data to a session. Failures come back as the error of the AuthAnswer instead of as exceptions.
 * Refresh in the header takes the same path, so it needs a new code too.
 */
#include "ServerConnection/Session/PlatformCodeServerAuthProvider.h"

#include "ReZazerove/ServiceContainer.h"
#include "ServerConnection/ServerURLProfileSO.h"
#include "core/Log.h"
#include "core/formats/Json.h"

namespace ReZazerove {
namespace {

// The described field names are the names in the JSON, here and in PlatformLoginPayload, so
// renaming one changes what is sent or read.
struct LoginParameter {
    std::string platform_x, code, anonymous_code, app_id;
    DESCRIBE(LoginParameter, Record, platform_x, code, anonymous_code, app_id)
};

struct PlatformLoginPayload {
    std::string game_access_token, game_user_id, open_id, anonymous_openid, union_id, is_regist, expire;
    DESCRIBE(PlatformLoginPayload, Record, game_access_token, game_user_id, open_id, anonymous_openid, union_id,
             is_regist, expire)
};

// No refresh token is set. SecureFileServerSessionPersistence therefore clears its file for such a
// session instead of writing it.
ServerSessionState MapToSessionState(const PlatformLoginPayload& payload) {
    return {.accessToken = payload.game_access_token,
            .userId = payload.game_user_id,
            .expireAt = payload.expire,
            .openId = payload.open_id,
            .anonymousOpenId = payload.anonymous_openid,
            .unionId = payload.union_id,
            .registerState = payload.is_regist,
            .rawPayloadJson = WriteJson(payload).Print()};
}

}  // namespace

TaskOf<AuthAnswer> PlatformCodeServerAuthProvider::Login(const HTTPManager& http, const ServerURLProfileSO& server) {
    auto* platform = ServiceContainer::Find<IPlatformLogin>();
    std::string code;
    if (platform) code = co_await platform->LoginPlatform();
    // A missing platform and a refused login both end here, so platform is not null below.
    if (code.empty()) {
        Log::Error("平台登录失败，无法登录游戏服务器");
        co_return AuthAnswer{.error = HttpError{.message = "平台登录失败，未获取到有效 code"}};
    }
    // The reader fills this by reference; it lives in the coroutine until SendRequest is done.
    PlatformLoginPayload payload;
    std::optional<HttpError> error = co_await http.SendRequest(
        {.method = "POST",
         .baseUrl = server.httpUrl,
         .endpoint = server.httpUrlEndPoint_Login,
         .body = WriteJson(LoginParameter{.platform_x = platform->Platform(), .code = code, .app_id = server.appID})
                     .Print(),
         .read = [&](const Json& answer, std::string& problem) {
             // An answer without data is accepted and leaves the payload empty. The session then
             // has no access token, and CheckToken turns it down.
             return !answer["data"].HasValue() || ReadJson(answer["data"], payload, problem);
         }});
    if (error) co_return AuthAnswer{.error = error};
    co_return AuthAnswer{.session = MapToSessionState(payload)};
}

}  // namespace ReZazerove
