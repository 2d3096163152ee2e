#pragma once
#include "DadaZARA/World/RopeWorld.h"

namespace DadaZARA {

// An unattended run on the default tangle, from its first frame: shakes a rope at seven speeds, then frees rope 3.
// Four pictures and a report go to `Folder` of the game's files.
class RopeDemoAutoCapture : public engine::Component {
public:
    static constexpr std::string_view Folder = "outputs/rope-optimization/auto-capture";
    std::vector<float> SweepSpeeds{1, 2, 3, 4, 5, 6, 8};  // metres a second
    float PerSpeedSeconds = 1.2f;

    void Bind(RopeWorld* value) { world = value; }
    bool HasReported() const { return hasReported; }

    DESCRIBE(RopeDemoAutoCapture, Component, SweepSpeeds, PerSpeedSeconds)

protected:
    void OnFirstFrame() override;
    void OnUpdate() override;
    void OnDisabled() override;

private:
    engine::Task Run();
    engine::Task Sweep(float speed);
    engine::Task FreeTheRope();
    engine::Task DragTo(int ropeIndex, bool isStart, GridCell cell, float seconds);
    void DescribeRules();
    static void Shoot(const std::string& tag);

    engine::Ref<RopeWorld> world;
    std::string report;
    bool hasShotSweep = false, hasReported = false;
};

}  // namespace DadaZARA
