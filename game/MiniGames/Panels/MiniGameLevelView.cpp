/*
 * Writes the current level into a localized line, and does so again when the level changes, the
 * localization is refreshed or the component is enabled.
 */
#include <string>

#include "MiniGames/MiniGames.h"
#include "ReZazeroveUI/Localization/LocalizationRefreshable.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/formats/Format.h"

namespace MiniGames {

// Names the shared level, on a label or on the plate of its node.
class MiniGameLevelView : public Component, public ILocalizationRefreshable {
public:
    void Refresh();
    // Changes the shared level, not just this view; the text follows through the change event.
    void SetLevel(int32_t level) { MiniGameLevelState::SetCurrentLevel(level); }
    void RefreshLocalization() override { Refresh(); }
    DESCRIBE(MiniGameLevelView, Component, levelText)

protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    Ref<Label> levelText;
};

void MiniGameLevelView::OnEnabled() {
    MiniGameLevelState::CurrentLevelChanged().AddOnce({this, &MiniGameLevelView::Refresh});
    // Changes made while disabled were not heard, so the text is brought up to date here.
    Refresh();
}

void MiniGameLevelView::OnDisabled() {
    MiniGameLevelState::CurrentLevelChanged().Remove({this, &MiniGameLevelView::Refresh});
}

void MiniGameLevelView::Refresh() {
    const std::string level = MiniGameLevelState::IsKnown() ? std::to_string(MiniGameLevelState::CurrentLevel()) : "--";
    const std::string text = Fill(GetText("第{0}关"), level);
    // An assigned label wins, then a Label on this node, then a Control; with none of them the
    // text is dropped.
    if (Label* label = levelText ? levelText.Get() : node.Get<Label>())
        label->SetText(text);
    else if (auto* plate = node.Get<Control>())
        plate->SetText(text);
}

REGISTER(MiniGameLevelView)

}  // namespace MiniGames
