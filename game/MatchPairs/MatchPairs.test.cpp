/*
 * Tests the library's tables and its rounds. The first test reads the level and face data
 * directly; the others play on a GameStage, with the helpers of the road for tapping and waiting.
 * LibraryRound fixes the seed, so each of its rounds deals a known board, and the tests then bring
 * about the awkward moments: a time-out in mid check, a pause during the intro, a restart in mid
 * swap.
 */
#include "MatchPairs/MatchPairs.road.h"

#include "MainGame/Common/NodeSearch.h"
#include "MiniGames/Rounds.test.h"
#include "storage/Files.h"

namespace MatchPairs {
namespace {
using namespace Road;

TEST(Decks, GrowHarderAndAThousandSeedsDealNothingButPairs) {
    Application application;
    const Files files("content");
    auto levels = ReadData<LibraryLevelConfigSO>(*files.Read("data/MatchPairs/Levels.xml"), "Levels");
    const auto faces = ReadData<CardSkinPackageSO>(*files.Read("data/MatchPairs/Faces.xml"), "Faces");
    levels.OnLoaded();
    ASSERT_GE(levels.levelConfigs.size(), 30u);
    for (int level = 2; level <= 32; ++level) {
        // Harder means more cards, or as many cards in less time.
        const auto &now = *levels.GetLevelConfigByLevel(level), &before = *levels.GetLevelConfigByLevel(level - 1);
        EXPECT_TRUE(now.CardCount() > before.CardCount() ||
                    (now.CardCount() == before.CardCount() && now.timeLimit < before.timeLimit))
            << level;
    }
    for (uint64_t seed = 1; seed <= 1000; ++seed) {
        // Seeds run through levels 1 to 40: seed 39 takes level 40, and seed 40 is back at level
        // 1.
        const int32_t count = levels.GetLevelConfigByLevel(1 + static_cast<int32_t>(seed % 40))->CardCount();
        Random random(seed), again(seed);
        const auto cards = faces.Deal(count, random);
        ASSERT_EQ(std::ssize(cards), count);
        // A second generator with the same seed must deal the same deck, on which a repeatable
        // restart depends.
        ASSERT_EQ(cards, faces.Deal(count, again));
        for (const CardSkinInfo* card : cards)
            ASSERT_EQ(std::ranges::count(cards, card->id, &CardSkinInfo::id), 2) << seed;
    }

    // An odd number of cells cannot be filled with pairs, so OnLoaded adds a whole line: 3 by 3
    // grows from 9 to 12, and 1 by 5 from 5 to 10.
    LibraryLevelConfigSO odd{{{{.boardWidth = 3, .boardHeight = 3}}, {{.boardWidth = 1, .boardHeight = 5}}}};
    odd.OnLoaded();
    EXPECT_EQ(odd.levelConfigs[0].CardCount(), 12);
    EXPECT_EQ(odd.levelConfigs[1].CardCount(), 10);
}

// Starts empty, so the first swap takes the faces away and the second brings them back. That is
// why one function serves as both `spoil` and `mend`.
std::vector<CardSkinInfo> hiddenFaces;
void HideOrShowFaces(GameStage&) {
    Authored<CardSkinPackageSO>("MatchPairs/Faces").cardSkins.swap(hiddenFaces);
}

INSTANTIATE_TEST_SUITE_P(Library, RoundTroubles,
                         testing::Values(RoundRow{.venue = Library,
                                                  .level = 20,
                                                  .win = [](GameStage& stage) { FindPairs(stage); },
                                                  .spoil = HideOrShowFaces,
                                                  .mend = HideOrShowFaces,
                                                  .complaint = "无法开始游戏",
                                                  .board = InItsFrame("desk")}));

struct LibraryRound : testing::Test {
    void Begin(int level) {
        stage.frameSeconds = 0.02;
        Arrange(stage.LogInAs(Rich), Library, level);
        GoToVenue(stage, Library);
        // The manager exists only once the venue is entered, and Load reads the seed at the start
        // of the round, so it has to be set between the two.
        TheGame().seed = 12345;
        StartRound(stage);
    }
    // Long frames pass the idle time quickly; the short ones are restored for the taps that
    // follow.
    void WaitUntilLeft(float seconds) {
        stage.frameSeconds = 0.1;
        stage.RunUntil([&] { return TheGame().TimeLeft() < seconds; }, 600);
        stage.frameSeconds = 0.02;
    }
    GameStage stage;
};

// The time runs out while two strangers lie open, so the revival has to put them right before
// pairs can be found again. Later the last pair is tapped with about half a second left: the win
// is settled at the tap and not after the animation.
TEST_F(LibraryRound, ARoundLostInMidCheckCanBeWonAfterItsRevival) {
    Begin(2);
    WaitUntilLeft(0.6f);
    TurnTwo(stage, Second::Stranger);
    stage.See("FailPanel");
    Revive(stage);
    EXPECT_EQ(stage["score"].Text(), "-40");
    FindPairs(stage, 2);
    WaitUntilLeft(0.6f);
    Win(stage, [&] { FindPairs(stage); });
    EXPECT_EQ(stage.log.Count(Severity::Info, "对对碰：游戏胜利"), 1u) << "the last pair counts, however late";
}

TEST_F(LibraryRound, ANewRoundForgetsTheScoreOfTheLostOne) {
    Begin(2);
    WaitUntilLeft(0.6f);
    stage.See("FailPanel");
    EXPECT_EQ(stage["score"].Text(), "-40");
    GiveUpAndRestart(stage, "FailPanel");
    EXPECT_EQ(stage["score"].Text(), "0");
}

// The hand has to stay away while the strangers are open. Following it as soon as it returns must
// turn a card without a fine.
TEST_F(LibraryRound, TheHandAsksForNoThirdCardThatWouldCostTime) {
    Begin(1);
    int fined = 0;
    TheGame().OnExtraCardPenalty.Add({&TheGame(), [&](float) { ++fined; }});
    AwaitHand(stage, "the cards");
    TurnTwo(stage, Second::Stranger);
    stage.Run(0.1);
    AwaitHand(stage, "a card").Tap(HandTarget()).Run(0.5);
    EXPECT_TRUE(TheGame().FirstSelectedCard()) << "it can be turned";
    EXPECT_EQ(fined, 0);
}

TEST_F(LibraryRound, AdviceLiesOnNoCardOfALargeBoard) {
    Begin(32);
    const Box advice = MainGame::ScreenBox(stage.See("GuidanceTipPanel/hint", 40).node);
    // Growing by -8 shrinks each card's box, so a slight overlap at its rim is allowed.
    for (const MatchCard* card : TheGame().GetSelectableCards())
        EXPECT_TRUE(advice.Intersection(MainGame::ScreenBox(card->node).Grown(-8)).Empty()) << card->index;
}

TEST_F(LibraryRound, AThirdCardCostsASecondWhileTwoStrangersLieOpen) {
    Begin(2);
    int fined = 0;
    TheGame().OnExtraCardPenalty.Add({&TheGame(), [&](float) { ++fined; }});
    // The second call waits until the first two cards are face down, so neither call opens a third
    // card. The tap after the loop does not wait and is fined.
    for (int twice = 0; twice < 2; ++twice) TurnTwo(stage, Second::Stranger);  // once the others lie face down again
    EXPECT_EQ(fined, 0);
    stage.Tap(TheGame().GetSelectableCards().front()->node).Run(0.2);
    EXPECT_EQ(fined, 1);
}

TEST_F(LibraryRound, TheEndOfAPauseEndsNeitherTheIntroNorAFreeze) {
    Begin(6);
    const auto pauseAndResume = [] {
        for (const auto event : {MyEventType::GamePause, MyEventType::GameResume}) EventCenter::Trigger(event);
    };
    EventCenter::Trigger(MyEventType::GameStart);
    pauseAndResume();
    stage.Run(0.2);
    EXPECT_FALSE(TheGame().TakesTaps());
    ASSERT_TRUE(TheGame().SeeEveryCardItem(15));
    pauseAndResume();
    // After 14 of the 15 frozen seconds no time may have passed. Two more seconds end the freeze
    // and use up one second of the limit.
    stage.Run(14);
    EXPECT_EQ(TheGame().TimeLeft(), TheGame().TimeLimit());
    stage.Run(2);
    EXPECT_NEAR(TheGame().TimeLeft(), TheGame().TimeLimit() - 1, 0.1);

    std::vector<int32_t> scores;
    TheGame().OnScoreChanged.Add({&TheGame(), [&](int32_t score) { scores.push_back(score); }});
    FindPairs(stage);
    // Eight pairs give 12.5 points each, and halves are rounded to the even number: 12.5 shows as
    // 12, but 37.5 as 38.
    EXPECT_EQ(scores, (std::vector{12, 25, 38, 50, 62, 75, 88, 100}));
}

TEST_F(LibraryRound, CardsChangePlacesWhereTheSceneSaysSoAndARestartInMidSwapDealsTheSameBoard) {
    Begin(32);
    TheGame().switchInterval = 6;
    // Lists the ids by place. Cards on the move are not selectable and drop out, so a list shorter
    // by two means that a swap is under way.
    const auto order = [] {
        std::vector<std::string> ids;
        for (const MatchCard* card : TheGame().GetSelectableCards()) ids.push_back(card->cardID);
        return ids;
    };
    AwaitCards(stage);
    const auto dealt = order();
    stage.Await("two cards move", [&] { return order().size() == dealt.size() - 2; });
    AwaitCards(stage);
    EXPECT_NE(order(), dealt);
    stage.Await("two more move", [&] { return order().size() == dealt.size() - 2; });
    EventCenter::Trigger(MyEventType::GameStart);
    AwaitCards(stage);
    EXPECT_EQ(order(), dealt);
    // In a fresh deal a card's index is also its place, so none may have stayed where the broken
    // swap left it.
    for (const MatchCard* card : TheGame().GetSelectableCards())
        EXPECT_EQ(card->node.Layout().position, TheGame().ActiveBoard()->PlaceOf(static_cast<size_t>(card->index)));
}

}  // namespace
}  // namespace MatchPairs
