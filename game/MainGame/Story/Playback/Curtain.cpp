/*
 * Keeps a picture over the scene while the next story gets ready, then fades it out and destroys
 * it. HoldCopy makes a sheet of its own and passes it to Hold, which starts Rise on the
 * application, so the wait is not tied to the caller.
 */
#include "MainGame/Story/Playback/Curtain.h"

#include "MainGame/Common/BlockedTaps.h"
#include "MainGame/Guides/Chains/HubMoment.h"
#include "MainGame/Story/Playback/StoryDialogPanel.h"
#include "ReZazeroveUI/Panels/Pictures.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "ui/Motion.h"

namespace MainGame {

static constexpr const char* Name = "curtain";

// Also true when no story plays, so the wait ends at once if none has begun.
static bool IsNextWhole() {
    const auto* story = Panels::Get<StoryDialogPanel>(PanelType::StoryDialogPanel);
    return !HubMoment::IsStoryPlaying() || (story && story->IsWhole());
}

static Task Rise(Ref<Node> picture) {
    constexpr double NextStepSeconds = 0.2;  // at most
    constexpr float FadeSeconds = 0.3f;
    {
        // Bound to this block: taps pass again before the fade starts.
        const BlockedTaps blocked(Application::Current().world.Scene());  // who taps means what he sees
        co_await Until(HubMoment::IsStoryPlaying, NextStepSeconds);
        co_await Until(IsNextWhole, LongestWaitForPictures);
    }
    if (!picture) co_return;
    FadeTo(picture->GetOrAdd<CanvasGroup>(), 0, FadeSeconds);
    co_await Seconds(FadeSeconds);
    Destroy(picture.Get());
}

void Curtain::Hold(Ref<Node> picture) {
    Application::Current().Start(Rise(std::move(picture)));
}

void Curtain::HoldCopy(const Node& picture) {
    if (Application::Current().Quitting()) return;
    Node& sheet = Application::Current().world.Scene().AddChild(Name, Node::Shape::Rectangle);
    sheet.Add<Canvas>().SetOrder(UIManager::GlobalLayerSortingOrder + 1);
    Copy(picture, sheet);
    Hold(&sheet);
}

bool Curtain::IsDown() {
    // Finds the sheet of HoldCopy by its name; a picture given straight to Hold counts only if it
    // bears that name.
    return Application::Current().world.Scene().Find(Name);
}

}  // namespace MainGame
