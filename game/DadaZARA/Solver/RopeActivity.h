#pragma once
#include <optional>
#include <vector>

#include "DadaZARA/Solver/RopeSettings.h"

namespace DadaZARA {

class RopeWorld;
class XpbdRope;

// Decides which ropes are simulated. Ropes that may touch form an island; an island sleeps when all its ropes have
// been quiet for a while, and wakes as soon as anything changes that could move one of them.
//
// A tight knot may never get quiet by itself: its contacts and lengths correct one another for ever, by a millimetre or
// by ten. So ropes also grow stiff when nothing disturbs their island, and sleep once they stand:
//
//     motion  1 ───────╮
//                        ╲
//             0            ╰── asleep
//               0    0.3   1.5 s undisturbed
class RopeActivity {
public:
    static constexpr float SleepSeconds = 0.6f, QuietSpeed = 0.02f;
    static constexpr float FreeSeconds = 0.3f, RestSeconds = 1.5f;

    explicit RopeActivity(RopeWorld& world) : world(world) {}

    // Opens a substep. False when every rope sleeps.
    bool BeginResponsiveActivity(float h);
    void EndResponsiveActivity(float h, float residual);
    // For whoever puts ropes elsewhere: they all have their time to come to rest again.
    void Disturb() { knownSettings.reset(); }

    void JoinResponsiveIsland(int a, int b);
    // A sleeping rope that is touched joins the substep that is under way.
    void WakeResponsiveContact(int rope, float h);
    bool IsDriven(int rope) const { return ropes[rope].driven; }  // one of its handles is not at rest
    // How much of its way in this substep it keeps.
    float MotionShare(int rope) const {
        return Clamp01((RestSeconds - ropes[rope].undisturbedSeconds) / (RestSeconds - FreeSeconds));
    }

    int SleepingParticles = 0;

private:
    struct Material {
        float radius, bend, damping, stretch;
        int restVersion;
        bool pinStart, pinEnd;
        bool operator==(const Material&) const = default;
    };
    struct Record {
        int topology = -1;  // these three as at the last substep
        bool retracted = false;
        Material material{};
        Bounds3 bounds;  // where it may get to in this substep
        int parent = 0;
        bool driven = false;
        float quietSeconds = 0;
        std::vector<Vec3> quietPose;
        float undisturbedSeconds = 0;
        bool islandAwake = false, islandDriven = false, islandRests = false;  // of an island's root
    };

    bool MaySleep() const;
    bool NoteChanges();
    void OpenRope(int index, float h);
    bool IsUndisturbed(int index) const;
    void WakeDrivenRopes();
    bool WakeIslands();
    bool IsQuietIslandRope(int index, float h);
    void Wake(int rope);
    int IslandRoot(int rope);

    RopeWorld& world;
    std::vector<Record> ropes;
    std::vector<std::optional<Vec3>> knownHandleGoals;
    std::optional<RopeSettings> knownSettings;
};

}  // namespace DadaZARA
