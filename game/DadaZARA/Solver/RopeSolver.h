#pragma once
#include <vector>

#include "DadaZARA/Contacts/RopeHandleContacts.h"
#include "DadaZARA/Contacts/RopePairContacts.h"
#include "DadaZARA/Solver/RopeActivity.h"
#include "DadaZARA/Solver/RopeConstraints.h"
#include "DadaZARA/Solver/RopeSampling.h"
#include "DadaZARA/Solver/RopeSubstep.h"

namespace DadaZARA {

class RopeWorld;

// Cuts a frame into substeps and runs them: the order of prediction, constraints and contacts.
class RopeSolver {
public:
    static constexpr float LongestFrame = 1.0f / 30;  // slower frames slow the ropes down; steps never get longer

    explicit RopeSolver(RopeWorld& world);

    void SimulateResponsive(float dt);
    void ResponsiveStep(float h);

    RopeActivity activity;
    RopeSampling sampling;
    RopePairContacts pairs;
    // For tests and tools: notes the segments that went through another rope; see RopePairContacts.
    bool MeasureResponsiveCrossings = false;

private:
    int SubstepsFor(float dt) const;
    void Begin(float h);
    void RunMainPasses();
    void RunCleanupPasses();
    void HoldBack();
    void Finish();

    void SolveRopes();
    void BuildContacts(RopePairContacts::Keep keep);
    void SolveContacts();

    // Whether another pass would change anything worth its cost.
    void CaptureResponsiveIteration();
    bool ResponsiveRopeSettled(int index, float toleranceRadii) const;
    bool Converged();
    void MarkSettledCleanupRopes();
    bool ResponsiveLengthsConverged() const;

    RopeWorld& world;
    RopeSubstep step;
    RopeHandleContacts handleContacts;
    RopeConstraints::Pass pass;
    bool usesJobs = false;
    std::vector<std::vector<Vec3>> passStart;  // of each rope; empty for those that the pass leaves out
};

}  // namespace DadaZARA
