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
// When ropes stop decides which of them count as free, so none is stopped on its way: not while its mean pose travels,
// nor while its reel turns. But a tight knot may never get quiet: its contacts and lengths correct one another for
// ever, by a millimetre or by ten. So an island in which ropes only tremble in place grows stiff, and sleeps once it
// stands:
//
//     motion  1 ──────────────╮
//                               ╲
//             0                   ╰── asleep
//               a rope travels │ all tremble in place, for StiffenSeconds
//
// An island that travels without end, as a rope may between two others, grows stiff too, MostSeconds after whatever
// last disturbed it.
class RopeActivity {
public:
    static constexpr float SleepSeconds = 0.6f, QuietSpeed = 0.02f;
    static constexpr float StiffenSeconds = 0.4f, MostSeconds = 4.5f;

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
    float MotionShare(int rope) const { return Clamp01(1 - ropes[rope].stiffSeconds / StiffenSeconds); }

    int SleepingParticles = 0;

private:
    struct Material {
        float radius, bend, damping, stretch;
        int restVersion;
        bool pinStart, pinEnd;
        bool operator==(const Material&) const = default;
    };
    // Whether a rope gets anywhere. Its mean pose over a moment is compared with that of the moment before, since each
    // single pose trembles.
    class Travel {
    public:
        void Follow(const XpbdRope& rope, float h);
        void Restart() { seconds = 0, mean.clear(), goesOn = true; }
        bool GoesOn() const { return goesOn; }

    private:
        std::vector<Vec3> sum, mean;  // the second of the last moment; empty for none
        float seconds = 0, ropeLength = 0;
        bool goesOn = true;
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
        Travel travel;
        float undisturbedSeconds = 0, stiffSeconds = 0;
        bool islandAwake = false, islandDriven = false, islandTravels = false, islandRests = false;  // of its root

        void BeginAnew() { travel.Restart(), undisturbedSeconds = stiffSeconds = 0; }
    };

    bool MaySleep() const;
    bool NoteChanges();
    void OpenRope(int index, float h);
    bool IsUndisturbed(int index) const;
    void WakeDrivenRopes();
    void Stiffen(float h);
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
