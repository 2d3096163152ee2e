/*
 * Opens and settles the matches of each venue, and tells the rest of the game of the energy and
 * rewards they bring. A round goes through NextAt, Open and End; opening and settling are asked
 * again until their outcome is known. Each venue remembers its last match, its last win and the
 * event id of its start, and the ids in ended tell echoes of older matches from new ones. Wins are
 * also kept on the phone until they are settled, so that ResumeOwedWins can take them up at a
 * later login.
 */
#include "MiniGames/Session/MatchService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MiniGames {

namespace {
constexpr std::string_view NoHub = "创建 API Hub 失败: ";

struct OwedWin {
    int32_t sceneId = 0;
    std::string matchId;
    DESCRIBE(OwedWin, Record, sceneId, matchId)
};

// What the phone keeps for the player who is in.
struct OwedWins {
    std::vector<OwedWin> wins;
    DESCRIBE(OwedWins, Record, wins)

    static std::vector<OwedWin> Load() {
        const auto kept = ILocalStorage::Current().GetLocalData<OwedWins>(Key());
        return kept ? kept->wins : std::vector<OwedWin>();
    }
    // Enters or strikes a won match, whichever its state asks for.
    static void Note(const Match& match) {
        if (match.Result() != MatchResult::Win) return;
        const auto kept = std::make_shared<OwedWins>();
        kept->wins = Load();
        // Struck first and entered again only while owed, so noting a match twice leaves one
        // entry. Settle notes a win that is Settling, which enters it; Follow notes it again once
        // it is Settled or Void, which strikes it.
        std::erase_if(kept->wins, [&](const OwedWin& win) { return win.matchId == match.Id(); });
        if (match.IsOwed()) kept->wins.push_back({match.sceneId, match.Id()});
        if (!ILocalStorage::Current().SaveData(Key(), kept, StorageSpace::LocalData))
            Log::Warning("[{}] 未结算胜局的记录未能写入本机: matchId={}", match.tag, match.Id());
    }

private:
    // The player's id is part of the key, so that one player's wins are not settled for another on
    // the same phone.
    static std::string Key() { return fmt::format("MiniGames.OwedWins.{}", UserDataService::Current().PlayerId()); }
};
}  // namespace

MatchService& MatchService::Current() {
    return Application::Current().Service<MatchService>();
}

MatchService::MatchService() : DataService("MatchService") {}

// An old answer, said again, tells nothing of this command.
static void Disregard(ServerRequestContext& answer) {
    // Unknown and not Refused: the server has not yet decided on this command.
    answer.Fail(ServerErrorCode::NetworkError, "响应属于另一局", Fate::Unknown);
}

// ---- Entering

std::shared_ptr<Match> MatchService::NextAt(int32_t sceneId, const std::string& tag) {
    std::shared_ptr<Match>& last = venues[sceneId].last;
    // A match that is refused or lapsed is replaced, and so is one already played. Any other is
    // handed out again, so a second tap joins the start under way.
    if (!last || last->isPlayed || !last->IsPlayable()) last = std::make_shared<Match>(sceneId, tag);
    return last;
}

bool MatchService::IsOrdered(int32_t sceneId) const {
    // Looked up by find, as merely asking must not create a venue.
    const auto venue = venues.find(sceneId);
    const Match* last = venue == venues.end() ? nullptr : venue->second.last.get();
    return last && !last->isPlayed && last->IsPlayable();
}

Command<GameSceneEnterResultModel> MatchService::Open(const std::shared_ptr<Match>& match) {
    // Refuse acts only on a match that is Entering, so one that is already open keeps its state
    // here and is just not sent by the next line.
    if (match->sceneId < 1 || !IsSessionOpen()) match->Refuse({});
    if (match->Now() != Match::State::Entering) return Answer<Match::EnterAnswer>::Ready(NotSent());
    return openings.Run(SendOpening(match), std::to_string(match->sceneId));
}

CommandTask<GameSceneEnterResultModel> MatchService::SendOpening(std::shared_ptr<Match> match) {
    const int32_t sceneId = match->sceneId;
    // This reference is used across several waits, so venues must leave its elements in place when
    // others are added.
    Venue& venue = venues[sceneId];
    // An owed win goes first. If it cannot pass, the match is refused before its start is sent.
    if (venue.lastWin && venue.lastWin->IsOwed() && !co_await LetPass(venue.lastWin)) {
        match->Refuse({}, MinigameEnterSession::KeyEnterNetworkFailed);
        co_return NotSent();
    }

    // A copy, because Clear empties the tracker's string while Hear still needs the id. Each
    // repetition of this start carries the same one.
    const std::string eventId = venue.tracker.EnsureEventId();
    const PurseSoFar purse;
    // An answer that names an ended match is an echo of an earlier start. Taking it would open a
    // round whose result is already given.
    const auto look = [this](Match::EnterAnswer& answer) {
        if (answer.data && ended.contains(answer.data->matchId)) Disregard(answer);
    };
    const auto entered = co_await AskUntilKnown(
        NoHub, [=](auto& hub) { return Then<GameSceneEnterResultModel>(hub.scene.EnterScene(sceneId, eventId), look); },
        {.twice = Twice::IsAnswered, .refetch = ReconcileBelongings});
    venue.tracker.Clear();
    match->Hear(entered, eventId);
    // Open means that data is there, since Hear refuses an answer without it.
    if (match->Now() == Match::State::Open) {
        MinigameProgressReporter::ReportEnergy(entered.data->energyAfter, match->tag);
        purse.RefreshIfOvertaken();
    }
    co_return entered;
}

// On a cut line the start could overtake the win, and charge the level that is won already. Only a server that answers
// and still does not settle the win is asked for a round before it: at worst one level is played twice.
TaskOf<bool> MatchService::LetPass(std::shared_ptr<Match> win) {
    if (settlements.IsBusy(win->Id())) settlements.Run(SendSettlement(win), win->Id());  // asks again at once
    // Serves as a probe: a level above 0 shows that the server answers, while 0 stands for no
    // usable answer.
    const Answer<int32_t> level = FetchCurrentLevel(win->sceneId, win->tag);
    co_await Until([win] { return !win->IsOwed(); }, LastWinSeconds);
    // Passes if the win is settled, or if the server has answered within the wait and the win is
    // still open.
    co_return !win->IsOwed() || (level.IsReady() && level.Value() > 0);
}

// ---- Settling

Command<GameMatchSettleResultModel> MatchService::End(const std::shared_ptr<Match>& match, MatchResult result) {
    // Only the first result of an open match gets through; a second tap sends nothing.
    if (!match->End(result)) return Answer<Match::SettleAnswer>::Ready(NotSent());
    return Settle(match);
}

void MatchService::ResumeOwedWins() {
    // The loop runs over a list of its own, so Settle may rewrite the stored one meanwhile.
    for (const auto& [sceneId, matchId] : OwedWins::Load()) {
        if (settlements.IsBusy(matchId)) continue;  // this login has it in hand
        const auto match = std::make_shared<Match>(sceneId, "MatchService");
        // The match is now Settling, which End would turn down, so it goes straight to Settle.
        match->ResumeWin(matchId);
        Settle(match);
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

Command<GameMatchSettleResultModel> MatchService::Settle(const std::shared_ptr<Match>& match) {
    ended.insert(match->Id());
    if (match->Result() == MatchResult::Win) venues[match->sceneId].lastWin = match;
    // Written down before anything is sent: if the game is closed before the answer comes, the win
    // is still on the phone.
    OwedWins::Note(*match);
    const auto settlement = settlements.Run(SendSettlement(match), match->Id());
    Start(Follow(match, settlement));
    return settlement;
}

CommandTask<GameMatchSettleResultModel> MatchService::SendSettlement(std::shared_ptr<Match> match) {
    const auto look = [match](Match::SettleAnswer& answer) {
        // An answer without an id is accepted; only one that names a different match is
        // disregarded.
        if (answer.data && !answer.data->matchId.empty() && answer.data->matchId != match->Id()) Disregard(answer);
    };
    co_return co_await AskUntilKnown(NoHub,
                                     [=](auto& hub) {
                                         return Then<GameMatchSettleResultModel>(
                                             hub.scene.SettleMinigame(match->Id(), match->ResultText()), look);
                                     },
                                     {.twice = Twice::IsAnswered,
                                      .rememberedSeconds = IfLost::Always,
                                      .refetch = ReconcileBelongings,
                                      .mustArrive = match->Result() == MatchResult::Win});
}

// Waits twice: for the command, which may come back with its outcome unknown, and then for the
// truth, which decides the match. Only a win still owed in between is announced as late, and only
// once.
Task MatchService::Follow(std::shared_ptr<Match> match, Command<GameMatchSettleResultModel> settlement) {
    const Telling telling;
    if ((co_await settlement).fate == Fate::Unknown && match->IsOwed() && First(match->isOverdue))
        ToastInTurn("网络不稳，本局奖励稍后补发");
    const Match::SettleAnswer answer = co_await settlement.truth;
    // Comes first, because the rewards, the note on the phone and the toast all go by the state it
    // sets.
    match->Hear(answer);
    if (match->Now() == Match::State::Settled && answer.data)
        match->rewards = MinigameSettleRewardReporter::ReportSettled(answer.data->rewards, answer.data->status);
    OwedWins::Note(*match);
    // Told after the rewards are filled in and before isShown is read, so a listener that shows
    // them can spare the player the toast.
    settled(*match);
    const bool isVoid = match->Now() == Match::State::Void;
    if (match->Result() == MatchResult::Win && (isVoid || !match->isShown))
        telling.Run([&] { ToastInTurn(isVoid ? "本局成绩未能记录" : "上一局的奖励已到账"); });
}

// ---- Progress

Answer<int32_t> MatchService::FetchCurrentLevel(int32_t sceneId, const std::string& tag) {
    return Run(FetchProgress(sceneId, tag));
}

TaskOf<int32_t> MatchService::FetchProgress(int32_t sceneId, std::string tag) {
    // A reference and not a copy, so that begun sees after the wait which match the venue has by
    // then.
    const Venue& venue = venues[sceneId];
    const auto begun = [&] { return venue.last && venue.last->Level() > 0 ? venue.last : nullptr; };
    const std::shared_ptr<Match> before = begun();
    const PurseSoFar purse;
    const auto progress = co_await Ask(NoHub, [&](auto& hub) { return hub.scene.GetSceneProgress(sceneId); });
    if (!progress) Log::Warning("[{}] 获取关卡进度失败: {}（回退默认 currentLevel）", tag, progress.errorMessage);
    // A round that was started meanwhile has brought newer numbers.
    if (!progress || !progress.data || (begun() && begun() != before)) co_return 0;
    Log::Info("[{}] 关卡进度回填: currentLevel={}, maxLevel={}", tag, progress.data->currentLevel,
              progress.data->maxLevel);
    MinigameProgressReporter::ReportEnergy(progress.data->energy, tag);
    purse.RefreshIfOvertaken();
    // The last win may know more than this answer: with 3 from the server and 4 from the
    // settlement, the result is 4. It is at least 1, which keeps 0 free for "no answer".
    co_return std::max({1, progress.data->currentLevel, venue.lastWin ? venue.lastWin->NextLevel() : 0});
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
        // A missing quantity is allowed and becomes 0. One that is there must be an integer that
        // fits 32 bits: 3'000'000'000 drops the entry instead of being cut.
        if (text.empty() || (quantity.Exists() && !(count && std::in_range<int32_t>(*count)))) continue;
        items.push_back({text, count ? static_cast<int32_t>(*count) : 0, ItemCatalog::GetIcon(text)});
    }
    return items;
}

bool MinigameSettleRewardReporter::ShouldPublishFact(std::string_view status, size_t rewardCount) {
    // Without a status, the rewards themselves are the sign that something was given.
    return status == StatusSuccess || status == StatusDuplicate || (status.empty() && rewardCount > 0);
}

std::vector<RewardItem> MinigameSettleRewardReporter::ReportSettled(const Json& rewards, std::string_view status) {
    std::vector<RewardItem> items = ParseRewards(rewards);
    // The items are returned even if nothing is published.
    if (!ShouldPublishFact(status, items.size())) return items;
    SignalBus::Publish(InventoryChangedFact{.meta = DomainEventMeta::CreateCommand()});
    // The profile is asked for again only if a currency is among the rewards.
    if (std::ranges::any_of(items, UserProfileRefresher::IsCurrencyCode, &RewardItem::itemCode))
        UserProfileRefresher::Refresh();
    return items;
}

}  // namespace MiniGames
