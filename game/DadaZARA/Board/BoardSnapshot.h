#pragma once
#include "DadaZARA/Board/Board.h"

namespace DadaZARA {

// A board of any shape, checked and rounded to 0.1 mm. Its floor is at 0.
class BoardSnapshot final : public FixedBoard {
public:
    struct Description {
        std::string boardId;
        int revision = 1;
        std::optional<BoardBounds> playBounds;
        BoardRect visualBounds;
        float referenceSpacing = 0, handleRestHeight = 0;
        std::vector<BoardSocket> sockets;
    };
    static std::shared_ptr<BoardSnapshot> TryCreate(Description description, std::string& error);

    // The same board with every socket free.
    std::shared_ptr<BoardSnapshot> CreateRuntimeCopy() const;

private:
    using FixedBoard::FixedBoard;
};

// Columns and rows of sockets around the origin. A socket's id is its place in half spacings: "m:-2:0".
namespace RopeMatrixBoard {

inline constexpr float Spacing = 0.625f, HalfSpacing = 0.3125f;
inline constexpr int MaxAxis = 64, MaxSockets = 1024;

std::shared_ptr<BoardSnapshot> TryCreate(std::string_view boardId, int revision, int columns, int rows,
                                         float handleRestHeight, std::string& error);
std::string BuildSocketId(int column, int row, int columns, int rows);
// From the first column and row to the last.
BoardRect ComputeAxisRange(int columns, int rows);

}  // namespace RopeMatrixBoard
}  // namespace DadaZARA
