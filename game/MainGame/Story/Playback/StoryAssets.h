#pragma once
#include <span>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "assets/Operation.h"

namespace MainGame {
using namespace ReZazerove;

class CharacterAssetLoader;
struct CharacterConfigSO;

// How a picture's load goes, for whoever makes the player wait for it.
enum class StoryLoad { Begun, Applied, Over };  // Over: and nothing new is on the screen

// The backgrounds of stories: screens of the remote catalog, known by the ids that the story settings list.
class StoryBgAssetLoader : public Object {
public:
    // With a pack key, the address that the settings give for the id; else, and without one there, the id itself.
    static std::string ResolveAddress(const std::string& bgId, const std::string& packKey);

    // For an empty address the handles are not valid.
    static AssetHandle<Template> LoadAsync(const std::string& address);
    static void Release(Operation handle) { handle.Release(); }
    InstanceHandle InstantiateAsync(const std::string& address, Node& parent);
    void ReleaseInstance(InstanceHandle handle);
    ~StoryBgAssetLoader() override;  // the instances that are left go with it

private:
    void OnInstantiated(const Operation& creation);
    std::vector<InstanceHandle> instantiatedHandles;
};

// Loads ahead what a story names at its top, and says how far that has come. A load that fails is done, too.
class StoryAssetPreloader {
public:
    using Tags = std::span<const std::string>;
    // Portraits stay that loader's to release.
    explicit StoryAssetPreloader(CharacterAssetLoader& portraits) : characterAssetLoader(portraits) {}
    StoryAssetPreloader(const StoryAssetPreloader&) = delete;
    ~StoryAssetPreloader() { ReleaseAll(); }

    static std::vector<std::string> ParseCastIds(Tags globalTags);
    static std::vector<std::string> ParseBgIds(Tags globalTags);
    static bool IsPortraitlessSpeakerId(std::string_view id) { return id == "sys" || id == "alpha" || id == "npc"; }

    void PreloadBackgrounds(Tags globalTags, const std::string& packKey);
    // The portraits of a cast, in which "self" is the player. The result has the player characters among it.
    std::vector<const CharacterConfigSO*> Preload(std::span<const std::string> identityCodes);
    std::vector<const CharacterConfigSO*> PreloadFromGlobalTags(Tags globalTags) {
        return Preload(ParseCastIds(globalTags));
    }

    bool AllDone() const { return Progress() == 1; }
    float Progress() const;  // the share of the loads that are done
    const std::vector<Operation>& PendingHandles() const { return pendingHandles; }
    void ReleaseAll();

private:
    const CharacterConfigSO* PreloadSpeaker(const std::string& id);
    void Track(const Operation& handle);

    CharacterAssetLoader& characterAssetLoader;
    std::vector<Operation> pendingHandles, backgroundHandles;
};

}  // namespace MainGame
