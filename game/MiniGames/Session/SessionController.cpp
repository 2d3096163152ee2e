/*
 * Ties a venue's rounds to matches on the server. Enabling it looks up the venue's scene id and
 * fetches its level; a start goes through OpenMatch and AwaitMatch, which gets a match from
 * MatchService and lets the round begin once it is open. A win or a confirmed failure is handed to
 * MatchService::End, and the settlement comes back through OnSettled. The field `match` joins
 * these steps and is replaced only by a match that is open. Shared panels come in by RequestRound,
 * which locks them until the answer.
 */
#include "MiniGames/Session/SessionController.h"

#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MiniGames/Panels/StartPanel.h"
#include "MiniGames/Panels/WinPanel.h"
#include "MiniGames/Session/MatchService.h"
#include "ReZazeroveUI/Attention/Backstage.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/LaterFrame.h"
#include "core/Log.h"
#include "net/LostLine.h"

namespace MiniGames {
using Self = MiniGameSessionController;

// A controller that is not running counts as none, so RequestRound then begins without asking for
// a match.
MiniGameSessionController* MiniGameSessionController::Instance() {
    auto* controller = Application::Current().world.First<Self>();
    return controller && controller->Running() ? controller : nullptr;
}

void MiniGameSessionController::OnEnabled() {
    WinPanel::ClearPendingRewards();
    round = Round::Instance();
    // Without a Round this returns before anything is subscribed. Without a connection it goes on:
    // the handlers stay attached, and those that would reach the server test isOnline first.
    if (!round) return Log::Error("[{}] 未找到 {}，会话控制器禁用。", Tag(), NameOf<Round>());
    const std::string trouble = MatchService::ConnectionTrouble();
    isOnline = trouble.empty();
    if (!isOnline) Log::Error("[{}] 创建 API Hub 失败: {}（本地仍可游玩，后端对接跳过）", Tag(), trouble);

    round->Won.Add({this, &Self::OnMatchCompleted});
    EventCenter::Add(MyEventType::GameStart, {this, &Self::OnGameStartEnter});
    if (traits.settlesFailures) EventCenter::Add(RoundEvents::FailConfirm, {this, &Self::OnFailConfirm});
    MatchService::Current().settled.Add({this, &Self::OnSettled});

    if (isOnline) ResolveSceneIdAndFetchLevel();
    if (traits.playsFirstMeets) Start(PlayFirstMeet());
}

// The door opens on a story that is due, not on the start panel before it.
Task MiniGameSessionController::PlayFirstMeet() {
    const auto visit = Backstage::Enter();
    FriendStoryPlayer::Current().TryPlaySceneFirstMeets(traits.venue);
    co_await LaterFrame();
}

void MiniGameSessionController::OnDisabled() {
    if (Application::Current().Quitting()) return;
    if (round) round->Won.Remove({this, &Self::OnMatchCompleted});
    EventCenter::Remove(MyEventType::GameStart, {this, &Self::OnGameStartEnter});
    EventCenter::Remove(RoundEvents::FailConfirm, {this, &Self::OnFailConfirm});
    MatchService::Current().settled.Remove({this, &Self::OnSettled});
    // MiniGameLevelState is static and outlasts this controller. Resetting it keeps a fetch that
    // was still unanswered here from leaving the level marked unknown for whoever reads it next.
    MiniGameLevelState::SetCurrentLevel(1);
    MiniGameLevelState::SetKnown(true);
}

// ---- The level

void MiniGameSessionController::ResolveSceneIdAndFetchLevel() {
    sceneId = SceneDataService::Current().GetSceneIdByName(traits.venue);
    if (sceneId < 1) return Log::Warning("[{}] SceneDataService 未匹配 sceneName='{}'，无法开局", Tag(), traits.venue);
    Log::Info("[{}] 按 sceneName='{}' 解析到 sceneId={}", Tag(), traits.venue, sceneId);
    // Must come before FetchLevel starts, because its loop runs only while the level is unknown.
    MiniGameLevelState::SetKnown(false);
    Start(FetchLevel());
}

// A round that is started meanwhile brings it, too.
Task MiniGameSessionController::FetchLevel() {
    // Any WriteLevel ends the loop, also the one in AwaitMatch. An answer of 0 leads to a pause
    // and another try, with no limit on the tries.
    for (Pauses pauses; !MiniGameLevelState::IsKnown();) {
        const int32_t level = co_await MatchService::Current().FetchCurrentLevel(sceneId, Tag());
        if (level > 0)
            WriteLevel(level);
        else
            co_await pauses.Wait();
    }
}

void MiniGameSessionController::WriteLevel(int32_t level) {
    // The level is clamped to what the game has: with a highestLevel of 30, a server level of 31
    // is played as 30, and 0 would become 1.
    if (round) round->SetCurrentLevel(Playable(level));
    MiniGameLevelState::SetCurrentLevel(Playable(level));
    MiniGameLevelState::SetKnown(true);
}

// ---- The match

bool MiniGameSessionController::IsOrdered() const {
    return (match && match->IsPlayable()) || MatchService::Current().IsOrdered(sceneId);
}

bool MiniGameSessionController::IsWinOwed() const {
    return match && match->IsOwed();
}

void MiniGameSessionController::OpenMatch(Delegate<void(bool)> then) {
    // Offline the round may begin all the same. `match` stays empty then, and OnMatchCompleted
    // reports nothing.
    if (!isOnline) {
        Log::Warning("[{}] hub 未就绪，跳过 EnterScene", Tag());
        return then(true);
    }
    // Here `then` runs before OpenMatch returns, so a caller must have finished its own
    // preparations by the time it calls.
    if (match && match->IsPlayable()) return then(true);
    Start(AwaitMatch(std::move(then)));
}

Task MiniGameSessionController::AwaitMatch(Delegate<void(bool)> then) {
    Log::Info("[{}] GameStart -> EnterScene 开新对局", Tag());
    const std::shared_ptr<Match> next = MatchService::Current().NextAt(sceneId, Tag());
    MatchService::Current().Open(next);
    // Ends when the match leaves Entering, or after 10 seconds. That leaves three cases: open,
    // refused with a text of its own, or still entering, which is shown as a network failure.
    co_await Until([next] { return next->Now() != Match::State::Entering; }, PatienceSeconds);
    if (next->Now() == Match::State::Open) {
        match = next;
        match->isPlayed = true;
        finds = ItemCatalog::FetchIcons();
        // The level is written before `then` begins the round, so the board is built for the level
        // of this match.
        WriteLevel(match->Level());
        co_return then(true);
    }
    const bool isRefused = next->Now() == Match::State::Refused;
    Toast(isRefused ? next->Refusal() : MinigameEnterSession::KeyEnterNetworkFailed);
    then(false);
    EventCenter::Trigger(RoundEvents::ReturnStart);
}

// A round that a game has started by itself is paid for alongside.
void MiniGameSessionController::OnGameStartEnter() {
    // When RequestRound has begun the round, its match is already held here, and OpenMatch asks
    // for no second one.
    if (isOnline) OpenMatch({});
}

void MiniGameSessionController::OnMatchCompleted() {
    if (traits.marksFirstClear) FriendStoryPlayer::Current().FirstMiniGameClearedThisSession = true;
    if (!isOnline) return Log::Warning("[{}] 胜利结算时 hub 未就绪，跳过上报。", Tag());
    // Only an open match is reported, so a win that comes again after the settlement sends
    // nothing.
    if (!match || match->Now() != Match::State::Open)
        return Log::Warning("[{}] 胜利结算时 matchId 为空，跳过上报。", Tag());
    MatchService::Current().End(match, MatchResult::Win);
}

void MiniGameSessionController::OnFailConfirm() {
    if (!isOnline) return Log::Warning("[{}] fail 确认时 hub 未就绪，跳过结算上报。", Tag());
    if (!match || match->Now() != Match::State::Open)
        return Log::Warning("[{}] fail 确认时 matchId 为空，跳过结算上报。", Tag());
    MatchService::Current().End(match, MatchResult::Fail);
}

// The panel speaks of the round that was played last. An older win, also one of the last visit, has only a toast.
void MiniGameSessionController::OnSettled(const Match& which) {
    // The service is shared between venues and also settles matches of earlier visits, so other
    // scenes and failures are sorted out here.
    if (which.sceneId != sceneId || which.Result() != MatchResult::Win) return;
    const bool isNewest = &which == match.get();
    // An older win may set the level only while no match has been played on this visit; otherwise
    // its late answer could replace the level of a newer round. A NextLevel of 0 changes nothing.
    if (which.NextLevel() > 0 && (isNewest || !match) && round) {
        round->SetCurrentLevel(Playable(which.NextLevel()));
        // While a board is in sight, the level that is named is the board's.
        if (round->CurrentPhase() == Round::Phase::Idle) MiniGameLevelState::SetCurrentLevel(round->CurrentLevel());
    }
    if (!isNewest) return;
    // Who has left the win panel already has a toast instead.
    const bool isLeaving = SceneTransitionManager::Instance()->IsLoading();
    match->isShown = round && round->CurrentPhase() == Round::Phase::Won && !isLeaving;
    if (match->isShown) WinPanel::DeliverRewards(which.rewards);
    FriendStoryPlayer& stories = FriendStoryPlayer::Current();
    if (stories.ContainsTrainingMaterial(which.rewards)) stories.TryPlayTrainingMaterialIntro();
    if (stories.ContainsSrFragment(which.rewards)) stories.TryPlayFirstSrFragmentStory();
}

namespace {

// Blocks the panel's input even if it has no "waiting" node. The button to grey out is found as
// the parent of that node.
void SetWaiting(AbstractBasePanel& asker, bool waits) {
    asker.SetInputBlocked(waits);
    Node* sign = asker.node.FindDeep("waiting");
    if (!sign) return;
    sign->SetActive(waits);
    if (auto* pressed = sign->Parent()->Get<Button>()) pressed->SetInteractable(!waits);
}

// The button that was pressed stays grey while its panel leaves.
Task StopWaitingOutOfSight(Ref<AbstractBasePanel> asker) {
    // The panel can be destroyed during the wait, which empties the Ref; hence the test in the
    // condition and again after it.
    co_await Until([&] { return !asker || !asker->IsPlayingAnimation(); });
    if (asker) SetWaiting(*asker, false);
}

}  // namespace

void RequestRound(AbstractBasePanel& asker, Delegate<void()> begin) {
    auto* session = MiniGameSessionController::Instance();
    if (!session) return begin();
    // A second press while the first is being answered is dropped.
    if (asker.IsInputBlocked()) return;
    const auto decided = [&asker, begin](bool isOpen) {
        if (isOpen) {
            begin();
            Application::Current().Start(StopWaitingOutOfSight(&asker));
            return;
        }
        SetWaiting(asker, false);
        if (!dynamic_cast<StartPanel*>(&asker)) Panels::Close(asker.PanelKey());
    };
    // The lock must come before OpenMatch, which may call `decided` at once. In the other order
    // the panel would be locked after its answer and stay so.
    SetWaiting(asker, true);
    session->OpenMatch({&asker, decided});
}

void CloseAndStart(BasePanel& asker) {
    const auto begin = [&asker] {
        asker.ClosePage();
        EventCenter::Trigger(MyEventType::GameStart);
    };
    RequestRound(asker, {&asker, begin});
}

}  // namespace MiniGames
