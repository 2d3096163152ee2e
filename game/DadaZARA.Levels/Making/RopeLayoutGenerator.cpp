/*
 * Tries out one generated level at a time and accepts it only if it survives as a file and can be
 * solved. TryAttempt hands over to RunAttempt, which builds a candidate, lets it settle in a
 * sandbox, captures it, checks the framing, replays its solution at two step rates and finally
 * looks for duplicates. Each stage refuses by throwing through Demand, and TryAttempt turns that
 * into the outcome's Failure. The Config is shared between attempts, as it carries the
 * fingerprints seen and the count of duplicates.
 */
#include "DadaZARA.Levels/Making/RopeLayoutGenerator.h"

#include <algorithm>
#include <deque>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Levels/Making/RopeGenerationSandbox.h"

namespace DadaZARA {

using engine::Format;
using engine::Task;
using engine::TaskOf;

// The same seed and attempt give the same sequence again. Each has its own multiplier, so seed 1
// with attempt 2 doesn't start like seed 2 with attempt 1. Going through uint32_t turns a negative
// seed into a defined value, -1 into 4294967295, and the unsigned sum may wrap.
RopeDeterministicRandom RopeDeterministicRandom::ForAttempt(int baseSeed, int attempt) {
    return RopeDeterministicRandom(engine::Random::Mix(0xD1B54A32D192ED03 +
                                                       static_cast<uint32_t>(baseSeed) * 0x9E3779B97F4A7C15 +
                                                       static_cast<uint32_t>(attempt) * 0xBF58476D1CE4E5B9));
}

// Both ends are included: for 2..5 the span is 4, so a draw of 10 gives 2 + 10 % 4 = 4. The span
// is worked out in 64 bits because the full int range would overflow an int. An empty or
// single-value range draws no number, which leaves the sequence where it was.
int RopeDeterministicRandom::RangeInt(int min, int max) {
    if (min >= max) return min;
    return static_cast<int>(min + NextUInt() % (int64_t{max} - min + 1));
}

std::string RopeGenerationResult::ReportLine() const {
    if (!Success) return Format("FAIL {0} attempts={1} reason={2}", Difficulty, Stats.Attempts, Failure);
    return Format("OK {0} ropes={1} attempts={2} hash={3} steps={4}", Difficulty, Layout.Ropes.size(), Stats.Attempts,
                  ContentHash, Solution.Steps.size());
}

namespace RopeLayoutGenerator {
namespace {

// Settle looks at the ropes every 12 ticks and judges the last 6 looks together.
constexpr int TicksPerSample = 12, Samples = 6;

std::vector<Vec3> AllParticles(const RopeWorld& world) {
    std::vector<Vec3> particles;
    for (const XpbdRope& rope : world.Ropes) particles.insert(particles.end(), rope.P.begin(), rope.P.end());
    return particles;
}

float LargestDisplacement(const std::vector<Vec3>& before, const std::vector<Vec3>& now) {
    // If the number of particles has changed, the two lists can't be compared; the largest float
    // makes sure that this never passes for stillness.
    if (before.size() != now.size()) return LargestFloat;
    float largest = 0;
    for (size_t i = 0; i < now.size(); ++i) largest = Max(largest, Length(now[i] - before[i]));
    return largest;
}

// Stillness alone is not enough, since a rope can hang still while overstretched. Segments may be
// at most 8% too long, and each handle that isn't hidden must have its pin within 0.002 of where
// it is wanted, measured horizontally.
bool IsInShape(const RopeWorld& world) {
    return world.judge.FrameLengthViolation <= 0.006f && world.judge.FrameMaxSegmentStretch <= 1.08f &&
           std::ranges::all_of(world.Handles, [](const RopeHandle& handle) {
               return handle.Hidden || Length(Horizontal(handle.Pin - handle.Desired)) <= 0.002f;
           });
}

// `otherwise` is a format whose {0} takes the joined errors, so each caller can name its own
// stage. Published mode is asked for here, whereas TryCapture has checked the layout only as a
// draft.
void DemandPublishable(const RopeLayoutV2& layout, const IBoard& board, std::string_view otherwise) {
    const auto report =
        layout.Validate(RopeLayoutValidationContext::ForGame(board, RopeLayoutValidationMode::Published));
    Demand(report.Ok(), otherwise, report.JoinedErrors());
}

// The outcome's layout becomes the sandbox's ropes as they are read back from their file.
void CaptureAsFile(const RopeGenerationSandbox& sandbox, RopeGenerationAttemptOutcome& outcome) {
    std::string error;
    auto captured = sandbox.TryCapture(outcome.Layout, error);
    Demand(captured.has_value(), "capture:{0}", error);
    const auto json = RopeLayoutV2Json::TrySerialize(*captured, RopeLayoutV2Json::Form::Pretty, error);
    Demand(json.has_value(), "serialize:{0}", error);
    DemandPublishable(*captured, *sandbox.World->Board(), "published-invalid:{0}");

    const auto read = RopeLayoutV2Json::TryDeserialize(*json, error);
    Demand(read.has_value(), "reparse:{0}", error);
    // TryCapture cleared the hash, so this relies on TrySerialize having filled it in for the
    // captured layout.
    Demand(read->ContentHash == captured->ContentHash, "reparse-hash-mismatch");
    DemandPublishable(*read, *sandbox.World->Board(), "reparsed-invalid:{0}");
    // From here on the outcome holds what was read, not what was captured, so the replays prove
    // the numbers that are in the file.
    outcome.Layout = *read;
    outcome.Json = *json;
    outcome.ContentHash = read->ContentHash;
}

// Replays the solution with steps of 1 / rate seconds. Success is demanded first, as the figures
// of a broken-off replay say little about quality. The rate goes into the code, as in
// "quality60:", but a wrong band reads "band:" at 60 and "band30:" at 30.
TaskOf<RopeSolutionReplayStats> Prove(const Config& config, std::shared_ptr<const IBoard> board,
                                      const RopeCandidate& candidate, int rate) {
    const RopeSolutionReplayStats stats =
        co_await Replay(board, candidate.Layout, candidate.Solution, {.Dt = 1 / static_cast<float>(rate)}, config);
    std::string error;
    Demand(stats.Success, "replay{0}:{1}", rate, stats.Failure);
    Demand(QualityPass(stats, candidate.Layout, config, error), "quality{0}:{1}", rate, error);
    Demand(BandMatches(stats.CompletedSteps, candidate.ExpectedBand, error), rate == 30 ? "band30:{0}" : "band:{0}",
           error);
    co_return stats;
}

// `outcome` is filled in stage by stage, so after a refusal it still holds whatever the earlier
// stages found.
Task RunAttempt(Config& config, std::shared_ptr<const IBoard> board, int attempt,
                RopeGenerationAttemptOutcome& outcome) {
    std::string error;
    auto random = RopeDeterministicRandom::ForAttempt(config.Seed, attempt);
    const auto candidate = BuildCandidate(config, *board, random, attempt, error);
    Demand(candidate.has_value(), "candidate:{0}", error);
    // Fills only the candidate part of the outcome. Prove later reads that same part, by then with
    // the settled layout next to the candidate's solution.
    static_cast<RopeCandidate&>(outcome) = *candidate;

    const auto sandbox = RopeGenerationSandbox::TryCreate(
        board, outcome.Layout, {.width = config.ReplayWidth, .height = config.ReplayHeight}, error);
    Demand(sandbox != nullptr, "prep-sandbox:{0}", error);
    const RopeSettleResult settled = co_await Settle(*sandbox->World, config);
    Demand(settled.Ok, "{0}", settled.Failure);
    outcome.StableSeconds = settled.StableSeconds;
    outcome.InitialPenetration = settled.Penetration;
    outcome.InitialCrowding = settled.Crowding;
    outcome.SettleTicks = settled.Ticks;
    Demand(settled.Penetration <= PenetrationLimit(config.Radius), "initial-penetration:{0:F4}", settled.Penetration);
    // Settle reports 72 ticks' worth of time, 1.2 s at steps of 1/60. This refuses only very short
    // steps: at 1/300 it comes to 0.24 s.
    Demand(settled.StableSeconds >= 0.25f, "initial-not-stable:{0:F2}s", settled.StableSeconds);

    CaptureAsFile(*sandbox, outcome);
    Demand(FramingOk(*sandbox, error), "framing:{0}", error);
    // The simulation's course depends on the length of its step, so the solution has to hold at
    // both rates. Each replay starts from the layout in a sandbox of its own.
    outcome.Replay60 = co_await Prove(config, board, outcome, 60);
    outcome.Replay30 = co_await Prove(config, board, outcome, 30);
    // Of the two replays the worse figure is kept: the smaller socket distance and the higher
    // lift.
    outcome.MinSocketPixels = Min(outcome.Replay60.MinSocketPixels, outcome.Replay30.MinSocketPixels);
    outcome.MaxLiftY = Max(outcome.Replay60.MaxLiftY, outcome.Replay30.MaxLiftY);

    outcome.Fingerprint = ComputeGeometryFingerprint(outcome.Layout);
    // insert both looks up and records. It comes after the replays, so a layout that failed them
    // doesn't block a later one with the same geometry. Without a set nothing counts as seen.
    const bool seen = config.SeenFingerprints && !config.SeenFingerprints->insert(outcome.Fingerprint).second;
    config.DuplicateRejections += seen;
    Demand(!seen, "duplicate-geometry:{0}", ShortHash(outcome.Fingerprint));
    outcome.Ok = true;
}

// Four decimals as a whole number: 0.3125 becomes 3125, and 0.0549999997 becomes 550. Tiny float
// differences thus mostly vanish from the fingerprint.
std::string Quantized(float value) {
    return std::to_string(std::llround(static_cast<double>(value) * 10000));
}

}  // namespace

bool ValidateConfig(const Config& config, std::string& error) {
    // Written as two comparisons that must both hold, so a NaN fails the range and is refused.
    const auto within = [](auto value, auto least, auto most) { return value >= least && value <= most; };
    // Worked out before the difficulty is checked, which does no harm: an unknown difficulty
    // simply gives 4 here and is refused below.
    const int requested = config.RequestedRopeCount, ropes = TemplateRopeCount(config.Difficulty);
    return Passes(error, [&] {
        Demand(within(config.Segments, MinSegments, MaxSegments), "segments 必须在 {0}..{1}", MinSegments, MaxSegments);
        Demand(config.Radius > 0.005f && config.Radius <= 0.2f, "radius 非法");
        Demand(config.MaxAttempts >= 1, "maxAttempts<1");
        Demand(config.SecondsBudget > 0 && config.SecondsBudget <= MaxSecondsBudget, "secondsBudget 必须在 (0,{0}]",
               MaxSecondsBudget);
        Demand(within(config.Curvature, 0.0f, 1.0f), "curvature 必须在 0..1");
        Demand(within(config.SettleDt, MinSettleDt, MaxSettleDt), "settleDt 必须在 {0}..{1}", MinSettleDt, MaxSettleDt);
        Demand(within(config.SettleMaxTicks, 30, MaxSettleTicks), "settleTicks 必须在 30..{0}", MaxSettleTicks);
        Demand(within(config.ReplayWidth, MinReplaySize, MaxReplaySize), "replayWidth 必须在 {0}..{1}", MinReplaySize,
               MaxReplaySize);
        Demand(within(config.ReplayHeight, MinReplaySize, MaxReplaySize), "replayHeight 必须在 {0}..{1}", MinReplaySize,
               MaxReplaySize);
        Demand(within(config.Difficulty, RopeGenerationDifficulty::Easy, RopeGenerationDifficulty::Hard),
               "difficulty 非法：{0}", static_cast<int>(config.Difficulty));
        Demand(within(requested, 0, MaxRopeCount), "requestedRopeCount 必须在 0..{0}", MaxRopeCount);
        // 0 leaves the count to the template, and other numbers must match it exactly. Easy with 2
        // ropes requested gives "rope-count-mismatch:requested=2 template=1".
        Demand(requested == 0 || requested == ropes, "rope-count-mismatch:requested={0} template={1}", requested,
               ropes);
    });
}

// The task holds its own share of the board, but only a reference to `config`, which must outlive
// it. Only refusals become a Failure; other exceptions go on to whoever awaits the task.
TaskOf<RopeGenerationAttemptOutcome> TryAttempt(Config& config, std::shared_ptr<const IBoard> board, int attempt) {
    RopeGenerationAttemptOutcome outcome;
    try {
        Demand(board != nullptr, "board-null");
        co_await RunAttempt(config, board, attempt, outcome);
    } catch (const Refusal& refusal) {
        outcome.Failure = refusal.what();
    }
    co_return outcome;
}

// Makes no attempt and fails at once with a fixed reason; the working way in is TryAttempt.
RopeGenerationResult Generate(const Config& config) {
    return {.Failure = "random-generation-retired", .Difficulty = std::string(BandOfDifficulty(config.Difficulty))};
}

// ---- Stages

TaskOf<RopeSettleResult> Settle(RopeWorld& world, const Config& config) {
    const float dt = config.SettleDt;
    std::deque<glm::vec3> samples;  // speed, penetration, crowding
    std::vector<Vec3> before = AllParticles(world);
    int ticks = 0;
    while (ticks < config.SettleMaxTicks) {
        if (config.IsCancelled && config.IsCancelled())
            co_return RopeSettleResult{.Failure = "cancelled", .Ticks = ticks};
        // One tick per engine frame, always of SettleDt, however long the frame itself took.
        co_await engine::NextFrame();
        world.TickContentReplay(dt);
        // The test uses the count before the increment, so looks come after ticks 1, 13, 25, 37,
        // 49 and 61. Six are needed, so SettleMaxTicks has to be at least 61 for a success.
        if (ticks++ % TicksPerSample != 0) continue;

        std::vector<Vec3> now = AllParticles(world);
        // Speed is the farthest any particle has moved, divided by the time of 12 ticks. At steps
        // of 1/60 that is 0.2 s, so the limit of 0.02 below allows a shift of 0.004.
        samples.emplace_back(LargestDisplacement(before, now) / (TicksPerSample * dt), world.judge.FramePenetration,
                             world.judge.FrameVisualOverlap);
        before = std::move(now);
        if (samples.size() > Samples) samples.pop_front();
        glm::vec3 worst(0);
        // Takes the maximum of each figure separately, so one restless look keeps the window from
        // passing until it drops out. The penetration and crowding returned are also the worst of
        // the window, not the latest.
        for (const glm::vec3 sample : samples) worst = glm::max(worst, sample);
        if (samples.size() == Samples && worst.x <= 0.02f && IsInShape(world))
            co_return RopeSettleResult{true, "", Samples * TicksPerSample * dt, worst.y, worst.z, ticks};
    }
    // The seconds here are all the time simulated, unlike in RunAttempt's refusal of the same
    // name, which gives the stable time.
    co_return RopeSettleResult{.Failure = Format("initial-not-stable:{0:F2}s", static_cast<float>(ticks) * dt),
                               .Ticks = ticks};
}

bool FramingOk(const RopeGenerationSandbox& sandbox, std::string& error) {
    constexpr float Margin = 8;
    return Passes(error, [&] {
        Demand(sandbox.World && sandbox.World->screen.Cam && sandbox.World->Board(), "no-camera-or-board");
        const RopeWorld& world = *sandbox.World;
        const engine::Box& pixels = world.screen.Cam->Pixels();
        for (const BoardSocket& socket : world.Board()->Sockets()) {
            // Each socket is checked at board level and at the height of a dragged handle. The
            // camera looks down in perspective, so a raised point appears farther from the middle
            // and may leave the picture when the socket itself doesn't.
            for (const float lift : {0.0f, world.Settings().DragLift + 0.1f}) {
                const auto seen = world.screen.Cam->ToScreen(world.binding.PlaceOf(socket) + Up * lift);
                Demand(seen.has_value(), "socket-behind-camera:{0}", socket.Id);
                // Testing both shifted corners keeps a square of 8 pixels to each side of the
                // point inside the picture.
                Demand(pixels.Contains(*seen - Margin) && pixels.Contains(*seen + Margin),
                       "socket-outside:{0}:{1:F0},{2:F0}", socket.Id, seen->x, seen->y);
            }
        }
    });
}

// The task refers to `layout`, `solution` and `config` while it waits for frames, so the caller
// must keep them until it is done. A sandbox that can't be built gives failed stats and no
// exception.
TaskOf<RopeSolutionReplayStats> Replay(std::shared_ptr<const IBoard> board, const RopeLayoutV2& layout,
                                       const RopeSolution& solution, RopeSolutionReplayOptions options,
                                       const Config& config, float attachmentDepth) {
    std::string error;
    const auto sandbox = RopeGenerationSandbox::TryCreate(board, layout,
                                                          {.autoRetract = true,
                                                           .width = config.ReplayWidth,
                                                           .height = config.ReplayHeight,
                                                           .attachmentDepth = attachmentDepth},
                                                          error);
    if (!sandbox) co_return RopeSolutionReplayStats{.Failure = "replay-sandbox:" + error};
    // Has to be set before Run, so that the crossings are measured from the first tick.
    sandbox->World->solver.MeasureResponsiveCrossings = true;
    RopeSolutionReplay replay(*sandbox->World, layout, solution, options);
    co_await replay.Run();
    co_return replay.Stats;
}

bool QualityPass(const RopeSolutionReplayStats& stats, const RopeLayoutV2& layout, const Config& config,
                 std::string& error) {
    // The reel keeps every rope stretched by this share, which is no error.
    constexpr float ReelStrain = 0.005f;
    float longest = 0;
    for (const RopeLayoutStrandV2& rope : layout.Ropes) longest = Max(longest, static_cast<float>(rope.RestLength()));
    const float radius = config.Radius, depth = PenetrationLimit(radius);
    // The allowance grows with the longest rope because of the reel's stretch. With radius 0.055
    // and a longest rope of 2 it is min(0.011, 0.01) + 0.005 * 2 = 0.02.
    const float length = Min(0.2f * radius, 0.01f) + ReelStrain * longest;
    const float crowding = Max(0.5f * radius, 0.02f);
    const float finger = RopePointerMath::ToPixels(RopePointerMath::PickDiameterUi.Default, {1080, 2160});
    return Passes(error, [&] {
        Demand(stats.MaxPenetration <= depth, "penetration={0:F4}>{1:F4}", stats.MaxPenetration, depth);
        Demand(stats.MaxLengthError <= length, "length={0:F4}>{1:F4}", stats.MaxLengthError, length);
        Demand(stats.MinSocketPixels >= finger, "hotzone-overlap:{0:F1}px<{1:F1}px", stats.MinSocketPixels, finger);
        Demand(stats.MaxCrowding <= crowding, "crowding={0:F3}>{1:F3}", stats.MaxCrowding, crowding);
        Demand(stats.MaxLiftY <= 40 * radius, "lift-too-high:{0:F3}", stats.MaxLiftY);
        // The count keeps a world without ropes from passing as one with all its ropes retracted.
        Demand(stats.AllRetracted && stats.RopeCountAtEnd > 0, "not-all-retracted");
    });
}

// 0 or 1 steps are easy, 2 or 3 medium, 4 and more hard. The template counts 1, 2 and 4 therefore
// land in their own bands when each rope takes one step. `error` is emptied on a match, so it can
// be reused between calls.
bool BandMatches(int completedSteps, std::string_view expectedBand, std::string& error) {
    const std::string_view band = completedSteps < 2 ? "easy" : completedSteps < 4 ? "medium" : "hard";
    error = band == expectedBand ? "" : Format("steps={0} actual={1} expected={2}", completedSteps, band, expectedBand);
    return error.empty();
}

// ---- Names and figures

std::string_view BandOfDifficulty(RopeGenerationDifficulty difficulty) {
    using enum RopeGenerationDifficulty;
    // Values other than Easy and Medium read as hard; it is ValidateConfig that refuses those
    // outside the enum's range.
    return difficulty == Easy ? "easy" : difficulty == Medium ? "medium" : "hard";
}

int TemplateRopeCount(RopeGenerationDifficulty difficulty) {
    using enum RopeGenerationDifficulty;
    return difficulty == Easy ? 1 : difficulty == Medium ? 2 : 4;
}

// 5% of the radius up to a fixed cap: 0.055 gives 0.00275 before the cap. A negative radius gives
// 0.
float PenetrationLimit(float radius) {
    return std::clamp(radius * 0.05f, 0.0f, AbsolutePenetrationLimit);
}

// The id comes from the inputs and not from the finished ropes, so it can be known before anything
// is simulated. Field order and number formats are part of it: changing them changes every id.
// Radii that agree to six decimals count as equal.
std::string ComputeLayoutId(const Config& config, const IBoard& board, int attempt, int ropeCount, int segments) {
    std::string text = Format("layout-v2|{0}|{1}|{2}|{3}|{4}|{5}|{6}|{7}|{8}|{9}|{10:F6}|{11:F6}|", board.BoardId(),
                              board.Revision(), board.GameplayHash(), RopeRules::Version, RopeRules::PhysicsProfile,
                              Version, config.Seed, attempt, ropeCount, segments, config.Radius, config.Curvature);
    std::vector<std::string> skins = config.SkinPool;
    // Sorted in a copy, so that the order in which the pool lists its skins doesn't matter.
    std::ranges::sort(skins, OrdinalLess);
    for (const std::string& skin : skins) text += skin + ",";
    return "gen:" + Sha256Hex(text.append("|band=").append(BandOfDifficulty(config.Difficulty))).substr(0, 24);
}

// Tells whether two layouts are the same puzzle: layout id, tints and skins stay out of the text.
// Ropes are sorted by their sockets in a copy, so their order in the layout doesn't count, but
// swapping a rope's start and end does.
std::string ComputeGeometryFingerprint(const RopeLayoutV2& layout) {
    std::vector<RopeLayoutStrandV2> ropes = layout.Ropes;
    std::ranges::stable_sort(
        ropes, OrdinalLess, [](const RopeLayoutStrandV2& rope) { return rope.StartSocketId + "|" + rope.EndSocketId; });
    std::string text = Format("ROPE-GEOMETRY-V1\nboard={0}@{1}\ngameplay={2}\nrules={3};physics={4}\n", layout.BoardId,
                              layout.BoardRevision, layout.GameplayHash, layout.RulesVersion, layout.PhysicsProfileId);
    for (const RopeLayoutStrandV2& rope : ropes) {
        text += Format("rope={0}->{1};seg={2};r={3}\n", rope.StartSocketId, rope.EndSocketId, rope.Segments,
                       Quantized(rope.Radius));
        std::string joints;
        for (const Vec3 joint : rope.Points)
            joints += Quantized(joint.x) + "," + Quantized(joint.y) + "," + Quantized(joint.z) + ";";
        if (!joints.empty()) text += "p=" + joints + "\n";
        text += "rest=";
        for (const float rest : RopeLayoutV2::ResolveRest(rope)) text += Quantized(rest) + ";";
        text += "\n";
    }
    return Sha256Hex(text);
}

// The steps, penetration and crowding are those of the replay at 60, while the socket distance is
// the smaller of both replays.
std::string BuildEvidence(const RopeGenerationAttemptOutcome& outcome) {
    const RopeSolutionReplayStats &fast = outcome.Replay60, &slow = outcome.Replay30;
    return Format("layoutHash={0}; rules=xpbd-rules-1; physics=xpbd-default-1; board={1}@{2}; stable={3:F2}s",
                  outcome.ContentHash, outcome.Layout.BoardId, outcome.Layout.BoardRevision, outcome.StableSeconds) +
           Format("; replay60={0}f/{1:F2}s; replay30={2}f/{3:F2}s; steps={4}", fast.Frames, fast.SimulatedSeconds,
                  slow.Frames, slow.SimulatedSeconds, fast.CompletedSteps) +
           Format("; pen={0:F4}; crowded={1:F4}; socketPx={2:F1}; dt60={3:F5}; dt30={4:F5}", fast.MaxPenetration,
                  fast.MaxCrowding, outcome.MinSocketPixels, 1.0 / 60, 1.0 / 30);
}

// The result points into the caller's text and must not outlive it. A text shorter than 12
// characters comes back whole.
std::string_view ShortHash(std::string_view hash) {
    return hash.substr(0, 12);
}

}  // namespace RopeLayoutGenerator
}  // namespace DadaZARA
