#pragma once
#include <string>
#include <vector>

#include "core/Random.h"
#include "graphics/Sprite.h"
#include "ui/Graphic.h"

namespace engine {

// Sparks, confetti, steam: small pictures that fly, inside the interface's order and under its masks. Pairs are the
// least and the most, drawn anew for each piece. Lengths are canvas units, angles degrees counter-clockwise from the
// right.
class Emitter : public Graphic {
public:
    std::string sprite;
    bool playing = true, loop = true;
    float duration = 1, delay = 0;     // seconds of one round
    float rate = 20;                   // pieces a second
    int burst = 0;                     // at once, as each round begins
    int most = 64;
    float radius = 0;                  // they begin inside a disc of this size
    glm::vec2 life{0.6f, 1}, speed{100, 200}, angle{0, 360}, size{16, 24}, turn{0, 0};
    glm::vec2 gravity{0, 0};           // units a second, each second
    float drag = 0;                    // share of the speed that is lost in a second
    float endSize = 1;                 // times the first
    float fadeIn = 0, fadeOut = 0.3f;  // shares of a life
    std::vector<Paint> colors;         // one of them each
    bool scaledTime = false;           // pieces on a board stand still with it

    void Play();                       // from the beginning
    void Stop();                       // what flies flies on
    void Clear();
    int Count() const { return static_cast<int>(pieces.size()); }
    bool Alive() const { return playing || !pieces.empty(); }
    DESCRIBE(Emitter, Graphic, sprite, playing, loop, duration, delay, rate, burst, most, radius, life, speed, angle, size, turn,
             gravity, drag, endSize, fadeIn, fadeOut, colors, scaledTime)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override { Clear(); }
    bool OnAnimate(float seconds) override;
    void Build(DrawMesh& mesh) override;

private:
    struct Piece {
        glm::vec2 place, speed;
        float age, life, size, angle, turn;
        Color color;
    };
    void Add();
    float Between(glm::vec2 range) { return random.Real(range.x, range.y); }

    std::vector<Piece> pieces;
    SpriteRef picture;
    Random random{1};
    float time = 0, owed = 0;
    bool began = false;
};

}  // namespace engine
