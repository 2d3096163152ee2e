#pragma once

#include "localserver/World.h"

namespace localserver {

// The state outlives an edit of the tables. Before anybody is served, this leads every player from what the tables no
// longer have to the nearest that they do.
void FollowTables(World& world);
void FollowTables(World& world, Player& player);  // one who comes from a saved archive

}  // namespace localserver
