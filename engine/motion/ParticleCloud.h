#pragma once
#include <glm/vec2.hpp>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/maths/Color.h"
#include "core/maths/Random.h"
#include "core/reflection/Reflect.h"
#include "motion/Keys.h"

namespace engine {

// "0.4 0.8" in content: anything between the two; "0.5": exactly that.
struct Range {
    float from = 0, to = 0;
    Range() = default;
    Range(float value) : from(value), to(value) {}
    Range(float from, float to) : from(from), to(to) {}
    float Pick(Random& random) const { return random.Real(from, to); }
};
template <>
struct TextForm<Range> {
    static bool Parse(std::string_view text, Range& range);
    static std::string Print(const Range& range);
};

// What comes out of a source of particles, and how it flies. Lengths are canvas units, angles degrees
// counter-clockwise from the right.
struct ParticleStyle {
    float delay = 0;     // seconds before the first one
    float seconds = 1;   // how long it gives
    bool loops = false;  // and then begins again
    float rate = 0;      // particles a second
    int burst = 0;       // at once, at the beginning of each round
    int most = 64;       // alive at the same time

    float radius = 0;                              // of the disc on which they appear
    float width = 0, height = 0;                   // of the rectangle, if there is no disc
    Range direction{0, 360}, speed, pullX, pullY;  // pull: what each one's speed gains a second
    float drag = 0;                                // share of the speed that is lost a second
    Range angle, spin;                             // degrees, and degrees a second

    Range life = 1, size = 20;
    std::vector<Color> colors;  // each one takes one of them; none: white
    // Against a life that runs from 0 to 1: factors of size and alpha.
    std::vector<TimedValue> growth, fade;

    DESCRIBE(ParticleStyle, Record, delay, seconds, loops, rate, burst, most, radius, width, height, direction, speed,
             pullX, pullY, drag, angle, spin, life, size, colors, growth, fade)
};

// The particles of one source, without a picture: where they are and what they look like at this moment.
class ParticleCloud {
public:
    struct Particle {
        glm::vec2 place, speed, pull;
        float angle, spin, age, life, size;
        Color color;
    };

    explicit ParticleCloud(uint64_t seed = 1) : random(seed) {}
    ParticleStyle style;

    void Start();  // from the beginning; what still flies goes on
    void Stop();   // gives no more
    void Clear();  // nothing flies any more either
    void Advance(float seconds);

    bool Giving() const { return giving; }
    std::span<const Particle> Particles() const { return particles; }
    float SizeOf(const Particle& particle) const;
    Color ColorOf(const Particle& particle) const;

private:
    void Emit(float age);

    Random random;
    std::vector<Particle> particles;
    bool giving = false;
    float time = 0;  // since Start, below 0 during the delay
    float owed = 0;  // part of the next particle
    int burst = 0;   // still to come
};

}  // namespace engine
