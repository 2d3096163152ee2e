#pragma once
#include <functional>
#include <string>

#include "MainGame/Guides/IdleReminder.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace ReZazerove {
class IGuideAnchor;
}

namespace MainGame {

// A hand that comes by itself and leads on whoever lingers, a tap at a time. Its screens say when, and where to.
class WayReminder : public BasePanel {
public:
    UILayerType Layer() const override { return UILayerType::Tip; }
    int RenderSortingOrder() const override { return 64; }
    DESCRIBE(WayReminder, BasePanel, guide, hint, words)

protected:
    // Something else has him or is on its way to him, or a friend waits for his answer or writes to him.
    static bool IsHeBusy();

    struct Way {
        IGuideAnchor* anchor = nullptr;  // none from where nothing leads there
        std::string words = {};
    };
    // Once a frame, while he is to be led on. The way is looked for now and then until the hand shows.
    void Lead(const std::function<Way()>& find);
    virtual void OnFollowed() {}  // he has tapped where the hand pointed

    void OnStart() override;
    void OnDisabled() override;

    IdleReminder reminder;

private:
    void OnAnchorClicked(const std::string& anchorId);

    Ref<Node> guide, hint;
    Ref<Label> words;
    double nextLook = 0;  // unscaled
    std::string wayId;    // at which the hand pointed, until the next tap
};

}  // namespace MainGame
