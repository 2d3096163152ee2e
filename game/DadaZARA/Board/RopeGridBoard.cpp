/*
 * Turns four numbers into a sealed square board and translates between its cells and world points.
 * Creation runs through GridFault, then the bounds, the socket list and finally the seal; the
 * first step that fails returns null and leaves its reason in `error`. The conversions keep no
 * state of their own: they work from the spacing, bounds and handle height stored in the board's
 * values. The text for the legacy hash is built from the same values, with each float written so
 * that it can be read back.
 */
#include "DadaZARA/Board/RopeGridBoard.h"

#include <fmt/core.h>

#include <algorithm>

#include "DadaZARA/Board/BoardSnapshot.h"
#include "core/formats/Format.h"
#include "core/formats/Scan.h"
#include "core/maths/Maths.h"

namespace DadaZARA {
namespace {

// Returns an empty string for a usable grid. The order matters: gridHalf is known to be positive
// before `side` is used as a divisor.
std::string GridFault(int gridHalf, float gridSpacing, float handleHeight, float floorY) {
    if (gridHalf < 1) return "gridHalf 至少为 1";
    if (!std::isfinite(gridSpacing) || gridSpacing <= 0) return "gridSpacing 必须为有限正数";
    if (!std::isfinite(handleHeight) || handleHeight < 0) return "handleHeight 必须为有限非负数";
    if (!std::isfinite(floorY)) return "floorY 非有限值";
    const int64_t side = int64_t{2} * gridHalf + 1;
    // Dividing instead of squaring `side` cannot overflow, and for whole numbers it asks the same
    // question as side * side > MaxSockets.
    if (side > RopeMatrixBoard::MaxSockets / side) return fmt::format("矩阵过大（{0}×{0}），拒绝构造", side);
    // Two finite factors can still give infinity, such as 3e38 times 2.
    if (!std::isfinite(gridSpacing * static_cast<float>(gridHalf))) return "矩阵范围非法";
    return {};
}

}  // namespace

std::shared_ptr<RopeGridBoard> RopeGridBoard::TryCreateSite(int gridHalf, float gridSpacing, float handleHeight,
                                                            float floorY, std::string& error) {
    error = GridFault(gridHalf, gridSpacing, handleHeight, floorY);
    if (!error.empty()) return nullptr;
    const float extent = gridSpacing * static_cast<float>(gridHalf);
    const BoardRect rect{-extent, -extent, extent, extent};
    auto bounds = BoardBounds::TryCreateRect(rect, error);
    if (!bounds) return nullptr;

    std::vector<BoardSocket> sockets;
    // gridHalf 1 gives nine sockets, from g:-1:-1 to g:1:1, with z running fastest.
    for (int x = -gridHalf; x <= gridHalf; ++x)
        for (int z = -gridHalf; z <= gridHalf; ++z)
            sockets.push_back(
                {SocketId(x, z), static_cast<float>(x) * gridSpacing, static_cast<float>(z) * gridSpacing});
    // Only the id uses the rounded spacing; the sockets keep the exact one. Two boards whose
    // spacings round to the same step therefore share an id, and neither floor nor handle height
    // enters it.
    const double spacingSteps = std::round(gridSpacing * RopeBoardHash::QuantizeScale);
    std::shared_ptr<RopeGridBoard> board(new RopeGridBoard(std::make_shared<Values>(Values{
        .boardId = fmt::format("legacy-grid:h{}:s{:.0f}", gridHalf, spacingSteps),
        .revision = 1,
        .playBounds = std::move(*bounds),
        .visualBounds = rect,
        .floorY = floorY,
        .referenceSpacing = gridSpacing,
        .handleRestHeight = handleHeight,
        .sockets = std::move(sockets),
    })));
    return board->TrySeal(error) ? board : nullptr;
}

// Passes on the existing values, so nothing goes through the checks of TryCreateSite again.
std::shared_ptr<RopeGridBoard> RopeGridBoard::CreateRuntimeCopy() const {
    return std::shared_ptr<RopeGridBoard>(new RopeGridBoard(values));
}

// Recovered from the bounds, not stored. Multiplying by the spacing and dividing again may miss
// the whole number by a little, which a plain cast could turn into one less.
int RopeGridBoard::HalfCount() const {
    return std::max(1, static_cast<int>(engine::Maths::RoundHalfEven(VisualBounds().XMax / ReferenceSpacing())));
}

glm::vec3 RopeGridBoard::CellToWorld(GridCell cell) const {
    const glm::vec2 place = glm::vec2(cell) * ReferenceSpacing();
    return {place.x, HandleRestHeight(), place.y};
}

// Clamping comes before the cast, so that infinity or a far point gives an edge cell and not an
// int out of range. NaN would pass through the clamp, hence its own case. With spacing 2 and half
// 3, x = 5 is 2.5 and gives 2, x = 3 is 1.5 and also gives 2, and x = 9 gives 3.
GridCell RopeGridBoard::WorldToCell(glm::vec3 point) const {
    const auto half = static_cast<float>(HalfCount());
    const auto nearest = [&](float place) {
        if (std::isnan(place)) return 0;
        return static_cast<int>(engine::Maths::RoundHalfEven(std::clamp(place / ReferenceSpacing(), -half, half)));
    };
    return {nearest(point.x), nearest(point.z)};
}

// The height is not looked at, and a finite point off the board still gets the nearest edge cell.
std::optional<GridCell> RopeGridBoard::TryWorldToCell(glm::vec3 point) const {
    if (!std::isfinite(point.x) || !std::isfinite(point.z)) return std::nullopt;
    return WorldToCell(point);
}

std::string RopeGridBoard::SocketId(int x, int z) {
    return fmt::format("g:{}:{}", x, z);
}

void RopeGridBoard::AppendLegacyExact(std::string& text) const {
    text += fmt::format("legacy.floorY={}\nlegacy.referenceSpacing={}\nlegacy.handleRestHeight={}\n",
                        Roundtrip(FloorY()), Roundtrip(ReferenceSpacing()), Roundtrip(HandleRestHeight()));
    // The number counts places in the order of SortedById, not in the order in which the sockets
    // were made.
    size_t index = 0;
    for (const BoardSocket* socket : SortedById(Sockets()))
        text += fmt::format("legacy.socket.{:04}.xz={},{}\n", index++, Roundtrip(socket->X), Roundtrip(socket->Z));
}

std::string RopeGridBoard::Roundtrip(float value) {
    // Negative zero equals zero too, so both are written alike.
    if (value == 0) return "0";
    std::string text = engine::General(value, 7);
    float read = 0;
    engine::ParseExactly(text, read);
    // Nine digits identify any finite float. 0.1f reads back from "0.1", but a third of 1 as a
    // float needs 0.333333343, since 0.3333333 is nearer to the float below it.
    return read == value ? text : engine::General(value, 9);
}

}  // namespace DadaZARA
