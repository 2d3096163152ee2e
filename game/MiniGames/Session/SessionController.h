#pragma once
#include <climits>
#include <memory>
#include <string>
#include <vector>

#include "MiniGames/Scene/Round.h"
#include "core/Application.h"
#include "graphics/Sprite.h"

namespace ReZazerove {
class AbstractBasePanel;
class BasePanel;
}  // namespace ReZazerove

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
// starts, and the game has been told its level by then. A game's own controller is its traits:
//
//     class MoveCarsSessionController : public MiniGameSessionController {
//     public:
//         MoveCarsSessionController() : MiniGameSessionController({.venue = "中央车站"}) {}
//         DESCRIBE(MoveCarsSessionController, MiniGameSessionController)
//     };
class MiniGameSessionController : public Component {
public:
    static MiniGameSessionController* Instance();  // none in a game that the server does not know

    static constexpr double PatienceSeconds = 10;  // of a start

    // Makes sure that a match is open, and says whether one is: at once for the one that is being played. A match that
    // comes too late begins no round: the next start plays it.
    void OpenMatch(Delegate<void(bool)> then);
    // The next start plays a match that is open, or that was asked for without an answer: it is charged once at most.
    bool IsOrdered() const;
    // What the last round has won is still to come: WinPanel::DeliverRewards will say it.
    bool IsWinOwed() const;

    DESCRIBE(MiniGameSessionController, Component)

protected:
    explicit MiniGameSessionController(SessionTraits traits) : traits(std::move(traits)) {}
    void OnEnabled() override;
    void OnDisabled() override;

private:
    std::string Tag() const { return std::string(Type().name); }
    Task PlayFirstMeet();
    void ResolveSceneIdAndFetchLevel();
    Task FetchLevel();
    void WriteLevel(int32_t level);
    int32_t Playable(int32_t level) const { return std::clamp(level, 1, traits.highestLevel); }
    void OnGameStartEnter();
    void OnMatchCompleted();
    void OnFailConfirm();
    Task AwaitMatch(Delegate<void(bool)> then);
    void OnSettled(const Match& which);

    const SessionTraits traits;
    Ref<Round> round;
    int32_t sceneId = 0;
    bool isOnline = false;
    std::shared_ptr<Match> match;  // the last one that was played on this visit
    std::vector<SpriteRef> finds;  // what a win may bring: nobody waits for its picture when the win panel opens
};

// How a shared panel starts a round: `asker` is locked, and its sign "waiting" shows, until the round is paid for. Then
// it makes way by `begin`, which raises GameStart. After a refusal it is closed, unless it is the start panel.
void RequestRound(AbstractBasePanel& asker, Delegate<void()> begin);
void CloseAndStart(BasePanel& asker);  // the same for one that goes as the round begins

}  // namespace MiniGames
