/*
 * Stops the timelines on the direct children, then starts the named one from time 0; a name
 * without a timeline just logs a warning, before anything has been stopped.
 */
#include "motion/Animator.h"

#include "core/Log.h"
#include "motion/Timeline.h"

namespace engine {

REGISTER(Animator)

void Animator::SetTrigger(const std::string& name) {
    const Node* named = node.Find(name);
    Timeline* wanted = named ? named->Get<Timeline>() : nullptr;
    if (!wanted) return Log::Warning("[Animator] \"{}\" has no timeline \"{}\"", node.Name(), name);
    for (size_t i = 0; i < node.Children().size(); ++i)
        if (auto* timeline = node.Children()[i]->Get<Timeline>()) timeline->Stop();
    wanted->SetTime(0);
    wanted->Play();
}

}  // namespace engine
