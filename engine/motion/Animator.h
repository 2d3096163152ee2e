#pragma once
#include <string>

#include "core/Component.h"

namespace engine {

// Movements that are played on demand, one at a time: the timelines among its children, each known by its node's name.
//
//     <Animator name="eyes">
//       <Timeline name="blink"> <moves> <move node="lid" y="0 0, 0.1 -40, 0.3 0"/> </moves> </Timeline>
//     </Animator>
class Animator : public Component {
public:
    // Plays that timeline from its start, and stops the one that was playing.
    void SetTrigger(const std::string& name);
    DESCRIBE(Animator, Component, SetTrigger)
};

}  // namespace engine
