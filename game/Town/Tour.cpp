/*
 * Carries out a player's doings as coroutines that go on while the program draws its frames. Tap
 * and Type first wait through See for their node; a wait that fails throws, while Check only notes
 * a complaint. Names come by value, since a coroutine may outlive the strings of its caller.
 */
#include "Town/Tour.h"

#include <cstdio>

#include "ui/Control.h"
#include "ui/TextField.h"

namespace Town {

using namespace engine;

// ---- The player

TaskOf<Node*> Player::See(std::string name, float seconds) {
    // A node that is no control need only be visible; a control must also take input.
    const auto ready = [&] {
        Node* node = FindActive(name);
        return node && Seen(*node).Visible() && (!node->Get<Control>() || Seen(*node).Interactable());
    };
    if (!co_await Until(ready, seconds, Clock::Real)) {
        co_await Picture("missing-" + name);
        throw std::runtime_error("there is no " + name + " to be seen");
    }
    co_return FindActive(name);
}

Task Player::Gone(std::string name, float seconds) {
    if (!co_await Until([&] { return !FindActive(name); }, seconds, Clock::Real))
        throw std::runtime_error(name + " does not go away");
}

Task Player::Tap(std::string name) {
    const Seen seen(*co_await See(name));
    const glm::vec2 middle = program.ui.ToScreen(seen.node, seen.node.Area().Centre());
    // Both ends of the touch use this one point, so it is let go where it began even if the node
    // moves meanwhile.
    program.ui.pointers.Down(1, middle);
    co_await Wait(0.08f);
    program.ui.pointers.Up(1, middle);
    co_await Wait(0.1f);
}

Task Player::Type(std::string name, std::string text) {
    const Seen seen(*co_await See(name));
    seen.As<TextField>().SetText(text);
    co_await NextFrame();
}

Task Player::Wait(float seconds) {
    co_await Seconds(seconds, Clock::Real);
}

void Player::Check(bool good, const std::string& what) {
    if (good) return;
    complaints.push_back(what);
    std::fprintf(stderr, "  ✗ %s\n", what.c_str());
}

Task Player::Picture(std::string name) {
    char number[8];
    std::snprintf(number, sizeof(number), "%02d-", ++pictures);
    program.AfterDrawing(
        [file = folder + "/" + number + name + ".png"](const Bitmap& picture) { SavePng(picture, file); });
    co_await NextFrame();  // nothing may change before it is drawn
}

}  // namespace Town
