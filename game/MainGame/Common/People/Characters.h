#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Contracts/ICharacterCatalog.h"
#include "ReZazerove/Engine.h"
#include "assets/AssetType.h"

// Everybody whom the game can show. CharacterResourceRegistry puts the catalogs into the service container, where they
// stay for good; CharacterAssetLoader loads their pictures.
//
//     const NpcConfigSO* npc = NpcConfigSO::Of("ljh");
namespace MainGame {
using namespace ReZazerove;

enum class CharacterBackground : int32_t { unemployed, entrepreneur, professional, officeworker };
DESCRIBE_ENUM(CharacterBackground, unemployed, entrepreneur, professional, officeworker)
enum class Sex : int32_t { male, female };
DESCRIBE_ENUM(Sex, male, female)
enum class CharacterClass : int32_t { None, R, SR, SSR, UR };
DESCRIBE_ENUM(CharacterClass, None, R, SR, SSR, UR)
enum class CharacterAssetType : int32_t { Avatar, HalfLengthPhoto, FullBodyPhoto, SkeletalPrefab };
DESCRIBE_ENUM(CharacterAssetType, Avatar, HalfLengthPhoto, FullBodyPhoto, SkeletalPrefab)

// What players' characters and the town's people both have: a code and their pictures.
struct CharacterArt : ICharacterRef {
    std::string identityCode;
    AssetReference<Sprite> avatarReference, halfLengthPhotoReference, fullBodyPhotoReference;
    AssetReference<Template> skeletalPrefabReference;

    const std::string& SpeakerId() const override { return identityCode; }
    std::string KeyOfAsset(CharacterAssetType type) const;  // empty when it has none
    DESCRIBE(CharacterArt, Record, identityCode, avatarReference, halfLengthPhotoReference, fullBodyPhotoReference,
             skeletalPrefabReference)
};

// ---- Who a player can be

struct CharacterConfigSO : CharacterArt {
    int32_t id = 0;
    std::string characterName, nameKey, descKey;  // Chinese, and the keys of their translations
    CharacterBackground background = CharacterBackground::unemployed;
    Sex sex = Sex::male;
    std::shared_ptr<const CharacterConfigSO> suitVariantConfig;  // see PlayerSkinResolver

    static const CharacterConfigSO* Of(std::string_view identityCode);  // none while the catalogs are missing, too
    const std::string& DisplayName() const override { return characterName.empty() ? identityCode : characterName; }
    DESCRIBE(CharacterConfigSO, CharacterArt, id, characterName, nameKey, descKey, background, sex, suitVariantConfig)
};

struct CharacterGroup {
    CharacterBackground background = CharacterBackground::unemployed;
    std::vector<const CharacterConfigSO*> characterConfigs;
};

struct CharacterManagerSO : ICharacterCatalog {
    std::vector<CharacterConfigSO> characterConfigList;

    // The first of two with one id or code counts.
    const CharacterConfigSO* TryGetCharacterByIdentityCode(std::string_view identityCode) const;
    const CharacterConfigSO* TryGetCharacterConfig(int32_t id) const;
    std::vector<CharacterGroup> CharacterGroups() const;  // in the order in which their backgrounds first occur
    std::vector<const ICharacterRef*> EnumerateAll() const override;

    void OnLoaded() const;
    DESCRIBE(CharacterManagerSO, Record, characterConfigList)

private:
    bool OwnsItsId(const CharacterConfigSO& config) const { return TryGetCharacterConfig(config.id) == &config; }
};

// Players wear their suit while their life timer runs.
class UserData;
namespace PlayerSkinResolver {
bool IsSuitActive(const UserData* userData);
const CharacterConfigSO* Resolve(const CharacterConfigSO* config, const UserData* userData);  // the one to show
const CharacterConfigSO* LookOf(const UserData* player);  // this player's character as it is to be shown, if any
}  // namespace PlayerSkinResolver

// ---- Whom a player can meet

struct NpcConfigSO : CharacterArt {
    std::string npcName;  // Chinese, and the key of its translation
    CharacterClass characterClass = CharacterClass::None;
    std::shared_ptr<const NpcConfigSO> downlineVariant;  // shown instead while in the team
    AssetReference<Template> scenePrefabReference;       // stands in a place of the town

    static const NpcConfigSO* Of(std::string_view identityCode);  // none while the catalogs are missing, too
    const std::string& DisplayName() const override { return npcName.empty() ? identityCode : npcName; }
    DESCRIBE(NpcConfigSO, CharacterArt, npcName, characterClass, downlineVariant, scenePrefabReference)
};

struct NpcCatalogConfigSO : ICharacterCatalog {
    std::vector<NpcConfigSO> npcList;

    const NpcConfigSO* TryGetNpcByIdentityCode(std::string_view identityCode) const;
    std::vector<const ICharacterRef*> EnumerateAll() const override;
    DESCRIBE(NpcCatalogConfigSO, Record, npcList)
};

// What stands in for anybody whose own art cannot be had. All of it is packaged.
struct CharacterFallbackAssetsSO {
    static constexpr const char* ResourcesPath = "CharacterFallbackAssetsSO";
    std::string fallbackAvatar, fallbackHalfLengthPhoto, fallbackFullBodyPhoto;  // names of sprites
    std::string fallbackSkeletalPrefab;                                          // the name of a screen part
    DESCRIBE(CharacterFallbackAssetsSO, Record, fallbackAvatar, fallbackHalfLengthPhoto, fallbackFullBodyPhoto,
             fallbackSkeletalPrefab)
};

}  // namespace MainGame
