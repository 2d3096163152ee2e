#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <set>

#include "DadaZARA.Levels/Making/RopeSolutionReplay.h"

namespace DadaZARA {

class RopeGenerationSandbox;

// The generator's draws. How many are taken, and in which order, is part of what a seed means.
class RopeDeterministicRandom {
public:
    explicit RopeDeterministicRandom(uint64_t seed) : stream(seed) {}
    // Each attempt has a stream of its own, and can be repeated alone.
    static RopeDeterministicRandom ForAttempt(int baseSeed, int attempt);

    uint32_t NextUInt() { return static_cast<uint32_t>(stream.Next()); }
    float NextFloat() { return static_cast<float>(NextUInt() >> 8) * 0x1p-24f; }
    // Neither draws when there is no choice. The second includes `max`.
    float Range(float min, float max) { return min >= max ? min : (max - min) * NextFloat() + min; }
    int RangeInt(int min, int max);
    bool Chance(float probability) { return NextFloat() < probability; }

private:
    engine::Random stream;
};

enum class RopeGenerationDifficulty { Easy, Medium, Hard };

struct RopeLayoutGeneratorConfig {
    int Seed = 1;
    int RequestedRopeCount = 0;  // 0: the template's
    RopeGenerationDifficulty Difficulty = RopeGenerationDifficulty::Easy;
    int Segments = 32;
    float Radius = 0.055f;
    float Curvature = 0.5f;  // 0 to 1: waviness and slack
    std::vector<std::string> SkinPool{""};
    int MaxAttempts = 24;
    float SecondsBudget = 60;
    int SettleMaxTicks = 900;
    float SettleDt = 1.0f / 60;
    int ReplayWidth = 1080, ReplayHeight = 2160;
    std::function<bool()> IsCancelled;
    std::shared_ptr<std::set<std::string>> SeenFingerprints;
    int DuplicateRejections = 0;
};

// A layout with the moves that untangle it.
struct RopeCandidate {
    RopeLayoutV2 Layout;
    RopeSolution Solution;
    std::string TemplateId, ExpectedBand;
};

struct RopeGenerationAttemptOutcome : RopeCandidate {
    bool Ok = false;
    std::string Failure;  // the stage, a colon, and its reason
    std::string Json, ContentHash, Fingerprint;
    float InitialPenetration = 0, InitialCrowding = 0, StableSeconds = 0;
    int SettleTicks = 0;
    RopeSolutionReplayStats Replay60, Replay30;
    float MinSocketPixels = LargestFloat, MaxLiftY = 0;
};

struct RopeSettleResult {
    bool Ok = false;
    std::string Failure;
    float StableSeconds = 0, Penetration = 0, Crowding = 0;
    int Ticks = 0;
};

struct RopeGenerationStats {
    int Attempts = 0, SettleTicks = 0;
    float StableSeconds = 0, InitialPenetration = 0, InitialCrowding = 0;
    float ReplayPenetration = 0, ReplayCrowding = 0, MaxLengthError = 0;
    int DuplicateRejections = 0;
    float MinSocketPixels = LargestFloat, MaxLiftY = 0;
    int ReplayFrames60 = 0, ReplayFrames30 = 0;
    float ReplaySeconds60 = 0, ReplaySeconds30 = 0, WallSeconds = 0;
    std::string Evidence;
};

struct RopeGenerationResult {
    bool Success = false;
    std::string Failure, Difficulty, TemplateId;
    RopeLayoutV2 Layout;
    RopeSolution Solution;
    std::string Json, ContentHash, Fingerprint, SolutionRef;
    std::vector<std::string> AttemptFailures;
    RopeGenerationStats Stats;

    std::string ReportLine() const;
};

// Makes a puzzle from a seed and proves it: one rope, a crossed pair or two of them are laid out, settled, written and
// read back, and solved at 60 and at 30 frames a second. For content tools; the game never generates. Tasks take a
// tick a frame, and what they are given by reference must outlive them.
namespace RopeLayoutGenerator {

using Config = RopeLayoutGeneratorConfig;

inline constexpr std::string_view Version = "rope-gen-d1";
inline constexpr int MinSegments = 24, MaxSegments = 40, MaxRopeCount = 4;
inline constexpr int MinReplaySize = 64, MaxReplaySize = 8192, MaxSettleTicks = 100000;
inline constexpr float MaxSecondsBudget = 3600, MinSettleDt = 0.0001f, MaxSettleDt = 0.5f;
inline constexpr float AbsolutePenetrationLimit = 0.002f;

bool ValidateConfig(const Config& config, std::string& error);
engine::TaskOf<RopeGenerationAttemptOutcome> TryAttempt(Config& config, std::shared_ptr<const IBoard> board,
                                                        int attempt);
// Batches are retired: this fails at once.
RopeGenerationResult Generate(const Config& config);

// ---- The stages of an attempt
std::optional<RopeCandidate> BuildCandidate(const Config& config, const IBoard& board, RopeDeterministicRandom& random,
                                            int attempt, std::string& error);
// Until no particle has moved for 72 ticks.
engine::TaskOf<RopeSettleResult> Settle(RopeWorld& world, const Config& config);
bool FramingOk(const RopeGenerationSandbox& sandbox, std::string& error);
// In a fresh world, whose handles reach `attachmentDepth` down.
engine::TaskOf<RopeSolutionReplayStats> Replay(std::shared_ptr<const IBoard> board, const RopeLayoutV2& layout,
                                               const RopeSolution& solution, RopeSolutionReplayOptions options,
                                               const Config& config, float attachmentDepth = 0);
bool QualityPass(const RopeSolutionReplayStats& stats, const RopeLayoutV2& layout, const Config& config,
                 std::string& error);
bool BandMatches(int completedSteps, std::string_view expectedBand, std::string& error);

// ---- Ropes
struct Curve {
    int segments = 0;
    float lateral = 0, bump = 0, sag = 0, phase = 0, clearance = 0;
};
std::vector<Vec3> BuildCurve(const IBoard& board, const BoardSocket& start, const BoardSocket& end, Curve curve,
                             RopeDeterministicRandom& random);
// Its material is its path and the slack.
RopeLayoutStrandV2 NewStrand(std::string id, const BoardSocket& start, const BoardSocket& end, std::vector<Vec3> joints,
                             float radius, float slack);

// ---- Names and figures
std::string_view BandOfDifficulty(RopeGenerationDifficulty difficulty);
int TemplateRopeCount(RopeGenerationDifficulty difficulty);
float PenetrationLimit(float radius);
std::string ComputeLayoutId(const Config& config, const IBoard& board, int attempt, int ropeCount, int segments);
// The same for two layouts whose ropes lie alike, whatever they are called and in whichever order they come.
std::string ComputeGeometryFingerprint(const RopeLayoutV2& layout);
std::string BuildEvidence(const RopeGenerationAttemptOutcome& outcome);
std::string_view ShortHash(std::string_view hash);

}  // namespace RopeLayoutGenerator
}  // namespace DadaZARA
