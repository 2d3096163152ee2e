/*
 * Takes a round through its phases in answer to events, and keeps clock and panels in step. A
 * start clears what was there, opens the game's screen and runs Play as a task: load, intro, then
 * play. FollowScreen listens to the panels and holds or ends a round by the state of that screen.
 * It ignores an idle round, which is why End comes before panels are swapped.
 */
#include "MiniGames/Scene/Round.h"

#include "MiniGames/Panels/MiniGamePanelBase.h"
#include "MiniGames/Scene/Venue.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MiniGames {

namespace {
const char* FailPanelOf(Round::Loss loss) {
    return loss == Round::Loss::Lives ? "FailPanel2" : "FailPanel";
}
}  // namespace

Round* Round::Instance() {
    return Application::Current().world.Scene().InSubtree<Round>();
}

AbstractBasePanel* Round::Screen() {
    const MiniGameVenue* venue = MiniGameVenue::Instance();
    return Panels::Get(venue ? venue->gamePanel : "GamePanel");
}

void Round::OnFirstFrame() {
    EventCenter::Add(MyEventType::GameStart, {this, &Round::Begin});
    EventCenter::Add(MyEventType::GamePause, {this, &Round::Pause});
    EventCenter::Add(MyEventType::GameResume, {this, &Round::Resume});
    EventCenter::Add(RoundEvents::Revive, {this, [this] { Revive(Loss::Time); }});
    EventCenter::Add(RoundEvents::ReviveLife, {this, [this] { Revive(Loss::Lives); }});
    EventCenter::Add(RoundEvents::ReturnStart, {this, &Round::ReturnToStart});
    if (UIManager* panels = UIManager::Instance())
        panels->OnPanelVisibilityChanged.Add({this, [this](const std::string&, bool) { FollowScreen(); }});
    MiniGameLevelState::SetCurrentLevel(level);
    Panels::Show(PanelType::StartPanel);
}

// ---- Its beginning

void Round::Begin() {
    UseItemPanel::ResetRoundState();
    Renew();
}

void Round::Renew() {
    End();
    MiniGameLevelState::SetCurrentLevel(level);
    // The phase is still Idle here, so FollowScreen ignores the events of this swap. Were it
    // Loading already, a screen not yet present would end the round.
    if (const AbstractBasePanel* screen = Screen(); screen && !Panels::IsPresent(screen->PanelKey())) {
        Panels::Show(screen->PanelKey());
        Panels::Close(PanelType::StartPanel);
    }
    SetPhase(Phase::Loading);
    FollowScreen();
    Start(Play());
}

Task Round::Play() {
    std::string trouble;
    try {
        co_await Load();
    } catch (const std::exception& error) {
        trouble = error.what();
        // An empty text means success below, so an error without a message needs some other one.
        if (trouble.empty()) trouble = "?";
    }
    if (!trouble.empty()) {
        Log::Error("{}", trouble);
        Toast("这一局没能摆好，请再试一次");
        co_return ReturnToStart();  // the match stays open, so the next try costs nothing
    }
    SetPhase(Phase::Intro);
    co_await Intro();
    SetPhase(Phase::Playing);
}

// ---- Its end

void Round::End() {
    // Tasks stop before Clear, so that none goes on working with a board that is gone.
    StopTasks();
    clock.Cancel();
    SetPhase(Phase::Idle);
    Clear();
    SetHeld(false);
}

void Round::ReturnToStart() {
    // End makes the phase Idle, so the win has to be looked for first.
    if (phase == Phase::Won) MiniGameLevelState::SetCurrentLevel(level);  // the start panel offers the next one
    End();
    Panels::Close("PausePanel");
    Panels::Show(PanelType::StartPanel);
    if (const AbstractBasePanel* screen = Screen()) Panels::Close(screen->PanelKey());
}

void Round::Win() {
    if (!IsPlaying()) return;
    // This precedes the event, so that a listener who calls Win or Lose finds the round no longer
    // playing.
    SetPhase(Phase::Won);
    Won();
    Start(ShowWin());
}

Task Round::ShowWin() {
    if (lastMove) {
        // The lock ends with this block, before the wait for Attention, which may need his input.
        const ScreenLock lock(Screen());
        co_await lastMove();
    }
    co_await Until([] { return Attention::Current().IsClear(); });  // he may be asked to log in again
    Panels::Show(PanelType::WinPanel);
}

void Round::Lose(Loss why) {
    if (!IsPlaying()) return;
    loss = why;
    SetPhase(Phase::Lost);
    Panels::Show(FailPanelOf(why));
}

void Round::Revive(Loss what) {
    // A second revival for the same loss does nothing, as the first has made the phase Playing.
    if (phase != Phase::Lost || loss != what) return;
    SetPhase(Phase::Playing);
    GoOn();
    Panels::Close(FailPanelOf(what));
}

// ---- Its state

void Round::SetPhase(Phase next) {
    if (!Changes(phase, next)) return;
    // The reason Intro covers every phase but Playing, so the clock also stands after a win or a
    // loss.
    next == Phase::Playing ? clock.Release(RoundClock::Intro) : clock.Hold(RoundClock::Intro);
    Changed();
}

void Round::SetHeld(bool held) {
    if (held == IsHeld()) return;
    held ? clock.Hold(RoundClock::Pause) : clock.Release(RoundClock::Pause);
    Changed();
}

void Round::Pause() {
    if (phase != Phase::Idle) SetHeld(true);
}

void Round::Resume() {
    // The hold is not simply lifted: if the screen is still Paused under another panel, it stays.
    FollowScreen();
}

// Whatever covers the game's screen holds the round, and however that screen is left, it is over.
void Round::FollowScreen() {
    if (phase == Phase::Idle) return;
    const AbstractBasePanel* screen = Screen();
    if (screen && Panels::IsPresent(screen->PanelKey()))
        SetHeld(screen->State() == PanelState::Paused);
    else
        End();
}

}  // namespace MiniGames
