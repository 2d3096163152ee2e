/*
 * Plays the rounds of a car park. Load packs a Lot and gives each of its cars a pooled CarObj;
 * taps and items change the Lot first, and the visible cars are then moved to match it. `lot` and
 * `cars` share one index, and a car's mark is that index plus CAR_MARK_START. Moves and removals
 * end in CheckIsDeadLock, which renews the cache of cars that can leave and wins the round when
 * none is left.
 */
#include "MoveCars/DrawBoard.h"

#include "MoveCars/Rules/Solver.h"
#include "MoveCars/View/Ground.h"
#include "MoveCars/View/SearchViewer.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/maths/Maths.h"
#include "motion/NodeTweens.h"

namespace MoveCars {

namespace {
// Takes one at random out of the list.
int Draw(std::vector<int>& list, Random& random) {
    // The list must not be empty. Erasing the entry keeps a car from being drawn twice in one
    // item.
    const auto drawn = list.begin() + random.Range(static_cast<int>(list.size()));
    const int value = *drawn;
    list.erase(drawn);
    return value;
}
}  // namespace

void DrawBoard::OnFirstFrame() {
    if (!gameArea || !carsParent || !levelConfig.Get() || !carTemplate || !skinSystem.Get()) {
        Log::Error("[DrawBoard] {} 缺少引用：gameArea、carsParent、levelConfig、carTemplate、skinSystem", node.Name());
        return SetEnabled(false);
    }
    // InitScene takes every car from this pool, so it has to exist before the first board is
    // loaded.
    carPool.emplace([this]() -> CarObj& { return *carTemplate->Instantiate(*carsParent).Get<CarObj>(); });
    EventCenter::Add<int32_t>(SelectGrid, {this, &DrawBoard::OnSelectCar});
    Round::OnFirstFrame();
    EventCenter::Add(MyEventType::GameStart, {this, [this] { Initialized(); }});
    EventCenter::Add(MyEventType::GameResume, {this, [this] { Renew(); }});
}

CarObj* DrawBoard::GetCar(int index) const {
    // A car that is still driving off already yields null, since RemoveCar takes it out of the lot
    // at once.
    return index >= 0 && index < lot.Total() && lot[index].isActive ? cars[static_cast<size_t>(index)].Get() : nullptr;
}

glm::vec2 DrawBoard::GetGridPos(glm::ivec2 cell) const {
    // Puts the middle of the lot at the origin and turns y round. In a lot of 5 by 5 with cells of
    // 100, cell (0, 0) lies at (-200, 200) and cell (2, 2) at (0, 0).
    return (glm::vec2(cell) - glm::vec2(lot.Size() - 1) / 2.0f) * cellSize * glm::vec2(1, -1);
}

void DrawBoard::Sound(const std::string& id) const {
    if (playSound) PlaySound(id);
}

// ---- A round

Task DrawBoard::Load() {
    InitScene();
    SetCarSkin(ShowSkinMode::multiple);
    CarCountChanged(lot.Left(), lot.Total());
    RefreshExitableCache();
    return {};
}

void DrawBoard::InitScene() {
    SetReverseRemaining(0);
    // Entries of cars that are back in the pool are null; skipping them keeps a car from being
    // released twice.
    for (const Ref<CarObj>& car : std::exchange(cars, {}))
        if (car) car->Reset(), carPool->Release(*car);

    const PackingRules rules{glm::ivec2(carLength), perturbation};
    const auto draw = [] { return std::abs(MiniGameSeed::Next()); };
    // The preset and the packing both draw from `rand`, in this order. Another draw between them
    // would give a different board for the same seed.
    realSeed = seed >= 1 ? seed : DrawSeed(*levelConfig.Get(), level, rules, draw);
    if (txt_seed) txt_seed->SetText(std::to_string(realSeed));
    rand = Random(static_cast<uint64_t>(realSeed));
    const BoardPreset& preset = levelConfig.Get()->SelectBoardPreset(level, rand);
    lot = PackCars(preset, rules, rand);
    if (lot.Total() == 0) throw std::runtime_error(Format("[DrawBoard] 第 {0} 关的停车场排不下车", level));
    Log::Info("开始校验棋盘可解性，共有{}辆车", lot.Total());
    if (!ClearDeadLock(lot)) Log::Warning("未能为当前布局找到可行解，seed:{}", realSeed);

    // Cars are appended in the order of the lot, so cars[i] shows lot[i]. They are placed only
    // after ClearDeadLock, which may have changed the lot.
    for (int index = 0; index < lot.Total(); ++index)
        cars.emplace_back(&carPool->Get())->CarMark = CAR_MARK_START + index;
    PlaceCars(lot);
    if (ground)
        LayGround(*ground, {groundLayers, islandPaint}, preset, [this](glm::ivec2 cell) { return GetGridPos(cell); });
    // Half a cell is added to each side's length: 10 by 8 cells of 100 give about 1051 by 851.
    gameArea->SetBoardSize((glm::vec2(lot.Size()) + 0.5f) * cellSize / 0.999f);  // with its kerb
}

void DrawBoard::PlaceCars(const Lot& shown) {
    // Goes through the cars present in `lot` but takes their places from `shown`, so both must use
    // the same indices.
    for (const int index : lot.Present()) GetCar(index)->SetCar(shown[index], GetGridPos(shown[index].gridPos));
}

void DrawBoard::SetCarSkin(ShowSkinMode mode) {
    const auto skins = skinSystem.Get()->AvailableAt(level);
    if (skins.empty()) return;
    // Skins have a generator of their own. Drawing them from `rand` would shift the later draws of
    // the items for a given seed.
    Random random(static_cast<uint64_t>(MiniGameSeed::Next()));
    const auto any = [&] { return skins[static_cast<size_t>(random.Range(static_cast<int>(skins.size())))]; };
    const SkinInfo* common = any();
    for (const int index : lot.Present()) GetCar(index)->SetSkin(*(mode == ShowSkinMode::single ? common : any()));
}

Task DrawBoard::Intro() {
    for (const int index : lot.Present()) {
        const glm::ivec2 tail = lot[index].gridPos;
        GetCar(index)->Appear(0.8f * std::clamp(Maths::Noise(tail.x / 2.0, tail.y / 2.0), 0.0f, 1.0f));
    }
    co_await Seconds(1.5, Clock::Scaled);
}

// ---- Taps

void DrawBoard::OnSelectCar(const int32_t& carMark) {
    if (!TakesTaps()) return;
    const int index = carMark - CAR_MARK_START;
    if (!GetCar(index)) return Log::Error("选择的车不存在{}", carMark);
    if (!IsSelectingReverseCars()) {
        // Has to be read before MoveCar, because the car's cells change with the move and
        // CheckIsDeadLock renews the cache.
        const bool canSkipFullSolve = IsCarInCachedExitableAxes(index);
        if (MoveCar(index)) CheckIsDeadLock(canSkipFullSolve);
        return;
    }
    const Lot before = lot;
    lot.TurnRound(index);
    ShowTurnedCars(before);
    SetReverseRemaining(reverseRemaining - 1);
    // The search for a dead lock waits for the last turn. With 3 turns, those that leave 2 and 1
    // only renew the cache, and the one that leaves 0 runs the check.
    IsSelectingReverseCars() ? RefreshExitableCache() : CheckIsDeadLock(false);
}

// False when it cannot move at all.
bool DrawBoard::MoveCar(int index) {
    // Whatever the distance to the edge, a leaving car drives 16 cells, which takes 1.6 seconds at
    // the default of 0.1 per cell. `from` is a copy, taken before the lot changes.
    constexpr int ExitCells = 16;
    CarObj& car = *GetCar(index);
    const SolveCarState from = lot[index];
    const int way = lot.MoveLength(index);
    if (way == Lot::WayOut) {
        Sound("carLeave");
        RemoveCar(index, car.Leave(GetGridPos(from.Cell(ExitCells)), carMoveTimePerGrid * ExitCells, carMoveEase));
        return true;
    }
    if (way == 0) {
        Sound("carMove");
        return false;
    }
    lot.Drive(index);
    car.Drive(GetGridPos(lot[index].gridPos), carMoveTimePerGrid * static_cast<float>(way), carMoveEase)
        .OnCompleted(this, [this] { Sound("carMove"); });
    return true;
}

// A new board takes back the cars that are still on their way, and their farewells never complete.
void DrawBoard::RemoveCar(int index, Tween farewell) {
    // The lot forgets the car now, but the object returns to the pool only when its farewell
    // completes. Meanwhile it blocks nobody and cannot be tapped. The entry is set to null so that
    // InitScene does not release it again.
    farewell.OnCompleted(
        this, [this, index] { carPool->Release(*std::exchange(cars[static_cast<size_t>(index)], nullptr)); });
    lot.Remove(index);
    CarCountChanged(lot.Left(), lot.Total());
}

void DrawBoard::ShowTurnedCars(const Lot& before) {
    Sound("carTurn");
    // Compares all cars with the earlier lot, so it also shows those that ClearDeadLock has
    // changed after a shuffle.
    for (const int index : lot.Present())
        if (lot[index] != before[index]) GetCar(index)->SetCar(lot[index], GetGridPos(lot[index].gridPos));
}

void DrawBoard::CheckIsDeadLock(bool canSkipFullSolve) {
    RefreshExitableCache();
    // The cache is renewed first, so its listeners hear of an empty lot as well. Winning comes
    // before the search, which has nothing to do without cars.
    if (lot.Left() == 0) return Resolve();
    if (DeadLockTriggered.Count() > 0 && !canSkipFullSolve && IsBoardDeadLocked(lot)) DeadLockTriggered();
}

void DrawBoard::Resolve() {
    if (!IsPlaying()) return;
    Log::Info("游戏胜利");
    BoardCleared();
    EventCenter::Trigger(MyEventType::GameWin);
    Win();
}

void DrawBoard::RefreshExitableCache() {
    cachedExitableCarIndices = lot.FindDirectlyExitableCars();
    cachedExitableCols.clear();
    cachedExitableRows.clear();
    // Each cell of a car counts, not just its tail: one on row 2 across columns 4 to 6 adds three
    // columns and one row.
    for (const int index : cachedExitableCarIndices)
        for (int k = 0; k < lot[index].length; ++k) {
            cachedExitableCols.insert(lot[index].Cell(k).x);
            cachedExitableRows.insert(lot[index].Cell(k).y);
        }
    ExitsChanged();
}

bool DrawBoard::IsCarInCachedExitableAxes(int index) const {
    for (int k = 0; k < lot[index].length; ++k)
        if (const glm::ivec2 cell = lot[index].Cell(k);
            cachedExitableCols.contains(cell.x) || cachedExitableRows.contains(cell.y))
            return true;
    return false;
}

// ---- Items

bool DrawBoard::ReleaseCar(int matchNum) {
    constexpr float Pause = 0.2f;
    std::vector<int> present = lot.Present();
    if (present.empty() || !IsPlaying()) return false;
    // With 3 asked for and 2 left, both go and the item still counts as used.
    const int count = std::min(matchNum, lot.Left());
    Log::Info("释放车数量{}，当前车数量{}", count, lot.Left());
    Sound("carTow");
    for (int i = 0; i < count; ++i) {
        const int index = Draw(present, rand);
        Log::Info("释放车{}", index);
        CarObj& car = *GetCar(index);
        // Sets the car on its cell in the lot first, since it may still be on the way there from
        // an earlier tap.
        car.SetCar(lot[index], GetGridPos(lot[index].gridPos));
        RemoveCar(index, car.Vanish(Pause * static_cast<float>(i)));
    }
    // Turns that are still to come may not outnumber the cars: with 3 pending and 2 cars left, 2
    // remain, and with none left the selection ends.
    if (reverseRemaining > lot.Left()) SetReverseRemaining(lot.Left());
    CheckIsDeadLock(false);
    return true;
}

bool DrawBoard::ShuffleCars() {
    if (lot.Left() < 4) return false;
    const Lot before = lot;
    std::vector<int> present = lot.Present();
    // At least four different cars are turned, because fewer were turned away above and Draw takes
    // each out of the list.
    for (int count = std::min(rand.Range(4, 7), lot.Left()); count > 0; --count) lot.TurnRound(Draw(present, rand));
    ClearDeadLock(lot);
    ShowTurnedCars(before);
    RefreshExitableCache();
    return true;
}

bool DrawBoard::BeginReverseSelection(int count) {
    if (lot.Left() == 0) return false;
    SetReverseRemaining(std::min(count, lot.Left()));
    return true;
}

void DrawBoard::SetReverseRemaining(int count) {
    // A negative count becomes 0. The event is raised on every call, even for an unchanged count,
    // so listeners have to filter for themselves.
    reverseRemaining = std::max(count, 0);
    ReverseSelectionChanged(reverseRemaining);
}

void DrawBoard::StartObserveSolveProcess() {
    // While this handle runs, TakesTaps is false. That holds back taps on the real cars as well as
    // a second search.
    if (Running() && TakesTaps() && lot.Left() > 0) observing = Start(ShowSearch(*this));
}

REGISTER(DrawBoard)

}  // namespace MoveCars
