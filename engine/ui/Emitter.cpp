/*
 * Flies small pictures by simulating them each frame and rebuilding one mesh of quads from them.
 * Play resets the round and starts the animation; OnAnimate then adds pieces, moves them, drops
 * the old ones and asks for a rebuild, which later calls Build. It goes on until nothing plays and
 * nothing flies.
 */
#include "ui/Emitter.h"

#include <algorithm>
#include <cmath>
#include <glm/trigonometric.hpp>

#include "core/Application.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"

namespace engine {

void Emitter::OnBuilt() {
    picture = Application::Current().Service<Sprites>().Find(sprite);
    pieces.reserve(static_cast<size_t>(std::max(0, most)));
    Graphic::OnBuilt();
}

void Emitter::OnEnabled() {
    // Two emitters side by side must not fly in step.
    random = Random(Random::Mix(reinterpret_cast<uintptr_t>(this)));
    if (playing) Play();
}

void Emitter::Play() {
    playing = true;
    began = false;
    // Below zero the round has not begun, so a delay of 2 adds nothing for two seconds.
    time = -delay;
    owed = 0;
    Animate();
}

void Emitter::Stop() { playing = false; }

void Emitter::Clear() {
    pieces.clear();
    Rebuild();
}

void Emitter::Add() {
    if (static_cast<int>(pieces.size()) >= most) return;
    const float direction = glm::radians(Between(angle)), from = glm::radians(Between({0, 360}));
    const glm::vec2 way(std::cos(direction), std::sin(direction));
    // The root spreads them evenly over the disc.
    const glm::vec2 place = glm::vec2(std::cos(from), std::sin(from)) * radius * std::sqrt(Between({0, 1}));
    // The least life keeps Build from dividing by zero.
    pieces.push_back({place, way * Between(speed), 0, std::max(0.01f, Between(life)), Between(size), Between({0, 360}), Between(turn),
                      colors.empty() ? Color() : colors[static_cast<size_t>(random.Range(static_cast<int>(colors.size())))]});
}

bool Emitter::OnAnimate(float unscaled) {
    const float seconds = scaledTime ? static_cast<float>(Application::Current().clocks.Delta(Clock::Scaled)) : unscaled;
    if (playing) {
        time += seconds;
        // The flag lets the burst out once a round, on the first frame at or past zero.
        if (time >= 0 && !std::exchange(began, true)) for (int i = 0; i < burst; ++i) Add();
        // Fractions are carried over: a rate of 20 at 60 frames a second owes a third of a piece
        // each frame. The cap keeps a long frame from releasing a flood.
        if (time >= 0) owed += rate * std::min(seconds, 0.1f);
        for (; owed >= 1; owed -= 1) Add();
        if (time >= duration) {
            // The surplus goes into the next round, so 1.02 of 1 second starts it at 0.02. The
            // lower bound avoids a remainder by zero.
            time = std::fmod(time, std::max(0.01f, duration));
            playing = loop;
            began = false;
        }
    }
    // Stops at zero, as strong drag over a long frame would otherwise turn pieces around.
    const float kept = std::max(0.0f, 1 - drag * seconds);
    for (Piece& piece : pieces) {
        piece.age += seconds;
        piece.speed = piece.speed * kept + gravity * seconds;
        piece.place += piece.speed * seconds;
        piece.angle += piece.turn * seconds;
    }
    // Done before the rebuild, so Build meets only ages below a full life.
    std::erase_if(pieces, [](const Piece& piece) { return piece.age >= piece.life; });
    Rebuild();
    return Alive();
}

void Emitter::Build(DrawMesh& mesh) {
    const glm::vec2 middle = node.Area().Centre();
    // The longer side becomes 1, so `size` measures that side: a 40 x 20 picture has the shape 1 x
    // 0.5.
    const glm::vec2 shape = picture ? picture->size / std::max(picture->size.x, picture->size.y) : glm::vec2(1);
    for (const Piece& piece : pieces) {
        const float age = piece.age / piece.life, turned = glm::radians(piece.angle);
        // The lower of both fades counts. With a fadeOut of 0.3, a piece at 0.85 of its life shows
        // half its alpha. A fade of 0 is skipped, not divided by.
        const float alpha = std::min(fadeIn > 0 ? std::min(1.0f, age / fadeIn) : 1, fadeOut > 0 ? std::min(1.0f, (1 - age) / fadeOut) : 1);
        const glm::vec2 half = shape * piece.size * glm::mix(1.0f, endSize, age) * 0.5f;
        const glm::vec2 x = glm::vec2(std::cos(turned), std::sin(turned)) * half.x, y = glm::vec2(-std::sin(turned), std::cos(turned)) * half.y;
        const size_t first = mesh.vertices.size();
        const Color shown = piece.color.WithAlpha(static_cast<uint8_t>(static_cast<float>(piece.color.alpha) * std::max(0.0f, alpha)));
        // The quad is added empty for its uv and colour; its four corners are then turned and
        // placed by hand.
        mesh.AddQuad({}, picture ? picture->uv : Rect{{0, 0}, {1, 1}}, shown);
        const glm::vec2 corners[] = {-x - y, y - x, x + y, x - y};
        for (size_t i = 0; i < 4; ++i) mesh.vertices[first + i].position = {middle + piece.place + corners[i], 0};
    }
    Show(0, mesh, picture ? picture->texture : nullptr);
}

}  // namespace engine
