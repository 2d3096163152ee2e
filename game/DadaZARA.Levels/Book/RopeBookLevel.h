#pragma once
#include <memory>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "DadaZARA.Levels/Layout/RopeSolution.h"
#include "DadaZARA/Board/BoardSnapshot.h"

namespace DadaZARA {

// One of the game's own levels. content/ropes keeps it in a short form, in millimetres; the content build makes its
// layout document of that, and stops unless the document has the pinned hash, for which the level was proved.
//
//     <level number="1" columns="4" rows="5" attempt="0" gameplayHash="…" contentHash="…">
//       <rope from="m:-3:2" to="m:1:0" length="1412" tint="#F0694A">x y z of each joint between the ends</rope>
//       <move rope="r0" end="start" to="m:-1:4"/>
//     </level>
struct RopeBookLevel {
    static constexpr int Count = 100;  // of each venue: the pier has 1 to 100, the corner store 101 to 200
    static constexpr float RopeRadius = 0.055f, HandleRestHeight = 0.13f;
    static constexpr float AttachmentDepth = 0.075f;  // of the cups in which the game shows the handles

    int Number = 0;
    int Columns = 0, Rows = 0;
    int Attempt = 0;  // with the number, the seed from which it was made
    std::shared_ptr<const BoardSnapshot> Board;
    RopeLayoutV2 Layout;
    RopeSolution Solution;

    static int PlaceOf(int number) { return (number - 1) % Count + 1; }  // among its venue's levels

    // With its board and its names, and no rope yet.
    static RopeBookLevel Blank(int number, int columns, int rows);
    std::string DisplayName() const;

    static std::string FileName(int number);  // "007.xml"
    // Rounds the joints, spreads each rope's length evenly over its segments, and pins what comes of that.
    std::string ToXml() const;
    static std::optional<RopeBookLevel> TryRead(std::string_view xml, std::string& error);
};

}  // namespace DadaZARA
