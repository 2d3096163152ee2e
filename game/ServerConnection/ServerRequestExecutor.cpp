/*
 * Sends one request under the player's login and leaves the outcome in the caller's context.
 * Execute first has the session check its token, which may renew it, and sends a second time only
 * after the server refused the token. The session number taken at the start shows whether the
 * player changed during a wait.
 */
#include "ServerConnection/ServerRequestExecutor.h"

#include "ServerConnection/ServerSessionService.h"
#include "core/Log.h"
#include "core/Unicode.h"

namespace ReZazerove {

Task ServerRequestExecutor::Execute(ServerRequestContext& context, Request request) {
    const uint64_t player = session.SessionNumber();
    co_await session.CheckTokenCor();

    for (int attempt = 1; attempt <= 2; ++attempt) {
        // Kept for the comparison after a refusal: if A was refused and the session already holds
        // B, the second try goes out with B and no further refresh.
        const std::string token = session.AccessToken();
        if (session.SessionNumber() != player || IsBlank(token)) {
            context.Fail(ServerErrorCode::BadToken, "登录态失效，请重新登录");
            Log::Warning("[ServerRequestExecutor] 当前无有效登录态，请求已中止");
            co_return;
        }
        // Built anew for each try, because the call is moved away and its header must carry the
        // current token.
        HttpCall call{.method = request.method,
                      .baseUrl = session.BaseUrl(),
                      .endpoint = request.endpoint,
                      .query = request.query,
                      .headers = session.CreateAuthHeader(),
                      .body = request.body,
                      .target = request.target,
                      .read = request.read};
        std::optional<HttpError> error = co_await http.SendRequest(std::move(call));
        if (session.SessionNumber() != player) continue;  // to the end above
        if (!error) {
            context.Succeed();
            co_return;
        }
        context.HandleError(*error);
        if (!context.IsBadToken() || attempt == 2) co_return;
        // Others may have renewed the token since this request was sent.
        if (session.AccessToken() == token) co_await session.RefreshToken();
    }
}

}  // namespace ReZazerove
