#pragma once
#include "motion/Tween.h"

namespace engine {

// What stands behind a Tween. Time is a place on a line: a run can be brought to any moment, forwards or backwards,
// which is all that loops and sequences need.
//
//     delay        lap 0         lap 1         lap 2
//     ------|-------------|-------------|-------------|      Restart: each lap runs from its start to its end
//           0 -> length     0 -> length   0 -> length        BackAndForth: every second one runs backwards
class TweenRun : public std::enable_shared_from_this<TweenRun> {
public:
    virtual ~TweenRun() = default;

    float delay = 0;
    int loops = 1;  // below 0: for ever
    Tween::Loop loop = Tween::Loop::Restart;
    Ease ease = Ease::Unset;
    Clock clock = Clock::Unscaled;
    AnyRef bound;
    bool hasBound = false, paused = false;
    bool inSequence = false, calm = false;
    uint64_t birth = 0;  // the frame in which it was made; it does not move on in that one
    Delegate<void()> completed, ended;
    std::vector<Wait> waits;

    bool Over() const { return over; }
    bool Arrived() const { return arrived; }  // at the end of all laps
    double Duration() const;
    // Moves on by itself, and ends when there is nothing left to do.
    void Advance(double seconds);
    // Brings the run to a moment, with everything that happens on the way; `silent` leaves out the callbacks.
    void Travel(double to, bool silent);
    // Back to the start, without callbacks.
    void Rewind();
    // For good. Only the first call counts.
    void End(bool hasCompleted);

    virtual bool Alive() const { return !over && (!hasBound || bound.Live()); }
    virtual bool Concerns(const Object& target) const = 0;
    // The node that it moves, if it is one.
    virtual const Node* Moved() const { return nullptr; }
    // Ends what moves the target, itself or single members.
    virtual void Kill(const Object& target) = 0;

protected:
    virtual double Length() const = 0;  // of a lap
    virtual void Begin() {}
    virtual void Play(double from, double to, bool silent) = 0;  // within a lap
    virtual void ToStart() = 0;
    virtual void EndMembers() {}
    static void Report(const Delegate<void()>& call);

private:
    double Place(double inLap) const { return loop == Tween::Loop::BackAndForth && lap % 2 ? Length() - inLap : inLap; }

    double delayed = 0;  // how much of the delay has passed
    double time = 0;     // since the delay
    int lap = 0;
    bool begun = false, arrived = false, over = false;
};

}  // namespace engine
