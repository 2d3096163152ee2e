#pragma once
#include <string>

#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "MainGame/Story/Playback/StoryLineRules.h"

namespace engine {
class Plate;
}

namespace MainGame {

// Who says a line. In narration, nobody.
struct StorySpeaker {
    static StorySpeaker Of(StoryLineRules::Tags tags);
    static StorySpeaker Self();

    std::string tag;  // as the story has it
    std::string id;   // an identity code; for the player, that of the character
    const CharacterConfigSO* character = nullptr;
    const NpcConfigSO* npc = nullptr;

    bool IsSelf() const { return tag == "self"; }
    const CharacterArt* Art() const;
    std::string Nickname() const;  // as markup; empty for all but the player
    std::string Name() const;      // the nickname, else the catalog's name or the id, translated
    void Label(Plate& plate, const std::string& name) const;  // in the speaker's colour; hidden without a name
};

// A line or a choice as it is shown: the player's nickname filled in, and no carriage returns.
std::string ResolveStoryText(std::string text);

}  // namespace MainGame
