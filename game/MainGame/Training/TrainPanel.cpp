#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/MainGame.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/LaterFrame.h"
#include "ui/Seen.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {

// The hub's tab: two doors, with a dot on the one behind which a lesson waits.
class TrainPanel : public BasePanel {
public:
    DESCRIBE(TrainPanel, BasePanel, student, selfDot, downlineDot)

protected:
    void OnStart() override { Start(PreloadRooms()); }
    void OnEnter() override {
        student->SetCharacter(UserDataService::Current().IdentityCode());
        shown.Open(*this, &TrainPanel::ShowDots, {cache.SelfStateChanged, cache.FriendSlotsChanged});
    }

    // This page shows through the lesson room as that comes and goes, and the player sits there, too.
    void OnLateUpdate() override {
        const AbstractBasePanel* room = Panels::Get(PanelType::TrainScenePanel);
        student->node.SetActive(!room || !Seen(room->node).Visible());
    }

private:
    static Task PreloadRooms() {
        for (const PanelType panel :
             {PanelType::TrainScenePanel, PanelType::TrainSelectWindow, PanelType::TrainDownlineScenePanel}) {
            co_await LaterFrame();
            Panels::PreloadAsync(panel);
        }
    }
    void ShowDots() {
        const auto isDue = [](const auto& slot) {
            return TrainingDataCache::IsFriendSlotVideoPending(&slot) &&
                   !TrainingDataService::Current().IsSettling(slot.trainingId);
        };
        selfDot->SetCount(TrainingDataService::Current().IsOwnVideoWaiting());
        downlineDot->SetCount(static_cast<int>(std::ranges::count_if(cache.FriendSlots(), isDue)));
    }

    Ref<CharacterDisplay> student;
    Ref<Badge> selfDot, downlineDot;
    TrainingDataCache& cache = TrainingDataCache::Current();
    ShownData shown;
};

REGISTER(TrainPanel)

}  // namespace MainGame
