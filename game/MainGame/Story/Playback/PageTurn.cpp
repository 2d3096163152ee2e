/*
 * Covers the gap between two stories with a copy of the last picture. TurnPage copies the leaving
 * story's place onto a sheet that blocks taps, waits for that panel to go and hands the sheet to
 * the caller. UncoverStory then waits for the next story to stand behind it and fades it.
 */
#include "MainGame/Story/Playback/PageTurn.h"

#include "MainGame/Story/Playback/StoryDialogPanel.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Application.h"
#include "ui/Canvas.h"
#include "ui/Motion.h"

namespace MainGame {

ConditionWait UntilStoryHasLeft() {
    constexpr double LimitSeconds = 1;
    const auto hasLeft = [] {
        const AbstractBasePanel* story = Panels::Get(PanelType::StoryDialogPanel);
        return !story || !story->node.Active();
    };
    return Until(hasLeft, LimitSeconds);
}

TaskOf<std::unique_ptr<BlockedTaps>> TurnPage() {
    const auto* story = Panels::Get<StoryDialogPanel>(PanelType::StoryDialogPanel);
    if (!story || !story->Place()) co_return nullptr;
    const Attention::Turn turn = Attention::Current().Seize("a page that turns");
    auto page = std::make_unique<BlockedTaps>(Application::Current().world.Scene());
    page->sheet->Get<Canvas>()->SetOrder(UIManager::GlobalLayerSortingOrder - 1);
    Copy(*story->Place(), *page->sheet);
    co_await UntilStoryHasLeft();
    // The sheet can be destroyed during the wait; the caller then gets null, as if there had been
    // no story.
    if (!page->sheet) co_return nullptr;
    page->sheet->Get<Canvas>()->SetOrder(UIManager::GlobalLayerSortingOrder + 1);
    StoryDialogPanel::SpeakAfter(*page->sheet);
    co_return page;
}

Task UncoverStory(std::unique_ptr<BlockedTaps> page) {
    // This task owns the page until the fade is over, so the sheet is not given up halfway.
    if (page) co_await UncoverStory(page->sheet);
}

Task UncoverStory(Ref<Node> cover) {
    constexpr double LimitSeconds = 3;
    constexpr float FadeSeconds = 0.3f;
    const auto stands = [] {
        const auto* story = Panels::Get<StoryDialogPanel>(PanelType::StoryDialogPanel);
        return story && story->StandsBehindCover();
    };
    // After 3 s the cover fades even if no story stands there.
    co_await Until(stands, LimitSeconds);
    if (!cover) co_return;
    FadeTo(cover->GetOrAdd<CanvasGroup>(), 0, FadeSeconds);
    co_await Seconds(FadeSeconds, Clock::Unscaled);
}

}  // namespace MainGame
