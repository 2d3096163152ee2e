/*
 * Turns the parts of a request into three headers that seal it. Configure first settles whether
 * signing is on; BuildHeaders then takes the server's time and a new nonce and has
 * ComputeSignature hash them with the rest. The same two values go out in the headers, or the
 * server could not build the text again.
 */
#include "ServerConnection/Requests/RequestSigner.h"

#include <algorithm>

#include "ServerConnection/Requests/ServerClock.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"

namespace ReZazerove {

void RequestSigner::Configure(bool wanted, std::string newSecret) {
    secret = IsBlank(newSecret) ? "" : std::move(newSecret);
    enabled = wanted && !secret.empty();
    if (wanted && !enabled) {
        Log::Warning(
            "[RequestSigner] 已开启请求签名但未配置密钥（game.secretKey），签名不会生效；服务端若强制 Guard "
            "将返回未授权");
    }
}

HttpHeaders RequestSigner::BuildHeaders(std::string_view method, const Url& url, std::string_view body) const {
    if (!enabled) return {};
    // Whole seconds: 1700000000999 becomes "1700000000".
    std::string timestamp = std::to_string(ServerClock::Current().UtcNow() / 1000);
    std::string nonce = crypto::NewId();
    std::string signature = ComputeSignature(method, url, timestamp, nonce, body, secret);
    return {{"X-Timestamp", timestamp}, {"X-Nonce", nonce}, {"X-Signature", signature}};
}

std::string RequestSigner::ComputeSignature(std::string_view method, const Url& url, std::string_view timestamp,
                                            std::string_view nonce, std::string_view body, std::string_view secret) {
    std::string text(method);
    // Only ASCII letters change, so "get" and "GET" sign alike.
    std::ranges::transform(text, text.begin(),
                           [](char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; });
    // An empty query still gets its line break, so the nonce stays on the fifth line.
    for (std::string_view part : {std::string_view(url.path), std::string_view(url.query), timestamp, nonce}) {
        text.append("\n").append(part);
    }
    text += "\n" + crypto::Hex(crypto::Sha256(body));
    return crypto::Hex(crypto::HmacSha256(secret, text));
}

}  // namespace ReZazerove
