#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Session/SessionController.h"
#include "UntieTheRope/ClearWay.h"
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
