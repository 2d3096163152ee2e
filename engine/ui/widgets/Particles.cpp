/*
 * Plays a particle cloud around the middle of its node. Play starts the cloud and the animation,
 * OnAnimate advances it each frame and asks for a new mesh, and Build draws one turned quad for
 * each particle.
 */
#include "ui/widgets/Particles.h"

#include <algorithm>
#include <cmath>
#include <glm/trigonometric.hpp>

#include "core/Application.h"
#include "motion/Tween.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"

namespace engine {

void Particles::OnBuilt() {
    Graphic::OnBuilt();
    if (!sprite.empty()) SetSprite(sprite);
}

void Particles::SetSprite(const std::string& name) {
    sprite = name;
    picture = Application::Current().Service<Sprites>().Find(name);
    Rebuild();
}

void Particles::OnEnabled() {
    if (playOnStart) Play();
}

void Particles::Play() {
    flying.style = cloud;
    flying.Start();
    played = 0;
    // Each start counts as lively again, with its steps capped in OnAnimate.
    calm = false;
    Animate();
}

void Particles::Stop() {
    flying.Stop();
}

void Particles::Clear() {
    flying.Clear();
    Rebuild();
}

bool Particles::OnAnimate(float seconds) {
    // Until it is calm, one long frame cannot swallow much of the burst. A scaled cloud takes its
    // time from the clock below and passes by this cap.
    if (!calm)
        seconds = std::min(seconds, Tweens::Current().longestStep);  // no sooner than the page that it celebrates
    flying.Advance(scaled ? static_cast<float>(Application::Current().clocks.Delta(Clock::Scaled)) : seconds);
    Rebuild();
    // After the first joy it is decoration.
    constexpr float Lively = 2.5f;
    played += seconds;
    // Needs 2.5 seconds played and a beat above 0 to begin; after that `calm` holds itself, even
    // if the beat returns to 0, until the next Play.
    calm = !scaled && played > Lively && (calm || Application::Current().clocks.Beat() > 0);
    return Playing();
}

std::shared_ptr<Material> Particles::UsualMaterial(size_t) const {
    return ui.MixedMaterial();
}

void Particles::Build(DrawMesh& mesh) {
    const Rect uv = picture ? picture->uv : Rect{{0, 0}, {1, 1}};
    const glm::vec2 middle = node.Area().Centre();
    // The larger side of the picture is the particle's size.
    glm::vec2 proportions(1);
    if (picture) {
        const Insets& trim = picture->trim;
        const glm::vec2 drawn = picture->size - glm::vec2(trim.left + trim.right, trim.top + trim.bottom);
        // A drawn part of 80 by 40 gives (1, 0.5). The floor of 1 avoids dividing by zero.
        proportions = drawn / std::max({drawn.x, drawn.y, 1.f});
    }
    for (const ParticleCloud::Particle& particle : flying.Particles()) {
        const glm::vec2 half = proportions * flying.SizeOf(particle) * 0.5f;
        const float angle = glm::radians(particle.angle), sine = std::sin(angle), cosine = std::cos(angle);
        // The quad's half axes, turned anticlockwise by the particle's angle; their sums and
        // differences give the four corners.
        const glm::vec2 right = glm::vec2(cosine, sine) * half.x, up = glm::vec2(-sine, cosine) * half.y;
        const glm::vec2 at = middle + particle.place;
        const Color color = flying.ColorOf(particle);
        const auto add = [&](glm::vec2 place, glm::vec2 corner) {
            mesh.vertices.push_back({{place, 0}, color, corner});
        };
        add(at - right - up, uv.min);
        add(at - right + up, {uv.min.x, uv.max.y});
        add(at + right + up, uv.max);
        add(at + right - up, {uv.max.x, uv.min.y});
    }
    if (!picture)
        for (DrawVertex& vertex : mesh.vertices) vertex.uv2.x = -1;  // the colour alone: see UI/Mixed
    if (mesh.vertices.empty()) return ShowNone(0);
    Show(0, mesh, picture ? picture->texture : nullptr);
}

void PlayParticles(Node& node) {
    node.EachInSubtree<Particles>([](Particles& particles) {
        // Activated first, then played explicitly, so that those already active or without
        // playOnStart begin as well.
        particles.node.SetActive(true);
        particles.Play();
    });
}

REGISTER(Particles)

}  // namespace engine
