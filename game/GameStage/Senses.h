#pragma once
#include <string>
#include <vector>

#include "GameStage/GameStage.h"
#include "device/TestDevice.h"

// What a player hears and feels from here on. Until the next scene the game has no effects to play, and names each one
// that it misses.
//
//     Senses senses(stage);
//     stage.Tap("claim");
//     EXPECT_EQ(senses.Times("reward"), 1u);
class Senses {
public:
    explicit Senses(GameStage& stage);
    size_t Times(const std::string& sound) const;
    std::vector<engine::Vibration> Felt() const;

private:
    GameStage& stage;
    engine::LogCapture said;
    size_t feltBefore;
};
