/*
 * Puts the two questions for a failed or mismatched progress report to the player, and turns the
 * answer into a retry, a reload of the scene, or a return to the main guide panel.
 */
#include "MainGame/Story/StoryCheckpointPresenter.h"

#include "MainGame/Common/SelectionsWindow.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "core/Application.h"

namespace MainGame {

void AskToReportAgain(Delegate<void()> reportAgain) {
    SelectionsWindow::OpenAtOnce({.Title = GetText("网络异常"),
                                  .Description = GetText("剧情进度上报失败，请重试。"),
                                  .Options = {{GetText("重试"), std::move(reportAgain)}}});
}

void AskToBeginAgainOrLeave(const Delegate<void()>& stopReporting) {
    // Both answers hold their own copy of stopReporting, because they run after this function has
    // returned and its reference may be gone. Reporting stops first, before the scene or panel
    // changes.
    const auto beginAgain = [stopReporting] {
        stopReporting();
        Scenes& scenes = Application::Current().scenes;
        scenes.Load(scenes.Active());
    };
    const auto leave = [stopReporting] {
        stopReporting();
        Panels::Close(PanelType::StoryDialogPanel);
        Panels::Show(PanelType::MainSceneGuidePanel);
    };
    SelectionsWindow::OpenAtOnce({.Title = GetText("进度异常"),
                                  .Description = GetText("剧情进度与服务端不一致，请重新开始或退出剧情流。"),
                                  .Options = {{GetText("重新开始"), {&Application::Current(), beginAgain}},
                                              {GetText("退出剧情流"), {&Application::Current(), leave}}}});
}

}  // namespace MainGame
