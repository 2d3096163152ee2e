#pragma once
#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// The rules. A bottle is a stack of units, each the id of a drink, from 1; layer 0 is its bottom. A run is as many
// equal units as lie on one another. Bottles and boards are values: a copy is deep.
namespace WaterSort {

// What a move takes along, or why it cannot be made.
struct Movable {
    int32_t unitCount = 0, drinkId = 0;
    int32_t startLayer = -1;
    std::string_view reason;  // for the player
    explicit operator bool() const { return reason.empty(); }
};

class WaterBottleState {
public:
    explicit WaterBottleState(int32_t capacity, const std::vector<int32_t>& fromTheBottom = {});

    int32_t Capacity() const { return capacity; }
    int32_t Count() const { return static_cast<int32_t>(units.size()); }
    int32_t RemainingCapacity() const { return capacity - Count(); }
    bool IsEmpty() const { return units.empty(); }
    bool IsFull() const { return Count() >= capacity; }
    bool IsUniform() const { return GetTopSegmentLength() == Count(); }
    bool IsSolved() const { return IsFull() && IsUniform(); }
    bool CanBeSource() const { return !IsEmpty() && !IsSolved(); }

    const std::vector<int32_t>& Units() const { return units; }
    std::vector<int32_t> Snapshot() const;   // of all layers, the free ones as 0
    int32_t GetUnitAt(int32_t layer) const;  // 0 where there is none
    int32_t PeekTopDrinkId() const { return GetUnitAt(Count() - 1); }
    int32_t GetTopSegmentLength() const { return TryGetContinuousSegmentAt(Count() - 1).unitCount; }
    Movable TryGetContinuousSegmentAt(int32_t layer) const;
    bool CanAcceptDrink(int32_t drinkId) const;

    // Both throw std::logic_error when they cannot be done.
    void Push(int32_t drinkId);
    int32_t Pop();

    Movable CanBringSegmentToTop(int32_t layer) const;
    Movable TryBringSegmentToTop(int32_t layer);

    bool operator==(const WaterBottleState&) const = default;

private:
    int32_t capacity;
    std::vector<int32_t> units;
};

class WaterSortBoardState {
public:
    // At least one bottle. Being hidden changes only how a bottle is drawn.
    explicit WaterSortBoardState(std::vector<WaterBottleState> bottles, std::vector<int32_t> hiddenBottleIndexes = {});

    int32_t BottleCount() const { return static_cast<int32_t>(bottles.size()); }
    int32_t BottleCapacity() const { return bottles.front().Capacity(); }
    bool Has(int32_t index) const { return index >= 0 && index < BottleCount(); }
    const std::vector<WaterBottleState>& GetBottles() const { return bottles; }
    const WaterBottleState& GetBottle(int32_t index) const { return bottles.at(static_cast<size_t>(index)); }
    const std::vector<int32_t>& HiddenBottleIndexes() const { return hiddenBottleIndexes; }
    bool IsBottleHidden(int32_t index) const { return std::ranges::binary_search(hiddenBottleIndexes, index); }
    bool IsCompleted() const { return std::ranges::none_of(bottles, &WaterBottleState::CanBeSource); }

    // A pour moves the top run, or as much of it as fits.
    Movable CanPour(int32_t source, int32_t target) const;
    Movable TryApplyPour(int32_t source, int32_t target);
    bool HasAnyLegalPour() const;  // be it a useless one

    Movable CanBringSegmentToTop(int32_t index, int32_t layer) const;
    Movable TryBringSegmentToTop(int32_t index, int32_t layer);
    WaterSortBoardState CreateWithAdditionalEmptyBottles(int32_t count) const;

    static std::string BuildBottleKey(const WaterBottleState& bottle);  // "1,1,2,0"
    std::string GetStateKey() const;                                    // "1,1,2,0|0,0,0,0"
    std::string GetCanonicalStateKey() const;                           // the same in whatever order the bottles stand

    bool operator==(const WaterSortBoardState&) const = default;

private:
    std::vector<std::string> BottleKeys() const;

    std::vector<WaterBottleState> bottles;
    std::vector<int32_t> hiddenBottleIndexes;  // ascending
};

}  // namespace WaterSort
