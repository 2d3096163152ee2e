/*
 * Turns a character's art entries into asset keys and loads them through one set of held handles,
 * while figures placed in the scene go through a second holder. The typed loaders come down to
 * LoadAssetAsync in the header, which checks for the key before it loads, so that the trace can
 * tell a hit from a new load. A null character becomes an empty reference on the way, so callers
 * need no check of their own. Release by key touches the loaded handles alone; ReleaseAll empties
 * both holders.
 */
#include "MainGame/Common/People/CharacterAssetLoader.h"

#include <fmt/format.h>

#include "core/Application.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Format.h"
#include "core/maths/Euler.h"

namespace MainGame {
namespace {

// Lives as a service of the application, which lets AvatarBlackDebug hand out a reference that
// callers can both read and set.
struct Tracing {
    bool on = false;
};

// The line's last value is the frame.
template <class... Values>
void Trace(std::string_view line, const Values&... values) {
    // The frame goes in after the given values, so its index in the text equals their number: with
    // one value the key is {0} and the frame {1}.
    if (CharacterAssetLoader::AvatarBlackDebug()) Log::Info(Format(line, values..., FrameNumber()));
}

// Where, how turned and how large it would be without its parent.
void PlaceInWorld(Node& node) {
    // The lengths of the matrix's first three columns are the parent's world scale along its axes.
    // Under a parent scaled by 2, a node of scale 1 ends up with 0.5 and looks as large as it
    // would alone.
    const glm::mat4& space = node.Parent()->ToWorld();
    const glm::vec3 scale(glm::length(space[0]), glm::length(space[1]), glm::length(space[2]));
    node.SetWorldPosition(node.Position());
    // The parent's world rotation is undone first: under a parent turned by 90 degrees, a node
    // that wants 30 about the same axis gets -60.
    node.SetRotation(glm::inverse(WorldRotation(node.Parent())) * node.Rotation());
    node.SetScale(node.Scale() / scale);
}

void ReportFailure(const Operation& load, std::string_view typeName) {
    Log::Warning("CharacterAssetLoader: 资源加载失败，类型 {}，Key={}", typeName, load.Key());
}

}  // namespace

CharacterAssetLoader::CharacterAssetLoader()
    : loadedHandles(ReportFailure),
      instantiatedHandles({.failed = "CharacterAssetLoader: 实例化失败 status={0}，Key={1}"}) {}

bool& CharacterAssetLoader::AvatarBlackDebug() {
    return Application::Current().Service<Tracing>().on;
}

AssetHandle<Sprite> CharacterAssetLoader::LoadAvatarAsync(const CharacterArt* config) {
    return LoadAssetAsync(GetAssetReference<Sprite>(config, CharacterAssetType::Avatar));
}

AssetHandle<Sprite> CharacterAssetLoader::LoadHalfLengthPhotoAsync(const CharacterArt* config) {
    return LoadAssetAsync(GetAssetReference<Sprite>(config, CharacterAssetType::HalfLengthPhoto));
}

AssetHandle<Sprite> CharacterAssetLoader::LoadFullBodyPhotoAsync(const CharacterArt* config) {
    return LoadAssetAsync(GetAssetReference<Sprite>(config, CharacterAssetType::FullBodyPhoto));
}

AssetHandle<Template> CharacterAssetLoader::LoadSkeletalPrefabAsync(const CharacterArt* config) {
    return LoadAssetAsync(GetAssetReference<Template>(config, CharacterAssetType::SkeletalPrefab));
}

AssetHandle<Template> CharacterAssetLoader::LoadScenePrefabAsync(const NpcConfigSO* config) {
    return config ? LoadAssetAsync(config->scenePrefabReference) : AssetHandle<Template>();
}

InstanceTicket CharacterAssetLoader::InstantiateAsync(const AssetReference<Template>& reference, Node& parent,
                                                      bool worldPositionStays) {
    // Without a key the ticket stays empty and nothing is put below the parent.
    if (!reference.HasValidKey()) return {};
    // The flag is captured by value because the callback may run after this call has returned.
    const auto place = [worldPositionStays](const InstanceTicket& ticket) {
        if (worldPositionStays) PlaceInWorld(*ticket.Result());
    };
    return instantiatedHandles.InstantiateAsync(reference, parent, {&instantiatedHandles, place});
}

InstanceTicket CharacterAssetLoader::InstantiateSkeletalPrefabAsync(const CharacterArt* config, Node& parent,
                                                                    bool worldPositionStays) {
    return InstantiateAsync(GetAssetReference<Template>(config, CharacterAssetType::SkeletalPrefab), parent,
                            worldPositionStays);
}

void CharacterAssetLoader::Release(const std::string& key) {
    // The test compares the key and not the type. The trace sits inside it, so a key that matches
    // no handle leaves no line in the log.
    loadedHandles.ReleaseIf([&](const Operation& load) {
        if (load.Key() == key) Trace("[头像Debug] CharacterAssetLoader.Release: key={0}, frame={1}", key);
        return load.Key() == key;
    });
}

void CharacterAssetLoader::Release(const CharacterArt* config, CharacterAssetType type) {
    if (config) Release(config->KeyOfAsset(type));
}

void CharacterAssetLoader::ReleaseAll() {
    // The keys are taken before the release, as the trace lists them and afterwards there would be
    // none to list.
    const std::vector<std::string> keys = loadedHandles.Keys();
    Trace("[头像Debug] CharacterAssetLoader.ReleaseAll: handleCount={0}, keys=[{1}], frame={2}", keys.size(),
          fmt::format("{}", fmt::join(keys, ",")));
    loadedHandles.ReleaseAll();
    instantiatedHandles.ReleaseAll();
}

void CharacterAssetLoader::TraceHit(const Operation& load, std::string_view typeName) {
    Trace("[头像Debug] LoadAssetAsync 缓存命中: key={0}, type={1}, IsDone={2}, Status={3}, frame={4}", load.Key(),
          typeName, load.Done(), EnumName(load.Status()));
}

// An empty reference gives a handle that is not valid, and such a load is left out of the trace.
void CharacterAssetLoader::TraceLoad(const Operation& load, std::string_view typeName) {
    if (load.Valid())
        Trace("[头像Debug] LoadAssetAsync 新加载: key={0}, type={1}, 订阅时IsDone={2}, frame={3}", load.Key(), typeName,
              load.Done());
}

}  // namespace MainGame
