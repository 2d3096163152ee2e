#pragma once
#include <string>
#include <string_view>

namespace MainGame {

// A developer's look at a story, without consequences. It plays under an alias, its folder and its title, so that
// nothing that waits for the real story stirs; and the server is not told of its end.
class StoryPreviewSession {
public:
    static StoryPreviewSession& Current();

    struct Resolved {
        std::string previewId;  // empty when there is no such story
        std::string triedPaths;
    };
    // The title may come with its folder.
    static Resolved TryResolvePreviewId(std::string_view storyId);

    void Begin(const std::string& real, const std::string& preview);
    void End(std::string_view reason);  // nothing when none is active
    bool IsActive() const { return isActive; }
    const std::string& RealStoryId() const { return realStoryId; }
    const std::string& PreviewStoryId() const { return previewStoryId; }
    // True for the story's real id, while it is looked at.
    bool IsPreviewStoryId(std::string_view storyId) const { return !realStoryId.empty() && storyId == realStoryId; }

private:
    bool isActive = false;
    std::string realStoryId, previewStoryId;
};

}  // namespace MainGame
