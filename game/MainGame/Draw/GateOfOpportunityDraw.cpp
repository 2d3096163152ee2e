/*
 * Runs the prize draw screen: it shows the tickets and prizes the service holds, spins the ring
 * for a draw and offers ways to earn tickets. A draw, a free claim and an advert each run as a
 * task that raises busy, waits for the service and lowers busy again. Refresh works out the
 * buttons from busy and the cached status, both on a change of the service's data and on a change
 * of busy. The prize is presented by a handler that belongs to the service, so it still appears
 * when the player leaves during a draw.
 */
#include <algorithm>

#include "MainGame/Common/ListFace.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/RefreshOnReturn.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Draw/GateOfOpportunityDataService.h"
#include "MainGame/Draw/PrizeRing.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "ui/widgets/Bars.h"

namespace MainGame {
namespace {

GateOfOpportunityDataService& Gate() {
    return GateOfOpportunityDataService::Current();
}

// False when nobody has said which item a ticket is.
bool PresentTickets(std::string itemCode, int32_t quantity) {
    const ActivityStatusModel* status = Gate().TryGetStatus();
    // An answer may lack the item code, and then the status supplies it. The item name comes from
    // the status in either case.
    if (itemCode.empty() && status) itemCode = status->ticketItemCode;
    if (itemCode.empty())
        Toast("领取成功");
    else
        RareItemObtainPresenter::Present({{itemCode, status ? status->ticketItemName : "", std::max(1, quantity)}});
    return !itemCode.empty();
}

void PresentAdvertTicket(const RequestResult<ActivityReportAdResultModel>& report) {
    if (!report.data || !report.data->ticketGranted) return;
    if (!PresentTickets(report.data->ticketItemCode, report.data->rewardQuantity))
        Log::Warning("[GateOfOpportunityDrawPanel] 广告发券但缺少券道具码，无法展示获得道具窗。");
}

using AdReport = std::optional<Command<ActivityReportAdResultModel>>;

// Plays the advert and reports it, whatever becomes of the screen. There is no report when the player breaks it off.
Answer<AdReport> WatchAndReport(const std::string& placement, const std::string& eventId) {
    // Copies of an Answer share one outcome. That is why both callbacks can capture it by value
    // and still complete the one returned to the caller.
    const Answer<AdReport> over;
    const auto onWatched = [=] {
        // Has to come before the report, since the service refuses to report an event that is not
        // among the completed adverts.
        Gate().MarkAdEventCompleted(eventId);
        over.Give(Gate().ReportAd(eventId));
    };
    const auto onAborted = [=] {
        Gate().DiscardPendingAdEvent(eventId);
        // The empty value tells WatchAdvert that there is no report to wait for and no ticket to
        // present.
        over.Give(std::nullopt);
    };
    // The callbacks are tied to the service and not to the panel, so closing the panel does not
    // cost the player the report.
    PlatformBridge::Instance().ShowVideoAd(placement, {&Gate(), onWatched}, {&Gate(), onAborted});
    return over;
}

using Drawn = RequestResult<ActivityDrawResultModel>;

const ActivityDrawItemModel* PrizeOf(const Drawn& drawn) {
    // Looks at the first prize only, which is enough here because the panel draws one at a time.
    return drawn && drawn.data && !drawn.data->draws.empty() ? &drawn.data->draws.front() : nullptr;
}

void PresentPrize(const Drawn& drawn) {
    // The ring may come to rest well after the answer, and the session may have ended in between.
    if (!DataService::IsSessionOpen()) return;
    const ActivityDrawItemModel* prize = PrizeOf(drawn);
    if (!prize) return ToastInTurn("奖励已领取");  // and nobody says what it is
    RareItemObtainPresenter::Present({{prize->itemCode, prize->itemName, std::max(1, prize->quantity)}});
}

// Given when the light on the ring has come to rest, or when the player has left.
class RingAtRest : public Answer<bool> {
public:
    // Draw keeps this as a local, so it is given when that task runs to its end and also when the
    // task is stopped with the screen. While the application quits nothing is given, so no prize
    // window is started during the teardown.
    ~RingAtRest() {
        if (!Application::Current().Quitting()) Give(true);
    }
};

}  // namespace

// The draw itself, and the three ways to tickets. Its commands run in the service; its own tasks only watch them, and
// end when it closes. It may be opened with the code of an activity.
class GateOfOpportunityDrawPanel : public BasePanel {
public:
    DESCRIBE(GateOfOpportunityDrawPanel, BasePanel, ring, face, btnDraw, btnClose, ticketCountText, task1Button,
             task2Root, task2Button, task2Progress, task2ProgressText, task3Button, task3Progress, task3ProgressText,
             activityBank, task2JumpPanelKey, task3AdDesc, OnDrawClicked, OnTask1Clicked, OnTask2Clicked,
             OnTask3Clicked)

protected:
    void OnStart() override { RefreshOnReturn(*this, Gate()); }
    void OnEnter() override;
    void OnDisabled() override;

private:
    Task Load();
    Task LightRing();
    void Refresh();
    void RefreshAdvertTask(const ActivityStatusModel* status);
    void SetDrawBusy(bool value);

    void OnDrawClicked();
    Task Draw(int64_t poolId);
    void OnTask1Clicked();
    Task ClaimFreeTicket();
    void OnTask2Clicked();
    void OnTask3Clicked();
    Task WatchAdvert(std::string eventId);

    Ref<PrizeRing> ring;
    Ref<ListFace> face;  // before its prizes are known
    Ref<Button> btnDraw, btnClose, task1Button, task2Button, task3Button;
    Ref<Node> task2Root;
    Ref<ProgressBar> task2Progress, task3Progress;
    Ref<Label> ticketCountText, task2ProgressText, task3ProgressText;
    ConfigLink<SceneAudioBankSO> activityBank;
    std::string task2JumpPanelKey = "ArchivesPanel", task3AdDesc = "gate_of_opportunity_daily_ad";

    ShownData shown;
    bool busy = false;
    int activityBankToken = 0;
};

// ---- Showing

void GateOfOpportunityDrawPanel::OnEnter() {
    // A token of 0 means that no bank of ours is pushed, so entering again without a disable in
    // between does not push a second one. A missing bank is only logged, and the screen goes on
    // without it.
    if (const auto bank = activityBank.Get(); !bank)
        Log::Error(
            "[GateOfOpportunity] 抽奖面板未配置 activityBank（SceneAudioBankSO），spin 音效会落回 Global Catalog "
            "并按未命中告警。");
    else if (AudioManager* audio = AudioManager::Instance(); audio && activityBankToken == 0)
        activityBankToken = audio->PushSceneBank(bank, false);

    // Comes before the data is shown or loaded: a switch empties the cache, and what follows
    // should already work on the new activity.
    if (const auto code = GetParameter<std::string>(); !code.empty()) Gate().SetCurrentActivity(code);
    // A stopped task never reaches its own clean-up. The lines below therefore do it here: they
    // clear the ring, bring back the close button that Draw hides and lower busy, or the buttons
    // would stay locked.
    StopTasks();
    ring->Clear();
    btnClose->node.SetActive(true);
    busy = false;
    Start(LightRing());
    WaitsFor(*task1Button, Gate().freeClaims);
    shown.Open(*this, &GateOfOpportunityDrawPanel::Refresh, {Gate().StateChanged});
    Start(Load());
    // Adverts watched to the end whose reports have not been answered get another try on each
    // visit.
    Gate().ReportPendingAdIfAny();
}

void GateOfOpportunityDrawPanel::OnDisabled() {
    BasePanel::OnDisabled();
    // Zeroed as it is read, so a second disable does not pop the bank again and the next OnEnter
    // can push it anew.
    const int token = std::exchange(activityBankToken, 0);
    if (AudioManager* audio = AudioManager::Instance(); audio && token != 0) audio->PopSceneBank(token);
}

// Tickets also come from shops, mails and the calendar, of which the activity hears nothing.
Task GateOfOpportunityDrawPanel::Load() {
    // A known status is already on show and is renewed without waiting; only without one does the
    // task wait for the activity and its status.
    if (Gate().TryGetStatus())
        Gate().RefreshFromServer();
    else
        co_await Gate().AwaitAuthoritative();
}

// While it is not known what an earlier draw has won, the light would point at another prize.
Task GateOfOpportunityDrawPanel::LightRing() {
    // Tested again after the wait, because another draw may have begun before the screen became
    // clear.
    while (busy || Gate().draws.IsAnyBusy()) {
        co_await Until([this] { return !busy && !Gate().draws.IsAnyBusy(); });
        co_await UntilScreenIsClear();
    }
    ring->StartIdle();
}

void GateOfOpportunityDrawPanel::Refresh() {
    const ActivityStatusModel* status = Gate().TryGetStatus();
    // Depends on busy alone. A missing status, a closed pool or a lack of tickets is explained by
    // a toast in OnDrawClicked, which a disabled button could not do.
    btnDraw->SetInteractable(!busy);
    RefreshAdvertTask(status);
    ticketCountText->SetText(status ? std::to_string(std::max(0, status->ticketQuantity)) : "--");
    face->Show(Gate(), !Gate().TryGetFirstPool());
    // From here on a status is needed. Until there is one, the free ticket and video tasks stay as
    // they were.
    if (!status) return;
    if (const ActivityPoolModel* pool = Gate().TryGetFirstPool()) {
        ring->ShowPrizes(pool->prizes);
        // The count of 1 must match the one Draw passes to the service, or the button would wait
        // for a slot that is never used.
        WaitsFor(*btnDraw, Gate().draws, Gate().DrawOf(pool->poolId, 1));
    }

    task1Button->SetInteractable(!busy && !status->freeClaimedToday);

    task2Root->SetActive(status->maxDailyViews > 0);
    // Also keeps the division below from dividing by zero.
    if (status->maxDailyViews <= 0) return;
    // More views than the limit are shown as the limit: 7 of 5 reads "5/5", the bar is full and
    // the button is off.
    const int32_t views = std::clamp(status->todayViewCount, 0, status->maxDailyViews);
    task2Progress->SetValue(static_cast<float>(views) / static_cast<float>(status->maxDailyViews));
    task2ProgressText->SetText(Format("{0}/{1}", views, status->maxDailyViews));
    task2Button->SetInteractable(!busy && views < status->maxDailyViews);
}

void GateOfOpportunityDrawPanel::RefreshAdvertTask(const ActivityStatusModel* status) {
    // True only with a status, so the uses of status behind isOn can't meet a null pointer.
    const bool isOn = status && status->adRewardEnabled && status->adsPerTicket >= 1;
    // When the task is off, needed is 1 and seen is 0, which gives an empty bar and no division by
    // zero. When it is on with 3 adverts per ticket, 5 seen are shown as "3/3".
    const int32_t needed = isOn ? status->adsPerTicket : 1,
                  seen = isOn ? std::clamp(status->todayAdCount, 0, needed) : 0;
    task3Progress->SetValue(static_cast<float>(seen) / static_cast<float>(needed));
    task3ProgressText->SetText(isOn ? Format("{0}/{1}", seen, needed) : "--");
    task3Button->SetInteractable(isOn && status->todayRemainingAds > 0 && !busy);
    if (const auto advert = Gate().PendingAdEventId()) WaitsFor(*task3Button, Gate().adReports, *advert);
}

void GateOfOpportunityDrawPanel::SetDrawBusy(bool value) {
    busy = value;
    Refresh();
}

// ---- Drawing

void GateOfOpportunityDrawPanel::OnDrawClicked() {
    if (busy) return;
    if (!Gate().TryGetStatus()) {
        Gate().Preload();  // so that a later try can work
        return Toast("抽奖数据未就绪，请稍后重试");
    }
    const ActivityPoolModel* pool = Gate().TryGetFirstPool();
    // Only the first pool can be drawn from, the same one whose prizes Refresh puts on the ring.
    if (!pool || pool->poolId < 1) return Toast("奖池未开放");
    if (Gate().GetTicketQuantity() <= 0) return Toast("抽奖券不足");
    Start(Draw(pool->poolId));
}

Task GateOfOpportunityDrawPanel::Draw(int64_t poolId) {
    SetDrawBusy(true);
    btnClose->node.SetActive(false);
    ring->BeginSpin();
    // Must live until the end of this task, since its destruction is what lets the prize be
    // presented. That way the window does not come up while the light is still moving.
    const RingAtRest atRest;
    const auto draw = Gate().Draw(poolId, 1);
    // The handler captures a plain Answer made from atRest. A copy of RingAtRest itself would give
    // the signal as soon as that copy was destroyed, while the light might still be running.
    Tell(draw, {.pending = "抽奖处理中，请稍候"}, [atRest = Answer<bool>(atRest)](const Drawn& drawn) {
        atRest.Then(&Gate(), [drawn](bool) { PresentPrize(drawn); });
    });
    Drawn drawn = co_await draw;
    // The first answer may leave open whether the draw took place, and the truth can take long.
    // The player gets the close button back meanwhile; if they leave, the handler above still
    // presents the prize.
    if (drawn.IsUnknownOutcome()) {
        ring->Clear();  // a light at rest would point at a prize
        btnClose->node.SetActive(true);
        drawn = co_await draw.truth;
    }
    if (const ActivityDrawItemModel* prize = PrizeOf(drawn)) {
        // Started while the light is still running, so that loading overlaps with the landing.
        RareItemObtainPresenter::PreloadIfAnyNeedsShow({prize->itemCode});
        co_await ring->LandOn(prize->itemCode);
    } else {
        ring->Halt();
    }
    btnClose->node.SetActive(true);
    SetDrawBusy(false);
}

// ---- Earning tickets

void GateOfOpportunityDrawPanel::OnTask1Clicked() {
    if (!busy) Start(ClaimFreeTicket());
}

Task GateOfOpportunityDrawPanel::ClaimFreeTicket() {
    // Loads the ticket's window ahead of the claim's answer. Without a status the item is not
    // known yet, so this is skipped.
    if (const auto* status = Gate().TryGetStatus())
        RareItemObtainPresenter::PreloadIfAnyNeedsShow({status->ticketItemCode});
    SetDrawBusy(true);
    const auto claim = Gate().ClaimFreeTicket();
    Tell(claim, {});
    co_await claim;
    // Lowered at the first answer, so an unclear outcome does not lock the screen. The ticket
    // window waits for the truth below, and a claim that failed in the end shows none.
    SetDrawBusy(false);
    if (co_await claim.truth && !PresentTickets("", 1))
        Log::Warning("[GateOfOpportunityDrawPanel] 领券成功但缺少 ticketItemCode，无法展示获得道具窗。");
}

// Only leads to another panel. Nothing is counted here, as the service counts each video when its
// signal arrives.
void GateOfOpportunityDrawPanel::OnTask2Clicked() {
    if (busy || task2JumpPanelKey.empty()) return;
    ClosePage();
    Panels::Load(task2JumpPanelKey);
}

void GateOfOpportunityDrawPanel::OnTask3Clicked() {
    if (busy) return;
    const ActivityStatusModel* status = Gate().TryGetStatus();
    // The button may have been drawn from an older status, so Refresh brings it in line instead of
    // starting an advert.
    if (!status || !status->adRewardEnabled || status->todayRemainingAds <= 0) return Refresh();
    // At 1 this advert completes a ticket, so its window is loaded beforehand; at 2 or more no
    // ticket is due yet.
    if (status->adsToNextTicket <= 1) RareItemObtainPresenter::PreloadIfAnyNeedsShow({status->ticketItemCode});
    // Without an event id no advert is started, as there would be nothing to report it under.
    if (const auto eventId = Gate().BeginAdEvent()) Start(WatchAdvert(*eventId));
}

Task GateOfOpportunityDrawPanel::WatchAdvert(std::string eventId) {
    SetDrawBusy(true);
    const auto report = co_await WatchAndReport(task3AdDesc, eventId);
    if (report) {
        Tell(*report, {});
        co_await *report;
    }
    // Also reached when the advert was broken off. If the report's outcome is still unclear, the
    // buttons work again while the next line waits for the truth. If the panel closes before that,
    // only the ticket window is missed; the report itself runs on in the service.
    SetDrawBusy(false);
    if (report) PresentAdvertTicket(co_await report->truth);
}

REGISTER(GateOfOpportunityDrawPanel)

}  // namespace MainGame
