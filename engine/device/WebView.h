#pragma once
#include <functional>
#include <string>

#include "core/Event.h"
#include "graphics/Rect.h"

namespace engine {

// A web page inside the screen. It lies above everything that the game draws, and goes with this object.
class WebView {
public:
    virtual ~WebView() = default;

    virtual void Load(const std::string& address) = 0;
    virtual void SetVisible(bool visible) = 0;
    virtual void SetArea(const Rect& pixels) = 0;  // of the screen, from its lower left corner
    virtual void SetUserAgent(const std::string& name) = 0;
    virtual void SetZoom(bool allowed) = 0;
    // Only scrolls up and down: taps, long presses and other gestures do nothing. See WebViewRules.h.
    virtual void SetReadOnly(bool value) = 0;
    virtual void Run(const std::string& script) = 0;

    // Asked before the page goes anywhere by a link, a script or a redirect. Files of the device it never reads.
    std::function<bool(const std::string& address)> mayGoTo;

    Event<const std::string&> loaded;           // the address
    Event<const std::string&> failed, refused;  // it was not reached; the server answered with an error
    Event<const std::string&> message;          // from a script of the page
};

}  // namespace engine
