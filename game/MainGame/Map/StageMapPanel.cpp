/*
 * Finds the doors by name when the panel starts and ties each to one shared handler, which opens
 * the stage panel. A door that is not there is logged and skipped. The handler uses the level for
 * its messages only and does not pass it on.
 */
#include "MainGame/Common/NodeSearch.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

// Three doors, "Btn_1" to "Btn_3". Each leads into the hall that the player has reached.
class StageMapPanel : public BasePanel {
public:
    static constexpr int ButtonCount = 3;
    DESCRIBE(StageMapPanel, BasePanel)

protected:
    void OnStart() override {
        for (int level = 1; level <= ButtonCount; ++level) {
            auto* button = FindComponent<Button>(node, Format("Btn_{0}", level));
            if (!button) {
                Log::Warning("[StageMapPanel] 未找到关卡按钮 Btn_{0}，跳过。", level);
                continue;
            }
            // Keeps an index instead of a reference, since the vector may move its entries as it
            // grows. With Btn_2 absent, Btn_3 gets index 1.
            button->clicked.Add({this, [this, index = levelButtons.size()] { Enter(levelButtons[index]); }});
            levelButtons.push_back({button, level});
        }
    }

private:
    struct LevelButton {
        Ref<Button> button;
        int level = 0;
        bool unlocked = true;
    };

    void Enter(const LevelButton& chosen) {
        if (!chosen.unlocked) {
            Toast("关卡未解锁");
            return Log::Info("[StageMapPanel] 关卡 {0} 未解锁，拦截。", chosen.level);
        }
        Log::Info("[StageMapPanel] 进入关卡 {0}，打开 StagePanel。", chosen.level);
        Panels::Load(PanelType::StagePanel);
    }

    std::vector<LevelButton> levelButtons;
};

REGISTER(StageMapPanel)

}  // namespace MainGame
