#pragma once
#include "DadaZARA/World/RopeWorld.h"

// What an editor's finger meets on the board. Points are pixels from the lower left; `unit` is the pixels of one
// logical unit.
namespace DadaZARA::RopeBoardPicking {

bool IsFree(const RopeWorld& world, const BoardSocket& socket);  // locked ones too
const BoardSocket* PickSocket(const RopeWorld& world, Vec2 point, float unit);
std::vector<int> RopesAt(const RopeWorld& world, Vec2 point, float unit);  // the nearest first

}  // namespace DadaZARA::RopeBoardPicking
