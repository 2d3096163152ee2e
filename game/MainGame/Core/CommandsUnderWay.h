#pragma once

namespace MainGame {

// Whether a service has sent a command and does not know yet what has become of it. Whoever would lead the player to a
// button waits: it may be the one that does not react.
bool IsAnyCommandUnderWay();

}  // namespace MainGame
