/*
 * Takes a battle from the opening of the page to the verdict. OnStart finds the parts and hooks up
 * the buttons, and OnEnter makes a fresh PromoteBattle for the relation. Clicks, presses and
 * frames feed that battle, and the scene is shown its state after a click and in each running
 * frame. When a release has played out, the next phase begins, or after Release4 the server is
 * asked. The answer ends on the success or fail page if the player still waits for it, else in
 * TellOfBattle; isAwaitingVerdict and relationId decide which.
 */
#include "MainGame/Promotion/PromoteBattlePanel.h"

#include <algorithm>

#include "MainGame/Core/Telling.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Promotion/ConvertFailure.h"
#include "MainGame/Promotion/PromoteBattleScene.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "ui/widgets/FigureView.h"

namespace MainGame {

// Beside the battle button, which itself tells only of clicks.
class PromoteBattleButtonPressReceiver : public Element {
public:
    Ref<PromoteBattlePanel> Owner;

    uint8_t Handles() const override { return Press | Hover; }
    void OnPress(PointerEvent&) override {
        if (Owner) Owner->HandleButtonPointerDown();
    }
    void OnRelease(PointerEvent&) override {
        if (Owner) Owner->HandleButtonPointerUp();
    }
    // Sliding off the button counts as lifting the finger. A pointer that merely passes over the
    // button ends up here too, so HandleButtonPointerUp can come without a press before it.
    void OnExit(PointerEvent& event) override { OnRelease(event); }
    DESCRIBE(PromoteBattleButtonPressReceiver, Element)
};

REGISTER(PromoteBattlePanel, PromoteBattleButtonPressReceiver)

namespace {

void SetActive(const Ref<Node>& part, bool active) {
    if (part) part->SetActive(active);
}

}  // namespace

// ---- Coming and going

void PromoteBattlePanel::OnStart() {
    ResolveReferences();
    if (Button* button = scene->BattleButton()) {
        button->clicked.Add({this, &PromoteBattlePanel::OnBattleClicked});
        // The receiver sits on the button's own node, so it gets the same pointer events and can
        // tell press from release, which the charge needs.
        button->node.GetOrAdd<PromoteBattleButtonPressReceiver>().Owner = this;
    }
    if (btnSuccess) btnSuccess->clicked.Add({this, &PromoteBattlePanel::OnSuccessClicked});
    if (btnFail) btnFail->clicked.Add({this, &PromoteBattlePanel::ClosePage});
    if (btnClose) btnClose->clicked.Add({this, &PromoteBattlePanel::OnCloseClicked});
}

void PromoteBattlePanel::ResolveReferences() {
    scene = &node.GetOrAdd<PromoteBattleScene>();
    scene->ResolveReferences();
    ResolveBattlePart(successRoot, node, "success", "未找到 success 结果节点，转化成功后无成功提示。");
    ResolveBattlePart(failRoot, node, "fail", "未找到 fail 结果节点，转化失败后无失败提示。");
    if (successRoot) ResolveBattlePart(successSkeletal, *successRoot, "center", "未找到成功动画，不会重播。");
    // Without a fail node the two texts are looked for in the whole panel, so that a failure can
    // still be explained.
    Node& failure = failRoot ? *failRoot : node;
    ResolveBattlePart(failGapText, failure, "txt_failGap");
    ResolveBattlePart(failReasonText, failure, "txt_failReason");
    if (!failGapText) Log::Error("[PromoteBattlePanel] 未找到 fail 节点的 txt_failGap，差距提示不可用。");
    if (!failReasonText) Log::Error("[PromoteBattlePanel] 未找到 fail 节点的 txt_failReason，失败原因不可用。");
    ResolveBattlePart(btnSuccess, node, "btn_success");
    ResolveBattlePart(btnFail, node, "btn_fail");
    ResolveCloseButton();
}

void PromoteBattlePanel::ResolveCloseButton() {
    node.EachInSubtree<Button>([this](Button& button) {
        // Several nodes may bear this name. The first one active in the tree wins, and only if
        // there is none does the search below take the first by name, active or not.
        if (!btnClose && button.node.Name() == "btn_close" && button.node.ActiveInTree()) btnClose = &button;
    });
    ResolveBattlePart(btnClose, node, "btn_close", "未找到 btn_close，关闭按钮不可用。");
}

// Only developers may run from a battle.
void PromoteBattlePanel::ShowCloseButton() {
    if (!btnClose) return;
    const auto configs = ConfigRegistry::Get<GameConfigs>("GameConfigs");
    if (!configs) Log::Warning("[PromoteBattlePanel] GameConfigs 未就绪，关闭按钮按不可见处理。");
    // Missing configs count as "not a developer", so the button stays hidden.
    btnClose->node.SetActive(configs && configs->isDebug);
}

// Everything left from an earlier battle is reset here, as the same panel may be entered again
// with another relation. relationId must be set before ShowTest, which looks the relation up by
// it.
void PromoteBattlePanel::OnEnter() {
    turn = Attention::Current().Seize("battle");
    relationId = GetParameter<int32_t>();
    promotedToStatus = 0;
    battle = PromoteBattle(tuning);
    if (const auto track = battleBgmTrack.Get()) music.TakeOver(track);
    for (const Ref<Node>& part : {successRoot, failRoot, waiting}) SetActive(part, false);
    ShowCloseButton();
    ShowTest();
    // Shown at once, without waiting for the first running frame, so the page opens with the right
    // sprites and an empty bar.
    scene->Show(battle);
}

void PromoteBattlePanel::ShowTest() {
    const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
    // An unknown relation and one without a challenge end alike: the line is hidden.
    const auto challenge = relation ? FriendDataService::ChallengeOf(*relation) : std::nullopt;
    test->node.SetActive(challenge.has_value());
    if (challenge)
        test->SetText(Format("{0} {1}/{2}", ConvertFailure::GetStatName(relation->category),
                             ToDisplayString(challenge->mine), ToDisplayString(challenge->theirs)));
}

void PromoteBattlePanel::OnExit() {
    isAwaitingVerdict = false;
    // Stops a release that is still playing, which would otherwise go on to DoConvert after the
    // player has left. The flag above is lowered first, so a late answer goes to TellOfBattle.
    StopTasks();
    turn.reset();
    music.Restore();
    scene->Clear();
}

void PromoteBattlePanel::OnDestroyed() {
    // Covers a panel that is destroyed without an exit. After an ordinary exit this is a second
    // call.
    music.Restore();
    BasePanel::OnDestroyed();
}

// ---- The fight

void PromoteBattlePanel::OnUpdate() {
    // The fight stands still unless the page is running, so no combo drains while it opens or
    // closes.
    if (State() != PanelState::Running) return;
    const Clocks& clocks = Application::Current().clocks;
    // The same scaled clock as in OnBattleClicked. The battle compares the two times, so both must
    // come from one clock.
    const auto frame = battle.Advance(clocks.Now(Clock::Scaled), static_cast<float>(clocks.Delta(Clock::Scaled)));
    if (frame.beganToDrain)
        Log::Info("[PromoteBattlePanel] 连击间隔超时（>{}s），阶段{}进度开始按速度回落。", tuning.clickComboInterval,
                  PhaseOf(battle.State()));
    if (frame.vibration == PromoteBattle::Vibration::Short) VibrationManager::VibrateShort();
    if (frame.vibration == PromoteBattle::Vibration::Long) VibrationManager::VibrateLong();
    scene->Show(battle);
}

void PromoteBattlePanel::OnBattleClicked() {
    const auto result = battle.Click(Now(Clock::Scaled));
    // Shown before the release starts, so that the button is already locked while the skill plays.
    scene->Show(battle);
    if (result == PromoteBattle::ClickResult::Counted) scene->ShowTap();
    if (result == PromoteBattle::ClickResult::Released) Start(PlayReleaseRoutine());
}

void PromoteBattlePanel::HandleButtonPointerDown() {
    // The battle decides whether a press counts, and the sound follows its answer.
    if (battle.Press()) scene->PlayLongPressAudio();
}

void PromoteBattlePanel::HandleButtonPointerUp() {
    battle.Lift();
    scene->StopLongPressAudio();
}

// Waits for the skill to end, then either lets the battle go on to its next phase or, after
// Release4, gives up the turn and asks the server. FinishRelease is not called in that last case,
// so the battle stays in Release4 while the verdict is awaited.
Task PromoteBattlePanel::PlayReleaseRoutine() {
    co_await scene->PlayRelease();
    if (battle.State() != BattleState::Release4) co_return battle.FinishRelease();
    turn.reset();
    DoConvert();
}

// ---- The verdict

// Of a battle that the player no longer watches, as the answer took long or he has left. What follows a win, such as a
// story, waits for its own moment.
static void TellOfBattle(int32_t relationId, const RequestResult<FriendConvertUnifiedResult>& answer) {
    // A failed request and a refused conversion are told in words only. Only a success goes on to
    // the story and the event.
    if (!answer) return Say(answer, WhatToSay(answer, {.refused = "请求失败，请稍后重试"}));
    if (!answer.data->converted) return ToastInTurn(ConvertFailure::BuildFailReasonText(*answer.data));
    // Takes ids and not the relation itself, since it may run much later. The relation is looked
    // up when it runs, and if it is gone by then the friend's id is empty.
    const auto tell = [relationId, status = answer.data->toStatus] {
        const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
        FriendStoryPlayer::Current().Reveal(
            {relation ? relation->friendId : "", static_cast<CharacterIdentity>(status)});
        // There is no success page to confirm here, so the event is sent without waiting for a
        // click.
        FriendScreenEvents::Current().OnChallengeSucceeded(relationId, status);
    };
    PushDeliveryGate* gate = PushDeliveryGate::Instance();  // it waits while scenes change
    gate ? gate->CacheModalAction({&FriendDataService::Current(), tell}) : tell();
}

void PromoteBattlePanel::DoConvert() {
    if (debugSkipConvertRequest) return ShowConvertResult(MakeDebugResult());
    SetActive(waiting, true);
    isAwaitingVerdict = true;
    FriendDataService& friends = FriendDataService::Current();
    const auto battle = friends.Convert(relationId);
    // Hung on the friends service and not on the panel, with a Ref that may turn empty, so the
    // answer is told of even when the panel is gone. The id is kept as well: a panel reopened for
    // another relation must not take this answer for its own.
    battle.truth.Then(&friends, [panel = Ref(this), id = relationId, telling = Telling()](const auto& answer) {
        const bool isWatched = panel && panel->State() != PanelState::Started;  // it may be on its way out
        if (isWatched && panel->isAwaitingVerdict && panel->relationId == id)
            panel->OnConvertKnown(answer);
        else
            telling.Run([&] { TellOfBattle(id, answer); });
    });
    // Handles only the case where nobody knows yet how the request ended. The flag and the waiting
    // sign stay up, so if the truth comes while the player is still here, it is shown on this page
    // as usual.
    battle.Then(this, [this, id = relationId](const auto& answer) {
        if (!answer.IsUnknownOutcome() || !isAwaitingVerdict || relationId != id) return;
        Toast(answer.errorMessage);
        if (btnClose) btnClose->node.SetActive(true);  // who leaves hears of it wherever he is
    });
}

void PromoteBattlePanel::OnConvertKnown(const RequestResult<FriendConvertUnifiedResult>& answer) {
    isAwaitingVerdict = false;
    SetActive(waiting, false);
    // Takes back the close button that an unknown outcome may have shown to everybody.
    ShowCloseButton();
    if (!answer) {
        Log::Warning(
            "[PromoteBattlePanel][FAIL-PATH] DoConvert 转化请求失败：onError: {} → convertFailed=true（走 fail "
            "节点兜底）。",
            answer.errorMessage);
        // No gaps are passed, so ShowFailure hides the gap text.
        return ShowFailure(GetText("请求失败，请稍后重试"));
    }
    const FriendConvertUnifiedResult& result = *answer.data;
    if (result.converted)
        Log::Info("[PromoteBattlePanel] 转化成功 relationId={} {}->{}", relationId, result.fromStatus, result.toStatus);
    else
        Log::Info("[PromoteBattlePanel] 转化未通过 challengePassed={} retryable={} reasons={}", result.challengePassed,
                  result.retryable, fmt::join(result.reasons, ","));
    ShowConvertResult(result);
}

FriendConvertUnifiedResult PromoteBattlePanel::MakeDebugResult() const {
    Log::Warning(
        "[PromoteBattlePanel][DEBUG] 已跳过服务端转化请求（debugSkipConvertRequest=true），直接展示 {} "
        "节点。上线前请关闭该开关！",
        debugForceResultSuccess ? "success" : "fail");
    FriendConvertUnifiedResult result{.relationId = relationId,
                                      .category = "iq",
                                      .converted = debugForceResultSuccess,
                                      .challengePassed = debugForceResultSuccess,
                                      .playerValue = 100,
                                      .monsterValue = 120};
    if (result.converted) {
        const FriendViewData* relation = FriendDataCache::Current().TryGet(relationId);
        // One step up from where the relation stands: a customer becomes a downline, and anyone
        // else, even an unknown relation, a customer.
        const bool isCustomer = relation && relation->status == RelationStatus::Customer;
        result.toStatus = isCustomer ? RelationStatus::Downline : RelationStatus::Customer;
        return result;
    }
    // Agrees with the values above: the gate is met with 100 of 100, and the challenge lacks 20,
    // as 100 stands against 120.
    result.gaps = {{"gate", "好感度", 100, 100, 0}, {"challenge", "怪物挑战", 100, 120, 20}};
    for (std::string_view rest = debugForceFailReasons; !rest.empty();) {
        // The nearest comma of either width, or the end, as a find without a match gives npos, the
        // greatest value. For "gate,challenge" the first end is 4 and the code is "gate".
        const size_t end = std::min({rest.find(","), rest.find("，"), rest.size()});
        if (const std::string_view code = Trim(rest.substr(0, end)); !code.empty()) result.reasons.emplace_back(code);
        rest.remove_prefix(end);
        // The wide comma takes several bytes in UTF-8 and must go as a whole. A plain one takes
        // one byte, and at the end there is nothing to remove, which ends the loop.
        rest.remove_prefix(rest.starts_with("，") ? std::string_view("，").size() : !rest.empty());
    }
    return result;
}

void PromoteBattlePanel::ShowConvertResult(const FriendConvertUnifiedResult& result) {
    if (result.converted) {
        // Kept for OnSuccessClicked, which sends it once the player confirms.
        promotedToStatus = result.toStatus;
        SetActive(successRoot, true);
        if (successSkeletal) successSkeletal->SetFigure(std::string(successSkeletal->figure));  // from its start
        PlaySound("battle_won");
        return;
    }
    ShowFailure(ConvertFailure::BuildFailReasonText(result), ConvertFailure::BuildFailGapsText(result));
    const bool lessonsHelp = !result.challengePassed;  // they win no heart
    // Not after a made-up result, whose category is made up too.
    if (lessonsHelp && !debugSkipConvertRequest) Start(ConvertFailure::TryPlayFirstFailTutorial(result.category));
}

void PromoteBattlePanel::ShowFailure(const std::string& reasons, const std::string& gaps) {
    SetActive(failRoot, true);
    PlaySound("battle_lost");
    if (failReasonText) failReasonText->SetText(reasons);
    if (!failGapText) return;
    failGapText->SetText(gaps);
    failGapText->node.SetActive(!gaps.empty());
}

void PromoteBattlePanel::OnSuccessClicked() {
    // Sent before the page closes, while both values still belong to this battle.
    FriendScreenEvents::Current().OnChallengeSucceeded(relationId, promotedToStatus);
    ClosePage();
}

// With the flag down, an answer that comes during the closing is told through TellOfBattle and not
// on a page that is going away.
void PromoteBattlePanel::OnCloseClicked() {
    Log::Info("[PromoteBattlePanel] 点击关闭按钮，关闭战斗面板。");
    isAwaitingVerdict = false;  // it may come while the panel fades
    ClosePage();
}

}  // namespace MainGame
