#pragma once
#include "DadaZARA.Scene/Session/RopeRuntimeSession.h"

namespace DadaZARA {

// The rope that an editor is about to add: its sockets, its make, and the preview of where it would come to rest. Every
// change begins a new preview, so a finished one is always that of the rope as it stands here.
class RopePlacementDraft {
public:
    static constexpr glm::vec4 PreviewTints[] = {{0.95f, 0.58f, 0.28f, 1}, {0.55f, 0.85f, 0.38f, 1},
                                                 {0.35f, 0.72f, 0.95f, 1}, {0.95f, 0.45f, 0.70f, 1},
                                                 {0.92f, 0.88f, 0.55f, 1}, {0.95f, 0.95f, 0.95f, 1}};

    // Forgets sockets and length. Skin, tint, radius and segments stay from rope to rope.
    void Reset(RopeRuntimeSession* forSession);
    const RopeAddition& Rope() const { return rope; }

    // ---- Sockets
    std::string_view Choose(const std::string& socketId);  // as via point, start or end; gives what there is to say
    void StepBack();
    void ToggleViaPick() { pickVia = !pickVia; }
    void PressVia();  // begins or ends the picking, or clears the point
    bool PicksVia() const { return pickVia; }

    // ---- Make
    void SetPreviewSkin(std::string skinId);
    void SetPreviewTint(glm::vec4 tint);
    void CyclePreviewSkin();
    void CyclePreviewTint();
    void AdjustMaterial(float delta);
    void UseComputedMaterial();
    void AdjustRadius(float delta);
    void AddSegments();

    // ---- The preview
    void Pump(float frameSeconds);  // up to three steps
    bool IsChecking() const { return job && job->Running(); }
    bool HasPreview() const { return job && job->Succeeded(); }
    const RopeAddPreviewJob* Job() const { return job.get(); }
    const std::string& PreviewError() const { return error; }
    // Asks the session for the world with this rope; a refusal is a sentence for the developer.
    bool TryCommit(std::string& refusal);
    engine::Event<> changed;

private:
    void RefreshPreview();
    float ComputedMaterial(const RopeWorld& world) const;
    bool IsStale() const;

    engine::Ref<RopeRuntimeSession> session;
    RopeAddition rope{.Tint = PreviewTints[0]};
    std::optional<float> manualMaterial;
    bool pickVia = false;
    std::unique_ptr<RopeAddPreviewJob> job;
    std::string error;
};

}  // namespace DadaZARA
