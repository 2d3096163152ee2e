#pragma once
#include "ReZazerove/SettingModule.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Toggle.h"

namespace ReZazerove {

// Sound and vibration follow the player's settings from now on.
void FollowSettings(ISettingModule& settings);

// The settings: four switches, the language, a way to the feedback screen. What the player changes takes effect at once
// and is saved when the panel closes. Parts that a layout leaves out are missed by nobody.
class SettingPanel : public BasePanel {
public:
    Ref<Toggle> musicOption, soundOption, vibrationOption, showIconOption;
    bool enableLanguageSetting = false;
    Ref<Label> languageLabel;

    void Click_ResetSettings();
    void Click_PreviousLanguage() { StepLanguage(-1); }
    void Click_NextLanguage() { StepLanguage(1); }
    void Click_OpenFeedback();
    DESCRIBE(SettingPanel, BasePanel, musicOption, soundOption, vibrationOption, showIconOption, enableLanguageSetting,
             languageLabel, Click_ResetSettings, Click_PreviousLanguage, Click_NextLanguage, Click_OpenFeedback)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;
    void OnLocalizationChanged() override;

private:
    void ShowSettings();
    void ShowLanguage();
    void StepLanguage(int step);
    std::pair<Toggle*, ConfigType> Options(size_t index) const;
};

}  // namespace ReZazerove
