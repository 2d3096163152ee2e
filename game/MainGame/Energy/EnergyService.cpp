/*
 * Keeps the server's latest view of the energy and turns videos and tickets into new energy. Each
 * successful settle ends in Apply, which stores the view, writes it into the profile and publishes
 * it. Changes of the profile set a timer for the next settle, changes of the bag can raise the
 * ticket count, and both commands settle once more after the server was asked. The command slots
 * stay busy through that last settle, so the buttons don't wake up on old numbers.
 */
#include "MainGame/Energy/EnergyService.h"

#include <algorithm>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Refetches.h"
#include "MainGame/Core/ServerMessageResolver.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Time.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"

namespace MainGame {
namespace {

// Rounded up.
int32_t SecondsBetween(const std::string& from, const std::string& to) {
    const auto begin = ParseInstant(from, TimeZone::Utc), end = ParseInstant(to, TimeZone::Utc);
    // An empty or unreadable time gives RemainUnknown, not zero, so that it can't be mistaken for
    // a time that has come.
    if (!begin || !end) return EnergyView::RemainUnknown;
    // The instants are in milliseconds: 1500 gives (1500 + 999) / 1000 = 2 seconds. A time already
    // past gives 0.
    return static_cast<int32_t>(std::clamp<int64_t>((*end - *begin + 999) / 1000, 0, INT32_MAX));
}

// Letter case doesn't matter. Any other word, or none, becomes Unknown, for which TellOfReward
// shows no toast.
EnergyVideoOutcome ReadOutcome(std::string_view text) {
    if (EqualsIgnoreCase(text, "GRANTED")) return EnergyVideoOutcome::Granted;
    if (EqualsIgnoreCase(text, "REJECTED_FULL")) return EnergyVideoOutcome::RejectedFull;
    if (EqualsIgnoreCase(text, "REJECTED_DAILY_LIMIT")) return EnergyVideoOutcome::RejectedDailyLimit;
    return EnergyVideoOutcome::Unknown;
}

void TellOfReward(const RequestResult<EnergyVideoCompleteResultModel>& claim) {
    // Needs claim.data to be there; SendVideo fills in an empty model when a successful answer
    // came without one.
    const EnergyVideoOutcome outcome = ReadOutcome(claim.data->outcome);
    if (outcome == EnergyVideoOutcome::Granted) ToastInTurn("领取成功");
    if (outcome == EnergyVideoOutcome::RejectedFull) ToastInTurn("体力已满，无法领取");
    if (outcome == EnergyVideoOutcome::RejectedDailyLimit) ToastInTurn("今日领取次数已用完");
}

EnergyVideoClaimResult AsVideoClaim(const RequestResult<EnergyVideoCompleteResultModel>& claim) {
    if (!claim) return {.Error = claim.errorMessage};
    return {true, ReadOutcome(claim.data->outcome), claim.data->rewardedEnergy};
}

EnergyTicketUseResult AsTicketUse(const RequestResult<UseConsumableResultModel>& used) {
    if (!used) return {.Error = used.errorMessage};
    return {true, used.data->remainQuantity, used.data->effects.seconds.value_or(0)};
}

// Gives up waiting after longestWait seconds without reporting it, so callers must go on with
// whatever the bag holds by then.
Task RefreshBag(double longestWait) {
    const Answer<bool> refreshed = BagDataService::Current().RefreshFromServer();
    co_await Until([&] { return refreshed.IsReady(); }, longestWait);
}

}  // namespace

EnergyService& EnergyService::Current() {
    return Application::Current().Service<EnergyService>();
}

EnergyService::EnergyService() : DataService("EnergyService") {
    BagDataService::Current().CacheChanged.Add({this, &EnergyService::OnBagChanged});
    SignalBus::Subscribe(this, &EnergyService::OnUserDataChanged);
    // Only remembered here. SendSettle compares it with the answer it is waiting for.
    On<EnergyChangedFact>([this](auto& fact) { toldMeanwhile = fact.energy; });
}

// Without a view TryGetView returns nothing, and the next SettleWhenDue settles without waiting.
void EnergyService::Forget() {
    settling.Cancel();
    view.reset();
}

// ---- The view

// Whoever waits for energy sees it come, wherever it is shown.
void EnergyService::OnUserDataChanged(const UserDataChangedSignal& signal) {
    if (signal.Kind != UserDataChangeKind::Energy && signal.Kind != UserDataChangeKind::Full) return;
    // One timer at a time: each change replaces the wait that was computed from the older state.
    // With full energy none is started, as nothing will recover.
    nextPoint.Stop();
    const auto state = UserDataService::Current().TryGetEnergyDisplay();
    if (state && !state->IsFull()) nextPoint = Start(SettleWhenDue(state->NextRecoverSeconds));
}

// The profile doesn't tell whether energy is endless, so the first view is due at once.
Task EnergyService::SettleWhenDue(int32_t seconds) {
    // The pause stands in for a count of zero or less. Without it, a point that is due here but
    // not yet on the server would be asked for again and again without a rest.
    if (view) co_await Seconds(seconds > 0 ? seconds : Refetches::PauseSeconds, Clock::Real);
    Settle({});
}

std::optional<EnergyView> EnergyService::TryGetView() const {
    std::optional<EnergyView> shown = view;
    // The profile's numbers are laid over a copy, so the stored view remains as the server sent
    // it, apart from the tickets.
    if (const auto now = UserDataService::Current().TryGetEnergy(); shown && now) {
        shown->Energy = now->Energy;  // rounds that were paid for since have told what they left
        shown->UnlimitedActive = now->UnlimitedActive;
    }
    // The server's permission may date from before the claim that is now under way, so a busy slot
    // overrules it.
    if (shown && videos.IsBusy()) shown->CanClaimVideoReward = false;
    return shown;
}

void EnergyService::Settle(Delegate<void(bool)> onDone) {
    settling.Join().Then(std::move(onDone));
}

TaskOf<bool> EnergyService::SendSettle() {
    // Someone who plays on could outdate every answer. The third is therefore taken as it is, and
    // a later settle corrects it.
    constexpr int MostAttempts = 3;
    for (int attempt = 1;; ++attempt) {
        // Cleared for each attempt, so only a push that comes during this request can cast doubt
        // on its answer. If 4 was pushed and the answer says 5, it asks again; if both say 4, the
        // answer is taken.
        toldMeanwhile.reset();
        const std::string id = "sync_" + crypto::NewUuid();  // a repeated one would bring the old view
        auto settled =
            co_await AskForData("结算前创建 API Hub 失败: ", [&](auto& hub) { return hub.energy.Settle(id); });
        // Stands before the early return, so that failures are noted as well as successes.
        Refetches::Current().Note(*this, settled.IsSuccess(), [this] { Settle({}); });
        if (!settled) {
            Explain(settled, "结算", id);
            co_return false;
        }
        // A round was paid for meanwhile: this may be the view from before it.
        if (toldMeanwhile && *toldMeanwhile != settled.data->energy && attempt < MostAttempts) continue;
        Apply(*settled.data, id);
        co_return true;
    }
}

// For use after a command: a settle that was already running may have been computed before the
// command took effect.
TaskOf<bool> EnergyService::SettleAnew() {
    co_return co_await settling.Again();
}

// The view never shows fewer tickets than the bag.
TaskOf<bool> EnergyService::SettleWithBag() {
    // The bag comes first because Apply raises the view's count to the bag's. With a stale bag of
    // 3 and a server that says 2, a spent ticket would stay on show.
    co_await RefreshBag(3);
    co_return co_await SettleAnew();
}

EnergyView EnergyService::BuildView(const EnergyViewModel& model, double nowUnscaled) {
    return {.Energy = model.energy,
            .NaturalRecoveryLimit = model.naturalRecoveryLimit,
            .RecoveryIntervalSeconds = model.recoveryIntervalSeconds,
            .UnlimitedActive = model.unlimitedActive,
            .UnlimitedTicketCount = model.unlimitedTicketCount,
            .VideoRewardLimit = model.videoRewardLimit,
            .VideoRewardCount = model.videoRewardCount,
            .VideoRewardRemaining = model.videoRewardRemaining,
            .CanClaimVideoReward = model.canClaimVideoReward,
            .NextRecoveryAt = model.nextRecoveryAt,
            .UnlimitedUntil = model.unlimitedUntil,
            .NextRecoverSeconds = SecondsBetween(model.serverTime, model.nextRecoveryAt),
            .UnlimitedRemainSeconds = SecondsBetween(model.serverTime, model.unlimitedUntil),
            .SyncedAtUnscaledTime = nowUnscaled};
}

void EnergyService::Apply(const EnergyViewModel& model, const std::string& eventId) {
    EnergyView next = BuildView(model, Now(Clock::Unscaled));
    const int32_t inBag = BagDataService::Current().GetUnlimitedEnergyTicketCount();
    // The larger number wins: server 2 and bag 3 show 3, server 3 and bag 2 show 3 as well.
    if (inBag > next.UnlimitedTicketCount) {
        Log::Info("{}券数以背包为准补齐: server={} → bag={}", LogPrefix, next.UnlimitedTicketCount, inBag);
        next.UnlimitedTicketCount = inBag;
    }
    // Stored before the profile is written and the signal is sent, so that whoever reacts to
    // either and calls TryGetView finds the new view. The signal carries TryGetView's result
    // instead of next, because that also respects a busy video slot.
    view = next;
    UserDataService::Current().UpdateEnergyView(next.Energy, next.NaturalRecoveryLimit, next.NextRecoverSeconds,
                                                next.UnlimitedActive, next.UnlimitedRemainSeconds);
    SignalBus::Publish(EnergyViewChangedSignal{*TryGetView()});
    LogView(eventId, next, model.unlimitedTicketCount, inBag);
}

// Fewer tickets wait for the next settle.
void EnergyService::OnBagChanged() {
    // Before the first view there is nothing to correct; Apply looks at the bag itself when that
    // view comes.
    const int32_t inBag = view ? BagDataService::Current().GetUnlimitedEnergyTicketCount() : 0;
    if (!view || inBag <= view->UnlimitedTicketCount) return;
    view->UnlimitedTicketCount = inBag;
    Log::Info("{}背包券数变化，重发体力 View: tickets={}", LogPrefix, inBag);
    SignalBus::Publish(EnergyViewChangedSignal{*TryGetView()});
}

// ---- More energy

void EnergyService::ClaimVideoReward(const std::string& videoId, Delegate<void(const EnergyVideoClaimResult&)> onDone) {
    // Hangs on the command's truth, so onDone may be called long after the press.
    ClaimVideoReward(videoId).truth.Then(this, [onDone](const auto& claim) { onDone(AsVideoClaim(claim)); });
}

Command<EnergyVideoCompleteResultModel> EnergyService::ClaimVideoReward(const std::string& videoId) {
    const auto claim = videos.Run(SendVideo(videoId));
    // No fixed line for success: an answered claim may still be REJECTED_FULL, so TellOfReward
    // chooses the words by the outcome.
    Tell(claim, {}, TellOfReward);
    return claim;
}

// Takes the id by value, as the coroutine runs on after the caller's string may be gone.
CommandTask<EnergyVideoCompleteResultModel> EnergyService::SendVideo(std::string videoId) {
    // Made once, outside the request below, so that every repetition carries the same id and can
    // be recognised as the same film.
    const std::string id = "play_" + crypto::NewUuid();
    auto claim = co_await AskUntilKnown(
        "视频领奖前创建 API Hub 失败: ",
        [&](auto& hub) { return hub.energy.CompleteVideo(id, true, UnlessBlank(videoId)); },
        {.twice = Twice::IsAnswered, .refetch = [this] { return SettleAnew(); }, .mustArrive = true});
    if (claim) {
        if (!claim.data) claim.data.emplace();
        Log::Info("{}视频领奖上报成功: event={}, outcome={}, rewarded={}, rewardDate={}, processedAt={}", LogPrefix, id,
                  claim.data->outcome, claim.data->rewardedEnergy, claim.data->rewardDate, claim.data->processedAt);
    } else {
        Explain(claim, "视频领奖上报", id);
    }
    // Runs after a failure too, since the number on screen may be outdated either way.
    videos.KeepBusy(SettleAnew());  // the button wakes up with the new number
    co_return claim;
}

void EnergyService::UseUnlimitedTicket(const std::string& effectType,
                                       Delegate<void(const EnergyTicketUseResult&)> onDone) {
    UseUnlimitedTicket(effectType).truth.Then(this, [onDone](const auto& used) { onDone(AsTicketUse(used)); });
}

Command<UseConsumableResultModel> EnergyService::UseUnlimitedTicket(const std::string& effectType) {
    const auto use = tickets.Run(SendTicket(effectType));
    Tell(use, {.done = "使用成功"});
    return use;
}

CommandTask<UseConsumableResultModel> EnergyService::SendTicket(std::string effectType) {
    if (effectType.empty()) effectType = BagDataService::DefaultUnlimitedEnergyEffectType;
    const BagDataService& bag = BagDataService::Current();
    // The bag may not be loaded yet or may lag behind, so a missing ticket is looked for once more
    // after a refresh of at most 5 seconds.
    if (!bag.TryGetUnlimitedEnergyTicket(effectType)) co_await RefreshBag(5);
    const std::optional<InventoryItemModel> ticket = bag.TryGetUnlimitedEnergyTicket(effectType);
    if (!ticket) {
        Log::Warning("{}未找到有效的无限券（effectType={}），已禁用本次使用。", LogPrefix, effectType);
        // Returns before anything was sent, so no settle is needed and the slot isn't held any
        // longer.
        co_return NotSent("没有可用的无限体力券");
    }

    // The code refers into ticket, this coroutine's own copy, and so stays valid while the bag
    // changes during the wait. The id is made once and shared by all repetitions.
    const std::string &code = ticket->itemCode, id = "use_" + crypto::NewUuid();
    Log::Info("{}使用无限券: itemCode={}, 持有={}, effectType={}", LogPrefix, code, ticket->quantity, effectType);
    auto used = co_await AskUntilKnown(
        "用券前创建 API Hub 失败: ", [&](auto& hub) { return hub.inventory.UseConsumable(code, 1, id); },
        {.twice = Twice::IsAnswered, .refetch = ReconcileBelongings});
    if (used) {
        // A success without details counts as one ticket used, with the rest read from the bag, or
        // 0 if the code is no longer there.
        if (!used.data)
            used.data = {.itemCode = code, .usedCount = 1, .remainQuantity = bag.TryGetQty(code).value_or(0)};
        const UseConsumableResultModel& result = *used.data;
        const std::string& usedCode = result.itemCode.empty() ? code : result.itemCode;
        Log::Info("{}用券成功: itemCode={}, used={}, remain={}, effect={}, unlimitedUntil={}, addedSeconds={}",
                  LogPrefix, usedCode, result.usedCount, result.remainQuantity, OrEmptyMark(result.effects.effect),
                  OrEmptyMark(result.effects.unlimitedUntil), result.effects.seconds.value_or(0));
        // Comes before the settle below, since Apply compares the server's count with the bag's.
        BagDataService::ReportConsumableUsed(usedCode, result.remainQuantity);
    } else {
        Explain(used, "用券", id);
    }
    // After a success the bag has just been told what remains. After a failure its own count is in
    // doubt, so it is refreshed before the settle.
    tickets.KeepBusy(used ? SettleAnew() : SettleWithBag());
    co_return used;
}

// ---- Failures, and the trace

void EnergyService::LogView(const std::string& eventId, const EnergyView& next, int32_t onServer, int32_t inBag) const {
    // Logs the count shown beside those of the server and the bag, so one can see which of them it
    // came from.
    Log::Info(
        Format("{0}结算成功: event={1}, energy={2}/{3}, unlimited={4}({5}s), nextRecover={6}s, video={7}/{8}, "
               "canClaim={9}, tickets={10}(server={11}, bag={12})",
               LogPrefix, eventId, next.Energy, next.NaturalRecoveryLimit, next.UnlimitedActive,
               next.UnlimitedRemainSeconds, next.NextRecoverSeconds, next.VideoRewardRemaining, next.VideoRewardLimit,
               next.CanClaimVideoReward, next.UnlimitedTicketCount, onServer, inBag));
}

// Logs it, and gives it the text that the player is to read.
void EnergyService::Explain(ServerRequestContext& failure, std::string_view operation,
                            const std::string& eventId) const {
    const std::string text = GetErrorText(failure.MessageCode(), failure.errorMessage);
    Log::Warning(Format("{0}{1}失败: event={2}, code={3}, messageCode={4}, error={5}, 结果未知={6}（{7}）", LogPrefix,
                        operation, eventId, EnumName(failure.errorCode), OrEmptyMark(failure.MessageCode()),
                        OrEmptyMark(failure.errorMessage), failure.IsUnknownOutcome(), text));
    // Replaced only after the log line, which keeps the server's own message. From here on,
    // callers pass on the player's text.
    failure.errorMessage = text;
}

// The text for the message code goes first, then the server's message, and the general line only
// when both are empty.
std::string EnergyService::GetErrorText(std::string_view messageCode, const std::string& fallback) {
    const auto text = ServerMessageResolver::OwnText(messageCode, ServerMessageResolver::GettingEnergy);
    if (!text.empty()) return GetText(text);
    return fallback.empty() ? GetText("操作失败，请稍后重试") : fallback;
}

}  // namespace MainGame
