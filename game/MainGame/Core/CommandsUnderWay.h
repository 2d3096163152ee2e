#pragma once

namespace MainGame {

// Whether a service has sent a command and has not told yet what has become of it. Whoever would lead the player to a
// button waits: it may be the one that does not react, or lead him on before he has seen his reward.
bool IsAnyCommandUnderWay();

}  // namespace MainGame
