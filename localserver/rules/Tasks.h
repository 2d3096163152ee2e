#pragma once
#include "localserver/rules/Rules.h"

// The main line, as those see it who lead a player along.
namespace localserver {

std::vector<const Row*> MainLine(const World& world);  // in order

// Under this name his counts have the tasks that he has claimed. It goes by their code, so that nothing pays again when
// the line has another order.
std::string ClaimOf(const Row& task);
const Row* NextTask(const World& world, const Player& player, Count sortOrder);  // unclaimed, from there on; or none

const Task& OpenTask(World& world, Player& player, const Row& row);

}  // namespace localserver
