/*
 * Runs the whole program offscreen at 400 by 240 and counts the frames it draws. The tests push
 * SDL events or change the scene, let frames pass, and compare the growth of FramesDrawn with what
 * a player could have noticed. An event waits in SDL's queue, so it takes effect only in a frame
 * that runs after it was pushed.
 */
#include "Town/Program.h"

#include <SDL.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <semaphore>
#include <thread>

#include "core/Log.h"
#include "core/WorkerPool.h"
#include "core/reflection/Template.h"
#include "graphics/Texture.h"
#include "graphics/scenery/Scenery.h"
#include "motion/Tween.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace Town {
namespace {
using namespace engine;

// Members are built in this order: the log has to listen before the program starts, and the
// program needs the data path. The process id in that path keeps test processes that run side by
// side apart.
struct WideWindow : testing::Test {
    LogCapture log;
    std::filesystem::path data = std::filesystem::temp_directory_path() / ("program-" + std::to_string(getpid()));
    Program program{{.size = {400, 240}, .offscreen = true, .data = data}};
    Label& label = *program.application.Service<Templates>()
                        .Parse("<Canvas><Label text='你好'/></Canvas>", "test")
                        ->Instantiate(program.application.world.Scene())
                        .InSubtree<Label>();
    ~WideWindow() override { std::filesystem::remove_all(data); }

    uint64_t DrawnOfFive() {
        const uint64_t before = program.FramesDrawn();
        for (int frame = 0; frame < 5; ++frame) program.Frame();
        return program.FramesDrawn() - before;
    }
    static void Tell(SDL_WindowEventID what) {
        SDL_Event event{.window = {.type = SDL_WINDOWEVENT, .event = static_cast<Uint8>(what)}};
        SDL_PushEvent(&event);
    }
};

TEST_F(WideWindow, KeepsAnUprightPartForTheGameAndItsTouches) {
    SDL_Event event{.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_LEFT, .x = 200, .y = 60}};
    SDL_PushEvent(&event);
    program.Frame();
    // The upright part is 180 wide and centred, which leaves (400 - 180) / 2 = 110 on either side.
    // So x 200 becomes 90, and y, counted from the bottom here, becomes 240 - 60 = 180.
    EXPECT_EQ(program.ui.Screen(), glm::vec2(180, 240));
    ASSERT_EQ(program.ui.pointers.All().size(), 1u);
    EXPECT_EQ(program.ui.pointers.All()[0].position, glm::vec2(90, 180));
}

TEST_F(WideWindow, IsDrawnOnlyWhenThereIsSomethingNewToSee) {
    // Uses up the frames in which the new scene is drawn, so that the counts below start from a
    // still picture.
    DrawnOfFive();
    EXPECT_EQ(DrawnOfFive(), 0u);
    Tell(SDL_WINDOWEVENT_EXPOSED);
    EXPECT_EQ(DrawnOfFive(), 1u);

    Tell(SDL_WINDOWEVENT_MINIMIZED);
    label.SetText("再见");
    EXPECT_EQ(DrawnOfFive(), 0u);
    Tell(SDL_WINDOWEVENT_MAXIMIZED);
    EXPECT_EQ(DrawnOfFive(), 1u);

    Camera& camera = program.application.world.Scene().AddChild("eye").Add<Camera>();
    EXPECT_EQ(DrawnOfFive(), 1u) << "what a camera sees can stand still, too";
    camera.node.SetPosition({1, 0, 0});
    EXPECT_EQ(DrawnOfFive(), 0u) << "there is nothing to see from elsewhere either";
    camera.background = Color::Hex(0x203040);
    EXPECT_EQ(DrawnOfFive(), 1u);
    camera.SetEnabled(false);
    EXPECT_EQ(DrawnOfFive(), 1u);
}

TEST_F(WideWindow, KeepsAFrameBackThatLacksAPictureButNotUnderAFinger) {
    WorkerPool workers(1);
    std::binary_semaphore mayDecode(0);
    const auto file = [&] { return mayDecode.acquire(), EncodePng(Bitmap({4, 4}, Color::Hex(0x00FF00))); };
    RawImage& image = label.node.AddChild("picture", Node::Shape::Rectangle).Add<RawImage>();
    const auto showLatePicture = [&] { image.SetTexture(Texture::DecodedBy(workers, "late", file, {4, 4})); };
    const auto decode = [&] {
        mayDecode.release();
        while (workers.Busy()) std::this_thread::yield();
    };
    showLatePicture();
    Tween::Wait(image, 60);
    EXPECT_EQ(DrawnOfFive(), 0u);
    // Draw() pauses all tweens when it keeps a frame back and resumes them at the start of the
    // next one, so the wait of 60 does not count as moving between frames.
    EXPECT_FALSE(Tweens::Current().Moving()) << "nobody would see it";
    decode();
    EXPECT_EQ(DrawnOfFive(), 1u);
    EXPECT_TRUE(Tweens::Current().Moving());

    SDL_Event press{.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_LEFT, .x = 200, .y = 60}};
    SDL_PushEvent(&press);
    showLatePicture();
    EXPECT_EQ(DrawnOfFive(), 5u);
    decode();
    DrawnOfFive();

    SDL_Event lift{.button = {.type = SDL_MOUSEBUTTONUP, .button = SDL_BUTTON_LEFT, .x = 200, .y = 60}};
    SDL_PushEvent(&lift);
    showLatePicture();
    EXPECT_EQ(DrawnOfFive(), 0u) << "the finger has done its work: what it has tapped comes whole";
    // The job still waits on mayDecode, which is destroyed before the pool, so it has to finish
    // while both exist.
    decode();
}

}  // namespace
}  // namespace Town
