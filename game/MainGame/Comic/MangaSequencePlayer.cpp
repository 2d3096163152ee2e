/*
 * Runs a comic from its first reveal to its closing. Clicks reach Advance, swipes arrive through
 * MangaPageDragInput, and both lead to Turn, which ends in ShowCurrentPage; that reveals a new
 * page panel by panel and then returns to Idle. `state` decides what is accepted, and Enter
 * changes it together with the button and the hint. Going past the last page begins the closing,
 * which waits for the host, fades out, raises Finished and removes the nodes. The work over
 * several frames runs in tasks, which disabling ends and OnEnabled takes up again.
 */
#include "MainGame/Comic/MangaSequencePlayer.h"

#include <algorithm>
#include <cmath>

#include "MainGame/Comic/MangaPageDragInput.h"
#include "MainGame/Comic/UIFadeInOut.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/widgets/Control.h"

namespace MainGame {

REGISTER(MangaSequencePlayer)

namespace {

constexpr double FadePaddingSeconds = 0.02;
constexpr double LongestWaitForHost = 10;  // seconds; a comic that never goes would lock the game
constexpr float GiveAtTheCovers = 0.2f;    // how far the page follows the finger where there is no page to turn to

const Clocks& Time() {
    return Application::Current().clocks;
}
Interface& Ui() {
    return Application::Current().Service<Interface>();
}

}  // namespace

// ---- Its life

void MangaSequencePlayer::OnCreated() {
    FindParts();
    pages.style = pageTurnStyle;
    pages.curlSegments = curlSegments;
    // The pages are gathered first, because Adopt changes the children that this loop walks over.
    if (pagesRoot) {
        std::vector<Node*> roots;
        for (Node* child : pagesRoot->Children())
            if (IsPage(*child)) roots.push_back(child);
        pages.Adopt(*pagesRoot, roots);
    }
    presentationFadeGroup = &(pagesRoot ? *pagesRoot : node).GetOrAdd<CanvasGroup>();
    if (closeTip) hint.Build(*closeTip, hintSprite);
    if (continueButton) {
        continueButton->clicked.Add({this, &MangaSequencePlayer::OnContinueClicked});
        dragInput = &continueButton->node.GetOrAdd<MangaPageDragInput>();
        dragInput->Player = this;
    } else {
        Log::Error("[MangaSequence] continueButton 未配置，无法接收漫画操作");
    }
    // Nothing can be clicked until OnFirstFrame has either shown the first page or opened the
    // input.
    SetInputEnabled(false);
    Application::Current().suspended.Add({this, &MangaSequencePlayer::CancelDrag});
    Application::Current().focusChanged.Add({this, &MangaSequencePlayer::OnFocusChanged});
}

// Fills in only what was not set. The pages' root is the parent of the first group that has one,
// and failing that the node called "canvas".
void MangaSequencePlayer::FindParts() {
    if (!closeTip) closeTip = node.FindDeep("closeTip");
    if (!continueButton) continueButton = node.InSubtree<Button>();
    for (const Ref<Node>& group : rootGroups)
        if (!pagesRoot && group) pagesRoot = group->Parent();
    if (!pagesRoot) pagesRoot = node.FindDeep("canvas");
}

// A child that holds the tip or the button is no page, or Adopt would hide them with it.
bool MangaSequencePlayer::IsPage(const Node& child) const {
    return child.HasRect() && !MangaPages::IsBackground(child) && !EqualsIgnoreCase(child.Name(), "Tip") &&
           !(closeTip && closeTip->IsBelow(child)) && !(continueButton && continueButton->node.IsBelow(child));
}

void MangaSequencePlayer::OnFirstFrame() {
    // Until here OnEnabled and OnDisabled do nothing, so the first enabling does not start a page
    // too early.
    if (state == State::Waiting) state = State::Idle;
    if (takeOverBgm && !music.TakeOver(bgmTrack)) Log::Warning("[MangaSequence] AudioManager 未就绪，跳过 BGM 接管");
    if (pages.Count() == 0) {
        Log::Error("[MangaSequence] 没有可展示的页面，按已结束收尾");
        return Close();
    }
    autoRevealFirstGroup ? Advance() : SetInputEnabled(true);
}

// Its tasks have ended by now: a turn that was under way is dropped.
void MangaSequencePlayer::OnDisabled() {
    if (state == State::Waiting || IsFinished()) return;
    HidePageHint();
    pages.FinishFades();
    // Other states can stay, since OnEnabled shows the current page afresh or resumes the closing.
    if (state == State::Dragging) state = State::Idle;
}

void MangaSequencePlayer::OnEnabled() {
    if (state == State::Waiting || IsFinished()) return;
    Start(state == State::Closing ? FadeOutAndClose() : ShowCurrentPage());
}

void MangaSequencePlayer::SetInputEnabled(bool enabled) {
    if (!continueButton) return;
    // The node stays active because MangaPageDragInput sits on it and takes being disabled for a
    // cancelled drag.
    continueButton->node.SetActive(true);
    continueButton->SetInteractable(enabled);
}

// A page that is still turning does not take the closing back.
void MangaSequencePlayer::Enter(State next) {
    if (state < State::Closing) state = next;
    // Goes by `state` and not by `next`: a page that finishes during the closing leaves the button
    // off.
    SetInputEnabled(state == State::Idle);
    SchedulePageHint();
}

// ---- Reading

void MangaSequencePlayer::OnContinueClicked() {
    if (Time().Frame() >= firstFrameForClicks) Advance();
}

void MangaSequencePlayer::Advance() {
    if (!CanAcceptInput()) return;
    // With three pages and `currentIndex` 2 there is no page 3, so the comic closes.
    if (!pages.Has(currentIndex + 1)) return BeginClose();
    // Below 0 no page has been shown yet, and the first one appears in place without a turn.
    if (currentIndex >= 0) return Start(Turn(currentIndex + 1, 0)), void();
    currentIndex = 0;
    Start(ShowCurrentPage());
}

Task MangaSequencePlayer::ShowCurrentPage() {
    pages.LayoutPages(currentIndex);
    if (pages.Has(currentIndex) && !pages.Completed(currentIndex)) {
        Enter(State::Revealing);
        latestFadeEnd = 0;
        co_await RevealChildren(&pages.Root(currentIndex));
        // Fades overlap, so only the latest end counts. If that is 12.5 and it is now 12.2, the
        // wait is 0.3 seconds and the padding.
        const double fading = latestFadeEnd - Time().Now(Clock::Unscaled);
        if (fading > 0) co_await Seconds(fading + FadePaddingSeconds);
        pages.Complete(currentIndex);
    }
    Enter(State::Idle);
}

// Goes depth first, a panel before what lies on it. `parent` and the number of children are
// checked again after each wait, as nodes can go in the meantime.
Task MangaSequencePlayer::RevealChildren(Ref<Node> parent) {
    for (size_t i = 0; parent && i < parent->Children().size(); ++i) {
        const Ref<Node> child = parent->Children()[i];
        if (MangaPages::IsBackground(*child)) continue;
        // Panels that already show cost no wait, so a reveal that was broken off goes on at the
        // first hidden one.
        if (!child->Active()) {
            child->SetActive(true);
            if (const auto* fade = child->Get<UIFadeInOut>(); fade && fade->Enabled())
                latestFadeEnd = std::max(latestFadeEnd, Time().Now(Clock::Unscaled) + fade->fadeDuration);
            if (revealInterval > 0) co_await Seconds(revealInterval);
        }
        co_await RevealChildren(child);
    }
}

// To the current page means: back to where it was, with the neighbour showing that the swipe had brought in.
Task MangaSequencePlayer::Turn(int target, float startOffset) {
    Enter(State::Turning);
    const bool springsBack = target == currentIndex;
    const int neighbour = springsBack ? currentIndex + (startOffset < 0 ? 1 : -1) : target;
    // At width 1000, turning from page 1 to 2 ends at -1000, and springing back ends at 0.
    const float endOffset = pages.PageWidth() * static_cast<float>(currentIndex - target);
    if (!springsBack && !pageTurnSound.empty()) Ui().sound(pageTurnSound);
    for (float elapsed = 0; elapsed < pageTurnDuration; elapsed += static_cast<float>(Time().Delta(Clock::Unscaled))) {
        // The cube makes the turn start fast and settle slowly: from -300 to -1000, half the time
        // already brings it to -912.5.
        const float left = 1 - elapsed / pageTurnDuration;
        pages.DisplayTurn(currentIndex, neighbour, glm::mix(endOffset, startOffset, left * left * left));
        co_await NextFrame();
    }
    // Changed only after the movement, so a turn that is dropped leaves the reader on the old
    // page. The exact final position comes from the layout in ShowCurrentPage.
    currentIndex = target;
    co_await ShowCurrentPage();
}

// ---- A swipe

bool MangaSequencePlayer::BeginPageDrag(glm::vec2 screenPosition) {
    glm::vec2 point;
    if (!CanAcceptInput() || !pages.Completed(currentIndex) || !Ui().ToLocal(*pages.Viewport(), screenPosition, point))
        return false;
    dragOrigin = point.x;
    dragOffset = 0;
    // Set directly, because Enter would switch the button off in the middle of the swipe.
    state = State::Dragging;
    HidePageHint();
    return true;
}

void MangaSequencePlayer::DragPage(glm::vec2 screenPosition) {
    glm::vec2 point;
    if (state != State::Dragging || !Ui().ToLocal(*pages.Viewport(), screenPosition, point)) return;
    dragOffset = std::clamp(point.x - dragOrigin, -pages.PageWidth(), pages.PageWidth());
    const int target = currentIndex + (dragOffset < 0 ? 1 : -1);
    // Where there is no neighbour, a pull of 300 moves the page by 60.
    if (!pages.Has(target)) dragOffset *= GiveAtTheCovers;
    pages.DisplayTurn(currentIndex, target, dragOffset);
}

void MangaSequencePlayer::EndPageDrag() {
    if (state != State::Dragging) return;
    // Leaves `dragOffset` as it is; the target and the start of the turn are worked out from it.
    StopDragging();
    const int target = currentIndex + (dragOffset < 0 ? 1 : -1);
    // At width 1000 and a threshold of 0.25 the page must have moved 250 to turn. Otherwise, or
    // with no page there, it springs back.
    const bool turns = pages.Has(target) && std::abs(dragOffset) >= pages.PageWidth() * dragThreshold;
    Start(Turn(turns ? target : currentIndex, dragOffset));
}

void MangaSequencePlayer::CancelDrag() {
    // Needed even without a drag: a finger still down from before must not start one afterwards.
    if (dragInput) dragInput->ResetGesture();
    if (state != State::Dragging) return;
    StopDragging();
    pages.LayoutPages(currentIndex);
    SchedulePageHint();
}

void MangaSequencePlayer::StopDragging() {
    state = State::Idle;
    // After a drag that ends in frame 100, clicks count again from frame 102, so that the same
    // release does not also turn a page.
    firstFrameForClicks = Time().Frame() + 2;
}

void MangaSequencePlayer::OnFocusChanged(bool focused) {
    if (!focused) CancelDrag();
}

// ---- The hint

void MangaSequencePlayer::SchedulePageHint() {
    // Stops the earlier routine, so that the delay starts over and two hints never fade at once.
    HidePageHint();
    if (CanAcceptInput() && pages.Completed(currentIndex)) hintRoutine = Start(ShowPageHintRoutine());
}

void MangaSequencePlayer::HidePageHint() {
    // Comes before hiding, or a fade under way would bring the hint back.
    hintRoutine.Stop();
    hint.Hide();
}

Task MangaSequencePlayer::ShowPageHintRoutine() {
    if (hintDelay > 0) co_await Seconds(hintDelay);
    std::string text = pages.Has(currentIndex + 1) ? GetText("左右滑动翻页") : GetText("点击任意处关闭");
    co_await hint.FadeIn(std::move(text), hintFadeDuration);
}

// ---- Closing

void MangaSequencePlayer::BeginClose() {
    if (state >= State::Closing) return;
    state = State::Closing;
    hintRoutine.Stop();
    SetInputEnabled(false);
    auto hosts = std::exchange(Closing, {});
    // Set before the hosts are called, since one of them may answer at once. With no host there is
    // nothing to wait for.
    closeTransitionReady = hosts.Count() == 0;
    // The hosts share one flag, so the first answer is enough.
    hosts({this, [this] { closeTransitionReady = true; }});
    Start(FadeOutAndClose());
}

Task MangaSequencePlayer::FadeOutAndClose() {
    pages.LayoutPages(currentIndex);
    co_await Until([this] { return closeTransitionReady; }, LongestWaitForHost);
    // Starts from the present alpha: a closing that was interrupted does not flash back to full.
    if (fadeOutOnClose && presentationFadeGroup)
        co_await FadeSmoothly(presentationFadeGroup, presentationFadeGroup->Alpha(), 0, closeFadeDuration);
    Close();
}

void MangaSequencePlayer::Close() {
    // A second call finds the state already Closed and returns, so Finished is raised and the
    // nodes are removed just once.
    if (!Changes(state, State::Closed)) return;
    SetInputEnabled(false);
    music.Restore();
    // Found before the handlers of Finished run, while the tree is still as the comic left it.
    const Ref<Node> end = &EndNode();
    std::exchange(Finished, {})();
    destroyOnClose ? Destroy(*end) : end->SetActive(false);
}

// The lowest node that holds both the player and its pages. Above that begins the host's world.
Node& MangaSequencePlayer::EndNode() const {
    if (instanceRootOverride) return *instanceRootOverride;
    Node* end = &node;
    while (pagesRoot && !pagesRoot->IsBelow(*end) && end->Parent()) end = end->Parent();
    return *end;
}

}  // namespace MainGame
