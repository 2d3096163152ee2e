#pragma once
#include <vector>

#include "GameServerApi/Account/SigninModels.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Button;
class Label;
class ProgressBar;
}  // namespace engine

namespace MainGame {

// The daily sign-in: the month so far, what today brings, and one button.
class DailySignWindow : public BasePanel {
public:
    static constexpr float ProgressAnchors[] = {0.17f, 0.5f, 0.86f};  // where the milestones stand on the bar
    // How full the bar is after so many days of the month.
    static float ComputeProgress(int32_t count, const std::vector<SigninMilestone>& milestones);

    DESCRIBE(DailySignWindow, BasePanel, dateText, monthlySignText, progressBar, dayCells, rewardLayout, rewardTemplate,
             btnOk, face, OnSignClicked)

protected:
    void OnEnter() override;

private:
    Task Refresh();
    void Render();
    void OnSignClicked();

    Ref<Label> dateText, monthlySignText;
    Ref<ProgressBar> progressBar;
    Ref<Node> dayCells;  // one for each milestone of the month
    Ref<Node> rewardLayout;
    TemplateRef rewardTemplate;
    Ref<Button> btnOk;
    Ref<ListFace> face;
    ShownData shown;
};

}  // namespace MainGame
