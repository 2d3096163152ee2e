#include "MainGame/Core/Signals.h"
#include "MainGame/Guides/Hand/Detours.h"
#include "MainGame/Guides/Hand/GuidanceSolver.h"
#include "MainGame/Guides/WayReminder.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Map/ZonePanel.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Guide/GuideAnchor.h"
#include "ReZazeroveUI/Panels/UIManager.h"

namespace MainGame {

// The game itself takes the player to the map when a venue opens or a round is over. Whoever lingers there is led on to
// his task: to the house where it waits, or back to the town. Who has moved the map himself has more time to look.
class MapReminder : public WayReminder {
public:
    DESCRIBE(MapReminder, WayReminder)

protected:
    void OnStart() override {
        WayReminder::OnStart();
        SignalBus::Subscribe(this, &MapReminder::OnUnlocked);
        SignalBus::Subscribe<SceneUnlockableSignal>({this, [this](auto& signal) { news = signal.SceneId; }});
    }
    void OnUpdate() override {
        const bool isOnMap = Panels::IsPresent(PanelType::ZonePanel);
        if (!isOnMap) justOpened = 0;
        looksAround = isOnMap && (looksAround || Panels::Get<ZonePanel>(PanelType::ZonePanel)->IsMovedByHand());
        reminder.thresholdSeconds = looksAround ? 25 : 7;
        const GameTaskItemModel* task = TaskManager::Current().CurrentMainTask();
        const bool lingers = task && task->status == TaskStatus::InProgress && isOnMap &&
                             !UIManager::Instance()->HasAnyActive(UILayerType::Window) && !JourneyFor(*task);
        if (!lingers || IsHeBusy()) return reminder.Rest();
        Lead([&] { return FindWayTo(*task); });
    }

private:
    void OnUnlocked(const SceneUnlockStateChangedSignal& signal) {
        justOpened = signal.SceneId;
        looksAround = false;
    }

    // A house is brought to where no bar lies over its door.
    Way FindWayTo(const GameTaskItemModel& task) const {
        auto& map = *Panels::Get<ZonePanel>(PanelType::ZonePanel);
        IGuideAnchor* house = FindHouseOn(map);
        if (!house) house = GuidanceSolver::FindDoorTo(SceneOf(task));
        if (house && !reminder.HasTarget()) map.ScrollToTarget(house->AnchorId());
        IGuideAnchor* way = house ? house : GuidanceSolver::FindWayToTown();
        return {way, way ? way->Target().Get<GuideAnchor>()->hint : ""};
    }

    // Nobody is led away from the venue that he has just opened. Then comes one that he can open, the newest first.
    IGuideAnchor* FindHouseOn(const ZonePanel& map) const {
        const SceneDataEntry* newest = SceneDataService::Current().TryGetBySceneId(news);
        const bool canOpenNewest = newest && newest->canUnlock && !newest->isUnlocked;
        for (const int32_t scene : {justOpened, canOpenNewest ? news : 0})
            if (const auto anchor = scene ? map.TryGetSceneAnchorId(scene) : std::nullopt)
                return GuideAnchorRegistry::TryGet(*anchor);
        const auto opening = map.TryGetFirstUnlockableScene();
        return opening ? GuideAnchorRegistry::TryGet(opening->anchorId) : nullptr;
    }

    int32_t justOpened = 0;  // the scene of a venue, until he leaves the map
    int32_t news = 0;        // of the last one that he was told he can open
    bool looksAround = false;
};

REGISTER(MapReminder)

}  // namespace MainGame
