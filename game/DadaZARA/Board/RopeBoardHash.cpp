/*
 * Writes a board as a fixed text of labelled lines and hashes it. Numbers enter as whole steps, so
 * differences that round away do not show, and sockets enter in id order, so their listing order
 * does not either. Boards that supply exact legacy values get another header and an extra tail.
 * The same rounding and socket checks serve the code that builds boards, so both agree on what is
 * valid.
 */
#include "DadaZARA/Board/RopeBoardHash.h"

#include <fmt/core.h>

#include "crypto/Crypto.h"

namespace DadaZARA::RopeBoardHash {
namespace {

std::optional<double> Steps(float value) {
    // The scale is a double, so the float is widened before the product is rounded.
    const double steps = std::round(value * QuantizeScale);
    // Written as a negation so that NaN, for which the comparison is false, is refused along with
    // infinity. The limit of 9e15 lies below 2^53, so each whole step up to it is exact in a
    // double and fits in 64 bits.
    if (!(std::abs(steps) <= MaxQuantized)) return std::nullopt;
    return steps + 0.0;  // no negative zero
}

// Rounds both coordinates before touching the text, so a refusal adds no part of a socket. A
// socket "a" at (-1, 0) in first place gives xz=-10000,0 under the number 0000.
bool TryAppendSocket(std::string& text, const BoardSocket& socket, size_t index, std::string& error) {
    const auto x = TryQuantize(socket.X, "socket[" + socket.Id + "].x", error);
    if (!x) return false;
    const auto z = TryQuantize(socket.Z, "socket[" + socket.Id + "].z", error);
    if (!z) return false;
    text += fmt::format("socket.{:04}.id=", index);
    AppendQuoted(text, socket.Id);
    text += fmt::format("\nsocket.{0:04}.kind={1}\nsocket.{0:04}.xz={2},{3}\n", index, static_cast<int>(socket.Kind),
                        *x, *z);
    return true;
}

}  // namespace

std::optional<std::string> TryCompute(const IBoard& board, std::string& error) {
    const auto payload = TryBuildPayload(board, error);
    if (!payload) return std::nullopt;
    return engine::crypto::Hex(engine::crypto::Sha256(*payload));
}

std::optional<std::string> TryBuildPayload(const IBoard& board, std::string& error) {
    // The board's type alone decides on the legacy form, which changes both the header and the
    // tail.
    const auto* legacy = dynamic_cast<const IRopeLegacyHashSite*>(&board);
    std::string text = fmt::format("{}\n", legacy ? LegacyHeader : Header);
    const std::pair<std::string_view, float> values[] = {{"floorY", board.FloorY()},
                                                         {"referenceSpacing", board.ReferenceSpacing()},
                                                         {"handleRestHeight", board.HandleRestHeight()}};
    for (const auto& [label, value] : values) {
        const auto steps = TryQuantize(value, label, error);
        if (!steps) return std::nullopt;
        text += fmt::format("{}={}\n", label, *steps);
    }

    const BoardSocketList sockets = SortedById(board.Sockets());
    text += fmt::format("socketCount={}\n", sockets.size());
    for (size_t i = 0; i < sockets.size(); ++i) {
        // After sorting, equal ids are neighbours, so a look at the previous socket finds a
        // duplicate.
        error = SocketFault(*sockets[i], i, i > 0 && sockets[i - 1]->Id == sockets[i]->Id ? sockets[i - 1] : nullptr);
        if (!error.empty() || !TryAppendSocket(text, *sockets[i], i, error)) return std::nullopt;
    }
    // The steps above can be equal for boards whose exact values differ; this tail keeps those
    // apart.
    if (legacy) {
        text += "legacyExact=1\n";
        legacy->AppendLegacyExact(text);
    }
    return text;
}

std::optional<int64_t> TryQuantize(float value, std::string_view label, std::string& error) {
    error.clear();
    if (const auto steps = Steps(value)) return static_cast<int64_t>(*steps);
    error = std::string(label) + (std::isfinite(value) ? " 超出 0.0001 量化安全范围" : " 非有限值");
    return std::nullopt;
}

// Gives back the rounded value itself: 1.00004 is 10000 steps and returns as 1. Unlike TryQuantize
// it reports no reason, so callers word their own.
std::optional<float> TryQuantizeGameplay(float value) {
    const auto steps = Steps(value);
    if (!steps) return std::nullopt;
    return static_cast<float>(*steps / QuantizeScale);
}

std::string SocketFault(const BoardSocket& socket, size_t index, const BoardSocket* sameId) {
    // Comes first because the later messages name the socket by its id; here only the index can
    // point to it.
    if (socket.Id.empty()) return fmt::format("第 {} 个 socket 缺少 id", index);
    if (sameId) return "socket id 重复：" + socket.Id;
    if (!IsKnownKind(socket.Kind))
        return fmt::format("socket {} 的 kind 未知：{}", socket.Id, static_cast<int>(socket.Kind));
    return {};
}

void AppendQuoted(std::string& text, std::string_view value) {
    // The two strings pair up by position: a tab is found at 0 and written with the letter at 0,
    // t.
    constexpr std::string_view Special = "\t\n\r\"\\", Letters = "tnr\"\\";
    text += '"';
    for (const char byte : value) {
        if (const size_t place = Special.find(byte); place != std::string_view::npos)
            text += {'\\', Letters[place]};
        else if (static_cast<unsigned char>(byte) < 0x20)
            text += fmt::format("\\u{:04x}", static_cast<int>(byte));
        else
            text += byte;
    }
    text += '"';
}

}  // namespace DadaZARA::RopeBoardHash
