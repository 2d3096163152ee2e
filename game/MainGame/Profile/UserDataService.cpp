/*
 * Holds the player's profile record, merges server facts and callers' news into it, and announces
 * the changes as signals. The constructor subscribes to the facts, and the small update methods
 * hand a lambda to Update, which changes the record, advances the counters and publishes. Where a
 * fact is not enough to go by, the whole profile is pulled again and ends up in SetFromProfile.
 * The counters link both paths: Pull uses them to notice news that arrived during its request,
 * PurseSoFar to notice competing news of gold, coins and energy. The first profile creates the
 * record, so updates that come earlier are dropped.
 */
#include "MainGame/Profile/UserDataService.h"

#include <cmath>

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Refetches.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"

namespace MainGame {
namespace {

using Kind = UserDataChangeKind;

// Both countdowns were taken at the same sync moment, so a temporary view that carries just that
// moment is enough to age either of them. The sync time is stamped with the unscaled clock and has
// to be compared with the same clock.
int32_t SecondsLeft(const UserData& record, int32_t syncedSeconds) {
    return EnergyView{.SyncedAtUnscaledTime = record.EnergySyncedAtUnscaled}.Countdown(syncedSeconds,
                                                                                       Now(Clock::Unscaled));
}

}  // namespace

UserDataService& UserDataService::Current() {
    return Application::Current().Service<UserDataService>();
}

bool UserDataService::HasCharacter() const {
    // A profile can exist before a character was chosen; its identity code is blank then.
    return record && !IsBlank(record->IdentityCode);
}

UserDataService::UserDataService() : DataService("UserDataService") {
    On<GoldBalanceChangedFact>([this](auto& fact) {
        // A fact without a balance leaves the gold as it is, since there is nothing absolute to
        // set.
        if (fact.balanceAfter) UpdateGold(*fact.balanceAfter);
    });
    On(&UserDataService::OnCoinBalanceChanged);
    On<TrainingSelectedFact>([this](auto& fact) {
        if (!fact.trainingStatus.empty()) UpdateTrainingStatus(fact.trainingStatus, fact.trainingFinishTime);
    });
    On(&UserDataService::OnTrainingSettled);
    On<LifeChangedFact>([this](auto& fact) { UpdateLife(fact.lifeRemainingSeconds); });
    On<EnergyChangedFact>([this](auto& fact) { UpdateEnergy(fact.energy); });
    On<PlayerDeadFact>([this](auto&) {
        // The fact is not turned into field changes here; the pull brings the state after the
        // death as the server sees it.
        Log::Info("{}收到 PLAYER_DEAD，触发 profile 权威重拉", LogPrefix);
        repull.Again();
    });
    OnInvalidated(DomainId::User, "用户域", "触发 profile 权威重拉", [this] { repull.Again(); });
}

// The identities stay until the next session brings its own.
void UserDataService::Forget() {
    // A pull that is still under way would end in SetFromProfile and create the record again after
    // the logout, so it is cancelled before the record goes.
    repull.Cancel();
    record.reset();
}

// ---- Reading

std::optional<int64_t> UserDataService::TryGetGold() const {
    return record ? std::optional(record->Gold) : std::nullopt;
}

std::optional<double> UserDataService::TryGetCoin() const {
    return record ? std::optional(record->Coin) : std::nullopt;
}

std::optional<EnergyStateSnapshot> UserDataService::TryGetEnergy() const {
    return record ? std::optional(EnergyNow(record->EnergyMax)) : std::nullopt;
}

std::optional<EnergyStateSnapshot> UserDataService::TryGetEnergyDisplay() const {
    return record ? std::optional(EnergyNow(record->NaturalEnergyMax)) : std::nullopt;
}

// Needs a record, which the callers check. The maximum is a parameter because the readers want
// different ones: the profile's, the natural limit, or that of the energy bar in the signal.
EnergyStateSnapshot UserDataService::EnergyNow(int32_t max) const {
    const int32_t unlimited = RemainingUnlimitedSecondsNow(Profile());
    // Unlimited energy ends here as soon as its countdown reaches 0, without waiting for the
    // server to clear the flag. A countdown of -1 is unknown rather than over, so the flag still
    // counts.
    return {record->Energy, max, RemainingRecoverSecondsNow(Profile()), record->UnlimitedActive && unlimited != 0,
            unlimited};
}

int32_t UserDataService::RemainingRecoverSecondsNow(const UserData* record) {
    return record ? SecondsLeft(*record, record->NextRecoverSeconds) : -1;
}

int32_t UserDataService::RemainingUnlimitedSecondsNow(const UserData* record) {
    return record ? SecondsLeft(*record, record->UnlimitedRemainSeconds) : -1;
}

void UserDataService::SetIdentityConfig(const std::vector<IdentityConfigEntry>& entries) {
    // The new list replaces the old one entirely, so pointers handed out by TryGetIdentityConfig
    // must not be kept across this call. Of two entries with the same code the first wins, because
    // emplace does not overwrite.
    identityConfigMap.clear();
    for (const IdentityConfigEntry& entry : entries)
        if (!IsBlank(entry.identityCode)) identityConfigMap.emplace(entry.identityCode, entry);
}

const IdentityConfigEntry* UserDataService::TryGetIdentityConfig(std::string_view code) const {
    const auto found = identityConfigMap.find(code);
    return found == identityConfigMap.end() ? nullptr : &found->second;
}

int32_t UserDataService::ResolveCurrentGender() const {
    const IdentityConfigEntry* identity = record ? TryGetIdentityConfig(record->IdentityCode) : nullptr;
    return identity ? identity->gender : 1;
}

// ---- Commands

Command<NoData> UserDataService::SetNickname(const std::string& nickname) {
    if (IsBlank(nickname)) return Command<NoData>::Ready(NotSent("nickname 不能为空"));
    // The lambda copies the nickname, since the request may go out after the caller's string is
    // gone.
    return nicknames.Run(Send([=](auto& hub) { return hub.user.SetNickname(nickname); }, "昵称设置失败"));
}

Command<NoData> UserDataService::SetIdentity(const std::string& identityCode) {
    if (IsBlank(identityCode)) return Command<NoData>::Ready(NotSent("identityCode 不能为空"));
    return identities.Run(Send([=](auto& hub) { return hub.user.SetIdentity(identityCode); }, "身份设置失败"));
}

Command<NoData> UserDataService::SetPlayerLanguage(const std::string& code) {
    if (IsBlank(code)) return Command<NoData>::Ready(NotSent("language 不能为空"));
    // Stored before the slot is asked, so that a SendLanguage already under way finds the new
    // choice when its answer comes, even if this command is refused.
    language = code;
    return languages.Run(SendLanguage());
}

// The failure text is read after the wait, so it must outlive the request; the callers pass
// literals. It fills in only when the failure brought no message of its own.
CommandTask<NoData> UserDataService::Send(Setter request, std::string_view failureText) {
    auto result = co_await AskUntilKnown(
        "创建 API Hub 失败: ", std::move(request),
        {.twice = Twice::IsAnswered, .rememberedSeconds = IfLost::Always, .refetch = ReconcileBelongings});
    if (!result && result.errorMessage.empty()) result.errorMessage = GetText(failureText);
    co_return result;
}

CommandTask<NoData> UserDataService::SendLanguage() {
    for (std::string sent;;) {
        // The language is read at the moment of sending, not when the command began, and `sent`
        // remembers which one went out. A repeated send therefore carries the latest choice.
        const auto send = [&](auto& hub) { return hub.user.SetPlayerLanguage(sent = language); };
        auto result = co_await AskUntilKnown(
            "创建 API Hub 失败: ", send,
            {.twice = Twice::IsAnswered, .rememberedSeconds = IfLost::Always, .mustArrive = true});
        if (!result && result.errorMessage.empty()) result.errorMessage = GetText("语言上报失败");
        // If the player chose again during the wait, the loop goes round. With "en" on its way and
        // "fr" chosen meanwhile, the answer for "en" is dropped and "fr" is sent; the command ends
        // with the answer for "fr".
        if (sent == language) co_return result;
    }
}

Command<PlayerProfileModel> UserDataService::RefreshProfile() {
    return refreshes.Run(Pull());
}

// Shared by RefreshProfile and Repull. A failed request ends it at once; the attempts are for
// answers that were overtaken by news. After the third attempt the answer is taken even if news
// came again, so a steady stream of facts cannot keep the profile from being applied.
CommandTask<PlayerProfileModel> UserDataService::Pull() {
    constexpr int MostAttempts = 3;
    for (int attempt = 1;; ++attempt) {
        // Update advances this counter only while there is a record, so the first profile of a
        // session is not asked for twice on account of early facts.
        const uint64_t changesBefore = changes;
        auto profile = co_await AskForData("创建 API Hub 失败（profile 重拉跳过）: ",
                                           [](auto& hub) { return hub.user.GetProfile(); });
        // The record is tested after the wait because a logout may have removed it meanwhile. The
        // callback lets the profile be asked for again later.
        if (record) Refetches::Current().Note(*this, profile.IsSuccess(), [this] { repull.Again(); });
        if (!profile) {
            if (profile.errorMessage.empty()) profile.errorMessage = GetText("profile 重拉失败");
            co_return profile;
        }
        // What was told while the answer was on its way may be newer than the answer.
        if (changes != changesBefore && attempt < MostAttempts) continue;
        SetFromProfile(*profile.data);
        co_return profile;
    }
}

// Reduces the pull to success or failure, which is all that the single flight hands to those who
// wait for it.
TaskOf<bool> UserDataService::Repull() {
    const auto profile = co_await Pull();
    if (profile)
        Log::Info("[UserProfileRefresher] profile 权威重拉完成（货币等字段已全量对齐）");
    else
        Log::Warning("[UserProfileRefresher] profile 重拉失败: {}", profile.errorMessage);
    co_return profile.IsSuccess();
}

Answer<bool> UserProfileRefresher::Refresh() {
    return UserDataService::Current().repull.Again();
}

Answer<bool> UserProfileRefresher::Latest() {
    return UserDataService::Current().repull.Join();
}

void PurseSoFar::RefreshIfOvertaken() const {
    const UserDataService& user = UserDataService::Current();
    // The caller's own published balance accounts for one step, hence the +1. From 5, its own news
    // leads to 6 and is fine; 7 means that something else was heard too. Even then a pull is
    // needed only if the last news altered the purse: if it repeated the values already held, both
    // sources agree.
    if (user.purseNews > news + 1 && user.isPurseMoved) UserProfileRefresher::Refresh();
}

void UserDataService::ApplyLocalIdentityFallback(std::string_view nickname, const std::string& identityCode) {
    if (!record || IsBlank(identityCode))
        return Log::Warning("{}本地身份兜底跳过: Current={}, identityCode={}", LogPrefix, record ? "ok" : "<null>",
                            identityCode.empty() ? "<null>" : identityCode);
    const IdentityConfigEntry* identity = TryGetIdentityConfig(identityCode);
    // A blank nickname keeps the one in the record. The id becomes 0 when the code is not among
    // the configured identities.
    if (!IsBlank(nickname)) record->Nickname = Trim(nickname);
    record->IdentityCode = identityCode;
    record->IdentityId = identity ? identity->identityId : 0;
    Log::Warning(
        "{}重拉 profile 失败，已用本地已知昵称/身份兜底落库: nickname={}, identityCode={}, identityId={}"
        "（待下次 profile 对账收敛）",
        LogPrefix, record->Nickname, identityCode, *record->IdentityId);
    // This change bypasses Update and leaves the counters alone, so a pull under way does not take
    // it for server news and its answer still replaces these local values.
    RaiseChanged(Kind::Full);
}

// ---- Changes

void UserDataService::SetFromProfile(const PlayerProfileModel& profile) {
    InitializeForSession();
    // An existing record is filled in place rather than replaced.
    if (!record) record = std::make_shared<UserData>();
    Update(Kind::Full, [&](UserData& it) { it.ApplyProfile(profile); });
}

void UserDataService::UpdateGold(int64_t gold) {
    Update(Kind::Gold, [&](UserData& it) { it.Gold = gold; });
}

void UserDataService::UpdateCoin(double coin) {
    Update(Kind::Coin, [&](UserData& it) { it.Coin = coin; });
}

void UserDataService::UpdateInfluence(float influence) {
    Update(Kind::Influence, [&](UserData& it) { it.Influence = influence; });
}

void UserDataService::UpdateAttributes(int32_t iq, int32_t eq, int32_t aq) {
    Update(Kind::Attributes, [&](UserData& it) { it.IQ = iq, it.EQ = eq, it.AQ = aq; });
}

void UserDataService::UpdateEnergy(int32_t energy) {
    Update(Kind::Energy, [&](UserData& it) { it.Energy = energy; });
}

void UserDataService::UpdateEnergyView(int32_t energy, int32_t naturalMax, int32_t nextRecoverSeconds,
                                       bool unlimitedActive, int32_t unlimitedRemainSeconds) {
    Update(Kind::Energy, [&](UserData& it) {
        // The sync moment is taken together with the values, as both countdowns are measured from
        // it.
        it.ApplyEnergyView(energy, naturalMax, nextRecoverSeconds, unlimitedActive, unlimitedRemainSeconds,
                           Now(Clock::Unscaled));
    });
}

void UserDataService::UpdateLife(int32_t remainingSeconds) {
    Update(Kind::Life, [&](UserData& it) { it.LifeRemainingSeconds = remainingSeconds; });
}

void UserDataService::UpdateTutorial(int32_t completed) {
    Update(Kind::Tutorial, [&](UserData& it) { it.TutorialCompleted = completed; });
}

void UserDataService::UpdateIdentity(const std::string& identityCode, int32_t identityId) {
    Update(Kind::Identity, [&](UserData& it) { it.IdentityCode = identityCode, it.IdentityId = identityId; });
}

void UserDataService::UpdateRank(const std::string& rank) {
    Update(Kind::Rank, [&](UserData& it) { it.Rank = rank; });
}

void UserDataService::UpdateTrainingStatus(const std::string& status, const std::string& finishTime) {
    Update(Kind::Training, [&](UserData& it) { it.TrainingStatus = status, it.TrainingFinishTime = finishTime; });
}

void UserDataService::UpdateGuideIds(const std::vector<std::string>& guideIds) {
    Update(Kind::Guide, [&](UserData& it) { it.ApplyGuideIds(guideIds); });
}

void UserDataService::ForceWorldLevel(int32_t level) {
    // Announced only when the record reports success. Like the fallback above, this does not count
    // as news from the server.
    if (record && record->ForceWorldLevel(level)) RaiseChanged(Kind::WorldLevel);
}

void UserDataService::ClearForcedWorldLevel() {
    if (record && record->ClearForcedWorldLevel()) RaiseChanged(Kind::WorldLevel);
}

// An income that does not fit the purse was earned before what has moved that since, or after something unheard of.
void UserDataService::OnCoinBalanceChanged(const CoinBalanceChangedFact& fact) {
    if (!record || !fact.balanceAfter) return;
    // With 100 coins and an income of 20, a balance of 120 fits and is taken over. A balance of
    // 150 does not, so the profile is pulled. A balance of 100 equals what is held, as when the
    // income was already included, and needs no pull. The tolerance of 1 absorbs fractions of a
    // coin. Without an income there is nothing to compare, and the balance is taken as it stands.
    const double balance = *fact.balanceAfter, expected = record->Coin + fact.incomeDelta.value_or(0);
    const bool isIncome = fact.incomeDelta.has_value(), fits = std::abs(balance - expected) < 1;
    if (isIncome && !fits && balance != record->Coin) return void(repull.Again());
    UpdateCoin(balance);
}

void UserDataService::OnTrainingSettled(const TrainingSettledFact& fact) {
    // Gains are differences, so they are added to the current values: 10, 12, 8 with gains of 2,
    // 0, 1 become 12, 12, 9. Gains of zero are skipped to spare a needless signal.
    if (record && fact.gains && !fact.gains->IsZero())
        UpdateAttributes(record->IQ + fact.gains->iq, record->EQ + fact.gains->eq, record->AQ + fact.gains->aq);
    // A settled training has no finish time any more, so the old one is cleared along with the new
    // status.
    if (!fact.trainingStatus.empty()) UpdateTrainingStatus(fact.trainingStatus, "");
}

// The counters are brought up to date before the signal goes out, so a subscriber that reads them
// sees this change included.
void UserDataService::Update(Kind kind, const std::function<void(UserData&)>& change) {
    if (!record) return;
    const auto purse = [this] { return std::tuple(record->Gold, record->Coin, record->Energy); };
    const auto purseBefore = purse();
    change(*record);
    ++changes;
    if (kind == Kind::Full || kind == Kind::Gold || kind == Kind::Coin || kind == Kind::Energy) {
        ++purseNews;
        // Compares values, not kinds: a balance that repeats the present one counts as news but
        // has not moved the purse. PurseSoFar relies on that difference.
        isPurseMoved = purse() != purseBefore;
    }
    RaiseChanged(kind);
}

void UserDataService::RaiseChanged(Kind kind) {
    SignalBus::Publish(UserDataChangedSignal{kind, record});
    // A full change may have altered the energy as well, so it raises the energy signal too.
    if (record && (kind == Kind::Energy || kind == Kind::Full))
        SignalBus::Publish(EnergyStateChangedSignal{EnergyNow(record->EnergyBarMax())});
}

}  // namespace MainGame
