#pragma once
#include <cstdint>
#include <string>

// A world in words and numbers, for developers.
namespace DadaZARA {

class RopeWorld;
struct RopeHandle;

std::string DumpState(RopeWorld& world);
std::string DumpHandles(const RopeWorld& world);
// Where the judge has just found the deepest contact. Written over `text`, since it happens in the middle of play.
void DescribePenetration(std::string& text, const RopeWorld& world);
// One line about the drag that is ending.
std::string DragReport(const RopeWorld& world, const RopeHandle& handle);
// Of every bit of every particle's position: two runs that agree in it moved alike.
uint64_t HashPositions(const RopeWorld& world);

}  // namespace DadaZARA
