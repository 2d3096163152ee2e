#pragma once
#include <array>
#include <string>
#include <vector>

#include "core/Component.h"
#include "core/reflection/Template.h"

namespace MainGame {

// Whether the rings of honour show, and which.
namespace MePanelHonorRing {

inline constexpr int32_t RingColorCount = 5, MinWorldLevel = 9;
using Counts = std::array<int32_t, RingColorCount>;  // white, yellow, purple, black, red; below 0 counts as 0

struct Standing {
    bool profileReady = false;
    int32_t serverWorldLevel = 0;
    bool bagLoaded = false, hasTicket = false;
};

struct Evaluation {
    bool Show = false;
    std::string Reason;  // of a refusal; none without rings
    int64_t Total = 0;
    int32_t GroupNumber = -1;  // how many circles show
    bool TruncatedToGroupCount = false;
};

int64_t Sum(const Counts& counts);
bool IsUnlocked(const Standing& standing, std::string& reason);
Evaluation Evaluate(const Counts& counts, int32_t groupCount, const Standing& standing);
// The colour of each circle, as an index into the counts; no more than `most`.
std::vector<int32_t> BuildColorSegments(const Counts& counts, int32_t most);

}  // namespace MePanelHonorRing

// The row of rings on a profile; its node is hidden when there are none to show.
class HonorRingView : public engine::Component {
public:
    static constexpr bool HasRectangle = true;

    void ApplyHonorState();  // the player's own
    void ApplyVisitorHonorRing(int32_t ringCount) { Show({ringCount}); }

    DESCRIBE(HonorRingView, Component, honorCirclesRoot, circlePrefab, ringSprites, groupCount)

private:
    void Show(const MePanelHonorRing::Counts& counts);

    engine::Ref<engine::Node> honorCirclesRoot;
    engine::TemplateRef circlePrefab;
    std::vector<std::string> ringSprites;  // by colour
    int32_t groupCount = 9;                // the most circles
};

}  // namespace MainGame
