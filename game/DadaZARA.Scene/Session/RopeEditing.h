#pragma once
#include "DadaZARA.Scene/Session/RopeAddPlacementJob.h"
#include "core/Ref.h"

namespace DadaZARA {

class RopeRuntimeSession;
class RopeWorld;

// A rope that an editor asks for. Metres.
struct RopeAddition {
    std::string StartSocketId, EndSocketId;
    std::string ViaSocketId;  // none, or one that its way leads over
    std::string Name;         // none: its number
    int Segments = 40;
    float Radius = 0.055f, MaterialLength = 0;
    std::string SkinId;
    glm::vec4 Tint{1};
};

// Such a rope while it finds its place, and afterwards: good for as long as the world stays in which it began.
class RopeAddPreviewJob : public RopeAddition {
public:
    engine::Ref<RopeWorld> World;
    int Generation = 0;
    std::string BoardKey;

    bool Step(float dt) { return job->Step(dt); }  // true while it runs
    void Cancel(std::string_view reason);
    void Dispose();

    bool Running() const { return job->Running(); }
    bool Completed() const { return !cancelled && !Running(); }
    bool Succeeded() const { return job->Succeeded(); }
    bool IsCancelled() const { return cancelled; }
    bool IsDisposed() const { return disposed; }
    const std::string& Error() const { return job->Error; }
    const std::string& Preview() const { return job->Preview; }
    const std::string& Status() const { return job->Status; }
    int Steps() const { return job->Steps(); }
    const std::optional<RopeLayoutV2>& Layout() const { return job->Layout; }

private:
    friend class RopeEditing;
    RopeAddPreviewJob(const RopeAddition& rope, std::unique_ptr<RopeAddPlacementJob> job)
        : RopeAddition(rope), job(std::move(job)) {}

    std::unique_ptr<RopeAddPlacementJob> job;
    bool cancelled = false, disposed = false;
};

// Adds ropes to a session's current world and takes them away. Each change is a request, and can be undone.
class RopeEditing {
public:
    explicit RopeEditing(RopeRuntimeSession& session) : session(session) {}

    // ---- A step each frame, and then the editor's word
    std::unique_ptr<RopeAddPreviewJob> TryBeginAddPreview(const RopeAddition& rope, std::string& error);
    bool TryConfirmAddPreview(const RopeAddPreviewJob* job, std::string& error);

    // ---- All steps in one call, which may take longer than a frame
    std::unique_ptr<RopeAddPreviewJob> TryPreviewAdd(const RopeAddition& rope, std::string& error);
    bool RequestAddRope(const RopeAddition& rope, std::string& error);

    bool RequestDeleteRope(std::string_view ropeId, std::string& error);

    static std::string PreviewBoardKey(const IBoard* board);
    // So many segments of one length along the corners.
    static std::vector<Vec3> BuildPathPoints(std::span<const Vec3> corners, int segments);

private:
    std::unique_ptr<RopeAddPreviewJob> Begin(const RopeAddition& rope);
    std::vector<Vec3> CornersOf(const RopeAddition& rope, const RopeLayoutV2& baseline) const;
    RopeLayoutV2 Baseline() const;
    void Apply(RopeLayoutV2 layout);

    RopeRuntimeSession& session;
};

}  // namespace DadaZARA
