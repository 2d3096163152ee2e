#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "DadaZARA/Board/Board.h"

namespace DadaZARA {

// A board that adds its exact values to the hashed text, under a header of their own.
class IRopeLegacyHashSite {
public:
    virtual ~IRopeLegacyHashSite() = default;
    virtual void AppendLegacyExact(std::string& text) const = 0;
};

// The SHA-256 of all that matters to play on a board: heights, spacing and sockets, in steps of 0.1 mm. Layouts,
// catalogs and manifests pin it, so not one byte of the text may ever change.
namespace RopeBoardHash {

inline constexpr std::string_view Header = "DADA-ZARA-BOARD-HASH-V2", LegacyHeader = "DADA-ZARA-BOARD-HASH-V2-LEGACY";
inline constexpr double QuantizeScale = 10000, MaxQuantized = 9e15;

// 64 lower-case hexadecimal digits.
std::optional<std::string> TryCompute(const IBoard& board, std::string& error);
std::optional<std::string> TryBuildPayload(const IBoard& board, std::string& error);

// In steps of 0.0001, halves away from zero. `label` begins the error's text.
std::optional<int64_t> TryQuantize(float value, std::string_view label, std::string& error);
// The float nearest to that many steps.
std::optional<float> TryQuantizeGameplay(float value);

inline bool IsKnownKind(BoardSocketKind kind) {
    return kind == BoardSocketKind::Normal || kind == BoardSocketKind::Locked;
}
// What is wrong with the id or kind of the socket at `index`; empty when nothing is.
std::string SocketFault(const BoardSocket& socket, size_t index, const BoardSocket* sameId);
void AppendQuoted(std::string& text, std::string_view value);

}  // namespace RopeBoardHash
}  // namespace DadaZARA
