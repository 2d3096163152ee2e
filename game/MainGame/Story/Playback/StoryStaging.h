#pragma once
#include <optional>
#include <string>

#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "MainGame/Story/Playback/StoryAssets.h"
#include "MainGame/Story/Playback/StoryLineRules.h"
#include "ui/Theme.h"

namespace engine {
class CanvasGroup;
class Image;
class Plate;
}  // namespace engine

// What stands around a story's words: who speaks, where, and what is held up.
namespace MainGame {

class UserData;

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

// How a picture's load goes, for whoever makes the player wait for it.
enum class StoryLoad { Begun, Applied, Over };  // Over: and nothing new is on the screen

// The background: one at a time, and of several that are asked for in a row, the last.
class StoryBackdrop : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Show(const std::string& bgId, const std::string& packKey);  // an empty id takes it away
    void Hide();
    const std::string& CurrentBgId() const { return currentBgId; }  // shown, or on its way
    Event<StoryLoad> loadChanged;

    std::string logPrefix;
    DESCRIBE(StoryBackdrop, Component, logPrefix)

private:
    Task AwaitInstance(std::string address);

    StoryBgAssetLoader bgLoader;
    InstanceHandle instance;
    std::string currentBgId;
    TaskHandle loading;
};

enum class SpecialSelfMatchType : int32_t { PlayerId, Phone };
DESCRIBE_ENUM(SpecialSelfMatchType, PlayerId, Phone)

// An account that appears in stories with a portrait of its own.
struct SpecialSelfPortraitEntry {
    SpecialSelfMatchType matchType = SpecialSelfMatchType::PlayerId;
    std::string matchValue;
    bool requireEquipAndFashionGuide = true;
    AssetReference<Sprite> portraitReference;

    bool Matches(const UserData& user) const;
    DESCRIBE(SpecialSelfPortraitEntry, Record, matchType, matchValue, requireEquipAndFashionGuide, portraitReference)
};

// The player on one side and everybody else on the other. Who speaks stands in front; whoever spoke last on the other
// side stays as the listener. Narration shows nobody.
class StoryPortraits : public Component {
public:
    static constexpr bool HasRectangle = true;

    void UpdatePortrait(const StorySpeaker& speaker, const std::string& face);
    void Clear();  // nobody has spoken here yet
    void ReleaseAll() { assetLoader.ReleaseAll(); }
    Event<StoryLoad> loadChanged;

    std::vector<SpecialSelfPortraitEntry> specialSelfPortraits;
    DESCRIBE(StoryPortraits, Component, portraitImage_self, portraitImage_other, specialSelfPortraits, speakerScale,
             listenerScale, listenerDrop, listenerTint, apart)

private:
    struct Side {
        Ref<Image> image;
        float direction = 1;  // from the middle
        std::string person;   // the key of the usual portrait; empty while nobody has stood here
    };
    struct Wish {
        std::string person, picture;
        std::string kind, subject;  // for the log
    };
    Wish WishFor(const StorySpeaker& speaker, const std::string& face);
    const SpecialSelfPortraitEntry* UsableSpecialEntry();
    Task LoadPortrait(Side* side, Wish wish);
    void Arrange(const Side& speaking);
    void Place(const Side& side, glm::vec2 position, float scale, Color tint);
    Side& Opposite(const Side& side) { return &side == &self ? other : self; }
    void OnBuilt() override;

    Ref<Image> portraitImage_self, portraitImage_other;
    float speakerScale = 1, listenerScale = 1, listenerDrop = 0;
    Paint listenerTint;
    float apart = 0;  // how far from the middle each stands when there are two

    CharacterAssetLoader assetLoader;
    Side self, other;
    TaskHandle loading;
    const SpecialSelfPortraitEntry* lastSpecialSelfEntry = nullptr;
    bool lastSpecialSelfApplied = false;
};

// Holds an item up on a halo, for a few seconds or until the next line.
class ItemShowcase : public Component {
public:
    static constexpr bool HasRectangle = true;
    static constexpr std::string_view ShowItemTagKey = "showItem";

    void HandleShowItemTag(StoryLineRules::Tags tags);
    void HideAtOnce();
    DESCRIBE(ItemShowcase, Component, itemShowGroup, itemShowGlowImage, itemShowIconImage, itemShowDuration)

private:
    Task ShowItemShowcase(std::string icon);
    void StartItemShowBreathe();
    void FadeOut();
    void KillItemShowTweens();

    Ref<CanvasGroup> itemShowGroup;
    Ref<Image> itemShowGlowImage, itemShowIconImage;
    float itemShowDuration = 4;
};

}  // namespace MainGame
