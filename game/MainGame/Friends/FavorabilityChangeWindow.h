#pragma once
#include <string>
#include <string_view>

#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Label;
}

namespace MainGame {

struct FavorabilityChangeParam {
    std::string FriendName;
    std::string MetricField;  // "affection", "trust" or "intimacy"
    int32_t Delta = 0;
};

// Says for a moment by how much somebody's feelings have changed. It takes no taps.
class FavorabilityChangeWindow : public BasePanel {
public:
    static std::string FormatMetricField(std::string_view field);  // in the player's language
    static std::string FormatDelta(int32_t delta);                 // "+0", "-2"

    DESCRIBE(FavorabilityChangeWindow, BasePanel, autoCloseDelay, txt)

protected:
    void OnEnter() override;

private:
    Task CloseLater();

    float autoCloseDelay = 1.5f;
    Ref<Label> txt;
};

}  // namespace MainGame
