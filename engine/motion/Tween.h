#pragma once

#include <algorithm>
#include <functional>
#include <glm/ext/quaternion_float.hpp>
#include <limits>
#include <memory>
#include <utility>
#include <vector>

#include "core/Clocks.h"
#include "core/Event.h"
#include "core/Ref.h"
#include "core/Task.h"
#include "motion/Easing.h"

namespace engine {

class Node;
class TweenMotion;
class TweenRun;

// Something that changes over time: a value of one object, a wait, or a Sequence of them. It is under way as soon as
// it is made, and moves for the first time with the next frame's timers; nothing ever completes inside the call that
// made it.
//
//     Tween::To(*image, [](Image& it) { return it.Alpha(); }, [](Image& it, float alpha) { it.SetAlpha(alpha); }, 0,
//     0.2f)
//         .SetEase(Ease::OutQuad).OnCompleted(this, &RewardPanel::ShowNext);
//
// Tweens hold their object weakly and end with it. A handle may be kept or dropped; copies name the same tween, and
// one that has ended does nothing. Unscaled time, unless asked otherwise.
class Tween {
public:
    Tween() = default;

    // From the value that is there when the tween begins to move, to `end`. `get` and `set` take the object first.
    template <class Target, class Get, class Value, class Set>
    static Tween To(Target& target, Get get, Set set, Value end, float seconds);
    // From a given value, which is set at once.
    template <class Target, class Value, class Set>
    static Tween FromTo(Target& target, Set set, Value begin, Value end, float seconds);
    // Any other change, below.
    static Tween Make(Object& target, std::unique_ptr<TweenMotion> motion, float seconds);
    // Nothing but time: with OnCompleted, a call for later.
    static Tween Wait(Object& owner, float seconds);

    Tween& SetEase(Ease ease);
    Tween& SetDelay(float seconds);  // before the first loop
    // `count` below 0 is for ever. Back and forth counts each way as one loop.
    enum class Loop : std::uint8_t { Restart, BackAndForth };
    Tween& SetLoops(int count, Loop loop = Loop::Restart);
    Tween& SetClock(Clock clock);
    // It moves only to please: on the beats of the clocks, and not on a screen that lies under another.
    Tween& SetCalm();
    Tween& BindTo(Object& other);  // ends with this one too

    // One of each; setting replaces. Silent once `owner` is gone. They may kill, make and destroy whatever they like.
    // Completed: came to its end by itself; in a sequence, each time that it does so.
    template <class Owner, class Call>
    Tween& OnCompleted(Owner* owner, Call call) {
        return OnCompleted(Delegate<void()>(owner, std::move(call)));
    }
    // Ended: exactly once, after completion, a kill or the target's death.
    template <class Owner, class Call>
    Tween& OnEnded(Owner* owner, Call call) {
        return OnEnded(Delegate<void()>(owner, std::move(call)));
    }
    Tween& OnCompleted(Delegate<void()> call);
    Tween& OnEnded(Delegate<void()> call);

    bool Running() const;  // not ended; also while it is paused
    void Kill();           // leaves everything as it is and skips OnCompleted
    void Pause();
    void Resume();

    // co_await tween: goes on when it has ended, however it ended.
    struct Awaiter;
    Awaiter operator co_await() const;

protected:
    friend class Sequence;
    explicit Tween(std::shared_ptr<TweenRun> run) : run(std::move(run)) {}
    void WakeAtEnd(engine::Wait wait) const;
    std::shared_ptr<TweenRun> run;
};

// Tweens one after another or at the same time. A tween that is put into a sequence belongs to it: it moves only with
// it; set it up before. When a member's target dies or its tweens are killed, the others go on; the last one takes the
// sequence with it. An empty sequence completes with the next frame. Evenly, unless given an ease.
class Sequence : public Tween {
public:
    Sequence();
    Sequence& Append(const Tween& tween);                 // behind everything so far
    Sequence& Join(const Tween& tween);                   // beside the last one that was appended
    Sequence& Insert(float seconds, const Tween& tween);  // a time before the start counts as the start
    Sequence& Interval(float seconds);
    template <class Owner, class Function>
    Sequence& Call(Owner* owner, Function call) {
        return AddCall(-1, {owner, std::move(call)});
    }
    template <class Owner, class Function>
    Sequence& CallAt(float seconds, Owner* owner, Function call) {
        return AddCall(std::max(seconds, 0.f), {owner, std::move(call)});
    }

private:
    Sequence& Put(double start, const Tween& tween);
    Sequence& AddCall(float seconds, Delegate<void()> call);  // below 0: at the end
};

// All tweens of the application, moved once a frame. Those of a node include the ones of its components.
class Tweens : public Object {
public:
    Tweens();
    ~Tweens() override;
    static Tweens& Current();

    void Kill(const Object& target);
    bool AnyOf(const Object& target) const;
    // Whether anything but calm ones is under way.
    bool Moving() const;
    // Whether the node's screen lies under another.
    std::function<bool(const Node&)> isCovered;

    // Everything stands still until it is resumed, new tweens included.
    void PauseAll() { paused = true; }
    void ResumeAll() { paused = false; }

    uint64_t NextSeed() { return ++seed; }  // for movements that differ each time

    // The most that one frame counts for. The game limits it, so that a window that opens while a screen still loads
    // is seen moving.
    float longestStep = std::numeric_limits<float>::infinity();

private:
    friend class Tween;
    friend class Sequence;
    std::shared_ptr<TweenRun> Add(std::shared_ptr<TweenRun> run);
    bool IsCovered(const TweenRun& run) const;
    void Step();
    template <class Visit>
    void Each(const Visit& visit) const;

    std::vector<std::shared_ptr<TweenRun>> runs;
    uint64_t seed = 0;
    bool paused = false;
};

// ---- How values move. A type of your own may have its Mix beside it.

template <class Value>
Value Mix(const Value& from, const Value& to, float share) {
    return from + (to - from) * share;
}
glm::quat Mix(const glm::quat& from, const glm::quat& to, float share);  // the short way round

// What a tween does to its target, which is there whenever this is called.
class TweenMotion {
public:
    virtual ~TweenMotion() = default;
    virtual void Begin() = 0;            // the tween is about to move for the first time
    virtual void Show(float share) = 0;  // of the way; may lie outside of 0 to 1
};

template <class Target, class Get, class Value, class Set>
Tween Tween::To(Target& target, Get get, Set set, Value end, float seconds) {
    struct Change final : TweenMotion {
        Change(Target& target, Get get, Set set, Value end)
            : target(target), get(std::move(get)), set(std::move(set)), end(end) {}
        void Begin() override { begin = get(target); }
        void Show(float share) override { set(target, Mix(begin, end, share)); }
        Target& target;  // the run knows whether it is still there
        Get get;
        Set set;
        Value begin{}, end;
    };
    return Make(target, std::make_unique<Change>(target, std::move(get), std::move(set), std::move(end)), seconds);
}

template <class Target, class Value, class Set>
Tween Tween::FromTo(Target& target, Set set, Value begin, Value end, float seconds) {
    set(target, begin);
    return To(target, [begin](Target&) { return begin; }, std::move(set), std::move(end), seconds);
}

struct Tween::Awaiter {
    Tween tween;
    bool await_ready() { return false; }
    template <class Promise>
    bool await_suspend(std::coroutine_handle<Promise> frame) {
        if (!tween.Running() && !detail::StopAsked(frame.promise())) return false;
        tween.WakeAtEnd(detail::BeginWait(frame.promise()));
        return true;
    }
    void await_resume() {}
};
inline Tween::Awaiter Tween::operator co_await() const {
    return {*this};
}

}  // namespace engine
