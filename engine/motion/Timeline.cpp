/*
 * Drives nodes and calls methods along one clock. OnBuilt remembers where the moved nodes rest,
 * and Evaluate sets everything from those rests and the present time, so it can be called for any
 * time, in any order, without drift. OnUpdate advances the clock, evaluates, and then runs the
 * cues that the step has passed. Cues run only from Play and OnUpdate; SetTime followed by
 * Evaluate triggers none.
 */
#include "motion/Timeline.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/quaternion.hpp>

#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/Template.h"

namespace engine {

namespace {

// A frame that took longer (a slow load) must not skip a line that is to be read.
constexpr double LongestStep = 1.0 / 3;

glm::vec3 PlaceOf(const Node& node) {
    return node.HasRect() ? glm::vec3(node.Layout().position, 0) : node.Position();
}

void Put(Node& node, glm::vec3 place) {
    if (node.HasRect())
        node.SetAnchoredPosition(place);
    else
        node.SetPosition(place);
}

}  // namespace

// Evaluate finds a rest by the index of its move, so a move without a node gets an empty one too.
// `moves` must keep its length and order from here on.
void Timeline::OnBuilt() {
    for (const Move& move : moves) {
        if (move.node)
            rests.push_back({PlaceOf(*move.node), move.node->Rotation(), move.node->Scale()});
        else
            rests.push_back({});
    }
}

// Without `seconds` the latest time named anywhere counts. Looking at the last key of each list is
// enough because keys are in order of time.
float Timeline::Duration() const {
    if (seconds > 0) return seconds;
    float last = 0;
    for (const Show& show : shows) last = std::max({last, show.from, show.to});
    for (const Cue& cue : cues) last = std::max(last, cue.at);
    for (const Move& move : moves)
        for (const auto* keys : {&move.x, &move.y, &move.angle, &move.scale, &move.alpha})
            if (!keys->empty()) last = std::max(last, keys->back().time);
    return last;
}

void Timeline::SetTime(float value) {
    time = std::clamp(value, 0.f, Duration());
}

void Timeline::Evaluate() {
    for (const Show& show : shows)
        if (show.node) show.node->SetActive(time >= show.from && (show.to <= 0 || time < show.to));
    for (size_t i = 0; i < moves.size(); i++) {
        const Move& move = moves[i];
        if (!move.node) continue;
        const Rest& rest = rests[i];
        // `level` stands in for a list without keys, as when only x moves and y has to stay at its
        // rest. Where nothing at all is given for a place, angle, scale or alpha, that property is
        // left alone.
        const auto at = [&](const std::vector<TimedValue>& keys, float level) {
            return keys.empty() ? level : ValueAt(keys, time);
        };
        if (!move.x.empty() || !move.y.empty())
            Put(*move.node, rest.position + glm::vec3(at(move.x, 0), at(move.y, 0), 0));
        if (!move.angle.empty())
            move.node->SetRotation(rest.rotation * glm::angleAxis(glm::radians(at(move.angle, 0)), glm::vec3(0, 0, 1)));
        if (!move.scale.empty()) move.node->SetScale(rest.scale * at(move.scale, 1));
        if (!move.alpha.empty())
            if (auto* fading = move.node->Get<Fading>()) fading->SetAlpha(at(move.alpha, 1));
    }
}

void Timeline::Play() {
    if (time >= Duration()) time = 0;
    playing = true;
    for (const Move& move : moves)
        if (move.node && !move.alpha.empty() && !move.node->Get<Fading>())
            Log::Warning("[Timeline] \"{}\" has nothing that fades", move.node->Name());
    Evaluate();
    // RunCues leaves out its lower bound, so a range that began at 0 would miss a cue at 0.
    // `playing` has to be set by now, or no cue would run.
    RunCues(time - 1, time);
}

void Timeline::Stop() {
    // The flag falls before the event goes out: a second Stop is silent, and a listener may call
    // Play again.
    if (std::exchange(playing, false)) stopped();
}

void Timeline::OnUpdate() {
    if (!playing) return;
    const float duration = Duration(), before = time;
    const double step = std::min(Application::Current().clocks.Delta(Clock::Unscaled), LongestStep);
    time = before + static_cast<float>(step) * speed;
    const bool isOver = time >= duration;
    if (isOver && loops && duration > 0) {
        // The step is split at the seam. With a duration of 3, going from 2.9 to 3.1 runs the cues
        // up to 3, wraps to 0.1 and then runs those from the start up to 0.1. The -1 lets a cue at
        // 0 take part.
        RunCues(before, duration);
        time = std::fmod(time, duration);
        Evaluate();
        return RunCues(-1, time);
    }
    time = std::min(time, duration);
    // Nodes are brought up to date before the cues, so a called method finds them as they are at
    // this time.
    Evaluate();
    RunCues(before, time);
    if (isOver) Stop();
}

// Those after `from`, up to `to`. A cue may stop the timeline or destroy it; the component itself lives on until the
// frame ends.
void Timeline::RunCues(float from, float to) {
    // `playing` is asked before each cue, so one that stops the timeline also silences those
    // behind it in the list. They run in list order, not by time.
    for (size_t i = 0; i < cues.size() && playing; i++) {
        const Cue cue = cues[i];
        if (cue.at <= from || cue.at > to) continue;
        // "Ring(bell)" is looked up as "Ring"; without a bracket the whole text is the name.
        const std::string name = cue.run.substr(0, cue.run.find('('));
        Component* target = nullptr;
        // Goes up from the node and takes the first component that has the method, so the nearest
        // node wins.
        for (Node* above = cue.node ? cue.node.Get() : &node; above && !target; above = above->Parent())
            for (Component* component : above->Components())
                if (!target && component->Type().FindMethod(name)) target = component;
        if (target)
            Call{target, cue.run}();
        else
            Log::Warning("[Timeline] Nothing at \"{}\" knows how to \"{}\"", cue.node ? cue.node->Name() : node.Name(),
                         name);
    }
}

REGISTER(Timeline)

}  // namespace engine
