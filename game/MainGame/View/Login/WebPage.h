#pragma once
#include <memory>
#include <string>

#include "MainGame/MainGame.h"
#include "core/Event.h"
#include "graphics/Rect.h"
#include "ui/Element.h"

namespace engine {
class WebView;
}

namespace MainGame {

// Lays a web page of the system exactly over its rectangle and keeps it there.
class WebPage : public Element {
public:
    bool readOnly = false;  // may be read and scrolled, not used

    WebPage();
    ~WebPage() override;
    // False when this device shows no pages inside the game. A page that is open makes room for the new one.
    bool Open(const std::string& address);
    void Close();
    bool IsOpen() const { return view != nullptr; }
    Event<const std::string&> failed;  // it was not reached, or the server refused it

    // Whether a page whose address came from outside may be shown: only pages of the game's own server, and only over a
    // safe line.
    static bool MayShow(const std::string& address);
    // "/approve" lies on the game's server; any other address stays as it is.
    static std::string Resolve(const std::string& address);

    DESCRIBE(WebPage, Element, readOnly)

protected:
    void OnLateUpdate() override { Place(); }
    void OnDisabled() override { Close(); }

private:
    void Place();
    std::unique_ptr<WebView> view;
    Rect placed;
};

}  // namespace MainGame
