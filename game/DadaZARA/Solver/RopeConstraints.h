#pragma once
#include <array>
#include <optional>

#include "DadaZARA/Solver/XpbdRope.h"

// What holds one rope together between its prediction and its finish. Each of these corrects positions in place, one
// constraint after the other, so their order is part of the result. They touch nothing but their rope.
namespace DadaZARA::RopeConstraints {

// What the world asks of every rope in one pass.
struct Pass {
    float h = 0, Floor = 0;
    bool LongRange = false, AllStrides = false, Reverse = false;
    bool Tighten = false;
    float ReelStep = 0;  // the most that tightening may move a particle
    const XpbdRope* Driven = nullptr;
    int DrivenEnd = -1;     // the particle that its handle holds
    float DrivenLimit = 0;  // the length that it may reach in this move
};
// Long range, turn limit, length, stretch, floor. True when the driven end was pulled back by its rope's length.
bool SolveStrandPass(XpbdRope& rope, const Pass& pass);

// Neighbours keep their rest distance.
void SolveStretch(XpbdRope& rope, float h, bool reverse);
// No segment is longer than `most` times its rest length: neighbours are pulled together just so far.
void LimitStretch(XpbdRope& rope, float most);
// Particles 4, 8 … 128 apart are no farther from one another than the rope between them is long. This carries a pull
// along the whole rope in one pass, where stretch alone would need as many as there are segments.
void SolveLongRange(XpbdRope& rope, float h, bool allStrides);
// A rope that touches something bends by 60° at most from one segment to the next, or it would fold around it.
void SolveTurnLimit(XpbdRope& rope);
std::optional<std::array<Vec3, 3>> TurnCorrection(const Vec3* points, const float* weights, float radius);
void SolveFloor(XpbdRope& rope, float floorY);

// The path's length; ProjectLength works on the segments as they were measured here.
float MeasureProjectionSpans(XpbdRope& rope);
struct LengthLimit {
    float limit;
    int movingEnd = -1;  // a pinned particle that gives way all the same, horizontally
    float floorY = -LargestFloat;
    float maxCorrection;            // for any one particle
    float maxScale = LargestFloat;  // metres for each radian of a kink
};
// One linearised step that shortens a path of `length` towards the limit. False when nothing moved.
bool ProjectLength(XpbdRope& rope, float length, const LengthLimit& limit);
// The same for the present length and nothing else. No world uses it.
void SolveLengthLimit(XpbdRope& rope, float limit);

}  // namespace DadaZARA::RopeConstraints
