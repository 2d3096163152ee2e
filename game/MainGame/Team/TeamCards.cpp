/*
 * Builds the team's member records and dresses the cards that show them. A roster entry is joined
 * with its running dispatch to make a TeamViewData; the card turns that back into a
 * FriendViewData, lets the roster's own card code draw it, and adds the anchor and the time away
 * on top. Cards are reused, so each setup also clears what the last member may have left. Real
 * players take a separate, simpler path with no dispatch and no anchor.
 */
#include "MainGame/Team/TeamCards.h"

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Common/People/CharacterResourceRegistry.h"
#include "MainGame/Friends/FriendRules.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Team/TeamPanel.h"
#include "ReZazerove/ServiceContainer.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace MainGame {

REGISTER(TeamElementDetailItem, TeamElementSimpleItem, TeamElementRealItem)

TeamViewData TeamViewData::Of(const FriendViewData& relation) {
    TeamViewData member{.relationId = relation.relationId,
                        .friendId = relation.friendId,
                        .displayName = relation.displayName,
                        .rarity = relation.rarity,
                        .starLevel = relation.starLevel,
                        .affection = relation.CurrentMetricValue(),
                        .npcConfig = relation.npcConfig,
                        .zone = relation.zone,
                        .friendStatus = relation.status};
    // Without an active dispatch these fields keep their defaults. The remaining time is a
    // snapshot, so the record has to be built anew when the dispatch changes.
    if (const auto* dispatch = DispatchDataService::Current().TryGetActiveDispatch(relation.relationId)) {
        member.isDispatching = true;
        member.remainSeconds = DispatchDataService::GetRemainingSeconds(dispatch);
        member.dispatchId = dispatch->dispatchId;
        member.dispatchDuration = dispatch->dispatchDuration;
        member.status = dispatch->status;
    }
    return member;
}

FriendViewData TeamViewData::ToRelation() const {
    // The status is the relation's, not the dispatch's. Affection and zone are not carried over,
    // and the member counts as unlocked whatever the roster said.
    return {.relationId = relationId,
            .friendId = friendId,
            .displayName = displayName,
            .rarity = rarity,
            .starLevel = starLevel,
            .status = friendStatus,
            .metricMax = FriendConstants::DEFAULT_METRIC_MAX,
            .npcConfig = npcConfig,
            .isUnlocked = true};
}

// ---- Game members

void TeamElementItem::Setup(const TeamViewData& member) {
    // The virtual call draws the derived card first. The base is told not to bind its own anchor,
    // so the team's is set here, again for each member a reused card receives.
    Setup(member.ToRelation());
    GuideItemAnchorUtility::EnsureAnchor(&node, TeamPanel::MemberAnchorId(member.relationId));
}

std::string_view TeamElementDetailItem::StatusLabelKeyOf(int32_t status) {
    return status == RelationStatus::Customer ? "顾客" : status == RelationStatus::Downline ? "下线" : "";
}

void TeamElementDetailItem::Setup(const FriendViewData& data) {
    FriendBaseItem::Setup(data);
    SetNpc(data.friendId, CharacterAssetType::HalfLengthPhoto, data.status);
    const std::string_view key = StatusLabelKeyOf(data.status);
    statusLabelRoot->SetActive(!key.empty());
    statusLabel->SetKey(key);
    // Hidden here and shown again only by the overload below, which therefore has to call this one
    // first.
    statusObject->Hide();
}

void TeamElementDetailItem::Setup(const TeamViewData& member) {
    TeamElementItem::Setup(member);
    // A dispatch stays active until it is claimed, so isDispatching alone would still call a
    // member away who is already back.
    const bool hasReturned = member.status == DispatchDataService::ReadyToClaim;
    if (member.isDispatching && !hasReturned) statusObject->Show("派遣中", member.remainSeconds);
}

void TeamElementDetailItem::Reset() {
    FriendBaseItem::Reset();
    statusLabelRoot->SetActive(false);
    statusObject->Hide();
}

void TeamElementSimpleItem::Setup(const FriendViewData& data) {
    FriendBaseItem::Setup(data);
    SetNpc(data.friendId, CharacterAssetType::Avatar, data.status);
}

// ---- Real members

static AssetPtr<Sprite> ResolveIdentityAvatar(const std::string& identityCode) {
    // The registry may be absent; the caller then falls back just as it does for an unknown
    // portrait.
    const auto* registry = ServiceContainer::Find<CharacterResourceRegistry>();
    return registry ? registry->GetResidentAvatar(CharacterConfigSO::Of(identityCode)) : nullptr;
}

void TeamElementRealItem::Setup(const RealMemberViewData& member) {
    // Turned off before the name is set, so a name such as "<b>x" appears letter for letter.
    nameText->SetMarkup(false);
    nameText->SetText(member.displayName);
    if (const auto avatar = ResolveIdentityAvatar(member.identityCode)) return avatarImage->SetSprite(avatar);
    avatarImage->SetSprite(fallbackAvatarSprite);
}

}  // namespace MainGame
