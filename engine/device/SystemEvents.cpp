/*
 * Empties SDL's queue in the application's input phase, then hands touches, mouse and typing to
 * the interface, keys to the device and the rest to the application. Between frames WaitForNews
 * sleeps until SDL has an event or the event watch rings the bell. Touch, mouse and suspension
 * share the list of fingers and the state of the mouse button, which decide whether a release
 * still belongs to a press. Positions come in as fractions of the window and go out as pixels
 * counted from below.
 */
#include "device/SystemEvents.h"

#include <SDL.h>

#include <algorithm>
#include <cstring>

#include "core/Application.h"
#include "device/Device.h"
#include "graphics/Window.h"
#include "ui/Interface.h"

namespace engine {

namespace {
// A pointer id of the interface. Fingers use their place in the list, from 0 up, so the two can't
// collide.
constexpr int Mouse = -1;
// Marks an empty place in the list of fingers. It stands among the system's finger names, not
// among pointer ids.
constexpr int64_t Free = -1;

// Both times are unsigned milliseconds, so the difference holds even when the counter wraps: 1250
// - 1200 gives 0.05.
double SecondsSince(const SDL_Event& event) {
    return static_cast<double>(SDL_GetTicks() - event.common.timestamp) / 1000;
}

bool Suspends(const SDL_Event& event) {
    return event.type == SDL_APP_WILLENTERBACKGROUND ||
           (event.type == SDL_WINDOWEVENT &&
            (event.window.event == SDL_WINDOWEVENT_MINIMIZED || event.window.event == SDL_WINDOWEVENT_HIDDEN));
}

// On a desktop events lie with the system until this thread fetches them, and SDL knows how to sleep until then. On a
// phone another thread pushes them, and SDL would look a thousand times a second.
bool EventsAreFetched() {
    // Null while no video driver runs. The check in the return must stay before the comparisons,
    // since strcmp can't take null.
    const char* driver = SDL_GetCurrentVideoDriver();
    const auto is = [&](const char* name) { return std::strcmp(driver, name) == 0; };
    return driver && (is("x11") || is("wayland") || is("windows") || is("cocoa"));
}
}  // namespace

SystemEvents::SystemEvents(Window& window, Interface& ui) : window(window), ui(ui) {
    // Makes Android's back button arrive as a key, which HandleKey names "Back", instead of
    // closing the activity.
    SDL_SetHint(SDL_HINT_ANDROID_TRAP_BACK_BUTTON, "1");
    // SDL may begin with text input switched on; here it waits until a field wishes for the
    // keyboard.
    SDL_StopTextInput();
    Application::Current().phases.input.Add({this, &SystemEvents::Step});
    ui.keyboard.wished.Add({this, &SystemEvents::ShowKeyboard});
    SDL_AddEventWatch(Pushed, this);
    // The pushed event means nothing to Handle. It serves both ways of waiting: it ends SDL's own
    // wait, and on its way into the queue it passes the watch, which rings the bell.
    Application::Current().woken = [] {
        SDL_Event event{.type = SDL_USEREVENT};
        SDL_PushEvent(&event);
    };
    Measure();
}

SystemEvents::~SystemEvents() {
    // The watch holds a bare pointer to this object, so it must not outlive it.
    SDL_DelEventWatch(Pushed, this);
}

// Runs on whichever thread pushes the event, so it touches nothing but the bell, under its lock.
// SDL ignores what a watch returns.
int SystemEvents::Pushed(void* self, SDL_Event*) {
    auto& events = *static_cast<SystemEvents*>(self);
    const std::lock_guard lock(events.bellLock);
    events.rung = true;
    events.bell.notify_one();
    return 0;
}

void SystemEvents::Step() {
    {
        // Cleared before the queue is read: an event that comes later rings again and the next
        // wait ends at once. Cleared afterwards, that ring would be lost.
        const std::lock_guard lock(bellLock);
        rung = false;
    }
    // All at once: a phone stops this thread in the middle of the next call after it announced a suspension.
    SDL_PumpEvents();
    std::vector<SDL_Event> events;
    SDL_Event batch[64];
    while (true) {
        // Takes up to 64 at a time until nothing is left: 100 events come as 64, 36 and 0. A
        // negative count is an error and ends the loop too.
        int count = SDL_PeepEvents(batch, 64, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT);
        if (count <= 0) break;
        events.insert(events.end(), batch, batch + count);
    }
    // The system tells the loss of focus first, but whoever saves wants to hear of the suspension before that.
    if (std::any_of(events.begin(), events.end(), Suspends)) Sleep();
    // A suspension is handled again at its own place, to cancel presses that came before it in the
    // same batch. Suspend is therefore called more than once for it.
    for (const SDL_Event& event : events) Suspends(event) ? Sleep() : Handle(event);
    if (glm::vec2(window.Size()) != ui.Screen() || Device::Current().Covered() != ui.Covered()) Measure();
}

void SystemEvents::WaitForNews(double seconds) {
    if (Application::Current().HasNews()) return;
    // Without a place to put it, SDL leaves the event in the queue for Step. Fractions of a
    // millisecond are cut off, so a wait below 0.001 seconds only looks once.
    if (EventsAreFetched()) return void(SDL_WaitEventTimeout(nullptr, static_cast<int>(seconds * 1000)));
    std::unique_lock lock(bellLock);
    // The condition covers a ring from before the wait as well as false awakenings. Step, not this
    // method, resets it.
    bell.wait_for(lock, std::chrono::duration<double>(seconds), [this] { return rung; });
}

// The releases may never arrive once the game sleeps, so whatever is held is cancelled or let go
// before the application suspends. With the list emptied, a late motion or release finds no finger
// and is dropped.
void SystemEvents::Sleep() {
    for (size_t id = 0; id < fingers.size(); ++id)
        if (fingers[id] != Free) ui.pointers.Cancel(static_cast<int>(id));
    if (mouseDown) ui.pointers.Cancel(Mouse);
    fingers.clear();
    mouseDown = false;
    Device::Current().keys.ReleaseAll();
    Application::Current().Suspend();
}

void SystemEvents::Handle(const SDL_Event& event) {
    auto& application = Application::Current();
    switch (event.type) {
        case SDL_QUIT:
        case SDL_APP_TERMINATING:
            return application.Quit();
        case SDL_APP_DIDENTERFOREGROUND:
            exposed = true;
            return application.Resume();
        case SDL_RENDER_DEVICE_RESET:  // the context was lost while the game slept
            exposed = true;
            return window.TakeNewContext();
        case SDL_WINDOWEVENT:
            exposed = true;
            // Minimized and hidden never get here, since Step sends them to Sleep.
            switch (event.window.event) {
                case SDL_WINDOWEVENT_SHOWN:
                case SDL_WINDOWEVENT_MAXIMIZED:
                case SDL_WINDOWEVENT_RESTORED:
                    return application.Resume();
                case SDL_WINDOWEVENT_FOCUS_GAINED:
                    return application.focusChanged(true);
                case SDL_WINDOWEVENT_FOCUS_LOST:
                    return application.focusChanged(false);
                default:
                    return;
            }
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP:
            return Finger(event);
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
        case SDL_MOUSEMOTION:
        case SDL_MOUSEWHEEL:
            return HandleMouse(event);
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            return HandleKey(event);
        case SDL_TEXTINPUT:
            return ui.keyboard.Type(event.text.text);
        default:
            return;
    }
}

// Gives each of the system's fingers the lowest free place as its id. If fingers 7 and 9 hold 0
// and 1 and finger 7 lifts, the next one gets 0 again, while 9 keeps 1.
void SystemEvents::Finger(const SDL_Event& event) {
    const SDL_TouchFingerEvent& touch = event.tfinger;
    auto place = std::find(fingers.begin(), fingers.end(), touch.fingerId);
    glm::vec2 point = Point(touch.x, touch.y);
    if (event.type == SDL_FINGERDOWN && place == fingers.end()) {
        place = std::find(fingers.begin(), fingers.end(), Free);
        // Adding may move the list in memory, so the place is taken anew from what insert returns.
        if (place == fingers.end()) place = fingers.insert(place, Free);
        *place = touch.fingerId;
        // From now on HandleMouse ignores the mouse, so its release would not be heard.
        if (mouseDown) ui.pointers.Cancel(Mouse);
        mouseDown = false;
        ui.pointers.Down(static_cast<int>(place - fingers.begin()), point, SecondsSince(event));
    } else if (place != fingers.end()) {
        int id = static_cast<int>(place - fingers.begin());
        if (event.type == SDL_FINGERMOTION) return ui.pointers.Move(id, point);
        ui.pointers.Up(id, point, SecondsSince(event));
        *place = Free;
    }
}

void SystemEvents::HandleMouse(const SDL_Event& event) {
    // SDL plays a mouse for every finger, too.
    bool touched = std::any_of(fingers.begin(), fingers.end(), [](int64_t finger) { return finger != Free; });
    // Motion, button and wheel events all keep `which` at the same position, so reading it through
    // `motion` suits each of them.
    if (touched || event.motion.which == SDL_TOUCH_MOUSEID) return;
    // Stays 1 if SDL has no size to give, which keeps the divisions below defined.
    int width = 1, height = 1;
    SDL_GetWindowSize(window.Handle(), &width, &height);
    auto at = [&](int x, int y) {
        return Point(static_cast<float>(x) / static_cast<float>(width),
                     static_cast<float>(y) / static_cast<float>(height));
    };
    if (event.type == SDL_MOUSEMOTION) return ui.pointers.Move(Mouse, at(event.motion.x, event.motion.y));
    if (event.type == SDL_MOUSEWHEEL)
        return ui.pointers.Wheel(at(event.wheel.mouseX, event.wheel.mouseY),
                                 {event.wheel.preciseX, event.wheel.preciseY});
    // Only a change of the left button counts. After Sleep has cleared the state, for instance, a
    // late release is ignored.
    if (event.button.button != SDL_BUTTON_LEFT || mouseDown == (event.type == SDL_MOUSEBUTTONDOWN)) return;
    mouseDown = !mouseDown;
    glm::vec2 point = at(event.button.x, event.button.y);
    // A desktop's clicks lie with the system until they are fetched: this one may be as old as the last frame.
    const double ago = Application::Current().clocks.Delta(Clock::Real);
    mouseDown ? ui.pointers.Down(Mouse, point, ago) : ui.pointers.Up(Mouse, point, ago);
}

void SystemEvents::HandleKey(const SDL_Event& event) {
    SDL_Keycode code = event.key.keysym.sym;
    auto& device = Device::Current();
    std::string name = code == SDLK_AC_BACK || code == SDLK_ESCAPE ? "Back" : SDL_GetKeyName(code);
    // Released even while a field has the focus, since the key may have been pressed before the
    // field got it.
    if (event.type == SDL_KEYUP) return device.keys.Release(name);

    bool command = event.key.keysym.mod & (KMOD_CTRL | KMOD_GUI);
    if (!ui.keyboard.Focus()) return device.keys.Press(name);
    if (command && code == SDLK_v) return ui.keyboard.Type(device.Clipboard());
    if (command && code == SDLK_a) return ui.keyboard.Press(EditKey::SelectAll);
    // What a text field takes is no command to the game.
    static constexpr std::pair<SDL_Keycode, EditKey> Edits[] = {
        {SDLK_LEFT, EditKey::Left},    {SDLK_RIGHT, EditKey::Right},         {SDLK_HOME, EditKey::Home},
        {SDLK_END, EditKey::End},      {SDLK_BACKSPACE, EditKey::Backspace}, {SDLK_DELETE, EditKey::Delete},
        {SDLK_RETURN, EditKey::Enter}, {SDLK_KP_ENTER, EditKey::Enter}};
    for (auto [key, edit] : Edits)
        if (key == code) return ui.keyboard.Press(edit, event.key.keysym.mod & KMOD_SHIFT);
    // Back still reaches the game while a field is edited; other keys end here, and their
    // characters come as SDL_TEXTINPUT.
    if (name == "Back") device.keys.Press(name);
}

// Turns the field from pixels counted from below into SDL's window units counted from the top.
// With 2000 pixels for 1000 units the scale is 0.5: an upper edge at 600, with no origin offset,
// lies at 1000 - 300 = 700.
void SystemEvents::ShowKeyboard(const Keyboard::Wish& wish) {
    if (!wish.shown) return SDL_StopTextInput();
    int width = 1, height = 1;
    SDL_GetWindowSize(window.Handle(), &width, &height);
    float scale = static_cast<float>(height) / static_cast<float>(std::max(window.WholeSize().y, 1));
    glm::vec2 size = wish.field.Size() * scale;
    glm::vec2 corner = (glm::vec2(wish.field.min.x, wish.field.max.y) + glm::vec2(window.Origin())) * scale;
    SDL_Rect field{static_cast<int>(corner.x), height - static_cast<int>(corner.y), static_cast<int>(size.x),
                   static_cast<int>(size.y)};
    SDL_SetTextInputRect(&field);
    SDL_StartTextInput();
}

void SystemEvents::Measure() {
    ui.SetScreen(window.Size(), Device::Current().Covered());
}

// Flips the height and subtracts the origin. In a window of 1000 x 2000 with origin (0, 100), the
// fractions (0.25, 0.25) give (250, 1400). Places outside the interface's part may come out
// negative.
glm::vec2 SystemEvents::Point(float x, float y) const {
    return glm::vec2(window.WholeSize()) * glm::vec2(x, 1 - y) - glm::vec2(window.Origin());
}

}  // namespace engine
