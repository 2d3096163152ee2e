/*
 * Keeps a camera that looks straight down high enough to show the board with its ropes and
 * handles. UpdateLayout is the full path: ApplyViewport settles the pixels, MeasureContent the
 * extent, and ApplyCamera derives the height from both. OnLateUpdate repeats this when the screen
 * or a tuning value changes. While a gesture lasts, the content is not measured again and new
 * framings wait, so the view stays steady under the finger.
 */
#include "DadaZARA.View/RopeCameraRig.h"

#include <fmt/format.h>

#include <algorithm>
#include <numbers>

#include "DadaZARA/World/RopeWorld.h"
#include "ReZazeroveUI/Widgets/CameraComponents.h"
#include "core/Application.h"
#include "core/maths/Euler.h"
#include "core/maths/Maths.h"

namespace DadaZARA {

using namespace engine;

REGISTER(RopeCameraRig)

std::optional<float> RopeFramingMath::TryNormalizeFraming(float raw) {
    // Finite values outside the range are pulled into it; only NaN and infinity are refused.
    return std::isfinite(raw) ? std::optional(std::clamp(raw, MinFraming, MaxFraming)) : std::nullopt;
}

float RopeFramingMath::EffectiveFraming(float framing) {
    // Whatever is not above AutoFraming means the plain fit, a factor of 1.
    return std::isfinite(framing) && framing > AutoFraming ? Min(framing, MaxFraming) : 1;
}

bool RopeFramingMath::IsPreview(float framing) {
    return framing > AutoFraming && framing < PlayableMinFraming;
}

float RopeFramingMath::FitY(float hMax, float xHalf, float zHalf, float aspect) {
    // The view's half width is its half height times the aspect, so the x extent is divided by it.
    // Halves of 2 in x and 3 in z at aspect 0.5 need max(3, 4) = 4.
    const float half = Max(Max(zHalf, 0), Max(xHalf, 0) / Max(aspect, 0.05f));
    // The distance is counted from the top of the content, where the view is narrowest, hence hMax
    // is added.
    return Max(Max(hMax, 0) + half / std::tan(HalfVerticalFovRadians), MinCameraY);
}

float RopeFramingMath::CameraY(float fitY, float framing) {
    // The lower limit is applied again after the product, as a framing below 1 could take the
    // height under it.
    return Max(Max(fitY, MinCameraY) * EffectiveFraming(framing), MinCameraY);
}

bool RopeFramingMath::Contains(const Box& rect, Vec2 point) {
    return point.x >= rect.min.x && point.x <= rect.max.x && point.y >= rect.min.y && point.y <= rect.max.y;
}

std::array<Vec3, 8> RopeFramingBounds::Corners() const {
    return {Vec3{MinX, FloorY, MinZ}, {MaxX, FloorY, MinZ}, {MaxX, FloorY, MaxZ}, {MinX, FloorY, MaxZ},
            {MinX, HMax, MinZ},       {MaxX, HMax, MinZ},   {MaxX, HMax, MaxZ},   {MinX, HMax, MaxZ}};
}

namespace {

Vec2 ScreenSize() {
    // At least one pixel each way, so that later divisions hold.
    return glm::max(Application::Current().Service<Scenery>().Screen(), 1.0f);
}

Bounds3 OnFloor(const BoardRect& rect) {
    return {{rect.XMin, 0, rect.ZMin}, {rect.XMax, 0, rect.ZMax}};
}

}  // namespace

void RopeCameraRig::Bind(Camera* camera, RopeWorld* boundWorld, const RopeSettings& fallback, float framing) {
    cam = camera;
    world = boundWorld;
    settings = fallback;
    if (world) world->screen.CameraRig = Ref(this);
    // A framing that is not finite keeps the one from before.
    appliedFraming = rawFraming = RopeFramingMath::TryNormalizeFraming(framing).value_or(rawFraming);
    framingPending = false;
    // The old world's extent must not be used for the new one.
    content.reset();
    if (!cam) return;
    cam->orthographic = false;
    cam->fieldOfView = RopeFramingMath::FixedVerticalFov;
    UpdateLayout();
}

void RopeCameraRig::OnLateUpdate() {
    if (!cam) return;
    const bool retuned = !std::ranges::equal(tuning, CurrentTuning(), Maths::Approximately);
    // A new screen size is handled even during a gesture, since the old viewport no longer fits. A
    // pending framing then stays pending for a later frame.
    if (screen != ScreenSize() || (retuned && !GestureActive()))
        UpdateLayout();
    else if (framingPending && !GestureActive())
        CommitFraming();
}

// ---- What it reads of the world

const RopeSettings& RopeCameraRig::Settings() const {
    return world ? world->Settings() : settings;
}

bool RopeCameraRig::GestureActive() const {
    return world && world->IsGestureActive();
}

float RopeCameraRig::FloorY() const {
    return world ? world->FloorY() : settings.FloorY;
}

float RopeCameraRig::HandleHeight() const {
    return world ? world->HandleHeight() : settings.HandleHeight;
}

float RopeCameraRig::LargestRadius() const {
    float radius = 0;
    if (world)
        for (const XpbdRope& rope : world->Ropes) radius = Max(rope.Radius, radius);
    return radius;
}

// The values besides the measured content on which the bounds depend. OnLateUpdate compares them
// with those of the last ApplyCamera to notice a change.
RopeCameraRig::Tuning RopeCameraRig::CurrentTuning() const {
    return {HandleHeight(), Settings().DragLift, Settings().GridSpacing,
            FloorY(),       LargestRadius(),     static_cast<float>(Settings().GridHalf)};
}

// ---- Framing

bool RopeCameraRig::SetFraming(float value) {
    std::string error;
    return SetFraming(value, error);
}

bool RopeCameraRig::SetFraming(float value, std::string& error) {
    const auto framing = RopeFramingMath::TryNormalizeFraming(value);
    if (!framing) {
        error = "取景参数必须是有限数（拒绝 NaN/Infinity），当前值未改变";
        return false;
    }
    // During a gesture the value is only stored; if several arrive, the last one is applied once
    // the gesture ends.
    rawFraming = *framing;
    framingPending = true;
    if (!GestureActive()) CommitFraming();
    return true;
}

void RopeCameraRig::CommitFraming() {
    framingPending = false;
    appliedFraming = rawFraming;
    ++framingApplyCount;
    if (cam) ApplyCamera();
}

void RopeCameraRig::UpdateLayout() {
    if (!cam) return;
    // The aspect comes from the viewport and the bounds from the content, so the camera has to
    // come last.
    ApplyViewport();
    if (world && !GestureActive()) MeasureContent();
    ApplyCamera();
}

Bounds3 RopeCameraRig::Frame() const {
    const IBoard* board = world ? world->Board() : nullptr;
    const BoardRect seen = board ? board->VisualBounds() : BoardRect{};
    const bool finite = board && seen.IsFinite();
    if (finite && seen.Width() > 0 && seen.Height() > 0) {
        const BoardBounds& play = board->PlayBounds();
        // Covers the play area as well, in case it reaches beyond what is seen.
        return OnFloor(seen).With(OnFloor(play.Kind() == BoardBoundsKind::Rect ? play.Rect() : seen));
    }
    // Without a usable rectangle the frame is a square around the origin. A flat one from -1 to 2
    // in x gives a limit of 2; without finite bounds, a spacing of 0.625 and a half count of 4
    // give 2.75.
    const float limit =
        finite ? std::max({std::abs(seen.XMin), std::abs(seen.XMax), std::abs(seen.ZMin), std::abs(seen.ZMax)})
               : Max(Settings().GridSpacing * static_cast<float>(Settings().GridHalf), 0) + 0.25f;
    return OnFloor({-limit, -limit, limit, limit});
}

// Needs a world. Rope points and pins may lie outside the board, so they widen the frame.
void RopeCameraRig::MeasureContent() {
    Bounds3 extent = Frame();
    for (const XpbdRope& rope : world->Ropes) extent = extent.With(Bounds3::Of(rope.P));
    for (const RopeHandle& handle : world->Handles) extent = extent.With({handle.Pin, handle.Pin});
    content = Content{extent, LargestRadius()};
}

RopeFramingBounds RopeCameraRig::ComputeBounds() const {
    using namespace RopeFramingMath;
    // Nothing is measured yet without a world, or when binding happens during a gesture; the bare
    // frame is used then.
    const auto [extent, radius] = content ? *content : Content{Frame(), 0};
    // Half the diagonal of a square handle, so that it fits at whatever angle it is turned.
    const Bounds3 padded = extent.Grown(radius + HandleVisualSize * std::numbers::sqrt2_v<float> / 2 + ContentPadding);
    // Leaves height for a handle that is being dragged, so that lifting it needs no camera move.
    const float liftedHandle = radius + Max(HandleHeight(), 0) + Max(Settings().DragLift, 0) + HandleVisualSize / 2;
    const float top = std::max({FloorY(), extent.Max.y, liftedHandle}) + 0.02f;
    return {padded.Min.x, padded.Max.x, padded.Min.z, padded.Max.z, Min(FloorY(), 0), Max(top, 0.1f)};
}

void RopeCameraRig::ApplyCamera() {
    // Recorded here so that OnLateUpdate does not see the same change again.
    tuning = CurrentTuning();
    bounds = ComputeBounds();
    lastLayoutError.clear();
    fitY = RopeFramingMath::FitY(bounds.HMax, bounds.HalfX(), bounds.HalfZ(), ViewportAspect());
    PlaceCamera(RopeFramingMath::CameraY(fitY, appliedFraming));
    // A preview may cut off the edges on purpose, so it is not raised to fit.
    if (Preview()) return;
    // Each step adds 5 percent, at most eight times, which is about 1.48 times the height. If that
    // is not enough, the camera stays there and the error is kept for display.
    for (int raises = 0; raises < 8 && !ProjectionFits(); ++raises) PlaceCamera(cameraY * 1.05f);
    if (!ProjectionFits()) lastLayoutError = fmt::format("包围盒投影仍超出视口（framing={:.2f}）", EffectiveFraming());
}

void RopeCameraRig::PlaceCamera(float height) {
    cameraY = height;
    cam->node.SetWorldPosition(Up * height);
    cam->node.SetRotation(Euler({90, 0, 0}));
    // The near plane grows with the height, 0.1 at a height of 10, which keeps depth precision
    // usable.
    cam->nearPlane = std::clamp(height * 0.01f, 0.05f, 1.0f);
    cam->farPlane = height + Max(2 * bounds.HMax + 5, 20);
}

bool RopeCameraRig::ProjectionFits() const {
    const CameraView view = cam->View();
    return std::ranges::all_of(bounds.Corners(), [&](Vec3 corner) {
        const Vec3 seen = view.ToScreen(corner);
        // As a share of the viewport, so the small tolerance does not depend on the resolution. A
        // corner behind the camera fails through its z.
        const Vec2 share = (Vec2(seen) - view.pixels.min) / view.pixels.Size();
        return seen.z > 0 && RopeFramingMath::Contains(Box{{0, 0}, {1, 1}}.Grown(0.0005f), share);
    });
}

// ---- The viewport

void RopeCameraRig::ApplyViewport() {
    screen = ScreenSize();
    Box area{{0, 0}, screen};
    if (minViewportAspect > 0) area = ReZazerove::CameraWidthController::CalcMinAspectViewport(area, minViewportAspect);

    // A quarter of each side is always left to the board.
    Vec2 low(reservation.margins.x, reservation.margins.y), high(reservation.margins.z, reservation.margins.w);
    // Margins that fit are granted in full. On a width of 1000, margins of 600 and 400 exceed the
    // room of 750, so both are cut by 0.75 to 450 and 300, leaving 250.
    const Vec2 room = 0.75f * area.Size(), granted = room / glm::max(low + high, room);
    low *= granted;
    high *= granted;
    viewport = Box::FromSize(area.min + low, glm::max(area.Size() - low - high, 1.0f));
    cam->SetPixels(viewport);
    // FitY works with this aspect, so ApplyCamera must follow each change of the viewport.
    cam->aspect = ViewportAspect();
}

float RopeCameraRig::ViewportAspect() const {
    return viewport.Size().y > 0 ? viewport.Size().x / viewport.Size().y : 1;
}

std::string RopeCameraRig::ViewportText() const {
    return fmt::format("{:.0f}×{:.0f} @({:.0f},{:.0f})", viewport.Size().x, viewport.Size().y, viewport.min.x,
                       viewport.min.y);
}

void RopeCameraRig::SetMinViewportAspect(float minAspect) {
    if (Maths::Approximately(Max(minAspect, 0), minViewportAspect)) return;
    // Zero or less turns the minimum off.
    minViewportAspect = Max(minAspect, 0);
    UpdateLayout();
}

bool RopeCameraRig::SetViewportReservation(Owner owner, float left, float bottom, float right, float top) {
    // One sum tests all four, as a NaN or an infinity in it cannot cancel out to a finite number.
    if (!owner || !std::isfinite(left + bottom + right + top)) return false;
    const glm::vec4 margins = glm::max(glm::vec4(left, bottom, right, top), 0.0f);
    if (owner == reservation.owner &&
        std::equal(&margins.x, &margins.x + 4, &reservation.margins.x, Maths::Approximately))
        return true;
    // There is room for one reservation: a new owner replaces the previous one.
    reservation = {owner, margins};
    // Without a camera the margins are only kept, and Bind applies them later.
    if (!cam) return true;
    // Skips UpdateLayout because margins do not change the content, which need not be measured
    // again.
    ApplyViewport();
    ApplyCamera();
    return true;
}

void RopeCameraRig::ClearViewportReservation(Owner owner) {
    // A null owner clears the reservation whoever holds it; otherwise only its holder can.
    if (!reservation.owner || (owner && owner != reservation.owner)) return;
    reservation = {};
    UpdateLayout();
}

void RopeCameraRig::SuppressInteraction(Owner owner) {
    // The latest owner takes over, and from then on a release by the earlier one has no effect.
    if (owner) suppressor = owner;
}

void RopeCameraRig::ReleaseInteraction(Owner owner) {
    if (!owner || owner == suppressor) suppressor = nullptr;
}

}  // namespace DadaZARA
