/*
 * Lead looks for a way at intervals and keeps only the anchor's id; the hand then stays at
 * whatever anchor is registered under it. A tap on an anchor drops the id, and disabling the panel
 * puts the hand to rest.
 */
#include "MainGame/Guides/WayReminder.h"

#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Guides/Pointing.h"
#include "MainGame/Story/StoryTriggerQueue.h"
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/Now.h"
#include "ui/widgets/Label.h"

namespace MainGame {

void WayReminder::OnStart() {
    GuideAnchorRegistry::OnAnchorClicked().Add({this, &WayReminder::OnAnchorClicked});
}

void WayReminder::OnDisabled() {
    BasePanel::OnDisabled();
    reminder.Rest();
}

void WayReminder::OnAnchorClicked(const std::string& anchorId) {
    // Any anchor's tap forgets the way, but only the right one counts as followed.
    if (std::exchange(wayId, {}) == anchorId) OnFollowed();
}

bool WayReminder::IsHeBusy() {
    const auto isThere = [](std::string_view anchorId) { return GuideAnchorRegistry::TryGet(anchorId) != nullptr; };
    return SceneTransitionManager::Instance()->IsLoading() || !Attention::Current().IsClear() ||
           !StoryTriggerQueue::Current().IsIdle() || IsAnyCommandUnderWay() || isThere("message.choices") ||
           isThere("message.typing");
}

void WayReminder::Lead(const std::function<Way()>& find) {
    constexpr double SecondsBetweenLooks = 0.2;
    if (!reminder.IsDue()) return;
    // Once the hand is seen it keeps its way. Before that, a look at 10.0 puts the next one at
    // 10.2 or later.
    if (const double now = Now(Clock::Unscaled); !reminder.IsSeen() && now >= nextLook) {
        nextLook = now + SecondsBetweenLooks;
        const Way way = find();
        wayId = way.anchor ? way.anchor->AnchorId() : "";
        if (way.anchor) SetHint(*hint, *words, way.words);
    }
    // Looked up by its id each time, since the anchor may have gone after the last look.
    IGuideAnchor* anchor = GuideAnchorRegistry::TryGet(wayId);
    anchor ? reminder.Point(*guide, anchor->Target(), hint.Get()) : reminder.Rest();
}

}  // namespace MainGame
