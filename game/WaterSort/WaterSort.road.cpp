/*
 * Walks a player through three visits to the venue, at levels 1, 12 and 42, and takes pictures on
 * the way. The helpers act through taps and compare what the screen shows with the manager's
 * board, while the solver supplies the pours. Fixed seeds make the boards of the first and third
 * visit repeatable; both are set after the venue is entered and before the round starts.
 */
#include "WaterSort/WaterSort.road.h"
#include "core/Changes.h"

using namespace WaterSort;
using namespace WaterSort::Road;

namespace {
// Some first boards are sorted by the three pours that the hand shows.
int32_t SeedThatOutlastsTheGuide() {
    const auto levels = ConfigRegistry::Get<WaterSortLevelConfigSO>("WaterSort/Levels");
    // The loop ends only at a seed whose level 1 board is still unsorted after the guided pours,
    // so that SortAll has something left to win with.
    for (int32_t seed = 1;; ++seed) {
        auto [board, _] = WaterSortBoardGenerator::Generate(levels->GetLevelConfigByLevel(1)->levelConfig, seed);
        for (int step = 0; step < LevelGuide::MAX_HINT_STEPS && !board.IsCompleted(); ++step) {
            // Solved afresh after each pour, so only the first action counts. The loop condition
            // keeps completed boards, which may have no action to take, away from front().
            const WaterSortPourAction pour = WaterSortSolver().Solve(board).Actions.front();
            board.TryApplyPour(pour.SourceBottleIndex, pour.TargetBottleIndex);
        }
        if (!board.IsCompleted()) return seed;
    }
}

void FollowTheHand(Player& player) {
    // Each pour takes two taps: taps 0, 2 and 4 lift a bottle, taps 1, 3 and 5 pour it. A bottle
    // is therefore selected exactly after the even taps.
    for (int tap = 0; tap < 2 * LevelGuide::MAX_HINT_STEPS; ++tap) {
        AwaitHand(player, "a bottle").Run(0.5);
        if (tap < 2) player.Picture("guide");
        player.Tap(HandTarget()).Run(0.1);
        player.CheckEqual(TheManager(player).SelectedBottleIndex() >= 0, tap % 2 == 0, "a bottle is in his hand");
        if (tap != 1) continue;
        for (const double seconds : {0.1, 0.33}) player.Run(seconds), player.Picture("pouring");
    }
    AwaitBottles(player);
    player.Check(!MiniGameGuide::IsShowing(), "the hand goes after three pours");
}

void SortAndWatchACap(Player& player) {
    AwaitBottles(player);
    bool hasWatched = false;
    for (const WaterSortPourAction& pour : Solution(player)) {
        Pour(player, pour);
        // The board is read right after the two taps, before the pour has been shown to its end,
        // which leaves time to catch the cap below.
        if (!TheManager(player).CurrentBoard()->GetBottle(pour.TargetBottleIndex).IsSolved()) continue;
        if (!First(hasWatched)) continue;
        AwaitBottles(player, 0.4);
        player.Picture("finished").Run(0.3);
        player.Picture("cap");
    }
}

// Two pours that share no bottle, the second while the first is in the air.
void PourTwoAtOnce(Player& player) {
    // The four bottles differ only if the board has at least eight. With nine, the pours go from 0
    // to 7 and from 5 to 8.
    const int32_t last = TheManager(player).CurrentBoard()->BottleCount() - 1;
    Pour(player, {0, last - 1});
    Pour(player, {5, last});
    player.Run(0.4);
    player.Check(Bottle(0).IsBusy() && Bottle(5).IsBusy(), "both are under way");
    player.Picture("two-at-once");
    AwaitBottles(player);
}

void UseEveryItem(Player& player) {
    WaterSortManager& manager = TheManager(player);
    // A copy, because the manager's board changes with the pours and is compared with this one
    // after the undo.
    const WaterSortBoardState dealt = *manager.CurrentBoard();
    player.Check(!player["撤回"].Interactable(), "nothing to undo yet");
    Pour(player, Solution(player).front());
    UseItem(player, "撤回");
    player.Check(*manager.CurrentBoard() == dealt, "the pour is taken back");
    PourTwoAtOnce(player);

    UseItem(player, "置顶");
    player.Run(0.4);
    // After the cancel, a plain tap on the item is enough to choose a layer again.
    player.Picture("to-the-top").Tap("cancel").Gone("overlay").Tap("置顶").Run(0.4);
    player.Tap(Layer(1, 3));
    // The lowest layer of bottle 1 must end on top. Comparing with the dealt board is valid
    // because the first pour was undone and the two later ones leave bottle 1 alone.
    player.Tap(Layer(1, 0));
    player.CheckEqual(manager.CurrentBoard()->GetBottle(1).PeekTopDrinkId(), dealt.GetBottle(1).GetUnitAt(0), "on top");
    player.Gone("overlay");
}

// Pours that sort nothing, until there is none left.
void GetStuck(Player& player) {
    // A fixed generator makes the search repeatable. Each attempt plays up to eight random legal
    // pours on a copy, within 2000 draws, and is kept only if it ends unsorted with no legal pour.
    // Only then are the same pours tapped on the real board.
    Random random(3);
    for (int attempt = 0; attempt < 1000; ++attempt) {
        WaterSortBoardState board = *TheManager(player).CurrentBoard();
        std::vector<WaterSortPourAction> way;
        for (int draw = 0; draw < 2000 && way.size() < 8; ++draw) {
            const int32_t source = random.Range(board.BottleCount()), target = random.Range(board.BottleCount());
            if (board.GetBottle(source).CanBeSource() && board.TryApplyPour(source, target))
                way.push_back({source, target});
        }
        if (board.HasAnyLegalPour() || board.IsCompleted()) continue;
        for (const WaterSortPourAction& pour : way) Pour(player, pour);
        break;
    }
    player.SeeToast("没有可以倒的组合了，试试使用道具吧");
    player.Run(1);
    player.CheckEqual(MiniGameGuide::CurrentAnchorId(), ItemIdleHintGesturePresenter::ANCHOR_ID, "the hand");
    player.Picture("stuck-board").Run(2);
    player.Check(!MiniGameGuide::IsShowing(), "the hand goes by itself");
}
}  // namespace

ROAD("water-sort") {
    player.LogInAs(Rich);
    Arrange(player, Cafe, 1);
    GoToVenue(player, Cafe);
    // Entering the venue creates a manager, whose OnCreated overwrites the fixed seed, so it has
    // to be set after that. The round draws its seed when it starts, so it must be set before
    // StartRound.
    MiniGameSeed::DebugFixedSeed() = SeedThatOutlastsTheGuide();
    player.Picture("start");
    StartRound(player);
    FollowTheHand(player);
    Win(player, [&] { SortAll(player); });
    player.Picture("win");

    Arrange(player, Cafe, 12);
    PayForRound(player, "WinPanel", "next");
    AwaitBottles(player);
    player.Check(!MiniGameGuide::IsShowing(), "no hand after the first level");
    player.Tap(Bottle(5).node).Run(0.5);
    // The second tap puts the bottle back, so the solution later starts with nothing in hand.
    player.Picture("level-12").Tap(Bottle(5).node);
    Pause(player);
    const float secondsLeft = TheManager(player).RemainingGameDurationSeconds();
    player.Picture("pause").Run(3);
    player.CheckEqual(TheManager(player).RemainingGameDurationSeconds(), secondsLeft, "seconds after a pause");
    Resume(player);
    Win(player, [&] { SortAndWatchACap(player); });
    GoHome(player, "WinPanel");

    Arrange(player, Cafe, 42);
    GoToVenue(player, Cafe);
    MiniGameSeed::DebugFixedSeed() = 11;
    player.Tap("图鉴").Picture("collection").Tap("CollectionPanel/close");
    StartRound(player);
    AwaitBottles(player);
    player.Picture("level-42");
    UseEveryItem(player);
    LetTimeRunOut(player);
    player.Picture("time-is-up");
    GiveUpAndRestart(player);

    AwaitBottles(player);
    GetStuck(player);
    UseItem(player, "增加酒瓶");
    player.Check(TheManager(player).CurrentBoard()->HasAnyLegalPour(), "the new bottle helps");
    AwaitBottles(player);
    player.Picture("one-more-bottle");
    LetTimeRunOut(player);
    Revive(player);
    // The clock had run out, so only the bonus is left, less the moments since the revival.
    player.Check(TheManager(player).RemainingGameDurationSeconds() > 118, "two more minutes");
    Win(player, [&] { SortAll(player); });
    GoHome(player, "WinPanel");
}
