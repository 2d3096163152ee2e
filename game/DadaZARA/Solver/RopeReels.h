#pragma once
#include <vector>

namespace DadaZARA {

class RopeWorld;
class XpbdRope;
struct RopeHandle;
struct RopeSubstep;

// How long each rope is, and may become. A reel at one of its ends
//  - pays out what a move pulls from it, up to the budget of one move;
//  - pays out slowly, within the same limit, to a rope that nobody moves but whose way around others has become longer
//    than it is: too short, it would tear at its neighbours without end;
//  - takes in slack.
class RopeReels {
public:
    explicit RopeReels(RopeWorld& world) : world(world) {}

    void Add(const XpbdRope& rope);         // the world's next one
    void Attach(const RopeHandle& handle);  // the first of a rope holds its reel
    void Reset();                           // to the ropes as they are, with the reels at their starts

    // ---- Moves. One may lengthen a rope by the budget
    void BeginMove(const RopeHandle& handle);  // which holds the reel from now on
    float MoveExtensionBudget() const;
    float GetMoveLengthLimit(int rope) const { return reels[rope].moveStartLength + MoveExtensionBudget(); }
    void RebaseMoveStartLength(int rope);
    // For a drop: at once, and with so much beyond the limit.
    void PayOut(const RopeHandle& handle, float length, float beyondLimit);

    // ---- For the solver, once a substep
    void UpdateResponsiveReel(int rope, const RopeSubstep& step);
    bool IsTakingUp(int rope) const { return reels[rope].takingUp; }
    bool IsAtStart(int rope) const;

    // ---- For a gesture that is undone
    struct Reel {
        float moveStartLength = 0;
        const RopeHandle* owner = nullptr;
        bool takingUp = false;
    };
    const std::vector<Reel>& Capture() const { return reels; }
    void Restore(const std::vector<Reel>& captured) { reels = captured; }

private:
    float PaidOut(int rope, const RopeSubstep& step, float path) const;
    float TakenIn(int rope, float h, float path) const;
    float StepOf(float h) const;

    RopeWorld& world;
    std::vector<Reel> reels;  // one for each rope
};

}  // namespace DadaZARA
