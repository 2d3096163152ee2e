#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Map/StageConfigService.h"
#include "MainGame/Map/StageDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

// The three halls, "Btn_1" to "Btn_3". Each leads to the one that the player has reached: only that one bears the mark
// "here" and the arrow, and the others are pale. Until the server has said which it is, none bears anything.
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
            button->clicked.Add({this, [this, index = levelButtons.size()] { Enter(levelButtons[index]); }});
            levelButtons.push_back({button, level});
        }
    }
    void OnEnter() override {
        StageDataService& stage = StageDataService::Current();
        shown.Open(*this, &StageMapPanel::MarkPresentHall,
                   {StageConfigService::Current(), stage, stage.arrivalChanged});
    }

private:
    static constexpr float PaleAlpha = 0.55f;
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

    void MarkPresentHall() {
        const std::optional<StageProgressModel>& progress = StageDataCache::Current().Progress();
        const StageLevelConfig* present =
            progress ? StageConfigService::Current().Find(progress->currentLevel) : nullptr;
        const bool isAwaited = !progress && StageDataService::Current().Where() == Arrival::OnItsWay;
        for (const LevelButton& hall : levelButtons) {
            Node& card = hall.button->node;
            const bool isHere = present && present->bgName == Format("stage_{0}", hall.level);
            const bool isPale = present && !isHere;
            if (Node* mark = card.FindDeep("here")) mark->SetActive(isHere);
            if (Node* arrow = card.FindDeep("arrow")) arrow->SetActive(progress && !isPale);
            if (Node* sign = card.FindDeep("waits")) sign->SetActive(isAwaited);
            card.GetOrAdd<CanvasGroup>().SetAlpha(isPale ? PaleAlpha : 1);
        }
    }

    std::vector<LevelButton> levelButtons;
    ShownData shown;
};

REGISTER(StageMapPanel)

}  // namespace MainGame
