#pragma once
#include "Town/Program.h"

namespace Town {

// Reads all content as the game will, and tells everything that is wrong in it. False if there is anything.
bool CheckContent(ProgramOptions options);

}  // namespace Town
