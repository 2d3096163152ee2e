#pragma once
#include <climits>
#include <memory>
#include <string>

#include "MiniGames/Scene/Round.h"
#include "core/Application.h"

namespace ReZazerove {
class AbstractBasePanel;
}

namespace MiniGames {

class Match;

// All that tells one venue's session from another's.
struct SessionTraits {
    std::string venue;               // its scene's name
    bool settlesFailures = true;     // off: a round that is left is never settled, and the next start plays it
    bool playsFirstMeets = true;     // the stories of those who are met here
    bool marksFirstClear = false;    // a win here is what the story about gifts waits for
    int32_t highestLevel = INT_MAX;  // that the game has
};

// The bridge between a venue's game, which knows nothing of the server, and its matches. A round is paid for before it
// starts, and the game has been told its level by then. Games derive from SessionController<Manager> below.
class MiniGameSessionController : public Component {
public:
    static MiniGameSessionController* Instance();  // none in a game that the server does not know

    // Makes sure that a match is open, and says whether one is: at once for the one that is being played.
    void OpenMatch(Delegate<void(bool)> then);
    int32_t EnergyCost() const;
    // The next start needs no energy: a match is open, or one may have been charged without an answer.
    bool IsPaid() const;

    DESCRIBE(MiniGameSessionController, Component)

protected:
    explicit MiniGameSessionController(SessionTraits traits) : traits(std::move(traits)) {}
    void OnEnabled() override;
    void OnDisabled() override;

    virtual bool FindManager() = 0;
    virtual std::string_view ManagerName() const = 0;
    virtual Event<>* WinSignal() = 0;  // none: GameWin
    virtual void GiveLevel(int32_t level) = 0;

private:
    std::string Tag() const { return std::string(Type().name); }
    void ResolveSceneIdAndFetchLevel();
    void WriteLevel(int32_t level);
    void WriteNextLevel(int32_t level);
    void OnGameStartEnter();
    void OnMatchCompleted();
    void OnFailConfirm();
    void OnEntered(const Match& which);
    void OnSettled(const Match& which);

    const SessionTraits traits;
    int32_t sceneId = 0;
    bool isOnline = false;
    std::shared_ptr<Match> match;  // the last one of this visit
    Delegate<void(bool)> waiting;
};

// A game's own controller is its traits. The manager needs only SetCurrentLevel(int32_t).
//
//     class MoveCarsSessionController : public SessionController<DrawBoard> {
//     public:
//         MoveCarsSessionController() : SessionController({.venue = "中央车站"}, &DrawBoard::BoardCleared) {}
//         DESCRIBE(MoveCarsSessionController, MiniGameSessionController)
//     };
template <class Manager>
class SessionController : public MiniGameSessionController {
protected:
    // Where the manager is no Round: its win is the event GameWin, or `won`.
    explicit SessionController(SessionTraits traits, Event<> Manager::* won = nullptr)
        : MiniGameSessionController(std::move(traits)), won(won) {}

private:
    bool FindManager() final {
        if (!manager) manager = Application::Current().world.Scene().InSubtree<Manager>();
        return static_cast<bool>(manager);
    }
    std::string_view ManagerName() const final { return NameOf<Manager>(); }
    Event<>* WinSignal() final {
        if constexpr (std::derived_from<Manager, Round>) return manager ? &manager->Won : nullptr;
        return manager && won ? &(*manager.*won) : nullptr;
    }
    void GiveLevel(int32_t level) final {
        if (manager) manager->SetCurrentLevel(level);
    }

    Ref<Manager> manager;
    Event<> Manager::* won;
};

// How a shared panel starts a round: `asker` is locked, and its node "waiting" shows, until the round is paid for. Then
// it makes way by `begin`, which raises GameStart. After a refusal it is closed, unless it is the start panel.
void RequestRound(AbstractBasePanel& asker, Delegate<void()> begin);

}  // namespace MiniGames
