#pragma once
#include "immediate/Gui.h"

namespace DadaZARA {

class RopeDemoBootstrap;

// The panel in the lower left corner of a scene that plays numbered levels: which one, how its loading goes, and the
// buttons. It gives way to the developer tools. No rope is picked through it.
class RopePublishedPlayerHud : public engine::Component {
public:
    static constexpr float MaxWidthLogical = 320, ButtonWidthLogical = 112;

    void Bind(RopeDemoBootstrap* host);

    engine::GuiRect PanelRect() const;  // empty while it is hidden
    engine::GuiRect SlateRect() const;  // what it is drawn on: as wide as the screen, and on past its lower edge
    bool BlocksPointer(glm::vec2 screenPoint) const;
    std::string NumberText() const;  // "3/120"
    static float Ppu();
    static float Px(float logical) { return Ppu() * logical; }
    static float ButtonHeight();

    std::string sideNote;  // in the line of the number, at its right end
    // After the panel's own controls, on a card that fills the room below them, with the style of the panel's text.
    engine::Event<engine::Gui&, const engine::GuiRect&, const engine::GuiStyle&> footer;

    DESCRIBE(RopePublishedPlayerHud, Component)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    enum class Button { Main, Plain, Outline };

    void Draw(engine::Gui& gui);
    void DrawSlate(engine::Gui& gui);
    void DrawSideNote(engine::Gui& gui, const engine::GuiRect& row);
    bool DrawButton(engine::Gui& gui, const engine::GuiRect& place, std::string_view text, Button kind);
    void DrawButtons(engine::Gui& gui, const engine::GuiRect& row);
    void EnsureStyles();

    engine::Ref<RopeDemoBootstrap> bootstrap;
    engine::GuiStyle board, slate, button, title, body, ok, warn, buttonText, outlineText, tally;
    float stylePpu = -1;
    double tappedAt = -1;  // a button, in real time
};

}  // namespace DadaZARA
