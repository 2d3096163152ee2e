#pragma once
#include <string>

#include "Town/Program.h"

namespace Town {

// Draws one screen with its sample data into a picture. False when there is no such screen, or it is broken.
bool Look(ProgramOptions options, const std::string& name, const std::string& file);
// Builds every screen and scene once. False when one of them is wrong, which is told with file and line.
bool CheckContent(ProgramOptions options);
void ListLooks(const std::string& content);

}  // namespace Town
