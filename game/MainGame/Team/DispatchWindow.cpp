/*
 * Shows one member's dispatch and lets a single button send, call home or retry, depending on the
 * state. Opening draws the cache at once and asks for a refresh; signals about this member ask for
 * more. Each refresh ends in ShowCache, which sets active, remainSeconds and state together, and
 * OnUpdate then counts down between refreshes. A click starts a command in DispatchDataService,
 * and Follow refreshes the window when its outcome is known.
 */
#include "MainGame/Team/DispatchWindow.h"

#include "MainGame/Common/ItemElements.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FriendCards.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Team/DispatchLocationCatalog.h"
#include "MainGame/Team/DispatchRewards.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Children.h"
#include "core/World.h"
#include "core/formats/Format.h"

namespace MainGame {

using namespace DispatchLocationCatalog;

REGISTER(DispatchWindow)

void DispatchWindow::OnEnter() {
    relationId = GetParameter<PanelRelationParam>().RelationId;
    img_city->SetEnabled(false);  // until its map has come
    shown.Open(*this, &DispatchWindow::CloseIfHeLeft, {FriendDataCache::Current()});
    SignalBus::Subscribe(this, &DispatchWindow::OnDispatchStateChanged);
    DispatchDataService::Current().RefreshIfStale();
    // Gives the player something to see while the refresh below is on its way.
    ShowCache();
    RequestRefresh();
}

void DispatchWindow::OnExit() {
    SignalBus::Unsubscribe(this, &DispatchWindow::OnDispatchStateChanged);
    StopTasks();
    // StopTasks may cut RefreshRoutine off before it clears its own flag. Left set,
    // refreshInFlight would keep the next opening from starting a refresh and its button from
    // being pressed.
    refreshInFlight = refreshQueued = false;
    cityMap.ReleaseAll();
    img_city->SetSprite(SpriteRef());
    img_city->SetEnabled(false);
    RenderRewards({});
}

// Weakness may take him from the team while the window is open.
void DispatchWindow::CloseIfHeLeft() {
    const FriendViewData* member = FriendDataCache::Current().TryGet(relationId);
    // A member whom the roster cannot find does not close the window; only one found with another
    // status does.
    if (member && member->status != RelationStatus::Downline) ClosePage();
}

// ---- Following the cache

void DispatchWindow::OnDispatchStateChanged(const DispatchStateChangedSignal& signal) {
    // Besides news of this member, it heeds signals for everyone, such as the 0 sent after each
    // applied list. A window without an id heeds them all, as FindMine may show it anybody's
    // dispatch.
    if (signal.RelationId < 1 || relationId < 1 || signal.RelationId == relationId) RequestRefresh();
}

void DispatchWindow::RequestRefresh() {
    // While a routine runs, only the flag is set. Three requests during one round thus cost a
    // single further round.
    refreshQueued = true;
    if (!refreshInFlight) Start(RefreshRoutine());
}

Task DispatchWindow::RefreshRoutine() {
    // The flag refreshQueued is cleared before each wait, not after it, so that a request that
    // comes during the wait is not lost.
    refreshInFlight = true;
    UpdateButton();
    while (std::exchange(refreshQueued, false)) co_await DispatchDataService::Current().AwaitAuthoritative(true);
    // Cleared before ShowCache, which sets the button by this flag and would otherwise leave it
    // disabled.
    refreshInFlight = false;
    ShowCache();
}

const ActiveDispatchModel* DispatchWindow::FindMine() const {
    const DispatchDataService& dispatches = DispatchDataService::Current();
    if (relationId >= 1) return dispatches.TryGetActiveDispatch(relationId);
    const auto* all = dispatches.TryGetActiveDispatches();
    // Opened without an id, the window shows the first dispatch there is.
    return all && !all->empty() ? &all->front() : nullptr;
}

void DispatchWindow::ShowCache() {
    const ActiveDispatchModel* mine = FindMine();
    // A copy, because OnUpdate and the click handlers read it later, when the cache may have
    // replaced its list.
    active = mine ? std::optional(*mine) : std::nullopt;
    // The server's word counts for more than the local countdown: a member reported back has no
    // seconds left, whatever the deadline says.
    const bool isReady = mine && mine->status == DispatchDataService::ReadyToClaim;
    remainSeconds = isReady ? 0 : DispatchDataService::GetRemainingSeconds(mine);
    ApplyLocation();
    RenderRewards(mine ? mine->rewards : std::vector<GameFriendDispatchRewardModel>());
    // A dispatch whose time has run out counts as ready even if its status does not say so yet.
    if (mine) return SetState(remainSeconds > 0 ? DispatchState::Dispatching : DispatchState::ReadyToClaim);
    SetState(DispatchDataService::Current().TryGetActiveDispatches() ? DispatchState::Idle : DispatchState::Unknown);
}

// Counts against the calendar, so that it is right after the phone has slept.
void DispatchWindow::OnUpdate() {
    if (state != DispatchState::Dispatching) return;
    // ShowCache sets Dispatching only when it has a dispatch, so active holds a value here.
    const int32_t seconds = DispatchDataService::GetRemainingSeconds(&*active);
    // Goes on only when the number of whole seconds differs, not at every frame.
    if (!Changes(remainSeconds, seconds)) return;
    // Offers the recall as soon as the countdown ends, without waiting for a new list.
    if (seconds <= 0) return SetState(DispatchState::ReadyToClaim);
    UpdateProgressUI();
}

// ---- Showing

void DispatchWindow::SetState(DispatchState next) {
    using enum DispatchState;
    // Comes first, as UpdateButton chooses between claims and starts by it. The callers have
    // active and remainSeconds up to date by now, which the calls below read as well.
    state = next;
    txt_title->SetKey(state == Dispatching ? "派遣任务进行中" : state == Unknown ? "派遣状态未知" : "派遣");
    btn_go->FaceLabel()->SetKey(state == ReadyToClaim ? "召回" : state == Unknown ? "重试" : "派遣");
    btn_go->node.SetActive(state != Dispatching);
    lastTime->SetActive(state == Dispatching);
    txt_rewardsTitle->SetActive(active.has_value());
    rewardContent->SetActive(active.has_value());
    UpdateButton();
    UpdateProgressUI();
}

void DispatchWindow::UpdateButton() {
    DispatchDataService& dispatches = DispatchDataService::Current();
    const bool isBack = state == DispatchState::ReadyToClaim && active;
    // The keys match those under which DispatchDataService runs its commands, so a wait shows even
    // if the window was closed and opened again meanwhile.
    WaitsFor(*btn_go, isBack ? dispatches.claims : dispatches.starts,
             isBack ? active->dispatchId : std::to_string(relationId));
    // No clicks during a refresh, since the state that they would act on may be about to change.
    btn_go->SetInteractable(!refreshInFlight);
}

void DispatchWindow::UpdateProgressUI() {
    // A dispatch without a usable duration is drawn as if it had the standard one.
    const auto duration = static_cast<float>(active && active->dispatchDuration >= 1 ? active->dispatchDuration
                                                                                     : DispatchDurationSeconds);
    // With 8100 of 10800 seconds left, 2700 have passed: the fill is 0.225 and only node 0 is lit,
    // as node 1 needs 3600. Without a dispatch, -1 gives an empty bar with every node dark, where
    // 0 would light the first.
    const float elapsed = active ? duration - static_cast<float>(remainSeconds) : -1;
    progressBar->SetValue(CalcProgress(elapsed, duration));
    for (size_t i = 0; i < progressNodes.size(); ++i)
        progressNodes[i]->SetActive(IsNodeLit(static_cast<int32_t>(i), elapsed, duration));
    txt_time->SetText(RelationStatusLine::FormatTime(remainSeconds));
}

// The city stays the same until this member's dispatch has been claimed.
void DispatchWindow::ApplyLocation() {
    const UserData* profile = UserDataService::Current().Profile();
    // Without a profile the player id is 0, for which the count is 0 too, so the choice is still a
    // steady one.
    const int32_t playerId = profile ? profile->PlayerId : 0, cities = static_cast<int32_t>(cityMaps.size());
    const int32_t index = PickNextLocationIndex(playerId, relationId, GetDispatchCount(playerId, relationId), cities);
    // Catches an empty cityMaps: the pick is then 0, which is not below the number of cities.
    if (index < 0 || index >= cities)
        return Log::Warning("[NewDispatch] ApplyLocation: 城市下标 {} 越界（cityMaps 配置 {} 条）", index, cities);
    const CityMapEntry& city = cityMaps[static_cast<size_t>(index)];
    txt_address->SetKey(city.cityKey);
    txt_desc->SetKey(city.descKey);
    LoadCityMap(city);
}

void DispatchWindow::LoadCityMap(const CityMapEntry& city) {
    const std::string& key = city.mapReference.key;
    if (key.empty())
        return Log::Warning("[NewDispatch] LoadCityMap: img_city 未接线或地图引用无效（cityKey={}）", city.cityKey);
    // ShowCache comes here after each refresh, so a map already held is kept instead of being
    // released and loaded again.
    if (cityMap.Has<Sprite>(key)) return;
    cityMap.ReleaseAll();
    const auto show = [this](AssetPtr<Sprite> map) {
        img_city->SetSprite(map);
        img_city->SetEnabled(true);
    };
    // The city is captured by value, as the failure may be reported long after this call.
    cityMap.Get<Sprite>(key, {this, show}, [city](const Operation&) {
        Log::Warning("[NewDispatch] 城市地图加载失败: cityKey={}, asset={}（请确认它在远端目录中）", city.cityKey,
                     city.mapReference.key);
    });
}

void DispatchWindow::RenderRewards(const std::vector<GameFriendDispatchRewardModel>& rewards) {
    // Clearing comes first, so a redraw does not double the cells, and OnExit can empty the list
    // by passing no rewards.
    DestroyChildren(*rewardContent);
    for (const GameFriendDispatchRewardModel& reward : rewards) {
        if (reward.itemCode.empty()) continue;
        auto& cell = *rewardCell->Instantiate(*rewardContent).InSubtree<RarityItemElement>();
        cell.Show(reward.itemCode, reward.max, reward.itemName.empty() ? reward.itemCode : reward.itemName);
        // These are the possible amounts, not yet the actual ones: 2 and 5 show as "2-5", 3 and 3
        // as "3".
        cell.SetNum(reward.min == reward.max ? std::to_string(reward.min) : Format("{0}-{1}", reward.min, reward.max));
    }
}

// ---- Sending and calling home

void DispatchWindow::OnActionClicked() {
    if (state == DispatchState::Idle) return DoDispatch();
    if (state == DispatchState::ReadyToClaim) return DoClaim();
    // Dispatching falls through with no action; the button is hidden then.
    if (state == DispatchState::Unknown) RequestRefresh();
}

template <class Result>
void DispatchWindow::Follow(const Command<Result>& command, std::string_view failureLine) {
    // The callback keeps failureLine as a view, so the text must outlive the command. Both callers
    // pass literals.
    UpdateButton();
    command.Then(this, [this, failureLine](const RequestResult<Result>& result) {
        if (!result) Log::Warning("[NewDispatch] {}{}", failureLine, result.errorMessage);
        // A closed window asks for nothing, and neither does a command whose outcome is unknown.
        if (!result.IsUnknownOutcome() && Panels::IsPresent(PanelKey())) RequestRefresh();
    });
}

void DispatchWindow::DoDispatch() {
    // A window without an id can show a dispatch, but has nobody to send.
    if (relationId < 1) return Toast("关系信息缺失");
    const auto start =
        DispatchDataService::Current().StartDispatch(std::to_string(relationId), DispatchDurationSeconds);
    Tell(start, {.done = "派遣成功", .refused = "派遣失败"});
    Follow(start, "派遣失败: ");
}

void DispatchWindow::DoClaim() {
    // Reached only in ReadyToClaim, which is set with a dispatch at hand or follows from
    // Dispatching, so active holds a value.
    if (relationId < 1 || active->dispatchId.empty()) return Toast("派遣信息缺失");
    Follow(ClaimDispatchAndPresent(relationId, active->dispatchId), "召回失败: ");
}

}  // namespace MainGame
