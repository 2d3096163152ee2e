#pragma once
#include "MainGame/Core/Command.h"

// What has become of a command whose answer was lost? DataService does what these rules say, until it is known:
//
//     Send ──┬─ yes or no ───────────────────────► Answered, or Checked when an earlier try may have worked
//       ▲    └─ no answer ──► Wait ──┬─► Look ──┬─ it has happened ──► Happened
//       │                       ▲    │          ├─ not yet ──────────► Wait
//       ├───── it does no harm ─│────┘          ├─ it never arrived ─► GiveUp
//       └───────────────────────│───────────────┘ or Send
//                               └─ a look that fails
namespace MainGame {

enum class Next {
    Send,
    Wait,      // longer each time
    Look,      // at the player's state
    Answered,  // as the server has said last
    Checked,   // the same, unless the state shows that it has happened
    Happened,
    GiveUp,
};

// What the last try has brought.
enum class Said { Nothing, Yes, No };

// What is known of a command that has been sent.
struct Doubt {
    Said said = Said::Nothing;
    bool wasLost = false;     // a try has left and had no answer: the server may have acted
    double lostSeconds = 0;   // since then
    double knownSeconds = 0;  // since the server may first have heard of it
};

// Until then, what the state does not show may still be on its way.
constexpr double LateSeconds = 3;

Next AfterAnswer(const Doubt& doubt, const IfLost& ifLost);
Next AfterWait(const Doubt& doubt, const IfLost& ifLost);
Next AfterLook(const Doubt& doubt, const IfLost& ifLost, bool hasHappened);

}  // namespace MainGame
