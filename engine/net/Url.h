#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine {

// An absolute URL in its parts, as a request will send them: path and query keep their escapes and their order;
// what may not stand in a URL (blanks, Chinese) is escaped, a fragment is cut.
struct Url {
    std::string scheme;      // lowercase
    std::string host;        // lowercase; an IPv6 address without its brackets
    std::uint16_t port = 0;  // 0: the scheme's own
    std::string path = "/";
    std::string query;  // without the "?"

    // None unless there are scheme, "://" and a plain host; user names are refused.
    static std::optional<Url> Parse(std::string_view text);

    std::string Text() const;
    std::string PathAndQuery() const;
    std::string HostAndPort() const;  // as a Host header has it
    bool IsLoopback() const;          // this machine: the only one that is spoken to without encryption
};

// Everything but letters, digits and "-._~" as %XX, for one value or one path segment.
std::string EscapeUrlData(std::string_view text);

// In the order in which they are sent.
using HttpHeaders = std::vector<std::pair<std::string, std::string>>;

bool SameHeader(std::string_view left, std::string_view right);  // names, whose case does not matter

// The value under a name; empty for none.
std::string_view FindHeader(const HttpHeaders& headers, std::string_view name);

// False for a name or value that could end its line and smuggle in another.
bool AreHeadersSafe(const HttpHeaders& headers);

}  // namespace engine
