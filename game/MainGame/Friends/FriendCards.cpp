/*
 * Fills the relation cards of the roster and runs the line that counts down an absence. A card's
 * Setup stores the record, then derives name, rarity look, badge, locked state and guide anchor
 * from it, and the derived cards add portrait and progress on top. Reset prepares a card for its
 * next use. The status line works apart from the cards: Show sets a deadline and OnUpdate follows
 * it until the line hides itself and raises ended.
 */
#include "MainGame/Friends/FriendCards.h"

#include "MainGame/Common/GuideItemAnchorUtility.h"
#include "MainGame/Core/Countdown.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "core/Changes.h"
#include "core/formats/Format.h"
#include "core/reflection/DataClass.h"
#include "ui/Canvas.h"
#include "ui/widgets/Bars.h"

namespace MainGame {

REGISTER_DATA(RaritySpriteSets)

static void Tint(Node* node, const std::string& colorName) {
    const auto color = Application::Current().Service<Theme>().FindColor(colorName);
    // A missing node, a node without an image or an unknown colour name leaves things as they are.
    if (Image* image = node ? node->Get<Image>() : nullptr; image && color) image->SetColor(*color);
}

// ---- What all cards do

RelationKind FriendBaseItem::KindOf(const FriendViewData& data) {
    // Every status other than Customer counts as Friend here.
    return data.status == RelationStatus::Customer ? RelationKind::Customer : RelationKind::Friend;
}

std::string FriendBaseItem::BuildAnchorId(RelationKind kind, int32_t relationId) {
    if (relationId < 1) return {};
    // Relation 7 becomes "friends.customer_7" or "friends.friend_7"; guides find the card by this
    // text.
    return (kind == RelationKind::Customer ? "friends.customer_" : "friends.friend_") + std::to_string(relationId);
}

std::string FriendBaseItem::ResolveAnchorId(const FriendViewData& data) {
    const RelationKind kind = KindOf(data);
    // This one character has a fixed anchor, but only as a friend; as a customer the numbered one
    // applies.
    if (kind == RelationKind::Friend && data.IsLinJiaHui()) return std::string(LegacyLjhAnchorId);
    return BuildAnchorId(kind, data.relationId);
}

RaritySpriteSet FriendBaseItem::GetRaritySet(const RaritySpriteSets* sets, CharacterClass rarity) {
    // Sets are found by position, not by their rarity field, so the order in the data matters. A
    // negative value turns into a huge index and fails the bounds check, which gives an empty set.
    const auto place = static_cast<size_t>(rarity);
    return sets && place < sets->sets.size() ? sets->sets[place] : RaritySpriteSet();
}

void FriendBaseItem::OnBuilt() {
    CharacterDisplay::OnBuilt();
    if (Button* button = node.Get<Button>()) button->clicked.Add({this, &FriendBaseItem::OnPointerClick});
}

// The listener may rebuild the list, and this card with it.
void FriendBaseItem::OnPointerClick() {
    // Both are copied first: a Reset during the call would clear OnClick while it runs, and a
    // Setup would overwrite the record the listener is reading.
    const auto listener = OnClick;
    listener(FriendViewData(currentData));
}

void FriendBaseItem::Setup(const FriendViewData& data) {
    currentData = data;
    // A name that still equals the configured one is set as a text key; any other is shown as
    // written.
    if (nameText && data.npcConfig && data.displayName == data.npcConfig->npcName)
        nameText->SetKey(data.displayName);
    else
        SetDisplayName(data.displayName);
    ShowRarity();
    // ShowCustomerBadge has to be set before Setup, and again after each Reset, which clears it.
    if (customerBadge) customerBadge->SetActive(ShowCustomerBadge && data.status == RelationStatus::Customer);
    ShowLocked(!data.isUnlocked);
    if (ShouldBindGuideAnchor()) GuideItemAnchorUtility::EnsureAnchor(&node, ResolveAnchorId(data));
}

void FriendBaseItem::ShowRarity() {
    const RaritySpriteSet art = GetRaritySet(raritySprites.Get().get(), currentData.rarity);
    if (backgroundImage && !art.background.empty()) backgroundImage->SetSprite(art.background);
    if (frameImage && !art.frame.empty()) frameImage->SetSprite(art.frame);
    if (progressBar) {
        Tint(&progressBar->node, art.progressBarTrack);
        Tint(progressBar->node.Find("part"), art.progressBarFill);
    }
    if (!rarityRoot) return;
    const std::string rarity = EnumName(currentData.rarity);
    // A tag shows only if its node bears exactly the name of the enum value.
    for (Node* tag : rarityRoot->Children()) tag->SetActive(tag->Name() == rarity);
}

// Whoever has not been met is a silhouette, and nothing to press.
void FriendBaseItem::ShowLocked(bool isLocked) {
    if (auto* grayscale = node.Get<GreyOut>()) grayscale->SetAmount(isLocked ? 1 : 0);
    if (auto* button = node.Get<Button>()) button->SetInteractable(!isLocked);
    if (fallbackImage) fallbackImage->SetColor(isLocked ? Color::Hex(0x000000) : Color::Hex(0xFFFFFF));
}

// SuppressGuideAnchor is not touched, so it outlasts the reuse of the card.
void FriendBaseItem::Reset() {
    Clear();
    OnClick = {};
    ShowCustomerBadge = false;
    SetDisplayName("");
    if (customerBadge) customerBadge->SetActive(false);
    ShowLocked(false);
}

// ---- The two of the roster

void FriendDetailItem::Setup(const FriendViewData& data) {
    FriendBaseItem::Setup(data);
    ShowProgress(data.NormalizedMetric());
    SetNpc(data.friendId, CharacterAssetType::HalfLengthPhoto, data.status);
}

void FriendDetailItem::Reset() {
    FriendBaseItem::Reset();
    ShowProgress(0);
}

void FriendDetailItem::ShowProgress(float share) {
    if (progressBar) progressBar->SetValue(share);
    // The share runs from 0 to 1 and is rounded, so 0.456 reads 46%.
    if (progressText) progressText->SetText(Format("{0}%", std::lrint(share * 100)));
}

void FriendSimpleItem::Setup(const FriendViewData& data) {
    FriendBaseItem::Setup(data);
    // An avatar has a disc behind it, which would hide the silhouette.
    SetNpc(data.friendId, data.isUnlocked ? CharacterAssetType::Avatar : CharacterAssetType::HalfLengthPhoto,
           data.status);
}

// ---- Away

std::string RelationStatusLine::FormatTime(int32_t seconds) {
    return HoursMinutesAndSeconds(seconds);
}

void RelationStatusLine::Show(std::string_view statusKey, int32_t secondsLeft) {
    node.SetActive(true);
    tmp_txt_status->SetKey(statusKey);
    // The end is stored as a point in time and not as a remaining count, so skipped frames do not
    // stretch it.
    deadlineUtc = secondsLeft > 0 ? std::optional(DeadlineIn(secondsLeft)) : std::nullopt;
    lastDisplaySecond = secondsLeft;
    tmp_time->SetText(deadlineUtc ? FormatTime(secondsLeft) : "");
    tmp_time->node.SetActive(deadlineUtc.has_value());
}

void RelationStatusLine::Hide() {
    // Hiding by hand drops the deadline, so ended is not raised later.
    deadlineUtc.reset();
    node.SetActive(false);
}

void RelationStatusLine::OnUpdate() {
    if (!deadlineUtc) return;
    const int32_t seconds = SecondsUntil(deadlineUtc);
    if (seconds < 1) {
        // Hides before raising ended, so a listener may call Show again at once without the line
        // vanishing afterwards.
        Hide();
        ended();
    } else if (Changes(lastDisplaySecond, seconds)) {
        // Runs every frame but writes the text only when the whole second has changed.
        tmp_time->SetText(FormatTime(seconds));
    }
}

REGISTER(FriendBaseItem, FriendDetailItem, FriendSimpleItem, RelationStatusLine)

}  // namespace MainGame
