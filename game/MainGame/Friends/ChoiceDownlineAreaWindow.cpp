/*
 * Lets the player assign one relation to the left or right area and sends that choice to the
 * friend service. Entering checks the context, fills in the figures of both areas and decides from
 * the friend's id whether the area is already fixed; if so, a guide flow is started after a short
 * wait. Confirming sends the fixed area or the chosen one. Success is announced through OnZoneSet,
 * and the window closes by listening to that event, not by a direct call from the request.
 */
#include "MainGame/Friends/ChoiceDownlineAreaWindow.h"

#include <algorithm>

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/UntilScreenIsClear.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Guides/GuideOverlayPanel.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/formats/Format.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {
namespace {

constexpr std::string_view Tag = "[ChoiceDownlineAreaWindow]", FriendCountFormatKey = "{0}位";

// Members whose status is already Friend are not counted: with three relations in the area, one of
// them a Friend, the label says 2. An area without a pending amount shows 0D.
void ShowArea(int32_t zone, Label& dNum, Label& friendNum) {
    const FriendDataCache& roster = FriendDataCache::Current();
    const auto isMember = [zone](const FriendViewData& relation) {
        return relation.zone == zone && relation.status != RelationStatus::Friend;
    };
    dNum.SetText(Format("{0}D", roster.PendingD(zone).value_or(0)));
    friendNum.SetText(Fill(GetText(FriendCountFormatKey), std::ranges::count_if(roster.GetAll(), isMember)));
}

}  // namespace

void ChoiceDownlineAreaWindow::Open(int32_t relationId) {
    Panels::Load(PanelType::ChoiceDownlineAreaWindow, ChoiceDownlineAreaWindowContext{relationId});
}

Task ChoiceDownlineAreaWindow::AfterItsStory(int32_t relationId) {
    co_await UntilScreenIsClear();
    const Answer<bool> isOver;
    // The callback carries its own copy of the answer, because this coroutine is suspended when
    // the story calls it.
    const Delegate<void()> goOn{&FriendStoryPlayer::Current(), [isOver] { isOver.Give(true); }};
    // When no story starts there is nothing to wait for, and awaiting the answer would not end.
    if (!FriendStoryPlayer::Current().TryPlayLtcNoZoneGuide(relationId, goOn)) co_return;
    co_await isOver;
    // Waits once more, since the story may have left something on the screen.
    co_await UntilScreenIsClear();
}

void ChoiceDownlineAreaWindow::OnStart() {
    GuideItemAnchorUtility::EnsureAnchor(&toggleLeft->node, AnchorToggleLeft);
    GuideItemAnchorUtility::EnsureAnchor(&toggleRight->node, AnchorToggleRight);
    GuideItemAnchorUtility::EnsureAnchor(&confirmButton->node, AnchorConfirm);
    const auto closeIfDecided = [this](int32_t relationId) {
        // The event reports any relation that was placed, so the window closes only for its own,
        // and only while it is present.
        if (Panels::IsPresent(PanelKey()) && context && context->RelationId == relationId) ClosePage();
    };
    FriendScreenEvents::Current().OnZoneSet.Add({this, closeIfDecided});
}

void ChoiceDownlineAreaWindow::OnEnter() {
    // Ends a guide routine that an earlier opening may have left waiting.
    StopTasks();
    if (!context || context->RelationId <= 0) {
        Log::Error("{} 参数非法，已自动关闭。原因={}", Tag,
                   context ? fmt::format("RelationId 无效: {}", context->RelationId) : "context 未注入");
        return ClosePage();
    }
    shown.Open(*this, &ChoiceDownlineAreaWindow::RefreshFigures, {FriendDataService::Current()});
    // Must come before the end of this method, where forcedZone decides whether the guide starts.
    DecideForcedZone();

    // A successful request leaves the button disabled, so the next opening has to enable it again.
    confirmButton->SetInteractable(true);
    WaitsFor(*confirmButton, FriendDataService::Current().placements, std::to_string(context->RelationId));
    // Clears what was picked for the previous relation, without raising the toggles' change
    // events.
    toggleLeft->SetOnSilently(false);
    toggleRight->SetOnSilently(false);
    if (forcedZone != RelationZone::None) Start(RunForcedGuide());
}

void ChoiceDownlineAreaWindow::OnExit() {
    auto* guide = ServiceContainer::Find<IGuideModule>();
    const std::string flowId = guide && guide->IsRunning() ? guide->CurrentFlowId() : "";
    // Stops only the two flows that belong to this window; another guide keeps running. Without a
    // running guide flowId is empty and matches neither, so guide is not null here.
    if (flowId == FlowZsfForcedZone || flowId == FlowLtcForcedZone) guide->StopFlow();
}

void ChoiceDownlineAreaWindow::RefreshFigures() {
    ShowArea(RelationZone::Left, *txt_leftDNum, *txt_leftFriendNum);
    ShowArea(RelationZone::Right, *txt_rightDNum, *txt_rightFriendNum);
}

// ---- Those whom the story places

void ChoiceDownlineAreaWindow::DecideForcedZone() {
    const FriendViewData* relation = FriendDataCache::Current().TryGet(context->RelationId);
    // A relation missing from the cache counts like one without an id: nothing is forced and the
    // player chooses.
    const std::string code = relation ? relation->friendId : "";
    forcedZone = code == "zsf" ? RelationZone::Left : code == "ltc" ? RelationZone::Right : RelationZone::None;
    // For everybody else this holds the ltc flow, which has no effect, because the guide runs only
    // with a forced zone.
    forcedFlowId = code == "zsf" ? FlowZsfForcedZone : FlowLtcForcedZone;
    if (code.empty())
        Log::Info("{} relationId={} 未命中强制分区名单（缓存无此条或无 friendId），按玩家自由选择处理", Tag,
                  context->RelationId);
    else if (forcedZone != RelationZone::None)
        Log::Info("{} 命中强制分区: friendId={}, relationId={}, forcedZone={}", Tag, code, context->RelationId,
                  forcedZone);
}

// Each wait can outlast the situation it began in, so the conditions are checked again after it.
// Giving up costs only the guidance: forcedZone stays set and OnConfirmClicked still applies it.
Task ChoiceDownlineAreaWindow::RunForcedGuide() {
    constexpr double OverlayLimitSeconds = 5;
    co_await Seconds(ForcedGuideStartDelay, Clock::Scaled);
    const auto* guide = ServiceContainer::Find<IGuideModule>();
    if (!guide) co_return Log::Warning("{} IGuideModule 未注册，跳过强制引导（发送仍按 forcedZone 覆盖）", Tag);
    Panels::Preload(PanelType::GuideOverlayPanel);
    const auto isLoaded = [] { return Panels::Get(PanelType::GuideOverlayPanel) != nullptr; };
    // StartFlow is reached only once the overlay exists; after 5 seconds without it the guide is
    // skipped.
    if (!co_await Until(isLoaded, OverlayLimitSeconds, Clock::Real))
        co_return Log::Warning("{} GuideOverlayPanel 预载失败，跳过强制引导（发送仍按 forcedZone 覆盖）", Tag);
    co_await UntilScreenIsClear();
    if (guide->IsRunning())
        co_return Log::Warning("{} 引导流程 '{}' 运行中，跳过强制引导（发送仍按 forcedZone={} 覆盖）", Tag,
                               guide->CurrentFlowId(), forcedZone);
    // The player may have been quicker.
    if (!confirmButton->interactable || !Panels::IsPresent(PanelKey())) co_return;
    // The player may have tapped a toggle during the waits, and the guide is to begin with neither
    // chosen.
    toggleLeft->SetOnSilently(false);
    toggleRight->SetOnSilently(false);
    GuideOverlayPanel::StartFlow(forcedFlowId);
}

// ---- The choice

void ChoiceDownlineAreaWindow::OnConfirmClicked() {
    if (!context || context->RelationId <= 0) return Toast("参数错误，请重试");
    if (forcedZone == RelationZone::None && !toggleLeft->On() && !toggleRight->On()) return Toast("请选择归属区域");
    // With neither toggle on this yields Right, but that happens only with a forced zone, which
    // then replaces it on the next line. For ltc, Left switched on still sends Right.
    const int32_t chosen = toggleLeft->On() ? RelationZone::Left : RelationZone::Right;
    RequestZone(context->RelationId, forcedZone != RelationZone::None ? forcedZone : chosen);
}

void ChoiceDownlineAreaWindow::RequestZone(int32_t relationId, int32_t zone) {
    // Blocks a second request while this one is under way; only a failure enables the button
    // again.
    confirmButton->SetInteractable(false);
    const auto placement = FriendDataService::Current().SetZone(relationId, zone);
    // Bound to the window, as it touches the button. The ids are captured by value because context
    // may belong to another relation by the time the answer arrives.
    placement.Then(this, [this, relationId, zone](const RequestResult<SetFriendZoneResult>& result) {
        if (result) return;
        Log::Warning("{} 设置分区失败: relationId={}, zone={}, err={}", Tag, relationId, zone, result.errorMessage);
        confirmButton->SetInteractable(true);
    });
    // The story that follows does not depend on this window.
    Tell(placement, {.refused = "设置失败，请重试"},
         [relationId, zone](const RequestResult<SetFriendZoneResult>& result) {
             // A success without data is logged with default values.
             const SetFriendZoneResult answer = result.data.value_or(SetFriendZoneResult());
             Log::Info("{} 设置分区成功: relationId={}, zone={}, pairEliminated={}, goldWealthAdded={}", Tag,
                       relationId, zone, answer.pairEliminated, answer.goldWealthAdded);
             // This is what closes the window, through the listener added in OnStart.
             FriendScreenEvents::Current().OnZoneSet(relationId);
         });
}

REGISTER(ChoiceDownlineAreaWindow)

}  // namespace MainGame
