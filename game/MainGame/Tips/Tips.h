#pragma once
#include <optional>
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Label;
}

// Small panels that many features open. Their texts may be keys or translated already.
namespace MainGame {

struct FloatingTipContext {
    std::string Text;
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

struct CommonBlockTipsContext {
    std::string Text;
    std::string Title = {};  // none: the screen's own
};

// A message that any tap closes:  LoadQueued(PanelType::CommonBlockTipsPanel, CommonBlockTipsContext{text, title});
class CommonBlockTipsPanel : public BasePanel {
public:
    void SetContextObject(PanelData data) override;  // its context, or a text

    DESCRIBE(CommonBlockTipsPanel, BasePanel, contentText, titleText)

protected:
    void OnStart() override;
    void OnEnter() override;

private:
    Ref<Label> contentText, titleText;
    std::optional<CommonBlockTipsContext> context;
    std::string ownTitle;
};

// Explains D as a step of the onboarding, which goes on when it has closed.
class DIntroPanel : public BasePanel {
public:
    DESCRIBE(DIntroPanel, BasePanel)

protected:
    void OnExit() override;
};

// The stage is complete: its button asks for the next one.
class LevelNextPanel : public BasePanel {
public:
    DESCRIBE(LevelNextPanel, BasePanel, NextLevel)

private:
    void NextLevel();
};

// Windows that only show what their screen files say.
class DailyTaskWindow : public BasePanel {
    DESCRIBE(DailyTaskWindow, BasePanel)
};
class GetHealthWindow : public BasePanel {
    DESCRIBE(GetHealthWindow, BasePanel)
};
class EnterNewWorldTipWindow : public BasePanel {
    DESCRIBE(EnterNewWorldTipWindow, BasePanel)
};
class ItemGetWaysWindow : public BasePanel {
    DESCRIBE(ItemGetWaysWindow, BasePanel)
};

}  // namespace MainGame
