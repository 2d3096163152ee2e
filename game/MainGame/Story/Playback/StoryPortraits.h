#pragma once
#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "MainGame/Story/Playback/StoryAssets.h"
#include "MainGame/Story/Playback/StorySpeaker.h"
#include "ui/Theme.h"

namespace engine {
class Image;
}

namespace MainGame {

class UserData;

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
    void Clear();                                                // nobody has spoken here yet
    // From the next speaker on everybody stands small at the sides, so that the window in the middle can be read.
    void StandAside(bool value) { isAside = value; }
    // Who is out of sight leaves others so many seconds to go.
    void ComeAfter(float seconds) { othersGo = seconds; }
    void ReleaseAll() { assetLoader.ReleaseAll(); }
    Event<StoryLoad> loadChanged;

    std::vector<SpecialSelfPortraitEntry> specialSelfPortraits;
    DESCRIBE(StoryPortraits, Component, portraitImage_self, portraitImage_other, specialSelfPortraits, speakerScale,
             listenerScale, listenerDrop, listenerTint, apart, asideScale, asideDrop, asideApart)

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
    Task ChangeFace(Side* side, Wish wish);
    Task BringIn(Side* side, Wish wish);
    void Arrange(const Side& speaking);
    void Rock(bool value);
    void Place(const Side& side, glm::vec2 position, float scale, Color tint);
    float Floor() const { return isAside ? -asideDrop : 0; }
    Side& Opposite(const Side& side) { return &side == &self ? other : self; }
    void OnBuilt() override;

    Ref<Image> portraitImage_self, portraitImage_other;
    float speakerScale = 1, listenerScale = 1, listenerDrop = 0;
    Paint listenerTint;
    float apart = 0;  // how far from the middle each stands when there are two
    float asideScale = 1, asideDrop = 0, asideApart = 0;

    CharacterAssetLoader assetLoader;
    Side self, other;
    TaskHandle loading;
    bool isAside = false, isRocking = false;
    float othersGo = 0;
    const SpecialSelfPortraitEntry* lastSpecialSelfEntry = nullptr;
    bool lastSpecialSelfApplied = false;
};

}  // namespace MainGame
