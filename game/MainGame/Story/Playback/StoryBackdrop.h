#pragma once
#include "MainGame/Story/Playback/StoryAssets.h"
#include "core/Component.h"

namespace MainGame {

// The background: one at a time, and of several that are asked for in a row, the last.
class StoryBackdrop : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Show(const std::string& bgId, const std::string& packKey);  // an empty id takes it away
    void Hide();
    const std::string& CurrentBgId() const { return currentBgId; }  // shown, or on its way
    Event<StoryLoad> loadChanged;

    std::string logPrefix;
    DESCRIBE(StoryBackdrop, Component, logPrefix)

private:
    Task AwaitInstance(std::string address);

    StoryBgAssetLoader bgLoader;
    InstanceHandle instance;
    std::string currentBgId;
    TaskHandle loading;
};

}  // namespace MainGame
