#pragma once
#include <string>

#include "MainGame/Push/PushDeliveryGate.h"
#include "MiniGames/MiniGames.h"
#include "graphics/Sprite.h"

namespace MiniGames {

// The root of MiniGames/Venue, which brings the shared panels into a scene: what they say and show of this game.
// It also keeps pop-ups out of the rounds: they wait for the start panel, the win panel or the town.
class MiniGameVenue : public Component {
public:
    static const MiniGameVenue* Instance();

    std::string hue = "lagoon-shade";  // of awnings and plates
    std::string backdropSprite, coverSprite;
    std::string roundSprite;              // behind the board: the backdrop, quiet enough for one
    std::string place;                    // none: the scene's name
    std::string pauseHint;                // what is special about a pause here
    std::string gamePanel = "GamePanel";  // the game's screen

    DESCRIBE(MiniGameVenue, Component, hue, backdropSprite, coverSprite, roundSprite, place, pauseHint, gamePanel)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    struct PopUpGate final : IScenePushGate {
        const std::string& SceneName() const override { return sceneName; }
        bool CanShowModal() const override;
        std::string sceneName;
    };
    PopUpGate popUps;
    SpriteRef awning;  // of its windows, which ask for theirs only as they open
};

// Gives its node the look of the scene's venue: a Board its awning, a Plate its colour, an Image the backdrop.
class VenueLook : public Component {
public:
    bool isBehindBoard = false;
    DESCRIBE(VenueLook, Component, isBehindBoard)

protected:
    void OnBuilt() override { Dress(); }  // with the scene: a round's screen has its pictures before it is seen
    void OnEnabled() override { Dress(); }

private:
    void Dress();
};

}  // namespace MiniGames
