/*
 * Takes a bound world through a scripted run and writes pictures and a text report. Run is a
 * coroutine: it sweeps through the speeds, frees one rope by dragging its ends in turn, and adds
 * to `report` as it goes, writing it once at the end. The world has to be bound before the first
 * frame, because a later Bind starts nothing. Statistics are reset before each measured part, so
 * that its maxima are its own.
 */
#include "DadaZARA.Tools/Diagnostics/RopeDemoAutoCapture.h"

#include "DadaZARA.Tools/Diagnostics/ToolFiles.h"
#include "DadaZARA/Solver/RopeGeo.h"
#include "DadaZARA/World/RopeDumps.h"
#include "core/Changes.h"
#include "core/Now.h"
#include "graphics/Screenshots.h"

namespace DadaZARA {

using namespace engine;

REGISTER(RopeDemoAutoCapture)

namespace {
// An index into the world's ropes, counted from zero.
constexpr int Freed = 3;  // the rope

auto Pause(double seconds) {
    return Seconds(seconds, Clock::Scaled);
}

void Write(std::string_view what, const std::string& name, std::string_view bytes) {
    if (const auto path = WriteToolFile(Format("{0}/{1}", RopeDemoAutoCapture::Folder, name), bytes))
        Log::Info("[DadaZARA] {} -> {}", what, *path);
}
}  // namespace

void RopeDemoAutoCapture::OnFirstFrame() {
    if (world) Start(Run());
}

void RopeDemoAutoCapture::OnUpdate() {
    // The coroutine uses `world` after its waits without asking again, so it must be stopped once
    // the world is gone.
    if (!world) StopTasks();
}

void RopeDemoAutoCapture::OnDisabled() {
    // Sweep switches the shaking off only at its end; a run disabled halfway would leave it on.
    if (world) world->StressTest = false;
}

void RopeDemoAutoCapture::Shoot(const std::string& tag) {
    // The tag is captured by value because the picture may arrive after this call has returned.
    Screenshots::Current().Take(
        [tag](const Bitmap& picture) { Write("capture " + tag, tag + ".png", EncodePng(picture)); });
}

Task RopeDemoAutoCapture::Run() {
    co_await Pause(0.8);
    Shoot("01_initial");
    report = Format("DadaZARA 拖拽速度扫描（每档 {0}s，档间还原到初始缠绕态）\n", PerSpeedSeconds) +
             "speed_mps  penetration_mm  visualOverlap_mm  maxStretch_pct\n"
             "---------  --------------  ----------------  --------------\n";
    // Iterates over a copy: the sweep suspends inside the loop, and a change to the public list
    // meanwhile would invalidate the iterators.
    for (const float speed : std::vector(SweepSpeeds)) co_await Sweep(speed);

    world->ResetAll();
    co_await Pause(0.4);
    Shoot("03_after");
    // The pause for the picture let the ropes move on, so they are reset again before the freeing.
    world->ResetAll();
    co_await Pause(0.4);
    if (world->HasRope(Freed)) co_await FreeTheRope();
    DescribeRules();
    Write("report", "report.txt", report);
    hasReported = true;
}

Task RopeDemoAutoCapture::Sweep(float speed) {
    world->ResetAll();
    co_await NextFrame();
    // Cleared one frame after the reset, so that what this frame measures does not count for the
    // speed.
    world->ResetStats();
    world->StressTest = true;
    world->StressSpeed = speed;
    float maxStretch = 0;
    for (float time = 0; time < PerSpeedSeconds; time += FrameSeconds(Clock::Scaled)) {
        // Stretch is the largest of all ropes over the whole time: a length of 1.05 on a rest
        // length of 1 gives 5 percent.
        for (const XpbdRope& rope : world->Ropes)
            maxStretch = std::max(maxStretch, (RopeGeo::PolylineLength(rope.P) / rope.RestLength - 1) * 100);
        // One picture for the whole run. First stands last because it uses up the flag; with the
        // default speeds the picture is taken at 6, and 8 gets none.
        if (speed >= 6 && time > 0.5f && First(hasShotSweep)) Shoot(Format("02_sweep_{0:F0}", speed));
        co_await NextFrame();
    }
    world->StressTest = false;
    const float depth = world->judge.MaxPenetrationEver * 1000, overlap = world->judge.MaxVisualOverlapEver * 1000;
    report += Format("{0,9:F0}  {1,14:F2}  {2,16:F2}  {3,14:F1}\n", speed, depth, overlap, maxStretch);
    Log::Info(Format("[DadaZARA] sweep v={0:F0} m/s  pen={1:F2} mm  visualOverlap={2:F2} mm  stretch={3:F1}%", speed,
                     depth, overlap, maxStretch));
    co_await Pause(0.25);
}

Task RopeDemoAutoCapture::FreeTheRope() {
    const auto state = [this](std::string_view when) {
        const auto& nearest = world->judge.Measures().nearest;
        // The list may be too short to hold this rope; LargestFloat then stands for no distance
        // and is printed as a dash.
        const float distance = std::ssize(nearest) > Freed ? nearest[Freed].JudgeMin : LargestFloat;
        return Format("{0}: 3 号绳最近距离 {1} m，已收绳={2}\n", when,
                      distance < LargestFloat ? Format("{0:F4}", distance) : "—", world->Ropes[Freed].Retracted);
    };
    const std::string before = state("移动前");
    world->ResetStats();
    // Both ends advance a column at a time, the start in row -2 and the end in row 2, which makes
    // six drags. The last pause is longer, 2 seconds, to let the rope settle before the picture.
    for (int column = 2; column <= 4; ++column)
        for (const bool isStart : {true, false}) {
            co_await DragTo(Freed, isStart, {column, isStart ? -2 : 2}, 1);
            co_await Pause(column == 4 && !isStart ? 2 : 0.2);
        }
    Shoot("04_freed");
    const RopeJudge& judge = world->judge;
    report += "\n--- 解法验证（单指交替拖动 3 号绳两端到 (4,-2)/(4,2)）---\n" + before + state("移动后");
    report += Format("拖动过程: 最大穿透 {0:F2} mm，视觉重叠 {1:F2} mm\n峰值现场:{2}\n",
                     judge.MaxPenetrationEver * 1000, judge.MaxVisualOverlapEver * 1000, judge.MaxPenSnapshot);
}

Task RopeDemoAutoCapture::DragTo(int ropeIndex, bool isStart, GridCell cell, float seconds) {
    RopeHandle* handle = world->Handles.FindHandle(ropeIndex, isStart);
    if (!handle || handle->Hidden) co_return;
    // The tangle stands on a matrix, whose sockets lie where a grid has its cells.
    const Vec3 from = handle->Desired,
               to{cell.x * world->GridSpacing(), world->HandleHeight(), cell.y * world->GridSpacing()};
    BoardSocketList there;
    // Half a spacing keeps neighbouring sockets out of the search. It comes before the move
    // begins, so a cell without a socket leaves the handle untouched.
    world->Board()->QueryCandidates(to.x, to.z, world->GridSpacing() / 2, there);
    if (there.empty()) co_return;
    world->Handles.BeginHandleMove(*handle);
    handle->LiftTarget = world->Settings().DragLift;
    handle->PendingMove = false;
    for (float time = 0; time < seconds;) {
        // Time advances before the interpolation, and the share is clamped, so the last step lands
        // exactly on the target even if a frame overshoots.
        time += FrameSeconds(Clock::Scaled);
        handle->Desired = Lerp(from, to, Clamp01(time / seconds));
        co_await NextFrame();
    }
    // A refused placement is only logged, and the run goes on.
    if (std::string error; !world->placement.PlaceOnSocket(*handle, *there[0], error))
        Log::Warning("[DadaZARA] {}", error);
}

void RopeDemoAutoCapture::DescribeRules() {
    const RopeSettings& settings = world->Settings();
    // In a world without ropes the radius is 0, and so is the range printed from it.
    const float radius = world->HasRope(0) ? world->Ropes[0].Radius : 0;
    report += Format("三维近邻诊断范围（消除按 XZ 投影）2r*{0} = {1:F4} m\n", settings.FreeEnterScale,
                     2 * radius * settings.FreeEnterScale);
    report += "\n--- 判定口径 ---\npenetration = max(0, 2*radius - minDistToAnyOtherRope)，量的是渲染后的粒子状态\n";
    report +=
        Format("radius={0}  warmSubsteps={1}  warmRate={2}\n", radius, settings.SubSteps, settings.SimulationRate);
    report += Format("pinSpeedCap={0:F1} m/s（把手每子步最多移动 {1} 个半径）\n", world->screen.PinSpeedCap(),
                     settings.MaxPinStepRadii);
    report += Format("dragLift={0:F1} 单位（选中把手即抬升，拖拽路径高于全场所有绳）\n", settings.DragLift);
    report += "\n" + DumpState(*world) + "\n" + DumpHandles(*world) + "\n";
}

}  // namespace DadaZARA
