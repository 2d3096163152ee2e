#pragma once
#include <string>
#include <string_view>

#include "ReZazerove/Engine.h"
#include "net/Url.h"

namespace ReZazerove {

// Signs requests for servers that demand it, so that nobody on the way can change or repeat one. The secret ships with
// the client: treat it as a seal, not as a proof of who asks.
class RequestSigner {
public:
    // Without a secret, signing stays off.
    void Configure(bool enabled, std::string secret);
    bool Enabled() const { return enabled; }

    // "X-Timestamp", "X-Nonce" and "X-Signature" for exactly this request; none while signing is off.
    HttpHeaders BuildHeaders(std::string_view method, const Url& url, std::string_view body) const;

    // HMAC-SHA256 over the six parts that the server puts together again, one a line:
    // METHOD, raw path, raw query, timestamp, nonce, SHA-256 of the body.
    static std::string ComputeSignature(std::string_view method, const Url& url, std::string_view timestamp,
                                        std::string_view nonce, std::string_view body, std::string_view secret);

private:
    bool enabled = false;
    std::string secret;
};

}  // namespace ReZazerove
