#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "core/Event.h"

namespace MainGame {

// Points at one anchor until it is tapped or goes away. It forces nothing, and there is one at a time.
class SingleClickGuide : public Object {
public:
    static SingleClickGuide& Current();
    SingleClickGuide();

    // Exactly one of the two is called, once: `onCancelled` also when it refuses, and is false.
    bool Show(const std::string& anchorId, const std::string& hintKey = {}, Delegate<void()> onArrived = {},
              Delegate<void()> onCancelled = {});
    void Cancel(std::string_view reason) { Finish(reason, false); }
    bool IsRunning() const { return !currentAnchorId.empty(); }

private:
    void ShowTip();
    void OnAnchorClicked(const std::string& anchorId);
    void OnAnchorUnregistered(const std::string& anchorId);
    void Finish(std::string_view reason, bool success);

    std::string currentAnchorId, currentHintKey;
    Delegate<void()> onArrived, onCancelled;
};

}  // namespace MainGame
