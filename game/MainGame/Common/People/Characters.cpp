/*
 * Finds people in the catalogs by code or id and chooses the look in which a player is shown.
 * Lookups return pointers into the catalogs' own vectors, so those lists must not change while
 * such a pointer is in use. The static Of functions take the catalog from the service container
 * and give null while it has none. Repeated ids or codes among the players' characters are not
 * removed: OnLoaded warns of them, and the lookups pass over the later entries.
 */
#include "MainGame/Common/People/Characters.h"

#include <algorithm>

#include "MainGame/Core/FirstWith.h"
#include "MainGame/Profile/UserData.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace MainGame {

REGISTER_DATA(CharacterFallbackAssetsSO, CharacterManagerSO, NpcCatalogConfigSO)

template <class Config>
static std::vector<const ICharacterRef*> SpeakersOf(const std::vector<Config>& configs) {
    // Entries without a code are left out, since the code is what a speaker is known by. The
    // pointers lead into `configs`, not into copies.
    std::vector<const ICharacterRef*> speakers;
    for (const Config& config : configs)
        if (!IsBlank(config.identityCode)) speakers.push_back(&config);
    return speakers;
}

std::string CharacterArt::KeyOfAsset(CharacterAssetType type) const {
    // There is no default case, so a compiler can warn when a new kind is added but not handled;
    // the return below serves values outside the enum.
    switch (type) {
        case CharacterAssetType::Avatar:
            return avatarReference.key;
        case CharacterAssetType::HalfLengthPhoto:
            return halfLengthPhotoReference.key;
        case CharacterAssetType::FullBodyPhoto:
            return fullBodyPhotoReference.key;
        case CharacterAssetType::SkeletalPrefab:
            return skeletalPrefabReference.key;
    }
    return {};
}

// ---- Players' characters

const CharacterConfigSO* CharacterConfigSO::Of(std::string_view identityCode) {
    const auto* catalog = ServiceContainer::Find<CharacterManagerSO>();
    return catalog ? catalog->TryGetCharacterByIdentityCode(identityCode) : nullptr;
}

const CharacterConfigSO* CharacterManagerSO::TryGetCharacterConfig(int32_t id) const {
    return FirstWith(characterConfigList, &CharacterConfigSO::id, id);
}

const CharacterConfigSO* CharacterManagerSO::TryGetCharacterByIdentityCode(std::string_view identityCode) const {
    if (IsBlank(identityCode)) return nullptr;
    // An entry whose id was taken by an earlier one is passed over even if its code is unique: of
    // two with id 3, only the first can be found by code.
    for (const CharacterConfigSO& config : characterConfigList)
        if (config.identityCode == identityCode && OwnsItsId(config)) return &config;
    return nullptr;
}

std::vector<CharacterGroup> CharacterManagerSO::CharacterGroups() const {
    std::vector<CharacterGroup> groups;
    for (const CharacterConfigSO& config : characterConfigList) {
        if (!OwnsItsId(config)) continue;
        auto group = std::ranges::find(groups, config.background, &CharacterGroup::background);
        // Inserting may move the whole vector, so the iterator that insert returns replaces the
        // old one. Backgrounds professional, unemployed, professional give two groups, the first
        // with two characters.
        if (group == groups.end()) group = groups.insert(group, {.background = config.background});
        group->characterConfigs.push_back(&config);
    }
    return groups;
}

std::vector<const ICharacterRef*> CharacterManagerSO::EnumerateAll() const {
    return SpeakersOf(characterConfigList);
}

void CharacterManagerSO::OnLoaded() const {
    for (const CharacterConfigSO& config : characterConfigList) {
        // Ids come first: an entry that lost its id cannot be found by code either and would
        // otherwise be reported for its code as well.
        if (!OwnsItsId(config))
            Log::Warning("CharacterManagerSO: 存在重复角色ID {}，已忽略后续配置。", config.id);
        else if (!IsBlank(config.identityCode) && TryGetCharacterByIdentityCode(config.identityCode) != &config)
            Log::Warning("CharacterManagerSO: 存在重复 identityCode '{}'，已忽略后续配置。", config.identityCode);
    }
}

// Only whether a time is set matters here; it is not compared with the clock, so the suit stays
// active until the field is emptied.
bool PlayerSkinResolver::IsSuitActive(const UserData* userData) {
    return userData && !userData->LifeExpireAt.empty();
}

const CharacterConfigSO* PlayerSkinResolver::Resolve(const CharacterConfigSO* config, const UserData* userData) {
    // The whole chain before the question mark is the condition, so a null config comes back as
    // null. Only one step is taken: a variant of the variant is not looked at.
    return config && config->suitVariantConfig && IsSuitActive(userData) ? config->suitVariantConfig.get() : config;
}

const CharacterConfigSO* PlayerSkinResolver::LookOf(const UserData* player) {
    // Null for no player, for a missing catalog and for an unknown code alike.
    return player ? Resolve(CharacterConfigSO::Of(player->IdentityCode), player) : nullptr;
}

// ---- The town's people

const NpcConfigSO* NpcConfigSO::Of(std::string_view identityCode) {
    const auto* catalog = ServiceContainer::Find<NpcCatalogConfigSO>();
    return catalog ? catalog->TryGetNpcByIdentityCode(identityCode) : nullptr;
}

const NpcConfigSO* NpcCatalogConfigSO::TryGetNpcByIdentityCode(std::string_view identityCode) const {
    // A blank code is refused first, as it could otherwise match an entry whose own code was left
    // empty.
    return IsBlank(identityCode) ? nullptr : FirstWith(npcList, &NpcConfigSO::identityCode, identityCode);
}

std::vector<const ICharacterRef*> NpcCatalogConfigSO::EnumerateAll() const {
    return SpeakersOf(npcList);
}

}  // namespace MainGame
