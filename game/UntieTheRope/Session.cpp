#include "MiniGames/Session/SessionController.h"
#include "UntieTheRope/RopeGameFlow.h"

namespace UntieTheRope {

// How a round of the corner store is paid for. Only its scene names this class.
class JieShengZiSessionController : public MiniGames::MiniGameSessionController {
public:
    JieShengZiSessionController()
        : MiniGameSessionController({.venue = "便利店", .highestLevel = RopeGameFlow::MaxLevel}) {}
    DESCRIBE(JieShengZiSessionController, MiniGameSessionController)
};

REGISTER(JieShengZiSessionController)

}  // namespace UntieTheRope
