/*
 * Links a story panel to the story module: signals bring lines, choices and the end in, while taps
 * lead the story on.
 */
#include "ReZazeroveUI/Story/StoryDialogPanelBase.h"

#include <algorithm>

namespace ReZazerove {

void StoryDialogPanelBase::Configure(IStoryModule* storyModule, ILocalizationModule* localizationModule,
                                     const std::string& key) {
    story = storyModule;
    localization = localizationModule;
    packKey = key;
}

void StoryDialogPanelBase::InitializePanelExtensions() {
    BasePanel::InitializePanelExtensions();
    // Modules given through Configure take precedence over registered ones.
    if (!story) story = ServiceContainer::Find<IStoryModule>();
    if (!localization) localization = ServiceContainer::Find<ILocalizationModule>();
    SignalBus::Subscribe(this, &StoryDialogPanelBase::OnLinePresented);
    SignalBus::Subscribe(this, &StoryDialogPanelBase::OnChoicesPresented);
    SignalBus::Subscribe(this, &StoryDialogPanelBase::OnStoryEnded);
}

void StoryDialogPanelBase::AdvanceStory() {
    if (!story) return;
    if (story->IsEndPending()) {
        story->Continue();  // publishes the end
    } else if (story->CanContinue()) {
        auto line = story->Continue();
        // The line comes back as a return value and is handed to the panel here; an empty one is
        // not shown.
        if (!line.IsEmpty()) OnLinePresented({story->CurrentStoryId(), std::move(line)});
    }
}

void StoryDialogPanelBase::ChooseChoice(int index) {
    if (!story || std::ranges::count(CurrentChoices, index, &StoryChoice::Index) == 0) return;
    // Clear before choosing: the call may lead to new choices, which clearing afterwards would
    // wipe out.
    CurrentChoices.clear();
    story->ChooseChoiceIndex(index);
}

}  // namespace ReZazerove
