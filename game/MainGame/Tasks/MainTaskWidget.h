#pragma once
#include <optional>

#include "GameServerApi/Career/TaskModels.h"
#include "MainGame/Core/Arriving.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Guides/IdleReminder.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "assets/Operation.h"
#include "motion/Tween.h"
#include "ui/widgets/Bars.h"
#include "ui/widgets/Control.h"

namespace MainGame {

// The present main task with its one button, which leads to where the task is done, and then claims its reward. When
// the player does nothing for a while, or the task has just been done, a reminder points at it.
class MainTaskWidget : public Element {
public:
    DESCRIBE(MainTaskWidget, Element, titleText, progressText, progressBar, actionButton, details, waiting, claiming,
             labelEmpty, idleReminderReference, idleThresholdSeconds, idleDisplayDurationSeconds, breatheScale,
             breatheDuration)

protected:
    void OnCreated() override;
    void OnEnabled() override;
    void OnUpdate() override;
    void OnDisabled() override;
    void OnDestroyed() override { reminderLoad.Release(); }

private:
    static constexpr int LanguageRefreshFrameDelay = 10;

    void Render();
    void ShowClaiming(bool isClaiming);
    void ShowNone(Arrival tasks);
    void ApplyTask(const GameTaskItemModel& task);
    void OnTaskCompleted(const TaskCompletedUiSignal& signal);
    void OnLanguageChanged(const LocalizationLanguageChangedSignal&);
    Task RefreshForLanguage();

    void OnClickAction();
    void DoJump(const GameTaskItemModel& task);
    static void DoClaim(const GameTaskItemModel& task);

    Task LoadReminder();

    Ref<Label> titleText, progressText;
    Ref<ProgressBar> progressBar;
    Ref<Button> actionButton;
    Ref<Node> details;            // a task's progress
    Ref<Node> waiting, claiming;  // for the tasks, and on the button
    std::string usualSprite, usualPressedSprite;
    std::string labelEmpty = "暂无主线任务";
    AssetReference<Template> idleReminderReference;
    float idleThresholdSeconds = 10, idleDisplayDurationSeconds = 5;
    float breatheScale = 1.05f, breatheDuration = 0.8f;

    std::optional<GameTaskItemModel> currentTask;  // as it is shown
    ShownData shown;
    TaskHandle languageRefresh;
    AssetHandle<Template> reminderLoad;
    Ref<Node> reminderHand;
    IdleReminder reminder;
    Tween breathing;
};

}  // namespace MainGame
