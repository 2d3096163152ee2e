#pragma once
#include <string>

#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "ReZazerove/ConfigRegistry.h"
#include "core/Component.h"

namespace engine {
class Image;
class Label;
}  // namespace engine

namespace MainGame {

// Shows somebody by code: a face, a picture or a moving figure. Art that is missing gives way to the next simpler kind
// and at last to a stand-in; a load that comes late never replaces a newer request, so cells may be reused at once.
//
//     <Portrait width="120" height="126" CharacterDisplay.displayType="Avatar"/>          shows in the ring
//     <CharacterDisplay fallbackImage="photo" skeletalSlot="slot" nameText="name" displayType="SkeletalPrefab">
//       <Image name="photo" fit="contain"/> <Node name="slot" anchor="fill"/> <Label name="name"/>
//
// With a Portrait on its node it needs no `fallbackImage`. An image that is round or has a `fit` keeps its size; any
// other takes that of the picture.
class CharacterDisplay : public Component {
public:
    static constexpr bool HasRectangle = true;

    // `status` is that of the relation: a member of the team (2) may have a look of its own.
    void SetNpc(const std::string& identityCode) { SetNpc(identityCode, displayType); }
    void SetNpc(const std::string& identityCode, CharacterAssetType type, int32_t status = 0);
    // One of the players' characters, dressed as the present player is.
    void SetCharacter(const std::string& identityCode) { SetCharacter(identityCode, displayType); }
    void SetCharacter(const std::string& identityCode, CharacterAssetType type);

    void SetSprite(const AssetPtr<Sprite>& sprite);
    void SetSkeletal(const AssetPtr<Template>& figure);
    void SetDisplayName(std::string_view name);
    void ShowPrefabFallback();  // the picture that the screen file gave it

    void Clear();       // shows nothing, also of what still loads
    void ReleaseAll();  // and gives back what it has loaded

    Node* SkeletalInstance() const { return currentSkeletalInstance.Get(); }
    const std::string& DebugLastCode() const { return lastCode; }
    static AssetReference<Sprite> GetSpriteReference(const CharacterArt* config, CharacterAssetType type);

    DESCRIBE(CharacterDisplay, Component, fallbackImage, skeletalSlot, nameText, displayType, npcCatalog,
             characterManager)

protected:
    // Those who override these call them too.
    void OnBuilt() override;
    void OnDestroyed() override { ReleaseAll(); }
    virtual void ApplyDisplayName(const CharacterArt& config);

    void LoadAsset(const CharacterArt& config, CharacterAssetType type);

    Ref<Image> fallbackImage;  // shows every picture, not only the stand-ins
    Ref<Node> skeletalSlot;
    Ref<Label> nameText;
    CharacterAssetType displayType = CharacterAssetType::HalfLengthPhoto;

private:
    void PrepareForNewAsset();
    void LoadSprite(const CharacterArt& config, CharacterAssetType type);
    void LoadSkeletal(const CharacterArt& config);
    void WhenLoaded(const Operation& load, std::function<void()> show);
    void ApplySprite(const AssetPtr<Sprite>& sprite);
    void ApplySkeletal(const Template& figure);
    void ShowStandIn(CharacterAssetType type);
    void HideImage();
    void Trace(std::string_view step) const;

    ConfigLink<NpcCatalogConfigSO> npcCatalog;  // none: those of the service container
    ConfigLink<CharacterManagerSO> characterManager;
    CharacterAssetLoader assetLoader;
    Ref<Node> currentSkeletalInstance;
    AssetPtr<Sprite> prefabFallbackSprite;
    std::string lastCode;
    int32_t requestVersion = 0;
};

// Shows whom it was assigned, else anybody from its pool, anew each time that it appears.
class RandomCharacterDisplay : public CharacterDisplay {
public:
    void SetRandomPool(const NpcCatalogConfigSO* catalog);  // which must outlive it, as all catalogs do
    void SetAssignedNpc(const std::string& identityCode);
    const std::string& AssignedNpcCode() const { return assignedNpcCode; }
    bool CanDisplay(const NpcConfigSO* npc) const;

    DESCRIBE(RandomCharacterDisplay, CharacterDisplay, randomPoolCatalog, assignedNpcCode)

protected:
    void OnBuilt() override;
    void OnEnabled() override { Roll(); }

private:
    void Roll();

    ConfigLink<NpcCatalogConfigSO> randomPoolCatalog;
    const NpcCatalogConfigSO* pool = nullptr;
    std::vector<const NpcConfigSO*> randomCandidates;
    std::string assignedNpcCode;
};

}  // namespace MainGame
