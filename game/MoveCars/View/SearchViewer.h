#pragma once
#include "core/Task.h"

namespace MoveCars {

class DrawBoard;

// For developers: searches a way out of the board, then shows each step of the search on the real cars. A press leads
// to the next one, and the last puts the cars back.
engine::Task ShowSearch(DrawBoard& board);

}  // namespace MoveCars
