/*
 * Guards the settings of a world against unusable values and against height changes during a
 * gesture. Configure replaces the whole set and repairs it, EnforceGestureSafeTuning catches
 * heights written directly to Settings, and the setters check single values. Legal pointer values
 * and snap radii are remembered, so that a later illegal one can be replaced by the last that
 * worked. Board values are passed on through the binding, unless the board was given explicitly.
 */
#include "DadaZARA/World/RopeTuning.h"

#include "DadaZARA/World/RopeWorld.h"
#include "core/Log.h"
#include "core/maths/Maths.h"

namespace DadaZARA {

using engine::Maths::Approximately;
using namespace RopePointerMath;
namespace Log = engine::Log;

namespace {

// Keeps as many of the three as it can.
SnapRadii Repaired(SnapRadii given) {
    SnapRadii radii = given;
    // Written as !(a < b) so that NaN fails too. Grace and enter are judged against the given
    // neighbours, leave against the repaired enter. With 10, 50 and 40, enter falls back to its
    // default, and 40 stays only if it is in range and above that default.
    if (!SnapLengthGraceUi.Holds(given.grace) || !(given.grace < given.enter)) radii.grace = SnapLengthGraceUi.Default;
    if (!SnapEnterUi.Holds(given.enter) || !(given.enter < given.leave)) radii.enter = SnapEnterUi.Default;
    if (!SnapLeaveUi.Holds(given.leave) || !(given.leave > radii.enter)) radii.leave = SnapLeaveUi.Default;
    // Enter may have become smaller above, so grace has to be compared again.
    if (!(radii.grace < radii.enter)) radii.grace = SnapLengthGraceUi.Default;
    std::string error;
    return TryValidateSnapRadii(radii, error) ? radii : SnapRadii{};
}

std::string Describe(SnapRadii radii, int decimals) {
    // Argument 0 is the precision of the other three: with one decimal, 12.34 is shown as 12.3.
    return fmt::format("临界 {1:.{0}f} / 进入 {2:.{0}f} / 离开 {3:.{0}f}", decimals, radii.grace, radii.enter,
                       radii.leave);
}

}  // namespace

void RopeTuning::Configure(RopeSettings settings) {
    const bool moving = world.IsGestureActive();
    Settings = settings;
    // The new settings have already replaced the heights, so the ones from before the gesture are
    // put back.
    if (moving && safe) {
        Settings.HandleHeight = safe->handleHeight;
        Settings.DragLift = safe->dragLift;
    }
    SanitizeHeights();
    SanitizeSnapRadii();
    SanitizePointerParams();
    // Comes after the repairs, so that the board is not built from illegal values.
    world.binding.SyncInternalBoardFromSettings();
    if (!world.IsGestureActive()) safe = {Settings.HandleHeight, Settings.DragLift};
}

void RopeTuning::EnforceGestureSafeTuning() {
    const bool moving = world.IsGestureActive();
    if (!moving) SanitizeHeights();
    // Outside a gesture the present heights become the ones to return to. The same happens if a
    // gesture is running but nothing has been remembered yet.
    if (!moving || !safe) {
        safe = {Settings.HandleHeight, Settings.DragLift};
        return;
    }
    // Unchanged heights end here, which keeps the warning from being logged in each frame of a
    // gesture.
    if (Approximately(Settings.HandleHeight, safe->handleHeight) && Approximately(Settings.DragLift, safe->dragLift))
        return;
    Settings.HandleHeight = safe->handleHeight;
    Settings.DragLift = safe->dragLift;
    Log::Warning(
        "[DadaZARA] 手势进行中已拒绝把手高度/抬起高度修改，并恢复手势前的值；"
        "本次修改不会保留，请等手势结束后重新调整。");
}

float RopeTuning::SanitizeHeight(float value) {
    return std::isfinite(value) && value > 0 ? value : 0;
}

void RopeTuning::SanitizeHeights() {
    Settings.HandleHeight = SanitizeHeight(Settings.HandleHeight);
    Settings.DragLift = SanitizeHeight(Settings.DragLift);
}

void RopeTuning::SanitizePointerParams() {
    const auto keepLegal = [](float& value, float& known, const Range& range) {
        // A legal value also becomes the known one; an illegal one is replaced by it. Both
        // variables are equal afterwards.
        value = known = range.Holds(value) ? value : known;
    };
    keepLegal(Settings.PickDiameterUi, knownPickDiameter, PickDiameterUi);
    keepLegal(Settings.SelectScale, knownSelectScale, SelectScale);
    keepLegal(Settings.PointerDragSpeedUi, knownPointerDragSpeed, PointerDragSpeedUi);
}

// ---- The board and the ropes

template <class Value>
void RopeTuning::SetBoardValue(Value& setting, Value value) {
    // A change during a gesture is dropped, not postponed; the caller has to set it again later.
    if (world.IsGestureActive()) return;
    setting = value;
    world.binding.SyncInternalBoardFromSettings();
}

void RopeTuning::SetGridSpacing(float value) {
    if (!world.binding.IsExplicitBoard()) return SetBoardValue(Settings.GridSpacing, value);
    Log::Warning("[DadaZARA] 已显式绑定 Board，GridSpacing 不能反向修改 Board；请重建 World。");
}

void RopeTuning::SetGridHalf(int value) {
    if (!world.binding.IsExplicitBoard()) return SetBoardValue(Settings.GridHalf, value);
    Log::Warning("[DadaZARA] 已显式绑定 Board，GridHalf 不能反向修改 Board；请重建 World。");
}

void RopeTuning::SetFloorY(float value) {
    if (!world.binding.IsExplicitBoard()) return SetBoardValue(Settings.FloorY, value);
    // Writing the value that the board already has is accepted silently.
    if (!Approximately(value, world.FloorY()))
        Log::Warning("[DadaZARA] 已显式绑定 Board，FloorY 以 Board 为准，拒绝写入 {:.3f}", value);
}

void RopeTuning::SetHandleHeight(float value) {
    if (!world.binding.IsExplicitBoard()) return SetBoardValue(Settings.HandleHeight, Max(value, 0));
    if (!Approximately(value, world.HandleHeight()))
        Log::Warning("[DadaZARA] 已显式绑定 Board，HandleHeight 以 Board 为准，拒绝写入 {:.3f}", value);
}

void RopeTuning::SetDragLift(float value) {
    if (!world.IsGestureActive()) Settings.DragLift = Max(value, 0);
}

void RopeTuning::SetRadius(float radius) {
    if (world.IsGestureActive()) return;
    for (XpbdRope& rope : world.Ropes) rope.Radius = radius;
    world.View().SetVisualRadius(radius);
    // A sleeping world has to wake, as the new radius changes how near the ropes are to touching.
    world.Sleeping = false;
}

void RopeTuning::SetAutoRetract(bool value) {
    // With a policy the setting is not written here; that is left to the policy.
    if (AutoRetractPolicy)
        AutoRetractPolicy->RouteWorldAutoRetract(value);
    else
        Settings.AutoRetract = value;
}

// ---- The pointer

void RopeTuning::SetPickDiameterUi(float value) {
    if (std::isfinite(value)) Settings.PickDiameterUi = knownPickDiameter = PickDiameterUi.Clamp(value);
}

void RopeTuning::SetSelectScale(float value) {
    if (!std::isfinite(value)) return;
    // The known value is updated too, otherwise a later repair would bring back an older scale.
    Settings.SelectScale = knownSelectScale = SelectScale.Clamp(value);
    world.gestures.ApplySelection();
}

void RopeTuning::SetPointerDragSpeedUi(float value) {
    if (std::isfinite(value)) Settings.PointerDragSpeedUi = knownPointerDragSpeed = PointerDragSpeedUi.Clamp(value);
}

// ---- Snapping

SnapRadii RopeTuning::Radii() const {
    return {Settings.SnapLengthGraceRadiusUi, Settings.SnapEnterRadiusUi, Settings.SnapLeaveRadiusUi};
}

void RopeTuning::Store(SnapRadii radii) {
    Settings.SnapLengthGraceRadiusUi = radii.grace;
    Settings.SnapEnterRadiusUi = radii.enter;
    Settings.SnapLeaveRadiusUi = radii.leave;
    // What is stored here becomes the fallback for later repairs, so callers must pass validated
    // radii.
    knownSnap = radii;
}

void RopeTuning::SanitizeSnapRadii() {
    const SnapRadii given = Radii();
    if (std::string error; TryValidateSnapRadii(given, error)) return Store(given);
    // The last legal radii are preferred as a whole. Repairing one by one is for the time before
    // any were stored.
    if (knownSnap) {
        Store(*knownSnap);
        Log::Warning("[DadaZARA] 吸附半径非法（{}），已恢复最近合法值：{}。", Describe(given, 1), Describe(Radii(), 0));
    } else {
        Store(Repaired(given));
        Log::Warning("[DadaZARA] 吸附半径非法（{}），已回退为 {}（其余参数保持不变）。", Describe(given, 1),
                     Describe(Radii(), 0));
    }
}

void RopeTuning::Offer(SnapRadii radii) {
    // A refusal leaves the three settings as they were and its reason in snapConfigError.
    if (TryValidateSnapRadii(radii, snapConfigError)) Store(radii);
}

void RopeTuning::SetSnapLengthGraceRadiusUi(float value) {
    // Just one radius changes, so the order of calls matters. To get from 40/60/80 to 90/100/120,
    // set leave first, then enter, then grace; grace first would be refused, as 90 is not below
    // 60.
    Offer({SnapLengthGraceUi.Clamp(value), Radii().enter, Radii().leave});
}

void RopeTuning::SetSnapEnterRadiusUi(float value) {
    Offer({Radii().grace, SnapEnterUi.Clamp(value), Radii().leave});
}

void RopeTuning::SetSnapLeaveRadiusUi(float value) {
    Offer({Radii().grace, Radii().enter, SnapLeaveUi.Clamp(value)});
}

void RopeTuning::SetCheckSnapLength(bool value) {
    if (Settings.CheckSnapLength == value) return;
    Settings.CheckSnapLength = value;
    // The candidate under a running drag was judged by the old rule, so it is judged again at
    // once.
    if (world.gestures.IsPointerDragging()) world.drops.RefreshCandidate();
}

std::string RopeTuning::SnapConfigDiagnostics() const {
    std::string text =
        fmt::format("{} 逻辑单位 · {:.2f} px/单位", Describe(Radii(), 0), world.screen.UiPixelsPerUnit());
    // Validates into a local string, so asking for diagnostics doesn't overwrite the last refusal.
    // Settings can be illegal here because they may be written without a setter.
    if (std::string error; !TryValidateSnapRadii(Radii(), error)) text += " · 当前配置非法：" + error;
    if (!snapConfigError.empty()) text += " · 最近拒绝：" + snapConfigError;
    return text;
}

}  // namespace DadaZARA
