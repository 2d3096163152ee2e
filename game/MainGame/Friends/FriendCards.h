#pragma once
#include <string>
#include <vector>

#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Friends/FriendViewData.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/Tools/MyObjectPool.h"
#include "ui/Theme.h"

namespace engine {
class GreyOut;
class ProgressBar;
}  // namespace engine

namespace MainGame {

enum class RelationKind : int32_t { Friend, Customer };

// How one rarity looks. What is left out stays as the screen has it.
struct RaritySpriteSet {
    CharacterClass rarity = CharacterClass::None;
    std::string background, frame;
    std::string progressBarTrack, progressBarFill;  // names of colours
    DESCRIBE(RaritySpriteSet, Record, rarity, background, frame, progressBarTrack, progressBarFill)
};
// A data file with one set for each rarity, in their order.
struct RaritySpriteSets {
    std::vector<RaritySpriteSet> sets;
    DESCRIBE(RaritySpriteSets, Record, sets)
};

// One relation as a card: name, portrait, the colours and the tag of its rarity. Cards are used again and again, so
// Setup leaves nothing of the one before. A Button on its node is its tap. screens/MainGame/Friends/ has the roster's.
class FriendBaseItem : public CharacterDisplay, public IMyPoolObject {
public:
    static constexpr std::string_view LegacyLjhAnchorId = "friends.ljh";

    bool ShowCustomerBadge = false, SuppressGuideAnchor = false;
    Delegate<void(const FriendViewData&)> OnClick;

    virtual void Setup(const FriendViewData& data);
    const FriendViewData& CurrentData() const { return currentData; }
    void Reset() override;
    void CancelLoading() { Clear(); }

    static RelationKind KindOf(const FriendViewData& data);
    static std::string BuildAnchorId(RelationKind kind, int32_t relationId);  // empty without a relation
    static std::string ResolveAnchorId(const FriendViewData& data);
    static RaritySpriteSet GetRaritySet(const RaritySpriteSets* sets, CharacterClass rarity);

    DESCRIBE(FriendBaseItem, CharacterDisplay, backgroundImage, frameImage, progressBar, rarityRoot, raritySprites,
             customerBadge, SuppressGuideAnchor)

protected:
    void OnBuilt() override;
    void ApplyDisplayName(const CharacterArt&) override {}  // the record says the name
    virtual bool ShouldBindGuideAnchor() const { return !SuppressGuideAnchor; }

    Ref<ProgressBar> progressBar;

private:
    void OnPointerClick();
    void ShowRarity();
    void ShowLocked(bool isLocked);

    Ref<Image> backgroundImage, frameImage;
    Ref<Node> rarityRoot;  // with a child for each rarity, by its name
    ConfigLink<RaritySpriteSets> raritySprites;
    Ref<Node> customerBadge;
    FriendViewData currentData;
};

// The large card, with how full the relation's metric is.
class FriendDetailItem : public FriendBaseItem {
public:
    void Setup(const FriendViewData& data) override;
    void Reset() override;
    DESCRIBE(FriendDetailItem, FriendBaseItem, progressText)

private:
    void ShowProgress(float share);
    Ref<Label> progressText;
};

// The small one: a face and a name.
class FriendSimpleItem : public FriendBaseItem {
public:
    void Setup(const FriendViewData& data) override;
    DESCRIBE(FriendSimpleItem, FriendBaseItem)
};

// What keeps somebody away, and for how long: "派遣中 01:02:05". Its node shows only meanwhile. It counts against
// the calendar, so it is right after the phone has slept.
class RelationStatusLine : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Show(std::string_view statusKey, int32_t secondsLeft);  // of 0 no time shows
    void Hide();
    Event<> ended;  // the time is up; it has hidden itself

    static std::string FormatTime(int32_t seconds);  // "100:00:00"
    DESCRIBE(RelationStatusLine, Component, tmp_txt_status, tmp_time)

protected:
    void OnUpdate() override;

private:
    Ref<Label> tmp_txt_status, tmp_time;
    std::optional<int64_t> deadlineUtc;
    int32_t lastDisplaySecond = -1;
};

}  // namespace MainGame
