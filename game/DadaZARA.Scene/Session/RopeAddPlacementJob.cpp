/*
 * Lays one more rope over a finished layout by simulating its descent in a separate copy of the
 * world. The constructor checks the order, raises the wanted path above the old ropes (Seed) and
 * builds the copy with that path in it (Stage). Each Step advances the copy once and asks
 * HasSettled; after enough good steps in a row, Capture checks the resting rope and fills Layout.
 * `box` doubles as the running flag: success, failure and Cancel drop it, while Layout, Error and
 * Status stay readable.
 */
#include "DadaZARA.Scene/Session/RopeAddPlacementJob.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Making/RopeGenerationSandbox.h"
#include "DadaZARA.Scene/Session/RopeRuntimeSession.h"
#include "DadaZARA.Scene/Session/RopeWorldLayouts.h"
#include "DadaZARA/Solver/RopeGeo.h"

namespace DadaZARA {

using engine::Format;

namespace {

// Lifts are metres above the handles' rest height. Unmeasured is the clearance that results when
// the baseline holds no rope.
constexpr float LeastLift = 0.02f, MostLift = 1.5f, Unmeasured = 999;

float DistancePointSegment2D(Vec3 point, Vec3 a, Vec3 b) {
    point = Horizontal(point);
    return Length(point - RopeGeo::ClosestPointOnSegment(Horizontal(a), Horizontal(b), point));
}

// Measures between surfaces, not centre lines; below zero the ropes overlap. Two ropes of radius
// 0.055 whose centre lines come within 0.10 give 0.10 - 0.11 = -0.01, which Capture refuses.
float MinClearanceToBaseline(const RopeLayoutStrandV2& strand, const RopeLayoutV2& baseline) {
    float clearance = Unmeasured;
    for (const RopeLayoutStrandV2& old : baseline.Ropes)
        clearance =
            Min(clearance, RopeGeo::PolylineDistance(strand.Points, old.Points).distance - old.Radius - strand.Radius);
    return clearance;
}

}  // namespace

// `order` is declared before `index`, so the count is read from the member after the move. The new
// rope is appended to the baseline, hence its index is the old count: 3 with three old ropes.
RopeAddPlacementJob::RopeAddPlacementJob(Order given)
    : order(std::move(given)), index(static_cast<int>(order.baseline.Ropes.size())) {
    const RopeLayoutStrandV2& strand = order.strand;
    Demand(order.board != nullptr, "没有 Board");
    Demand(!strand.Points.empty() && strand.Segments >= 2, "新绳参数非法");
    Demand(std::ssize(strand.Points) - 1 == strand.Segments, "新绳点数与段数不一致");
    startSocket = order.board->TryGetSocket(strand.StartSocketId);
    endSocket = order.board->TryGetSocket(strand.EndSocketId);
    Demand(startSocket, "起点 socket 不存在");
    Demand(endSocket, "终点 socket 不存在");
    Stage(Seed());
    Status = "安全高度初始化";
}

// Defined here because the header only forward-declares RopeGenerationSandbox, and unique_ptr
// needs the complete type to delete it.
RopeAddPlacementJob::~RopeAddPlacementJob() = default;

std::unique_ptr<RopeAddPlacementJob> RopeAddPlacementJob::TryBegin(Order order, std::string& error) {
    std::unique_ptr<RopeAddPlacementJob> job;
    try {
        Passes(error, [&] { job.reset(new RopeAddPlacementJob(std::move(order))); });
    } catch (const std::exception& failure) {
        error = Format("staging 初始化异常：{0}", failure.what());
    }
    return job;
}

std::unique_ptr<RopeAddPlacementJob> RopeAddPlacementJob::TryRun(Order order, std::string& error) {
    auto job = TryBegin(std::move(order), error);
    return job && job->RunToEnd(error) ? std::move(job) : nullptr;
}

// ---- Holding it up

Vec3 RopeAddPlacementJob::Seat(bool start) const {
    const BoardSocket& socket = start ? *startSocket : *endSocket;
    return {socket.X, order.board->HandleRestHeight(), socket.Z};
}

// Only an end point can be fixed, and only on a Locked socket; such an end starts at rest height
// instead of being lifted.
bool RopeAddPlacementJob::IsFixed(size_t point) const {
    return (point == 0 && startSocket->Kind == BoardSocketKind::Locked) ||
           (point + 1 == order.strand.Points.size() && endSocket->Kind == BoardSocketKind::Locked);
}

// A path point counts only where, seen from above, it lies within `reach` of an old segment. With
// two radii of 0.055, reach is 0.122; a point straight above a level segment at rest height asks
// for 0.122 + 0.012 = 0.134. The result stays between LeastLift and MostLift, or is 0 when both
// ends are fixed.
float RopeAddPlacementJob::ComputeSafeLift() const {
    const std::vector<Vec3>& path = order.strand.Points;
    if (IsFixed(0) && IsFixed(path.size() - 1)) return 0;
    float lift = LeastLift;
    for (const RopeLayoutStrandV2& old : order.baseline.Ropes) {
        const float reach = old.Radius + order.strand.Radius + ClearanceMargin;
        for (size_t k = 1; k < old.Points.size(); ++k)
            for (size_t i = 0; i < path.size(); ++i) {
                const Vec3 a = old.Points[k - 1], b = old.Points[k];
                const float aside = DistancePointSegment2D(path[i], a, b);
                if (aside >= reach || IsFixed(i)) continue;
                // The root is the height at which the centre lines are `reach` apart, given the
                // sideways distance. Using the higher end of the old segment errs upwards for a
                // sloping one.
                const float top = Max(a.y, b.y) + Sqrt(reach * reach - aside * aside) + ClearanceMargin;
                lift = Max(lift, top - order.board->HandleRestHeight());
            }
    }
    return Min(lift, MostLift);
}

std::vector<Vec3> RopeAddPlacementJob::Seed() {
    std::vector<Vec3> points = order.strand.Points;
    const auto raiseBy = [&](float lift) {
        SeedLift = lift;
        for (size_t i = 0; i < points.size(); ++i)
            points[i].y = order.board->HandleRestHeight() + (IsFixed(i) ? 0 : lift);
        return PolylineLength(points);
    };
    const double material = order.strand.RestLength(), limit = RopeLayoutV2::MaterialLimit(material);
    double length = raiseBy(ComputeSafeLift());
    // Without a fixed end the points share one height and the lift adds no length; the slope
    // beside a fixed end does. The lift gives way by the excess and 1 mm more: 0.3 with 0.05 too
    // much becomes 0.249. The length is then measured again, and the Demand below decides.
    if (length > limit) length = raiseBy(Max(SeedLift - static_cast<float>(length - limit) - 0.001f, 0));
    Demand(length <= limit, "从安全高度展开需要 {0:F3}m，超过材料 {1:F3}m；请加长材料或改路径", length, material);
    return points;
}

void RopeAddPlacementJob::Stage(std::vector<Vec3> seed) {
    RopeLayoutV2 staged = order.baseline;
    RopeLayoutStrandV2& strand = staged.Ropes.emplace_back(order.strand);
    // Spreads the same total material evenly over the segments, whatever rest lengths the strand
    // brought along.
    strand.Rest = std::vector(strand.Segments, static_cast<float>(strand.RestLength() / strand.Segments));
    strand.Points = std::move(seed);
    strand.StartPayout = strand.EndPayout = 0;

    RopeSettings settings = order.stagingSettings.value_or(CreateRulesSettings(false));
    settings.KeepTaut = settings.AutoRetract = settings.AdaptiveSampling = settings.EnableSleeping = false;
    settings.ReelTightenSpeed = settings.DragLift = 0;
    std::string reason;
    box = RopeGenerationSandbox::TryCreate(order.board, staged, {.width = 128, .height = 128, .settings = settings},
                                           reason);
    Demand(box != nullptr, "无法建立隔离 staging：{0}", reason);
    RopeWorld& world = *box->World;
    // The old ropes go into the result unchanged, so they must not give way here.
    for (XpbdRope& old : std::span(world.Ropes).first(index)) std::ranges::fill(old.W, 0.0f);
    // These targets bring the new rope down from its seeded height. Handles of old ropes keep
    // their Desired place but lose their lift and pending move.
    for (RopeHandle& handle : world.Handles) {
        handle.LiftTarget = 0;
        handle.PendingMove = false;
        if (handle.RopeIndex == index) handle.Desired = Seat(handle.IsStart);
    }
}

// ---- Letting it down

bool RopeAddPlacementJob::Step(float dt) {
    if (!Running()) return false;
    // Zero or less means one standard step; a long frame is cut to 0.1 s.
    dt = dt > 0 ? Min(dt, 0.1f) : StepSeconds;
    const auto advance = [&] {
        Demand(static_cast<bool>(box->World), "staging 已丢失");
        box->World->TickContentReplay(dt);
        ++steps;
        elapsed += dt;
        // Tested before the limits, so a rope that settles on the last permitted step still
        // counts. At 1/60 s the 480 steps and the 8 seconds run out at about the same time; with
        // longer steps the time ends it first.
        if (HasSettled()) return Capture();
        Demand(steps < MaxSteps && elapsed < MaxSeconds,
               "无法在真实碰撞与 {0:F2}m 材料下稳定落到目标点（已达 {1:F2}s，端点误差 {2:F3}m）",
               order.strand.RestLength(), elapsed, Max(EndpointError(true), EndpointError(false)));
    };
    try {
        Passes(Error, advance);
    } catch (const std::exception& failure) {
        Error = Format("staging 模拟异常：{0}", failure.what());
    }
    const bool failed = !Error.empty();
    Status = failed ? "失败" : Succeeded() ? "已稳定落位" : "带碰撞下降 / 稳定";
    // Dropping the copy turns Running() false, which ends the caller's loop. It comes last because
    // Capture and the failure message read from the copy.
    if (failed || Succeeded()) Dispose();
    return Running();
}

bool RopeAddPlacementJob::RunToEnd(std::string& error) {
    // Ends by itself, since Step gives up after MaxSteps or MaxSeconds.
    while (Step(StepSeconds)) {
    }
    error = Error;
    return Succeeded();
}

// Sideways and height errors have separate limits: 10 mm aside and 20 mm too high passes, though
// the straight distance is about 22 mm.
bool RopeAddPlacementJob::Near(Vec3 point, bool start) const {
    const Vec3 off = point - Seat(start);
    return Length(Horizontal(off)) <= EndpointTolerance && std::abs(off.y) <= HeightTolerance;
}

float RopeAddPlacementJob::EndpointError(bool start) const {
    return Length(box->World->Handles.FindHandle(index, start)->Pin - Seat(start));
}

float RopeAddPlacementJob::NewRopePenetration() const {
    const std::vector<XpbdRope>& ropes = box->World->Ropes;
    const XpbdRope& added = ropes[index];
    float deepest = 0;
    for (const XpbdRope& old : std::span(ropes).first(index))
        deepest = Max(deepest, added.Radius + old.Radius - RopeGeo::PolylineDistance(added.P, old.P).distance);
    return deepest;
}

// Changes the streak, so it must run once per simulated step. One bad step sets the count back to
// zero; the earliest success is therefore the sixth step.
bool RopeAddPlacementJob::HasSettled() {
    RopeWorld& world = *box->World;
    const auto seated = [&](bool start) { return Near(world.Handles.FindHandle(index, start)->Pin, start); };
    const bool clean = seated(true) && seated(false) && world.judge.FrameFloorPenetration <= ContactTolerance &&
                       world.judge.FrameLengthViolation <= ContactTolerance && NewRopePenetration() <= ContactTolerance;
    settleStreak = clean ? settleStreak + 1 : 0;
    return settleStreak >= SettleStreakRequired;
}

void RopeAddPlacementJob::Capture() {
    const XpbdRope& rope = box->World->Ropes[index];
    Demand(rope.SegCount() == order.strand.Segments, "staging 段数与请求不一致");
    // HasSettled looked at the handles' pins; this looks at the rope's own end points, which are
    // what the layout stores.
    Demand(Near(rope.P.front(), true) && Near(rope.P.back(), false), "staging 结束时端点仍未回到真实 socket");
    RopeLayoutStrandV2 strand = order.strand;
    strand.Points = rope.P;
    strand.Rest = rope.rest;
    strand.StartPayout = rope.StartReelPayout;
    strand.EndPayout = rope.EndReelPayout;
    const double path = PolylineLength(strand.Points), material = strand.RestLength();
    Demand(path <= RopeLayoutV2::MaterialLimit(material), "staging 落板后折线仍超过材料上限（不静默重烘）");
    // Measured against the ordered baseline, not the copy's ropes, because the baseline is what
    // goes into the result.
    const float clearance = MinClearanceToBaseline(strand, order.baseline);
    Demand(clearance >= -ContactTolerance, "staging 落板后仍与旧绳穿插（净距差额 {0:F3}m）", clearance);

    RopeLayoutV2 layout = order.baseline;
    layout.Ropes.push_back(std::move(strand));
    layout.GeneratorVersion = RopeRuntimeSession::GeneratorVersion;
    RopeWorldLayouts::Seal(layout, *order.board, "落板后布局校验失败：{0}");
    // Assigned after the last check that can refuse, since a filled Layout is what Succeeded()
    // means.
    Layout = std::move(layout);
    Preview = Format("新绳 · 安全高度 {0:F3}m 双端下降 · 路径 {1:F3}m · 材料 {2:F3}m · 段数 {3} · 最近旧绳 {4:F3}m",
                     SeedLift, path, material, rope.SegCount(), clearance);
}

void RopeAddPlacementJob::Cancel(std::string_view reason) {
    // A job that has already ended keeps its Error and its Layout.
    if (Running()) Error = reason.empty() ? "已取消" : Format("已取消：{0}", reason);
    Dispose();
}

void RopeAddPlacementJob::Dispose() {
    box.reset();
}

}  // namespace DadaZARA
