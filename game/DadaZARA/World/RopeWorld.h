#pragma once
#include <span>
#include <vector>

#include "DadaZARA/Gestures/RopeDrops.h"
#include "DadaZARA/Gestures/RopeGestures.h"
#include "DadaZARA/Gestures/RopeScreen.h"
#include "DadaZARA/Solver/RopeJobs.h"
#include "DadaZARA/Solver/RopeReels.h"
#include "DadaZARA/Solver/RopeSolver.h"
#include "DadaZARA/World/RopeBoardBinding.h"
#include "DadaZARA/World/RopeHandles.h"
#include "DadaZARA/World/RopeJudge.h"
#include "DadaZARA/World/RopePlacement.h"
#include "DadaZARA/World/RopeRenderPoses.h"
#include "DadaZARA/World/RopeRetraction.h"
#include "DadaZARA/World/RopeStats.h"
#include "DadaZARA/World/RopeTuning.h"
#include "DadaZARA/World/RopeView.h"
#include "core/Component.h"

namespace DadaZARA {

// One rope puzzle. This class holds the ropes and the order of a frame; everything else is done by its parts. It can
// be built completely while its node is inactive:
//
//     world.tuning.Configure(settings);
//     world.binding.TryBindBoard(board, error);
//     world.TryAddStrand(rope, "m:-4:0", "m:4:0", {.tint = red}, error);   // for each rope
//     world.WarmStart(360, 1 / 240.0f);                                    // or, if they lie settled,
//     world.CaptureInitialShape();
//
// A frame: board → pointers → physics → tubes → retraction → judge → drop candidate.
class RopeWorld : public engine::Component {
public:
    // ---- Ropes. They are only ever added; hold on to an index, not to an address
    std::vector<XpbdRope> Ropes;
    bool HasRope(int index) const { return index >= 0 && index < std::ssize(Ropes); }
    const RopeLook& LookOf(int rope) const { return strands[rope].look; }  // as it was added

    // These return its index. The first gives a needlessly fine rope fewer particles.
    int AddRope(XpbdRope rope, const RopeLook& look = {});
    int AddBakedRope(XpbdRope rope, const RopeLook& look = {});
    // A baked rope with a handle at each end. When a handle is refused, the rope stays and the world is of no use.
    bool TryAddStrand(XpbdRope rope, std::string_view startSocketId, std::string_view endSocketId, const RopeLook& look,
                      std::string& error);
    // Throws std::invalid_argument unless there is one rest length between any two points.
    static void RestoreBakedDeployment(XpbdRope& rope, std::span<const Vec3> points, std::span<const float> rest,
                                       float startPayout, float endPayout);

    // ---- Its parts
    RopeTuning tuning{*this};
    RopeBoardBinding binding{*this};
    RopeHandles Handles{*this};
    RopeReels reels{*this};
    RopePlacement placement{*this};
    RopeSolver solver{*this};
    RopeRenderPoses poses{*this};
    RopeJudge judge{*this};
    RopeRetraction retraction{*this};
    RopeScreen screen{*this};
    RopeGestures gestures{*this};
    RopeDrops drops{*this};
    RopeJobs jobs;
    RopeStats stats;

    // Set it before the first rope is added. Without one the world is not seen.
    void SetView(engine::Ref<RopeView> value) { view = std::move(value); }
    RopeView& View() const { return view ? *view : unseen; }

    // ---- What is asked most. The values are the board's, and the settings' where it has none
    RopeSettings& Settings() { return tuning.Settings; }
    const RopeSettings& Settings() const { return tuning.Settings; }
    IBoard* Board() const { return binding.Board(); }
    float FloorY() const { return Board() ? Board()->FloorY() : Settings().FloorY; }
    float HandleHeight() const { return Board() ? Board()->HandleRestHeight() : Settings().HandleHeight; }
    float GridSpacing() const { return binding.Grid() ? Board()->ReferenceSpacing() : Settings().GridSpacing; }
    int GridHalf() const { return binding.Grid() ? binding.Grid()->HalfCount() : Settings().GridHalf; }
    // A handle is held or on its way. The board and the heights cannot be changed then.
    bool IsGestureActive() const;
    bool AllRopesRetracted() const { return retraction.AllRopesRetracted(); }

    // ---- Time
    // One frame on the caller's clock, without input: for a world whose component is disabled.
    void TickContentReplay(float dt);
    // Lets fresh ropes fall for so many steps and then come to rest, all in this call, and keeps that as the start.
    void WarmStart(int steps, float h);
    bool IsWarming() const { return warming; }
    bool Sleeping = false;          // no rope is awake
    float SimulationDeltaTime = 0;  // of the last frame; at most a thirtieth
    int64_t FrameCount = 0;

    // ---- Starting over
    void CaptureInitialShape();
    void ResetAll();
    void ResetStats();

    // ---- The primary world: the first that was active and no sandbox, until another is made so
    static RopeWorld* Instance();
    void ActivateAsPrimary();
    static void RestoreInstanceForSandbox(RopeWorld* previous);
    bool IsContentSandbox = false;  // never primary, never shown
    void HideSandboxRenderers() { View().HideRenderers(); }
    void DestroyOwnedWorldRoot();

    // ---- For developers
    bool DebugToolsEnabled = false;
    bool StressTest = false;  // sweeps the first handle to and fro
    float StressSpeed = 15;
    void DriveStressTest(float dt);
    void ResetStress();

    DESCRIBE(RopeWorld, Component)

protected:
    void OnCreated() override;
    void OnEnabled() override;
    void OnUpdate() override;
    void OnDisabled() override;
    void OnDestroyed() override;

private:
    void Simulate(float dt);
    void RebuildVisuals();
    void Judge();
    void OnSuspended();
    void OnFocusChanged(bool focused);

    struct Strand {
        RopeLook look;
        XpbdRope::DeploymentSnapshot initialState;
    };
    std::vector<Strand> strands;
    engine::Ref<RopeView> view;
    mutable RopeView unseen;
    bool warming = false;
    float stressSeconds = 0;
};

}  // namespace DadaZARA
