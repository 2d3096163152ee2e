/*
 * Gives the roads their ways to reach the shell's controls and to wait for the session. The shell
 * measures y downwards from the top and the player's finger upwards from the bottom, so positions
 * pass through one flip between them. A control is first scrolled into the page and then tapped.
 */
#pragma once
#include "DadaZARA.Scene/Ropes.road.h"
#include "DadaZARA.Tools/Shell/RopeDemoHud.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "ui/Interface.h"

// A developer's finger on the shell.
namespace DadaZARA::RopeRoad {
using Tour::Player;

inline RopeDemoHud& Hud(Player& player) {
    return *player.App().world.First<RopeDemoHud>();
}

inline RopeRuntimeSession& Session(Player& player) {
    return *Host(player).Session();
}

// A world alone is not enough, for one may stand while the session is still busy with the next.
inline void AwaitWorld(Player& player) {
    player.Await("the world stands", [&] { return Host(player).World() && !Session(player).IsBusy(); }).Frame();
}

// The flip is its own inverse, so it serves both ways: on a screen 1000 high, 30 becomes 970 and
// 970 becomes 30.
inline Vec2 OnScreen(Player& player, Vec2 guiPoint) {
    return {guiPoint.x, player.Ui().Screen().y - guiPoint.y};
}

inline engine::GuiRect PageRect(Player& player) {
    return ComputeShellLayout(Hud(player).PanelRect(), Hud(player).Styles(), "", "").Body;
}

// Drags the scroll bar until the text lies in the page, with room for a control below it.
inline Player& ScrollTo(Player& player, const std::string& text) {
    const engine::GuiRect page = PageRect(player);
    const float unit = ShellStyles::UiScale(), x = page.Right() - 12 * unit;
    const auto inSight = [&] {
        const float y = OnScreen(player, player.Middle(text)).y;
        return y > page.y + 10 * unit && y < page.Bottom() - 70 * unit;
    };
    player.See(text);
    if (inSight()) return player;
    player.Press(OnScreen(player, {x, page.y + 8 * unit}));
    // Moves 12 units at a time and draws a frame, so that inSight judges the page as it now lies.
    // It stops at the page's bottom even if the text was not reached.
    for (float y = page.y + 8 * unit; y < page.Bottom() && !inSight(); y += 12 * unit)
        player.Slide(OnScreen(player, {x, y}), 0.02).Frame();
    return player.Lift();
}

inline Player& Use(Player& player, const std::string& text) {
    return ScrollTo(player, text).Tap(text);
}

// Drags the slider of this label past its right end.
inline void SlideToMost(Player& player, const std::string& label) {
    // The slider lies 36 units under its label, and y grows upwards here, hence the minus.
    const float below = 36 * ShellStyles::UiScale(), y = ScrollTo(player, label).Middle(label).y - below;
    player.Drag(Vec2(PageRect(player).Centre().x, y), Vec2(PageRect(player).Right(), y));
}

inline void Says(Player& player, const std::string& status) {
    player.Await("the shell says " + status, [&] { return Hud(player).ContentStatusText().starts_with(status); }, 2);
}

}  // namespace DadaZARA::RopeRoad
