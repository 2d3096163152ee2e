/*
 * Lets ropes that have come to rest sleep, and wakes them when something concerns them.
 * BeginResponsiveActivity opens a substep: it looks for changes, wakes ropes whose ends are
 * driven, and groups ropes with overlapping bounds into islands, which wake as one.
 * EndResponsiveActivity closes it: it counts how long each awake rope has been quiet or
 * stiffening, and puts an island to sleep when all its awake ropes are ready. Both share one
 * record for each rope, and the islands formed at the opening are still used at the close.
 */
#include "DadaZARA/Solver/RopeActivity.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "DadaZARA/World/RopeWorld.h"
#include "core/Changes.h"

namespace DadaZARA {
namespace {

bool SameActivitySettings(const RopeSettings& a, const RopeSettings& b) {
    const auto values = [](const RopeSettings& of) {
        return std::tie(of.FloorY, of.HandleHeight, of.KeepTaut, of.InternalDamping, of.ReelTightenSpeed,
                        of.ReelTensionStrain, of.TightenSlackTolerance, of.EnableSleeping, of.ResponsiveIslandSleeping,
                        of.ResponsiveMainPasses, of.ResponsiveCleanupPasses, of.ResponsiveSubstepCap,
                        of.AdaptiveSolverIterations);
    };
    // Gravity may differ by a hair, about 0.00001; the other values must be equal.
    return Squared(a.Gravity - b.Gravity) < 1e-10f && values(a) == values(b);
}

bool IsOffItsPin(XpbdRope& rope, bool start) {
    return Squared(rope.P[rope.EndParticle(start)] - rope.PinPos(start)) > 1e-10f;
}

// With room for as many particles as the rope has room for.
void Remember(std::vector<Vec3>& pose, const XpbdRope& rope) {
    // Assigning alone would make room just for the present count, and a rope that grows later
    // would then allocate during a substep.
    pose.reserve(rope.P.capacity());
    pose = rope.P;
}

bool AreSamePlaces(const std::vector<Vec3>& a, const std::vector<Vec3>& b) {
    // A touch above 0.001 squared, so that a shift of exactly one millimetre still passes.
    constexpr float Millimetre = 1.0000001e-6f;  // squared
    return std::ranges::equal(a, b, [](Vec3 one, Vec3 other) { return Squared(other - one) < Millimetre; });
}

}  // namespace

bool RopeActivity::BeginResponsiveActivity(float h) {
    // NoteChanges stands first because it also fits the records to the ropes; behind the other
    // condition it could be skipped.
    const bool wakeAll = NoteChanges() || !MaySleep();
    for (int i = 0; i < std::ssize(ropes); ++i) {
        if (wakeAll) Wake(i);
        OpenRope(i, h);
    }
    // Needs the bounds from OpenRope, which it widens, and must come before the islands are formed
    // from them.
    WakeDrivenRopes();
    const bool anyAwake = WakeIslands();
    world.Sleeping = !anyAwake;
    return anyAwake;
}

bool RopeActivity::MaySleep() const {
    const RopeSettings& settings = world.Settings();
    return settings.EnableSleeping && settings.ResponsiveIslandSleeping && !world.IsWarming() && !world.StressTest;
}

// Whether the settings or the world's structure differ from those of the last substep.
bool RopeActivity::NoteChanges() {
    // In the first substep there are no known settings, which counts as a change.
    bool disturbed = !knownSettings || !SameActivitySettings(*knownSettings, world.Settings()), resampled = false;
    if (disturbed) knownSettings = world.Settings();
    ropes.resize(world.Ropes.size());
    for (size_t i = 0; i < ropes.size(); ++i) {
        const XpbdRope& rope = world.Ropes[i];
        // Changes also stores the new value. The |= does not stop at the first difference, so each
        // record is brought up to date in one pass.
        disturbed |= engine::Changes(ropes[i].retracted, rope.Retracted);
        resampled |= engine::Changes(ropes[i].topology, rope.TopologyVersion);
    }
    // A resampled rope alone does not get here: the ropes are woken, but those already awake keep
    // the stiffness they have gathered.
    if (disturbed || !MaySleep())
        for (Record& record : ropes) record.BeginAnew();
    return disturbed || resampled;
}

void RopeActivity::OpenRope(int index, float h) {
    XpbdRope& rope = world.Ropes[index];
    Record& record = ropes[index];
    // Each rope starts as an island of its own; the islands are built afresh in each substep.
    record.parent = index;
    record.driven = record.islandAwake = false;

    const Material material{rope.Radius,      rope.BendCompliance, rope.Damping, rope.StretchCompliance,
                            rope.RestVersion, rope.PinStart,       rope.PinEnd};
    if (engine::Changes(record.material, material) || (rope.PinStart && IsOffItsPin(rope, true)) ||
        (rope.PinEnd && IsOffItsPin(rope, false)) || (rope.ResponsiveSleeping && !IsUndisturbed(index)))
        Wake(index);
    // A sleeping rope has not moved, so the bounds from its last waking substep still hold.
    if (!rope.Awake()) return;

    float fastest = 0;
    for (const Vec3 velocity : rope.V) fastest = Max(Squared(velocity), fastest);
    // As far as the fastest particle gets in this substep, plus the radius and a centimetre: at 2
    // metres a second, h of 1/240 and radius 0.05 that is about 0.068.
    record.bounds = Bounds3::Of(rope.P).Grown(Sqrt(fastest) * h + rope.Radius + 0.01f);
}

// Exactly as it fell asleep: whoever edits a particle wakes the rope without knowing of it.
bool RopeActivity::IsUndisturbed(int index) const {
    const XpbdRope& rope = world.Ropes[index];
    // Compared bit for bit, which works because the pose was copied when the rope fell asleep.
    if (rope.P != ropes[index].quietPose) return false;
    for (size_t i = 0; i < rope.P.size(); ++i)
        if (Squared(rope.P[i] - rope.PPrev[i]) > 1e-12f || Squared(rope.V[i]) > QuietSpeed * QuietSpeed) return false;
    return true;
}

void RopeActivity::WakeDrivenRopes() {
    knownHandleGoals.resize(world.Handles.size());
    const float height = world.HandleHeight();
    size_t place = 0;
    for (const RopeHandle& handle : world.Handles) {
        std::optional<Vec3>& known = knownHandleGoals[place++];
        if (handle.Hidden) continue;
        const Vec3 goal(handle.Desired.x, height + handle.LiftTarget, handle.Desired.z);
        const bool sameGoal = known && Squared(*known - goal) < 1e-10f;
        // Stored before the test below, so that a new goal counts as new for one substep only.
        known = goal;
        XpbdRope& rope = world.Ropes[handle.RopeIndex];
        if (sameGoal && !world.gestures.IsDragging(handle) && !handle.PendingMove && !handle.MoveActive &&
            handle.LiftTarget <= 1e-4f && handle.IsNear(goal) && !IsOffItsPin(rope, handle.IsStart))
            continue;
        Record& record = ropes[handle.RopeIndex];
        record.driven = true;
        // Takes in the way from the pin to its goal, so that sleeping ropes along it join the
        // island and wake before they are hit.
        record.bounds = record.bounds.With(Bounds3::Of(handle.Pin, goal)).Grown(rope.Radius);
        Wake(handle.RopeIndex);
    }
}

// True when any rope is awake then.
bool RopeActivity::WakeIslands() {
    // All joins are made before any island is marked, since a later join could change the root
    // that holds the mark. If A overlaps B and B overlaps C, an awake A wakes C too.
    const int count = static_cast<int>(ropes.size());
    for (int i = 0; i < count; ++i)
        for (int j = i + 1; j < count && !world.Ropes[i].Retracted; ++j)
            if (!world.Ropes[j].Retracted && ropes[i].bounds.Overlaps(ropes[j].bounds)) JoinResponsiveIsland(i, j);
    for (int i = 0; i < count; ++i)
        if (world.Ropes[i].Awake()) ropes[IslandRoot(i)].islandAwake = true;

    bool anyAwake = false;
    SleepingParticles = 0;
    for (int i = 0; i < count; ++i) {
        XpbdRope& rope = world.Ropes[i];
        if (rope.ResponsiveSleeping && ropes[IslandRoot(i)].islandAwake) Wake(i);
        anyAwake |= rope.Awake();
        if (rope.Retracted || !rope.ResponsiveSleeping) continue;
        // Leaves no difference between the two poses that could be read as motion.
        rope.PPrev = rope.P;
        SleepingParticles += rope.Count();
    }
    return anyAwake;
}

void RopeActivity::EndResponsiveActivity(float h, float residual) {
    if (!MaySleep()) return;
    const bool resolved = world.judge.FramePenetration < ResponsiveIterationContactTolerance &&
                          residual < ResponsiveIterationContactTolerance;
    Stiffen(h);
    // Islands are taken to rest until one of their awake ropes objects, and only the last loop
    // acts on the verdict.
    for (Record& record : ropes) record.islandRests = true;
    for (int i = 0; i < std::ssize(ropes); ++i) {
        if (!world.Ropes[i].Awake()) continue;
        Record& record = ropes[i];
        // A rope's own reel is no disturbance from outside: under a trembling rope it turns by a hair for ever.
        const int version = world.Ropes[i].RestVersion;
        // Also stores the new version, so OpenRope does not take the same turn of the reel for a
        // change of material in the next substep. The quiet time still starts again.
        const bool reeled = engine::Changes(record.material.restVersion, version);
        record.quietSeconds = resolved && !reeled && IsQuietIslandRope(i, h) ? record.quietSeconds + h : 0;
        // Either way leads to sleep: quiet for long enough, or stiffened to the full.
        if (record.quietSeconds < SleepSeconds && record.stiffSeconds < StiffenSeconds)
            ropes[IslandRoot(i)].islandRests = false;
    }
    for (int i = 0; i < std::ssize(ropes); ++i) {
        XpbdRope& rope = world.Ropes[i];
        if (!rope.Awake() || !ropes[IslandRoot(i)].islandRests) continue;
        rope.ResponsiveSleeping = true;
        rope.SetShape(rope.P);
        // Copied after SetShape, since IsUndisturbed asks for exactly this pose.
        Remember(ropes[i].quietPose, rope);
    }
}

// One rope on its way loosens its whole island again, as slowly as it has grown stiff: a single jolt does not count.
void RopeActivity::Stiffen(float h) {
    for (Record& record : ropes) record.islandDriven = record.islandTravels = false;
    for (int i = 0; i < std::ssize(ropes); ++i) {
        Record &record = ropes[i], &island = ropes[IslandRoot(i)];
        island.islandDriven |= record.driven;
        if (!world.Ropes[i].Awake()) continue;
        record.travel.Follow(world.Ropes[i], h);
        island.islandTravels |= record.travel.GoesOn();
    }
    for (int i = 0; i < std::ssize(ropes); ++i) {
        if (!world.Ropes[i].Awake()) continue;
        Record& record = ropes[i];
        const Record& island = ropes[IslandRoot(i)];
        // A driven end sets back the whole island, not just its own rope.
        if (island.islandDriven) {
            record.BeginAnew();
            continue;
        }
        record.undisturbedSeconds += h;
        // Travel holds sleep off only for a while. Once the time left is no more than
        // StiffenSeconds, stiffness grows whatever the ropes do, so an awake rope that stays
        // undriven is stiff by about MostSeconds. With 10 and 2 seconds, travel would stop
        // counting after 8.
        const bool loosens = island.islandTravels && record.undisturbedSeconds < MostSeconds - StiffenSeconds;
        record.stiffSeconds = Min(Max(record.stiffSeconds + (loosens ? -h : h), 0), StiffenSeconds);
    }
}

// Compares the mean pose of one moment with that of the moment before. Trembling about one place
// cancels out in the mean, while a steady drift remains, however slow each substep looks.
void RopeActivity::Travel::Follow(const XpbdRope& rope, float h) {
    constexpr float Moment = 0.15f, Slow = 0.05f;  // seconds; metres a second
    // Sums over another number of particles cannot be continued.
    if (seconds > 0 && sum.size() != rope.P.size()) Restart();
    if (seconds == 0) {
        for (auto* pose : {&sum, &mean}) pose->reserve(rope.P.capacity());
        sum.assign(rope.P.size(), Vec3(0));
    }
    for (size_t i = 0; i < sum.size(); ++i) sum[i] += rope.P[i] * h;
    if ((seconds += h) < Moment) return;

    for (Vec3& point : sum) point /= seconds;
    // For a moment of 0.15 seconds this is 7.5 millimetres.
    const float way = Slow * seconds;
    const auto isNear = [way](Vec3 one, Vec3 other) { return Squared(other - one) <= way * way; };
    // The first time there is no earlier mean, the sizes differ, and the rope counts as on its
    // way.
    goesOn = std::abs(rope.RestLength - ropeLength) > way || !std::ranges::equal(sum, mean, isNear);
    // This mean becomes the one to compare with next, and the old buffer is filled anew for the
    // next sum.
    sum.swap(mean);
    ropeLength = rope.RestLength;
    seconds = 0;
}

bool RopeActivity::IsQuietIslandRope(int index, float h) {
    const XpbdRope& rope = world.Ropes[index];
    Record& record = ropes[index];
    if (record.driven || world.reels.IsTakingUp(index)) return false;

    const bool wasQuiet = record.quietSeconds > 0;
    const float way = QuietSpeed * h;
    float path = 0;
    for (size_t i = 0; i < rope.P.size(); ++i) {
        // The negation makes a particle that is not a number count as moving.
        if (!(Squared(rope.P[i] - rope.PPrev[i]) < way * way)) return false;
        if (i == 0) continue;
        const float length = Length(rope.P[i] - rope.P[i - 1]);
        if (length > XpbdRope::MaxSegmentStretch * rope.rest[i - 1] + 0.001f) return false;
        path += length;
    }
    // While a rope stays quiet it is held against the pose in which the quiet began, so a creep
    // too slow for the speed test still ends it after a millimetre.
    if (path > rope.MaterialPathLimit() || (wasQuiet && !AreSamePlaces(record.quietPose, rope.P))) return false;

    if (const RopeSettings& settings = world.Settings(); settings.KeepTaut && settings.ReelTightenSpeed > 0) {
        // A path of 2.05 between ends 2 apart has 0.05 of slack. With a tolerance of 0.02 the rope
        // still has to be tightened and may not rest, unless it is kept from folding at a contact.
        const float slack = path - Length(rope.P.back() - rope.P.front());
        if (rope.RestLength - path > 0.001f) return false;
        if (!rope.PreventContactFold && slack > Max(settings.TightenSlackTolerance, 0.001f)) return false;
    }
    // Only at the start of a quiet spell; renewing it each time would let the creep go unseen.
    if (!wasQuiet) Remember(record.quietPose, rope);
    return true;
}

// A rope woken by a contact has had no prediction in this substep and gets it here. One that is
// awake returns at once, so it is not predicted twice.
void RopeActivity::WakeResponsiveContact(int rope, float h) {
    if (!world.Ropes[rope].ResponsiveSleeping) return;
    Wake(rope);
    world.Ropes[rope].Predict(h, world.Settings().Gravity);
}

void RopeActivity::Wake(int rope) {
    // Only a sleeping rope starts all over. Waking one that is awake clears its quiet time but not
    // its stiffness, or a trembling neighbour could put off sleep without end.
    if (std::exchange(world.Ropes[rope].ResponsiveSleeping, false)) ropes[rope].BeginAnew();
    ropes[rope].quietSeconds = 0;
}

void RopeActivity::JoinResponsiveIsland(int a, int b) {
    const int root = IslandRoot(a);
    // Hangs one root below the other. For two ropes of the same island it sets the root as its own
    // parent, which changes nothing.
    ropes[IslandRoot(b)].parent = root;
}

// Shortens the chain as it climbs: with 3 under 2, 2 under 1 and 1 under 0, rope 3 is hung under 1
// and the walk goes on from there to 0.
int RopeActivity::IslandRoot(int rope) {
    while (ropes[rope].parent != rope) rope = ropes[rope].parent = ropes[ropes[rope].parent].parent;
    return rope;
}

}  // namespace DadaZARA
