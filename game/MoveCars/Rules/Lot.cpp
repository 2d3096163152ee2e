/*
 * Moves cars on a grid and answers what stands in their way. Each car is held twice, as a state in
 * `cars` and as its index on the grid cells it covers, and the changes keep the two in step. The
 * questions all build on MoveLength, which reads the grid.
 */
#include "MoveCars/Rules/Lot.h"

#include <algorithm>

namespace MoveCars {

std::vector<int> Lot::Present() const {
    std::vector<int> present;
    for (int car = 0; car < Total(); ++car)
        if ((*this)[car].isActive) present.push_back(car);
    return present;
}

int Lot::MoveLength(int car) const {
    const SolveCarState& state = (*this)[car];
    const glm::ivec2 step = ToInt2(state.direction);
    int free = 0;
    // Starts at the cell before the nose: a car on cells 0 and 1 heading right with another on 4
    // gets 2.
    for (glm::ivec2 cell = state.Cell(state.length); Contains(cell); cell += step, ++free)
        if (CarAt(cell) != Free) return free;
    return WayOut;
}

int Lot::FindFirstBlockerInFront(int car) const {
    const int free = MoveLength(car);
    return free == WayOut ? Free : CarAt((*this)[car].Cell((*this)[car].length + free));
}

std::vector<int> Lot::FindDirectlyExitableCars() const {
    std::vector<int> found = Present();
    std::erase_if(found, [this](int car) { return MoveLength(car) != WayOut; });
    return found;
}

std::vector<int> Lot::FindBlockingCycle(int start) const {
    std::vector<int> chain;
    for (int car = start; car != Free && (*this)[car].isActive; car = FindFirstBlockerInFront(car)) {
        // Cars that merely lead to the ring are cut off: from 0 by way of 1 and 2 back to 1 gives
        // {1, 2}.
        if (const auto again = std::ranges::find(chain, car); again != chain.end()) return {again, chain.end()};
        chain.push_back(car);
    }
    return {};
}

void Lot::Mark(int car, int value) {
    for (int k = 0; k < (*this)[car].length; ++k) grid[Index((*this)[car].Cell(k))] = static_cast<int16_t>(value);
}

int Lot::Add(const SolveCarState& car) {
    cars.push_back(car);
    ++left;
    Mark(Total() - 1, Total() - 1);
    return Total() - 1;
}

void Lot::Remove(int car) {
    Mark(car, Free);
    cars[static_cast<size_t>(car)].isActive = false;
    --left;
}

int Lot::Drive(int car) {
    const int free = MoveLength(car);
    if (free == WayOut) {
        Remove(car);
    } else {
        // The old cells must be freed while gridPos still points at them.
        Mark(car, Free);
        cars[static_cast<size_t>(car)].gridPos = (*this)[car].Cell(free);
        Mark(car, car);
    }
    return free;
}

void Lot::TurnRound(int car) {
    SolveCarState& state = cars[static_cast<size_t>(car)];
    // The nose becomes the tail, found while the old direction still holds. The cells stay the
    // same, so the grid needs no new marks.
    state.gridPos = state.Cell(state.length - 1);
    state.direction = Reverse(state.direction);
}

void Lot::ReverseCarAndHeadOnCars(int car) {
    TurnRound(car);
    const int ahead = FindFirstBlockerInFront(car);
    if (ahead != Free && IsReverse((*this)[ahead].direction, (*this)[car].direction)) TurnRound(ahead);
}

std::u16string Lot::Key() const {
    std::u16string key;
    key.reserve(cars.size());
    for (const SolveCarState& car : cars)
        key +=
            static_cast<char16_t>(car.isActive ? 1 + Index(car.gridPos) * 4 + static_cast<size_t>(car.direction) : 0);
    return key;
}

}  // namespace MoveCars
