#pragma once
#include <map>

#include "GameServerApi/Account/UserModels.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Profile/UserData.h"
#include "ReZazerove/Contracts/Energy.h"
#include "ReZazerove/Flows.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {
struct CoinBalanceChangedFact;
struct TrainingSettledFact;
}  // namespace ReZazerove

namespace MainGame {

// Owns the player's profile and keeps it in step with the server's facts. Every change is announced with
// UserDataChangedSignal; without a profile, updates do nothing.
class UserDataService : public DataService {
public:
    static UserDataService& Current();
    UserDataService();

    // None before a session's first profile and after the logout.
    const UserData* Profile() const { return record.get(); }
    bool HasData() const { return record != nullptr; }
    int32_t PlayerId() const { return record ? record->PlayerId : 0; }
    int32_t WorldLevel() const { return record ? record->WorldLevel() : 0; }
    std::string IdentityCode() const { return record ? record->IdentityCode : ""; }
    bool HasCharacter() const;
    bool HasGuide(std::string_view guideId) const { return record && record->ContainsGuide(guideId); }
    std::optional<int64_t> TryGetGold() const;
    std::optional<double> TryGetCoin() const;
    std::optional<EnergyStateSnapshot> TryGetEnergy() const;         // `Max` is the profile's maximum
    std::optional<EnergyStateSnapshot> TryGetEnergyDisplay() const;  // `Max` is the limit of natural recovery
    // -1 when unknown.
    static int32_t RemainingRecoverSecondsNow(const UserData* record);
    static int32_t RemainingUnlimitedSecondsNow(const UserData* record);

    // ---- The characters that can be chosen ----
    void SetIdentityConfig(const std::vector<IdentityConfigEntry>& entries);
    bool HasIdentityConfig() const { return !identityConfigMap.empty(); }
    const IdentityConfigEntry* TryGetIdentityConfig(std::string_view code) const;
    int32_t ResolveCurrentGender() const;  // 1 is male, and stands for unknown

    // ---- Commands; the first three change nothing here until the profile is refreshed ----
    // A language that is chosen while another one is on its way follows it.
    Command<NoData> SetNickname(const std::string& nickname);
    Command<NoData> SetIdentity(const std::string& identityCode);
    Command<NoData> SetPlayerLanguage(const std::string& serverLanguageCode);
    Command<PlayerProfileModel> RefreshProfile();  // refused while one runs; see UserProfileRefresher
    // When the server has confirmed a character, but the profile cannot be had.
    void ApplyLocalIdentityFallback(std::string_view nickname, const std::string& identityCode);

    // ---- What others have heard from the server ----
    void SetFromProfile(const PlayerProfileModel& profile);
    void UpdateGold(int64_t gold);
    void UpdateCoin(double coin);
    void UpdateInfluence(float influence);
    void UpdateAttributes(int32_t iq, int32_t eq, int32_t aq);
    void UpdateEnergy(int32_t energy);
    void UpdateEnergyView(int32_t energy, int32_t naturalMax, int32_t nextRecoverSeconds, bool unlimitedActive,
                          int32_t unlimitedRemainSeconds);
    void UpdateLife(int32_t remainingSeconds);
    void UpdateTutorial(int32_t completed);
    void UpdateIdentity(const std::string& identityCode, int32_t identityId);
    void UpdateRank(const std::string& rank);
    void UpdateTrainingStatus(const std::string& status, const std::string& finishTime);
    void UpdateGuideIds(const std::vector<std::string>& guideIds);
    void ForceWorldLevel(int32_t level);
    void ClearForcedWorldLevel();

private:
    friend struct UserProfileRefresher;
    friend class PurseSoFar;
    void Forget() override;
    void Update(UserDataChangeKind kind, const std::function<void(UserData&)>& change);
    void RaiseChanged(UserDataChangeKind kind);
    EnergyStateSnapshot EnergyNow(int32_t max) const;
    void OnCoinBalanceChanged(const CoinBalanceChangedFact& fact);
    void OnTrainingSettled(const TrainingSettledFact& fact);
    using Setter = std::function<ServerTask<NoData>(const GameServerApiHub&)>;
    CommandTask<NoData> Send(Setter request, std::string_view failureText);
    CommandTask<NoData> SendLanguage();
    CommandTask<PlayerProfileModel> Pull();
    TaskOf<bool> Repull();

    std::shared_ptr<UserData> record;
    std::map<std::string, IdentityConfigEntry, std::less<>> identityConfigMap;
    CommandSlots nicknames{*this, "昵称设置在途"}, identities{*this, "身份设置在途"}, languages{*this, "语言上报在途"},
        refreshes{*this, "profile 刷新在途"};
    std::string language;  // the last that the player has chosen
    SingleFlight repull{[this] { return Repull(); }};
    uint64_t changes = 0;       // counts what the server has told of the record
    uint64_t purseNews = 0;     // those of gold, coins and energy
    bool isPurseMoved = false;  // by the last of them
};

// Pulls the whole profile again, after something that has changed the currencies. It is never refused: one that is
// asked for while another runs follows that one.
struct UserProfileRefresher {
    static bool IsCurrencyCode(std::string_view itemCode) { return itemCode == "coin" || itemCode == "gold_wealth"; }
    static Answer<bool> Refresh();
    static Answer<bool> Latest();  // of the pull that was asked for last
};

// For an answer that brings a balance: what was heard of the purse on its way may be newer than the answer, or older.
//     const PurseSoFar purse;
//     const auto sale = co_await AskUntilKnown(…);
//     PublishFact(CoinBalanceChangedFact{.balanceAfter = sale.data->balanceAfter});
//     purse.RefreshIfOvertaken();
class PurseSoFar {
public:
    PurseSoFar() : news(UserDataService::Current().purseNews) {}
    // Right after the balance was published.
    void RefreshIfOvertaken() const;

private:
    uint64_t news;
};

}  // namespace MainGame
