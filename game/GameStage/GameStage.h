#pragma once
#include <gtest/gtest.h>

#include "tour/Player.h"

// The whole game for a test, with the tour's player at hand; tour/README.md shows how. His complaints fail the test,
// and a test that fails prints the end of the game's log.
//
//     GameStage stage;
//     stage.LogInAs(Rich).Open("ShopPanel").Tap("Content/02101").Tap("btn_buy").SeeToast("购买成功");
//     EXPECT_EQ(stage.Owned("02101"), 1000);
class GameStage : public Tour::Player {
public:
    using Player::Player;
    ~GameStage();
};
