/*
 * Forwards clicks on a plain rectangle, and answers short taps with sparks.
 * ClickFeedbackController reads the pointers at every update, remembers one press and plays it
 * from a small pool of particles when the finger lifts in time.
 */
#include "MainGame/Common/Taps.h"

#include <algorithm>

#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/ResourceManager.h"
#include "core/Now.h"
#include "ui/Interface.h"
#include "ui/widgets/Particles.h"

namespace MainGame {

static Interface& Ui() {
    return Application::Current().Service<Interface>();
}

void TapArea::OnClick(PointerEvent&) {
    if (click) click();
    clicked();
}

// ---- ClickFeedbackController

void ClickFeedbackController::EnsureCreated() {
    UIManager* panels = UIManager::Instance();
    // Does nothing while the layer already has one, so it can be called repeatedly.
    if (panels && !panels->TipLayer().InSubtree<ClickFeedbackController>())
        ResourceManager::Instance()->Instantiate("UI/ClickFeedback", &panels->TipLayer());
}

void ClickFeedbackController::OnUpdate() {
    const double now = Now(Clock::Scaled);
    for (const Pointers::Pointer& pointer : Ui().pointers.All()) {
        // A later finger replaces an earlier one, whose release then goes unanswered.
        if (pointer.phase == Pointers::Phase::Began) press = {pointer.id, now, pointer.position};
        if (!press || press->pointer != pointer.id) continue;
        // With the default of 0.35, a release after 0.2 s gives sparks and one after 0.5 s gives
        // none.
        if (pointer.phase == Pointers::Phase::Ended && now - press->since <= longPressThreshold) {
            if (!clickSoundName.empty()) Ui().sound(clickSoundName);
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
    // Grows only while the oldest is still playing and there is room. With five playing, the
    // oldest is restarted and moves to the back, which keeps the order by age.
    if (slots.empty() || (slots.front()->Playing() && std::ssize(slots) < maxParticles))
        return *slots.emplace_back(sparks->Instantiate(node).Get<Particles>());
    std::rotate(slots.begin(), slots.begin() + 1, slots.end());
    return *slots.back();
}

REGISTER(TapArea, ClickFeedbackController)

}  // namespace MainGame
