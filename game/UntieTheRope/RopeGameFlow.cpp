#include "UntieTheRope/RopeGameFlow.h"

#include "DadaZARA.Scene/RopeDemoDebugGate.h"
#include "MiniGames/MiniGames.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/Now.h"

namespace UntieTheRope {

using namespace MiniGames;
using DadaZARA::RopeDemoDebugGate;
using enum RopeGameState;

REGISTER(RopeGameFlow)

namespace {
constexpr double LongestUnrest = 5;  // seconds; a dropped end or a leaving rope takes one

void PushDeveloperGate() {
    const auto configs = ConfigRegistry::Get<GameConfigs>("GameConfigs");
    RopeDemoDebugGate::Current().SetEnabled(!configs || configs->isDebug);
    Log::Info("[解绳] 调试台 {}（GameConfigs.isDebug={}）", RopeDemoDebugGate::Current().Enabled() ? "开" : "关",
              configs ? Format("{0}", configs->isDebug) : "未找到配置，按开处理");
}

void ShowStartPanel() {
    Panels::Show(PanelType::StartPanel);
}
}  // namespace

RopeGameFlow* RopeGameFlow::Instance() {
    return Application::Current().world.Scene().InSubtree<RopeGameFlow>();
}

// ---- Its life

void RopeGameFlow::OnCreated() {
    PushDeveloperGate();
    remainingSeconds = static_cast<float>(countdownSeconds);
    if (!bootstrap) bootstrap = Application::Current().world.Scene().InSubtree<RopeGameBootstrap>();
    if (bootstrap) bootstrap->LevelReady.Add({this, &RopeGameFlow::OnLevelReady});

    EventCenter::Add(MyEventType::GameStart, {this, &RopeGameFlow::StartGame});
    EventCenter::Add(MyEventType::GameResume, {this, &RopeGameFlow::ResumeGame});
    EventCenter::Add(RoundEvents::Revive, {this, &RopeGameFlow::OnRevive});
    EventCenter::Add(RoundEvents::ReturnStart, {this, &RopeGameFlow::OnReturnStart});
}

// The loading page covers it until the host is ready; a download that outlasts the page must not leave an empty screen.
void RopeGameFlow::OnFirstFrame() {
    ShowStartPanel();
}

void RopeGameFlow::OnDestroyed() {
    if (!Instance()) RopeDemoDebugGate::Current().ResetInjection();
}

// ---- Loading

void RopeGameFlow::StartGame() {
    pauseWanted = false;
    if (loading.Running()) return;
    lastLevelError.clear();
    remainingSeconds = static_cast<float>(countdownSeconds);
    SetState(Loading);
    loading = Start(Load());
}

Task RopeGameFlow::Load() {
    if (!bootstrap) {
        Log::Error("[解绳] 场景里没有 RopeGameBootstrap");
        co_return GiveUp("场景里没有 RopeGameBootstrap");
    }
    co_await Until([this] { return bootstrap->IsContentWorkflowReady(); });
    if (!bootstrap->HasAllAssets()) co_await bootstrap->EnsureAssets();
    const DadaZARA::RopeRuntimeSession* session = bootstrap->Session();
    co_await Until([session] { return session->StructureBlocked().empty(); }, LongestUnrest);
    if (std::string error; !bootstrap->TryLoadLevel(level, error)) {
        Log::Error("[解绳] 第 {} 关加载失败：{}", level, error);
        co_return GiveUp(error);
    }
    co_await Until([session] { return !session->IsBusy(); });
    if (state != Loading) co_return;
    Log::Warning("[解绳] 内容构造失败：{}", bootstrap->LastSessionError);
    GiveUp(bootstrap->LastSessionError);
}

// The match stays open, so the next try costs nothing.
void RopeGameFlow::GiveUp(std::string error) {
    lastLevelError = std::move(error);
    Toast("关卡没能载入，请再试一次");
    if (Panels::IsPresent("PausePanel")) Panels::Close("PausePanel");
    Panels::Close(GamePanelKey);
    ShowStartPanel();
}

void RopeGameFlow::OnLevelReady(RopeWorld& world) {
    world.gestures.PointerFeedback.AddOnce({this, &RopeGameFlow::OnPointerFeedback});
    winTimer = 0;
    if (loading.Running()) SetState(Playing);  // else the developers' tools have made it
    if (pauseWanted) PauseGame();
    SetWorldInteraction(state == Playing);
}

// ---- Playing

void RopeGameFlow::OnUpdate() {
    if (state != Playing) return;
    const float seconds = FrameSeconds(Clock::Scaled);
    remainingSeconds = std::max(remainingSeconds - seconds, 0.0f);
    if (remainingSeconds == 0) {
        SetState(Fail);
        Panels::Show("FailPanel");
        return;
    }
    const bool isClear = World() && World()->AllRopesRetracted() && !World()->gestures.IsPointerDragging();
    winTimer = isClear ? winTimer + seconds : 0;
    if (winTimer < ConfirmWindow) return;
    SetState(Win);
    EventCenter::Trigger(MyEventType::GameWin);
    PlaySound("untie_rope.confetti");
}

void RopeGameFlow::OnPointerFeedback() {
    if (state != Playing) return;
    PlaySound("untie_rope.pop");
    VibrationManager::VibrateShort();
}

void RopeGameFlow::PauseGame() {
    pauseWanted = state == Loading;
    if (state == Playing) SetState(Paused);
}

void RopeGameFlow::ResumeGame() {
    pauseWanted = false;
    if (state == Paused) SetState(Playing);
}

void RopeGameFlow::ReviveFromFail() {
    if (state != Fail) return;
    remainingSeconds += static_cast<float>(reviveBonusSeconds);
    winTimer = 0;
    SetState(Playing);
}

void RopeGameFlow::OnRevive() {
    if (state != Fail) return;
    ReviveFromFail();
    Panels::Close("FailPanel");
}

void RopeGameFlow::EndRound() {
    loading.Stop();
    if (bootstrap && bootstrap->Session() && bootstrap->Session()->IsBusy()) bootstrap->Session()->Cancel();
    SetState(Loading);
}

void RopeGameFlow::OnReturnStart() {
    EndRound();
    Panels::Close(GamePanelKey);
    ShowStartPanel();
}

void RopeGameFlow::SetState(RopeGameState next) {
    const RopeGameState before = std::exchange(state, next);
    if (before == next) return;
    SetWorldInteraction(next == Playing);
    StateChanged(next, before);
}

void RopeGameFlow::SetWorldInteraction(bool enabled) {
    if (!World()) return;
    World()->gestures.InteractionEnabled = enabled;
    if (!enabled && World()->gestures.IsPointerDragging()) World()->gestures.CancelActiveGesture();
}

}  // namespace UntieTheRope
