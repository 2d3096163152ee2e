#pragma once
#include <optional>
#include <span>

#include "LianLianKan/Rules/Levels.h"

namespace LianLianKan {

using Path = std::vector<Coordinate>;  // from tile to tile, with its two corners at most

// The tiles that are left, and which of them can be linked. A link may leave the board by one cell.
class Tiles {
public:
    Tiles() = default;
    explicit Tiles(glm::ivec2 size) : size(size), faces(static_cast<size_t>(size.x * size.y)) {}
    // In pairs, on the open cells, of which there must be an even number; shuffled until a pair can be linked.
    static Tiles Deal(const Boarder& board, std::span<const GridInfo* const> pool, Random& random);

    glm::ivec2 Size() const { return size; }
    const GridInfo* At(Coordinate at) const { return IsOnBoard(at) ? faces[Index(at)] : nullptr; }
    void Put(Coordinate at, const GridInfo* face) { faces[Index(at)] = face; }  // none takes the tile away
    std::vector<Coordinate> Live() const;                                       // row by row
    bool IsCleared() const;

    bool AreAlike(Coordinate a, Coordinate b) const { return At(a) && At(b) && At(a)->id == At(b)->id; }
    std::optional<Path> TryFindPath(Coordinate start, Coordinate end) const;  // whatever their faces
    std::optional<Path> FindAnyMatch() const;

    // Moves the faces between the tiles until a pair can be linked, or the attempts are spent.
    // False for fewer than three tiles, which stay as they are.
    bool Shuffle(Random& random);

private:
    static constexpr int ShuffleAttempts = 40;

    size_t Index(Coordinate at) const { return static_cast<size_t>(at.x + at.y * size.x); }
    bool IsOnBoard(Coordinate at) const { return at.x >= 0 && at.y >= 0 && at.x < size.x && at.y < size.y; }
    bool IsInsideExpandedBoard(Coordinate at) const {
        return at.x >= -1 && at.y >= -1 && at.x <= size.x && at.y <= size.y;
    }
    bool IsStraightClear(Coordinate from, Coordinate to) const;
    std::optional<Coordinate> TryFindOneTurn(Coordinate from, Coordinate to) const;

    glm::ivec2 size{0};
    std::vector<const GridInfo*> faces;
};

}  // namespace LianLianKan
