/*
 * Inspects schema 1 levels and moves them between a running world and their stored form.
 * TryCapture reads settings, ropes and handles out of a world and rounds the lengths; TryApply
 * inspects the level, sets up the site, then adds ropes and handles. Inspection gathers all its
 * findings in one report, while capture and apply stop at the first failed Demand. The small
 * helpers for rest lengths, cells and site bounds are shared with the conversion to the newer
 * layout, so both read a level alike.
 */
#include "DadaZARA.Levels/Legacy/RopeLevel.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA/Solver/RopeGeo.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/Now.h"
#include "core/formats/Time.h"
#include "core/maths/Maths.h"

namespace DadaZARA {

using engine::Format;

namespace {

// The constructor does the whole inspection, and Inspect then takes the report. Require notes a
// failure and hands back the condition, so checks go on after a fault unless a caller returns.
// Faults that applying the level would mend, such as a joint a little off its handle, are only
// warnings.
class Inspection : public Findings {
public:
    explicit Inspection(const RopeLevel& level) : level(level) {
        Require(level.schema == RopeLevel::CurrentSchema, "schema {0} 超出支持范围（当前 {1}）", level.schema,
                RopeLevel::CurrentSchema);
        if (level.name.empty()) report.Warnings.push_back("关卡没有名字，存档文件名会退回 level");
        // Written as a negated comparison, which lets a NaN pass. ApplySite puts 0.625 in place of
        // a spacing that is not finite, while the conversion's own check refuses it.
        Require(!(level.gridSpacing <= 0.0001f), "gridSpacing 必须大于 0");
        Require(level.gridHalf >= 1, "gridHalf 至少为 1");
        Require(!level.ropes.empty(), "关卡里没有绳");
        for (size_t i = 0; i < level.ropes.size(); ++i) CheckRope(level.ropes[i], i);
        // Each pair is measured once: three ropes give 0-1, 0-2 and 1-2.
        for (size_t i = 0; i < level.ropes.size(); ++i)
            for (size_t j = i + 1; j < level.ropes.size(); ++j) CheckGap(i, j);
    }

private:
    void CheckRope(const RopeLevelStrand& rope, size_t index) {
        prefix = Format("绳{0}：", index);
        Require(rope.segments >= 2, "段数必须 ≥ 2");
        Require(!(rope.radius <= 0), "半径必须大于 0");
        // Counted in 64 bits, because segments come unchecked from a file and adding 1 to the
        // largest int would overflow.
        const int64_t count = rope.points ? std::ssize(*rope.points) : 0, expected = int64_t{rope.segments} + 1;
        // The test for zero is not redundant: with segments of -1 the expected count is 0 and an
        // empty list matches it, yet front() and back() below need at least one point.
        if (!Require(rope.points && count == expected, "点数为 {0}，应为 {1}", count, expected) || count == 0) return;

        const std::vector<Vec3>& points = *rope.points;
        if (rope.rest)
            Require(std::ssize(*rope.rest) == rope.segments, "静止长度项数为 {0}，应为 {1}", rope.rest->size(),
                    rope.segments);
        const auto broken = std::ranges::find_if_not(points, HasFiniteCoordinates);
        Require(broken == points.end(), "第 {0} 个关节坐标非法", broken - points.begin());
        CheckCell("起点", rope.startCell, index);
        CheckCell("终点", rope.endCell, index);
        CheckLength(RopeGeo::PolylineLength(points), RopeLevel::RestLength(rope));
        CheckEnd("起点与起点把手差 ", points.front(), rope.startCell);
        CheckEnd("终点与终点把手差 ", points.back(), rope.endCell);
    }

    // emplace keeps the first holder of a cell, so the message can name it. If rope 0 ends on (2,
    // 1) and rope 3 starts there, rope 3 is reported as clashing with rope 0. A rope with both
    // ends on one cell clashes with itself.
    void CheckCell(std::string_view end, GridCell cell, size_t index) {
        Require(level.IsOnSite(cell), "{0}格点 ({1}, {2}) 超出场地范围 ±{3}", end, cell.x, cell.y, level.gridHalf);
        const auto [holder, isFirst] = holders.emplace(std::pair(cell.x, cell.y), index);
        Require(isFirst, "{0}格点 ({1}, {2}) 与绳{3} 的把手重叠（同一格点只能站一个把手，否则拾取会打架）", end, cell.x,
                cell.y, holder->second);
    }

    // Too long is an error, clearly too short only a warning. For a rest length of 2 the limit is
    // 2.03 plus LengthTolerance, and the warning starts below 1.96. Under a rest length of 1 the
    // fixed margin of 0.02 replaces the 2 percent. A NaN path fails both comparisons and adds no
    // finding.
    void CheckLength(float path, float rest) {
        const float limit = rest * 1.01f + 0.01f + RopeLayoutV2::LengthTolerance;
        if (Require(!(path > limit), "折线长 {0:F3} 超过材料上限 {1:F3}（载入后会被硬拉回，摆法必变）", path, limit) &&
            path < rest - Max(0.02f, rest * 0.02f))
            report.Warnings.push_back(
                Format("{0}折线长 {1:F3} 明显短于静止长度 {2:F3}，载入后会被自动收紧", prefix, path, rest));
    }

    void CheckEnd(std::string_view what, Vec3 joint, GridCell cell) {
        if (const float distance = Length(joint - level.CellToWorld(cell)); distance > RopeLayoutV2::EndpointTolerance)
            report.Warnings.push_back(Format("{0}{1}{2:F1} cm，载入时会被吸附", prefix, what, distance * 100));
    }

    // Overlaps of up to 0.002 are let through. Two ropes of radius 0.055 touch at 0.11, so a gap
    // of 0.1 is reported as 10.0 mm deep, while 0.109 is not reported.
    void CheckGap(size_t i, size_t j) {
        const RopeLevelStrand &a = level.ropes[i], &b = level.ropes[j];
        if (!a.points || !b.points) return;
        const float gap = RopeGeo::PolylineDistance(*a.points, *b.points).distance, radii = a.radius + b.radius;
        if (gap < radii - 0.002f)
            report.Warnings.push_back(
                Format("绳{0} 与绳{1} 初始最近距离 {2:F3} 小于半径和 {3:F3}（开局即穿模 {4:F1} mm）", i, j, gap, radii,
                       (radii - gap) * 1000));
    }

    // A reference, so an Inspection must not outlive its level.
    const RopeLevel& level;
    // From a cell to the index of the first rope with a handle on it.
    std::map<std::pair<int, int>, size_t> holders;
};

// Both handles are needed because the level stores an end as its handle's cell. The rest lengths
// are always written out, so segLen does not have to reproduce them.
RopeLevelStrand CaptureRope(RopeWorld& world, int index) {
    const XpbdRope& rope = world.Ropes[index];
    const RopeHandle *start = world.Handles.FindHandle(index, true), *end = world.Handles.FindHandle(index, false);
    Demand(start && end, "绳{0} 缺把手，无法保存", index);
    return {.name = rope.Name,
            .segments = rope.SegCount(),
            .segLen = rope.SegLen,
            .radius = rope.Radius,
            .bendCompliance = rope.BendCompliance,
            .damping = rope.Damping,
            .color = world.LookOf(index).tint,
            .startCell = start->Cell,
            .endCell = end->Cell,
            .points = rope.P,
            .rest = rope.rest,
            .startPayout = rope.StartReelPayout,
            .endPayout = rope.EndReelPayout};
}

// The current and previous positions are set alike and the speed is cleared, so that the jump to
// the pin does not act as motion in the first step.
void SnapEnd(XpbdRope& rope, bool start) {
    const int end = rope.EndParticle(start);
    rope.P[end] = rope.PPrev[end] = rope.PinPos(start);
    rope.V[end] = Vec3(0);
}

// Rounds to four decimals: 0.12346 becomes 1234.6, then 1235, then 0.1235. NaN, infinity and
// values whose product overflows stay as they are.
void RoundLength(float& value) {
    if (std::isfinite(value * 10000)) value = static_cast<float>(engine::Maths::RoundHalfEven(value * 10000)) / 10000;
}

}  // namespace

// Missing points become an empty list here, so callers must have checked them: Convert does so
// through CheckSource, TryApply through Inspect.
RopeLayoutStrandV2 RopeLevelStrand::ToLayoutStrand() const {
    return {.Name = name,
            .StartSocketId = RopeGridBoard::SocketId(startCell.x, startCell.y),
            .EndSocketId = RopeGridBoard::SocketId(endCell.x, endCell.y),
            .Segments = segments,
            .SegLen = segLen,
            .Radius = radius,
            .BendCompliance = bendCompliance,
            .Damping = damping,
            .Points = points.value_or(std::vector<Vec3>()),
            .Rest = RopeLevel::ResolveRest(*this),
            .StartPayout = startPayout,
            .EndPayout = endPayout,
            .Tint = color};
}

RopeLevelReport RopeLevel::Inspect() const {
    return Inspection(*this).report;
}

// Hands over just the three fields that matter, so that old levels and new layouts share one rule
// for rest lengths.
std::vector<float> RopeLevel::ResolveRest(const RopeLevelStrand& strand) {
    return RopeLayoutV2::ResolveRest({.Segments = strand.segments, .SegLen = strand.segLen, .Rest = strand.rest});
}

// Without a rest list, 16 segments of 0.06625 add up to 1.06.
float RopeLevel::RestLength(const RopeLevelStrand& strand) {
    const std::vector<float> rest = ResolveRest(strand);
    return std::accumulate(rest.begin(), rest.end(), 0.0f);
}

bool RopeLevel::UsesLegacyFloorY() const {
    return schema <= 1 && std::isfinite(floorY) && std::abs(floorY) > 1e-6f;
}

// The cell's y runs along world z. With a spacing of 0.625, cell (2, -1) lies at x 1.25 and z
// -0.625, at handleHeight.
Vec3 RopeLevel::CellToWorld(GridCell cell) const {
    return {static_cast<float>(cell.x) * gridSpacing, handleHeight, static_cast<float>(cell.y) * gridSpacing};
}

// Widened to 64 bits because the absolute value of the smallest int does not fit an int. A
// gridHalf of 5 allows -5 to 5 on both axes, borders included.
bool RopeLevel::IsOnSite(GridCell cell) const {
    return std::abs(int64_t{cell.x}) <= gridHalf && std::abs(int64_t{cell.y}) <= gridHalf;
}

// ---- From and into a world

std::optional<RopeLevel> RopeLevel::TryCapture(RopeWorld& world, std::string_view name, std::string& error) {
    return TryMake(error, [&] {
        Demand(!world.Ropes.empty(), "场景里没有绳");
        // All ropes are checked before the first is captured.
        for (size_t i = 0; i < world.Ropes.size(); ++i)
            Demand(!world.Ropes[i].Retracted, "绳{0} 已收绳，先按 R 还原再保存", i);

        const RopeSettings& settings = world.Settings();
        const auto now = engine::DateTime::At(engine::UtcNow(), engine::TimeZone::Utc);
        RopeLevel level{.name = name.empty() ? "level" : std::string(name),
                        .createdUtc = now.Format("yyyy-MM-dd HH:mm:ss"),
                        .bakedWith = Format("subSteps={0} rate={1}", settings.SubSteps, settings.SimulationRate),
                        .gridSpacing = settings.GridSpacing,
                        .gridHalf = settings.GridHalf,
                        .floorY = settings.FloorY,
                        .handleHeight = settings.HandleHeight};
        for (int i = 0; i < std::ssize(world.Ropes); ++i) level.ropes.push_back(CaptureRope(world, i));
        // Comes last, once all lengths are filled in.
        level.Round();
        return level;
    });
}

bool RopeLevel::TryApply(RopeWorld& world, const MaterialFor& materialFor, std::string& error) const {
    const auto look = [&](glm::vec4 tint) {
        return RopeLook{materialFor ? materialFor(tint) : nullptr, tint, RadialSegments};
    };
    return Passes(error, [&] {
        // Inspected before the settings or ropes of the world are touched, so a level refused here
        // leaves it as it was.
        const RopeLevelReport report = Inspect();
        Demand(report.Ok(), "{0}", report.JoinedErrors());
        ApplySite(world.Settings());
        // The board follows the settings just written and must do so before handles are placed on
        // its cells.
        world.binding.SyncInternalBoardFromSettings();
        for (int i = 0; i < std::ssize(ropes); ++i) {
            const RopeLevelStrand& rope = ropes[i];
            // From here on the world's index addresses the rope, not i: the two differ if the
            // world already had ropes.
            const int index = world.AddRope(rope.ToLayoutStrand().Bake(i), look(rope.color));
            for (const bool start : {true, false}) {
                const GridCell cell = start ? rope.startCell : rope.endCell;
                Demand(world.Handles.AddHandle(index, start, cell, look(Lighten(rope.color))),
                       "绳{0} 无法在格点 ({1}, {2}) 建把手", i, cell.x, cell.y);
                SnapEnd(world.Ropes[index], start);
            }
            // Done after both ends are snapped, as snapping changes the rope's shape.
            world.reels.RebaseMoveStartLength(index);
        }
        world.ResetStats();
        world.judge.UpdateJudge(1.0f / 60);
        // Last, so that the initial shape holds all the ropes with their ends on the handles.
        world.CaptureInitialShape();
    });
}

// Values that are not finite fall back to the defaults of RopeLevel, and a floor that
// UsesLegacyFloorY rejects becomes 0.
void RopeLevel::ApplySite(RopeSettings& settings) const {
    settings.GridSpacing = std::isfinite(gridSpacing) ? gridSpacing : 0.625f;
    settings.GridHalf = gridHalf;
    settings.FloorY = UsesLegacyFloorY() ? floorY : 0;
    settings.HandleHeight = std::isfinite(handleHeight) ? handleHeight : 0.13f;
}

void RopeLevel::Round() {
    for (float* value : {&gridSpacing, &floorY, &handleHeight}) RoundLength(*value);
    for (RopeLevelStrand& rope : ropes) {
        // bendCompliance and damping are left out because they are not lengths: the default
        // compliance of 0.00003 would be rounded to 0.
        for (float* value : {&rope.segLen, &rope.radius, &rope.startPayout, &rope.endPayout}) RoundLength(*value);
        if (rope.rest) std::ranges::for_each(*rope.rest, RoundLength);
        if (!rope.points) continue;
        for (Vec3& point : *rope.points)
            for (int axis = 0; axis < 3; ++axis) RoundLength(point[axis]);
    }
}

}  // namespace DadaZARA
