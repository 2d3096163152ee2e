#include "MainGame/Comic/MangaSequencePlayer.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "assets/Catalog.h"
#include "testing/Allocations.h"
#include "testing/Bench.h"
#include "tour/Player.h"

namespace MainGame {
namespace {

using namespace engine::bench;

// A shipped story from its load to its end, in English, with its choices and signals.
void MeasureLines() {
    auto& stories = *ServiceContainer::Find<IStoryModule>();
    int lines = 0;
    const double microseconds = MicrosecondsPer(200, [&] {
        stories.LoadStory("初遇vad");
        stories.StartStory("初遇vad");
        for (lines = 1; !stories.IsEndPending(); ++lines)
            stories.CanContinue() ? void(stories.Continue()) : stories.ChooseChoiceIndex(0);
    });
    Report("story.line_us", microseconds / lines, "us");
}

// Whole frames of the game, but for the GPU's work, while a finger moves the fullest page of the rebirth comic.
void MeasureCurl(Tour::Player& player) {
    const InstanceHandle shown =
        player.App().Service<Catalog>().Instantiate("Cutscenes/RebirthComic", player.App().world.Scene());
    player.See("左右滑动翻页");
    player.Tap("turn").See("左右滑动翻页");
    player.Run(1);
    auto& comic = *shown.Node()->Get<MangaSequencePlayer>();
    if (!comic.BeginPageDrag({1070, 900})) throw std::logic_error("the page cannot be turned");
    int frames = 0;
    const auto frame = [&] {
        comic.DragPage({1060 - ++frames % 100 * 10, 900});
        player.App().Frame();
    };
    MicrosecondsPer(2, frame);  // the cut
    const size_t allocations = AllocationCount();
    for (int i = 0; i < 100; ++i) frame();
    Report("story.curl_allocations", static_cast<double>(AllocationCount() - allocations) / 100, "a frame");
    Report("story.curl_us", MicrosecondsPer(100, frame), "us");
}

}  // namespace

BENCH(story) {
    Tour::Player player({.language = "en-US"});
    player.See("LoginPanel");
    MeasureLines();
    MeasureCurl(player);
}

}  // namespace MainGame
