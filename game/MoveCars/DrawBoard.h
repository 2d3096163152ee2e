#pragma once
#include <optional>
#include <set>

#include "MiniGames/Scene/BoardFrame.h"
#include "MiniGames/Scene/Round.h"
#include "MoveCars/Rules/Levels.h"
#include "MoveCars/View/CarObj.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Panels/Panels.h"

namespace MoveCars {

enum class ShowSkinMode : int32_t { single, multiple };

// The rounds of the car park: builds a lot, takes the taps and the items, and has the cars follow. There is no clock
// and no way to lose, and a pause ends in another lot.
class DrawBoard : public Round {
public:
    static constexpr int32_t CAR_MARK_START = 10001;  // the mark of the car at index 0

    Event<> Initialized;                      // a round has started; not after a pause
    Event<int32_t, int32_t> CarCountChanged;  // left, of all
    Event<> ExitsChanged;                     // which cars can leave at once
    Event<> BoardCleared;                     // within the last tap
    Event<int32_t> ReverseSelectionChanged;   // taps that will still turn a car round

    int32_t RealSeed() const { return realSeed; }
    const Lot& Cars() const { return lot; }
    CarObj* GetCar(int index) const;  // none for one that has left
    int32_t TotalCarCount() const { return lot.Total(); }
    int32_t CurrentCarCount() const { return lot.Left(); }
    bool TakesTaps() const override { return Round::TakesTaps() && !observing.Running(); }
    const std::vector<int>& CachedExitableCarIndices() const { return cachedExitableCarIndices; }
    void RefreshExitableCache();
    void SetCarSkin(ShowSkinMode mode);

    // ---- Items. False, and nothing has changed, when one can do nothing.
    bool ReleaseCar(int matchNum);
    bool ShuffleCars();
    bool ReverseCar() { return BeginReverseSelection(3); }
    bool BeginReverseSelection(int count);
    void SetReverseRemaining(int count);
    int32_t ReverseRemaining() const { return reverseRemaining; }
    bool IsSelectingReverseCars() const { return reverseRemaining > 0; }
    bool IsItemAimed() const override { return IsSelectingReverseCars(); }

    // For developers: the search for a way out, a step at each press, on the real cars.
    void StartObserveSolveProcess();
    void PlaceCars(const Lot& shown);  // another lot with the same cars

    int32_t seed = -1;  // below 1: another one for each board

    // ---- Without a caller in the game
    Event<> DeadLockTriggered;  // only who listens pays for the search
    bool UseItemMatchGrid(int matchNum) { return ReleaseCar(matchNum); }

    DESCRIBE(DrawBoard, Round, levelConfig, skinSystem, carTemplate, groundLayers, islandPaint, gameArea, carsParent,
             ground, txt_seed, cellSize, carLength, perturbation, seed, carMoveTimePerGrid, carMoveEase, playSound,
             StartObserveSolveProcess)

protected:
    void OnFirstFrame() override;
    Task Load() override;
    Task Intro() override;

private:
    void InitScene();

    void OnSelectCar(const int32_t& carMark);
    bool MoveCar(int index);
    void RemoveCar(int index, Tween farewell);
    void ShowTurnedCars(const Lot& before);
    void CheckIsDeadLock(bool canSkipFullSolve);
    bool IsCarInCachedExitableAxes(int index) const;
    void Resolve();

    glm::vec2 GetGridPos(glm::ivec2 cell) const;
    void Sound(const std::string& id) const;

    ConfigLink<LevelConfig_SO> levelConfig;
    ConfigLink<SkinSystem_SO> skinSystem;
    TemplateRef carTemplate;
    std::vector<TemplateRef> groundLayers;
    TemplateRef islandPaint;
    Ref<BoardFrame> gameArea;
    Ref<Node> carsParent, ground;
    Ref<Label> txt_seed;
    glm::vec2 cellSize{100}, carLength{2};
    float perturbation = 0.8f, carMoveTimePerGrid = 0.1f;
    Ease carMoveEase = Ease::Linear;
    bool playSound = false;

    int32_t realSeed = 0, reverseRemaining = 0;
    Random rand{1};
    Lot lot;
    std::optional<MyObjectPool<CarObj>> carPool;
    std::vector<Ref<CarObj>> cars;  // by index; none once it is back in the pool
    std::vector<int> cachedExitableCarIndices;
    std::set<int> cachedExitableCols, cachedExitableRows;
    TaskHandle observing;
};

}  // namespace MoveCars
