#pragma once
#include <string>

#include "ReZazeroveUI/Panels/UIManager.h"

namespace ReZazerove {

// A short message that rises into view, stays a moment and rises away. A new one replaces the old one at once.
struct ToastManager {
    static void ShowToast(const std::string& message, float width = 600, float height = 140, float showTime = 2);
    // The system's own kind; the duration is in milliseconds.
    static void ShowPlatformToast(const std::string& message, const std::string& type = "message",
                                  int duration = 2000) {
        UIManager::ShowPlatformToast(message, type, duration);
    }
};

// Draws them, with one toast that it keeps.
class RichTextToastService : public IToastService {
public:
    void ShowToast(const std::string& message, float width, float height, float showTime) override;

private:
    static Task Play(Ref<Node> toast, float showTime);
    Ref<Node> toast;
    TaskHandle running;
};

}  // namespace ReZazerove
