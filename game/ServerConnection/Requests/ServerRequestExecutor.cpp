/*
 * Sends one request under the login of one player, at most twice. The session is asked for a
 * usable token first; then each pass checks that the player is still the same, sends, and records
 * the outcome in the context. Only a refused token leads to the second pass, after a renewal if
 * one is still needed.
 */
#include "ServerConnection/Requests/ServerRequestExecutor.h"

#include "ServerConnection/Session/ServerSessionService.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"

namespace ReZazerove {

static void FailWithoutLogin(ServerRequestContext& context) {
    context.Fail(ServerErrorCode::BadToken, "登录态失效，请重新登录", Fate::NotSent);
    Log::Warning("[ServerRequestExecutor] 当前无有效登录态，请求已中止");
}

Task ServerRequestExecutor::Execute(ServerRequestContext& context, Request request) {
    // Kept from before the first wait: a logout may happen during each co_await below, and this
    // number is how it is noticed.
    const uint64_t player = session.SessionNumber();
    ServerRequestContext renewal = co_await session.CheckTokenCor();

    for (int attempt = 1; attempt <= 2; ++attempt) {
        const std::string token = session.AccessToken();
        // A server that could not be asked for a token has refused nothing.
        if (session.SessionNumber() == player && !renewal.IsDecided())
            co_return context.Fail(ServerErrorCode::NetworkError, renewal.errorMessage, Fate::NotSent);
        if (session.SessionNumber() != player || IsBlank(token)) co_return FailWithoutLogin(context);
        // The request is copied rather than moved, since a second pass needs it again.
        HttpCall call{.method = request.method,
                      .baseUrl = session.BaseUrl(),
                      .endpoint = request.endpoint,
                      .query = request.query,
                      .headers = session.CreateAuthHeader(),
                      .body = request.body,
                      .target = request.target,
                      .read = request.read};
        const std::string requestId = crypto::NewId();
        call.headers.emplace_back("X-Request-Id", requestId);
        std::optional<HttpError> error = co_await http.SendRequest(std::move(call));
        if (session.SessionNumber() != player) co_return FailWithoutLogin(context);
        error ? context.HandleError(*error) : context.Succeed();
        // The id sent along serves as trace id after a success, or when a sent request failed
        // without one from the server.
        if (!error || (context.traceId.empty() && error->wasSent)) context.traceId = requestId;
        if (!error) co_return;
        if (!context.IsBadToken() || attempt == 2) co_return;
        // Others may have renewed the token since this request was sent.
        if (session.AccessToken() == token) renewal = co_await session.RefreshToken();
    }
}

}  // namespace ReZazerove
