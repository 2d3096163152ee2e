#pragma once
#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "MainGame/Story/Playback/StoryAssets.h"
#include "MainGame/Story/Playback/StorySpeaker.h"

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

// The player on one side and everybody else on the other; only who speaks is there.
class StoryPortraits : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Show(const StorySpeaker& speaker);  // narration shows nobody
    void Clear();
    Event<StoryLoad> loadChanged;

    std::vector<SpecialSelfPortraitEntry> specialSelfPortraits;
    DESCRIBE(StoryPortraits, Component, portraitImage_self, portraitImage_other, specialSelfPortraits)

private:
    struct Wish {
        std::string picture;        // none for who has no portrait
        std::string kind, subject;  // for the log
    };
    Wish WishFor(const StorySpeaker& speaker);
    const SpecialSelfPortraitEntry* UsableSpecialEntry();
    Task Bring(Ref<Image> slot, Wish wish);
    void ShowOnly(const Image* speaking);

    Ref<Image> portraitImage_self, portraitImage_other;
    CharacterAssetLoader assetLoader;
    TaskHandle loading;
    const SpecialSelfPortraitEntry* lastSpecialSelfEntry = nullptr;
    bool lastSpecialSelfApplied = false;
};

}  // namespace MainGame
