#pragma once
#include <string>

#include "MainGame/Friends/FriendCards.h"

namespace MainGame {

// A customer or a downline as the team's page lists them: who it is, and whether they are away.
struct TeamViewData {
    int32_t relationId = 0;
    std::string friendId, displayName;
    CharacterClass rarity = CharacterClass::None;
    int32_t starLevel = 0;
    int32_t affection = 0;  // the metric of their status
    const NpcConfigSO* npcConfig = nullptr;
    bool isDispatching = false;
    int32_t remainSeconds = 0;  // when the record was made
    std::string dispatchId;
    int32_t dispatchDuration = 0;
    std::string status;  // of the dispatch
    int32_t zone = RelationZone::None, friendStatus = RelationStatus::Customer;

    static TeamViewData Of(const FriendViewData& relation);  // with what the dispatch cache holds now
    FriendViewData ToRelation() const;                       // as much as a card shows
};

// What the two cards of a game member share: they carry the team's guide anchor in place of the roster's.
class TeamElementItem : public FriendBaseItem {
public:
    using FriendBaseItem::Setup;
    virtual void Setup(const TeamViewData& member);
    DESCRIBE(TeamElementItem, FriendBaseItem)

protected:
    bool ShouldBindGuideAnchor() const override { return false; }
};

// A portrait, what they are to the player, and how long they will be away.
class TeamElementDetailItem : public TeamElementItem {
public:
    void Setup(const FriendViewData& data) override;
    void Setup(const TeamViewData& member) override;
    void Reset() override;
    static std::string_view StatusLabelKeyOf(int32_t status);  // empty for a friend
    DESCRIBE(TeamElementDetailItem, TeamElementItem, statusObject, statusLabelRoot, statusLabel)

private:
    Ref<RelationStatusLine> statusObject;
    Ref<Node> statusLabelRoot;
    Ref<Label> statusLabel;
};

// A face and a name.
class TeamElementSimpleItem : public TeamElementItem {
public:
    using TeamElementItem::Setup;
    void Setup(const FriendViewData& data) override;
    DESCRIBE(TeamElementSimpleItem, TeamElementItem)
};

// Another player. Their name is shown as they wrote it, tags and all.
class TeamElementRealItem : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Setup(const RealMemberViewData& member);
    DESCRIBE(TeamElementRealItem, Component, avatarImage, nameText, fallbackAvatarSprite)

private:
    Ref<Image> avatarImage;
    Ref<Label> nameText;
    std::string fallbackAvatarSprite;
};

}  // namespace MainGame
