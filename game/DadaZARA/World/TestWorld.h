#pragma once
#include <algorithm>
#include <stdexcept>

#include "DadaZARA/Board/BoardSnapshot.h"
#include "DadaZARA/World/RopeWorld.h"
#include "core/maths/Maths.h"
#include "core/maths/Random.h"
#include "testing/Stage.h"

namespace DadaZARA {

// For tests and measurements: a world on a 9 × 9 board under a phone's camera, ticked by hand. Cells count from the
// middle socket.
class TestWorld {
public:
    static constexpr float Radius = 0.055f, Spacing = RopeMatrixBoard::Spacing, RestHeight = 0.13f;
    static constexpr int Finger = 7;

    explicit TestWorld(engine::Stage& stage, RopeSettings settings = CreateRulesSettings(false))
        : world(stage.Scene().AddChild("world").Add<RopeWorld>()) {
        std::string error;
        world.tuning.Configure(settings);
        world.binding.TryBindBoard(RopeMatrixBoard::TryCreate("test", 1, 9, 9, RestHeight, error), error);
        world.screen.Cam = RopeCamera::LookingDown({0, 15, 0}, 40, {1080, 1920});
        world.gestures.SandboxProjectionPicking = true;
    }

    RopeWorld& world;
    RopeWorld* operator->() { return &world; }
    float dt = 1.0f / 60;
    int crossings = 0;  // segments that went through another rope, if the solver is asked to measure them

    static std::string Socket(GridCell cell) { return RopeMatrixBoard::BuildSocketId(cell.x + 4, cell.y + 4, 9, 9); }
    static Vec3 Place(Vec2 cell) { return {cell.x * Spacing, RestHeight, cell.y * Spacing}; }

    Vec2 CellOf(int rope, bool isStart = true) {
        return glm::round(Vec2(Handle(rope, isStart).Pin.x, Handle(rope, isStart).Pin.z) / Spacing);
    }
    // A 1 for each pair of ropes whose shadows cross.
    std::string CrossingPairs() const {
        std::string pairs;
        for (size_t i = 0; i < world.Ropes.size(); ++i)
            for (size_t j = 0; j < i; ++j)
                pairs += RopeIntersection::IntersectsXZ(world.Ropes[i].P, world.Ropes[j].P) ? '1' : '0';
        return pairs;
    }

    // ---- Laying out

    // 41 particles in an arch this high, with a little slack.
    void Lay(GridCell from, GridCell to, float arch = 0) {
        XpbdRope rope(40, 1.06f * Length(Place(to) - Place(from)) / 40, Radius);
        rope.SetStraight(Place(from), Place(to));
        for (int i = 1; i < 40; ++i)
            rope.P[i].y += arch * static_cast<float>(engine::Maths::Sin(engine::Maths::Pi * i / 40));
        rope.SetShape(rope.P);
        rope.SetResponsiveLength(Max(RopeGeo::PolylineLength(rope.P), rope.RestLength), true);
        if (std::string error; !world.TryAddStrand(std::move(rope), Socket(from), Socket(to), {}, error))
            throw std::invalid_argument(error);
    }

    // Two ropes along x, and two along z over them.
    void LayTangle() {
        Lay({-2, -1}, {2, -1});
        Lay({-2, 1}, {2, 1}, 1.6f * Radius);
        Lay({-1, -2}, {-1, 2}, 3.2f * Radius);
        Lay({1, -2}, {1, 2}, 4.8f * Radius);
        world.WarmStart(360, 1.0f / 240);
    }

    // Ropes between the board's two outer rings, dropped across one another; then an end of every other one is carried
    // over its neighbours, which hooks the lower ropes around the upper.
    void LayKnot(int ropes, uint64_t seed = 1) {
        engine::Random random(seed);
        std::vector<GridCell> free;
        for (int x = -4; x <= 4; ++x)
            for (int z = -4; z <= 4; ++z)
                if (std::max(std::abs(x), std::abs(z)) >= 3) free.emplace_back(x, z);
        random.Shuffle(free);
        const auto takeNearest = [&](GridCell wanted) {
            const auto nearest =
                std::ranges::min_element(free, {}, [&](GridCell cell) { return Squared(Vec2(cell - wanted)); });
            const GridCell cell = *nearest;
            free.erase(nearest);
            return cell;
        };
        const auto aside = [&] { return GridCell{random.Range(-2, 3), random.Range(-2, 3)}; };
        std::vector<GridCell> starts;
        for (int i = 0; i < ropes; ++i) {
            starts.push_back(takeNearest(free.back()));
            Lay(starts.back(), takeNearest(aside() - starts.back()), 3 * Radius * static_cast<float>(i));
        }
        world.WarmStart(720, 1.0f / 240);
        for (int i = 0; i < ropes; i += 2) {
            std::string error;
            world.placement.TryMoveHandleToSocket(i, true, Socket(takeNearest(starts[i] + aside())), {}, error);
            RunUntil([&] { return !world.IsGestureActive(); }, 2);
        }
        RunUntilAsleep(3);
        for (RopeHandle& handle : world.Handles) handle.HomeSocketId = handle.SocketId;
        world.CaptureInitialShape();
    }

    // ---- Time

    void Tick() {
        world.TickContentReplay(dt);
        crossings += static_cast<int>(world.solver.pairs.ResponsiveCrossedSegments.size());
    }
    // The seconds that it took, or `most`.
    template <class Done>
    float RunUntil(const Done& done, float most) {
        float seconds = 0;
        for (; !done() && seconds < most; seconds += dt) Tick();
        return Min(seconds, most);
    }
    void Run(float seconds) {
        RunUntil([] { return false; }, seconds);
    }
    float RunUntilAsleep(float most = 10) {
        Tick();
        return RunUntil([&] { return world.Sleeping; }, most);
    }

    // ---- A finger

    Vec2 Pixel(Vec3 place) const { return *world.screen.Cam->ToScreen(place); }
    RopeHandle& Handle(int rope, bool isStart = true) { return *world.Handles.FindHandle(rope, isStart); }
    void Send(RopePointerPhase phase, Vec2 pixel) { world.gestures.InjectPointerEvent({Finger, phase, pixel}); }
    void Press(int rope, bool isStart = true) { Send(RopePointerPhase::Down, Pixel(Handle(rope, isStart).Pin)); }
    // To where the lifted end hangs above that cell.
    void PointAt(Vec2 cell) { Send(RopePointerPhase::Move, Pixel(Place(cell) + Up * world.Settings().DragLift)); }
    // Until it is there, or has had a second to get there.
    void Carry(Vec2 cell) {
        const RopeHandle& handle = *world.gestures.DraggingHandle();
        PointAt(cell);
        RunUntil([&] { return Length(Horizontal(handle.Pin - Place(cell))) < 0.01f; }, 1);
    }
    // One tick of a finger that circles between `home` and the middle of the board, once in two seconds.
    void Stir(Vec2 home, int tick) {
        const auto along = static_cast<float>(0.6 + 0.4 * engine::Maths::Cos(tick * 0.05));
        PointAt(home * along + Vec2(-home.y, home.x) * static_cast<float>(0.5 * engine::Maths::Sin(tick * 0.05)));
        Tick();
    }
    void Release() { Send(RopePointerPhase::Up, world.gestures.DragScreenPosition()); }
    void Move(int rope, bool isStart, std::initializer_list<Vec2> cells) {
        Press(rope, isStart);
        for (const Vec2 cell : cells) Carry(cell);
        Release();
        RunUntil([&] { return !world.IsGestureActive(); }, 2);
    }
};

}  // namespace DadaZARA
