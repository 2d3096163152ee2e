#pragma once
#include <functional>

#include "MiniGames/Scene/RoundClock.h"
#include "core/Component.h"

namespace ReZazerove {
class AbstractBasePanel;
}

namespace MiniGames {

// The life of a round, the same in every game. A game's manager derives from it, makes a board when it is asked for
// one, and says when the round is won or lost. The shared panels talk to this class alone.
//
//             a start, from everywhere
//                ▼
//     Idle    Loading ──▶ Intro ────▶ Playing ──▶ Won      the last move is shown, then the win panel
//      ▲         │                     ▲   ▼
//      └─────────┘                     Lost                 under a fail panel, until a revival or the next start
//       no board: the match stays open
//
// While a page or window covers the game's screen, the round is held, in any phase: its clock stands, no tap counts.
// The manager's tasks belong to the round. They end when it is left or begins anew.
class Round : public Component {
public:
    enum class Phase : uint8_t { Idle, Loading, Intro, Playing, Won, Lost };
    enum class Loss : uint8_t { Time, Lives };  // each has its fail panel and its revival
    static Round* Instance();                   // none where nobody plays rounds

    Event<> Changed;  // the phase, or whether it is held
    Event<> Won;      // within the last move: from here on the win is kept, whatever becomes of the game

    Phase CurrentPhase() const { return phase; }
    bool IsPlaying() const { return phase == Phase::Playing; }
    bool IsHeld() const { return clock.IsHeldBy(RoundClock::Pause); }
    virtual bool TakesTaps() const { return IsPlaying() && !IsHeld(); }
    virtual void SetCurrentLevel(int32_t value) { level = std::max(value, 1); }  // for the next round
    int32_t CurrentLevel() const { return level; }

    // ---- What the shared panels ask for, by their events
    void Begin();  // or begin anew; it has been paid for
    void Pause();
    void Resume();
    void Revive(Loss what);
    void ReturnToStart();
    virtual bool IsItemAimed() const { return false; }  // then a tap on the board means another thing than a move

    // What is still to be seen when the round is won: the win panel waits for it, and nobody can leave meanwhile. It is
    // for the one who shows it to set, the manager or a panel. It never waits for a pause to end.
    std::function<Task()> lastMove;

    DESCRIBE(Round, Component)

protected:
    // ---- What a game says. Its chance comes from MiniGameSeed.
    virtual Task Load() = 0;             // makes and shows the board of `level`, or throws what the log is to say
    virtual Task Intro() { return {}; }  // until the first tap may count
    virtual void Clear() {}              // takes the board away, with all that moves on it
    virtual void GoOn() {}               // after a revival: gives back what had run out

    // ---- What it calls
    void Win();  // a game that counts its levels itself has raised `level` by then
    void Lose(Loss why);
    void Renew();  // another board of the same level; used items stay used

    RoundClock clock;  // runs only while the game is played
    int32_t level = 1;
    Loss loss = Loss::Time;  // the last one

    void OnFirstFrame() override;  // those who override it call it too

private:
    static AbstractBasePanel* Screen();
    Task Play();
    Task ShowWin();
    void End();
    void SetPhase(Phase next);
    void SetHeld(bool held);
    void FollowScreen();

    Phase phase = Phase::Idle;
};

}  // namespace MiniGames
