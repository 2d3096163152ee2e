#pragma once
#include <string>

#include "MainGame/MainGame.h"

namespace engine {
class Button;
}

namespace MainGame {

class CommandSlots;

// What becomes of the buttons beside the one that was pressed: those that would be refused meanwhile wait too.
enum class Alike { MayBePressed, WaitToo };

// The button shows that it was pressed: it is grey and has the sign of waiting after half a second, until it is known
// what has become of the command: a tap in between could pay twice. All other buttons of the same command are grey too,
// also on a screen that is opened meanwhile; so the screen can always be closed. Said once, in OnEnter, or each time
// that a row is bound; whether the button may be used at all stays with its own SetInteractable.
void WaitsFor(Button& button, CommandSlots& slots, const std::string& whom = "", Alike others = Alike::MayBePressed);

}  // namespace MainGame
