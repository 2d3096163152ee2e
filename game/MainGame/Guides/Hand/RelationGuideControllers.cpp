/*
 * Takes a player on from an arrival signal to a person's card, and then to a button on that
 * person's screen. GiftGuideController first makes a plan of anchors from cached data, then walks
 * it frame by frame, and plans again when the chosen person drops out. TeamGuideController runs
 * one coroutine for each stretch and changes phase as panels open and close. Both move the hand
 * through an OwnGuidance, whose handle decides whether a run may be redirected or stopped, and
 * both end in FinishController, which stops the coroutine and releases the hand.
 */
#include "MainGame/Guides/Hand/RelationGuideControllers.h"

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Friends/FriendCards.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Friends/FriendsClientsWindow.h"
#include "MainGame/Friends/MyTeamPanel.h"
#include "MainGame/Story/StoryListWindow.h"
#include "MainGame/Team/TeamPanel.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {

REGISTER(GiftGuideController, TeamGuideController)

namespace {

constexpr const char *FriendsEntryAnchor = "main.friends_button", *TeamEntryAnchor = "main.team_button",
                     *GiftButtonAnchor = MyTeamPanel::GIFT_BUTTON_ANCHOR, *GiftNoTargetKey = "暂无可送礼的对象";
const std::string GameTabAnchor(TeamPanel::GameTabAnchor);

bool IsRegistered(const std::string& anchorId) {
    return GuideAnchorRegistry::TryGet(anchorId) != nullptr;
}

bool IsRosterLoaded() {
    return FriendDataCache::Current().IsLoaded();
}

// The pages, while they show.
FriendsClientsWindow* Roster() {
    constexpr PanelType Page = PanelType::FriendsClientsWindow;
    return Panels::IsPresent(Page) ? Panels::Get<FriendsClientsWindow>(Page) : nullptr;
}

TeamPanel* Team() {
    return Panels::IsPresent(PanelType::TeamPanel) ? Panels::Get<TeamPanel>(PanelType::TeamPanel) : nullptr;
}

// The gifts' button sends away whoever has a story to read first. In their list an old one is chosen, and what comes
// after the story lies below it.
std::string StoryBeforeGifts(const std::string& anchorId) {
    constexpr PanelType List = PanelType::StoryListWindow;
    const auto* stories = Panels::IsPresent(List) ? Panels::Get<StoryListWindow>(List) : nullptr;
    const auto* detail = Panels::Get<MyTeamPanel>(PanelType::MyTeamPanel);
    const bool isToRead = anchorId == GiftButtonAnchor && detail && detail->HasStoryBeforeGifts();
    const std::string inList = stories && isToRead ? stories->AnchorToNewStory() : "";
    if (!inList.empty()) return inList;
    // An open story list comes first whatever anchor was asked for, so even a card's anchor gives
    // the close button here. Only with the list closed does the asked anchor, or the story button
    // before the gifts, come back.
    if (stories) return StoryListWindow::CloseAnchorId;
    return isToRead ? MyTeamPanel::StoryAnchorId : anchorId;
}

// A card has its anchor only while it is in sight. The roster may have been left on the customers; once it is open, its
// tabs are the player's.
void RevealCard(PanelType page, int32_t relationId, bool& wasOpen) {
    if (page == PanelType::TeamPanel) {
        if (TeamPanel* team = Team()) team->TryGetMemberAnchorId(relationId);
        return;
    }
    FriendsClientsWindow* roster = Roster();
    // wasOpen is still false on the first frame with the roster and true afterwards, so the tab is
    // switched once for each opening. It falls back to false when the roster goes, and the next
    // opening switches again.
    if (roster && !wasOpen) roster->SwitchDataSource(FriendsClientsWindow::DataSource::Friend);
    if (roster) roster->TryGetRelationAnchorId(relationId);
    wasOpen = roster != nullptr;
}

}  // namespace

// ---- A run of one's own

OwnGuidance::Outcome OwnGuidance::Ensure(std::shared_ptr<const GuidanceTaskSO> operateTask,
                                         const std::string& anchorId) {
    if (!operateTask) return Outcome::NoTask;
    GuidanceRunner& runner = GuidanceRunner::Current();
    const GuidanceRunner::Request request{std::move(operateTask), anchorId};
    // A run that is still this owner's is moved in place. A new one starts only on an idle runner,
    // so somebody else's run gives RunnerBusy and stays untouched.
    if (runner.CanActAsOwner(ownHandle)) {
        const auto next = runner.TryRedirect(ownHandle, request);
        // A refused redirect also empties the handle, which gives up the claim to the old run.
        ownHandle = next.value_or(GuidanceRunHandle());
        return next ? Outcome::Pointing : Outcome::RedirectRefused;
    }
    if (runner.IsRunning()) return Outcome::RunnerBusy;
    ownHandle = runner.Start(request);
    return IsRunning() ? Outcome::Pointing : Outcome::NotStarted;
}

bool OwnGuidance::IsRunning() const {
    return GuidanceRunner::Current().IsCurrent(ownHandle);
}

void OwnGuidance::Release() {
    if (Application::Current().Quitting()) return;
    GuidanceRunner& runner = GuidanceRunner::Current();
    // The handle is taken out before the runner is called, so this object no longer claims the run
    // while it is being stopped. A run that has already arrived is not stopped; only its tip is
    // hidden.
    const GuidanceRunHandle handle = std::exchange(ownHandle, {});
    if (runner.IsCurrent(handle))
        runner.TryStop(handle, GuidanceStopReason::OwnerRequested);
    else if (runner.IsArrivalContinuation(handle))
        runner.TryHideTip(handle);
}

// ---- A gift

void GiftGuideController::OnCreated() {
    if (!navigateTask.Get())
        Log::Warning("[GiftGuide] navigateTask 未配置且 Resources/TaskGuide/gift_sent 加载失败，送礼引导不会接管");
    if (!operateTask.Get())
        Log::Warning("[GiftGuide] operateTask 未配置且 Resources/TaskGuide/gift_operate 加载失败，送礼引导不会生效");
}

void GiftGuideController::OnEnabled() {
    SignalBus::Subscribe(this, &GiftGuideController::HandleArrived);
}

void GiftGuideController::OnDisabled() {
    SignalBus::Unsubscribe(this, &GiftGuideController::HandleArrived);
    FinishController();
}

void GiftGuideController::HandleArrived(const GuidanceArrivedSignal& signal) {
    const auto navigate = navigateTask.Get();
    if (!navigate || signal.TaskGuidanceId != navigate->taskGuidanceId) return;
    if (flow.Running()) {
        Log::Info("[GiftGuide] 流程进行中收到新的触发信号，重置后重新开始");
        FinishController();
    }
    Log::Info("[GiftGuide] 接管送礼引导：先预判路径与目标（纯数据），再单路径执行");
    flow = Start(RunFlow());
}

void GiftGuideController::FinishController() {
    // The coroutine has to go along with the hand: a Walk left alive would find its run gone and
    // point again.
    flow.Stop();
    own.Release();
}

Task GiftGuideController::RunFlow() {
    co_await NextFrame();
    const bool isKnown = co_await AwaitRoster();
    std::optional<Plan> plan;
    // Each turn plans from the data of that moment. Follow gives false when the chosen person can
    // no longer take a gift, and then the next candidate gets a plan; the loop ends with the gifts
    // open or with nobody left.
    do {
        plan = isKnown ? BuildPlan() : std::nullopt;
        if (!plan) {
            own.Release();
            co_return Toast(GiftNoTargetKey);
        }
    } while (!co_await Follow(*plan));
    Log::Info("[GiftGuide] 送礼引导完成：GiftPanel 已打开");
    own.Release();
}

// False when he for whom it was made can no longer take a gift there.
TaskOf<bool> GiftGuideController::Follow(Plan plan) {
    const std::vector<PlanStep>& steps = plan.steps;
    for (size_t index = 0; index < steps.size(); ++index)
        Log::Info("[GiftGuide] 计划[{}/{}] {} anchor='{}'", index + 1, steps.size(), steps[index].Name,
                  steps[index].AnchorId);
    for (size_t index = 0; index < steps.size(); ++index)
        if (!co_await Walk(plan, index)) co_return false;
    co_return true;
}

TaskOf<bool> GiftGuideController::AwaitRoster() {
    // The count goes by rounds, not by measured time: with a limit of 15 and an interval of 1
    // there are at most 15 waits, and the log shows 0.0 to 14.0. Each wait ends early once the
    // cache is loaded.
    for (double waited = 0; waited < DATA_WAIT_TIMEOUT && !IsRosterLoaded(); waited += WAIT_LOG_INTERVAL) {
        Log::Error("[GiftGuide] 朋友缓存未就绪，等待预判数据…（已等 {:.1f}s）", waited);
        co_await Until(IsRosterLoaded, WAIT_LOG_INTERVAL);
    }
    if (!IsRosterLoaded())
        Log::Error("[GiftGuide] 朋友缓存 {:.0f}s 仍未就绪，无法预判送礼目标，收口", DATA_WAIT_TIMEOUT);
    co_return IsRosterLoaded();
}

std::optional<GiftGuideController::Plan> GiftGuideController::BuildPlan() {
    const PlanStep give{"点击赠送按钮", GiftButtonAnchor};
    // The friends are asked first, and the team only when none of them qualifies. Both picks are
    // static calls, so neither page has to be open for planning.
    if (const auto pick = FriendsClientsWindow::TryPickFirstGiftableFriendAnchor()) {
        Log::Info("[GiftGuide] 预判：朋友页有可送礼好友（relationId={}）→ 朋友路径", pick->relationId);
        const PlanStep card{fmt::format("点击可送礼好友（relationId={}）", pick->relationId), pick->anchorId};
        return Plan{
            {{"打开朋友界面", FriendsEntryAnchor}, card, give}, PanelType::FriendsClientsWindow, pick->relationId};
    }
    if (const auto pick = TeamPanel::TryPickFirstGiftableMemberAnchor()) {
        Log::Info("[GiftGuide] 预判：朋友页无可送礼好友，团队页有可送礼成员（relationId={}）→ 团队路径",
                  pick->relationId);
        const PlanStep card{fmt::format("点击可送礼成员（relationId={}）", pick->relationId), pick->anchorId};
        return Plan{{{"打开团队界面", TeamEntryAnchor}, {"切到模拟器下线页签", GameTabAnchor}, card, give},
                    PanelType::TeamPanel,
                    pick->relationId};
    }
    Log::Warning("[GiftGuide] 预判：朋友页与团队页均无可送礼目标（已排除rir / 度量已满 / 未解锁）");
    return std::nullopt;
}

// The card of a friend who has become a customer leads elsewhere.
bool GiftGuideController::IsStillTaker(const Plan& plan) {
    // Looked up anew on each call, so somebody who has left the cache ends the plan too. Being a
    // customer rules a person out only for the roster's page, not for the team's.
    const FriendViewData* taker = FriendDataCache::Current().TryGet(plan.relationId);
    return taker && taker->CanGift() &&
           (plan.pageOfCard == PanelType::TeamPanel || taker->status != RelationStatus::Customer);
}

// Until the next step's anchor is there, or the gifts are: he may find his own way to them.
TaskOf<bool> GiftGuideController::Walk(Plan plan, size_t index) {
    // The plan is a parameter by value and lives in the coroutine's frame, so these references
    // stay valid across the waits.
    const std::vector<PlanStep>& steps = plan.steps;
    const PlanStep& step = steps[index];
    const std::string place = fmt::format("步骤[{}/{}] {}", index + 1, steps.size(), step.Name);
    // Counting from the end relies on both plans closing with the card and then the gift button.
    // With three steps the one before the card is index 0, the friends button; with four it is
    // index 1, the team's tab.
    const bool isLast = index + 1 == steps.size(), leadsToCard = index + 3 == steps.size();
    const double begun = Now(Clock::Unscaled);
    // Set back by one interval so that the first pass may point at once instead of after 1.5
    // seconds. nextLog starts at the present for the same reason: a missing anchor is reported on
    // the first pass.
    double lastAttempt = begun - REPOINT_INTERVAL, nextLog = begun;
    std::string pointedAt;
    bool wasOpen = false;
    for (;; co_await NextFrame()) {
        if (!IsStillTaker(plan)) co_return false;
        // This has to come before the check for the next anchor, because that anchor is the card's
        // and may not be registered until the card has been brought into sight.
        if (leadsToCard) RevealCard(plan.pageOfCard, plan.relationId, wasOpen);
        if (Panels::IsPresent(PanelType::GiftPanel) || (!isLast && IsRegistered(steps[index + 1].AnchorId))) break;
        if (!IsRegistered(step.AnchorId)) {
            // A lost anchor also clears pointedAt, so the loss is logged at once if the hand was
            // there, and otherwise once per interval. When the anchor returns during a live run,
            // the target differs from the empty string and is pointed at again.
            if (std::exchange(pointedAt, "").empty() && Now(Clock::Unscaled) < nextLog) continue;
            Log::Warning("[GiftGuide] {} 的锚点 '{}' 未注册，报错等待（已等 {:.1f}s）", place, step.AnchorId,
                         Now(Clock::Unscaled) - begun);
            nextLog = Now(Clock::Unscaled) + WAIT_LOG_INTERVAL;
        } else if (const std::string target = StoryBeforeGifts(step.AnchorId);
                   own.IsRunning() ? pointedAt != target : Now(Clock::Unscaled) - lastAttempt >= REPOINT_INTERVAL) {
            // Reached when the live run points elsewhere, as when a story turns up before the
            // gifts, or when no run of ours is live and the interval has passed. After a failed
            // attempt at 10.0 the next comes at 11.5, so a busy runner is not asked every frame.
            lastAttempt = Now(Clock::Unscaled);
            pointedAt = PointAt(target) ? target : "";
            if (!pointedAt.empty())
                Log::Info("[GiftGuide] 找到锚点 '{}'（{}），已给出指引", step.AnchorId, place);
            else
                Log::Warning("[GiftGuide] {} 指引启动失败（Runner 被占用？），稍后重试", place);
        }
    }
    Log::Info("[GiftGuide] {} 完成", place);
    co_return true;
}

bool GiftGuideController::PointAt(const std::string& anchorId) {
    const OwnGuidance::Outcome outcome = own.Ensure(operateTask.Get(), anchorId);
    if (outcome == OwnGuidance::Outcome::NoTask) Log::Warning("[GiftGuide] operateTask 未配置，无法启动引导");
    return outcome == OwnGuidance::Outcome::Pointing;
}

// ---- A person: beginning and end

void TeamGuideController::OnEnabled() {
    SignalBus::Subscribe(this, &TeamGuideController::HandleArrived);
}

void TeamGuideController::OnDisabled() {
    SignalBus::Unsubscribe(this, &TeamGuideController::HandleArrived);
    FinishController();
}

void TeamGuideController::HandleArrived(const GuidanceArrivedSignal& signal) {
    const auto link = std::ranges::find_if(navigateTasks, [&](const ConfigLink<GuidanceTaskSO>& each) {
        return each.Get() && each.Get()->taskGuidanceId == signal.TaskGuidanceId;
    });
    // An empty id is turned away even if a configured task has an empty one as well.
    if (signal.TaskGuidanceId.empty() || link == navigateTasks.end()) return;
    // Comes before the new values are set, since it clears the friend code and the pinned person.
    // The other way round, the new run would lose whom it is about.
    FinishController();
    if (UIManager* panels = UIManager::Instance())
        panels->OnPanelVisibilityChanged.AddOnce({this, &TeamGuideController::OnPanelVisibilityChanged});
    route = link->Get()->targetPage == Key(PanelType::TeamPanel) ? GuideRoute::Team : GuideRoute::Friends;
    activeFriendCode = signal.EventData["triggerFriendCode"].To<std::string>().value_or("");
    activeGuidanceId = signal.TaskGuidanceId;
    Begin(Phase::WaitingForData, route == GuideRoute::Team ? TeamFlow() : FriendsFlow());
}

void TeamGuideController::OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible) {
    const bool isDetail = panelKey == Key(PanelType::MyTeamPanel);
    const bool isList =
        panelKey == Key(route == GuideRoute::Team ? PanelType::TeamPanel : PanelType::FriendsClientsWindow);
    // The screen that opens must belong to the person pointed at; anybody else's ends the guide.
    if (phase == Phase::GuidingToFriend && isDetail && isVisible)
        return IsPageOfPointedAt() ? Begin(Phase::GuidingToGift, GiftFlow()) : FinishController();
    if (phase == Phase::GuidingToGift && isVisible && panelKey == Key(PanelType::GiftPanel)) return FinishController();
    // Which page must stay open depends on the phase. On the way to the gift only the person's own
    // screen counts, so the list behind it may close; before that it is the list. When idle
    // neither counts, and the handler does nothing.
    const bool isPage = phase == Phase::GuidingToGift ? isDetail : phase != Phase::Idle && isList;
    if (isPage && !isVisible) FinishController();
}

void TeamGuideController::Begin(Phase first, Task task) {
    // The earlier flow may still be waiting: TeamFlow enters GuidingToFriend at the tab already,
    // before the members are there. Without the stop, two flows would move the same hand.
    flow.Stop();
    phase = first;
    flow = Start(std::move(task));
}

void TeamGuideController::FinishController() {
    flow.Stop();
    phase = Phase::Idle;
    activeFriendCode.clear();
    pointedCard.clear();
    pinnedRelationId = 0;
    own.Release();
}

void TeamGuideController::GiveUp(std::string_view why) {
    Log::Warning("[TeamGuide] {}", why);
    FinishController();
}

bool TeamGuideController::PointAt(const std::string& anchorId, Phase next) {
    // The phase advances only when the hand really points. Every other outcome ends the whole
    // guide without a retry, so a caller has nothing left to do on false but return.
    switch (own.Ensure(operateTask.Get(), anchorId)) {
        case OwnGuidance::Outcome::Pointing:
            return phase = next, true;
        case OwnGuidance::Outcome::NoTask:
            return GiveUp("operateTask 未配置，无法启动引导"), false;
        case OwnGuidance::Outcome::RedirectRefused:
            return GiveUp("受控重定向被拒（句柄已非所有者/被让位），放弃本阶段且不恢复"), false;
        case OwnGuidance::Outcome::RunnerBusy:
            return GiveUp("Runner 正被其它引导占用，放弃本阶段（不停止/不替换他人流程）"), false;
        default:
            return GiveUp("自有引导启动失败或被让位，放弃本阶段"), false;
    }
}

std::optional<int32_t> TeamGuideController::WantedRelationId() const {
    // A pinned person goes before the friend code. Pinned 7 gives 7 whatever the code is; no pin
    // and no code give 0; a code that the cache cannot resolve gives none, which callers treat as
    // a failure and not as free choice.
    if (pinnedRelationId > 0 || activeFriendCode.empty()) return pinnedRelationId;
    const FriendViewData* relation = FriendDataCache::Current().TryGetByFriendCode(activeFriendCode);
    return relation && relation->relationId > 0 ? std::optional(relation->relationId) : std::nullopt;
}

// ---- By the roster

Task TeamGuideController::FriendsFlow() {
    co_await NextFrame();
    if (Roster()) Roster()->SwitchDataSource(FriendsClientsWindow::DataSource::Friend);
    const bool hasCards = co_await Until([] { return Roster() && Roster()->HasFriendItems(); }, PANEL_WAIT_TIMEOUT);
    // The failures are told apart in this order: no page, no loaded cache, no friends. Only the
    // last one shows the player a message, because an unloaded cache does not prove that he has no
    // friends.
    if (!Roster())
        co_return GiveUp(
            fmt::format("FriendsClientsWindow 在 {}s 内未加载（资源缺失），静默结束引导", PANEL_WAIT_TIMEOUT));
    if (!hasCards && !IsRosterLoaded())
        co_return GiveUp(
            "FriendsClientsWindow 无朋友数据且缓存未加载（IsLoaded=false），静默结束引导（不误报 GetFriendFirst）");
    if (!hasCards) {
        Toast("请先获得朋友");
        co_return GiveUp("FriendsClientsWindow 无朋友数据（缓存已加载），终止引导并提示 GetFriendFirst");
    }
    const std::optional<std::string> card = ResolveFriendAnchor(*Roster());
    if (!card)
        co_return GiveUp(
            fmt::format("好友卡锚解析失败（friendCode='{}' 不在当前列表或卡未注册锚点），终止引导", activeFriendCode));
    // The card is stored before the phase changes, since the panel handler compares the opened
    // screen with it from then on.
    PointAt(pointedCard = *card, Phase::GuidingToFriend);
}

std::optional<std::string> TeamGuideController::ResolveFriendAnchor(FriendsClientsWindow& roster) {
    const std::optional<int32_t> wanted = WantedRelationId();
    // An empty optional is also unequal to 0, so an unknown person enters this branch and gives
    // none. Only an exact 0 goes on to choose a card freely.
    if (wanted != 0) return wanted ? roster.TryGetRelationAnchorId(*wanted) : std::nullopt;
    const auto fond = FriendsClientsWindow::TryPickFullAffectionFriendRelationId();
    if (activeGuidanceId != CustomerMadeGuidanceId || !fond) return roster.TryGetFirstFriendAnchorId();

    pinnedRelationId = *fond;  // or the hand would go on to a gift that he cannot take
    if (!roster.TryScrollToTarget(std::to_string(*fond)))
        Log::Warning("[TeamGuide] 好感度已满好友（relationId={}）滚动定位失败，仍尝试取锚", *fond);
    std::optional<std::string> card = roster.TryGetRelationAnchorId(*fond);
    if (!card) Log::Warning("[TeamGuide] 好感度已满好友（relationId={}）卡锚未注册，安全结束（不降级）", *fond);
    return card;
}

// ---- By the team

Task TeamGuideController::TeamFlow() {
    co_await NextFrame();
    if (activeGuidanceId == CustomerTrustGuidanceId && !co_await PinTrustCustomer())
        co_return GiveUp(IsRosterLoaded() ? "无信任度未满的顾客，引导到团队页即结束（不再出页签/成员卡手势）"
                                          : "朋友缓存未加载，无法判定信任度目标，按「无可选目标」结束引导");
    if (!co_await Until([] { return IsRegistered(GameTabAnchor); }, PANEL_WAIT_TIMEOUT))
        co_return GiveUp("TeamPanel 页签锚 'team.tab_game' 未注册（预制体缺失？），静默结束引导");
    if (!PointAt(GameTabAnchor, Phase::GuidingToFriend)) co_return;

    // The limit runs while the hand is on the tab: if no members are listed within 10 seconds, the
    // guide ends.
    if (!co_await Until([] { return Team() && Team()->HasGameMemberItems(); }, PANEL_WAIT_TIMEOUT))
        co_return GiveUp(fmt::format("TeamPanel 成员列表在 {}s 内未就绪，静默结束引导", PANEL_WAIT_TIMEOUT));
    const std::optional<std::string> card = ResolveMemberAnchor(*Team());
    if (!card)
        co_return GiveUp(
            fmt::format("TeamPanel 成员列表已就绪但无可定位成员（friendCode='{}'），安全结束（不降级指向别的成员）",
                        activeFriendCode));
    PointAt(pointedCard = *card, Phase::GuidingToFriend);
}

TaskOf<bool> TeamGuideController::PinTrustCustomer() {
    co_await Until(IsRosterLoaded, PANEL_WAIT_TIMEOUT);
    // The wait's result is not used. A timeout and a lack of candidates both end as 0 when nobody
    // is picked, and TeamFlow tells them apart by asking whether the cache is loaded.
    pinnedRelationId = TeamPanel::TryPickTrustUnfilledCustomer().value_or(0);
    co_return pinnedRelationId > 0;
}

std::optional<std::string> TeamGuideController::ResolveMemberAnchor(TeamPanel& team) const {
    const std::optional<int32_t> wanted = WantedRelationId();
    if (!wanted) return std::nullopt;
    return *wanted > 0 ? team.TryGetMemberAnchorId(*wanted) : team.TryGetFirstPromotableMemberAnchorId();
}

// ---- On the person's own screen

Task TeamGuideController::GiftFlow() {
    std::optional<std::string> action;
    if (!co_await Until([&] { return (action = ResolveReadyActionAnchor()).has_value(); }, PANEL_WAIT_TIMEOUT))
        co_return GiveUp(
            fmt::format("MyTeamPanel 送礼按钮/真实锚在 {}s 内未就绪，静默结束送礼引导", PANEL_WAIT_TIMEOUT));
    // Follows the target as it shifts, for instance from the story button to an entry in the list,
    // then to the close button, then to the gift button. The inner wait has no limit; a failed
    // PointAt or the panel handler ends the loop.
    for (std::string target;;) {
        target = StoryBeforeGifts(*action);
        if (!PointAt(target, Phase::GuidingToGift)) co_return;
        co_await Until([&] { return StoryBeforeGifts(*action) != target; });
    }
}

// What he is to be given or asked would be wrong for anybody else.
bool TeamGuideController::IsPageOfPointedAt() const {
    const auto* detail = Panels::Get<MyTeamPanel>(PanelType::MyTeamPanel);
    const FriendViewData* shown = detail ? detail->Relation() : nullptr;
    // With no person known on the screen there is nothing to contradict, so it passes. Otherwise
    // the wanted id decides, and without one the card's anchor is compared in both its team and
    // its friend form. An empty pointedCard, as while the hand is on the tab, accepts anybody.
    if (!shown) return true;
    if (const std::optional<int32_t> wanted = WantedRelationId(); wanted && *wanted > 0)
        return shown->relationId == *wanted;
    return pointedCard.empty() || pointedCard == TeamPanel::MemberAnchorId(shown->relationId) ||
           pointedCard == FriendBaseItem::ResolveAnchorId(*shown);
}

std::optional<std::string> TeamGuideController::ResolveReadyActionAnchor() const {
    const auto* detail = Panels::Get<MyTeamPanel>(PanelType::MyTeamPanel);
    const std::optional<int32_t> wanted = WantedRelationId();
    if (!detail || !wanted) return std::nullopt;
    // A particular person may need some other action than a gift, so his screen names the anchor.
    // With nobody in particular only the registered gift button will do.
    if (*wanted > 0) return detail->TryGetAcquisitionActionAnchorId(*wanted);
    const auto gift = GuideItemAnchorUtility::TryGetRegisteredAnchorId(detail->GetGiftButtonTransform());
    return gift == GiftButtonAnchor ? gift : std::nullopt;
}

}  // namespace MainGame
