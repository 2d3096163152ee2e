/*
 * Stages what surrounds a line of story dialogue: the speaker's name and plate, the background, up
 * to two portraits, and an item held up for show. A line's tags become a StorySpeaker, from which
 * the portraits take artwork and a key. Backdrop and portraits each keep one loading task; a new
 * request stops the old one and raises loadChanged, so that a listener can make the player wait
 * from Begun until Applied or Over. The showcase has no such event: it runs on tweens and a timer,
 * and both must be stopped before another item goes up.
 */
#include "MainGame/Story/Playback/StoryStaging.h"

#include "MainGame/Bag/ItemCatalog.h"
#include "MainGame/Common/People/FallbackAssetProvider.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Story/StorySystemSettingsSO.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"
#include "ui/Sprites.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {

REGISTER(StoryBackdrop, StoryPortraits, ItemShowcase)

namespace {

// The hop goes up and down, 0.1 s each way, and so ends at 0.2 s, within the 0.25 s of the side
// step.
constexpr float StepAsideSeconds = 0.25f, HopHeight = 12, HopSeconds = 0.1f;
constexpr float ItemShowPopDuration = 0.4f, ItemShowBreatheDuration = 1.1f, ItemShowFadeDuration = 0.25f;
constexpr float ItemShowGlowMinAlpha = 0.45f;

const UserData* Profile() {
    return UserDataService::Current().Profile();
}

// "people/gaoyuan/smile" with another face, if that one has been drawn.
std::string WithFace(const std::string& portrait, const std::string& face) {
    // The +1 keeps the slash: "people/gaoyuan/smile" with "sad" gives "people/gaoyuan/sad".
    // Without a slash, npos + 1 wraps to 0 and the face alone is looked up.
    const std::string wanted = portrait.substr(0, portrait.rfind('/') + 1) + face;
    return Application::Current().Service<Sprites>().Has(wanted) ? wanted : portrait;
}

// An empty result means that there is nothing to hold up. A missing code gives it silently, while
// an unready catalog, an unknown item or an item without an icon leaves a log entry.
std::string ResolveItemShowIcon(const std::string& code) {
    if (code.empty()) return {};
    if (!ItemCatalog::IsReady())
        return Log::Error("[StoryDialogPanel] 道具展示：道具表/图标表未就绪，itemCode={} 无法展示", code), "";
    const auto item = ItemCatalog::TryGet(code);
    if (!item) return Log::Error("[StoryDialogPanel] 道具展示：ItemData.xml 未登记 itemCode={}", code), "";
    if (item->Icon.empty())
        Log::Warning("[StoryDialogPanel] 道具展示：物品 {} 在图标库中没有图标，请检查图标名与图标目录", code);
    return item->Icon;
}

}  // namespace

// ---- Speakers and their words

StorySpeaker StorySpeaker::Of(StoryLineRules::Tags tags) {
    const std::string tag = StoryLineRules::ParseSpeakerTag(tags).value_or("");
    if (tag == "self") return Self();
    // Without a speaker tag both tag and id are empty, and Name() then gives no name.
    return {.tag = tag, .id = tag, .npc = NpcConfigSO::Of(tag)};
}

StorySpeaker StorySpeaker::Self() {
    return {.tag = "self",
            .id = Profile() ? Profile()->IdentityCode : "self",
            .character = PlayerSkinResolver::LookOf(Profile())};
}

const CharacterArt* StorySpeaker::Art() const {
    // The two pointers have different types, so one is cast to the shared base for the conditional
    // to compile. Null when the speaker has neither.
    return character ? static_cast<const CharacterArt*>(character) : npc;
}

std::string StorySpeaker::Nickname() const {
    return IsSelf() && Profile() ? EscapeMarkup(Profile()->Nickname) : "";
}

std::string StorySpeaker::Name() const {
    if (std::string nickname = Nickname(); !nickname.empty()) return nickname;
    if (character && !character->nameKey.empty()) return GetText(character->nameKey);
    return id.empty() ? "" : GetText(Art() ? Art()->DisplayName() : id);
}

void StorySpeaker::Label(Plate& plate, const std::string& name) const {
    const auto settings = StorySystemSettingsSO::OrDefaults();
    // Looked up by tag rather than id, because the player's id is an identity code while the tag
    // stays "self". An unknown tag gets the plate of a default definition.
    const StorySpeakerDefinition* known = settings->TryGet(tag);
    plate.node.SetActive(!name.empty());
    plate.SetSprites(known ? known->plate : StorySpeakerDefinition().plate);
    plate.SetText(name);
}

std::string ResolveStoryText(std::string text) {
    std::erase(text, '\r');
    // Leaves early so that the profile is consulted, and the log written, only for texts with the
    // placeholder. If no nickname can be had, the placeholder stays in the text.
    if (text.find("{{nickname}}") == text.npos) return text;
    const UserData* user = Profile();
    if (!user) {
        Log::Warning("[StoryDialogPanel] nickname 占位符未替换(无用户数据): userData=非null current=null");
    } else if (user->Nickname.empty()) {
        Log::Warning("[StoryDialogPanel] nickname 占位符未替换(昵称为空): playerId={} identityCode={}", user->PlayerId,
                     user->IdentityCode);
    } else {
        Log::Info("[StoryDialogPanel] nickname 占位符已替换: playerId={} nickname={}", user->PlayerId, user->Nickname);
        return Fill(text, {{"nickname", user->Nickname}});
    }
    return text;
}

// ---- The background

void StoryBackdrop::Show(const std::string& bgId, const std::string& packKey) {
    // Asking again for the same background disturbs neither the picture nor a load under way. A
    // failed load clears currentBgId, so the same id can then be tried afresh.
    if (bgId == currentBgId) return;
    Hide();
    const std::string address = StoryBgAssetLoader::ResolveAddress(bgId, packKey);
    instance = bgLoader.InstantiateAsync(address, node);
    if (!instance.Valid()) return;
    currentBgId = bgId;
    Log::Info("{}背景加载中: bgId={} address={} frame={}", logPrefix, bgId, address, FrameNumber());
    // Raised before the task starts, so that Applied or Over cannot come ahead of Begun, even if
    // the instance is ready at once.
    loadChanged(StoryLoad::Begun);
    loading = Start(AwaitInstance(address));
}

Task StoryBackdrop::AwaitInstance(std::string address) {
    co_await instance.Wait();
    if (instance.Node()) {
        Log::Info("{}背景加载完成: bgId={} address={}", logPrefix, currentBgId, address);
        loadChanged(StoryLoad::Applied);
        co_return;
    }
    Log::Warning("{}背景加载失败（失败即解锁点击）: bgId={}, address={}, status={}", logPrefix, currentBgId, address,
                 EnumName(instance.Status()));
    // A failure ends like any removal, and the Over that Hide raises releases whoever has waited
    // since Begun. Hide also stops this very task, so nothing may follow it here.
    Hide();
}

void StoryBackdrop::Hide() {
    if (instance.Valid() && !instance.Done()) Log::Info("{}背景加载被新版本取代: bgId={}", logPrefix, currentBgId);
    loading.Stop();
    // The member is emptied as the handle is given back, so a second Hide does not release the
    // same instance twice.
    bgLoader.ReleaseInstance(std::exchange(instance, {}));
    currentBgId.clear();
    // Raised even if nothing was loading, so listeners must accept an Over without a Begun.
    loadChanged(StoryLoad::Over);
}

// ---- Portraits

bool SpecialSelfPortraitEntry::Matches(const UserData& user) const {
    const std::string_view value = Trim(matchValue);
    // An entry left blank matches nobody; otherwise a blank Phone entry would match an account
    // without a phone number.
    if (value.empty()) return false;
    return matchType == SpecialSelfMatchType::Phone ? value == user.Phone : ParseInt(value) == user.PlayerId;
}

void StoryPortraits::OnBuilt() {
    // The direction is multiplied by apart: with apart at 200 the player stands at x = 200 and the
    // other at -200.
    self = {.image = portraitImage_self, .direction = 1};
    other = {.image = portraitImage_other, .direction = -1};
}

void StoryPortraits::Clear() {
    self.person = other.person = "";
    lastSpecialSelfEntry = nullptr;
    // A default speaker has no artwork, so this takes the path of narration: it stops the load and
    // hides both images.
    UpdatePortrait({}, "");
    for (const Side* side : {&self, &other}) side->image->SetSprite(SpriteRef());
}

void StoryPortraits::UpdatePortrait(const StorySpeaker& speaker, const std::string& face) {
    loading.Stop();
    loadChanged(StoryLoad::Over);
    Wish wish = WishFor(speaker, face);
    if (!wish.kind.empty()) {
        loading = Start(LoadPortrait(speaker.IsSelf() ? &self : &other, std::move(wish)));
        return;
    }
    // Only the images are hidden. Each side keeps its person, so after narration a returning
    // speaker counts as known and the other side reappears as listener.
    for (const Side* side : {&self, &other}) side->image->node.SetActive(false);
}

StoryPortraits::Wish StoryPortraits::WishFor(const StorySpeaker& speaker, const std::string& face) {
    if (const SpecialSelfPortraitEntry* special = speaker.IsSelf() ? UsableSpecialEntry() : nullptr) {
        const std::string& key = special->portraitReference.key;
        // Person and picture are the same key here, so the requested face has no effect on a
        // special portrait.
        return {key, key, "特殊账号Self", "matchValue=" + special->matchValue};
    }
    if (!speaker.Art()) return {};
    const std::string& key = speaker.Art()->halfLengthPhotoReference.key;
    // The person is the key without the requested face, so a new expression does not look like a
    // new person. If the key is empty the id stands in, since an empty person means that the side
    // is free.
    return {key.empty() ? speaker.id : key, WithFace(key, face), speaker.IsSelf() ? "主角" : "NPC",
            "identity=" + speaker.id};
}

// Says once how it stands with the player's entry, and again when that changes.
const SpecialSelfPortraitEntry* StoryPortraits::UsableSpecialEntry() {
    const UserData* user = Profile();
    const auto entry = std::ranges::find_if(specialSelfPortraits, [&](auto& it) { return user && it.Matches(*user); });
    if (entry == specialSelfPortraits.end()) return nullptr;
    const bool blocked = entry->requireEquipAndFashionGuide && !UserDataService::Current().HasGuide("equipAndFashion");
    const bool usable = !blocked && !entry->portraitReference.key.empty();
    // The stored pointer is only compared with the present match, not followed. Clear() resets it,
    // so the next match is logged again.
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
Task StoryPortraits::LoadPortrait(Side* side, Wish wish) {
    Image& image = *side->image;
    const bool isKnown = side->person == wish.person;
    // Arrange moves the speaker's node to the front, so the higher place tells who spoke last. It
    // has to be read before Arrange is called below.
    const bool wasSpeaking = isKnown && image.node.Active() && image.node.Place() > Opposite(*side).image->node.Place();
    const AssetHandle<Sprite> load = assetLoader.LoadAssetAsync(AssetReference<Sprite>{wish.picture});
    if (isKnown) {
        Arrange(*side);
        // Somebody who merely goes on speaking brings no Applied, only the Over already raised by
        // UpdatePortrait.
        if (!wasSpeaking) loadChanged(StoryLoad::Applied);
    } else {
        // Cleared until the new picture is there: if this task is stopped halfway, the side counts
        // as free and not as held by somebody who is hidden.
        side->person.clear();
        image.node.SetActive(false);
    }
    if (!isKnown && load.Valid() && !load.Done()) {
        Log::Info("[StoryDialogPanel] 立绘加载中({}): {} frame={}", wish.kind, wish.subject, FrameNumber());
        loadChanged(StoryLoad::Begun);
    }
    co_await load.Wait();

    if (load.Result()) {
        image.SetSprite(load.Result());
        image.TakeNativeSize();
    }
    // For a known person Arrange has already run, and a failed load simply leaves the old face.
    if (isKnown) co_return;
    if (!load.Result() && lastSpecialSelfApplied && side == &self)
        Log::Warning("[StoryDialogPanel] 特殊账号 Self 形象加载失败（{}），回退兜底", wish.subject);
    // If there is no fallback picture either, the person stays empty and this side will not appear
    // as a listener.
    if (!load.Result() && !FallbackAssetProvider::TryApplyFallback(&image, CharacterAssetType::HalfLengthPhoto,
                                                                   FallbackAssetProvider::Size::Native))
        co_return loadChanged(StoryLoad::Over);
    side->person = wish.person;
    Arrange(*side);
    loadChanged(StoryLoad::Applied);
}

void StoryPortraits::Arrange(const Side& speaking) {
    const Side& listening = Opposite(speaking);
    const bool areTwo = !listening.person.empty();
    if (areTwo) Place(listening, {listening.direction * apart, -listenerDrop}, listenerScale, listenerTint);
    Place(speaking, {areTwo ? speaking.direction * apart : 0, 0}, speakerScale, Color());
    Node& front = speaking.image->node;
    front.SetPlace(-1);
    // The hop ends at y = 0, which also lifts a former listener out of the drop.
    Sequence().Append(SlideToY(front, HopHeight, HopSeconds)).Append(SlideToY(front, 0, HopSeconds));
}

// Who was out of sight fades in on the spot; the others step there.
void StoryPortraits::Place(const Side& side, glm::vec2 position, float scale, Color tint) {
    Node& bust = side.image->node;
    Tweens::Current().Kill(bust);
    // Position and scale are set to their targets here, so of the tweens below only the colour has
    // any way to go, from alpha 0 to that of the tint.
    if (!bust.Active()) {
        bust.SetAnchoredPosition(position);
        bust.SetScale(scale);
        side.image->SetColor(tint.WithAlpha(0));
        bust.SetActive(true);
    }
    SlideToX(bust, position.x, StepAsideSeconds);
    // A y of 0 starts no tween, which leaves the speaker's height to the hop in Arrange.
    if (position.y != 0) SlideToY(bust, position.y, StepAsideSeconds);
    ScaleTo(bust, scale, StepAsideSeconds);
    ColorTo(*side.image, tint, StepAsideSeconds);
}

// ---- An item

void ItemShowcase::HandleShowItemTag(StoryLineRules::Tags tags) {
    std::string icon = ResolveItemShowIcon(StoryLineRules::Value(tags, ShowItemTagKey).value_or(""));
    // Stops the timer of the item before, which would otherwise fade out the new one too early.
    StopTasks();
    if (icon.empty()) return FadeOut();
    Start(ShowItemShowcase(std::move(icon)));
}

Task ItemShowcase::ShowItemShowcase(std::string icon) {
    // Comes before the starting scales because it sets all three nodes back to 1.
    KillItemShowTweens();
    itemShowIconImage->SetSprite(icon);
    itemShowIconImage->node.SetScale(0.5f);
    itemShowGlowImage->node.SetScale(0.7f);
    itemShowGlowImage->SetAlpha(1);
    itemShowGroup->SetAlpha(0);
    itemShowGroup->node.SetActive(true);
    FadeTo(*itemShowGroup, 1, ItemShowFadeDuration);
    ScaleTo(itemShowGlowImage->node, 1, ItemShowPopDuration).SetEase(Ease::OutBack);
    // Breathing waits for the end of the pop, since both animate the icon's scale.
    ScaleTo(itemShowIconImage->node, 1, ItemShowPopDuration)
        .SetEase(Ease::OutBack)
        .OnCompleted(this, &ItemShowcase::StartItemShowBreathe);
    // Counted from the start of the fade-in: with the default 4 s the item is gone after about
    // 4.25 s.
    co_await Seconds(itemShowDuration, Clock::Scaled);
    FadeOut();
}

void ItemShowcase::StartItemShowBreathe() {
    // These loop without end, the icon between 1 and 1.06, until KillItemShowTweens stops them.
    for (Tween breath : {ScaleTo(itemShowIconImage->node, 1.06f, ItemShowBreatheDuration),
                         ScaleTo(itemShowGlowImage->node, 1.12f, ItemShowBreatheDuration),
                         FadeTo(*itemShowGlowImage, ItemShowGlowMinAlpha, ItemShowBreatheDuration)})
        breath.SetEase(Ease::InOutSine).SetLoops(-1, Tween::Loop::BackAndForth).SetCalm();
}

void ItemShowcase::FadeOut() {
    KillItemShowTweens();
    if (itemShowGroup->node.Active())
        FadeTo(*itemShowGroup, 0, ItemShowFadeDuration).OnCompleted(this, &ItemShowcase::HideAtOnce);
}

void ItemShowcase::HideAtOnce() {
    StopTasks();
    KillItemShowTweens();
    itemShowGroup->node.SetActive(false);
}

void ItemShowcase::KillItemShowTweens() {
    for (Node* part : {&itemShowGroup->node, &itemShowGlowImage->node, &itemShowIconImage->node}) {
        Tweens::Current().Kill(*part);
        part->SetScale(1);
    }
}

}  // namespace MainGame
