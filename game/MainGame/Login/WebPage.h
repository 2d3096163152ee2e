#pragma once
#include <memory>
#include <string>
#include <vector>

#include "MainGame/MainGame.h"
#include "core/Event.h"
#include "graphics/Rect.h"
#include "ui/Element.h"

namespace engine {
class WebView;
}

namespace MainGame {

struct WebPagesConfig {
    static constexpr const char* ResourcesPath = "Config/WebPages";
    std::vector<std::string> hosts;  // each with its port, where that is not the usual one
    DESCRIBE(WebPagesConfig, Record, hosts)
};

// Lays a web page of the system exactly over its rectangle and keeps it there.
class WebPage : public Element {
public:
    bool readOnly = false;                              // may be read and scrolled, not used
    std::string logName = "WebPage", logNoun = "页面";  // of whom and of what the log speaks

    WebPage();
    ~WebPage() override;
    // False when this device shows no pages inside the game, or not this one. A page that is open makes room for it.
    bool Open(const std::string& address);
    void SetVisible(bool visible);  // it lies above all that the game draws, windows too
    void Close();
    bool IsOpen() const { return view != nullptr; }
    Event<const std::string&> failed;  // it was not reached, or the server refused it

    // Only pages of the game's own server and of the configured hosts, and only over a safe line.
    static bool MayShow(const std::string& address);
    // "/approve" lies on the game's server; any other address stays as it is.
    static std::string Resolve(const std::string& address);
    // What a log may say of an address: queries name players.
    static std::string WithoutQuery(const std::string& address);

    DESCRIBE(WebPage, Element, readOnly, logName, logNoun)

protected:
    void OnLateUpdate() override { Place(); }
    void OnDisabled() override { Close(); }

private:
    void Place();
    void Report(std::string_view trouble, const std::string& problem);
    std::unique_ptr<WebView> view;
    Rect placed;
};

}  // namespace MainGame
