/*
 * Puts the half-length picture of whoever speaks into one of two slots and hides the other. Show
 * stops the load under way, WishFor chooses the picture, Bring waits for it, and ShowOnly switches
 * the slots. Listeners follow through loadChanged; Show sends Over first, so a load that was
 * stopped halfway does not stay open for them.
 */
#include "MainGame/Story/Playback/StoryPortraits.h"

#include "MainGame/Common/People/FallbackAssetProvider.h"
#include "MainGame/Profile/UserDataService.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"

namespace MainGame {

namespace {

constexpr const char* SpecialSelf = "特殊账号Self";

// Up by 12 and back to 0, in 0.2 seconds together. A hop still running is killed first so that two
// do not pull at the same node, and the new one ends at 0 wherever the old one stopped.
void Hop(Node& bust) {
    constexpr float Height = 12, Seconds = 0.1f;
    Tweens::Current().Kill(bust);
    Sequence().Append(SlideToY(bust, Height, Seconds)).Append(SlideToY(bust, 0, Seconds));
}

}  // namespace

bool SpecialSelfPortraitEntry::Matches(const UserData& user) const {
    const std::string_view value = Trim(matchValue);
    // A blank entry matches nobody; without this it would fit any user whose phone is empty.
    if (value.empty()) return false;
    // Phones are compared as text, ids as numbers: " 42 " is trimmed and fits player 42.
    return matchType == SpecialSelfMatchType::Phone ? value == user.Phone : ParseInt(value) == user.PlayerId;
}

void StoryPortraits::Clear() {
    // Stops the load first, or a late picture could fill a slot that has just been emptied. The
    // pictures are released last, when the slots no longer hold them.
    Show({});
    for (const Ref<Image>& slot : {portraitImage_self, portraitImage_other}) slot->SetSprite(SpriteRef());
    // Forgotten so that the next story logs again how the entry stands.
    lastSpecialSelfEntry = nullptr;
    assetLoader.ReleaseAll();
}

void StoryPortraits::Show(const StorySpeaker& speaker) {
    loading.Stop();
    loadChanged(StoryLoad::Over);
    Wish wish = WishFor(speaker);
    // Kind is empty only for a speaker without art. One who has art but no picture key goes on to
    // Bring and gets the fallback picture.
    if (wish.kind.empty()) return ShowOnly(nullptr);
    loading = Start(Bring(speaker.IsSelf() ? portraitImage_self : portraitImage_other, std::move(wish)));
}

StoryPortraits::Wish StoryPortraits::WishFor(const StorySpeaker& speaker) {
    if (const SpecialSelfPortraitEntry* special = speaker.IsSelf() ? UsableSpecialEntry() : nullptr) {
        const std::string& key = special->portraitReference.key;
        return {key, SpecialSelf, "matchValue=" + special->matchValue};
    }
    if (!speaker.Art()) return {};
    const std::string& key = speaker.Art()->halfLengthPhotoReference.key;
    return {key, speaker.IsSelf() ? "主角" : "NPC", "identity=" + speaker.id};
}

// Says once how it stands with the player's entry, and again when that changes.
const SpecialSelfPortraitEntry* StoryPortraits::UsableSpecialEntry() {
    const UserData* user = UserDataService::Current().Profile();
    // The first matching entry counts, so the order of the list matters. Without a profile none
    // matches.
    const auto entry = std::ranges::find_if(specialSelfPortraits, [&](auto& it) { return user && it.Matches(*user); });
    if (entry == specialSelfPortraits.end()) return nullptr;
    const bool blocked = entry->requireEquipAndFashionGuide && !UserDataService::Current().HasGuide("equipAndFashion");
    const bool usable = !blocked && !entry->portraitReference.key.empty();
    // An entry first held back by the guide is logged once, and once more when the guide is there
    // and it becomes usable.
    const bool isNews = lastSpecialSelfEntry != &*entry || lastSpecialSelfApplied != usable;
    // Kept only for comparison and not read through, so a changed list does no harm here.
    lastSpecialSelfEntry = &*entry;
    lastSpecialSelfApplied = usable;
    if (isNews && blocked)
        Log::Info(
            "[StoryDialogPanel] 特殊账号 Self 形象被装备时装引导门槛拦下（guideIds 无 "
            "'equipAndFashion'），回退常规半身像: matchValue={}",
            entry->matchValue);
    else if (isNews && !usable)
        Log::Warning("[StoryDialogPanel] 特殊账号 Self 形象未指定资源（matchType={}, matchValue={}），回退常规半身像",
                     EnumName(entry->matchType), entry->matchValue);
    else if (isNews)
        Log::Info("[StoryDialogPanel] 特殊账号 Self 形象命中: matchType={} matchValue={} playerId={} asset={}",
                  EnumName(entry->matchType), entry->matchValue, user->PlayerId, entry->portraitReference.key);
    return usable ? &*entry : nullptr;
}

// Whoever spoke before stays until the next one's picture is there, but not for a download.
Task StoryPortraits::Bring(Ref<Image> slot, Wish wish) {
    constexpr double Blink = 0.15;  // what lies on the phone is there by then
    const AssetHandle<Sprite> load = assetLoader.LoadAssetAsync(AssetReference<Sprite>{wish.picture});
    if (load.Valid() && !load.Done()) {
        Log::Info("[StoryDialogPanel] 立绘加载中({}): {} frame={}", wish.kind, wish.subject, FrameNumber());
        loadChanged(StoryLoad::Begun);
        // Within 0.15 seconds the old portrait stays up and is swapped directly. After that the
        // stage is emptied, while the load goes on below.
        if (!co_await Until([load] { return load.Done(); }, Blink)) ShowOnly(nullptr);
    }
    co_await load.Wait();

    // Null if the slot was hidden. The same speaker twice keeps the same visible picture and ends
    // with Over; after a slow load the slot was hidden, so the same picture counts as Applied.
    const SpriteRef before = slot->node.Active() ? slot->Shown() : nullptr;
    if (load.Result()) {
        slot->SetSprite(load.Result());
        slot->TakeNativeSize();
    } else {
        if (wish.kind == SpecialSelf)
            Log::Warning("[StoryDialogPanel] 特殊账号 Self 形象加载失败（{}），回退兜底", wish.subject);
        // When there is no fallback either, the slot is dropped, and ShowOnly then hides both
        // sides.
        if (!FallbackAssetProvider::TryApplyFallback(slot.Get(), CharacterAssetType::HalfLengthPhoto,
                                                     FallbackAssetProvider::Size::Native))
            slot = nullptr;
    }
    ShowOnly(slot.Get());
    loadChanged(slot && slot->Shown() != before ? StoryLoad::Applied : StoryLoad::Over);
}

void StoryPortraits::ShowOnly(const Image* speaking) {
    for (const Ref<Image>& slot : {portraitImage_self, portraitImage_other})
        slot->node.SetActive(slot.Get() == speaking);
    if (speaking) Hop(speaking->node);
}

REGISTER(StoryPortraits)

}  // namespace MainGame
