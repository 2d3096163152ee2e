/*
 * Shows one person at a time in a cell, as a picture in fallbackImage or as a figure below
 * skeletalSlot. A request finds the person's entry, clears what was there and starts a load, whose
 * result is shown or gives way to simpler art. The shared requestVersion holds this together:
 * Clear raises it, and a load that ends under an older number is dropped. RandomCharacterDisplay
 * picks an assigned code or somebody from its pool and then takes the same path.
 */
#include "MainGame/Common/People/CharacterDisplay.h"

#include "MainGame/Common/People/FallbackAssetProvider.h"
#include "MainGame/Common/People/Person.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Tools/MyTool.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/maths/Random.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"
#include "ui/widgets/Pieces.h"

namespace MainGame {

namespace {

// The relation status for which SetNpc swaps in the downlineVariant; with other values the plain
// look stays.
constexpr int32_t DownlineStatus = 2;

// A catalog linked on the display itself wins over the one in the service container.
template <class Catalog>
const Catalog* Resolve(const ConfigLink<Catalog>& own) {
    if (const auto catalog = own.Get()) return catalog.get();  // the registry holds it
    return ServiceContainer::Find<Catalog>();
}

// A round image keeps its size even when its fit is Stretch, so either test is enough.
bool KeepsSize(const Image& image) {
    return image.fit != PictureFit::Stretch || dynamic_cast<const CircleImage*>(&image);
}

}  // namespace

// A Portrait lends its face only if no fallbackImage was given. A given image gets a Person on its
// node instead, even beside a Portrait. With neither, fallbackImage stays empty and ApplySprite
// does nothing.
void CharacterDisplay::OnBuilt() {
    if (const auto* portrait = node.Get<Portrait>(); portrait && !fallbackImage)
        fallbackImage = portrait->Face();
    else if (fallbackImage)
        fallbackImage->node.GetOrAdd<Person>();
    // Remembered before a request can override the picture, since ShowPrefabFallback must be able
    // to bring it back.
    if (fallbackImage) prefabFallbackSprite = fallbackImage->Own();
    if (fallbackImage && !prefabFallbackSprite && !fallbackImage->sprite.empty())  // it is built after this
        prefabFallbackSprite = Application::Current().Service<Sprites>().Find(fallbackImage->sprite);
    HideImage();
}

// ---- Requests

void CharacterDisplay::SetNpc(const std::string& identityCode, CharacterAssetType type, int32_t status) {
    // Set before the request starts, so that the trace lines that follow already carry the new
    // code.
    lastCode = identityCode;
    const NpcCatalogConfigSO* catalog = identityCode.empty() ? nullptr : Resolve(npcCatalog);
    if (const NpcConfigSO* npc = catalog ? catalog->TryGetNpcByIdentityCode(identityCode) : nullptr) {
        // Swapped before the name is applied, so name and pictures both come from the variant.
        // Without a variant the plain entry is used.
        if (status == DownlineStatus && npc->downlineVariant) npc = npc->downlineVariant.get();
        ApplyDisplayName(*npc);
        return LoadAsset(*npc, type);
    }
    if (!identityCode.empty())
        Log::Warning("[CharacterDisplay] 未在 NPC 目录找到角色 code={}，应用兜底。", identityCode);
    PrepareForNewAsset();
    ShowStandIn(type);
}

void CharacterDisplay::SetCharacter(const std::string& identityCode, CharacterAssetType type) {
    lastCode = identityCode;
    const CharacterManagerSO* catalog = identityCode.empty() ? nullptr : Resolve(characterManager);
    if (const CharacterConfigSO* character = catalog ? catalog->TryGetCharacterByIdentityCode(identityCode) : nullptr) {
        // The suit is chosen before name and art are read, so both come from the same entry.
        character = PlayerSkinResolver::Resolve(character, UserDataService::Current().Profile());
        ApplyDisplayName(*character);
        return LoadAsset(*character, type);
    }
    if (catalog)
        Log::Warning("[CharacterDisplay] 未在主角目录找到角色 code={}，应用兜底。", identityCode);
    else if (!identityCode.empty())
        Log::Warning("[CharacterDisplay] characterManager 为 null（DI 未注册），无法查找 identityCode={}",
                     identityCode);
    PrepareForNewAsset();
    ShowStandIn(type);
}

void CharacterDisplay::SetSprite(const AssetPtr<Sprite>& sprite) {
    PrepareForNewAsset();
    sprite ? ApplySprite(sprite) : ShowStandIn(CharacterAssetType::Avatar);
}

void CharacterDisplay::SetSkeletal(const AssetPtr<Template>& figure) {
    PrepareForNewAsset();
    // Without a slot the figure is not built, and a full body picture stands in for it.
    if (figure && skeletalSlot) return ApplySkeletal(*figure);
    ShowStandIn(CharacterAssetType::SkeletalPrefab);
}

void CharacterDisplay::SetDisplayName(std::string_view name) {
    if (nameText) nameText->SetText(name);
}

void CharacterDisplay::ApplyDisplayName(const CharacterArt& config) {
    if (nameText && !config.DisplayName().empty()) nameText->SetKey(config.DisplayName());
}

void CharacterDisplay::ShowPrefabFallback() {
    PrepareForNewAsset();
    if (!fallbackImage) return;
    if (prefabFallbackSprite) return ApplySprite(prefabFallbackSprite);
    Log::Warning("[CharacterDisplay] 预制体未配置兜底图（fallbackImage.sprite 为空），{} 无图可显示", node.Name());
}

void CharacterDisplay::Clear() {
    // Loads on their way are not cancelled, only outdated: one begun at version 3 finds 4 when it
    // ends and is dropped. Its handle stays with assetLoader.
    ++requestVersion;
    // The reference is emptied before the node is destroyed, so SkeletalInstance no longer names
    // the old figure.
    Destroy(std::exchange(currentSkeletalInstance, {}).Get());
    HideImage();
}

void CharacterDisplay::ReleaseAll() {
    Trace("释放全部资源");
    // The figure goes and pending loads are outdated before the assets behind them are given back.
    Clear();
    assetLoader.ReleaseAll();
}

void CharacterDisplay::PrepareForNewAsset() {
    Clear();
    // Clear only hides the image; this also takes the former person's picture off it.
    if (fallbackImage) fallbackImage->SetOverride(nullptr);
    Trace("新的请求");
}

void CharacterDisplay::HideImage() {
    if (!fallbackImage) return;
    if (&fallbackImage->node == &node)
        fallbackImage->SetEnabled(false);  // its node is more than the picture
    else
        fallbackImage->node.SetActive(false);
}

// ---- Loading: figure → whole picture → stand-in; without a place for a figure, half picture → stand-in

AssetReference<Sprite> CharacterDisplay::GetSpriteReference(const CharacterArt* config, CharacterAssetType type) {
    // A figure is no sprite, so this kind has an empty reference here, and CanDisplay is false for
    // it.
    if (type == CharacterAssetType::SkeletalPrefab) return {};
    return CharacterAssetLoader::GetAssetReference<Sprite>(config, type);
}

void CharacterDisplay::LoadAsset(const CharacterArt& config, CharacterAssetType type) {
    PrepareForNewAsset();
    if (type != CharacterAssetType::SkeletalPrefab) return LoadSprite(config, type);
    skeletalSlot ? LoadSkeletal(config) : LoadSprite(config, CharacterAssetType::HalfLengthPhoto);
}

void CharacterDisplay::LoadSprite(const CharacterArt& config, CharacterAssetType type) {
    const AssetReference<Sprite> reference = GetSpriteReference(&config, type);
    if (!reference.HasValidKey()) return ShowStandIn(type);
    const AssetHandle<Sprite> load = assetLoader.LoadAssetAsync(reference);
    WhenLoaded(load, [this, load, type] { load.Result() ? ApplySprite(load.Result()) : ShowStandIn(type); });
}

void CharacterDisplay::LoadSkeletal(const CharacterArt& config) {
    const AssetHandle<Template> load = assetLoader.LoadSkeletalPrefabAsync(&config);
    // `config` is held by reference until the load ends, so it must belong to a catalog that
    // stays, not to a temporary. The step down to the whole picture does not prepare the cell
    // again, so it runs under the same version and a newer request stops it as well.
    WhenLoaded(load, [this, load, &config] {
        load.Result() ? ApplySkeletal(*load.Result()) : LoadSprite(config, CharacterAssetType::FullBodyPhoto);
    });
}

// No task: a cell that is switched off for a while still wants its picture.
void CharacterDisplay::WhenLoaded(const Operation& load, std::function<void()> show) {
    // Finished and invalid loads are shown within this same call, so `show` must cope with an
    // empty result.
    if (!load.Valid() || load.Done()) return show();
    const auto unlessReplaced = [this, show = std::move(show), version = requestVersion](const Operation&) {
        version == requestVersion ? show() : Trace("丢弃过期的加载结果");
    };
    load.WhenDone({this, unlessReplaced});
}

void CharacterDisplay::ApplySprite(const AssetPtr<Sprite>& sprite) {
    if (!fallbackImage) return;
    Trace("显示图片");
    // The picture is set before the size is taken, because the native size is that of the picture.
    fallbackImage->SetOverride(sprite);
    if (!KeepsSize(*fallbackImage)) fallbackImage->TakeNativeSize();
    // Undoes both ways in which HideImage hides: the image is enabled, and a node of its own is
    // switched on again.
    fallbackImage->SetEnabled(true);
    if (&fallbackImage->node != &node) fallbackImage->node.SetActive(true);
}

void CharacterDisplay::ApplySkeletal(const Template& figure) {
    if (skeletalSlot) currentSkeletalInstance = &figure.Instantiate(*skeletalSlot);
}

void CharacterDisplay::ShowStandIn(CharacterAssetType type) {
    Trace("应用兜底");
    if (type == CharacterAssetType::SkeletalPrefab) type = CharacterAssetType::FullBodyPhoto;
    if (const AssetPtr<Sprite> standIn = FallbackAssetProvider::Get(type)) ApplySprite(standIn);
}

void CharacterDisplay::Trace(std::string_view step) const {
    if (CharacterAssetLoader::AvatarBlackDebug())
        Log::Info("[头像Debug] {} node={} id={} code={} version={} frame={}", step, node.Name(), fmt::ptr(this),
                  lastCode, requestVersion, FrameNumber());
}

// ---- RandomCharacterDisplay

void RandomCharacterDisplay::OnBuilt() {
    CharacterDisplay::OnBuilt();
    pool = randomPoolCatalog.Get().get();
}

void RandomCharacterDisplay::SetRandomPool(const NpcCatalogConfigSO* catalog) {
    pool = catalog;
    // When it is not running, the choice is only stored; OnEnabled rolls once it appears.
    // SetAssignedNpc works alike.
    if (Running()) Roll();
}

void RandomCharacterDisplay::SetAssignedNpc(const std::string& identityCode) {
    assignedNpcCode = identityCode;
    if (Running()) Roll();
}

bool RandomCharacterDisplay::CanDisplay(const NpcConfigSO* npc) const {
    return GetSpriteReference(npc, displayType).HasValidKey();
}

void RandomCharacterDisplay::Roll() {
    // An assigned code goes before the pool, and SetNpc handles it even if the code is unknown.
    if (!assignedNpcCode.empty()) return SetNpc(assignedNpcCode);
    if (!pool) return;
    // The list is a member so that its memory is used again from roll to roll.
    randomCandidates.clear();
    for (const NpcConfigSO& npc : pool->npcList)
        if (npc.characterClass != CharacterClass::None && CanDisplay(&npc)) randomCandidates.push_back(&npc);
    // With nobody to choose from, the cell stays as it is.
    if (randomCandidates.empty()) return;
    // The number is used as an index, so it must stay below the count: 0 to 2 for three
    // candidates.
    const int picked = Luck().Range(static_cast<int>(randomCandidates.size()));
    LoadAsset(*randomCandidates[static_cast<size_t>(picked)], displayType);
}

REGISTER(CharacterDisplay, RandomCharacterDisplay, Person)

}  // namespace MainGame
