#pragma once
#include <vector>

namespace DadaZARA {

class RopeWorld;

// Takes freed ropes off the board. A rope is out of play from the first moment, but its shadow blocks the others until
// it is gone.
class RopeRetraction {
public:
    explicit RopeRetraction(RopeWorld& world) : world(world) {}

    // With a gather time a rope is drawn together towards its last particle and keeps its sockets to the end; without,
    // it gets thinner and frees them at once. Ropes that are already leaving keep their style.
    void ConfigureRetractionPresentation(float gatherSeconds, float finishSeconds);

    // Nothing happens to a rope that is not free.
    void BeginRetract(int rope);
    void UpdateRetract(float dt);

    bool AllRopesRetracted() const;  // the puzzle is solved; never without ropes
    bool IsRetractionAnimating() const;
    int RetractedCount() const;
    float RetractionElapsed(int rope) const;  // seconds; -1 for a rope in play
    bool ParticipatesInProjection(int rope) const;
    int ParticipantCount() const;

    struct Style {
        float gatherSeconds = 0, duration = 0.4f;
    };
    struct State {
        bool retracted = false;
        float progress = 0;  // to 1
        Style style;
    };
    State StateOf(int rope) const;
    void Restore(int rope, const State& state);

private:
    void ReleaseSockets(int rope);

    RopeWorld& world;
    Style style;
    std::vector<State> states;  // of each rope, once the first has left
};

}  // namespace DadaZARA
