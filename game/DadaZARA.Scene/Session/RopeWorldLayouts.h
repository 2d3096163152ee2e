#pragma once
#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"

namespace DadaZARA {

class RopeTubeRenderer;
class RopeWorld;
struct RopeSkinCatalog;

// From a layout into a world that is seen, and back. What cannot be done throws a Refusal.
namespace RopeWorldLayouts {

// With its handles and its skin, and compared with the strand. False if it names a skin that there is not.
bool AddStrand(RopeWorld& world, const RopeLayoutStrandV2& strand, const RopeSkinCatalog* skins);
// No id, or "default", is the catalog's default. False if the tube has had to fall back from the one that was named.
bool Dress(RopeTubeRenderer& tube, const RopeSkinCatalog* skins, const std::string& skinId);
RopeTubeRenderer* TubeOf(const RopeWorld& world, int rope);  // none if there is no such

// Brings the layout that a world was built from up to date.
void CaptureWarmedLayout(const RopeWorld& world, RopeLayoutV2& layout);
// A new layout of a world at rest. `applied` is the one that it was built from, whose ids the ropes keep.
RopeLayoutV2 Capture(RopeWorld& world, const RopeLayoutV2& applied);
// The same ropes, not moved by a hair, on another board. `oldBoard` may be none.
RopeLayoutV2 RetainOnBoard(const RopeLayoutV2& source, const IBoard* oldBoard, const IBoard& newBoard);

// Pins a changed layout to the board and to the game's rules. `complaint` has a {0} for what is wrong with it.
void Seal(RopeLayoutV2& layout, const IBoard& board, std::string_view complaint);

}  // namespace RopeWorldLayouts
}  // namespace DadaZARA
