/*
 * Looks up nodes, measures them on the screen, and drives the small components that answer taps
 * and rock a bubble. The boxes go through screen pixels, which is how nodes on different canvases
 * can be compared. The click feedback lives once on the tip layer: the pointers' tapped event
 * marks the current press as used by a control, and OnUpdate decides at its end whether to play
 * sparks and a sound.
 */
#include "MainGame/View/Common/ViewUtilities.h"

#include <algorithm>
#include <glm/gtc/quaternion.hpp>

#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/ResourceManager.h"
#include "core/Application.h"
#include "core/Now.h"
#include "ui/Interface.h"
#include "ui/widgets/Particles.h"

namespace MainGame {

static Interface& Ui() {
    return Application::Current().Service<Interface>();
}

Node* TransformExtensions::FindGameObject(Node& root, std::string_view path) {
    if (path.empty()) return nullptr;
    Node* found = root.Find(path);
    return found ? found : root.FindDeep(path);
}

Box ScreenBox(const Node& node) {
    const Box area = node.Area();
    // Begins as an empty box on one corner and grows over the other three, because a turned or
    // mirrored node need not have its least pixel at its own minimum.
    Box covered = Box::Around(Ui().ToScreen(node, area.min), {0, 0});
    for (const glm::vec2 corner : {glm::vec2(0, 1), glm::vec2(1, 1), glm::vec2(1, 0)}) {
        const glm::vec2 point = Ui().ToScreen(node, area.At(corner));
        covered = {glm::min(covered.min, point), glm::max(covered.max, point)};
    }
    return covered;
}

Box BoxIn(const Node& space, const Node& node) {
    const Box pixels = ScreenBox(node);
    Box local;
    Ui().ToLocal(space, pixels.min, local.min);
    Ui().ToLocal(space, pixels.max, local.max);
    return local;
}

void TapArea::OnClick(PointerEvent&) {
    if (click) click();
    clicked();
}

// ---- ClickFeedbackController

void ClickFeedbackController::EnsureCreated() {
    UIManager* panels = UIManager::Instance();
    // The search makes repeated calls harmless: a layer that has the feedback gets no second one.
    if (panels && !panels->TipLayer().InSubtree<ClickFeedbackController>())
        ResourceManager::Instance()->Instantiate("UI/ClickFeedback", &panels->TipLayer());
}

void ClickFeedbackController::OnCreated() {
    Ui().pointers.tapped.Add({this, &ClickFeedbackController::OnControlUsed});
}

void ClickFeedbackController::OnControlUsed(Node&) {
    if (press) press->usedControl = true;
}

void ClickFeedbackController::OnUpdate() {
    const double now = Now(Clock::Scaled);
    for (const Pointers::Pointer& pointer : Ui().pointers.All()) {
        // Only one press is remembered. A second finger replaces the first, whose release then
        // plays nothing.
        if (pointer.phase == Pointers::Phase::Began) press = {pointer.id, now, pointer.position};
        if (!press || press->pointer != pointer.id) continue;
        // With the threshold of 0.35, a finger down at 10.0 and up at 10.3 gets sparks where it
        // came down; up at 10.4 it gets none.
        if (pointer.phase == Pointers::Phase::Ended && now - press->since <= longPressThreshold) {
            if (!press->usedControl) Ui().sound(clickSoundName);
            PlayAt(press->position);
        }
        if (pointer.phase == Pointers::Phase::Ended || pointer.phase == Pointers::Phase::Cancelled) press.reset();
    }
}

void ClickFeedbackController::PlayAt(glm::vec2 screenPoint) {
    glm::vec2 point;
    if (!sparks || !Ui().ToLocal(node, screenPoint, point)) return;
    Particles& slot = TakeSlot();
    slot.node.SetPosition({point, 0});
    slot.Clear();
    slot.Play();
}

// All play equally long, so the first is free if any is.
Particles& ClickFeedbackController::TakeSlot() {
    // With a limit of 5, a new slot is made only while the oldest still plays and there are fewer
    // than 5. After that the oldest is taken, even in the middle of its play.
    if (slots.empty() || (slots.front()->Playing() && std::ssize(slots) < maxParticles))
        return *slots.emplace_back(sparks->Instantiate(node).Get<Particles>());
    // The reused slot moves to the back, which keeps the longest playing one in front.
    std::rotate(slots.begin(), slots.begin() + 1, slots.end());
    return *slots.back();
}

// ---- WaveBubble

void WaveBubble::OnEnabled() {
    if (playOnEnable) Play();
}

void WaveBubble::Play() {
    waveTween.Kill();
    const auto tilt = [base = baseRotation](Node& bubble, float degrees) {
        bubble.SetRotation(base * glm::angleAxis(glm::radians(degrees), glm::vec3(0, 0, 1)));
    };
    // With the defaults it goes from -12 to 12 degrees in half a second and back in another half.
    waveTween = Tween::FromTo(node, tilt, -waveAngle, waveAngle, waveDuration);
    waveTween.SetEase(waveEase).SetLoops(waveLoops, Tween::Loop::BackAndForth);
}

void WaveBubble::Stop() {
    waveTween.Kill();
    // Killing the tween leaves the node at whatever tilt it had reached, so the rotation is put
    // back here.
    node.SetRotation(baseRotation);
}

REGISTER(TapArea, ClickFeedbackController, WaveBubble)

}  // namespace MainGame
