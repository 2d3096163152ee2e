#include "DadaZARA/Solver/RopeGeo.h"
#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Session/SessionController.h"
#include "UntieTheRope/RopeGameFlow.h"
#include "ui/Interface.h"

// How a round of the corner store is paid for, and the hand of its first level. Only its scene names these classes.
namespace UntieTheRope {

using namespace MiniGames;
using namespace DadaZARA;

class JieShengZiSessionController : public MiniGameSessionController {
public:
    JieShengZiSessionController()
        : MiniGameSessionController({.venue = "便利店", .highestLevel = RopeGameFlow::MaxLevel}) {}
    DESCRIBE(JieShengZiSessionController, MiniGameSessionController)
};

// Points at an end that can be moved clear of all other ropes, and once it is held, at the socket to put it on.
class RopeLevelGuide : public LevelGuide {
public:
    RopeLevelGuide() { firstHintDelay = 0.3; }
    DESCRIBE(RopeLevelGuide, LevelGuide, targetHintKey)

protected:
    void OnCreated() override { flow = FindManager<RopeGameFlow>(); }

    void OnUpdate() override {
        LevelGuide::OnUpdate();
        const RopeWorld* world = WantsHints() ? flow->World() : nullptr;
        if (!world) return;
        const RopeHandle* held = world->gestures.DraggingHandle();
        const auto now = std::tuple(held, world->IsGestureActive(), world->Sleeping, world->retraction.RetractedCount(),
                                    world->screen.ActiveViewport());
        const auto before = std::exchange(seen, now);
        const bool wasHeld = std::get<0>(before);
        if (held && !wasHeld) takenFrom = held->SocketId;
        // A tap puts the end back where it was.
        if (wasHeld && !held && !world->Board()->TryGetOccupant(takenFrom)) CountStep();
        if (before != now) Reevaluate();
    }

    void Evaluate() override {
        RopeWorld* world = flow->World();
        if (!world) return Hide();
        if (const RopeHandle* held = world->gestures.DraggingHandle()) {
            const BoardSocket* target = ClearSocketFor(*world, *held);
            return target ? Point(*world, world->binding.PlaceOf(*target), "rope_socket", targetHintKey) : Hide();
        }
        if (!world->IsGestureActive())
            for (const RopeHandle& end : world->Handles)
                if (world->judge.HasProjectedIntersection(end.RopeIndex) && ClearSocketFor(*world, end))
                    return Point(*world, end.Pin, "rope_end", hintKey);
        Hide();
    }

private:
    // One that lies under another would only be wound round it.
    static bool LiesOnTop(const RopeWorld& world, const XpbdRope& own) {
        const auto isAbove = [&](const XpbdRope& other) {
            for (int i = 0; i < own.SegCount(); ++i)
                for (int k = 0; k < other.SegCount(); ++k)
                    if (other.P[k].y + other.P[k + 1].y > own.P[i].y + own.P[i + 1].y &&
                        RopeIntersection::IntersectsXZ({&own.P[i], 2}, {&other.P[k], 2}))
                        return true;
            return false;
        };
        return std::ranges::none_of(
            world.Ropes, [&](const XpbdRope& other) { return &other != &own && !other.Retracted && isAbove(other); });
    }

    // The nearest to where it stands from which its rope, pulled straight, would cross no other.
    static const BoardSocket* ClearSocketFor(RopeWorld& world, const RopeHandle& end) {
        const Vec3 from = *world.binding.TryGetSocketWorld(end.SocketId);
        const Vec3 otherEnd = world.Handles.FindHandle(end.RopeIndex, !end.IsStart)->Pin;
        const XpbdRope& own = world.Ropes[end.RopeIndex];
        if (!LiesOnTop(world, own)) return nullptr;
        BoardSocketList sockets;
        world.Board()->QueryCandidates(from.x, from.z, 100, sockets);
        for (const BoardSocket* socket : sockets) {
            const Vec3 straight[] = {otherEnd, world.binding.PlaceOf(*socket)};
            const auto isInTheWay = [&](const XpbdRope& rope) {
                return &rope != &own && !rope.Retracted &&
                       RopeGeo::PolylineDistance(straight, rope.P).distance < 4 * own.Radius;
            };
            if (world.placement.HeadReachAllows(end, straight[1], {}) && std::ranges::none_of(world.Ropes, isInTheWay))
                return socket;
        }
        return nullptr;
    }

    void Point(const RopeWorld& world, Vec3 place, const std::string& anchorId, const std::string& text) {
        Node& room = *Panels::Get(RopeGameFlow::GamePanelKey)->node.FindDeep("board");
        const auto pixel = world.screen.ActiveCamera()->ToScreen(place);
        glm::vec2 point;
        if (pixel && Application::Current().Service<Interface>().ToLocal(room, *pixel, point))
            PointAt(room, point, anchorId, text);
    }

    std::string targetHintKey;
    Ref<RopeGameFlow> flow;
    std::tuple<const RopeHandle*, bool, bool, int, Box> seen{};
    std::string takenFrom;
};

REGISTER(JieShengZiSessionController, RopeLevelGuide)

}  // namespace UntieTheRope
