/*
 * Binds each tunable value of a rope world or its host to a row that can read it, print it and
 * change it. Set rounds and clamps a number, then passes it to the row's write function, which
 * stores it in a field or hands it to a setter of the owner. Reading takes the opposite path
 * through read or readText. The access functions hold no state: host and world come in with each
 * call, and either may be null. The table is built at compile time from small helpers, one for
 * each way to reach a value and each kind of row.
 */
#include "DadaZARA.Tools/Parameters/RopeParamCatalog.h"

#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "DadaZARA.Tools/Parameters/RopeParamTips.h"
#include "DadaZARA.View/RopeCameraRig.h"
#include "core/formats/Format.h"

namespace DadaZARA {

// A row that is only shown has no read function and gives 0 here; its content comes from GetText
// alone.
float RopeParam::Get(RopeDemoBootstrap* host, RopeWorld* world) const {
    return access.read ? access.read(host, world) : 0;
}

// A text function takes precedence over the number and its format. Hence a missing owner shows as
// a dash on most read-only rows, but as a formatted 0 on numeric ones.
std::string RopeParam::GetText(RopeDemoBootstrap* host, RopeWorld* world) const {
    return access.readText ? access.readText(host, world) : engine::FormatNumber(Get(host, world), Format);
}

void RopeParam::Set(RopeDemoBootstrap* host, RopeWorld* world, float value) const {
    // Read-only rows have no write function and stop here. The finite test must come before the
    // clamp, because std::clamp returns a NaN unchanged. Infinity is dropped as well, so it does
    // not jump to an end of the range.
    if (!access.write || !std::isfinite(value)) return;
    // In the default rounding mode halves go to the even neighbour: 2.5 becomes 2 and 3.5 becomes
    // 4. Rounding comes before the clamp, and Int rows have whole limits, so the result stays
    // whole.
    if (Kind == RopeParamKind::Int) value = std::nearbyint(value);
    if (Kind == RopeParamKind::Toggle) value = value >= 0.5f ? 1 : 0;
    // The write function receives a value within the row's limits but reports nothing back. To
    // learn whether the owner took it, read the row again.
    access.write(host, world, std::clamp(value, Min, Max));
}

namespace RopeParamCatalog {
namespace {

using engine::Format;
using Access = RopeParam::Access;
using Group = RopeParamGroup;
using Host = RopeDemoBootstrap;
using S = RopeSettings;
using enum RopeParamScope;

// ---- Where a value lives

template <class Value>
void Store(Value& field, float value) {
    // Converts to the field's own type, so one helper serves float, int and bool. The cast to int
    // cuts off the fraction, which is harmless only because Set has already rounded the value.
    field = static_cast<Value>(value);
}

// Each field used as the template argument gets its own pair of functions. The lambdas capture
// nothing, so they convert to the plain function pointers that Access holds, and the whole table
// can be constexpr.
template <auto Field>
constexpr Access OfHost{[](Host* host, RopeWorld*) { return host ? static_cast<float>(host->*Field) : 0; },
                        [](Host* host, RopeWorld*, float value) {
                            if (host) Store(host->*Field, value);
                        }};

template <auto Field>
constexpr Access OfWorld{[](Host*, RopeWorld* world) { return world ? static_cast<float>(world->*Field) : 0; },
                         [](Host*, RopeWorld* world, float value) {
                             if (world) Store(world->*Field, value);
                         }};

// Writes straight into the world's settings, with no call that tells the world about it. Use Tuned
// for a setting whose change has to be checked or passed on.
template <auto Field>
constexpr Access Setting{
    [](Host*, RopeWorld* world) { return world ? static_cast<float>(world->Settings().*Field) : 0; },
    [](Host*, RopeWorld* world, float value) {
        if (world) Store(world->Settings().*Field, value);
    }};

// A setting that the world wants a word in.
template <auto Field, auto Setter>
constexpr Access Tuned{Setting<Field>.read, [](Host*, RopeWorld* world, float value) {
                           // The setter decides what happens to the value, so this path can leave
                           // the old one in place. For example, the snap-enter row allows 6 to 36,
                           // yet a request for 7 can be turned down because it conflicts with
                           // another setting.
                           if (world) (world->tuning.*Setter)(static_cast<decltype(S().*Field)>(value));
                       }};

// Reads the height from the world's own accessor instead of the settings field, while the write
// still goes through the tuning setter.
constexpr Access HandleHeight{[](Host*, RopeWorld* world) { return world ? world->HandleHeight() : 0; },
                              Tuned<&S::HandleHeight, &RopeTuning::SetHandleHeight>.write};

// A member pointer can name Gravity but not the y inside it, so this row cannot use Setting. The x
// and z parts are left as they are.
constexpr Access GravityY{[](Host*, RopeWorld* world) { return world ? world->Settings().Gravity.y : 0; },
                          [](Host*, RopeWorld* world, float value) {
                              if (world) world->Settings().Gravity.y = value;
                          }};

// Reads back the requested value. What is in force may differ, for instance while a change is
// pending, and is shown by the separate effective framing row.
constexpr Access Framing{OfHost<&Host::Framing>.read, [](Host* host, RopeWorld*, float value) {
                             if (host) host->SetFraming(value);
                         }};

// The radius is held by the host and also passed to the world, so one write serves both. Without a
// host nothing changes; with a host but no world, only the host's value is set.
constexpr Access Radius{OfHost<&Host::Radius>.read, [](Host* host, RopeWorld* world, float value) {
                            if (host) host->Radius = value;
                            if (host && world) world->tuning.SetRadius(value);
                        }};

// ---- What is only shown

constexpr const char* Nothing = "—";

std::string FixedFov(Host*, RopeWorld*) {
    return Format("{0:F0}°（只读研发常量）", RopeFramingMath::FixedVerticalFov);
}

std::string CameraY(Host* host, RopeWorld*) {
    return host ? Format("{0:F2} m", host->CurrentCameraY()) : Nothing;
}

std::string EffectiveFraming(Host* host, RopeWorld*) {
    if (!host) return Nothing;
    // The two notes are independent, so both, one or neither can follow the number, with the
    // pending note first.
    return Format("{0:F2}{1}{2}", host->EffectiveFraming(), host->FramingPending() ? "（待手势结束）" : "",
                  host->FramingPreview() ? "（预览·不可交互）" : "");
}

std::string Viewport(Host* host, RopeWorld*) {
    return host ? host->ViewportText() : Nothing;
}

std::string FloorY(Host* host, RopeWorld* world) {
    if (!world) return Nothing;
    // The world supplies the height, and the host only chooses the note. Without a host the height
    // is still shown, with the note for the fixed floor.
    return Format("{0:F3} m{1}", world->FloorY(), host && host->sources.LegacyFloorY() ? "（历史旧值）" : "（固定 0）");
}

std::string PickPixels(Host*, RopeWorld* world) {
    if (!world) return Nothing;
    return Format("{0:F0} px（逻辑 {1:F0}）", world->screen.PickDiameterPixels(), world->Settings().PickDiameterUi);
}

std::string SnapPixels(Host*, RopeWorld* world) {
    return world ? world->drops.SnapRadiusPixelsText() : Nothing;
}

std::string SnapConfig(Host*, RopeWorld* world) {
    return world ? world->tuning.SnapConfigDiagnostics() : Nothing;
}

std::string PointerSpeed(Host*, RopeWorld* world) {
    return world ? world->screen.PointerSpeedDiagnostics() : Nothing;
}

// ---- A row of each kind: Float, Int, Toggle, ReadOnly

struct Words {
    std::string_view label, labelEn, tip;
};

// The one place that puts the arguments into the field order of RopeParam. The literal false is
// LockDuringGesture, which Locked can turn on afterwards.
constexpr RopeParam Row(RopeParamKind kind, Words words, Group group, RopeParamScope scope, float min, float max,
                        std::string_view format, Access access) {
    return {words.label, words.labelEn, words.tip, group, scope, kind, min, max, format, false, access};
}

constexpr RopeParam F(Words words, Group group, RopeParamScope scope, float min, float max, std::string_view format,
                      Access access) {
    return Row(RopeParamKind::Float, words, group, scope, min, max, format, access);
}

constexpr RopeParam I(Words words, Group group, RopeParamScope scope, float min, float max, Access access) {
    return Row(RopeParamKind::Int, words, group, scope, min, max, "F0", access);
}

// The range of 0 to 1 matters: Set reduces a toggle to 0 or 1 and then clamps it to these limits.
constexpr RopeParam T(Words words, Group group, RopeParamScope scope, Access access) {
    return Row(RopeParamKind::Toggle, words, group, scope, 0, 1, "F0", access);
}

constexpr RopeParam R(Words words, Group group, decltype(Access::readText) text) {
    // Only readText is set, so read and write stay null. That makes Get return 0 and Set do
    // nothing; the range and the empty format are placeholders.
    return Row(RopeParamKind::ReadOnly, words, group, Immediate, 0, 1, "", {.readText = text});
}

// Works on a copy of the row, so it can wrap any of the builders above. It only raises the flag:
// Set does not look at it, so whoever offers the control has to.
constexpr RopeParam Locked(RopeParam row) {
    row.LockDuringGesture = true;
    return row;
}

// Rows of one group need not stand together: the pin step belongs to Drag but comes after the
// Startup rows. Pick rows by Group, not by position. Moving a row within its group changes the
// order in which it is shown.
constexpr RopeParam Rows[] = {
    F({"格点间距", "Grid spacing", TipGridSpacing}, Group::Field, Rebuild, 0.2f, 1.5f, "F3", Setting<&S::GridSpacing>),
    I({"网格半径", "Grid half", TipGridHalf}, Group::Field, Rebuild, 2, 12, Setting<&S::GridHalf>),
    Locked(F({"把手高度", "Handle height", TipHandleHeight}, Group::Field, Immediate, 0, 1, "F3", HandleHeight)),
    F({"重力 Y", "Gravity Y", TipGravityY}, Group::Field, Immediate, -40, 10, "F2", GravityY),
    F({"取景", "Framing", TipFraming}, Group::Camera, Immediate, 0, 5, "F2", Framing),
    R({"固定 FOV", "Fixed FOV", TipFixedFov}, Group::Camera, FixedFov),
    R({"相机高度", "Camera Y", TipCameraY}, Group::Camera, CameraY),
    R({"有效取景", "Effective framing", TipEffectiveFraming}, Group::Camera, EffectiveFraming),
    R({"游戏视口", "Viewport", TipViewport}, Group::Camera, Viewport),
    R({"地面高度", "Floor Y", TipFloorYReadOnly}, Group::Camera, FloorY),
    I({"预热子步", "Warm substeps", TipSubSteps}, Group::Simulation, Startup, 1, 24, Setting<&S::SubSteps>),
    F({"预热频率", "Warm rate", TipSimulationRate}, Group::Simulation, Startup, 20, 240, "F0",
      Setting<&S::SimulationRate>),
    F({"内部阻尼", "Damping", TipInternalDamping}, Group::Simulation, Immediate, 0, 40, "F1",
      Setting<&S::InternalDamping>),
    T({"允许休眠", "Sleeping", TipEnableSleeping}, Group::Simulation, Immediate, Setting<&S::EnableSleeping>),
    F({"拾取热区", "Pick diameter", TipPickDiameterUi}, Group::Interaction, Immediate, 24, 96, "F0",
      Tuned<&S::PickDiameterUi, &RopeTuning::SetPickDiameterUi>),
    T({"落点绳长判定", "Snap length check", TipCheckSnapLength}, Group::Interaction, Immediate,
      Tuned<&S::CheckSnapLength, &RopeTuning::SetCheckSnapLength>),
    F({"绳长临界吸附", "Snap grace", TipSnapLengthGraceRadiusUi}, Group::Interaction, Immediate, 1, 18, "F0",
      Tuned<&S::SnapLengthGraceRadiusUi, &RopeTuning::SetSnapLengthGraceRadiusUi>),
    F({"吸附进入", "Snap enter", TipSnapEnterRadiusUi}, Group::Interaction, Immediate, 6, 36, "F0",
      Tuned<&S::SnapEnterRadiusUi, &RopeTuning::SetSnapEnterRadiusUi>),
    F({"吸附离开", "Snap leave", TipSnapLeaveRadiusUi}, Group::Interaction, Immediate, 6, 72, "F0",
      Tuned<&S::SnapLeaveRadiusUi, &RopeTuning::SetSnapLeaveRadiusUi>),
    F({"选中缩放", "Select scale", TipSelectScale}, Group::Interaction, Immediate, 1, 1.5f, "F2",
      Tuned<&S::SelectScale, &RopeTuning::SetSelectScale>),
    R({"拾取像素", "Pick px", TipPickPixelsReadOnly}, Group::Interaction, PickPixels),
    R({"吸附像素", "Snap px", TipSnapPixelsReadOnly}, Group::Interaction, SnapPixels),
    R({"吸附配置", "Snap config", TipSnapConfigReadOnly}, Group::Interaction, SnapConfig),
    F({"指针逻辑速度", "Pointer speed", TipPointerDragSpeedUi}, Group::Drag, Immediate, 0, 2400, "F0",
      Tuned<&S::PointerDragSpeedUi, &RopeTuning::SetPointerDragSpeedUi>),
    R({"指针速度换算", "Pointer speed now", TipPointerSpeedReadOnly}, Group::Drag, PointerSpeed),
    F({"水平限速", "Drag speed", TipMaxDragSpeed}, Group::Drag, Immediate, 0, 30, "F1", Setting<&S::MaxDragSpeed>),
    F({"抬起限速", "Lift speed", TipMaxLiftSpeed}, Group::Drag, Immediate, 0, 15, "F1", Setting<&S::MaxLiftSpeed>),
    F({"落下限速", "Drop speed", TipMaxDropSpeed}, Group::Drag, Immediate, 0, 15, "F1", Setting<&S::MaxDropSpeed>),
    Locked(F({"抬起高度", "Drag lift", TipDragLift}, Group::Drag, Immediate, 0, 2, "F2",
             Tuned<&S::DragLift, &RopeTuning::SetDragLift>)),
    F({"延长格数", "Extend cells", TipMoveExtensionCells}, Group::Drag, Immediate, 0, 6, "F2",
      Setting<&S::MoveExtensionCells>),
    F({"绕路余量", "Reach slack", TipReachSlack}, Group::Drag, Immediate, 0, 0.5f, "F3", Setting<&S::ReachSlack>),
    F({"可达系数", "Reach scale", TipMaxReachScale}, Group::Drag, Immediate, 0, 1, "F2", Setting<&S::MaxReachScale>),
    T({"保持绷紧", "Keep taut", TipKeepTaut}, Group::Tighten, Immediate, Setting<&S::KeepTaut>),
    F({"收紧限速", "Reel speed", TipReelTightenSpeed}, Group::Tighten, Immediate, 0, 10, "F1",
      Setting<&S::ReelTightenSpeed>),
    F({"收紧余量", "Slack tol", TipTightenSlackTolerance}, Group::Tighten, Immediate, 0, 0.05f, "F3",
      Setting<&S::TightenSlackTolerance>),
    F({"张力应变", "Tension strain", TipReelTensionStrain}, Group::Tighten, Immediate, 0, 0.2f, "F3",
      Setting<&S::ReelTensionStrain>),
    T({"自动收绳", "Auto retract", TipAutoRetract}, Group::Retract, Immediate,
      Tuned<&S::AutoRetract, &RopeTuning::SetAutoRetract>),
    F({"近邻诊断范围", "Near range", TipFreeEnterScale}, Group::Retract, Immediate, 1, 2, "F2",
      Setting<&S::FreeEnterScale>),
    F({"判脱保持", "Free hold", TipFreeHoldTime}, Group::Retract, Immediate, 0, 2, "F2", Setting<&S::FreeHoldTime>),
    I({"段数", "Segments", TipSegments}, Group::Rope, Rebuild, 8, 96, OfHost<&Host::Segments>),
    F({"段长", "Seg len", TipSegLen}, Group::Rope, Rebuild, 0.01f, 0.3f, "F4", OfHost<&Host::SegLen>),
    Locked(F({"绳半径", "Radius", TipRadius}, Group::Rope, Immediate, 0.01f, 0.2f, "F3", Radius)),
    I({"截面边数", "Radial segs", TipRadialSegments}, Group::Rope, Rebuild, 4, 12, OfHost<&Host::RadialSegments>),
    I({"预热步数", "Warm steps", TipWarmStartSteps}, Group::Startup, Startup, 0, 1440, OfHost<&Host::WarmStartSteps>),
    F({"预热步长", "Warm step", TipWarmStartStep}, Group::Startup, Startup, 0.002f, 0.02f, "F4",
      OfHost<&Host::WarmStartStep>),
    T({"进场跑批", "Auto capture", TipRunAutoCapture}, Group::Startup, Startup, OfHost<&Host::RunAutoCapture>),
    T({"Balanced 画质", "Balanced", TipBalancedRendering}, Group::Startup, Startup, OfHost<&Host::BalancedRendering>),
    F({"水平步长", "Pin step", TipMaxPinStepRadii}, Group::Drag, Immediate, 0, 1, "F2", Setting<&S::MaxPinStepRadii>),
    T({"压力测试", "Stress test", TipStressTest}, Group::Test, Immediate, OfWorld<&RopeWorld::StressTest>),
    F({"压测速度", "Stress speed", TipStressSpeed}, Group::Test, Immediate, 0, 20, "F1",
      OfWorld<&RopeWorld::StressSpeed>),
};

// Test has no entry here, because GroupName falls back to it. A new group needs its own entry, or
// it will be shown under the name of the test group.
constexpr struct {
    Group group;
    std::string_view ascii, chinese;
} GroupNames[] = {
    {Group::Field, "FIELD", "场地"},
    {Group::Simulation, "SIMULATION", "模拟"},
    {Group::Drag, "DRAG", "拖拽"},
    {Group::Tighten, "TIGHTEN", "自动收紧"},
    {Group::Retract, "RETRACT", "消除"},
    {Group::Rope, "ROPE", "绳几何"},
    {Group::Startup, "STARTUP", "进场 / 重建"},
    {Group::Camera, "CAMERA (FIXED)", "取景（固定俯视）"},
    {Group::Interaction, "PICK / SNAP", "拾取 / 吸附"},
};

}  // namespace

// The span refers to static storage, so it and pointers to its rows stay valid while the program
// runs.
std::span<const RopeParam> All() {
    return Rows;
}

std::string_view GroupName(RopeParamGroup group, bool ascii) {
    for (const auto& name : GroupNames)
        if (name.group == group) return ascii ? name.ascii : name.chinese;
    return ascii ? "TEST" : "测试";
}

}  // namespace RopeParamCatalog
}  // namespace DadaZARA
