/*
 * Plays whole scenes with a ball over generated land and checks where it ends up, what it bumps
 * into and what casts find. Meadow builds the land, the ball and a Simulation; a test throws the
 * ball, lets time run and compares places, speeds or events. Expected numbers follow from the
 * meadow's values: ground at 10, radius 0.2, combined bounce 0.4 and resistance 0.2.
 */
#include "physics/Physics.h"

#include <gtest/gtest.h>

#include <glm/glm.hpp>

#include "graphics/scenery/Scenery.h"
#include "terrain/Terrain.h"
#include "testing/Stage.h"

namespace engine {
namespace {

// A ball over 100 x 100 of land at height 10, which rises by `slope` along x.
struct Meadow : Stage {
    explicit Meadow(float slope = 0) {
        Samples<float> heights({101, 101});
        // Heights are shares of the size of 100, so 0.1 is 10, and a slope of 0.1 climbs from 10
        // to 20. The 101 samples bound 100 cells of one unit.
        for (int row = 0; row <= 100; ++row)
            for (int column = 0; column <= 100; ++column) heights.At(column, row) = 0.1f + slope * column / 100;
        // Comes before the TerrainCollider, which takes its shape from the data at the moment it
        // is enabled.
        terrain.Show(std::make_shared<TerrainData>(glm::vec3(100), heights, std::vector<std::string>{"grass"},
                                                   Samples<float>({2, 2}, 1, 1)),
                     nullptr);
        Add<TerrainCollider>(terrain.node, [](auto& it) { it.bounce = 0.4f, it.rollingResistance = 0.2f; });
        Scene().AddChild("simulation").Add<Simulation>();
    }
    template <class Shape>
    Shape& Add(Node& node, const auto& arrange) {
        // Switched off while the fields are set, because enabling copies radius, friction and
        // bounce into Bullet.
        node.SetActive(false);
        Shape& shape = node.Add<Shape>();
        arrange(shape);
        node.SetActive(true);
        return shape;
    }
    void Throw(glm::vec3 from, glm::vec3 velocity) {
        ball.Teleport(from);
        ball.SetVelocity(velocity);
        // Teleport leaves the spin of the last throw, so it is cleared here.
        ball.SetAngularVelocity({0, 0, 0});
    }

    Terrain& terrain = Scene().AddChild("land").Add<Terrain>();
    Rigidbody& ball = Add<Rigidbody>(Scene().AddChild("ball"), [](auto& it) { it.radius = 0.2f, it.bounce = 1; });
};

TEST(Physics, AFastBallBouncesOffTheLandAndComesToRestOnItsSlope) {
    for (const float speed : {3.0f, 30.0f, 50.0f}) {
        Meadow meadow(0.1f);
        std::vector<float> bumps;
        meadow.ball.bumped.Add({&meadow.ball, [&](Collider&, float towards) { bumps.push_back(towards); }});
        meadow.Throw({80.3f, 21, 50.6f}, {0, -speed, 0});
        meadow.Run(25);
        ASSERT_GE(bumps.size(), 2u) << speed;
        // The ball leaves with 0.4 of its speed and, without drag, falls back about as fast, so
        // two bumps in a row show the bounce.
        EXPECT_NEAR(bumps[1] / bumps[0], 0.4f, 0.03f) << speed;
        const glm::vec3 rest = meadow.ball.node.WorldPosition();
        EXPECT_NEAR(rest.y - meadow.terrain.GroundAt(rest).y, 0.2f, 0.02f) << speed;
        EXPECT_LT(glm::length(meadow.ball.Velocity()), 0.01f) << speed;
    }
}

TEST(Physics, ABallRollsOverTheEdgesOfTrianglesWithoutAHop) {
    Meadow meadow;
    meadow.Throw({5, 10.2f, 5}, {16, 0, 12});
    for (int frame = 0; frame < 600; ++frame) {
        meadow.Frame();
        ASSERT_NEAR(meadow.ball.Position().y, 10.2f, 0.01f) << frame;
    }
    const glm::vec3 way = meadow.ball.Position() - glm::vec3(5, 10.2f, 5);
    EXPECT_NEAR(way.z / way.x, 0.75f, 0.01f);
    // Starts at 20 and rolls at about 5/7 of that, 14.3; braking by 0.2 * 9.81 then takes some 52
    // units, and the slide before adds the rest.
    EXPECT_NEAR(glm::length(way), 58, 4);  // it slides until it rolls, and a fifth of its weight brakes it
}

TEST(Physics, DragIsPerSecondAndMayExceedOne) {
    Meadow meadow;
    meadow.ball.useGravity = false;
    meadow.ball.drag = 3;
    meadow.Throw({5, 50, 5}, {10, 0, 0});
    // Steps by hand, 50 times 0.02 s for one second. Each keeps 1 - 3 * 0.02 = 0.94, which leaves
    // about 0.45 of the 10.
    for (int step = 0; step < 50; ++step) Physics::Current().Step(0.02f);
    EXPECT_NEAR(meadow.ball.Velocity().x, 10 * std::pow(0.94f, 50.0f), 0.001f);
}

TEST(Physics, AHoleIsOpenAtOnceForBallsAndInThePicture) {
    Meadow meadow;
    const auto drawn = [&] {
        uint32_t corners = 0;
        meadow.terrain.node.EachInSubtree<MeshRenderer>([&](auto& tile) { corners += tile.mesh->IndexCount(); });
        // Six indices draw the two triangles of one cell, so this counts cells.
        return corners / 6;
    };
    meadow.Throw({64, 10.2f, 64}, {0, 0, 0});
    meadow.Run(1);
    EXPECT_NEAR(meadow.ball.Position().y, 10.2f, 0.01f);
    EXPECT_EQ(drawn(), 10'000u);

    // Opens cells 63 and 64 both ways, around the corner at 64 on which the ball lies. It had come
    // to rest, and falls because losing touch ends that rest.
    meadow.terrain.Data()->SetHoles({63, 63}, {{2, 2}, 1, TerrainData::Cell::Hole});  // where four tiles meet
    meadow.Run(1);
    EXPECT_LT(meadow.ball.Position().y, 8);
    EXPECT_EQ(drawn(), 9'996u);
    // Two cells from column 99 on would reach beyond the last one.
    EXPECT_THROW(meadow.terrain.Data()->GetHoles({99, 0}, {2, 2}), std::out_of_range);
}

TEST(Physics, ATriggerTellsBothSidesOnceForEachEntry) {
    Meadow meadow;
    Node& node = meadow.Scene().AddChild("pond");
    // The pond is a cube of side 1, up to height 10.5. A ball at 11 is 0.5 away, more than its
    // radius, so each throw first takes it out; its small bounces don't, hence one entry per
    // throw.
    node.SetPosition({50, 10, 50});
    auto& pond = meadow.Add<BoxCollider>(node, [](auto& it) { it.isTrigger = true, it.tag = "Water"; });
    std::string heard;
    meadow.ball.tag = "Player";
    for (Collider* side : std::initializer_list<Collider*>{&pond, &meadow.ball})
        side->triggerEntered.Add({side, [&](Collider& other) { heard += other.tag; }});
    // The trigger hears first and gets the ball's tag, then the ball gets the pond's.
    for (const char* expected : {"PlayerWater", "PlayerWaterPlayerWater"}) {
        meadow.Throw({50, 11, 50}, {0, 0, 0});
        meadow.Run(2);
        EXPECT_EQ(heard, expected);
    }
}

TEST(Physics, CastsPassTriggersMaskedLayersAndWhatTheyBeginIn) {
    Meadow meadow(0.1f);
    // Holds the ball in the air, so that casts can begin inside it. The ground below is at 12.03,
    // with the mist between.
    meadow.ball.SetKinematic(true);
    meadow.ball.Teleport({20.3f, 15, 20.8f});
    Node& node = meadow.Scene().AddChild("mist");
    node.SetPosition({20.3f, 13.5f, 20.8f});
    meadow.Add<SphereCollider>(node, [](auto& it) { it.isTrigger = true; });
    meadow.Run(1);

    const Physics& physics = Physics::Current();
    const glm::vec3 centre = meadow.ball.Position(), above = centre + glm::vec3(0, 5, 0), below(20.3f, 0, 20.8f);
    for (const auto& hit : {physics.Linecast(centre, below), physics.SphereCast(centre, below, 0.18f)}) {
        ASSERT_TRUE(hit);
        EXPECT_EQ(&hit->collider.node, &meadow.terrain.node);
        EXPECT_NEAR(hit->point.y, meadow.terrain.GroundAt(centre).y, 0.01f);
    }
    EXPECT_EQ(&physics.Linecast(above, below).value().collider, &meadow.ball);
    meadow.ball.layer = 3;
    // Mask 1 holds layer 0 alone, so the ball on layer 3 is passed and the land is hit.
    EXPECT_EQ(&physics.Linecast(above, below, 1).value().collider.node, &meadow.terrain.node);
    EXPECT_FALSE(physics.Linecast(centre, above));
}

}  // namespace
}  // namespace engine
