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
    bool BlocksPointer(glm::vec2 screenPoint) const;
    std::string NumberText() const;  // "3/120"
    static float Ppu();
    static float Px(float logical) { return Ppu() * logical; }
    static float ButtonHeight();

    DESCRIBE(RopePublishedPlayerHud, Component)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    void Draw(engine::Gui& gui);
    void DrawButtons(engine::Gui& gui, engine::GuiRect place);
    void EnsureStyles();

    engine::Ref<RopeDemoBootstrap> bootstrap;
    engine::GuiStyle box, body, ok, warn, button;
    float stylePpu = -1;
    double tappedAt = -1;  // a button, in real time
};

}  // namespace DadaZARA
