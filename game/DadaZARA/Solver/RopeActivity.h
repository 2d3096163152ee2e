#pragma once
#include <optional>
#include <vector>

#include "DadaZARA/Solver/RopeSettings.h"

namespace DadaZARA {

class RopeWorld;
class XpbdRope;

// Decides which ropes are simulated. Ropes that may touch form an island; an island sleeps when all its ropes have
// been quiet for a while, and wakes as soon as anything changes that could move one of them.
class RopeActivity {
public:
    static constexpr float SleepSeconds = 0.6f, QuietSpeed = 0.02f;

    explicit RopeActivity(RopeWorld& world) : world(world) {}

    // Opens a substep. False when every rope sleeps.
    bool BeginResponsiveActivity(float h);
    void EndResponsiveActivity(float h, float residual);

    void JoinResponsiveIsland(int a, int b);
    // A sleeping rope that is touched joins the substep that is under way.
    void WakeResponsiveContact(int rope, float h);
    bool IsDriven(int rope) const { return ropes[rope].driven; }  // one of its handles is not at rest

    int SleepingParticles = 0;

private:
    struct Structure {
        int topology = -1;
        bool retracted = false;
        bool operator==(const Structure&) const = default;
    };
    struct Material {
        float radius, bend, damping, stretch;
        int restVersion;
        bool pinStart, pinEnd;
        bool operator==(const Material&) const = default;
    };
    // A tight knot may never get as slack, as shallow or as slow as quiet ropes must be: its contacts and lengths
    // correct one another for ever, by a millimetre or a few. When a rope's mean pose over SleepSeconds is that of the
    // stretch before, it is going nowhere, and more substeps would change nothing but the battery's charge.
    class Drift {
    public:
        void Follow(const XpbdRope& rope, float h);
        void Forget();
        bool HasEnded() const { return ended; }

    private:
        std::vector<Vec3> sum, lastMean;  // the second is empty while the rope is not near it
        float seconds = 0;
        bool ended = false;
    };
    struct Record {
        Structure structure;  // both as at the last substep
        Material material{};
        Bounds3 bounds;  // where it may get to in this substep
        int parent = 0;
        bool driven = false;
        float quietSeconds = 0;
        std::vector<Vec3> quietPose;
        Drift drift;
        bool islandAwake = false, islandRests = false;  // of an island's root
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
