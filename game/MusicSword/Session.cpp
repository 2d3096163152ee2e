#include "MiniGames/Session/SessionController.h"
#include "MusicSword/MusicSwordManager.h"

namespace MusicSword {

// How a round of the gym is paid for. Only its scene names this class.
class MusicSwordSessionController : public MiniGameSessionController {
public:
    MusicSwordSessionController() : MiniGameSessionController({.venue = "健身房", .playsFirstMeets = false}) {}
    DESCRIBE(MusicSwordSessionController, MiniGameSessionController)
};

REGISTER(MusicSwordSessionController)

}  // namespace MusicSword
