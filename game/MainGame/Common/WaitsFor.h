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

// The button shows that it was pressed: it is grey while the player waits for the answer, has the sign of waiting after
// half a second, and is free again when it is known what has become of the command, or after 15 s. All other buttons of
// the same command are grey too, also on a screen that is opened meanwhile. Said once, in OnEnter, or each time that a
// row is bound; whether the button may be used at all stays with its own SetInteractable.
void WaitsFor(Button& button, CommandSlots& slots, const std::string& whom = "", Alike others = Alike::MayBePressed);

}  // namespace MainGame
