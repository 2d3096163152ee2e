/*
 * Sets up a layout as a live but hidden RopeWorld, and reads the ropes back into a layout once
 * they have moved. TryCreate runs Build, which configures the world, binds the board and adds the
 * strands before the root is activated; a failed Demand on the way ends up as the error code.
 * World is the state that all methods share: Build sets it, TryCapture reads it and Dispose clears
 * it. The owner has to tick the world between creation and capture.
 */
#include "DadaZARA.Levels/Making/RopeGenerationSandbox.h"

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA.Levels/Making/RopeLayoutGenerator.h"
#include "core/Application.h"
#include "core/Node.h"

namespace DadaZARA {
namespace {

// Finds the height from which the sockets, with 0.25 to spare, fit the view. Spread is the tangent
// of half the 40 degree field. For sockets reaching x 1 and z 2 on a 1080 by 2160 view, depth
// needs 2.25 / 0.364 = 6.18 and width 1.25 / 0.182 = 6.87; the larger plus 0.88 is 7.75, which the
// floor raises to 8. Extents are measured from the origin, so the farther side of an off-centre
// board decides.
RopeCamera CameraOver(const IBoard& board, Vec2 size) {
    constexpr float FieldOfView = 40, Spread = 0.36397022f;
    Vec2 half(0.001f);
    for (const BoardSocket& socket : board.Sockets()) half = glm::max(half, glm::abs(Vec2(socket.X, socket.Z)));
    const float fit = Max((half.y + 0.25f) / Spread, (half.x + 0.25f) / (size.x / size.y * Spread));
    return RopeCamera::LookingDown({0, Max(fit + 0.88f, 8), 0}, FieldOfView, size);
}

// Strands must be added in the layout's order, because TryCapture pairs world rope i with layout
// rope i. Both handles have to exist before their pins are aligned to the baked points.
void AddStrand(RopeWorld& world, const RopeLayoutStrandV2& strand) {
    const int index = world.AddBakedRope(strand.Bake(static_cast<int>(world.Ropes.size())), {.tint = strand.Tint});
    const RopeLook look{.tint = Lighten(strand.Tint)};
    std::string reason;
    Demand(world.Handles.TryAddHandleAtSocket(index, true, strand.StartSocketId, look, reason), "start-handle:{0}",
           strand.StartSocketId);
    Demand(world.Handles.TryAddHandleAtSocket(index, false, strand.EndSocketId, look, reason), "end-handle:{0}",
           strand.EndSocketId);
    world.Handles.AlignHandlePinsToBakedPoints(index);
    world.reels.RebaseMoveStartLength(index);
}

}  // namespace

std::unique_ptr<RopeGenerationSandbox> RopeGenerationSandbox::TryCreate(std::shared_ptr<const IBoard> board,
                                                                        const RopeLayoutV2& layout,
                                                                        const Options& options, std::string& error) {
    std::unique_ptr<RopeGenerationSandbox> sandbox(new RopeGenerationSandbox);
    try {
        if (Passes(error, [&] { sandbox->Build(std::move(board), layout, options); })) return sandbox;
    } catch (const std::exception& failure) {
        // Failures other than refusals get a prefix of their own, so that a caller can tell them
        // from the short codes of Demand.
        error = std::string("sandbox-exception:") + failure.what();
    }
    return nullptr;
}

void RopeGenerationSandbox::Build(std::shared_ptr<const IBoard> board, const RopeLayoutV2& layout,
                                  const Options& options) {
    Demand(board != nullptr, "board-null");
    engine::Node& root = engine::Application::Current().world.Persistent().AddChild("RopeGenSandbox");
    root.SetActive(false);
    RopeWorld& world = root.Add<RopeWorld>();
    // Kept before the steps that can fail, so that the destructor takes down a half-built world
    // when TryCreate gives up.
    World = &world;
    // Never switched back on here, not even when the root is activated below: the world moves only
    // when its owner ticks it.
    world.SetEnabled(false);
    world.IsContentSandbox = world.gestures.IgnoreExternalInputGate = world.gestures.SandboxProjectionPicking = true;
    world.tuning.Configure(options.settings.value_or(CreateRulesSettings(options.autoRetract)));
    // The floor of 64 keeps a zero size out of the camera's division by the height. This has to
    // come before `board` is moved into the binding.
    world.screen.Cam = CameraOver(*board, Vec2(std::max(options.width, 64), std::max(options.height, 64)));

    std::string reason;
    const bool bound = world.binding.TryBindBoard(std::move(board), reason);
    Demand(bound, "bind-board:{0}", reason);
    for (const RopeLayoutStrandV2& strand : layout.Ropes) AddStrand(world, strand);
    for (RopeHandle& handle : world.Handles) world.Handles.SetHandleAttachmentDepth(handle, options.attachmentDepth);

    root.SetActive(true);
    world.ResetStats();
    world.judge.UpdateJudge(1.0f / 60);
}

// May be called repeatedly: World is empty after the first call, so the destructor then does
// nothing.
void RopeGenerationSandbox::Dispose() {
    if (World) World->DestroyOwnedWorldRoot();
    World = nullptr;
}

std::optional<RopeLayoutV2> RopeGenerationSandbox::TryCapture(const RopeLayoutV2& source, std::string& error) const {
    return TryMake(error, [&] {
        Demand(static_cast<bool>(World), "world-null");
        Demand(!World->IsGestureActive(), "capture-gesture");
        Demand(!World->retraction.IsRetractionAnimating() && World->retraction.RetractedCount() == 0,
               "capture-retracted");
        Demand(World->Ropes.size() == source.Ropes.size(), "capture-count");

        RopeLayoutV2 layout = source;
        // The old hash belongs to the source's points and would not fit the captured ones.
        layout.ContentHash.clear();
        layout.RulesVersion = RopeRules::Version;
        layout.PhysicsProfileId = RopeRules::PhysicsProfile;
        layout.GeneratorVersion = RopeLayoutGenerator::Version;
        for (int i = 0; i < std::ssize(layout.Ropes); ++i) {
            const RopeHandle *start = World->Handles.FindHandle(i, true), *end = World->Handles.FindHandle(i, false);
            Demand(start && end, "capture-handle:{0}", i);
            layout.Ropes[i].CaptureFrom(World->Ropes[i]);
            // Sockets are taken from the handles as they sit now, so a rope moved since creation
            // is captured at its new place and not at the source's.
            layout.Ropes[i].StartSocketId = start->SocketId;
            layout.Ropes[i].EndSocketId = end->SocketId;
        }
        const RopeLayoutReport report = layout.ValidateAsDraft(*World->Board());
        Demand(report.Ok(), "capture-invalid:{0}", report.JoinedErrors());
        return layout;
    });
}

}  // namespace DadaZARA
