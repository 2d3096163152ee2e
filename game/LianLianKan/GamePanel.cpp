/*
 * Shows the round's time from LianLianKanManager on a bar and a counter in each frame, and lists
 * the linked skin's dishes for the collection.
 */
#include "LianLianKan/LianLianKanManager.h"
#include "MiniGames/Panels/Countdown.h"
#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "core/Log.h"
#include "ui/widgets/Bars.h"

namespace LianLianKan {

class LianLianKanGamePanel : public MiniGamePanelBase {
public:
    DESCRIBE(LianLianKanGamePanel, MiniGamePanelBase, manager, proFill, countdownView)

protected:
    void OnStart() override {
        if (!itemButtons) Log::Warning("LianLianKan.GamePanel: itemButtons 未拖入，道具点击不会生效。");
    }
    void OnUpdate() override {
        // Idle has no round whose time could be shown, so the bar and the counter keep what they
        // had. In any other phase they follow the clock.
        if (!manager || manager->CurrentPhase() == Round::Phase::Idle) return;
        proFill->SetValue(manager->GetCountdownProgress01());
        countdownView->SetRemainingSeconds(manager->GetCountdownRemainingSeconds());
    }

private:
    Ref<LianLianKanManager> manager;
    Ref<ProgressBar> proFill;
    Ref<MiniGameCountdownView> countdownView;
};

class CollectionPanel : public CollectionPanelBase {
public:
    DESCRIBE(CollectionPanel, CollectionPanelBase, skin)

protected:
    std::vector<Entry> Entries() const override {
        std::vector<Entry> menu;
        // Without a skin the list stays empty; otherwise it keeps the order of the skin's grids.
        if (const auto faces = skin.Get())
            for (const GridInfo& dish : faces->grids) menu.push_back({dish.sprite, dish.title});
        return menu;
    }

private:
    ConfigLink<LianLianKanSkinSO> skin;
};

REGISTER(LianLianKanGamePanel, CollectionPanel)

}  // namespace LianLianKan
