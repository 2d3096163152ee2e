/*
 * Each handle shares one run with the service, whose Step advances the free runs every frame,
 * apart from those that stand still. The run turns its time into a place for Play: a value run
 * shows an eased share of its motion there, and a sequence passes the place on to its members. A
 * tween put into a sequence is skipped by Step and swept from its list, so that only the sequence
 * moves it.
 */
#include "motion/Tween.h"

#include <glm/gtc/quaternion.hpp>

#include "core/Application.h"
#include "core/Changes.h"
#include "motion/TweenRun.h"

namespace engine {

namespace {

const Node* NodeOf(const Object& target) {
    if (const auto* component = dynamic_cast<const Component*>(&target)) return &component->node;
    return nullptr;
}

}  // namespace

// Moves one value of one object; without a motion it only waits.
class ValueRun final : public TweenRun {
public:
    ValueRun(Object& target, std::unique_ptr<TweenMotion> motion, float seconds)
        : target(&target), node(NodeOf(target)), motion(std::move(motion)), seconds(std::max(seconds, 0.f)) {}

    bool Alive() const override { return TweenRun::Alive() && target.Live(); }
    bool Concerns(const Object& object) const override {
        return !Over() && (target.Target() == &object || node == &object);
    }
    void Kill(const Object& object) override {
        if (Concerns(object)) End(false);
    }
    const Node* Moved() const override {
        const Object* object = target.Target();
        const auto* itself = dynamic_cast<const Node*>(object);
        return itself ? itself : object ? NodeOf(*object) : nullptr;
    }

protected:
    double Length() const override { return seconds; }
    void Begin() override {
        if (motion) motion->Begin();
    }
    // Where the stretch begins does not matter, since the value follows from the share alone: 0.5
    // of 2 seconds shows a quarter of the way. Without a length it goes straight to the end.
    void Play(double, double to, bool) override { Show(seconds > 0 ? static_cast<float>(to / seconds) : 1); }
    void ToStart() override { Show(0); }

private:
    // The motion may hold a plain reference to its target, and a sequence rewinds its members
    // without asking whether they live, so the check belongs here.
    void Show(float share) {
        if (motion && target.Live()) motion->Show(Evaluate(ease, share));
    }

    AnyRef target;
    const void* node;  // of a component; only compared
    std::unique_ptr<TweenMotion> motion;
    float seconds;
};

class SequenceRun final : public TweenRun {
public:
    struct Item {
        double start;
        std::shared_ptr<TweenRun> run;  // or a call
        Delegate<void()> call;
        bool passed = false;
    };

    // Items stay in the order of their start, those of the same moment in the order in which they were put in.
    void Put(double start, std::shared_ptr<TweenRun> run, Delegate<void()> call) {
        const auto place = std::upper_bound(items.begin(), items.end(), start,
                                            [](double at, const Item& item) { return at < item.start; });
        // Read before the run is moved away, and only now: a delay or loops set on the member
        // later do not change the sequence's length.
        const double duration = run ? run->Duration() : 0;
        items.insert(place, {start, std::move(run), std::move(call)});
        lastStart = start;
        // An endless member counts with its start alone, which keeps the length finite. One of 0.5
        // seconds put at 1 stretches it to 1.5.
        length = std::max(length, std::isfinite(duration) ? start + duration : start);
    }

    // As long as somebody in it is there to be moved, or, if nobody ever was, to be called.
    bool Alive() const override {
        if (!TweenRun::Alive()) return false;
        bool hasRuns = false, hasCalls = false, called = false;
        for (const Item& item : items) {
            // Members that have arrived are not over yet, so they still count here and the
            // sequence can loop or run back through them.
            if (item.run && item.run->Alive()) return true;
            (item.run ? hasRuns : hasCalls) = true;
            called = called || (!item.run && item.call.Live());
        }
        // Nothing in it at all counts as alive, which lets an empty sequence complete instead of
        // being dropped.
        return !hasRuns && (!hasCalls || called);
    }
    bool Concerns(const Object& object) const override {
        return std::any_of(items.begin(), items.end(),
                           [&](const Item& item) { return item.run && item.run->Concerns(object); });
    }
    void Kill(const Object& object) override {
        for (size_t i = 0; i < items.size(); i++)
            if (const auto run = items[i].run) run->Kill(object);
        if (!Alive()) End(false);
    }

    double length = 0, lastStart = 0;

protected:
    double Length() const override { return length; }

    void Play(double from, double to, bool silent) override {
        // The ease bends the time of the whole sequence. Unset must be kept out, since Evaluate
        // has a curve for it as well.
        if (ease != Ease::Unset && length > 0) {
            from = Evaluate(ease, static_cast<float>(from / length)) * length;
            to = Evaluate(ease, static_cast<float>(to / length)) * length;
        }
        // Calls may add items, so every step looks afresh.
        if (to >= from) {
            for (size_t i = 0; i < items.size() && items[i].start <= to && !Over(); i++) Reach(i, to, silent);
        } else {
            for (size_t i = items.size(); i-- > 0 && !Over();) Leave(i, to, silent);
        }
    }
    // Last to first, as on the way back in Play, so the earliest member has the last word: with
    // members going 0 to 10 and 10 to 4, the value is set to 10 and then to 0.
    void ToStart() override {
        for (size_t i = items.size(); i-- > 0;) {
            items[i].passed = false;
            if (items[i].run) items[i].run->Rewind();
        }
    }
    void EndMembers() override {
        for (size_t i = 0; i < items.size(); i++)
            if (const auto run = items[i].run) run->End(false);
    }

private:
    void Reach(size_t i, double to, bool silent) {
        const bool isNew = First(items[i].passed);
        if (const auto run = items[i].run) {
            const double place = to - items[i].start;
            // A member that has arrived is left alone until it is taken back, so it does not
            // overwrite what later ones do to the same value. Travel clamps an overshot place to
            // its end.
            if (run->Alive() && (isNew || !run->Arrived())) run->Travel(place, silent);
        } else if (isNew && !silent) {
            Report(items[i].call);
        }
    }
    void Leave(size_t i, double to, bool silent) {
        const double place = to - items[i].start;
        if (const auto run = items[i].run) {
            // A time beyond the member's end does not touch it: with 1 second from 0.5 on, going
            // back to 1.75 does nothing, going back to 1 brings it to 0.5.
            if (items[i].passed && run->Alive() && place < run->Duration()) run->Travel(place, silent);
        } else if (items[i].passed && place < 0 && !silent) {
            Report(items[i].call);
        }
        items[i].passed = items[i].passed && place >= 0;
    }

    std::vector<Item> items;
};

// ---- Handles

Tween Tween::Make(Object& target, std::unique_ptr<TweenMotion> motion, float seconds) {
    return Tween(Tweens::Current().Add(std::make_shared<ValueRun>(target, std::move(motion), seconds)));
}
Tween Tween::Wait(Object& owner, float seconds) {
    return Make(owner, nullptr, seconds);
}

Tween& Tween::SetEase(Ease ease) {
    if (run) run->ease = ease;
    return *this;
}
Tween& Tween::SetDelay(float seconds) {
    if (run) run->delay = std::max(seconds, 0.f);
    return *this;
}
Tween& Tween::SetLoops(int count, Loop loop) {
    if (run) run->loops = count, run->loop = loop;
    return *this;
}
Tween& Tween::SetClock(Clock clock) {
    if (run) run->clock = clock;
    return *this;
}
Tween& Tween::SetCalm() {
    if (run) run->calm = true;
    return *this;
}
Tween& Tween::BindTo(Object& other) {
    if (run) run->bound = AnyRef(&other), run->hasBound = true;
    return *this;
}
Tween& Tween::OnCompleted(Delegate<void()> call) {
    if (run) run->completed = std::move(call);
    return *this;
}
Tween& Tween::OnEnded(Delegate<void()> call) {
    if (run) run->ended = std::move(call);
    return *this;
}

bool Tween::Running() const {
    return run && !run->Over();
}
void Tween::Kill() {
    if (run) run->End(false);
}
void Tween::Pause() {
    if (run) run->paused = true;
}
void Tween::Resume() {
    if (run) run->paused = false;
}
void Tween::WakeAtEnd(engine::Wait wait) const {
    // An ended run never goes through its waits again, so a late one is woken at once.
    if (Running())
        run->waits.push_back(std::move(wait));
    else
        wait.Wake();
}

Sequence::Sequence() : Tween(Tweens::Current().Add(std::make_shared<SequenceRun>())) {}

Sequence& Sequence::Put(double start, const Tween& tween) {
    // A run has one sequence at most, and never itself; a tween that is refused leaves the length
    // as it is.
    if (!tween.Running() || tween.run->inSequence || tween.run == run) return *this;
    tween.run->inSequence = true;
    static_cast<SequenceRun&>(*run).Put(start, tween.run, {});
    return *this;
}
Sequence& Sequence::Append(const Tween& tween) {
    return Put(static_cast<SequenceRun&>(*run).length, tween);
}
Sequence& Sequence::Join(const Tween& tween) {
    return Put(static_cast<SequenceRun&>(*run).lastStart, tween);
}
Sequence& Sequence::Insert(float seconds, const Tween& tween) {
    return Put(std::max(seconds, 0.f), tween);
}
Sequence& Sequence::Interval(float seconds) {
    static_cast<SequenceRun&>(*run).length += std::max(seconds, 0.f);
    return *this;
}
Sequence& Sequence::AddCall(float seconds, Delegate<void()> call) {
    auto& sequence = static_cast<SequenceRun&>(*run);
    sequence.Put(seconds < 0 ? sequence.length : seconds, nullptr, std::move(call));
    return *this;
}

// ---- All of them

Tweens::Tweens() {
    Application::Current().phases.timers.Add({this, &Tweens::Step});
}
Tweens::~Tweens() = default;
Tweens& Tweens::Current() {
    return Application::Current().Service<Tweens>();
}

std::shared_ptr<TweenRun> Tweens::Add(std::shared_ptr<TweenRun> run) {
    run->birth = Application::Current().clocks.Frame();
    return runs.emplace_back(std::move(run));
}

void Tweens::Step() {
    const Clocks& clocks = Application::Current().clocks;
    // Tweens that are made on the way wait for the next frame.
    for (size_t i = 0, count = runs.size(); i < count; i++) {
        // Callbacks may add runs and move the vector's storage, so this is a copy, not a
        // reference.
        const auto run = runs[i];
        if (run->Over() || run->inSequence) continue;
        // Only living runs can stand still. One whose target died goes on to Advance, which ends
        // it and tells those who wait.
        const bool stands = (paused || run->paused) && run->Alive();
        if (stands) continue;
        if (run->calm && run->Alive() && (clocks.Beat() == 0 || IsCovered(*run))) continue;
        const double pace = run->clock == Clock::Scaled ? clocks.TimeScale() : 1;
        const double passed = run->calm ? clocks.Beat() * pace : clocks.Delta(run->clock);
        const double step = std::min<double>(passed, run->calm ? Clocks::BeatSeconds * 2 : longestStep);
        try {
            // A run made in this frame gets 0, which still begins it unless it is delayed, and
            // completes it if it has no duration.
            run->Advance(run->birth == clocks.Frame() ? 0 : step);
        } catch (...) {
            ReportListenerError();
            run->End(false);
        }
    }
    // Only after the loop, whose indices would shift otherwise. A run taken into a sequence lives
    // on through the sequence's pointer.
    std::erase_if(runs, [](const auto& run) { return run->Over() || run->inSequence; });
}

bool Tweens::IsCovered(const TweenRun& run) const {
    const Node* node = run.Moved();
    return node && isCovered && isCovered(*node);
}

bool Tweens::Moving() const {
    return !paused && std::ranges::any_of(runs, [](const auto& run) {
        return !run->Over() && !run->inSequence && !run->paused && !run->calm;
    });
}

// Visitors may run callbacks that make tweens, so the size is read anew each time and the run is
// held while it is visited.
template <class Visit>
void Tweens::Each(const Visit& visit) const {
    for (size_t i = 0; i < runs.size(); i++)
        if (const auto run = runs[i]; !run->Over() && !run->inSequence) visit(*run);
}

void Tweens::Kill(const Object& target) {
    Each([&](TweenRun& run) { run.Kill(target); });
}
bool Tweens::AnyOf(const Object& target) const {
    bool found = false;
    Each([&](TweenRun& run) { found = found || run.Concerns(target); });
    return found;
}

// As a plain function it is preferred to the template, whose blend by components would not stay a
// unit rotation.
glm::quat Mix(const glm::quat& from, const glm::quat& to, float share) {
    return glm::slerp(from, to, share);
}

}  // namespace engine
