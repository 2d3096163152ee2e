/*
 * Runs clouds in fixed steps and checks how many particles are alive, then follows a single one
 * through its flight, growth and fading.
 */
#include "motion/ParticleCloud.h"

#include <gtest/gtest.h>

using namespace engine;

namespace {

// Rounds to whole frames of a sixtieth, so 0.1 seconds are 6 of them.
int AliveAfter(ParticleCloud& cloud, float seconds) {
    for (int frame = 0; frame < static_cast<int>(seconds * 60 + 0.5f); frame++) cloud.Advance(1 / 60.f);
    return static_cast<int>(cloud.Particles().size());
}

}  // namespace

TEST(ParticleCloud, GivesAsManyAsItShould) {
    const struct {
        ParticleStyle style;
        float seconds;
        int alive;
    } cases[] = {
        {{.rate = 10, .life = 9}, 0.5f, 5},
        {{.rate = 10, .life = 9}, 3, 10},  // for one second
        {{.loops = true, .rate = 10, .life = 9}, 3, 30},
        {{.loops = true, .rate = 10, .life = 0.5f}, 3, 5},  // old ones go
        {{.loops = true, .rate = 1000, .most = 20, .life = 9}, 3, 20},
        {{.burst = 8, .life = 9}, 0.1f, 8},
        {{.delay = 1, .burst = 8, .life = 9}, 0.9f, 0},
        {{.delay = 1, .burst = 8, .life = 9}, 1.1f, 8},
        {{.seconds = 0.5f, .loops = true, .burst = 3, .life = 9}, 1.2f, 9},
    };
    for (const auto& [style, seconds, alive] : cases) {
        ParticleCloud cloud;
        cloud.style = style;
        cloud.Start();
        // A rate may be one off, because fractions add up in `owed` with rounding. Bursts must
        // match exactly: the last case begins rounds at about 0, 0.5 and 1, which makes 3 * 3 = 9.
        EXPECT_NEAR(AliveAfter(cloud, seconds), alive, style.rate > 0 ? 1 : 0) << &style - &cases[0].style;
        cloud.Stop();
        // Ten seconds outlast the longest life of 9, so any particle left would have been emitted
        // after Stop.
        EXPECT_EQ(AliveAfter(cloud, 10), 0);
    }
}

TEST(ParticleCloud, FliesAndFadesAsDrawn) {
    ParticleCloud cloud;
    cloud.style = {.burst = 1,
                   .direction = 0,
                   .speed = 100,
                   .pullY = -200,
                   .life = 2,
                   .size = 10,
                   .growth = {{0, 1}, {1, 3, Ease::Linear}},
                   .fade = {{0, 1}, {1, 0, Ease::Linear}}};
    cloud.Start();
    // This short step only brings out the burst, at age 0; the hundred that follow make the
    // particle one second old, half its life.
    cloud.Advance(0.001f);
    for (int i = 0; i < 100; i++) cloud.Advance(0.01f);
    const ParticleCloud::Particle& particle = cloud.Particles().front();
    EXPECT_NEAR(particle.place.x, 100, 0.1f);
    // The pull gives -200 / 2 = -100 in theory. Speed grows before each step is flown, which makes
    // it about -101, hence the wider tolerance.
    EXPECT_NEAR(particle.place.y, -100, 2);
    EXPECT_NEAR(cloud.SizeOf(particle), 20, 0.1f);
    EXPECT_NEAR(cloud.ColorOf(particle).alpha, 128, 1);
}
