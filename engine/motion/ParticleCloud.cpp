/*
 * Simulates the particles of one source. Start sets the clock to minus the delay, and Advance then
 * does the work of a frame: it moves and ages what flies, removes what is too old, and afterwards
 * emits what the burst and the rate ask for. New particles come last because Emit already gives
 * them their age within the frame. SizeOf and ColorOf change nothing and derive the look from age
 * and life.
 */
#include "motion/ParticleCloud.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <glm/trigonometric.hpp>
#include <utility>
#include "core/formats/Scan.h"

namespace engine {

bool TextForm<Range>::Parse(std::string_view text, Range& range) {
    const std::string_view from = TakeWord(text), to = TakeWord(text);
    return text.empty() && ParseExactly(from, range.from) && ParseExactly(to.empty() ? from : to, range.to);
}
std::string TextForm<Range>::Print(const Range& range) {
    return fmt::format("{} {}", range.from, range.to);
}

void ParticleCloud::Start() {
    giving = true;
    time = -style.delay;
    owed = 0;
    burst = style.burst;
}
void ParticleCloud::Stop() {
    giving = false;
}
void ParticleCloud::Clear() {
    giving = false;
    particles.clear();
}

void ParticleCloud::Advance(float seconds) {
    // With an exponential the frame length does not matter: two steps of half a second keep the
    // same share of the speed as one of a whole second.
    const float kept = std::exp(-style.drag * seconds);
    std::erase_if(particles, [=](Particle& particle) {
        particle.age += seconds;
        particle.speed = (particle.speed + particle.pull * seconds) * kept;
        particle.place += particle.speed * seconds;
        particle.angle += particle.spin * seconds;
        return particle.age >= particle.life;
    });
    const float before = std::max(time, 0.f);
    time += seconds;
    if (!giving || time <= 0) return;
    const float length = std::max(style.seconds, 0.001f);
    // Counts neither the delay nor, without `loops`, what lies behind the end: with a length of 1,
    // a frame from 0.95 to 1.05 flows for 0.05.
    const float flowing = style.loops ? time - before : std::max(0.f, std::min(time, length) - before);
    for (int i = std::exchange(burst, 0); i > 0; i--) Emit(0);
    owed += style.rate * flowing;
    // At rate 10 and 60 frames a second, about 0.17 is owed a frame, so one comes about every
    // sixth frame. The fraction is carried over.
    const int count = static_cast<int>(owed);
    owed -= static_cast<float>(count);
    // Evenly over the frame, so that a slow phone gives no clusters.
    for (int i = 0; i < count; i++) Emit(flowing * (static_cast<float>(i) + 0.5f) / static_cast<float>(count));
    if (time < length) return;
    if (!style.loops) return Stop();
    time = std::fmod(time, length);
    // Given by the next Advance, together with the flow of that frame.
    burst = style.burst;
}

void ParticleCloud::Emit(float age) {
    // One too many is dropped, not put off: Advance has already taken it from `owed` or `burst`.
    if (static_cast<int>(particles.size()) >= style.most) return;
    const auto around = [](float degrees, float length) {
        return glm::vec2(std::cos(glm::radians(degrees)), std::sin(glm::radians(degrees))) * length;
    };
    glm::vec2 place(random.Real(-0.5f, 0.5f) * style.width, random.Real(-0.5f, 0.5f) * style.height);
    // The square root spreads them evenly over the area: a quarter of the draws lands within half
    // the radius, which is a quarter of the disc.
    if (style.radius > 0) place = around(random.Real(0.f, 360.f), style.radius * std::sqrt(random.Real(0.f, 1.f)));
    const float direction = style.direction.Pick(random);
    const glm::vec2 speed = around(direction, style.speed.Pick(random));
    const glm::vec2 pull(style.pullX.Pick(random), style.pullY.Pick(random));
    const float angle = style.angle.Pick(random), spin = style.spin.Pick(random);
    // Kept above 0, since SizeOf and ColorOf divide by it.
    const float life = std::max(style.life.Pick(random), 0.001f), size = style.size.Pick(random);
    const Color color = style.colors.empty()
                            ? Color()
                            : style.colors[static_cast<size_t>(random.Range(static_cast<int>(style.colors.size())))];
    particles.push_back({place + speed * age, speed, pull, angle, spin, age, life, size, color});
}

float ParticleCloud::SizeOf(const Particle& particle) const {
    return particle.size *
           (style.growth.empty() ? 1 : std::max(0.f, ValueAt(style.growth, particle.age / particle.life)));
}

Color ParticleCloud::ColorOf(const Particle& particle) const {
    if (style.fade.empty()) return particle.color;
    const float alpha = std::clamp(ValueAt(style.fade, particle.age / particle.life), 0.f, 1.f);
    // Adding 0.5 rounds to the nearest: 255 at half alpha is 127.5 and becomes 128. The clamp
    // above keeps the result within a byte.
    return particle.color.WithAlpha(static_cast<uint8_t>(static_cast<float>(particle.color.alpha) * alpha + 0.5f));
}

}  // namespace engine
