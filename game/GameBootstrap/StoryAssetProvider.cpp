/*
 * Puts each folder prefix before the story's title and asks the assets for that name, in the order
 * of the list. The first text that is not empty ends the search; a miss is logged with the names
 * tried.
 */
#include "GameBootstrap/StoryAssetProvider.h"

#include "assets/Assets.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

StoryAssetProvider::StoryAssetProvider(std::vector<std::string> prefixes) : searchPrefixes(std::move(prefixes)) {
    if (searchPrefixes.empty()) searchPrefixes = {"stories/rir/"};
}

std::vector<std::string> StoryAssetProvider::AllFolders() {
    std::vector<std::string> folders;
    for (const char* owner : {"rir", "vad", "雷天成", "姜民宇", "林纯伊", "苏可欣", "陆肖", "顾德全", "魏大同", "胶囊",
                              "规则剧情", "游戏初始引导"})
        folders.push_back(std::string("stories/") + owner + "/");
    // Stands last, so a story in an owner's folder is found before one of the same title here.
    folders.push_back("stories/");
    return folders;
}

std::optional<std::string> StoryAssetProvider::LoadStoryAsset(const std::string& storyId) {
    if (storyId.empty()) return Log::Warning("[StoryAssetProvider] storyId 为空"), std::nullopt;
    auto& assets = Application::Current().Service<Assets>();
    std::string tried;
    for (const std::string& prefix : searchPrefixes) {
        // Has comes first, so Load is not called for a name that is missing. An empty text counts
        // as a miss.
        const auto text = assets.Has(prefix + storyId) ? assets.Load<std::string>(prefix + storyId) : nullptr;
        if (text && !text->empty()) {
            Log::Info("[StoryAssetProvider] 加载故事 '{}' 成功（前缀='{}'），文本长度={}", storyId, prefix,
                      CharacterCount(*text));
            return *text;
        }
        tried += (tried.empty() ? "'" : ", '") + prefix + storyId + "'";
    }
    Log::Warning("[StoryAssetProvider] 未找到故事资源 '{}'，已尝试: {}", storyId, tried);
    return std::nullopt;
}

}  // namespace ReZazerove
