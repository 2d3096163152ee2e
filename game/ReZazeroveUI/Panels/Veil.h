#pragma once
#include <functional>

#include "ReZazerove/Engine.h"
#include "ui/Canvas.h"

namespace ReZazerove {

// The dark behind a window. It comes and goes with the board before it, and the two make a sound. While another window
// with an awning is open above, this one is out of sight, so that no sign peeps out behind the other. Where one window
// follows another the page stays dark between them.
class Veil : public Component {
public:
    // What darkened the screen until now, and was no window, has gone. A window often follows, so it brightens slowly.
    // While this says that somebody else is on his way it stays dark for a while, until he darkens it himself.
    static void TakeOver(Color dark, std::function<bool()> isNextComing = {});
    // To a dark that has come above the windows. Returns the share of it that the screen has already, with which it is
    // to begin.
    static float GiveWay(Color dark);
    DESCRIBE(Veil, Component, speaks)

protected:
    void OnCreated() override;
    void OnLateUpdate() override;
    void OnDisabled() override { sight = 1, wanted = 0, panelMoved = false; }

private:
    friend class Dusk;
    static Veil* Of(const Node& window);  // none for a whole page
    void Move();                          // once a frame
    bool IsOutdone(const Node& window) const;
    void Step(CanvasGroup& window, bool moves);

    bool speaks = true;              // off where the window has a jingle of its own
    float darkness = 1, wanted = 0;  // when the window is open, and now
    bool panelMoved = false, hasAwning = false;
    float sight = 1;  // how much of the window is seen
};

}  // namespace ReZazerove
