#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Session/SessionController.h"
#include "MoveCars/DrawBoard.h"

// How a round of the car park is paid for, and the hand of its first level. Only its scene names these classes.
namespace MoveCars {

class MoveCarsSessionController : public MiniGameSessionController {
public:
    MoveCarsSessionController() : MiniGameSessionController({.venue = "中央车站", .settlesFailures = false}) {}
    DESCRIBE(MoveCarsSessionController, MiniGameSessionController)
};

// Points at a car that can leave, and stays with it for as long as it can.
class MoveCarsLevelGuide : public LevelGuide {
public:
    DESCRIBE(MoveCarsLevelGuide, LevelGuide)

protected:
    void OnCreated() override {
        board = FindManager<DrawBoard>();
        if (!board) return;
        board->CarCountChanged.Add({this, [this](int32_t left, int32_t total) {
                                        if (left < total) CountStep();
                                    }});
        board->ExitsChanged.Add({this, [this] { Reevaluate(); }});
    }

    void Evaluate() override {
        const std::vector<int>& free = board->CachedExitableCarIndices();
        if (free.empty()) return Hide();
        const auto shown = std::ranges::find(free, MiniGameGuide::CurrentAnchorId(), AnchorOf);
        const int car = shown != free.end() ? *shown : free.front();
        Node& body = board->GetCar(car)->node;
        const glm::vec2 middle{0, body.Size().y / 2};  // the edge of a parked car looks like its neighbour's
        PointAt(body, middle, AnchorOf(car));
    }

private:
    static std::string AnchorOf(int car) { return "movcar_" + std::to_string(DrawBoard::CAR_MARK_START + car); }

    Ref<DrawBoard> board;
};

REGISTER(MoveCarsSessionController, MoveCarsLevelGuide)

}  // namespace MoveCars
