/*
 * Runs three effects on a test stage, each built from markup, and checks numbers that follow from
 * their default settings and the time that has run. Sensors come from a TestDevice whose readings
 * the tests set by hand, and fingers from the stage's own pointers, so each run is a matter of
 * setting input, letting time pass and reading positions or material values.
 */
#include <gtest/gtest.h>

#include <glm/gtc/quaternion.hpp>

#include "MainGame/Common/Effects/ECGLineController.h"
#include "MainGame/Common/Effects/GyroParallaxLayer.h"
#include "MainGame/Common/Effects/LightpointGridGraphic.h"
#include "device/TestDevice.h"
#include "graphics/Material.h"
#include "ui/widgets/Image.h"
#include "uitesting/InterfaceStage.h"

using namespace MainGame;

TEST(ECGLine, IsWrittenThenSweptAndNeverMakesANewMesh) {
    InterfaceStage stage({.draws = true});
    auto& image = *stage.ShowText(R"(<Image with="ECGLineController" width="400" height="100"/>)").InSubtree<Image>();
    auto& ecg = *image.node.Get<ECGLineController>();
    const auto value = [&](const char* name) { return image.OwnMaterial()->GetFloat(name); };
    stage.Run(1);
    EXPECT_NEAR(value("_WrittenWidth"), 0.4, 0.02);
    EXPECT_EQ(value("_Mode"), 0);
    // At 0.4 widths a second the missing 0.6 takes 1.5 seconds and a whole round 2.5, so the last
    // second leaves the gap at 0.4.
    stage.Run(1.5 + 2.5 + 1);  // written, once round, and on
    EXPECT_EQ(value("_Mode"), 1);
    EXPECT_NEAR(value("_GapStart"), 0.4, 0.03);
    EXPECT_EQ(stage.ui.Statistics().meshes, 0u);

    ecg.startFromZero = false;
    // StopAndReset leaves it paused, so the second that follows must not move the wave.
    ecg.StopAndReset();
    stage.Run(1);
    EXPECT_EQ(value("_WrittenWidth"), 1);
    EXPECT_EQ(value("_WaveTime"), 0);
    ecg.SetEnabled(false);
    EXPECT_FALSE(image.OwnMaterial());
}

TEST(GyroParallax, LayersLeanWithThePhoneAndDriftBackWhileItIsHeldStill) {
    for (const bool hasGyroscope : {true, false}) {
        SCOPED_TRACE(hasGyroscope ? "gyroscope" : "accelerometer");
        InterfaceStage stage;
        TestDevice& device = TestDevice::Install();
        const auto hold = [&](float degrees, double seconds) {
            const float angle = glm::radians(degrees);
            const glm::quat rest = glm::angleAxis(0.5f, glm::vec3(1, 0, 0));
            device.attitude = rest * glm::angleAxis(-angle, glm::vec3(0, 1, 0));
            if (!hasGyroscope) device.attitude.reset();
            device.gravity = glm::vec3(std::sin(angle), 0, -std::cos(angle));
            stage.Run(seconds);
        };
        const auto shiftOf = [&](const char* layer) { return stage[layer].node.Layout().position.x; };
        // The device needs a reading before the layer exists, since the layer picks its sensor
        // when it is enabled.
        hold(0, 0);
        Node& root = stage.ShowText(
            R"(<GyroParallaxLayer><Image name="far"/><Image name="middle"/><Image name="near"/></GyroParallaxLayer>)");
        // Still within the 0.25 seconds of warm-up, so readings of both signs go into one sum.
        hold(0, 0.1);
        if (hasGyroscope) device.attitude = -*device.attitude;  // the same rotation
        stage.Run(0.3);
        // One degree is inside the dead zone of 1.2.
        hold(1, 1);
        EXPECT_EQ(shiftOf("near"), 0);

        // Beyond 10 degrees the lean is full and the rest does not drift: 28 times the weights
        // 0.2, 0.6 and 1.
        hold(14, 6);
        EXPECT_NEAR(shiftOf("far"), 5.6, 0.1);
        EXPECT_NEAR(shiftOf("middle"), 16.8, 0.1);
        EXPECT_NEAR(shiftOf("near"), 28, 0.1);

        // 7 of 10 degrees give 0.7 * 28 = 19.6, and 3.9 seconds are just short of the delay of 4.
        hold(7, 3.9);
        EXPECT_NEAR(shiftOf("near"), 19.6, 0.2);
        // Two of the six seconds now lie past the delay. That is one recenterTime, so about 1/e of
        // the tilt is left.
        hold(7, 2.1);
        EXPECT_NEAR(shiftOf("near"), 19.6 / std::exp(1), 0.8);
        root.InSubtree<GyroParallaxLayer>()->SetEnabled(false);
        EXPECT_EQ(shiftOf("near"), 0);
    }
}

TEST(LightpointGrid, PointsShyAwayFromAFingerButStayInside) {
    InterfaceStage stage;
    auto& grid = *stage
                      .ShowText(R"(<LightpointGridGraphic width="400" height="400">
        <point count="0" useNoise="false" minSize="24" maxSize="24"/><drift radius="0"/><repel radius="2000" strength="900"/>
      </LightpointGridGraphic>)")
                      .InSubtree<LightpointGridGraphic>();
    ASSERT_EQ(grid.Lightpoints().size(), 1u);
    const auto& light = grid.Lightpoints()[0];
    stage.ui.pointers.Down(0, stage.ui.ToScreen(grid.node, light.basePos + glm::vec2(80, 0)));
    stage.Run(1);
    // The push is far stronger than needed, so the point stops at the edge: -200 and half its size
    // of 24.
    EXPECT_EQ(light.shownAt.x, -188);

    stage.ui.pointers.Cancel(0);
    stage.Run(0.1);
    const float pushed = light.repelOffset.x;
    stage.Run(1);
    EXPECT_NEAR(light.repelOffset.x / pushed, std::exp(-4), 0.002);

    // Copied, because regenerating clears the vector into which `light` refers.
    const float depth = light.depth;
    grid.RegenerateNoise();
    EXPECT_EQ(grid.Lightpoints()[0].depth, depth);
    // A fresh struct also turns useNoise on again, without which the threshold would not count.
    grid.point = {.noiseThreshold = 2};
    grid.Regenerate();
    stage.Run(0.1);
    EXPECT_TRUE(grid.GetNormalizedPointPositions().empty());
}
