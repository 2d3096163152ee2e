// Depth first, on one position that is poured forth and back: no board is copied and no list of moves is kept, for the
// pour that is taken back also says where to go on. Pours are tried by source, then by target. That order decides which
// shuffles are proved within the budget, and so which board a seed gives: it must stay.
//
// A position is packed into 64 bits. Every layer carries a hash of itself and all below it, and the key is the sum of
// the bottles' top hashes, which does not depend on their order. Two positions of a full search share a key about once
// in a billion searches; that can hide a solution, but never invent one.
#include "WaterSort/Rules/Solver.h"

#include "core/Log.h"
#include "core/maths/Random.h"

namespace WaterSort {
using namespace engine;

namespace {

class KeySet {
public:
    int32_t Count() const { return static_cast<int32_t>(count); }

    bool Add(uint64_t key) {
        if (count * 2 > slots.size()) Grow();
        uint64_t& slot = SlotOf(key);
        if (slot != Free) return false;
        slot = key;
        ++count;
        return true;
    }

private:
    static constexpr uint64_t Free = 0;
    uint64_t& SlotOf(uint64_t key) {
        size_t at = key & (slots.size() - 1);
        while (slots[at] != Free && slots[at] != key) at = (at + 1) & (slots.size() - 1);
        return slots[at];
    }
    void Grow() {
        for (const uint64_t key : std::exchange(slots, std::vector<uint64_t>(slots.size() * 4)))
            if (key != Free) SlotOf(key) = key;
    }

    std::vector<uint64_t> slots = std::vector<uint64_t>(1024);
    size_t count = 0;
};

class Position {
public:
    explicit Position(const WaterSortBoardState& board) {
        size_t floor = 0;
        for (const WaterBottleState& bottle : board.GetBottles()) floor += static_cast<size_t>(bottle.Capacity()) + 1;
        layers.resize(floor);
        floor = 0;
        for (const WaterBottleState& bottle : board.GetBottles()) {
            Layer*& top = tops.emplace_back(&layers[floor]);
            *top = {.hash = Random::Mix(static_cast<uint64_t>(bottle.Capacity())), .room = bottle.Capacity()};
            for (const int32_t drink : bottle.Units()) Push(top, drink);
            key += top->hash;
            floor += static_cast<size_t>(bottle.Capacity()) + 1;
        }
    }

    uint64_t Key() const { return key; }
    bool IsCompleted() const {
        return std::ranges::none_of(tops, [](const Layer* top) { return top->CanBeSource(); });
    }

    // Moves `pour` on to the next one that is worth trying. Of the empty bottles only the first is, and none for a
    // source that holds a single drink.
    bool Advance(WaterSortPourAction& pour) const {
        const auto count = static_cast<int32_t>(tops.size());
        int32_t firstEmpty = 0;
        while (firstEmpty < count && Top(firstEmpty).drink != 0) ++firstEmpty;
        for (auto& [source, target, moved] = pour; source < count; ++source, target = -1) {
            const Layer& from = Top(source);
            if (!from.CanBeSource()) continue;
            while (++target < count) {
                const Layer& to = Top(target);
                if (to.drink == from.drink ? to.room == 0 || target == source : target != firstEmpty || from.isUniform)
                    continue;
                moved = std::min(from.run, to.room);
                return true;
            }
        }
        return false;
    }

    void Apply(const WaterSortPourAction& pour) {
        Move(pour.SourceBottleIndex, pour.TargetBottleIndex, pour.MovedUnitCount);
    }
    void TakeBack(const WaterSortPourAction& pour) {
        Move(pour.TargetBottleIndex, pour.SourceBottleIndex, pour.MovedUnitCount);
    }

private:
    // What a bottle is like when this is its top. Below its first unit lies a floor without a drink.
    struct Layer {
        uint64_t hash = 0;
        int32_t drink = 0, run = 0, room = 0;
        bool isUniform = true;
        bool CanBeSource() const { return drink != 0 && (room > 0 || !isUniform); }
    };

    const Layer& Top(int32_t bottle) const { return *tops[static_cast<size_t>(bottle)]; }

    static void Push(Layer*& top, int32_t drink) {
        const Layer& below = *top;
        *++top = {.hash = Random::Mix(below.hash ^ static_cast<uint64_t>(drink)),
                  .drink = drink,
                  .run = below.drink == drink ? below.run + 1 : 1,
                  .room = below.room - 1,
                  .isUniform = below.drink == 0 || (below.drink == drink && below.isUniform)};
    }

    void Move(int32_t source, int32_t target, int32_t count) {
        Layer *&from = tops[static_cast<size_t>(source)], *&to = tops[static_cast<size_t>(target)];
        key -= from->hash + to->hash;
        for (; count > 0; --count, --from) Push(to, from->drink);
        key += from->hash + to->hash;
    }

    std::vector<Layer> layers;
    std::vector<Layer*> tops;
    uint64_t key = 0;
};

}  // namespace

WaterSortSolveResult WaterSortSolver::Solve(const WaterSortBoardState& initialBoard) const {
    constexpr WaterSortPourAction BeforeTheFirst{.TargetBottleIndex = -1};
    Position position(initialBoard);
    KeySet seen;
    seen.Add(position.Key());
    std::vector<WaterSortPourAction> path;
    WaterSortPourAction pour = BeforeTheFirst;

    for (bool isCompleted = position.IsCompleted(); !isCompleted;) {
        if (!position.Advance(pour)) {
            if (path.empty()) return {.VisitedStateCount = seen.Count()};
            pour = path.back();
            path.pop_back();
            position.TakeBack(pour);
            continue;
        }
        position.Apply(pour);
        if (!seen.Add(position.Key())) {
            position.TakeBack(pour);
            continue;
        }
        if (seen.Count() - 1 > maxExpansion) {
            Log::Warning(
                "WaterSort.Solver: 已展开状态数超过预算 {}，提前中止本局求解并判定为不可解（建议换洗牌重试）。",
                maxExpansion);
            return {.AbortedByBudget = true, .VisitedStateCount = seen.Count()};
        }
        path.push_back(std::exchange(pour, BeforeTheFirst));
        isCompleted = position.IsCompleted();
    }
    return {.IsSolvable = true, .VisitedStateCount = seen.Count(), .Actions = std::move(path)};
}

}  // namespace WaterSort
