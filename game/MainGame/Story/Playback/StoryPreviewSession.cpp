/*
 * Finds a story by its title in the known folders, makes an alias from the place where it was
 * found, and remembers the one preview under way for the whole application. Resolving leaves that
 * memory alone, so it can come before Begin; End empties it.
 */
#include "MainGame/Story/Playback/StoryPreviewSession.h"

#include "GameBootstrap/StoryAssetProvider.h"
#include "assets/Assets.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {

using namespace ReZazerove;

namespace {

bool TryLoad(const std::string& resourcesPath) {
    auto& assets = Application::Current().Service<Assets>();
    const auto text = assets.Has(resourcesPath) ? assets.Load<std::string>(resourcesPath) : nullptr;
    // An empty text counts as not found, and the search goes on.
    return text && !text->empty();
}

}  // namespace

StoryPreviewSession& StoryPreviewSession::Current() {
    return Application::Current().Service<StoryPreviewSession>();
}

StoryPreviewSession::Resolved StoryPreviewSession::TryResolvePreviewId(std::string_view storyId) {
    Resolved resolved;
    const std::string id(Trim(storyId));
    if (id.empty()) return resolved;
    const std::vector<std::string> folders = StoryAssetProvider::AllFolders();
    // The last folder must be the root and a prefix of the others, since the alias is what follows
    // it: with root "Stories/", a title "A" found in "Stories/Main/" becomes "Main/A". An id with
    // a slash is tried under the root alone.
    const std::string& root = folders.back();
    for (const std::string& folder : id.find('/') == id.npos ? folders : std::vector{root}) {
        resolved.triedPaths += (resolved.triedPaths.empty() ? "" : " | ") + folder + id;
        if (!TryLoad(folder + id)) continue;
        resolved.previewId = folder.substr(root.size()) + id;
        break;
    }
    return resolved;
}

void StoryPreviewSession::Begin(const std::string& real, const std::string& preview) {
    isActive = true;
    realStoryId = real;
    previewStoryId = preview;
    Log::Info("[StoryPreviewSession] 预览会话开始 realId={} previewId={}", real, preview);
}

void StoryPreviewSession::End(std::string_view reason) {
    if (!isActive) return;
    Log::Info("[StoryPreviewSession] 预览会话结束 reason={} realId={} previewId={}", reason, realStoryId,
              previewStoryId);
    *this = {};
}

}  // namespace MainGame
