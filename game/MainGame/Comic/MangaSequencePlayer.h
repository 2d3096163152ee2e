#pragma once
#include <vector>

#include "MainGame/Comic/Cutscene.h"
#include "MainGame/Comic/MangaPageHint.h"
#include "MainGame/Comic/MangaPages.h"
#include "ReZazeroveUI/Audio/AudioCatalogs.h"

namespace engine {
class Button;
}

namespace MainGame {

class MangaPageDragInput;

// Plays a comic: the children of one node are its pages, and what is on a page appears piece by piece, depth first. A
// tap or a swipe turns the page; a tap on the last one closes the comic. All in unscaled time.
//
//     revealing ──► idle ──► turning ──► revealing, or idle on a page that was read before
//                   │  └───► dragging ──► turning
//                   └──────► closing ──► closed
class MangaSequencePlayer : public Component, public IMangaSequencePresenter, public IMangaCloseTransition {
public:
    static constexpr bool HasRectangle = true;

    Ref<Node> pagesRoot;                // none: the parent of `rootGroups`, else the node "canvas"
    std::vector<Ref<Node>> rootGroups;  // pages, for comics that name these and not their parent
    Ref<Node> closeTip;                 // none: the node of that name
    Ref<Button> continueButton;         // none: the first button
    float hintDelay = 0.25f, hintFadeDuration = 0.2f;
    std::string hintSprite;        // the shape of the hint's bar
    float revealInterval = 0.12f;  // after each piece of a page
    bool autoRevealFirstGroup = true;
    PageTurnStyle pageTurnStyle = PageTurnStyle::Slide;
    float pageTurnDuration = 0.3f;
    std::string pageTurnSound;
    float dragThreshold = 0.2f;  // of the page's width: a shorter swipe springs back
    int curlSegments = 20;
    bool fadeOutOnClose = true;
    float closeFadeDuration = 0.35f;
    std::shared_ptr<const BgmTrackSO> bgmTrack;  // none: silence
    bool takeOverBgm = false;
    Ref<Node> instanceRootOverride;  // what goes at the end; none: the comic, and nothing around it
    bool destroyOnClose = true;      // off: it is only deactivated

    bool IsFinished() const override { return state == State::Closed; }
    bool CanAcceptInput() const { return Running() && state == State::Idle; }
    int CurrentIndex() const { return currentIndex; }  // -1 before the first page

    void Advance();  // what a tap does
    void BeginClose();
    void Close();  // at once

    // ---- A swipe, in pixels of the screen
    bool BeginPageDrag(glm::vec2 screenPosition);
    void DragPage(glm::vec2 screenPosition);
    void EndPageDrag();
    void CancelDrag();

    DESCRIBE(MangaSequencePlayer, Component, pagesRoot, rootGroups, closeTip, continueButton, hintDelay,
             hintFadeDuration, hintSprite, revealInterval, autoRevealFirstGroup, pageTurnStyle, pageTurnDuration,
             pageTurnSound, dragThreshold, curlSegments, fadeOutOnClose, closeFadeDuration, bgmTrack, takeOverBgm,
             instanceRootOverride, destroyOnClose, Advance, BeginClose, Close)

protected:
    void OnCreated() override;
    void OnFirstFrame() override;
    void OnEnabled() override;
    void OnDisabled() override;
    void OnDestroyed() override { music.Restore(); }

private:
    enum class State { Waiting, Idle, Revealing, Turning, Dragging, Closing, Closed };  // Waiting: for its first frame

    void FindParts();
    bool IsPage(const Node& child) const;
    Node& EndNode() const;
    void OnContinueClicked();
    void OnFocusChanged(bool focused);
    void SetInputEnabled(bool enabled);
    void Enter(State next);
    void StopDragging();

    Task ShowCurrentPage();
    Task RevealChildren(Ref<Node> parent);
    Task Turn(int target, float startOffset);
    Task FadeOutAndClose();
    void SchedulePageHint();
    void HidePageHint();
    Task ShowPageHintRoutine();

    MangaPages pages;
    MangaPageHint hint;
    CutsceneMusic music;
    Ref<MangaPageDragInput> dragInput;
    Ref<CanvasGroup> presentationFadeGroup;
    TaskHandle hintRoutine;
    int currentIndex = -1;
    State state = State::Waiting;
    bool closeTransitionReady = true;
    uint64_t firstFrameForClicks = 0;  // the release of a swipe is no tap
    float dragOrigin = 0, dragOffset = 0;
    double latestFadeEnd = 0;
};

}  // namespace MainGame
