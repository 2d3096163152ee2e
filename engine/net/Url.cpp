/*
 * Takes an absolute URL apart, puts it together again, and holds the character rules for URLs and
 * headers. `Parse` works from left to right, cutting off the scheme, then the host and port
 * through `TakeHost`, then path and query, and gives up at the first part that breaks a rule.
 * `HostAndPort` and `PathAndQuery` rebuild the pieces that a request needs, and `Text` joins them.
 */
#include "net/Url.h"

#include <algorithm>
#include <charconv>

#include "core/formats/Scan.h"

namespace engine {
namespace {

char Lower(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}
bool IsLetterOrDigit(char c) {
    return IsDigit(c) || (Lower(c) >= 'a' && Lower(c) <= 'z');
}

// The cast matters where `char` is signed: a byte such as 0xE4 would otherwise shift to a negative
// index. It becomes "%E4".
void AppendEscaped(std::string& to, char c) {
    constexpr char Digits[] = "0123456789ABCDEF";
    to += '%';
    to += Digits[static_cast<unsigned char>(c) >> 4];
    to += Digits[c & 15];
}

// A "%" passes, so escapes already present are not escaped twice: "a%20b c" becomes "a%20b%20c".
// Bytes beyond ASCII fail one of the two bounds whether `char` is signed or not.
std::string EscapeForbidden(std::string_view part) {
    std::string sent;
    for (char c : part) {
        bool allowed = c > ' ' && c < 127 && std::string_view("\"<>\\^`{|}").find(c) == std::string_view::npos;
        if (allowed)
            sent += c;
        else
            AppendEscaped(sent, c);
    }
    return sent;
}

// "127.0.0.1". What only looks like an address, such as "127." or "127.0.0.256", is looked up as a name.
bool IsFourBytes(std::string_view host) {
    const char *at = host.data(), *end = at + host.size();
    for (int part = 1;; ++part) {
        unsigned char byte = 0;
        auto [next, error] = std::from_chars(at, end, byte);
        // An empty part is an error before `*at` is read, so "127." does not look past the end;
        // 256 overflows the byte, and "01" is refused for its leading zero.
        if (error != std::errc() || (*at == '0' && next != at + 1)) return false;
        if (next == end || *next != '.') return next == end && part == 4;
        at = next + 1;
    }
}

bool TakeHost(std::string_view authority, Url& url) {
    std::string_view port;
    if (authority.starts_with('[')) {
        std::size_t end = authority.find(']');
        if (end == authority.npos) return false;
        url.host = authority.substr(1, end - 1);
        port = authority.substr(end + 1);
        if (url.host.find_first_not_of("0123456789abcdefABCDEF:.") != url.host.npos) return false;
    } else {
        std::size_t end = std::min(authority.find(':'), authority.size());
        url.host = authority.substr(0, end);
        port = authority.substr(end);
        if (!std::ranges::all_of(url.host,
                                 [](char c) { return IsLetterOrDigit(c) || c == '.' || c == '-' || c == '_'; }))
            return false;
    }
    std::ranges::transform(url.host, url.host.begin(), Lower);
    if (url.host.empty()) return false;
    if (port.empty()) return true;
    // Starts behind the colon, which is checked afterwards. The 16-bit target rejects 65536, and 0
    // is refused because it stands for the scheme's own port.
    auto [end, error] = std::from_chars(port.data() + 1, port.data() + port.size(), url.port);
    return port[0] == ':' && error == std::errc() && end == port.data() + port.size() && url.port > 0;
}

}  // namespace

std::optional<Url> Url::Parse(std::string_view text) {
    Url url;
    std::size_t schemeEnd = text.find("://");
    if (schemeEnd == text.npos || schemeEnd == 0) return std::nullopt;
    url.scheme = text.substr(0, schemeEnd);
    std::ranges::transform(url.scheme, url.scheme.begin(), Lower);
    if (!std::ranges::all_of(url.scheme, IsLetterOrDigit)) return std::nullopt;

    text.remove_prefix(schemeEnd + 3);
    // The fragment goes first, as a "/" or "?" inside it would otherwise be taken for path or
    // query.
    text = text.substr(0, text.find('#'));
    std::size_t hostEnd = std::min(text.find_first_of("/?"), text.size());
    if (!TakeHost(text.substr(0, hostEnd), url)) return std::nullopt;

    text.remove_prefix(hostEnd);
    std::size_t pathEnd = std::min(text.find('?'), text.size());
    if (pathEnd > 0) url.path = EscapeForbidden(text.substr(0, pathEnd));
    if (pathEnd < text.size()) url.query = EscapeForbidden(text.substr(pathEnd + 1));
    return url;
}

std::string Url::PathAndQuery() const {
    return query.empty() ? path : path + "?" + query;
}

std::string Url::HostAndPort() const {
    std::string text = host.find(':') == host.npos ? host : "[" + host + "]";
    return port == 0 ? text : text + ":" + std::to_string(port);
}

std::string Url::Text() const {
    return scheme + "://" + HostAndPort() + PathAndQuery();
}

bool Url::IsLoopback() const {
    return host == "localhost" || host == "::1" || (host.starts_with("127.") && IsFourBytes(host));
}

std::string EscapeUrlData(std::string_view text) {
    std::string escaped;
    for (char c : text) {
        if (IsLetterOrDigit(c) || c == '-' || c == '.' || c == '_' || c == '~')
            escaped += c;
        else
            AppendEscaped(escaped, c);
    }
    return escaped;
}

bool SameHeader(std::string_view left, std::string_view right) {
    return std::ranges::equal(left, right, {}, Lower, Lower);
}

std::string_view FindHeader(const HttpHeaders& headers, std::string_view name) {
    for (const auto& [key, value] : headers) {
        // The first match wins, and the view points into `headers`, so it lasts no longer than
        // they do unchanged.
        if (SameHeader(key, name)) return value;
    }
    return {};
}

bool AreHeadersSafe(const HttpHeaders& headers) {
    return std::ranges::all_of(headers, [](const auto& header) {
        // Where `char` is signed, bytes beyond ASCII are negative; the test for `c >= 0` lets them
        // pass in values.
        auto isControl = [](char c) { return (c >= 0 && c < ' ' && c != '\t') || c == 127; };
        bool isName = !header.first.empty() && std::ranges::all_of(header.first, [](char c) {
            return c > ' ' && c < 127 && c != ':' && c != ';';
        });
        return isName && std::ranges::none_of(header.second, isControl);
    });
}

}  // namespace engine
