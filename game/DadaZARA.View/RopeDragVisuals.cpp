/*
 * Shows a drag in two separate components. The first keeps nine lines and one mesh of dots, made
 * on first use; showing a mark rewrites its points and hiding it empties them. The second draws a
 * callout: it picks the text, which is the hint while a pointer drags and the latest result for a
 * while afterwards, measures it, has it placed beside the finger and draws it, all worked out
 * again in each GUI pass.
 */
#include "DadaZARA.View/RopeDragVisuals.h"

#include <algorithm>

#include "DadaZARA.View/RopeCameraRig.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "DadaZARA.View/RopeRenderAssets.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/maths/Maths.h"
#include "immediate/Gui.h"

namespace DadaZARA {

using namespace engine;

namespace {

const glm::vec4 Legal{0.38f, 1, 0.52f, 0.95f}, Refused{1, 0.36f, 0.3f, 0.95f}, Held{0.4f, 0.86f, 1, 0.95f},
    Partner{0.4f, 0.86f, 1, 0.7f}, Free{0.58f, 0.82f, 1, 0.55f};
constexpr float ThinnestLine = 0.004f, SmallestDot = 0.005f;

template <class Renderer>
Renderer* AddMark(Node& parent, const char* name) {
    auto& mark = parent.AddChild(name).Add<Renderer>();
    mark.material = RopeRenderAssets::Shared();
    BlendOverBoard(mark, RopeLayer::Marks);
    return &mark;
}

}  // namespace

// ---- The marks

void RopeDragVisuals::EnsureBuilt() {
    // The dots are made last, so that they exist means the lines do too. The names below stand in
    // the order of the enum, which is also the index into `lines`.
    if (dots) return;
    constexpr const char* Names[LineCount] = {"CandidateRing", "InvalidA",           "InvalidB",
                                              "InvalidC",      "InvalidD",           "SelectOuter",
                                              "SelectInner",   "SelectPartnerOuter", "SelectPartnerInner"};
    for (int line = 0; line < LineCount; ++line) lines[line] = AddMark<LineRenderer>(node, Names[line]);
    dots = AddMark<MeshRenderer>(node, "AvailableMarkers");
    dots->mesh = std::make_shared<Mesh>("RopeAvailableMarkers");
    dots->state.blend = Blend::Add;  // lights in the dark holes; laid over them, they would be grey
    RopeRenderAssets::ApplyTint(*dots, Free, 0.3f);
    vertices.reserve(4096);
    triangles.reserve(8192);
}

void RopeDragVisuals::Show(Line line, std::span<const Vec3> points, float width, glm::vec4 color) {
    // Rings and the square are closed, while a stroke of two points stays open. One style object
    // serves all lines, so everything in it that differs between them is set again here.
    style.closed = points.size() > 2;
    style.startWidth = style.endWidth = Max(width, ThinnestLine);
    lines[line]->SetStyle(style);
    lines[line]->SetPoints(points);
    RopeRenderAssets::ApplyTint(*lines[line], color, 0.35f);
}

void RopeDragVisuals::ShowSelection(Vec3 center, Vec3 partnerCenter, float radius, float width) {
    EnsureBuilt();
    Show(SelectOuter, LevelCircle<RingSegments>(center, radius), width, Held);
    Show(SelectInner, LevelCircle<RingSegments>(center, 0.62f * radius), width, Held);
    Show(SelectPartnerOuter, LevelCircle<RingSegments>(partnerCenter, 0.55f * radius), width, Partner);
    Show(SelectPartnerInner, LevelCircle<RingSegments>(partnerCenter, 0.34f * radius), width, Partner);
}

void RopeDragVisuals::ShowAvailable(std::span<const Vec3> centers, float radius, std::span<const Vec3> secondary,
                                    float secondaryRadius) {
    EnsureBuilt();
    vertices.clear();
    triangles.clear();
    AddDots(centers, radius);
    AddDots(secondary, secondaryRadius);
    dots->mesh->Set(vertices, triangles);
    AvailableMarkerCount = static_cast<int>(centers.size() + secondary.size());
}

void RopeDragVisuals::AddDots(std::span<const Vec3> centers, float radius) {
    const auto rim = LevelCircle<DotSegments>(Vec3(0), Max(radius, SmallestDot));
    for (const Vec3 center : centers) {
        const size_t middle = vertices.size();
        vertices.push_back({.position = center});
        for (size_t corner = 0; corner < rim.size(); ++corner) {
            vertices.push_back({.position = center + rim[corner]});
            // The next corner comes before this one, which turns the triangle's normal to +y.
            // After corner 9 the remainder leads back to the first rim vertex. The next corner may
            // not have been added yet, but the indices are not used until the mesh is set.
            for (const size_t index : {middle, middle + 1 + (corner + 1) % rim.size(), middle + 1 + corner})
                triangles.push_back(static_cast<uint16_t>(index));
        }
    }
}

void RopeDragVisuals::ShowCandidate(Vec3 center, float radius, float width, bool legal, std::string_view reason) {
    EnsureBuilt();
    // What was shown before has to go first: a ring may give way to a sign, and the cross and the
    // bars share InvalidB but not their other line.
    HideCandidate();
    LastCandidateRadius = radius;
    LastCandidateWidth = Max(width, ThinnestLine);
    if (legal) return Show(CandidateRing, LevelCircle<RingSegments>(center, radius), width, Legal);

    const auto at = [&](float x, float z) { return center + Vec3(x, 0, z) * radius; };
    const auto stroke = [&](Line line, float fromZ, float toZ) {
        Show(line, std::array{at(-0.72f, fromZ), at(0.72f, toZ)}, width, Refused);
    };
    if (reason == DropReason::Occupied) {
        stroke(InvalidA, -0.72f, 0.72f);
        stroke(InvalidB, 0.72f, -0.72f);
    } else if (reason == DropReason::Length) {
        constexpr float Side = 0.75f;
        Show(InvalidC, std::array{at(-Side, -Side), at(-Side, Side), at(Side, Side), at(Side, -Side)}, width, Refused);
    } else {
        stroke(InvalidD, -0.26f, -0.26f);
        stroke(InvalidB, 0.26f, 0.26f);
    }
}

void RopeDragVisuals::HideLines(Line first, Line last) {
    // Goes by the order of the enum, so a new line must be put inside the range that should hide
    // it. Before the first build the entries are null and are passed over.
    for (int line = first; line <= last; ++line)
        if (lines[line]) lines[line]->SetPoints({});
}

void RopeDragVisuals::HideAvailable() {
    if (dots) ShowAvailable({}, 0);
}

void RopeDragVisuals::HideCandidate() {
    HideLines(CandidateRing, InvalidD);
}

void RopeDragVisuals::Hide() {
    HideLines(CandidateRing, SelectPartnerInner);
    HideAvailable();
}

// ---- The callout

void RopeDropFeedback::OnCreated() {
    auto& view = node.Add<GuiView>();
    view.takesTouches = false;
    view.passes.Add({this, &RopeDropFeedback::OnGui});
}

void RopeDropFeedback::ShowResult(std::string_view text) {
    if (text.empty()) return;
    result = text;
    resultUntil = Application::Current().clocks.RealNow() + ResultSeconds;
    // Kept now, because the result stays up after the drag has ended. (0, 0) stands for no place,
    // and TryGetLayout then takes the gesture's own position.
    resultAnchor = world ? world->gestures.DragScreenPosition() : Vec2(0);
}

std::string_view RopeDropFeedback::Text() const {
    if (!world) return {};
    // The hint wins over a result whose time is not yet up. Nothing clears an expired result; it
    // merely stops being returned.
    if (world->gestures.IsPointerDragging()) return world->drops.DropHint();
    return Application::Current().clocks.RealNow() < resultUntil ? result : std::string_view();
}

int RopeDropFeedback::FontPixels(float pixelsPerUnit) {
    // A scale of 1 gives 14 pixels and 8 gives 112; at 0.5 it would be 7, which the lower limit
    // raises to 12.
    return std::max(static_cast<int>(Maths::RoundHalfEven(std::clamp(pixelsPerUnit, 0.5f, 8.0f) * FontLogical)), 12);
}

float RopeDropFeedback::GapPixels(float pixelsPerUnit) {
    return std::clamp(pixelsPerUnit, 0.5f, 8.0f) * GapLogical;
}

float RopeDropFeedback::PixelsPerUnit() const {
    return std::clamp(world->screen.UiPixelsPerUnit(), 0.5f, 8.0f);
}

bool RopeDropFeedback::TryGetLayout(std::string_view text, int& fontSize, GuiRect& rect) {
    fontSize = 0;
    rect = {};
    if (!world || text.empty()) return false;
    const float unit = PixelsPerUnit(), pad = Padding();
    fontSize = FontPixels(unit);
    style.fontSize = static_cast<float>(fontSize);
    const GuiRect safe = RopeHudLayout::SafeGui();
    // Measured with the font size set above. The upper limit is at least 20 pixels, as `unit` is
    // no less than 0.5, so it cannot drop below the lower one however narrow the safe area is.
    const float width = std::clamp(style.Width(text), 1.0f, Max(40 * unit, safe.width - 2 * pad));
    const Vec2 size(width + 2 * pad, style.Height(text, width) + 1.4f * pad);

    const bool atResult = !world->gestures.IsPointerDragging() && resultAnchor != Vec2(0);
    const Vec2 anchor = RopeFramingMath::ScreenToGui(atResult ? resultAnchor : world->gestures.DragScreenPosition(),
                                                     world->View().ScreenSize().y);
    // The radius to keep clear, in pixels: a pick diameter of 60 at 2 pixels per unit gives 2 *
    // (30 + 4) = 68.
    const float finger = unit * (world->Settings().PickDiameterUi / 2 + OcclusionExtraLogical);
    return RopeHudLayout::TryPlaceCallout(anchor, size, safe, finger, GapPixels(unit), rect);
}

void RopeDropFeedback::OnGui(Gui& gui) {
    int fontSize = 0;
    GuiRect rect;
    // Needed before the label for more than the place, as it also puts the font size into `style`.
    if (!TryGetLayout(Text(), fontSize, rect)) return;
    const float pad = Padding();
    gui.Fill(rect, Color::From({0.05f, 0.06f, 0.08f, 0.88f}));
    // Taking off the same 2 * pad that the layout added leaves the measured width, so the text
    // wraps as it was measured. In height 1.4 * pad was added and only 0.7 is taken off, which
    // leaves some slack.
    gui.Label({rect.x + pad, rect.y + 0.35f * pad, rect.width - 2 * pad, rect.height - 0.7f * pad}, Text(), style);
}

}  // namespace DadaZARA
