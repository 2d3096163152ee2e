#pragma once
#include <condition_variable>
#include <glm/vec2.hpp>
#include <mutex>
#include <utility>
#include <vector>

#include "core/Event.h"
#include "ui/Keyboard.h"

union SDL_Event;

namespace engine {

class Interface;
class Window;

// Brings what the system tells to those whom it concerns, once a frame: touches and typing to the interface, keys to
// the device, the rest to the application. The mouse is a finger where no finger touches.
class SystemEvents : public Object {
public:
    SystemEvents(Window& window, Interface& ui);
    ~SystemEvents() override;

    // Whether the window may have lost its picture since the last call: it was uncovered, resized or brought back.
    bool TakeExposed() { return std::exchange(exposed, false); }
    // Sleeps until the system has something to tell, or the application is woken, at most so long.
    void WaitForNews(double seconds);

private:
    static int Pushed(void* self, SDL_Event* event);
    void Step();
    void Handle(const SDL_Event& event);
    void HandleMouse(const SDL_Event& event);
    void HandleKey(const SDL_Event& event);
    void Finger(const SDL_Event& event);
    void Sleep();
    void ShowKeyboard(const Keyboard::Wish& wish);
    void Measure();
    glm::vec2 Point(float x, float y) const;  // from fractions of the window, top left first

    Window& window;
    Interface& ui;
    std::vector<int64_t> fingers;  // the system's names, at the place of ours; -1: free
    bool mouseDown = false, exposed = true;

    std::mutex bellLock;
    std::condition_variable bell;
    bool rung = false;
};

}  // namespace engine
