// The generator's shapes, before they have settled. In a crossed pair B arches over A, and three moves part them:
//
//                 B₁      T2
//                 │
//     A₀ ─────────│── T1 ─ A₁          A₁ → T1,  B₁ → T2,  B₀ → T3
//                 │
//                 B₀      T3
#include <algorithm>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Levels/Making/RopeLayoutGenerator.h"
#include "DadaZARA/Board/RopeBoardHash.h"
#include "core/maths/Maths.h"

namespace DadaZARA::RopeLayoutGenerator {

using engine::Format;

namespace {

// Ropes along x reach from -1.25 to 1.25, so a board must have sockets at just these places.
constexpr float Pi = 3.1415927f, HalfSpan = 1.25f;

float Sin(float angle) {
    return static_cast<float>(engine::Maths::Sin(angle));
}

std::string PickSkin(const std::vector<std::string>& pool, RopeDeterministicRandom& random) {
    // A pool of one skin takes no draw and a larger one takes one, so growing the pool from one
    // skin to two shifts every draw after it.
    return pool.empty() ? "" : pool[random.RangeInt(0, static_cast<int>(pool.size()) - 1)];
}

// Lays out one candidate. The constructor draws what all its ropes share, and Build adds the
// template's ropes and steps, then the names that depend on them. The order of draws is fixed by
// the order of statements, so moving a line that draws changes the puzzle of every seed.
class CandidateBuilder {
public:
    CandidateBuilder(const Config& config, const IBoard& board, RopeDeterministicRandom& random)
        : config(config), board(board), random(random) {
        const float curvature = Clamp01(config.Curvature);
        // 32 segments become 30 to 34, while 40 can go down to 38 but not above MaxSegments. The
        // sum is made in 64 bits so that a huge setting is clamped and does not overflow.
        segments = static_cast<int>(
            std::clamp<int64_t>(int64_t{config.Segments} + random.RangeInt(-2, 2), MinSegments, MaxSegments));
        mirror = random.Chance(0.5f) ? 1 : -1;
        // At a curvature of 0.5 the sideways swing is 0.09 times the draw, 0.054 to 0.1125, and
        // the slack 0.085 times its own, 0.051 to 0.1105.
        lateral = (0.02f + 0.14f * curvature) * random.Range(0.6f, 1.25f);
        slack = (0.01f + 0.14999999f * curvature) * random.Range(0.6f, 1.3f);
        skin = PickSkin(config.SkinPool, random);
    }

    // Can be called on a temporary only, since it moves the candidate out at the end.
    RopeCandidate Build(int attempt) && {
        AddTemplate();
        RopeLayoutV2& layout = made.Layout;
        layout.LayoutId = ComputeLayoutId(config, board, attempt, TemplateRopeCount(config.Difficulty), segments);
        layout.Revision = 1;
        layout.PinTo(board);
        layout.GeneratorVersion = Version;
        layout.RulesVersion = RopeRules::Version;
        layout.PhysicsProfileId = RopeRules::PhysicsProfile;
        layout.DifficultyBand = made.Solution.Difficulty = made.ExpectedBand = BandOfDifficulty(config.Difficulty);
        // Swaps the first four characters of the layout's id for the solution's prefix, so the
        // layout's id has to be set before this line.
        layout.SolutionRef = made.Solution.SolutionId = "sol:" + layout.LayoutId.substr(4);
        made.Solution.TemplateId = made.TemplateId;

        const RopeLayoutReport report = layout.ValidateAsDraft(board);
        // A refused Demand ends the build, and TryMake in BuildCandidate turns it into the error
        // text.
        Demand(report.Ok(), "nominal-invalid:{0}", report.JoinedErrors());
        return std::move(made);
    }

private:
    void AddTemplate() {
        if (config.Difficulty == RopeGenerationDifficulty::Easy) {
            made.TemplateId = "easy-single";
            AddSingle();
        } else if (config.Difficulty == RopeGenerationDifficulty::Medium) {
            made.TemplateId = "medium-cross";
            AddCrossPair(0);
        } else {
            made.TemplateId = "hard-double-cross";
            // At a spacing of 0.625 the pairs are centred at -1.25 and 1.25. One uses the rows
            // -1.875 to -0.625 and the other 0.625 to 1.875, so they share no socket and the
            // middle row stays free.
            AddCrossPair(-2 * board.ReferenceSpacing());
            AddCrossPair(2 * board.ReferenceSpacing());
        }
    }

    // Adds no steps, as a lone rope has nothing to be parted from. The mirror swaps which end is
    // the start; the two sockets stay the same.
    void AddSingle() {
        const BoardSocket *start = TrySocketAt(-HalfSpan * mirror, 0), *end = TrySocketAt(HalfSpan * mirror, 0);
        Demand(start && end, "easy-missing-endpoints-board");
        // The sag is what fits between the resting height and the floor, at most 0.06. With a
        // radius of 0.055 that most is reached from a resting height of 0.118 upwards.
        const float sag = Min(board.HandleRestHeight() - config.Radius - 0.003f, 0.06f);
        AddStrand(*start, *end,
                  Joints(*start, *end, {.lateral = lateral * 0.8f, .sag = sag, .phase = random.Range(0, 0.35f)}));
    }

    // For z = 0, a spacing of 0.625 and no mirroring, A runs from (-1.25, 0) to (1.25, 0) and B
    // from (0, -0.625) to (0, 0.625). The targets are (0.625, 0), (1.25, 0.625) and (1.25,
    // -0.625).
    void AddCrossPair(float z) {
        const float s = board.ReferenceSpacing(), side = HalfSpan * mirror;
        const BoardSocket* const sockets[] = {TrySocketAt(-side, z), TrySocketAt(side, z),  TrySocketAt(0, z - s),
                                              TrySocketAt(0, z + s), TargetAt(side / 2, z), TargetAt(side, z + s),
                                              TargetAt(side, z - s)};
        const auto& [aStart, aEnd, bottom, top, first, second, third] = sockets;
        // Must come before the next check, which follows the pointers.
        Demand(std::ranges::count(sockets, nullptr) == 0, "cross-pair-missing-sockets:zc={0:F3}", z);
        // The three ends that will be moved. A's start stays where it is, so its kind does not
        // matter here.
        Demand(aEnd->IsPlacementCandidate() && top->IsPlacementCandidate() && bottom->IsPlacementCandidate(),
               "cross-pair-locked-move-target:zc={0:F3}", z);
        std::set<const BoardSocket*> taken;
        for (const BoardSocket* socket : sockets)
            Demand(taken.insert(socket).second, "cross-pair-socket-collision:{0}", socket->Id);

        auto under = Joints(*aStart, *aEnd, {.lateral = lateral, .phase = random.Range(0, 0.4f)});
        // Two ropes touch when their centres are a diameter apart, 0.11 at a radius of 0.055. The
        // bump is 0.1111 to 0.1133, and the 0.998 that BuildCurve may scale it by still leaves B's
        // middle more than a diameter above the height at which A lies.
        const float bump = 2 * config.Radius * random.Range(1.01f, 1.03f);
        auto over = Joints(*bottom, *top, {.lateral = lateral * 0.5f, .bump = bump, .phase = random.Range(0, 0.4f)});
        // A is added before B, which settles both their ids and the order in which their tints are
        // drawn.
        const std::string a = AddStrand(*aStart, *aEnd, std::move(under)),
                          b = AddStrand(*bottom, *top, std::move(over));
        auto& steps = made.Solution.Steps;
        // The first move shortens A to x = 0.625. B can then stand at x = 1.25, beyond A's end,
        // where its own two moves take it, the top end first.
        steps.insert(steps.end(), {{a, false, first->Id}, {b, false, second->Id}, {b, true, third->Id}});
    }

    // Fills in what is the same for all ropes, so the templates name only the shape.
    std::vector<Vec3> Joints(const BoardSocket& start, const BoardSocket& end, Curve curve) {
        curve.segments = segments;
        curve.clearance = config.Radius;
        return BuildCurve(board, start, end, curve, random);
    }

    // Gives its id.
    std::string AddStrand(const BoardSocket& start, const BoardSocket& end, std::vector<Vec3> joints) {
        const size_t index = made.Layout.Ropes.size();
        RopeLayoutStrandV2& strand = made.Layout.Ropes.emplace_back(
            NewStrand(Format("r{0}", index), start, end, std::move(joints), config.Radius, slack));
        strand.SkinId = skin;
        strand.Tint = BodyTint(index);
        // Returned as a copy, because the next rope may make the vector move its strands.
        return strand.RopeId;
    }

    glm::vec4 BodyTint(size_t index) {
        // Steps of 0.19 with a spread of 0.08 keep four ropes apart: 0 to 0.08, 0.19 to 0.27, 0.38
        // to 0.46 and 0.57 to 0.65.
        const float hue = glm::fract(0.19f * static_cast<float>(index) + random.Range(0, 0.08f));
        return {engine::Maths::HsvToRgb({hue, 0.55f, 0.92f}), 1};
    }

    // Matches within 0.001 on each axis and gives the first fitting socket in the board's order,
    // or null.
    const BoardSocket* TrySocketAt(float x, float z, bool (*fits)(BoardSocketKind) = RopeBoardHash::IsKnownKind) const {
        for (const BoardSocket& socket : board.Sockets())
            if (fits(socket.Kind) && std::abs(socket.X - x) <= 0.001f && std::abs(socket.Z - z) <= 0.001f)
                return &socket;
        return nullptr;
    }
    const BoardSocket* TargetAt(float x, float z) const {
        return TrySocketAt(x, z, [](BoardSocketKind kind) { return kind == BoardSocketKind::Normal; });
    }

    const Config& config;
    const IBoard& board;
    RopeDeterministicRandom& random;
    int segments;
    float mirror, lateral, slack;
    std::string skin;
    RopeCandidate made;
};

}  // namespace

std::optional<RopeCandidate> BuildCandidate(const Config& config, const IBoard& board, RopeDeterministicRandom& random,
                                            int attempt, std::string& error) {
    return TryMake(error, [&] {
        const int ropes = TemplateRopeCount(config.Difficulty);
        // Compared before the builder draws anything. Zero or less accepts the template's count; 3
        // with Easy gives requested=3 template=1.
        Demand(config.RequestedRopeCount <= 0 || config.RequestedRopeCount == ropes,
               "rope-count-mismatch:requested={0} template={1}", config.RequestedRopeCount, ropes);
        return CandidateBuilder(config, board, random).Build(attempt);
    });
}

// Takes four draws whatever the shape, even when bump or sag is 0, so a change of shape does not
// shift later draws.
std::vector<Vec3> BuildCurve(const IBoard& board, const BoardSocket& start, const BoardSocket& end, Curve curve,
                             RopeDeterministicRandom& random) {
    const float height = board.HandleRestHeight(), lowest = board.FloorY() + Max(curve.clearance, 0.001f) + 0.0005f;
    const Vec3 from(start.X, height, start.Z), to(end.X, height, end.Z), way = to - from;
    // Ends less than 0.001 apart have no usable direction, and the x axis stands in to avoid a
    // division by zero.
    const Vec3 direction = Squared(way) < 0.000001f ? Vec3(1, 0, 0) : way / Length(way);
    const float amplitude = random.Range(0.75f, 1.25f) * curve.lateral;
    const float rise = random.Range(0.998f, 1.002f) * curve.bump;
    const float vertical = rise - random.Range(0.7f, 1.15f) * curve.sag;
    const float waves = random.Range(1, 1.6f);

    std::vector<Vec3> joints{from};
    // The first and last joints are set outside the loop, exactly at the sockets, so 32 segments
    // give 33 joints.
    for (int i = 1; i < curve.segments; ++i) {
        // The envelope is 0 at both ends and 1 in the middle, so waves, bump and sag fade out
        // towards the handles.
        const float along = static_cast<float>(i) / static_cast<float>(curve.segments), envelope = Sin(Pi * along);
        const float offset = envelope * amplitude * Sin(2 * Pi * (waves * along + curve.phase));
        // The offset goes along (-z, x) of the direction, at right angles to the rope in the
        // board's plane. The height is held above the floor by the rope's clearance, however deep
        // the drawn sag.
        joints.emplace_back(from.x + way.x * along - direction.z * offset, Max(lowest, height + vertical * envelope),
                            from.z + way.z * along + direction.x * offset);
    }
    joints.push_back(to);
    return joints;
}

RopeLayoutStrandV2 NewStrand(std::string id, const BoardSocket& start, const BoardSocket& end, std::vector<Vec3> joints,
                             float radius, float slack) {
    // There must be at least two joints, since both the slack and the path are divided by the
    // number of segments.
    const int segments = static_cast<int>(joints.size()) - 1;
    std::vector<float> rest;
    double path = 0;
    for (int i = 0; i < segments; ++i) {
        const float chord = Length(joints[i + 1] - joints[i]);
        // The slack is shared out evenly: 0.08 over 32 segments makes each rest length 0.0025
        // longer than its chord. SegLen below is the mean chord, without the slack.
        rest.push_back(Max(0.001f, slack / static_cast<float>(segments) + chord));
        path += chord;
    }
    return {.RopeId = id,
            .Name = id,
            .StartSocketId = start.Id,
            .EndSocketId = end.Id,
            .Segments = segments,
            .SegLen = static_cast<float>(path / segments),
            .Radius = radius,
            .Points = std::move(joints),
            .Rest = std::move(rest)};
}

}  // namespace DadaZARA::RopeLayoutGenerator
