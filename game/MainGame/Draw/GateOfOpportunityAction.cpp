/*
 * Shows for each friend whether downlines and shards suffice to redeem him, and carries out the
 * redeeming. OnEnter binds the buttons to the unlock slots and has the panel redrawn whenever
 * roster, bag, activity or slots change. Each drawing asks ResolveCard, which weighs the server's
 * condition, the last refusal and the local data; a tap asks it again before Redeem sends the
 * command. Redeem does not belong to the panel and can end after it has closed. A refusal is kept
 * by friend code until the conditions move on or the panel closes.
 */
#include <algorithm>
#include <map>
#include <set>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Draw/GateOfOpportunityDataService.h"
#include "MainGame/Draw/SrRedeemRequirement.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace MainGame {

// Somebody whom fragments win.
class RedeemCard : public Component {
public:
    static constexpr bool HasRectangle = true;

    std::string friendCode;
    int32_t needDownline = 4, needItem = 20;  // when the server does not say
    Ref<Button> redeemButton;

    // Once the friend is owned the button only says so and the needs are hidden. With 5 downlines
    // of 3 and 12 shards of 10 the text reads 下线（5/3）碎片（12/10）.
    void Render(const SrRedeemRequirement& requirement) {
        redeemButton->SetInteractable(requirement.CanRedeem());
        redeemButton->SetText(GetText(requirement.owned ? redeemedLocKey : normalLocKey));
        needText->node.SetActive(!requirement.owned);
        needText->SetText(Fill(GetText("下线（{{1}}/{{2}}）碎片（{{3}}/{{4}}）"), {{"1", requirement.ownDownline},
                                                                                   {"2", requirement.needDownline},
                                                                                   {"3", requirement.ownItem},
                                                                                   {"4", requirement.needItem}}));
    }

    DESCRIBE(RedeemCard, Component, friendCode, needDownline, needItem, redeemButton, needText, character,
             redeemedLocKey, normalLocKey)

protected:
    void OnCreated() override {
        character->SetNpc(friendCode);
        // The friend code makes the id unique among the cards, as in "gate.redeem.lx".
        GuideItemAnchorUtility::EnsureAnchor(&redeemButton->node, "gate.redeem." + friendCode);
    }

private:
    Ref<Label> needText;
    Ref<CharacterDisplay> character;
    std::string redeemedLocKey = "已兑换", normalLocKey = "兑换";
};

// ---- For the trace

static void LogMismatch(const std::string& friendCode) {
    Log::Warning(
        "[GateOfOpportunityActionPanel] {} 服务端解锁条件字段非 total_downline_count，"
        "卡片仍按下线文案展示且服务端未给合并结论时保守置灰，请核对运营配置与多语言文案。",
        friendCode);
}

static void LogRefusal(const std::string& friendCode, const UnlockByFragmentFailureData& failure) {
    Log::Warning(
        "[GateOfOpportunityActionPanel] 碎片解锁被拒: friendCode={}, field={}, required={}, current={}, consumed={}, "
        "stackedUnlockedCount={}",
        friendCode, failure.field, failure.requiredValue, failure.currentValue, failure.consumedValue,
        failure.stackedUnlockedCount);
}

// ---- The panel

// Behind the gate: the cards, and the way to the draw. It is opened with the hub's tab to go back to.
class GateOfOpportunityActionPanel : public BasePanel {
public:
    DESCRIBE(GateOfOpportunityActionPanel, BasePanel, downlineCountText, fragmentCountText, fragmentItemCode,
             preloadFragmentThreshold, preloadDownlineThreshold)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    using Self = GateOfOpportunityActionPanel;
    Task Load();
    void OnActivityStateChanged();
    void Render();
    std::string ShardCodeOf(const RedeemCard& card) const;
    std::string CommonFragmentCode() const;
    void PreloadRevealOnce(std::optional<int32_t> serverDownlines);
    SrRedeemRequirement ResolveCard(const RedeemCard& card) const;

    void OnRedeemClicked(const RedeemCard& card);
    // Static and with a Ref to the panel instead of this: the answer may come when the panel is
    // gone, and each use must test the Ref. The card's requirement is passed by value, as the card
    // can be gone too.
    static Task Redeem(Ref<Self> panel, SrRedeemRequirement card, std::optional<int32_t> friendId);
    void ApplyUnlockFailure(const std::string& friendCode, const UnlockByFragmentFailureData& failure,
                            std::optional<int32_t> sentId);

    Ref<Label> downlineCountText, fragmentCountText;
    // Used when the server names no shard for a card, and for the total when the cards do not
    // agree on one.
    std::string fragmentItemCode{ECGlobal::SrFragmentItemCode};
    int32_t preloadFragmentThreshold = 10, preloadDownlineThreshold = 4;

    GateOfOpportunityDataService& gate = GateOfOpportunityDataService::Current();
    std::vector<Ref<RedeemCard>> cards;
    std::string previousTab;
    // Refusals by friend code, each with the version of the conditions under which it was given.
    std::map<std::string, SrConditionOverride> serverOverrides;
    // Friend codes already logged in this visit, since Render runs often and would repeat the
    // warning each time.
    std::set<std::string> mismatchWarned;
    ShownData shown;
    bool preloadRequested = false;
};

// ---- Coming and going

void GateOfOpportunityActionPanel::OnStart() {
    node.EachInSubtree<RedeemCard>([this](RedeemCard& card) {
        cards.emplace_back(&card);
        // The handler keeps a Ref of its own. A reference to the element would dangle when the
        // list grows with the next card.
        card.redeemButton->clicked.Add({this, [this, card = cards.back()] { OnRedeemClicked(*card); }});
    });
    gate.StateChanged.Add({this, &Self::OnActivityStateChanged});
}

void GateOfOpportunityActionPanel::OnEnter() {
    previousTab = GetParameter<std::string>();
    CommandSlots& unlocks = FriendDataService::Current().unlocks;
    // While an unlock is under way the buttons wait, also one begun before this panel was opened.
    for (const Ref<RedeemCard>& card : cards) WaitsFor(*card->redeemButton, unlocks);
    // Drawing starts with what is already known; Load runs after it and brings the server's
    // conditions later.
    shown.Open(*this, &Self::Render,
               {FriendDataService::Current(), BagDataService::Current(), gate.StateChanged, unlocks.changed});
    Start(Load());
}

// The server's verdicts go before the bag and the roster, so they must not be older than those.
Task GateOfOpportunityActionPanel::Load() {
    gate.Preload();
    // Asks anew even if conditions are there, where EnsureSrConditions would be content with
    // those. Without a current activity there is nothing to ask about.
    if (co_await gate.EnsureCurrentActivity()) gate.RefreshSrConditions();
}

void GateOfOpportunityActionPanel::OnExit() {
    // The panel can be opened again, so what belongs to one visit is cleared: the preload may run
    // once more and old refusals no longer count.
    preloadRequested = false;
    serverOverrides.clear();
    mismatchWarned.clear();
    // Ends Load if it is still waiting. A redeeming under way was given to the service by
    // RunCommand and goes on.
    StopTasks();
    const UIManager* panels = UIManager::Instance();
    // When all layers are being cleared there is no hub to bring back, and showing one would work
    // against it.
    if (!panels || panels->IsClearingLayers()) return;
    Panels::Show(PanelType::MainSceneGuidePanel);
    // The hub is shown first and only then asked for its instance. It may be missing, and without
    // a previous tab it keeps its own.
    if (MainSceneGuidePanel* hub = MainSceneGuidePanel::Instance(); hub && !previousTab.empty())
        hub->SwitchPanel(previousTab);
}

// ---- Showing

void GateOfOpportunityActionPanel::OnActivityStateChanged() {
    // The handler is added once in OnStart and stays after the panel closes, so a closed panel
    // must not ask the server.
    if (Running()) gate.EnsureSrConditions();
}

void GateOfOpportunityActionPanel::Render() {
    std::optional<int32_t> serverDownlines;
    // The first condition that knows the player's free downlines speaks for all, as the label has
    // room for one number.
    for (const ActivitySrConditionModel& condition : gate.SrConditions())
        if (!serverDownlines) serverDownlines = condition.FreeDownlines();
    const auto show = [](Label& label, std::optional<int32_t> count) {
        label.SetText(count ? std::to_string(*count) : "--");
    };
    // The server's number goes before the roster's. If neither is known the label shows "--",
    // which is not the same as 0.
    show(*downlineCountText, serverDownlines ? serverDownlines : FriendDataService::Current().TryGetDownlineCount());
    show(*fragmentCountText, BagDataService::Current().TryGetQty(CommonFragmentCode()));
    PreloadRevealOnce(serverDownlines);

    for (const Ref<RedeemCard>& card : cards) {
        const SrRedeemRequirement requirement = ResolveCard(*card);
        card->Render(requirement);
        // The insertion succeeds only for a code not yet in the set, which makes this one warning
        // a card and visit.
        if (requirement.conditionFieldMismatch && mismatchWarned.insert(card->friendCode).second)
            LogMismatch(card->friendCode);
    }
}

// Each card can have its own shard. An unknown condition and an empty code both lead to the
// panel's default.
std::string GateOfOpportunityActionPanel::ShardCodeOf(const RedeemCard& card) const {
    const ActivitySrConditionModel* server = gate.TryGetSrConditionByFriendCode(card.friendCode);
    return server && !server->shardItemCode.empty() ? server->shardItemCode : fragmentItemCode;
}

std::string GateOfOpportunityActionPanel::CommonFragmentCode() const {
    const std::string first = cards.empty() ? fragmentItemCode : ShardCodeOf(*cards.front());
    const auto agrees = [&](const Ref<RedeemCard>& card) { return EqualsIgnoreCase(ShardCodeOf(*card), first); };
    // One total makes sense only for one kind of shard. If all cards say 01201 that one is
    // counted; if a single card differs, or there are no cards, the default is.
    return std::ranges::all_of(cards, agrees) ? first : fragmentItemCode;
}

void GateOfOpportunityActionPanel::PreloadRevealOnce(std::optional<int32_t> serverDownlines) {
    std::optional<int32_t> fragments;
    // Taken from the server's conditions and not from the bag, as the first quantity that is
    // known.
    for (const ActivitySrConditionModel& condition : gate.SrConditions())
        if (!fragments) fragments = condition.ownedShardQuantity;
    // An empty optional is less than any number, so an unknown value on either side gives false.
    // With the default thresholds 11 fragments and 5 downlines are near, while 10 and 4 are not.
    const bool isNear = fragments > preloadFragmentThreshold && serverDownlines > preloadDownlineThreshold;
    // The flag is touched only when the player is near, so an earlier drawing does not use up the
    // one preload.
    if (isNear && First(preloadRequested)) Panels::PreloadAsync(PanelType::GetClientWindow);
}

static bool IsInRoster(const std::string& friendCode) {
    const FriendViewData* known = FriendDataService::Current().TryGetFriendByCode(friendCode);
    // The roster also lists friends who are still locked; knowing the code is not enough to own
    // him.
    return known && known->isUnlocked;
}

SrRedeemRequirement GateOfOpportunityActionPanel::ResolveCard(const RedeemCard& card) const {
    // What the game knows by itself. Unknown downlines or shards stay empty here and are not
    // turned into 0.
    const SrLocalSnapshot local{IsInRoster(card.friendCode), FriendDataService::Current().TryGetDownlineCount(),
                                BagDataService::Current().TryGetQty(ShardCodeOf(card))};
    const auto refusal = serverOverrides.find(card.friendCode);
    // A refusal counts only while it is fresh for the current version of the conditions. Otherwise
    // an empty override is passed, which stands for no refusal.
    const bool isRefused = refusal != serverOverrides.end() &&
                           SrRedeemRequirement::IsOverrideFresh(refusal->second, gate.SrConditionsVersion());
    // The condition may be null when the server has sent none for this friend; the needs set on
    // the card then apply.
    return SrRedeemRequirement::Resolve(gate.TryGetSrConditionByFriendCode(card.friendCode),
                                        {card.friendCode, card.needDownline, card.needItem, fragmentItemCode}, local,
                                        FriendDataService::Current().unlocks.IsBusy(),
                                        isRefused ? refusal->second : SrConditionOverride());
}

// ---- Redeeming

void GateOfOpportunityActionPanel::OnRedeemClicked(const RedeemCard& card) {
    // Worked out again at the tap, since the data may have changed after the last drawing. If the
    // card can no longer be redeemed, it is only drawn anew.
    const SrRedeemRequirement requirement = ResolveCard(card);
    if (!requirement.CanRedeem()) return Render();
    // Without an id the server would choose whom the fragments buy.
    const FriendViewData* locked = FriendDataService::Current().TryGetFriendByCode(card.friendCode);
    const ActivitySrConditionModel* server = gate.TryGetSrConditionByFriendCode(card.friendCode);
    // The roster's id comes first and the condition's only if that is missing. Ids of 0 or less
    // count as unknown and are sent as none.
    int32_t friendId = locked ? locked->catalogFriendId : 0;
    if (friendId <= 0 && server) friendId = static_cast<int32_t>(server->friendId);
    gate.RunCommand(Redeem(this, requirement, friendId > 0 ? std::optional(friendId) : std::nullopt));
}

// The new friend is shown even if the player has left by then.
Task GateOfOpportunityActionPanel::Redeem(Ref<Self> panel, SrRedeemRequirement card, std::optional<int32_t> friendId) {
    // Takes the shard of the resolved requirement, the same one whose quantity was shown on the
    // card.
    const auto unlock = FriendDataService::Current().UnlockByFragment(card.shardItemCode, friendId);
    Tell(unlock, {});
    // Waits for the final outcome, which after a lost answer can come long after the tap. From
    // here on the panel may be gone.
    const auto unlocked = co_await unlock.truth;
    if (panel && unlocked.refusal) panel->ApplyUnlockFailure(card.friendCode, *unlocked.refusal, friendId);
    // Asked for after the refusal is stored, so the refusal bears the version from before and
    // newer conditions can replace it. This happens after a success too, since the shards are
    // spent.
    GateOfOpportunityDataService::Current().RefreshSrConditions();
    if (unlocked) {
        // An old refusal would contradict the success just received.
        if (panel) panel->serverOverrides.erase(card.friendCode);
        // The answer says who was won; the card's own friend is shown only when it names nobody.
        const bool isNamed = unlocked.data && !unlocked.data->friendCode.empty();
        FriendStoryPlayer::Current().Reveal({isNamed ? unlocked.data->friendCode : card.friendCode});
    }
    // After a failure nothing else may have changed, so the redraw is asked for here.
    if (panel) panel->shown.DrawSoon();
}

void GateOfOpportunityActionPanel::ApplyUnlockFailure(const std::string& friendCode,
                                                      const UnlockByFragmentFailureData& failure,
                                                      std::optional<int32_t> sentId) {
    LogRefusal(friendCode, failure);
    // A refusal for another friend must not grey out this card. The ids are compared only if one
    // was sent and the answer holds one above 0; otherwise the refusal is taken as meant for this
    // card.
    if (sentId && failure.friendId > 0 && failure.friendId != *sentId)
        return Log::Warning("[GateOfOpportunityActionPanel] 忽略不匹配的解锁回执: 请求 friendId={}, 回执 friendId={}",
                            *sentId, failure.friendId);
    // Replaces an earlier refusal of the same friend, so one card has at most the latest.
    serverOverrides[friendCode] = {failure.field,         failure.requiredValue,        failure.currentValue,
                                   failure.consumedValue, failure.stackedUnlockedCount, gate.SrConditionsVersion()};
}

REGISTER(RedeemCard, GateOfOpportunityActionPanel)

}  // namespace MainGame
