#pragma once
#include <climits>
#include <cstdint>
#include <glm/vec2.hpp>
#include <string>
#include <vector>

// The car park behind the station. A car drives straight ahead until another stops it or it is out; the round is won
// when all are. Cells count from the upper left.
namespace MoveCars {

enum class Direction : int32_t { Up, Down, Left, Right, All };  // no car has the last

constexpr Direction Reverse(Direction direction) {
    return direction == Direction::All ? direction : static_cast<Direction>(static_cast<int32_t>(direction) ^ 1);
}
constexpr bool IsReverse(Direction one, Direction other) {
    return one != other && Reverse(one) == other;
}
// One cell ahead.
inline glm::ivec2 ToInt2(Direction direction) {
    constexpr int Steps[][2] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}, {0, 0}};
    return {Steps[static_cast<int>(direction)][0], Steps[static_cast<int>(direction)][1]};
}

struct SolveCarState {
    glm::ivec2 gridPos{0};  // its tail
    Direction direction = Direction::Up;
    int32_t length = 2;
    bool isActive = true;  // still on the lot

    glm::ivec2 Cell(int k) const { return gridPos + k * ToInt2(direction); }  // `length` is the cell ahead
    bool operator==(const SolveCarState&) const = default;
};

// Cars on a grid. A car keeps its index after it has left. Holes of a board's shape are none here: cars cross them.
class Lot {
public:
    static constexpr int Free = -1, WayOut = INT_MAX;

    Lot() = default;
    Lot(int cols, int rows) : size(cols, rows), grid(static_cast<size_t>(cols * rows), Free) {}

    glm::ivec2 Size() const { return size; }
    bool Contains(glm::ivec2 cell) const { return cell.x >= 0 && cell.y >= 0 && cell.x < size.x && cell.y < size.y; }
    int CarAt(glm::ivec2 cell) const { return grid[Index(cell)]; }  // or Free
    const SolveCarState& operator[](int car) const { return cars[static_cast<size_t>(car)]; }
    int Total() const { return static_cast<int>(cars.size()); }
    int Left() const { return left; }
    std::vector<int> Present() const;

    // ---- What lies ahead of a car
    int MoveLength(int car) const;  // free cells, or WayOut
    int FindFirstBlockerInFront(int car) const;
    std::vector<int> FindDirectlyExitableCars() const;
    // The ring that is met by going from each car to the one ahead; none when that leads out.
    std::vector<int> FindBlockingCycle(int start) const;

    // ---- Changes
    int Add(const SolveCarState& car);
    void Remove(int car);
    int Drive(int car);  // as far as it gets, which it returns as MoveLength does
    void TurnRound(int car);
    void ReverseCarAndHeadOnCars(int car);  // and the next one ahead, if the two would now face each other

    // Equal for equal positions of the same cars.
    std::u16string Key() const;
    bool operator==(const Lot&) const = default;

private:
    size_t Index(glm::ivec2 cell) const { return static_cast<size_t>(cell.x + cell.y * size.x); }
    void Mark(int car, int value);

    glm::ivec2 size{0};
    std::vector<SolveCarState> cars;
    std::vector<int16_t> grid;
    int left = 0;
};

}  // namespace MoveCars
