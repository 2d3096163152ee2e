#pragma once
#include <string>

#include "graphics/Sprite.h"
#include "motion/ParticleCloud.h"
#include "ui/Graphic.h"

namespace engine {

// Many small pictures that fly from the middle of the node, in their place in the drawing order:
//
//     <Particles sprite="fx/spark" material="UI/Additive">
//       <cloud rate="30" life="0.4 0.8" speed="40 120" size="8 16" fade="0 1, 1 0"/>
//     </Particles>
class Particles : public Graphic {
public:
    std::string sprite;
    bool playOnStart = true;  // each time that the node appears
    bool scaled = false;      // stands still in a paused game
    ParticleStyle cloud;

    void SetSprite(const std::string& name);
    const SpriteRef& Picture() const { return picture; }
    void Play();   // from the beginning, with the present `cloud`
    void Stop();   // gives no more; what flies ends by itself
    void Clear();  // all is gone at once
    int Count() const { return static_cast<int>(flying.Particles().size()); }
    bool Playing() const { return flying.Giving() || Count() > 0; }

    DESCRIBE(Particles, Graphic, sprite, playOnStart, scaled, cloud, Play, Stop)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override { Clear(); }
    void Build(DrawMesh& mesh) override;
    std::shared_ptr<Material> UsualMaterial(size_t piece) const override;
    bool OnAnimate(float seconds) override;

private:
    ParticleCloud flying;
    SpriteRef picture;
    float played = 0;  // seconds
};

// Plays all that are below the node, and shows those that are hidden.
void PlayParticles(Node& node);

}  // namespace engine
