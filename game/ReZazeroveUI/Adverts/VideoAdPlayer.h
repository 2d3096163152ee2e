#pragma once
#include "ReZazeroveUI/Platform/PlatformBridge.h"

namespace ReZazerove {

// Shows a film of the game's own in its window, one at a time. Set as the platform bridge's player at the start.
class VideoAdPlayer : public IVideoAdPlayer {
public:
    static constexpr const char* AdPanelKey = "MiniGameAdPopupWindow";
    static constexpr double ReadyTimeout = 15;  // seconds for the window itself to be there
    void Play(const std::string& videoId, std::function<void(bool)> onFinished) override;
};

}  // namespace ReZazerove
