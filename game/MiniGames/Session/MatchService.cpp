#include "MiniGames/Session/MatchService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MiniGames {

namespace {
constexpr std::string_view NoHub = "创建 API Hub 失败: ";

struct OwedWin {
    int32_t sceneId = 0;
    std::string matchId;
    DESCRIBE(OwedWin, Record, sceneId, matchId)
};

// What the phone keeps for the player who is in: at most one win for each venue, as the next start there waits for it.
struct OwedWins {
    std::vector<OwedWin> wins;
    DESCRIBE(OwedWins, Record, wins)

    static std::vector<OwedWin> Load() {
        const auto kept = Storage().GetLocalData<OwedWins>(Key());
        return kept ? kept->wins : std::vector<OwedWin>();
    }
    // Enters or strikes a won match, whichever its state asks for.
    static void Note(const Match& match) {
        if (match.Result() != MatchResult::Win) return;
        const auto kept = std::make_shared<OwedWins>();
        kept->wins = Load();
        std::erase_if(kept->wins, [&](const OwedWin& win) { return win.matchId == match.Id(); });
        if (match.IsOwed()) kept->wins.push_back({match.sceneId, match.Id()});
        if (!Storage().SaveData(Key(), kept, StorageSpace::LocalData))
            Log::Warning("[{}] 未结算胜局的记录未能写入本机: matchId={}", match.tag, match.Id());
    }

private:
    static ILocalStorage& Storage() { return ServiceContainer::Default().ResolveOrThrow<ILocalStorage>(); }
    static std::string Key() { return fmt::format("MiniGames.OwedWins.{}", UserDataService::Current().PlayerId()); }
};
}  // namespace

MatchService& MatchService::Current() {
    return Application::Current().Service<MatchService>();
}

MatchService::MatchService() : DataService("MatchService") {}

std::string MatchService::ConnectionTrouble() {
    try {
        GameServerApiHub::CreateFromContainer();
        return {};
    } catch (const std::exception& error) {
        return error.what();
    }
}

// ---- Entering

std::shared_ptr<Match> MatchService::Open(int32_t sceneId, const std::string& tag) {
    auto match = std::make_shared<Match>(sceneId, venues[sceneId].tracker, tag);
    if (sceneId < 1 || !IsSessionOpen())
        match->Refuse({});
    else
        Start(EnterMatch(match));
    return match;
}

Task MatchService::EnterMatch(std::shared_ptr<Match> match) {
    co_await NextFrame();  // whoever asked holds the match before he hears of it
    if (co_await WaitForLastMatch(match->sceneId))
        venues[match->sceneId].last = match;
    else
        match->Refuse({}, MinigameEnterSession::KeyEnterNetworkFailed);

    while (match->Now() == Match::State::Entering) {
        const std::string eventId = match->EnterEventId();
        const auto answer =
            co_await Ask(NoHub, [&](auto& hub) { return hub.scene.EnterScene(match->sceneId, eventId); });
        match->Hear(answer);
        if (!match->Id().empty()) MinigameProgressReporter::ReportEnergy(answer.data->energyAfter, match->tag);
    }
    const bool hasResult = match->Now() == Match::State::Settling;
    entered(*match);
    if (hasResult) co_await Settle(match);
}

// False when a win stays unsettled although it was tried once more.
TaskOf<bool> MatchService::WaitForLastMatch(int32_t sceneId) {
    Venue& venue = venues[sceneId];
    co_await Until([&] { return !venue.last || venue.last->Now() != Match::State::Entering; });
    const std::shared_ptr<Match> last = venue.last;
    if (!last || !last->IsOwed()) co_return true;
    const int before = last->SettleAttempts();
    venue.hurry = true;
    co_await Until([&] { return !last->IsOwed() || (last->IsOverdue() && last->SettleAttempts() > before); });
    venue.hurry = false;
    co_return !last->IsOwed();
}

// ---- Settling

bool MatchService::End(const std::shared_ptr<Match>& match, MatchResult result) {
    if (!match->End(result)) return false;
    if (match->Now() == Match::State::Settling) Start(Settle(match));
    return true;
}

void MatchService::ResumeOwedWins() {
    for (const auto& [sceneId, matchId] : OwedWins::Load()) {
        Venue& venue = venues[sceneId];
        if (venue.last) continue;  // this login has it in hand
        venue.last = std::make_shared<Match>(sceneId, venue.tracker, "MatchService");
        venue.last->ResumeWin(matchId);
        Start(Settle(venue.last));
    }
}

// The town adds it to itself, by this name.
class OwedWinsSender : public Component {
public:
    DESCRIBE(OwedWinsSender, Component)

protected:
    void OnFirstFrame() override { MatchService::Current().ResumeOwedWins(); }
};
REGISTER(OwedWinsSender)

Task MatchService::Settle(std::shared_ptr<Match> match) {
    const Venue& venue = venues[match->sceneId];
    bool wasOverdue = match->IsOverdue();
    OwedWins::Note(*match);
    while (true) {
        const auto answer =
            co_await Ask(NoHub, [&](auto& hub) { return hub.scene.SettleMinigame(match->Id(), match->ResultText()); });
        match->Hear(answer);
        if (match->Now() == Match::State::Settled && answer.data)
            match->rewards = MinigameSettleRewardReporter::ReportSettled(answer.data->rewards, answer.data->status);
        if (match->Now() != Match::State::Settling) break;
        if (match->IsOverdue() && !std::exchange(wasOverdue, true)) {
            Toast("网络不稳，本局奖励稍后补发");
            settled(*match);
        }
        co_await NextFrame();
        co_await Until([&] { return venue.hurry && match->IsOverdue(); }, match->SecondsToNextAttempt(), Clock::Real);
    }
    OwedWins::Note(*match);
    if (match->Result() == MatchResult::Win && match->Now() == Match::State::Void)
        Toast("本局成绩未能记录");
    else if (wasOverdue)
        Toast("上一局的奖励已到账");
    settled(*match);
}

// ---- Progress

Answer<int32_t> MatchService::FetchCurrentLevel(int32_t sceneId, const std::string& tag) {
    return Run(FetchProgress(sceneId, tag));
}

TaskOf<int32_t> MatchService::FetchProgress(int32_t sceneId, std::string tag) {
    const std::shared_ptr<Match> last = venues[sceneId].last;
    const auto progress = co_await Ask(NoHub, [&](auto& hub) { return hub.scene.GetSceneProgress(sceneId); });
    if (!progress) Log::Warning("[{}] 获取关卡进度失败: {}（回退默认 currentLevel）", tag, progress.errorMessage);
    // A round that was started meanwhile has brought newer numbers.
    if (!progress || !progress.data || venues[sceneId].last != last) co_return 0;
    Log::Info("[{}] 关卡进度回填: currentLevel={}, maxLevel={}", tag, progress.data->currentLevel,
              progress.data->maxLevel);
    MinigameProgressReporter::ReportEnergy(progress.data->energy, tag);
    co_return std::max({1, progress.data->currentLevel, last ? last->NextLevel() : 0});
}

// ---- Reports

void MinigameProgressReporter::ReportEnergy(std::optional<int32_t> energy, std::string_view sceneLabel) {
    if (!energy) return;
    Log::Info("[{}] 关卡进度携带体力快照: energy={}（发布 EnergyChangedFact）", sceneLabel, *energy);
    SignalBus::Publish(EnergyChangedFact{*energy, DomainEventMeta::CreateCommand()});
}

std::vector<RewardItem> MinigameSettleRewardReporter::ParseRewards(const Json& rewards) {
    std::vector<RewardItem> items;
    if (!rewards.AsList()) return items;
    for (const Json& entry : *rewards.AsList()) {
        const Json &code = entry["itemCode"], &quantity = entry["quantity"];
        const std::string text = code.AsText() ? *code.AsText() : code.AsInteger() ? code.Print() : "";
        const int64_t* count = quantity.AsInteger();
        if (text.empty() || (quantity.Exists() && !(count && std::in_range<int32_t>(*count)))) continue;
        items.push_back({text, count ? static_cast<int32_t>(*count) : 0, ItemCatalog::GetIcon(text)});
    }
    return items;
}

bool MinigameSettleRewardReporter::ShouldPublishFact(std::string_view status, size_t rewardCount) {
    return status == StatusSuccess || status == StatusDuplicate || (status.empty() && rewardCount > 0);
}

std::vector<RewardItem> MinigameSettleRewardReporter::ReportSettled(const Json& rewards, std::string_view status) {
    std::vector<RewardItem> items = ParseRewards(rewards);
    if (!ShouldPublishFact(status, items.size())) return items;
    SignalBus::Publish(InventoryChangedFact{.meta = DomainEventMeta::CreateCommand()});
    if (std::ranges::any_of(items, UserProfileRefresher::IsCurrencyCode, &RewardItem::itemCode))
        UserProfileRefresher::Refresh();
    return items;
}

}  // namespace MiniGames
