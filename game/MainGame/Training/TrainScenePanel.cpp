/*
 * Shows the player's own training as a background, a countdown and one state button. Render
 * follows SelfStateChanged and sets the button's text from the phase, while ShowCountdown runs on
 * each update and touches the label when the second changes. When the time is up, the data service
 * is told, and its next state change brings Render back. A tap on the button acts on the phase at
 * that moment, or asks the server first and then goes on from the phase it finds.
 */
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/FirstWith.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Friends/FriendCards.h"
#include "MainGame/MainGame.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "MainGame/Training/TrainingVideoFlow.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {

struct IdentityBackgroundEntry {
    std::string identityCode, background;
    DESCRIBE(IdentityBackgroundEntry, Record, identityCode, background)
};

// One button says where the training stands, and leads on: to the choice of a lesson, to its video, or to a fresh
// answer of the server. Nothing opens by itself.
class TrainScenePanel : public BasePanel {
public:
    DESCRIBE(TrainScenePanel, BasePanel, image_BG, identityBackgrounds, countdownText, btn_state, OnStateClicked)

protected:
    void OnEnter() override;
    void OnExit() override;
    void OnUpdate() override { ShowCountdown(); }

private:
    void ApplyBackground(const std::string& identityCode);
    void Render();
    void ShowCountdown();
    void OnStateClicked();
    Task RefreshAndGoOn();
    void OpenCourseSelection();

    Ref<Image> image_BG;
    std::vector<IdentityBackgroundEntry> identityBackgrounds;
    Ref<Label> countdownText;
    Ref<Button> btn_state;

    TrainingDataCache& cache = TrainingDataCache::Current();
    ShownData shown;
    // The second now on the label; -1 means that nothing has been written since the last Render.
    int32_t lastDisplaySecond = -1;
    TaskHandle stateClickRefresh;
};

void TrainScenePanel::OnEnter() {
    Log::Info("[TrainScenePanel] OnEnter");
    ApplyBackground(UserDataService::Current().IdentityCode());
    WaitsFor(*btn_state, TrainingDataService::Current().looks);
    // Opened before the refresh is asked for, so that its answer finds Render already listening.
    shown.Open(*this, &TrainScenePanel::Render, {cache.SelfStateChanged});
    TrainingDataService::Current().RefreshSelf();
}

void TrainScenePanel::OnExit() {
    Log::Info("[TrainScenePanel] OnExit");
    // Ends a RefreshAndGoOn that is still waiting, which could otherwise open a window after the
    // player has left.
    StopTasks();
}

// A blank code, a code without an entry and an entry without a background are each logged, and
// leave the picture as it is.
void TrainScenePanel::ApplyBackground(const std::string& identityCode) {
    if (IsBlank(identityCode)) return Log::Warning("[TrainScenePanel] IdentityCode 为空，保持默认背景");
    const auto* entry = FirstWith(identityBackgrounds, &IdentityBackgroundEntry::identityCode, identityCode);
    if (!entry) return Log::Warning("[TrainScenePanel] 未找到 identityCode={} 的背景配置，保持默认背景", identityCode);
    if (entry->background.empty())
        return Log::Warning("[TrainScenePanel] identityCode={} 配置项 background 为空，保持默认背景", identityCode);
    image_BG->SetSprite(entry->background);
    Log::Info("[TrainScenePanel] 背景已切换: identityCode={}", identityCode);
}

void TrainScenePanel::Render() {
    const SelfTrainingPhase phase = cache.SelfPhase();
    const bool isIdle = phase == SelfTrainingPhase::Idle, isDue = phase == SelfTrainingPhase::VideoPending;
    if (phase == SelfTrainingPhase::Training)
        Log::Info("[TrainScenePanel] 启动倒计时: {}s", cache.GetSelfRemainingSeconds());
    else
        Log::Info("[TrainScenePanel] 渲染：{}", isIdle  ? "选课态（开始培训）"
                                                : isDue ? "待看视频态（弹窗由 TrainingVideoFlow 编排）"
                                                        : "查询瞬态（培训中）");
    // The last text covers Training and whatever other phase is neither idle nor due.
    btn_state->SetText(GetText(isIdle ? "开始培训" : isDue ? "培训视频" : "培训中"));
    // Cleared here because ShowCountdown returns early outside of Training and would leave an old
    // time standing. The reset to -1 makes it write again even if the second is the same.
    countdownText->SetText("");
    lastDisplaySecond = -1;
    ShowCountdown();
}

// Straight from the deadline, so that it is right after any stay in the background.
void TrainScenePanel::ShowCountdown() {
    if (cache.SelfPhase() != SelfTrainingPhase::Training || !cache.SelfCurrent()) return;
    const int32_t seconds = cache.GetSelfRemainingSeconds();
    // Must be worked out before Changes overwrites the last second. Going from 1 to 0 empties the
    // label; meeting 0 straight after a Render, with -1 as the last second, shows the settling
    // text instead.
    const bool runsOut = lastDisplaySecond > 0 && seconds < 1;  // the next answer says how it goes on
    // Runs on each update, so this keeps the text, and the notice of expiry below, to one per
    // change of the second.
    if (!Changes(lastDisplaySecond, seconds)) return;
    countdownText->SetText(seconds > 0 ? RelationStatusLine::FormatTime(seconds) : runsOut ? "" : GetText("结算中..."));
    if (seconds < 1) TrainingDataService::Current().NotifySelfExpired();
}

void TrainScenePanel::OnStateClicked() {
    const SelfTrainingPhase phase = cache.SelfPhase();
    // The choice of a lesson is open at once; the check for a settlement under way applies to the
    // other phases.
    if (phase == SelfTrainingPhase::Idle) return OpenCourseSelection();
    if (TrainingDataService::Current().IsSettlingOwn()) return Toast("操作进行中");
    if (phase == SelfTrainingPhase::VideoPending) {
        Log::Info("[TrainScenePanel] State 点击（待看视频态）：重新拉起视频流程");
        TrainingVideoFlow::Current().TryStart();
        return;
    }
    Log::Info("[TrainScenePanel] State 点击（当前状态 {}）：强制重查服务器状态", EnumName(phase));
    // Further taps are dropped while one refresh is under way.
    if (!stateClickRefresh.Running()) stateClickRefresh = Start(RefreshAndGoOn());
}

Task TrainScenePanel::RefreshAndGoOn() {
    if (!co_await TrainingDataService::Current().RefreshSelfAtATap()) co_return;
    co_await UntilScreenIsClear();
    // Read after both waits, since the answer or the time spent waiting may have changed the
    // phase. The video window may have come up meanwhile too, hence the check below.
    const SelfTrainingPhase phase = cache.SelfPhase();
    if (phase == SelfTrainingPhase::Idle) OpenCourseSelection();
    if (phase == SelfTrainingPhase::VideoPending && !Panels::IsPresent(PanelType::VideoPopupWindow))
        TrainingVideoFlow::Current().TryStart();
}

void TrainScenePanel::OpenCourseSelection() {
    const PanelName selection(PanelType::TrainSelectWindow);
    // A window that is still loading is not yet present, so both are asked; otherwise quick taps
    // could load it twice.
    if (Panels::IsPresent(selection) || UIManager::Instance()->IsPanelLoadInFlight(selection.key)) return;
    if (Panels::IsPresent(PanelType::VideoPopupWindow))
        return Log::Warning("[TrainScenePanel] 视频流程显示中，跳过加载选课窗（三态互斥）");
    Log::Info("[TrainScenePanel] 加载 TrainSelectWindow");
    Panels::Load(selection);
}

REGISTER(TrainScenePanel)

}  // namespace MainGame
