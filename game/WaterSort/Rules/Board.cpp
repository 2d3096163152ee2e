/*
 * Decides which moves a board allows and carries them out on stacks of drink ids. A Can method
 * only looks and answers with a Movable, which holds either the units to move or a reason for
 * refusal. The Try method of the same move asks it first and touches the units only when the
 * answer is good, so a refused move leaves everything as it was. The board checks bottle indexes
 * before it asks a bottle. The key methods write the same units as text, by which positions can be
 * compared.
 */
#include "WaterSort/Rules/Board.h"

#include <fmt/ranges.h>

#include <stdexcept>

namespace WaterSort {

// ---- A bottle

WaterBottleState::WaterBottleState(int32_t capacity, const std::vector<int32_t>& fromTheBottom)
    : capacity(std::max(capacity, 1)) {
    // Going through Push makes the constructor throw when the list is longer than the capacity or
    // holds an id below 1.
    for (const int32_t drinkId : fromTheBottom) Push(drinkId);
}

std::vector<int32_t> WaterBottleState::Snapshot() const {
    std::vector<int32_t> layers = units;
    // Units never outnumber the capacity, so this only adds zeros: 1,1,2 in a bottle of 4 becomes
    // 1,1,2,0.
    layers.resize(static_cast<size_t>(capacity));
    return layers;
}

int32_t WaterBottleState::GetUnitAt(int32_t layer) const {
    // An empty bottle is asked for layer -1 by PeekTopDrinkId and answers 0. Push admits no id
    // below 1, so 0 cannot be mistaken for a drink.
    return layer >= 0 && layer < Count() ? units[static_cast<size_t>(layer)] : 0;
}

Movable WaterBottleState::TryGetContinuousSegmentAt(int32_t layer) const {
    if (IsEmpty()) return {.reason = "空瓶没有可操作液体"};
    const int32_t drinkId = GetUnitAt(layer);
    if (drinkId == 0) return {.reason = "点击层索引越界"};
    // Beyond either end GetUnitAt gives 0, which differs from drinkId, so both loops stop at the
    // edges. For 2,1,1,3 and layer 2, start falls to 1 and end stays 3: two units.
    int32_t start = layer, end = layer + 1;
    while (GetUnitAt(start - 1) == drinkId) --start;
    while (GetUnitAt(end) == drinkId) ++end;
    return {.unitCount = end - start, .drinkId = drinkId, .startLayer = start};
}

bool WaterBottleState::CanAcceptDrink(int32_t drinkId) const {
    return drinkId > 0 && !IsFull() && (IsEmpty() || PeekTopDrinkId() == drinkId);
}

void WaterBottleState::Push(int32_t drinkId) {
    if (drinkId < 1) throw std::out_of_range("drinkId 必须为正整数");
    if (IsFull()) throw std::logic_error("瓶子已满，无法继续压栈");
    units.push_back(drinkId);
}

int32_t WaterBottleState::Pop() {
    if (IsEmpty()) throw std::logic_error("瓶子为空，无法弹栈");
    const int32_t top = units.back();
    units.pop_back();
    return top;
}

Movable WaterBottleState::CanBringSegmentToTop(int32_t layer) const {
    const Movable run = TryGetContinuousSegmentAt(layer);
    // A run that ends at Count() has nothing above it to change places with. A failed lookup
    // passes through with its own reason.
    return run && run.startLayer + run.unitCount == Count() ? Movable{.reason = "该连续段已经位于顶部"} : run;
}

Movable WaterBottleState::TryBringSegmentToTop(int32_t layer) {
    const Movable run = CanBringSegmentToTop(layer);
    // The units above the run slide down and keep their order: 1,2,2,3 with the run at layer 1
    // becomes 1,3,2,2. The returned startLayer is where the run lay before.
    if (run) std::rotate(units.begin() + run.startLayer, units.begin() + run.startLayer + run.unitCount, units.end());
    return run;
}

// ---- The board

WaterSortBoardState::WaterSortBoardState(std::vector<WaterBottleState> sourceBottles, std::vector<int32_t> hidden)
    : bottles(std::move(sourceBottles)) {
    if (bottles.empty()) throw std::invalid_argument("bottles 不能为空");
    // Walking the board's indexes rather than the given list sorts it and drops duplicates and
    // strangers: 3,1,3,9 on four bottles becomes 1,3. IsBottleHidden searches by halves and needs
    // that order.
    for (int32_t index = 0; index < BottleCount(); ++index)
        if (std::ranges::count(hidden, index)) hiddenBottleIndexes.push_back(index);
}

Movable WaterSortBoardState::CanPour(int32_t source, int32_t target) const {
    // Both indexes are checked before GetBottle, which throws on a bad one.
    if (!Has(source)) return {.reason = "源瓶索引越界"};
    if (!Has(target)) return {.reason = "目标瓶索引越界"};
    if (source == target) return {.reason = "不能向同一个瓶子倒水"};
    const WaterBottleState &from = GetBottle(source), &to = GetBottle(target);
    if (from.IsEmpty()) return {.reason = "源瓶为空，无法倒水"};
    if (to.IsFull()) return {.reason = "目标瓶已满，无法继续倒入"};
    if (!to.CanAcceptDrink(from.PeekTopDrinkId())) return {.reason = "目标瓶顶层颜色不同，无法倒入"};
    // With a top run of 3 and room for 2, two units go and one stays behind.
    const int32_t count = std::min(from.GetTopSegmentLength(), to.RemainingCapacity());
    return {.unitCount = count, .drinkId = from.PeekTopDrinkId(), .startLayer = from.Count() - count};
}

Movable WaterSortBoardState::TryApplyPour(int32_t source, int32_t target) {
    const Movable pour = CanPour(source, target);
    // A refused pour has a unitCount of 0, so nothing moves. The count is settled before the first
    // Pop shortens the source.
    for (int32_t unit = 0; unit < pour.unitCount; ++unit)
        bottles[static_cast<size_t>(target)].Push(bottles[static_cast<size_t>(source)].Pop());
    return pour;
}

bool WaterSortBoardState::HasAnyLegalPour() const {
    // CanPour alone would let a solved bottle pour into an empty one. CanBeSource rules that out,
    // so such a pair does not count as a way on.
    for (int32_t source = 0; source < BottleCount(); ++source)
        for (int32_t target = 0; target < BottleCount(); ++target)
            if (GetBottle(source).CanBeSource() && CanPour(source, target)) return true;
    return false;
}

Movable WaterSortBoardState::CanBringSegmentToTop(int32_t index, int32_t layer) const {
    return Has(index) ? GetBottle(index).CanBringSegmentToTop(layer) : Movable{.reason = "瓶子索引越界"};
}

Movable WaterSortBoardState::TryBringSegmentToTop(int32_t index, int32_t layer) {
    const Movable run = CanBringSegmentToTop(index, layer);
    return run ? bottles[static_cast<size_t>(index)].TryBringSegmentToTop(layer) : run;
}

WaterSortBoardState WaterSortBoardState::CreateWithAdditionalEmptyBottles(int32_t count) const {
    WaterSortBoardState larger = *this;
    // New bottles go to the end, so existing indexes, the hidden ones too, keep their meaning. A
    // count of 0 or less gives a plain copy.
    for (; count > 0; --count) larger.bottles.emplace_back(BottleCapacity());
    return larger;
}

std::string WaterSortBoardState::BuildBottleKey(const WaterBottleState& bottle) {
    return fmt::format("{}", fmt::join(bottle.Snapshot(), ","));
}

std::vector<std::string> WaterSortBoardState::BottleKeys() const {
    std::vector<std::string> keys(bottles.size());
    std::ranges::transform(bottles, keys.begin(), BuildBottleKey);
    return keys;
}

std::string WaterSortBoardState::GetStateKey() const {
    return fmt::format("{}", fmt::join(BottleKeys(), "|"));
}

std::string WaterSortBoardState::GetCanonicalStateKey() const {
    std::vector<std::string> keys = BottleKeys();
    // Sorting the bottle texts makes "2,0|1,1" and "1,1|2,0" the same key. The order is that of
    // text, not of numbers, which is enough to compare.
    std::ranges::sort(keys);
    return fmt::format("{}", fmt::join(keys, "|"));
}

}  // namespace WaterSort
