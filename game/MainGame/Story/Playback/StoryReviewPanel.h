#pragma once
#include "MainGame/Story/Playback/StoryBackdrop.h"
#include "MainGame/Story/Playback/StorySpeaker.h"
#include "ReZazeroveUI/Story/StoryDialogPanelBase.h"
#include "ReZazeroveUI/Story/TypewriterPlayer.h"

namespace engine {
class ScrollView;
}

namespace MainGame {

// A story as a transcript that writes itself; the player only chooses. It is shown with a story's id or its
// StoryTriggerInfo, drives the story module itself, and reports a story that had never been played.
class StoryReviewPanel : public StoryDialogPanelBase {
public:
    static constexpr const char* PlayFailedText = "剧情播放失败，请稍后重试";
    static constexpr float CharactersPerSecond = 35, LineStaySeconds = 1.2f, NearBottomSlack = 40;

    struct BackgroundEntry {
        std::string storyId, sprite;  // in place of the story's own first background
        DESCRIBE(BackgroundEntry, Record, storyId, sprite)
    };

    void SetContext(const std::string& storyId) { Context = storyId; }
    void SetContextObject(PanelData context) override;
    DESCRIBE(StoryReviewPanel, StoryDialogPanelBase, bgSlot, bgImage, backgrounds, viewport, content, itemTemplate,
             mask, selectionsRoot, optionButtonTemplate)

protected:
    void OnEnter() override;
    void OnExit() override;
    void OnLinePresented(const StoryLinePresentedSignal& signal) override;
    void OnChoicesPresented(const StoryChoicesPresentedSignal& signal) override;
    void OnStoryEnded(const StoryEndedSignal& signal) override;

private:
    // A row's text, from a character on, that is still to be typed.
    struct PendingLine {
        Ref<Label> Dialogue;
        int From = 0;
    };

    std::string TryStart();  // why not; empty when it has begun
    bool OwnsStory() const;
    void InstallBackground();
    Task Pump();
    Task Type(PendingLine line);
    void PresentLine(const StorySpeaker& speaker, const std::string& text, bool isContinue);
    void FollowBottom();
    void ShowOptions();
    void OnOptionChosen(const StoryChoice& choice);
    void ClearOptions();

    Ref<StoryBackdrop> bgSlot;
    Ref<Image> bgImage;
    std::vector<BackgroundEntry> backgrounds;
    Ref<ScrollView> viewport;
    Ref<Node> content, mask, selectionsRoot;
    TemplateRef itemTemplate, optionButtonTemplate;

    std::string Context;
    TypewriterPlayer typewriter{*this};
    std::vector<PendingLine> pendingLines;  // the oldest first
    Ref<Node> lastRow;
    bool needReport = false;
};

}  // namespace MainGame
