/*
 * Feeds made-up SDL events to an offscreen window and checks what arrives at the pointers, the
 * keys, the application and a text field. The helpers only push into SDL's queue; a call of
 * stage.Frame() then handles what waits there, so events pushed between two frames count as one
 * frame's. The tests at the end leave the events aside: they check which links a device is asked
 * to open and what SystemDevice reports, stores and turns.
 */
#include "device/Device.h"

#include <SDL.h>
#include <fmt/core.h>
#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "device/SystemDevice.h"
#include "device/SystemEvents.h"
#include "device/TestDevice.h"
#include "graphics/Window.h"
#include "storage/Files.h"
#include "ui/widgets/TextField.h"
#include "uitesting/InterfaceStage.h"

namespace engine {
namespace {

// The system's own events, as SDL reports them, against a real window without a display.
struct SystemEventsTest : testing::Test {
    // The order of these members matters: the events are built from the window and the interface,
    // and are destroyed before both.
    InterfaceStage stage;
    Window window{{.title = "", .size = {400, 800}, .offscreen = true, .samples = 1}};
    Interface& ui = stage.ui;
    SystemEvents events{window, ui};
    std::string story;

    SystemEventsTest() {
        // Done before the listeners are added, so that each test begins with an empty story.
        stage.Frame();  // takes what opening the window brought
        stage.application.suspended.Add({&events, [this] { story += "suspended "; }});
        stage.application.resumed.Add({&events, [this] { story += "resumed "; }});
        stage.application.focusChanged.Add({&events, [this](bool focus) { story += focus ? "focus " : "unfocus "; }});
    }
    // The helpers need no fixture, as SDL's queue belongs to the process; this lets a plain lambda
    // on another thread call them.
    static void Window(int what) {
        SDL_Event event = {};
        event.window = {.type = SDL_WINDOWEVENT, .event = static_cast<Uint8>(what)};
        SDL_PushEvent(&event);
    }
    // Places are fractions of the window from its top left corner. In 400 by 800, 0.25 and 0.25
    // are 100 and 200 from the top, which the interface, counting upwards, calls 100,600.
    static void Finger(Uint32 type, SDL_FingerID finger, float x, float y) {
        SDL_Event event = {};
        event.tfinger = {.type = type, .fingerId = finger, .x = x, .y = y};
        SDL_PushEvent(&event);
    }
    // Places are whole units of the window here, not fractions. `which` tells a real mouse, 0,
    // from the one that SDL makes up out of touches.
    static void Mouse(Uint32 type, int x, int y, Uint32 which = 0) {
        SDL_Event event = {};
        // Motion and button are different members of one union, so the type decides which is
        // filled.
        if (type == SDL_MOUSEMOTION)
            event.motion = {.type = type, .which = which, .x = x, .y = y};
        else
            event.button = {.type = type, .which = which, .button = SDL_BUTTON_LEFT, .x = x, .y = y};
        SDL_PushEvent(&event);
    }
    // The modifiers travel within the event, so Ctrl needs no press of its own.
    static void Key(Uint32 type, SDL_Keycode code, Uint16 modifiers = 0) {
        SDL_Event event = {};
        event.key = {.type = type, .keysym = {.sym = code, .mod = modifiers}};
        SDL_PushEvent(&event);
    }
    // "0 at 100,600 began" for each pointer.
    std::string Pointers() {
        std::string list;
        for (const auto& pointer : ui.pointers.All()) {
            // Indexed by the number of the phase, so the names must stand in the order of that
            // enumeration.
            constexpr const char* Names[] = {"began", "moved", "held", "ended", "cancelled"};
            list += fmt::format("{} at {:.0f},{:.0f} {}; ", pointer.id, pointer.position.x, pointer.position.y,
                                Names[static_cast<int>(pointer.phase)]);
        }
        return list;
    }
};

TEST_F(SystemEventsTest, AFingerIsNeverAMouseAsWell) {
    Finger(SDL_FINGERDOWN, 700, 0.25f, 0.25f);
    // SDL can report a touch a second time as a mouse with this id; it must not become another
    // pointer.
    Mouse(SDL_MOUSEBUTTONDOWN, 100, 200, SDL_TOUCH_MOUSEID);
    Finger(SDL_FINGERDOWN, 900, 0.5f, 0.5f);
    stage.Frame();
    // SDL's ids 700 and 900 come out as the small numbers 0 and 1.
    EXPECT_EQ(Pointers(), "0 at 100,600 began; 1 at 200,400 began; ");
    Finger(SDL_FINGERUP, 700, 0.25f, 0.25f);
    Mouse(SDL_MOUSEBUTTONUP, 100, 200, SDL_TOUCH_MOUSEID);
    Mouse(SDL_MOUSEBUTTONDOWN, 10, 10);  // a real one, while a finger touches
    stage.Frame();
    // The second finger sent nothing in this frame and counts as held. The real click has left no
    // pointer.
    EXPECT_EQ(Pointers(), "0 at 100,600 ended; 1 at 200,400 held; ");
    Finger(SDL_FINGERUP, 900, 0.5f, 0.5f);
    stage.Frame();
    // The last finger was lifted a frame ago, so the mouse is heard again, as pointer -1.
    Mouse(SDL_MOUSEBUTTONDOWN, 100, 200);
    stage.Frame();
    EXPECT_EQ(Pointers(), "-1 at 100,600 began; ");
}

TEST_F(SystemEventsTest, AClickDuringALongFrameIsNotHeardOfAsALateOne) {
    const double before = stage.application.clocks.Now(Clock::Real);
    Mouse(SDL_MOUSEBUTTONDOWN, 100, 200);
    stage.Frame(1);
    // The click waited while a long frame went by. The pointers must keep the time from before it,
    // or a quick tap would seem to have come late.
    EXPECT_NEAR(ui.pointers.Time(), before, 0.001);
}

TEST_F(SystemEventsTest, SuspensionComesBeforeTheLossOfFocusAndLetsGoOfEverything) {
    Finger(SDL_FINGERDOWN, 5, 0.5f, 0.5f);
    Key(SDL_KEYDOWN, SDLK_LEFT);
    stage.Frame();
    EXPECT_TRUE(Device::Current().keys.Held("Left"));
    Window(SDL_WINDOWEVENT_FOCUS_LOST);  // in the system's order
    Window(SDL_WINDOWEVENT_MINIMIZED);
    stage.Frame();
    // The loss of focus was pushed first, yet is told second: both are taken in the same frame and
    // put in order.
    EXPECT_EQ(story, "suspended unfocus ");
    // Neither the finger nor the key was let go by an event. The suspension itself must end both,
    // the finger as cancelled so that it makes no tap.
    EXPECT_EQ(Pointers(), "0 at 200,400 cancelled; ");
    EXPECT_FALSE(Device::Current().keys.Held("Left"));
    Window(SDL_WINDOWEVENT_RESTORED);
    Window(SDL_WINDOWEVENT_FOCUS_GAINED);
    stage.Frame();
    // On the way back the order of the system is kept.
    EXPECT_EQ(story, "suspended unfocus resumed focus ");

    Key(SDL_KEYDOWN, SDLK_AC_BACK);
    stage.Frame(0);
    // Seen during the frame, gone with it.
    EXPECT_FALSE(Device::Current().keys.Pressed("Back"));
    EXPECT_TRUE(Device::Current().keys.Held("Back"));
    SDL_Event quit = {.type = SDL_QUIT};
    SDL_PushEvent(&quit);
    stage.Frame();
    EXPECT_TRUE(stage.application.Quitting());
}

TEST_F(SystemEventsTest, TellsWhatCoversTheScreenAndThatTheContextIsAnother) {
    // No event tells of this change; the next frame must find it by itself.
    TestDevice::Install().covered = {.top = 90, .bottom = 40};
    stage.Frame();
    EXPECT_EQ(ui.Covered(), (Insets{.top = 90, .bottom = 40}));

    // Takes what earlier frames may have left, so that the answer below can only come from the
    // reset.
    events.TakeExposed();
    const int context = window.ContextNumber();
    SDL_Event reset = {.type = SDL_RENDER_DEVICE_RESET};
    SDL_PushEvent(&reset);
    stage.Frame();
    EXPECT_TRUE(events.TakeExposed());
    EXPECT_NE(window.ContextNumber(), context);
}

TEST_F(SystemEventsTest, SleepsUntilSomebodyBringsNews) {
    constexpr double Long = 60;
    const auto sleep = [&] {
        // A steady clock, so that a change of the system's time cannot spoil the measurement.
        const auto start = std::chrono::steady_clock::now();
        events.WaitForNews(Long);
        return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    };
    // One kind comes through the application's own queue and the other through SDL's; the same
    // wait must end for both.
    const std::pair<const char*, std::function<void()>> news[] = {
        {"an answer", [&] { stage.application.Post([] {}); }},
        {"a finger", [] { Finger(SDL_FINGERDOWN, 7, 0.5f, 0.5f); }}};
    for (const auto& [what, bring] : news) {
        std::thread before(bring);
        // Joined before the sleep, so the news is surely there already. A wait that heeds only
        // what comes later would last the whole 60 seconds.
        before.join();
        // Half the time leaves room for a slow machine and still tells waking from running out.
        EXPECT_LT(sleep(), Long / 2) << what << " that is there already";
        // Uses up the news, or the next sleep would end because of the old one.
        stage.Frame();
        // May come shortly before the wait or in the midst of it; it must wake in either case.
        std::thread during(bring);
        EXPECT_LT(sleep(), Long / 2) << what;
        during.join();
        stage.Frame();
    }
}

TEST_F(SystemEventsTest, WhatIsTypedGoesToTheFieldAndNotToTheGame) {
    TestDevice::Install().clipboard = "5566";
    stage.ShowText("<TextField name='phone' width='600' height='112' keyboard='phone'/>");
    // Text input starts with the tap on the field and not with its display.
    EXPECT_FALSE(SDL_IsTextInputActive());
    stage.Tap("phone");
    EXPECT_TRUE(SDL_IsTextInputActive());
    SDL_Event text = {};
    text.text = {.type = SDL_TEXTINPUT, .text = "1387"};
    SDL_PushEvent(&text);
    Key(SDL_KEYDOWN, SDLK_BACKSPACE);
    // "1387" loses its last digit to the backspace and gains "5566" from the clipboard, which
    // makes "1385566".
    Key(SDL_KEYDOWN, SDLK_v, KMOD_LCTRL);
    stage.Frame();
    EXPECT_EQ(stage["phone"].As<TextField>().Text(), "1385566");
    // The field has used the key, so a game that polls must not see it.
    EXPECT_FALSE(Device::Current().keys.Held("V"));
    Key(SDL_KEYDOWN, SDLK_RETURN);
    stage.Frame();
    EXPECT_FALSE(SDL_IsTextInputActive());
}

TEST(Device, OpensOnlyLinks) {
    Stage stage;
    TestDevice& device = TestDevice::Install();
    const std::pair<const char*, bool> cases[] = {{"https://example.com/a?b=c&d='e'", true},
                                                  {"http://127.0.0.1:8000/", true},
                                                  {"mailto:a@example.com,b@example.com", true},
                                                  {"Market://details?id=Town", true},
                                                  {"file:///etc/passwd", false},
                                                  {"javascript:alert(1)", false},
                                                  {"--version", false},
                                                  {"", false},
                                                  {"https://", false},
                                                  {"https://example.com/ --flag", false},
                                                  {"https://example.com/\n", false},
                                                  {"intent:#Intent;end", false}};
    for (auto [address, opens] : cases) {
        device.links.clear();
        EXPECT_EQ(Device::Current().OpenLink(address), opens) << address;
        // `opens` counts as 1 or 0 here: a refused link must not reach the device at all, beyond
        // the call returning false.
        EXPECT_EQ(device.links.size(), opens) << address;
    }
}

TEST(Device, TheSystemsOneSaysWhatItHasAndKeepsItsId) {
    Stage stage;
    Window window({.title = "", .size = {400, 800}, .offscreen = true, .samples = 1});
    // The process number keeps runs at the same time out of each other's folders.
    auto folder = std::filesystem::temp_directory_path() / ("device-test-" + std::to_string(::getpid()));
    Files files(folder.string());
    Device::Use(std::make_unique<SystemDevice>(window, files));
    Device& device = Device::Current();
    std::string id = device.Info().id;
    // What is told is derived from the stored value and must not be that value.
    EXPECT_NE(id, files.Read("device-id"));
    // The same folder under another owner gives another id, so a copied folder does not carry the
    // id along.
    EXPECT_NE(SystemDevice::MakeId(files, "this machine"), SystemDevice::MakeId(files, "a thief's"));
    EXPECT_FALSE(device.Vibrate(Vibration::Short));
    EXPECT_FALSE(device.Gravity());
    EXPECT_EQ(device.NewWebView(), nullptr);
    EXPECT_EQ(device.NotificationPermission(), Permission::Denied);
    EXPECT_TRUE(device.SetOrientation(ScreenOrientation::LandscapeLeft));
    EXPECT_EQ(window.Size(), glm::ivec2(800, 400));
    // No frame has run since the turn, so SetOrientation itself must have told the interface.
    EXPECT_EQ(Application::Current().Service<Interface>().Screen(), glm::vec2(800, 400)) << "in the same frame";
    EXPECT_TRUE(device.SetOrientation(ScreenOrientation::Portrait));
    EXPECT_EQ(window.Size(), glm::ivec2(400, 800));

    Window computers({.size = {450, 800}, .offscreen = true, .staysUpright = true});
    Device::Use(std::make_unique<SystemDevice>(computers, files));
    EXPECT_TRUE(Device::Current().SetOrientation(ScreenOrientation::LandscapeLeft));
    EXPECT_EQ(computers.Size(), glm::ivec2(800, 450)) << "a film has all of it";

    Device::Use(std::make_unique<SystemDevice>(window, files));
    // A new device on the same folder derives the same id, since the stored value is read back.
    EXPECT_EQ(Device::Current().Info().id, id);
    std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace engine
