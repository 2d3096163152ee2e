#pragma once
#include "localserver/rules/Rules.h"

// The main line, as those see it who lead a player along.
namespace localserver {

std::vector<const Row*> MainLine(const World& world);  // in order

// Under this name his counts have the tasks that he has claimed. It goes by their code, so that nothing pays again when
// the line has another order.
std::string ClaimOf(const Row& task);

// His place in the line: behind the task that leaves the fewest on the wrong side of him. Unless the line was edited,
// that is the last that he has claimed.
Count Reached(const World& world, const Player& player);

// What he has not claimed from that place on, then what an edit has put before it; none when he has claimed all.
const Row* NextTask(const World& world, const Player& player, Count place);

// His place while this task is open, which an edit may have put before what he has claimed.
Count PlaceWith(const World& world, const Player& player, const Row& open);

// What already counts for a task when it opens, up to its target; nothing for one that counts from its own beginning.
Count HappenedBefore(const Player& player, const Row& task);

// `place` is 0 for a task of the day. In the main line no two tasks in a row have the same: the game hangs on them.
const Task& OpenTask(World& world, Player& player, const Row& row, Count place);

}  // namespace localserver
