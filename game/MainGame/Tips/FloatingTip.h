#pragma once
#include <optional>
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Label;
}

namespace MainGame {

struct FloatingTipContext {
    std::string Text;                                // a key, or translated already
    std::optional<glm::vec2> AnchoredPosition = {};  // from the middle of the screen
};

// A few words that rise and fade above everything, and take no taps.
class FloatingTip : public BasePanel {
public:
    static constexpr const char* RegistryKey = "FloatingTip";
    static void Show(std::string text, std::optional<glm::vec2> anchoredPosition = {});

    UILayerType Layer() const override { return UILayerType::Tip; }
    void SetContextObject(PanelData data) override;  // its context, or a text

    DESCRIBE(FloatingTip, BasePanel, label, riseDistance, duration, destroyOnComplete)

protected:
    void OnBuilt() override;
    void OnEnter() override;
    void OnExit() override { playSequence.Kill(); }

private:
    void Finish();

    Ref<Label> label;
    float riseDistance = 80, duration = 0.8f;
    bool destroyOnComplete = true;

    FloatingTipContext context;
    glm::vec2 defaultAnchoredPosition{0};
    Tween playSequence;
};

}  // namespace MainGame
