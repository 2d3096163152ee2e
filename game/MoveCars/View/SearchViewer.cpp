/*
 * Plays back a search on the real cars. The search runs to its end first while its observer stores
 * each step, and only then are the steps shown, one for each press. The cars are placed by a
 * step's own lot, so the board's lot stays as it was and is what the last line places again.
 */
#include "MoveCars/View/SearchViewer.h"

#include <fmt/ranges.h>

#include "MoveCars/DrawBoard.h"
#include "MoveCars/Rules/Solver.h"
#include "core/Log.h"
#include "ui/Interface.h"

namespace MoveCars {

namespace {

const Pointers& Fingers() {
    return Application::Current().Service<Interface>().pointers;
}

Task NextPress() {
    // The press that led here may still be in its first frame; without this wait it would count as
    // the next one too.
    co_await NextFrame();
    co_await Until(
        [] { return std::ranges::count(Fingers().All(), Pointers::Phase::Began, &Pointers::Pointer::phase); });
}

DeadLockMark MarkOf(int index, const SolveStep& step) {
    // Asked before the cycle, so a car that is in both shows the mark of the step itself.
    if (index == step.car)
        return step.kind == SolveStep::Kind::Failed ? DeadLockMark::FindAnswer : DeadLockMark::IsChecking;
    return std::ranges::count(step.cycle, index) ? DeadLockMark::Reversed : DeadLockMark::NotChecked;
}

void ShowStep(DrawBoard& board, const SolveStep& step) {
    using Kind = SolveStep::Kind;
    if (step.kind == Kind::FoundCycle) Log::Info("观察：发现死结环，成员索引 {}", fmt::join(step.cycle, ","));
    if (step.kind == Kind::Reverses) Log::Info("观察：尝试反向车 {}", step.car);
    board.PlaceCars(step.lot);
    for (const int index : board.Cars().Present()) {
        CarObj& car = *board.GetCar(index);
        // Cars that have already left in this step's lot stay visible, at a quarter of their
        // strength.
        if (step.lot[index].isActive)
            car.SetCheckState(MarkOf(index, step));
        else
            car.SetCheckState(DeadLockMark::FindAnswer, 0.25f);
    }
}

}  // namespace

Task ShowSearch(DrawBoard& board) {
    std::vector<SolveStep> steps;
    const auto keep = [&steps](SolveStep step) { steps.push_back(std::move(step)); };
    const bool isSolvable =
        static_cast<bool>(TrySolveBoard(board.Cars(), {.allowReverse = true, .maxDepth = 24, .observer = keep}));
    for (const SolveStep& step : steps) {
        ShowStep(board, step);
        co_await NextPress();
    }
    if (isSolvable)
        Log::Info("新版求解观察结束：当前布局可解，再次点击恢复棋盘显示。");
    else
        Log::Info("新版求解观察结束：当前布局无解，seed:{}。再次点击恢复棋盘显示。", board.RealSeed());
    co_await NextPress();
    // The board comes back only when no finger is down any more.
    co_await Until([] { return Fingers().All().empty(); });
    board.PlaceCars(board.Cars());
}

}  // namespace MoveCars
