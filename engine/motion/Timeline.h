#pragma once
#include <string>
#include <vector>

#include "core/Component.h"
#include "core/Event.h"
#include "core/Node.h"
#include "motion/Fading.h"
#include "motion/Keys.h"

namespace engine {

// Plays a cut-scene: everything that happens to the nodes below it, at its time.
//
//     <Timeline seconds="12">
//       <shows> <show node="page1" from="0" to="4.5"/> </shows>
//       <moves> <move node="page1/hero" x="0 -300, 0.5 0 outCubic" alpha="0 0, 0.3 1"/> </moves>
//       <cues> <cue at="1.2" node="door" run="Play"/> </cues>
//     </Timeline>
class Timeline : public Component {
public:
    // The node is active from one time to the other, and only then; without `to` it stays.
    struct Show {
        Ref<Node> node;
        float from = 0, to = 0;
        DESCRIBE(Show, Record, node, from, to)
    };
    // Against the place that the node was given: shifts (y up), degrees counter-clockwise, factors; alpha as it is.
    struct Move {
        Ref<Node> node;
        std::vector<TimedValue> x, y, angle, scale, alpha;
        DESCRIBE(Move, Record, node, x, y, angle, scale, alpha)
    };
    // Calls a described method of the node, or of the nearest one above it that has it: sounds, figures, signals. Only
    // while the timeline plays; what it is taken past by hand stays silent.
    struct Cue {
        float at = 0;
        Ref<Node> node;  // none: the timeline's own
        std::string run;
        DESCRIBE(Cue, Record, at, node, run)
    };

    float seconds = 0;  // 0: until the last thing that happens
    float speed = 1;
    bool loops = false;
    std::vector<Show> shows;
    std::vector<Move> moves;
    std::vector<Cue> cues;

    float Duration() const;
    float Time() const { return time; }
    void SetTime(float value);  // shows nothing yet
    void Evaluate();            // brings everything to the present time

    void Play();  // from the present time, or from the start if it is at its end
    void Stop();
    bool Playing() const { return playing; }
    Event<> stopped;  // at the end of the playing and after Stop

    DESCRIBE(Timeline, Component, seconds, speed, loops, shows, moves, cues, Play, Stop)

protected:
    void OnBuilt() override;
    void OnUpdate() override;

private:
    struct Rest {
        glm::vec3 position;
        glm::quat rotation;
        glm::vec3 scale;
    };
    void RunCues(float from, float to);

    std::vector<Rest> rests;  // of the moves
    float time = 0;
    bool playing = false;
};

}  // namespace engine
