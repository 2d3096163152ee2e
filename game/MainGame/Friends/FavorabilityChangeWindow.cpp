/*
 * Shows one line with a name, a metric and a signed change, plays a matching sound and closes
 * after a delay.
 */
#include "MainGame/Friends/FavorabilityChangeWindow.h"

#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/formats/Format.h"

namespace MainGame {

REGISTER(FavorabilityChangeWindow)

std::string FavorabilityChangeWindow::FormatMetricField(std::string_view field) {
    // Any other field name is shown as 好感度.
    return GetText(field == "trust" ? "信任度" : field == "intimacy" ? "亲密度" : "好感度");
}

std::string FavorabilityChangeWindow::FormatDelta(int32_t delta) {
    return fmt::format("{:+}", delta);
}

void FavorabilityChangeWindow::OnEnter() {
    // Without a name the text and sound are skipped, but the window still closes itself.
    if (const auto change = GetParameter<FavorabilityChangeParam>(); !change.FriendName.empty()) {
        txt->SetText(Format(GetText("{0} {1}{2}"), change.FriendName, FormatMetricField(change.MetricField),
                            FormatDelta(change.Delta)));
        PlayUISound(change.Delta < 0 ? "refuse" : "success");
    }
    // Entering again restarts the delay instead of keeping the old one.
    StopTasks();
    Start(CloseLater());
}

Task FavorabilityChangeWindow::CloseLater() {
    co_await Seconds(autoCloseDelay, Clock::Scaled);
    ReleaseSelf();
}

}  // namespace MainGame
