/*
 * Plays one long journey of a returning player at the pier: two levels solved, home, a restart,
 * then on from level 3 and forward to 20. The helpers of the header move and wait, while the
 * checks between the steps read the published levels and the drawing quality. The order matters,
 * since the second visit rests on what the first one solved.
 */
#include "RopeSeries/RopeSeries.road.h"

#include "graphics/Display.h"

namespace RopeSeries::Road {

using DadaZARA::BookLevel;
using DadaZARA::RopeContentSource;
using engine::Quality;
using engine::QualityLevel;

ROAD("rope-series") {
    player.LogInAs(Returning);
    MainGame::MapRoad::OpenMap(player);
    player.DragBy("ZonePanel/map", {0, -700}).Run(1);
    player.Picture("map");
    GoToPier(player);
    AwaitLevel(player, 1);
    player.Picture("first");
    // A reference, not a copy: after the way home the same name must show the service's new value.
    const QualityLevel& quality = player.App().Service<Quality>().level;
    player.Check(quality == QualityLevel::Balanced, "ropes are drawn at the balanced level");
    player.Check(Levels(player).CurrentPublishedResult()->Source == RopeContentSource::Remote, "it was downloaded");
    player.CheckEqual(Levels(player).PublishedMaxNumber(), 100, "levels in the series");
    Untangle(player, 1);
    player.Run(0.8);
    player.Picture("solved").Tap("下一关");
    AwaitLevel(player, 2);
    player.Check(Levels(player).CurrentPublishedResult()->Source == RopeContentSource::Cache, "it was fetched ahead");

    // He thinks better of his move while its end is still coming down.
    Carry(player, BookLevel(2).Solution.Steps.front());
    player.Picture("held").Lift().Tap("重试");
    AwaitLevel(player, 2);
    player.CheckEqual(Levels(player).PublishedError(), "", "the error");
    Untangle(player, 2);
    player.Run(0.1);
    MiniGames::Road::GoHome(player, "GamePanel");
    player.Check(quality == QualityLevel::High, "the town has its own level back");

    // Another day he goes on where he left off, and leafs forward to a larger board.
    player.Restart();
    player.Arrive();
    GoToPier(player);
    AwaitLevel(player, 3);
    player.Check(Levels(player).PublishedCompletedNumbers() == std::vector{1, 2}, "what he has solved is remembered");
    // Levels 3 to 19 are left unsolved on the way, so moving on must not depend on having solved
    // the board.
    for (int number = 4; number <= 20; ++number) {
        AwaitLevel(player.Tap("下一关"), number);
        player.Run(0.4);  // or it were a double tap
    }
    player.Picture("twentieth");
    Untangle(player, 20);
    MiniGames::Road::GoHome(player, "GamePanel");
    player.Check(!DadaZARA::RopeWorld::Instance(), "no rope is left in the town");
}

}  // namespace RopeSeries::Road
