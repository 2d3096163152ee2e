#pragma once
#include "DadaZARA.Levels/Book/RopeKnots.h"
#include "DadaZARA.Levels/Making/RopeGenerationSandbox.h"
#include "DadaZARA/Solver/RopeGeo.h"

namespace DadaZARA {

// For tests and measurements: somebody who moves the ends of a level's ropes without a plan.
class RandomPlay {
public:
    RandomPlay(RopeBookLevel level, uint64_t seed)
        : level(std::move(level)), random(seed), sandbox(Stage(this->level)) {
        World().solver.MeasureResponsiveCrossings = true;
    }

    RopeWorld& World() const { return *sandbox->World; }
    int MostParticles = 0, Crossings = 0;  // so far

    // Carries an end past a few places to a free socket within its reach, and lets go.
    void Move() {
        std::vector<RopeHandle*> held;
        for (RopeHandle& handle : World().Handles)
            if (!handle.Hidden) held.push_back(&handle);
        if (held.empty()) return;
        random.Shuffle(held);
        const RopeHandle& handle = *held[0];
        const BoardSocket* target = Target(handle);
        if (!target) return;

        const BoardRect extent = level.Board->PlayBounds().Extent();
        RopeSolutionStep step{level.Layout.Ropes[handle.RopeIndex].RopeId, handle.IsStart, target->Id};
        for (int places = random.Range(0, 4); places > 0; --places)
            step.WaypointsXZ.push_back({static_cast<float>(random.Real(extent.XMin, extent.XMax)),
                                        static_cast<float>(random.Real(extent.ZMin, extent.ZMax))});
        RopeSolutionReplay finger(World(), level.Layout, level.Solution, {.StepTimeoutSeconds = 2});
        RopeKnots::RunToEnd(finger.Play(step));  // an end that doesn't get there goes back
        MostParticles = std::max(finger.Stats.MostParticles, MostParticles);
        Crossings += finger.Stats.Crossings;
    }

    // The seconds until all ropes sleep, or `most`.
    float Rest(float most) {
        float seconds = 0;
        do {
            World().TickContentReplay(1.0f / 60);
            Crossings += static_cast<int>(World().solver.pairs.ResponsiveCrossedSegments.size());
        } while ((seconds += 1.0f / 60) < most && !World().Sleeping);
        return Min(seconds, most);
    }

    // What a rest has cut short: ropes that leave within two more seconds in which none may sleep, and by how much one
    // of the others gets shorter. Those that are free already leave first.
    struct Loss {
        int ropes = 0;
        float slack = 0;
    };
    Loss RunOn() {
        for (float seconds = 0; seconds < 10 && IsAnyLeaving();) seconds += Rest(6);
        const int left = World().retraction.RetractedCount();
        std::vector<float> lengths;
        for (const XpbdRope& rope : World().Ropes) lengths.push_back(RopeGeo::PolylineLength(rope.P));
        for (int tick = 0; tick < 120; ++tick) {
            World().solver.activity.Disturb();
            World().TickContentReplay(1.0f / 60);
        }
        Loss loss{.ropes = World().retraction.RetractedCount() - left};
        for (size_t i = 0; i < lengths.size(); ++i)
            if (const XpbdRope& rope = World().Ropes[i]; !rope.Retracted)
                loss.slack = Max(lengths[i] - RopeGeo::PolylineLength(rope.P), loss.slack);
        return loss;
    }

private:
    static std::unique_ptr<RopeGenerationSandbox> Stage(const RopeBookLevel& level) {
        std::string error;
        auto sandbox = RopeGenerationSandbox::TryCreate(
            level.Board, level.Layout, {.autoRetract = true, .attachmentDepth = RopeBookLevel::AttachmentDepth}, error);
        Demand(sandbox != nullptr, "{0}", error);
        return sandbox;
    }

    bool IsAnyLeaving() const {
        for (int i = 0; i < std::ssize(World().Ropes); ++i)
            if (!World().Ropes[i].Retracted && !World().judge.HasProjectedIntersection(i)) return true;
        return World().retraction.IsRetractionAnimating();
    }

    const BoardSocket* Target(const RopeHandle& handle) {
        const float reach = World().Ropes[handle.RopeIndex].RestLength + World().reels.MoveExtensionBudget();
        std::vector<const BoardSocket*> targets;
        for (const BoardSocket& socket : level.Board->Sockets())
            if (!World().Board()->TryGetOccupant(socket.Id) &&
                World().placement.HeadReachAllows(handle, World().binding.PlaceOf(socket), {.limit = reach}))
                targets.push_back(&socket);
        return targets.empty() ? nullptr : targets[random.Range(0, static_cast<int>(targets.size()))];
    }

    RopeBookLevel level;
    engine::Random random;
    std::unique_ptr<RopeGenerationSandbox> sandbox;
};

}  // namespace DadaZARA
