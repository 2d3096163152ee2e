#pragma once
#include "ReZazerove/Engine.h"
#include "ui/Canvas.h"

namespace ReZazerove {

// The dark behind a window. It comes and goes with the board before it, and the two make a sound. While another window
// with an awning is open above, this one is out of sight, so that no sign peeps out behind the other. Where one window
// follows another the page stays dark between them.
class Veil : public Component {
public:
    // What darkened the screen until now, and was no window, has gone. For who follows at once it stays dark a moment.
    static void TakeOver(Color dark);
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
    void Move(bool isBelowAwning);        // once a frame
    void StepAside(CanvasGroup& window, float goal);

    bool speaks = true;              // off where the window has a jingle of its own
    float darkness = 1, wanted = 0;  // when the window is open, and now
    bool panelMoved = false, hasAwning = false;
    float sight = 1;  // how much of the window is seen
};

}  // namespace ReZazerove
