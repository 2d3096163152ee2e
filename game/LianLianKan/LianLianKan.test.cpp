/*
 * Checks the diner from the rules up to the running game. The first tests work on Tiles alone:
 * small drawn boards for the links, and the shipped levels and skin, dealt from fixed seeds, for
 * the difficulty and for boards that get stuck. The others play on a GameStage through the helpers
 * of the road. DinerRound opens level 2 for each test, and the length of a frame brings the clock
 * or an animation to a chosen moment.
 */
#include "LianLianKan/LianLianKan.road.h"

#include "MiniGames/Rounds.test.h"
#include "storage/Files.h"

namespace LianLianKan {
namespace {
using namespace Road;

template <class Data>
Data Shipped(const std::string& name) {
    return ReadData<Data>(*Files("content").Read("data/LianLianKan/" + name + ".xml"), name);
}

// The corners of the link between the two "A"; none when there is no link.
std::optional<Path> Corners(const std::vector<std::string>& rows) {
    const GridInfo face;
    Tiles tiles({rows[0].size(), rows.size()});
    Path ends;
    for (size_t y = 0; y < rows.size(); ++y)
        for (size_t x = 0; x < rows[y].size(); ++x) {
            // All tiles share one face, so only their places count; an "A" merely marks an end.
            if (rows[y][x] != '.') tiles.Put({x, y}, &face);
            if (rows[y][x] == 'A') ends.emplace_back(x, y);
        }
    const auto path = tiles.TryFindPath(ends[0], ends[1]);
    // A path starts and ends with its two tiles, so they are cut off. A straight link leaves an
    // empty path, which is not the same as no link.
    return path ? std::optional(Path(path->begin() + 1, path->end() - 1)) : std::nullopt;
}

TEST(Links, TurnTwiceAtMostAndMayLeaveTheBoard) {
    EXPECT_EQ(Corners({"A.A"}), Path());
    EXPECT_EQ(Corners({"A..", "...", "..A"}), (Path{{0, 2}}));
    EXPECT_EQ(Corners({"A..", "#..", "..A"}), (Path{{2, 0}}));
    EXPECT_EQ(Corners({"A#A", "###"}), (Path{{0, -1}, {2, -1}}));
    EXPECT_EQ(Corners({"A.#", "#.#", "#.A"}), (Path{{1, 0}, {1, 2}}));
    // The way round outside would need three turns, one too many.
    EXPECT_EQ(Corners({"A#", "#A"}), std::nullopt);
    EXPECT_EQ(Corners({"#####", "#A.##", "##..#", "###A#", "#####"}), std::nullopt);
}

TEST(Levels, GrowHarderAndAThousandSeedsCanBeCleared) {
    Application application;
    auto levels = Shipped<LianLianKanLevelSO>("Levels");
    levels.OnLoaded();
    const auto skin = Shipped<LianLianKanSkinSO>("Menu");
    ASSERT_GE(levels.levelConfigs.size(), 30u);
    const auto secondsForATile = [&](int level) {
        return levels.GetBoard(level)->timeLimit / static_cast<float>(levels.GetBoard(level)->OpenCount());
    };
    // The different faces to expect if each pair draws its own at random: 6 kinds and 10 pairs
    // give about 5.
    const auto dishesToExpect = [&](int level) {
        const double kinds = levels.GetBoard(level)->pieceTypeCount, pairs = levels.GetBoard(level)->OpenCount() / 2.0;
        return kinds * (1 - std::pow(1 - 1 / kinds, pairs));
    };
    for (int level = 2; level <= 40; ++level) {
        // The time for a tile may stay equal but not grow; the 0.6 lets a level show slightly
        // fewer faces than the one before.
        EXPECT_LE(secondsForATile(level), secondsForATile(level - 1)) << level;
        EXPECT_GT(dishesToExpect(level), dishesToExpect(level - 1) - 0.6) << level;
    }
    int shuffles = 0;
    for (int seed = 1; seed <= 1000; ++seed) {
        Random random(static_cast<uint64_t>(seed));
        // Levels 1 to 36 in turn: seed 35 deals level 36, and seed 36 level 1 again.
        const Boarder& board = *levels.GetBoard(1 + seed % 36);
        Tiles tiles = Tiles::Deal(board, skin.GetGrids(board.pieceTypeCount, random), random);
        ASSERT_EQ(tiles.Live(), board.OpenCoordinates()) << seed;
        while (!tiles.IsCleared()) {
            auto path = tiles.FindAnyMatch();
            // One shuffle has to free a stuck board, as the game shuffles just once after a link.
            if (!path) shuffles += tiles.Shuffle(random), path = tiles.FindAnyMatch();
            ASSERT_TRUE(path) << seed;
            for (const Coordinate end : {path->front(), path->back()}) tiles.Put(end, nullptr);
        }
    }
    // Without a stuck board in the thousand the shuffle above would go untested.
    EXPECT_GT(shuffles, 0) << "no board has got stuck";
}

TEST(Levels, TheFirstTrayHasSomethingToLookFor) {
    Application application;
    auto levels = Shipped<LianLianKanLevelSO>("Levels");
    levels.OnLoaded();
    const auto skin = Shipped<LianLianKanSkinSO>("Menu");
    const Boarder& board = *levels.GetBoard(1);
    int dull = 0;
    for (uint64_t seed = 1; seed <= 300; ++seed) {
        Random random(seed);
        const Tiles tiles = Tiles::Deal(board, skin.GetGrids(board.pieceTypeCount, random), random);
        std::set<const GridInfo*> dishes;
        for (const Coordinate at : tiles.Live()) dishes.insert(tiles.At(at));
        // Two faces or fewer make a dull tray; at most one of the 300 may be so.
        dull += dishes.size() <= 2;
    }
    EXPECT_LT(dull, 2);
}

INSTANTIATE_TEST_SUITE_P(
    Diner, RoundTroubles,
    testing::Values(RoundRow{
        .venue = Diner,
        .level = 24,
        .win = [](GameStage& stage) { LinkPairs(stage); },
        .spoil = [](GameStage&) { Authored<LianLianKanSkinSO>("LianLianKan/Menu").gridBg = ""; },
        .mend = [](GameStage&) { Authored<LianLianKanSkinSO>("LianLianKan/Menu").gridBg = "LianLianKan/Tile"; },
        .complaint = "当前皮肤未配置gridBg",
        .board = InItsFrame("tray")}));

struct DinerRound : testing::Test {
    void SetUp() override {
        stage.frameSeconds = 0.02;
        Arrange(stage.LogInAs(Rich), Diner, 2);
        GoToVenue(stage, Diner);
        StartRound(stage);
    }
    // Links a pair so late that the time runs out while the link is shown.
    void LinkAtTheLastMoment() {
        // Long frames pass the time quickly and stop with about 0.15 to 0.25 seconds left; the
        // link then begins just before the clock runs out.
        stage.frameSeconds = 0.1;
        stage.RunUntil([] { return TheGame().GetCountdownRemainingSeconds() < 0.25f; }, 600);
        stage.frameSeconds = 0.02;
        ASSERT_TRUE(TheGame().UseBomb());
        stage.Run(2);
    }
    GameStage stage;
};

// The win is settled when the last pair leaves the board, while its link is still running, so time
// that runs out after that must not count.
TEST_F(DinerRound, TimeThatRunsOutDuringTheLastLinkIsOneWin) {
    LinkPairs(stage, 2);
    LinkAtTheLastMoment();
    EXPECT_EQ(stage.log.Count(Severity::Info, "GameWin, next level="), 1u);
    EXPECT_EQ(stage.server.Requests("/game/scene/minigame-cleared"), 1);
    EXPECT_EQ(TheGame().GetCurrentLevel(), 3);
}

TEST_F(DinerRound, ALostRoundStaysShutAndOneThatIsLeftNeverEnds) {
    LinkAtTheLastMoment();
    EXPECT_FALSE(TheGame().TakesTaps());
    Revive(stage);
    EXPECT_NEAR(TheGame().GetCountdownRemainingSeconds(), 30, 1);
    LeaveRound(stage);
    stage.frameSeconds = 0.25;
    // Forty seconds outlast the thirty that the revival gave, so a clock still running would bring
    // up the panel.
    stage.Run(40);
    EXPECT_FALSE(stage.Has("FailPanel"));
}

TEST_F(DinerRound, TapsChooseAndLetGoAndARestartInMidLinkLeavesNothingBehind) {
    const size_t all = TilesLeft();
    const auto [first, second] = TheGame().TryGetHintPair().value();
    const Path live = TheGame().Board().Live();
    const Coordinate other =
        *std::ranges::find_if(live, [&](auto at) { return !TheGame().Board().AreAlike(first, at); });
    // Each row is a tap and the choice after it. An unlike tile takes over the choice, and the
    // last tap falls into the running link and is ignored.
    for (const auto& [tap, chosen] : std::vector<std::pair<Coordinate, std::optional<Coordinate>>>{
             {first, first}, {first, {}}, {other, other}, {first, first}, {second, {}}, {other, {}}}) {
        TapTile(stage, tap);
        EXPECT_EQ(TheGame().SelectedCell(), chosen);
    }
    EventCenter::Trigger(MyEventType::GameStart);
    stage.Run(1);
    EXPECT_EQ(stage.All("tile").size(), all);
    EXPECT_FALSE(stage.Has("link") || stage.Has("chosen"));
}

TEST_F(DinerRound, ASmallTrayIsAsWideAsTheScreenAllows) {
    EXPECT_GT(OnScreen(stage, stage["tray"].node).Size().x, 0.8f * 1080);
}

TEST_F(DinerRound, APairIsSeenToVanishAlsoOnASlowPhone) {
    AwaitTiles(stage);
    // UseBomb takes the same pair, as both ask FindAnyMatch on an unchanged board. The Ref lets
    // the wait notice that the tile is gone.
    const Ref<Node> tile = &TheGame().TryGetCell(TheGame().TryGetHintPair()->first)->node;
    stage.frameSeconds = 0.15;
    ASSERT_TRUE(TheGame().UseBomb());
    float scale = 1;
    stage.Await("it has gone", [&] {
        if (!tile || !tile->Active()) return true;
        scale = tile->Find("body")->Scale().x;
        return false;
    });
    EXPECT_LT(scale, 0.5f);
}

}  // namespace
}  // namespace LianLianKan
