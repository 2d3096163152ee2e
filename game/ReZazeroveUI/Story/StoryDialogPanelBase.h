#pragma once
#include <string>
#include <vector>

#include "ReZazerove/Contracts/IStoryModule.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace ReZazerove {

class ILocalizationModule;

// A screen that shows a story. It hears of every line, choice and end for as long as it exists, and leads the story on.
class StoryDialogPanelBase : public BasePanel {
public:
    // Before the panel is first shown; otherwise it takes the registered modules.
    void Configure(IStoryModule* story, ILocalizationModule* localization, const std::string& packKey);

    // While a story's backgrounds keep the player waiting. Progress runs from 0 to 1.
    virtual void ShowLoadingProgress() {}
    virtual void SetLoadingProgress(float) {}
    virtual void HideLoadingProgress() {}
    DESCRIBE(StoryDialogPanelBase, BasePanel)

protected:
    void InitializePanelExtensions() override;

    // Where a line leads straight to choices or to the end, these are told first.
    virtual void OnLinePresented(const StoryLinePresentedSignal&) {}
    virtual void OnChoicesPresented(const StoryChoicesPresentedSignal&) {}
    virtual void OnStoryEnded(const StoryEndedSignal&) {}

    // The next line, or the end that waits for one more tap. Nothing while the story waits for a choice.
    void AdvanceStory();
    // One of CurrentChoices, which are gone then: a second finger cannot decide the branch that comes next.
    void ChooseChoice(int index);

    IStoryModule* StoryModule() const { return story.Get(); }
    ILocalizationModule* LocalizationModule() const { return localization; }
    const std::string& LocalizationPackKey() const { return packKey; }
    std::vector<StoryChoice> CurrentChoices;  // those on screen; the panel puts them here when it shows them

private:
    Ref<IStoryModule> story;
    ILocalizationModule* localization = nullptr;  // lives as long as the application
    std::string packKey;
};

}  // namespace ReZazerove
