#include "MainGame/Story/Playback/StoryPortraits.h"

#include "MainGame/Common/Effects/WaveBubble.h"
#include "MainGame/Common/People/FallbackAssetProvider.h"
#include "MainGame/Profile/UserDataService.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"
#include "ui/Sprites.h"

namespace MainGame {

namespace {

constexpr float StepAsideSeconds = 0.25f, HopHeight = 12, HopSeconds = 0.1f;

// "people/gaoyuan/smile" with another face, if that one has been drawn.
std::string WithFace(const std::string& portrait, const std::string& face) {
    const std::string wanted = portrait.substr(0, portrait.rfind('/') + 1) + face;
    return Application::Current().Service<Sprites>().Has(wanted) ? wanted : portrait;
}

void Draw(Image& image, const SpriteRef& picture) {
    image.SetSprite(picture);
    image.TakeNativeSize();
}

}  // namespace

bool SpecialSelfPortraitEntry::Matches(const UserData& user) const {
    const std::string_view value = Trim(matchValue);
    if (value.empty()) return false;
    return matchType == SpecialSelfMatchType::Phone ? value == user.Phone : ParseInt(value) == user.PlayerId;
}

void StoryPortraits::OnBuilt() {
    self = {.image = portraitImage_self, .direction = 1};
    other = {.image = portraitImage_other, .direction = -1};
}

void StoryPortraits::Clear() {
    self.person = other.person = "";
    lastSpecialSelfEntry = nullptr;
    UpdatePortrait({}, "");
    Rock(false);
    for (const Side* side : {&self, &other}) side->image->SetSprite(SpriteRef());
}

void StoryPortraits::UpdatePortrait(const StorySpeaker& speaker, const std::string& face) {
    loading.Stop();
    loadChanged(StoryLoad::Over);
    Wish wish = WishFor(speaker, face);
    if (!wish.kind.empty()) {
        Side& side = speaker.IsSelf() ? self : other;
        loading =
            Start(side.person == wish.person ? ChangeFace(&side, std::move(wish)) : BringIn(&side, std::move(wish)));
        return;
    }
    for (const Side* side : {&self, &other}) side->image->node.SetActive(false);
}

StoryPortraits::Wish StoryPortraits::WishFor(const StorySpeaker& speaker, const std::string& face) {
    if (const SpecialSelfPortraitEntry* special = speaker.IsSelf() ? UsableSpecialEntry() : nullptr) {
        const std::string& key = special->portraitReference.key;
        return {key, key, "特殊账号Self", "matchValue=" + special->matchValue};
    }
    if (!speaker.Art()) return {};
    const std::string& key = speaker.Art()->halfLengthPhotoReference.key;
    return {key.empty() ? speaker.id : key, WithFace(key, face), speaker.IsSelf() ? "主角" : "NPC",
            "identity=" + speaker.id};
}

// Says once how it stands with the player's entry, and again when that changes.
const SpecialSelfPortraitEntry* StoryPortraits::UsableSpecialEntry() {
    const UserData* user = UserDataService::Current().Profile();
    const auto entry = std::ranges::find_if(specialSelfPortraits, [&](auto& it) { return user && it.Matches(*user); });
    if (entry == specialSelfPortraits.end()) return nullptr;
    const bool blocked = entry->requireEquipAndFashionGuide && !UserDataService::Current().HasGuide("equipAndFashion");
    const bool usable = !blocked && !entry->portraitReference.key.empty();
    const bool isNews = lastSpecialSelfEntry != &*entry || lastSpecialSelfApplied != usable;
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

// Somebody who stands there already keeps the old face until the new one has come, and nobody waits for that.
Task StoryPortraits::ChangeFace(Side* side, Wish wish) {
    const Node& bust = side->image->node;
    const bool wasSpeaking = bust.Active() && bust.Place() > Opposite(*side).image->node.Place();
    const AssetHandle<Sprite> load = assetLoader.LoadAssetAsync(AssetReference<Sprite>{wish.picture});
    Arrange(*side);
    if (!wasSpeaking) loadChanged(StoryLoad::Applied);
    co_await load.Wait();
    if (load.Result()) Draw(*side->image, load.Result());
}

// Whoever spoke before somebody else stays until that one is there, too, but not for a download.
Task StoryPortraits::BringIn(Side* side, Wish wish) {
    const AssetHandle<Sprite> load = assetLoader.LoadAssetAsync(AssetReference<Sprite>{wish.picture});
    if (load.Valid() && !load.Done()) {
        Log::Info("[StoryDialogPanel] 立绘加载中({}): {} frame={}", wish.kind, wish.subject, FrameNumber());
        loadChanged(StoryLoad::Begun);
    }
    constexpr double Blink = 0.15;  // what lies on the phone is there by then
    const auto vacate = [side] {
        side->person.clear();
        side->image->node.SetActive(false);
    };
    if (!co_await Until([load] { return !load.Valid() || load.Done(); }, Blink)) vacate();
    co_await load.Wait();

    if (load.Result())
        Draw(*side->image, load.Result());
    else if (lastSpecialSelfApplied && side == &self)
        Log::Warning("[StoryDialogPanel] 特殊账号 Self 形象加载失败（{}），回退兜底", wish.subject);
    if (!load.Result() &&
        !FallbackAssetProvider::TryApplyFallback(side->image.Get(), CharacterAssetType::HalfLengthPhoto,
                                                 FallbackAssetProvider::Size::Native)) {
        vacate();
        co_return loadChanged(StoryLoad::Over);
    }
    side->person = wish.person;
    Arrange(*side);
    loadChanged(StoryLoad::Applied);
}

void StoryPortraits::Arrange(const Side& speaking) {
    const Side& listening = Opposite(speaking);
    const bool areTwo = !listening.person.empty();
    const float share = isAside ? asideScale / speakerScale : 1, distance = isAside ? asideApart : apart;
    if (areTwo)
        Place(listening, {listening.direction * distance, Floor() - listenerDrop * share}, listenerScale * share,
              listenerTint);
    Place(speaking, {areTwo || isAside ? speaking.direction * distance : 0, Floor()}, speakerScale * share, Color());
    Node& front = speaking.image->node;
    front.SetPlace(-1);
    // He grows as he rises from the side, so that his coat always reaches the board.
    if (front.Layout().position.y < Floor() - asideDrop / 2)
        SlideToY(front, Floor(), StepAsideSeconds);
    else
        Sequence()
            .Append(SlideToY(front, Floor() + HopHeight, HopSeconds))
            .Append(SlideToY(front, Floor(), HopSeconds));
    Rock(!speaking.person.starts_with("people/") && &speaking == &other);
}

// Who is no bust, but a horse of the carousel, never stands still.
void StoryPortraits::Rock(bool value) {
    if (!Changes(isRocking, value)) return;
    auto* rocking = node.Get<WaveBubble>();
    if (rocking) value ? rocking->Play() : rocking->Stop();
}

// Who was out of sight fades in on the spot; the others step there.
void StoryPortraits::Place(const Side& side, glm::vec2 position, float scale, Color tint) {
    Node& bust = side.image->node;
    Tweens::Current().Kill(bust);
    const bool comes = !bust.Active();
    if (comes) {
        bust.SetAnchoredPosition(position);
        bust.SetScale(scale);
        side.image->SetColor(tint.WithAlpha(0));
        bust.SetActive(true);
    }
    SlideToX(bust, position.x, StepAsideSeconds);
    if (position.y != Floor()) SlideToY(bust, position.y, StepAsideSeconds);
    ScaleTo(bust, scale, StepAsideSeconds);
    ColorTo(*side.image, tint, StepAsideSeconds).SetDelay(comes ? othersGo : 0);
}

REGISTER(StoryPortraits)

}  // namespace MainGame
