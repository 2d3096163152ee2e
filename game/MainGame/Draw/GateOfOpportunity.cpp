/*
 * Shows the gate's page in the hub, tells each player its rules once and leads on to the cards.
 * Entering preloads the activity and notes the player; leaving shows the rules unless a guide is
 * running, the layers are being cleared or the player's mark is already stored. The enter button
 * closes all pages and hands the tab to the cards, which go back to it.
 */
#include <algorithm>

#include "MainGame/Draw/GateOfOpportunityDataService.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"

namespace MainGame {

// The gate from outside, a tab of the hub. When a player first leaves it, inwards or not, he is told how it works.
class GateOfOpportunityPanel : public BasePanel {
public:
    // The player's id is added to the key, so each player on the same device is told once.
    static constexpr const char* DescriptionShownKeyPrefix = "gateOfOpportunity.descriptionShown.";
    DESCRIBE(GateOfOpportunityPanel, BasePanel, OnEnterClicked)

protected:
    void OnEnter() override {
        GateOfOpportunityDataService::Current().Preload();
        const UserData* profile = UserDataService::Current().Profile();
        // Kept from the entry, so the exit does not depend on a profile that may have changed by
        // then. 0 stands for no profile and skips the rules.
        enteredPlayerId = profile ? profile->PlayerId : 0;
    }

    void OnExit() override {
        const UIManager* panels = UIManager::Instance();
        if (panels && !panels->IsClearingLayers()) LoadDescriptionOnceForPlayer(enteredPlayerId);
    }

private:
    static void LoadDescriptionOnceForPlayer(int32_t playerId) {
        // Returns before the mark is written, so the rules still come at the next ordinary exit.
        if (GuidanceRunner::Current().CurrentTaskGuidanceId() == "gate.entry")
            return Log::Info(
                "GateOfOpportunityPanel: 引导链进行中，本次跳过一次性活动说明（不消费标记，下次普通进入照常展示）。");
        if (playerId < 1) return Log::Warning("GateOfOpportunityPanel: 当前玩家未就绪，跳过一次性说明弹窗。");
        auto* storage = ServiceContainer::Find<ILocalStorage>();
        if (!storage) return Log::Warning("GateOfOpportunityPanel: 本地存储未就绪，跳过一次性说明弹窗。");
        const std::string key = DescriptionShownKeyPrefix + std::to_string(playerId);
        if (storage->GetInt(key, 0) == 1) return;
        Log::Info("GateOfOpportunityPanel: 首次为玩家 {} 展示活动说明。", playerId);
        Panels::Load(PanelType::GateOfOpportunityDesc);
        // Marked as soon as the window is asked for, not when it has been read.
        storage->SetInt(key, 1);
    }

    // The cards take the place of all pages, the hub's too, and bring it back when they close.
    void OnEnterClicked() {
        // A list of its own, taken before the first page closes, so that closing pages does not
        // disturb the loop or the tab found in it.
        const std::vector<std::string> pages = UIManager::Instance()->GetActiveKeys(UILayerType::Panel);
        const auto tab = std::ranges::find_if(pages, [](const auto& key) { return key != "MainSceneGuidePanel"; });
        for (const std::string& key : pages) Panels::Close(key);
        ClosePage();
        // An empty name says that there is no tab to go back to, and the cards then leave the
        // hub's choice as it is.
        Panels::Load(PanelType::GateOfOpportunityAction, tab == pages.end() ? std::string() : *tab);
    }

    int32_t enteredPlayerId = 0;
};

REGISTER(GateOfOpportunityPanel)

}  // namespace MainGame
