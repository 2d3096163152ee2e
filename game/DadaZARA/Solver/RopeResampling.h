#pragma once
#include <cstdint>
#include <span>

#include "DadaZARA/Solver/XpbdRope.h"

// Other particles for the same shape and rest length. Only between substeps; RopeSampling decides when.
namespace DadaZARA::RopeResampling {

inline constexpr float kMaxSpanSegments = 3, kMaxSpanRadii = 2.6f;  // the longer of the two limits a merged segment
inline constexpr float kLooseToleranceRadii = 0.05f, kStrictTolerance = 0.00025f;  // how far a merge may cut corners
inline constexpr float kMinTurnCosine = 0.9703f;                                   // 14°
inline constexpr int kMaxBatch = 16;

float SamplingMergeTolerance(const XpbdRope& rope);
float AdaptiveMaxSpan(const XpbdRope& rope);
bool NeedsInitialSamplingMerge(const XpbdRope& rope);

enum class Merge { First, Repeat };  // a first merge is loose and happens once; repeated ones are strict
// Merges straight runs into single segments and returns how many particles went. The first three segments, the last
// two and protected particles (a flag each) stay.
int SimplifyStraightSampling(XpbdRope& rope, std::span<const uint8_t> protectedPoints, Merge merge);
// Whether the particles between these two lie on their straight line, now and at the start of the substep.
bool SpanAcceptable(const XpbdRope& rope, int first, int end, float tolerance);

// Into how many pieces this segment would be split; 1 for one of ordinary length.
int ContactSamplingPieces(const XpbdRope& rope, int edge);
// Splits each segment into so many pieces and returns how many particles came.
int RefineContactSampling(XpbdRope& rope, std::span<const int> pieces);

// Gives a rope with far more segments than its length needs 16 to 96 equal ones.
void CompactResponsiveSampling(XpbdRope& rope);

}  // namespace DadaZARA::RopeResampling
