/*
 * Turns the ids in a story's global tags into loads and measures how far these have come. ParseIds
 * reads the ids and Distinct drops repeats; backgrounds then go through ResolveAddress and
 * LoadAsync, speakers through the character asset loader. Valid loads are listed in
 * pendingHandles, from which Progress is computed. StoryBgAssetLoader separately keeps the
 * instances it created, so that its destructor can release those still left.
 */
#include "MainGame/Story/Playback/StoryAssets.h"

#include <algorithm>
#include <set>

#include "MainGame/Common/People/CharacterAssetLoader.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazerove/Story/StorySystemSettingsSO.h"
#include "assets/Catalog.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {
namespace {

// "bg:a, b" and "bg:c" give a, b and c.
std::vector<std::string> ParseIds(StoryAssetPreloader::Tags globalTags, const std::string& key) {
    // The separator below is a view into this string, which must therefore stay a named local.
    // Only its first character separates.
    const std::string prefix = key + ":", separators = StorySystemSettingsSO::OrDefaults()->Separator();
    const std::string_view separator = FirstCharacters(separators, 1);
    std::vector<std::string> ids;
    for (const std::string& tag : globalTags) {
        if (!Trim(tag).starts_with(prefix)) continue;
        // With a comma, "a, b" first gives "a" and loses 2 of its 4 bytes; " b" is then trimmed to
        // "b". No separator follows the last piece, so min cuts 3 down to the 2 bytes left, as
        // remove_prefix must not pass the end.
        for (std::string_view rest = Trim(tag).substr(prefix.size()); !rest.empty();) {
            const std::string_view piece = rest.substr(0, rest.find(separator));
            if (!IsBlank(piece)) ids.emplace_back(Trim(piece));
            rest.remove_prefix(std::min(rest.size(), piece.size() + separator.size()));
        }
    }
    return ids;
}

// Keeps the first of each id, in the order given.
std::vector<std::string> Distinct(std::span<const std::string> ids) {
    std::vector<std::string> once;
    for (const std::string& id : ids)
        if (!id.empty() && std::ranges::count(once, id) == 0) once.push_back(id);
    return once;
}

}  // namespace

// ---- Backgrounds

std::string StoryBgAssetLoader::ResolveAddress(const std::string& bgId, const std::string& packKey) {
    const auto settings = StorySystemSettingsSO::OrDefaults();
    const StoryBackgroundDefinition* known = packKey.empty() ? nullptr : settings->TryGetBg(bgId);
    return known && !known->address.empty() ? known->address : bgId;
}

AssetHandle<Template> StoryBgAssetLoader::LoadAsync(const std::string& address) {
    return address.empty() ? AssetHandle<Template>()
                           : Application::Current().Service<Catalog>().Load<Template>(address);
}

InstanceHandle StoryBgAssetLoader::InstantiateAsync(const std::string& address, Node& parent) {
    if (address.empty()) return {};
    const InstanceHandle handle = Application::Current().Service<Catalog>().Instantiate(address, parent);
    handle.WhenDone({this, &StoryBgAssetLoader::OnInstantiated});
    return instantiatedHandles.emplace_back(handle);
}

void StoryBgAssetLoader::OnInstantiated(const Operation& creation) {
    if (creation.Succeeded()) return;
    Log::Warning("[StoryBgAssetLoader] 背景实例化失败: address={} status={}", creation.Key(),
                 EnumName(creation.Status()));
    std::erase(instantiatedHandles, creation);
}

void StoryBgAssetLoader::ReleaseInstance(InstanceHandle handle) {
    // It has to leave the list, or the destructor would release it again.
    std::erase(instantiatedHandles, handle);
    handle.Release();
}

StoryBgAssetLoader::~StoryBgAssetLoader() {
    for (InstanceHandle& handle : instantiatedHandles) handle.Release();
}

// ---- Loading ahead

std::vector<std::string> StoryAssetPreloader::ParseCastIds(Tags globalTags) {
    return ParseIds(globalTags, StorySystemSettingsSO::OrDefaults()->CastKey());
}

std::vector<std::string> StoryAssetPreloader::ParseBgIds(Tags globalTags) {
    return ParseIds(globalTags, StorySystemSettingsSO::OrDefaults()->BgKey());
}

void StoryAssetPreloader::PreloadBackgrounds(Tags globalTags, const std::string& packKey) {
    const std::vector<std::string> ids = Distinct(ParseBgIds(globalTags));
    if (ids.empty()) return Log::Info("[StoryAssetPreloader] 无 bg tag 需要预加载");
    for (const std::string& id : ids) {
        const std::string address = StoryBgAssetLoader::ResolveAddress(id, packKey);
        // The tracked copy of the handle counts for progress; the one in backgroundHandles is what
        // ReleaseAll releases.
        Track(backgroundHandles.emplace_back(StoryBgAssetLoader::LoadAsync(address)));
        Log::Info("[StoryAssetPreloader] 背景预加载: id={}, addr={}", id, address);
    }
    Log::Info("[StoryAssetPreloader] 背景预加载完成: 触发 {} 个加载", ids.size());
}

std::vector<const CharacterConfigSO*> StoryAssetPreloader::Preload(std::span<const std::string> identityCodes) {
    std::vector<const CharacterConfigSO*> players;
    for (const std::string& id : Distinct(identityCodes))
        if (const CharacterConfigSO* player = PreloadSpeaker(id)) players.push_back(player);
    return players;
}

const CharacterConfigSO* StoryAssetPreloader::PreloadSpeaker(const std::string& id) {
    // Distinct has dropped empty ids, so an empty code can only come from "self".
    const std::string code = id == "self" ? UserDataService::Current().IdentityCode() : id;
    if (code.empty())
        return Log::Info("[StoryAssetPreloader] cast id 'self' 映射玩家 identityCode 为空（未登录？），跳过预加载"),
               nullptr;

    // Player characters are tried first and get an avatar and a half-length photo, an NPC only the
    // photo. NPCs return null, so Preload leaves them out of its result though their loads are
    // tracked.
    if (const auto* player = CharacterConfigSO::Of(code)) {
        Track(characterAssetLoader.LoadAvatarAsync(player));
        Track(characterAssetLoader.LoadHalfLengthPhotoAsync(player));
        return player;
    }
    if (const auto* npc = NpcConfigSO::Of(code))
        Track(characterAssetLoader.LoadHalfLengthPhotoAsync(npc));
    else if (IsPortraitlessSpeakerId(id))
        Log::Info("[StoryAssetPreloader] cast id '{}' 为无立绘特殊 speaker（sys/alpha/npc），跳过预加载", id);
    else
        Log::Warning("[StoryAssetPreloader] 未找到 id='{}' 对应主角/NPC 配置，跳过预加载", code);
    return nullptr;
}

void StoryAssetPreloader::Track(const Operation& handle) {
    // An invalid handle, as for an empty address, stands for no load and must not count.
    if (handle.Valid()) pendingHandles.push_back(handle);
}

// A handle that is no longer valid counts as done, or the share could never reach 1. With 3 of 4
// done it is 0.75; all done gives exactly 1, on which AllDone relies, and so does an empty list.
float StoryAssetPreloader::Progress() const {
    const auto done =
        std::ranges::count_if(pendingHandles, [](const Operation& it) { return !it.Valid() || it.Done(); });
    return pendingHandles.empty() ? 1 : static_cast<float>(done) / static_cast<float>(pendingHandles.size());
}

void StoryAssetPreloader::ReleaseAll() {
    // The exchange empties the list, so a second call, as from the destructor, releases nothing
    // twice.
    for (const Operation& handle : std::exchange(backgroundHandles, {})) StoryBgAssetLoader::Release(handle);
    pendingHandles.clear();
}

}  // namespace MainGame
