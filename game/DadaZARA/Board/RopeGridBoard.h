#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "DadaZARA/Board/Board.h"
#include "DadaZARA/Board/RopeBoardHash.h"

namespace DadaZARA {

using GridCell = glm::ivec2;  // along the world's x and z

// The square grid of the older level files, and of a world that was given no board: sockets "g:x:z" at whole multiples
// of a spacing. Nothing is rounded.
class RopeGridBoard final : public FixedBoard, public IRopeLegacyHashSite {
public:
    // No more sockets than a matrix board may have: `gridHalf` is 1 to 15.
    static std::shared_ptr<RopeGridBoard> TryCreateSite(int gridHalf, float gridSpacing, float handleHeight,
                                                        float floorY, std::string& error);
    // The same board with every socket free.
    std::shared_ptr<RopeGridBoard> CreateRuntimeCopy() const;

    int HalfCount() const;
    // At the handles' height, to which the floor's is not added.
    glm::vec3 CellToWorld(GridCell cell) const;
    // The nearest cell of the board; halves round to even.
    GridCell WorldToCell(glm::vec3 point) const;
    std::optional<GridCell> TryWorldToCell(glm::vec3 point) const;  // none for a point that is not finite
    static std::string SocketId(int x, int z);                      // whether that cell exists or not

    void AppendLegacyExact(std::string& text) const override;
    // Seven significant digits if they read back as the same number, else nine.
    static std::string Roundtrip(float value);

private:
    using FixedBoard::FixedBoard;
};

}  // namespace DadaZARA
