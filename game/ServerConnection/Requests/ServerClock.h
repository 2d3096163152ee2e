#pragma once
#include <cstdint>

#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

namespace ReZazerove {

// What the game server's clock shows, for whatever the server dates: the end of a life, the day of a free ticket. Many
// a phone's own clock has been set by hand. Until the first answer it is believed all the same.
class ServerClock {
public:
    static ServerClock& Current();

    int64_t UtcNow() const;                                    // milliseconds since 1970
    int64_t Ahead() const { return ahead; }                    // of the phone's
    int64_t MillisecondsUntil(int64_t utcMilliseconds) const;  // 0 once it is past
    // An answer's "time": a date with its zone, or seconds or milliseconds since 1970. Anything else tells nothing.
    // `askedAt` is by the phone's clock.
    void Hear(const Json& time, int64_t askedAt);

private:
    int64_t ahead = 0;
};

}  // namespace ReZazerove
