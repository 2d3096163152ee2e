/*
 * Seats the downlines in training at the desks of a classroom and leads a click on a finished one
 * to its video. The panel hands the cached list to the slots by position, and each slot counts
 * down by itself from its own copy of the training. When a slot reaches zero, it asks the panel
 * for fresh data until the list shows the video as pending. Clicks go the same way up, and the
 * panel decides between playing the video and choosing one. Leaving the panel clears the slots,
 * which also ends their requests.
 */
#include "MainGame/Common/ListFace.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Friends/FriendCards.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/MainGame.h"
#include "MainGame/Training/TrainingDataService.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

// Empty, or a downline with a countdown, and then with a video that waits.
class TrainingSlotDisplay : public CharacterDisplay {
public:
    void Setup(const FriendTrainingActiveModel& model);
    void ClearSlot();

    Event<const FriendTrainingActiveModel&> WatchRequested;
    Event<> RefreshRequested;  // the time is up, but the server has not said so
    DESCRIBE(TrainingSlotDisplay, CharacterDisplay, countdownText, countdownRoot, videoTipRoot, watchButton,
             OnWatchButtonClicked)

protected:
    void OnUpdate() override { ShowCountdown(); }

private:
    // The server may be a little behind the phone.
    static constexpr int MostRefreshes = 12;
    static constexpr double RefreshPauseSeconds = 1;

    // Pending is what the data from the server says, not what the countdown says. A slot at zero
    // still counts as counting until a new model arrives, and that keeps the requests going.
    bool IsVideoPending() const { return currentModel && TrainingDataCache::IsFriendSlotVideoPending(&*currentModel); }
    bool IsCounting() const { return currentModel && !IsVideoPending(); }
    void ShowCountdown();
    Task RequestRefreshes();
    void OnWatchButtonClicked();

    Ref<Label> countdownText;
    Ref<Node> countdownRoot, videoTipRoot;
    Ref<Button> watchButton;

    std::optional<FriendTrainingActiveModel> currentModel;
    std::string seated;  // who is shown; the roster may know him later than the training
    int32_t lastDisplaySecond = -1, refreshRequestedTrainingId = -1;
};

void TrainingSlotDisplay::Setup(const FriendTrainingActiveModel& model) {
    // The list is rendered again after each change, mostly with the same training in the slot.
    // Clearing it then would seat the person anew and restart the limited series of requests from
    // the beginning.
    const bool isSame =
        currentModel && currentModel->trainingId == model.trainingId && currentModel->friendCode == model.friendCode;
    if (!isSame) ClearSlot();
    currentModel = model;
    const FriendViewData* known = FriendDataService::Current().TryGetViewData(ParseInt(model.relationId).value_or(0));
    // A training without a friend code falls back to the identity in the roster. If the roster
    // does not know him yet, nobody is seated, and a later Setup tries again.
    const std::string identity =
        model.friendCode.empty() && known && known->npcConfig ? known->npcConfig->identityCode : model.friendCode;
    // The display is set only when the identity differs from the one seated, not at each render.
    if (!identity.empty() && Changes(seated, identity)) SetNpc(identity, displayType, RelationStatus::Downline);

    countdownRoot->SetActive(false);
    videoTipRoot->SetActive(IsVideoPending());
    // A pending training without a video can be clicked only if videoBindingKnown is set; the
    // panel then opens the choice of a lesson for it.
    watchButton->SetInteractable(IsVideoPending() && (model.videoId > 0 || model.videoBindingKnown));
    // Forces ShowCountdown to draw although the second may be the same, since the countdown has
    // just been hidden above.
    lastDisplaySecond = -1;
    ShowCountdown();
}

void TrainingSlotDisplay::ClearSlot() {
    // Ends a running series of requests, which belongs to the training that leaves. With the id
    // reset below, the next training in this slot can start its own.
    StopTasks();
    currentModel.reset();
    seated.clear();
    refreshRequestedTrainingId = -1;
    Clear();
    SetDisplayName("");
    countdownRoot->SetActive(false);
    videoTipRoot->SetActive(false);
    watchButton->SetInteractable(false);
}

// Straight from the deadline, so that it is right after any stay in the background.
void TrainingSlotDisplay::ShowCountdown() {
    if (!IsCounting()) return;
    const int32_t seconds = TrainingDataCache::GetFriendSlotRemainingSeconds(&*currentModel);
    if (!Changes(lastDisplaySecond, seconds)) return;
    // At 1 the countdown still shows; at 0 the tip of the video takes its place. The watch button
    // stays disabled as Setup left it, until the data says that the video is pending.
    countdownRoot->SetActive(seconds > 0);
    videoTipRoot->SetActive(seconds < 1);
    countdownText->SetText(RelationStatusLine::FormatTime(seconds));
    // Time can come back if a refresh brings a later deadline. The series is stopped then, and its
    // id forgotten, so that the next zero starts a new one.
    if (seconds > 0)
        refreshRequestedTrainingId = -1, StopTasks();
    else if (Changes(refreshRequestedTrainingId, currentModel->trainingId))
        Start(RequestRefreshes());
}

Task TrainingSlotDisplay::RequestRefreshes() {
    // Asks at once and then once a second, at most twelve times. It ends early when the video
    // becomes pending or the slot is cleared.
    for (int asked = 0; asked < MostRefreshes && IsCounting(); ++asked) {
        RefreshRequested();
        co_await Seconds(RefreshPauseSeconds);
    }
}

void TrainingSlotDisplay::OnWatchButtonClicked() {
    if (IsVideoPending()) WatchRequested(*currentModel);
}

// The classroom of the downlines, with a desk for each who is in a training.
class TrainDownlineScenePanel : public BasePanel {
public:
    DESCRIBE(TrainDownlineScenePanel, BasePanel, face)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    void RenderSlots();
    void OnWatchRequested(const FriendTrainingActiveModel& training);
    void OnRefreshRequested();

    Ref<ListFace> face;
    std::vector<Ref<TrainingSlotDisplay>> slots;
    TrainingDataCache& cache = TrainingDataCache::Current();
    ShownData shown;
};

void TrainDownlineScenePanel::OnStart() {
    node.EachInSubtree<TrainingSlotDisplay>([this](TrainingSlotDisplay& slot) {
        slots.emplace_back(&slot);
        slot.WatchRequested.Add({this, &TrainDownlineScenePanel::OnWatchRequested});
        slot.RefreshRequested.Add({this, &TrainDownlineScenePanel::OnRefreshRequested});
    });
    if (slots.empty()) Log::Warning("[TrainDownlineScenePanel] 未找到任何 TrainingSlotDisplay 子物体");
}

void TrainDownlineScenePanel::OnEnter() {
    // Subscribes before asking for data, so that a change brought by the refresh is not missed.
    shown.Open(*this, &TrainDownlineScenePanel::RenderSlots, {cache.FriendSlotsChanged});
    TrainingDataService::Current().RefreshFriendSlotsIfStale();
}

void TrainDownlineScenePanel::OnExit() {
    for (const auto& slot : slots) slot->ClearSlot();
}

void TrainDownlineScenePanel::RenderSlots() {
    const std::vector<FriendTrainingActiveModel>& trainings = cache.FriendSlots();
    if (trainings.size() > slots.size())
        Log::Warning("[TrainDownlineScenePanel] 培训中角色({0}) 超过插槽数量({1})，仅显示前 {1} 个", trainings.size(),
                     slots.size());
    // With five slots and two trainings, slots 0 and 1 are set up and 2 to 4 cleared. When an
    // earlier training leaves the list, the later ones move up a desk, and Setup treats them as
    // new there.
    for (size_t i = 0; i < slots.size(); ++i)
        i < trainings.size() ? slots[i]->Setup(trainings[i]) : slots[i]->ClearSlot();
    face->Show(TrainingDataService::Current().FriendSlots(), trainings.empty());
}

void TrainDownlineScenePanel::OnWatchRequested(const FriendTrainingActiveModel& training) {
    // A training that is being settled must not open a second window for the same result.
    if (TrainingDataService::Current().IsSettling(training.trainingId)) return Toast("操作进行中");
    // Text that is no number becomes 0. That does not stop a known video from opening, but it
    // stops the choice of a lesson below, which needs the relation.
    const int32_t relationId = ParseInt(training.relationId).value_or(0);
    if (training.videoId > 0) {
        Log::Info("[TrainDownlineScenePanel] 待看视频点击：打开视频窗 trainingId={}, relationId={}, videoId={}",
                  training.trainingId, relationId, training.videoId);
        return Panels::Load(PanelType::VideoPopupWindow, TrainingVideoParam{.BrowseVideoId = training.videoId,
                                                                            .Title = training.videoTitle,
                                                                            .FriendTrainingId = training.trainingId,
                                                                            .RelationId = relationId});
    }
    if (training.trainingId < 1)
        return Log::Warning(
            "[TrainDownlineScenePanel] 待看视频点击：槽位无 trainingId（relationId={}），无法结算，忽略",
            training.relationId);
    if (relationId < 1)
        return Log::Warning(
            "[TrainDownlineScenePanel] 待看视频点击：relationId 解析失败（raw={}），补绑选题无法定位关系，忽略",
            training.relationId);
    Log::Info("[TrainDownlineScenePanel] 历史未绑定视频记录：打开选课窗补绑 trainingId={}, relationId={}",
              training.trainingId, relationId);
    // The training id goes along, so that the lesson chosen there can be tied to this finished
    // training.
    Panels::Load(PanelType::TrainSelectWindow, PanelRelationParam{relationId, training.trainingId});
}

void TrainDownlineScenePanel::OnRefreshRequested() {
    Log::Info("[TrainDownlineScenePanel] 槽位倒计时归零，刷新朋友培训列表（active）");
    // Unlike OnEnter, this does not ask whether the data is stale: a list fetched moments ago is
    // already out of date once a countdown has ended.
    TrainingDataService::Current().RefreshFriendSlots();
}

REGISTER(TrainingSlotDisplay, TrainDownlineScenePanel)

}  // namespace MainGame
