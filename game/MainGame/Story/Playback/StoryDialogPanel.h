#pragma once
#include <optional>

#include "MainGame/Story/Playback/Bystanders.h"
#include "MainGame/Story/Playback/ItemShowcase.h"
#include "MainGame/Story/Playback/StoryBackdrop.h"
#include "MainGame/Story/Playback/StoryChoices.h"
#include "MainGame/Story/Playback/StoryClickGate.h"
#include "MainGame/Story/Playback/StoryPortraits.h"
#include "ReZazeroveUI/Story/StoryDialogPanelBase.h"
#include "ReZazeroveUI/Story/TypewriterPlayer.h"

namespace MainGame {

// The screen in which a story plays, a line for each tap. The playback controller opens it; it closes itself at the
// story's end.
class StoryDialogPanel : public StoryDialogPanelBase {
public:
    static constexpr const char *PREF_KEY_SELECTION_GUIDE = "StorySelectionGuideDone",
                                *SELECTION_ANCHOR_ID = "story.selection";
    static constexpr float HideConvFadeOutDuration = 0.2f, HideConvFadeInDuration = 0.5f;

    void HandleContinueClicked();  // shows the rest of the line, or the next one
    using StoryDialogPanelBase::AdvanceStory;
    bool IsTyping() const { return typewriter.IsTyping(); }
    Label& DialogueText() const { return *dialogueText; }
    // The background that hides all below; none for a talk over a page.
    const Node* Place() const;
    bool IsWhole() const;  // its first line is there, with all pictures
    bool IsInputGated() const { return gate.IsResourceGated() || isHideConversationActive; }

    void ShowLoadingProgress() override;
    void SetLoadingProgress(float progress) override;
    void HideLoadingProgress() override;

    DESCRIBE(StoryDialogPanel, StoryDialogPanelBase, dialogueText, speakerNameText, contentGroup, shade, bgSlot,
             portraits, showcase, choices, loadingMask, loadingFillImage, typewriterCharsPerSecond,
             clickCooldownSeconds, gate, HandleContinueClicked)

protected:
    void OnStart() override;
    void OnEnter() override;
    Tween PlayCustomExitAnimation(Callback onComplete) override;
    void OnExit() override;
    void OnUpdate() override;
    void OnLateUpdate() override;
    void OnDisabled() override;

    void OnLinePresented(const StoryLinePresentedSignal& signal) override;
    void OnChoicesPresented(const StoryChoicesPresentedSignal& signal) override;
    void OnStoryEnded(const StoryEndedSignal& signal) override;

private:
    bool IsCurrent(const std::string& storyId) const;
    void ClearVisualState();
    Task TellOnceDoorIsOpen(StoryLinePresentedSignal signal);
    void TellLine(const StoryLinePresentedSignal& signal);
    int WriteText(const std::string& text, bool isContinue);
    void ShowSpeakerName(const StorySpeaker& speaker);
    void UpdateBackground(StoryLineRules::Tags tags);

    void StartHideConversation(float seconds);
    Task HideConversationRoutine();
    Tween FadeConversation(float alpha, float seconds);
    void AbortHideConversation();

    Task DeferChoicesRoutine(std::vector<StoryChoice> choices);
    void DropChoices();

    // For the trace.
    void LogLine(const StorySpeaker& speaker, std::string_view text, bool isContinue, bool isHidden) const;
    void LogTextState(std::string_view context) const;
    void LogSpeaker(const StorySpeaker& speaker, std::string_view name) const;
    void LogTapKeptAway() const;
    void LogWaitForPictures() const;

    Ref<Label> dialogueText;
    Ref<Plate> speakerNameText;
    Ref<Node> loadingMask;
    Ref<CanvasGroup> contentGroup, shade;
    Ref<StoryBackdrop> bgSlot;
    Ref<StoryPortraits> portraits;
    Ref<ItemShowcase> showcase;
    Ref<StoryChoices> choices;
    Ref<Image> loadingFillImage;
    float typewriterCharsPerSecond = 20;
    float clickCooldownSeconds = 0.15f;  // two fingers must not both finish a line and leave it
    StoryClickGate gate;

    Bystanders bystanders;
    TypewriterPlayer typewriter{*this};
    std::string storyId;  // of this visit
    double nextClickAllowedTime = 0;
    bool hasShownFirstLine = false, isHideConversationActive = false, isSelectionGuideEligible = false;
    bool isSomebodyNew = false;         // before whom the people on the page below step back
    std::optional<float> stageSeconds;  // of a stage line that is still to be played
    TaskHandle opening, hideRoutine, pendingChoicesRoutine;
};

}  // namespace MainGame
