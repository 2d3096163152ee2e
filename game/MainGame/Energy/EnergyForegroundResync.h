#pragma once
#include <limits>
#include <string_view>

#include "MainGame/MainGame.h"
#include "core/Ref.h"

namespace MainGame {

// Settles the energy when the game comes back from the background.
class EnergyForegroundResync : public Object {
public:
    static constexpr double MinResyncIntervalSeconds = 3;

    static EnergyForegroundResync& EnsureCreated();
    EnergyForegroundResync();

    void Resync(std::string_view reason);

private:
    void OnResumed();

    bool wasBackgrounded = false;
    double lastResyncAt = -std::numeric_limits<double>::infinity();  // real time: the hours away count
};

}  // namespace MainGame
