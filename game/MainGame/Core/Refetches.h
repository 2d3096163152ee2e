#pragma once
#include <map>

#include "MainGame/Core/DataService.h"
#include "net/LostLine.h"

namespace MainGame {

// Tries failed fetches again until one works. The hub shows purse, task and badges all the time and is never opened
// anew, so without this one lost answer would leave it wrong for the rest of the session.
class Refetches : public DataService {
public:
    static constexpr double PauseSeconds = 20;  // give or take a half
    static constexpr double LongestSeconds = 1.5 * PauseSeconds;

    static Refetches& Current();
    Refetches() : DataService("Refetches") {}

    // Tells how the latest fetch for `holder` has ended; what was waiting for it is dropped.
    void Note(Object& holder, bool succeeded, std::function<void()> fetchAgain);

private:
    void Forget() override {
        waiting.clear();
        pauses.clear();
    }

    std::map<const Object*, TaskHandle> waiting;
    std::map<const Object*, Pauses> pauses;
};

}  // namespace MainGame
