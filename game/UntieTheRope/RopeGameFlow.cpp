/*
 * Runs a timed round from loading to win or loss. Load asks the host for a level and waits for the
 * session; OnLevelReady is called meanwhile and sets the flag by which Load knows success. While
 * taps are taken, OnUpdate measures how long the board has been clear, and the clock's callback
 * loses the round. Every change of the round passes through OnRoundChanged, which opens or closes
 * the ropes to touch and then tells listeners the new state.
 */
#include "UntieTheRope/RopeGameFlow.h"

#include "DadaZARA.Scene/RopeDemoDebugGate.h"
#include "MiniGames/MiniGames.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Audio/Sounds.h"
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
    // Without a configuration the debug gate is switched on, as if isDebug were true.
    const auto configs = ConfigRegistry::Get<GameConfigs>("GameConfigs");
    RopeDemoDebugGate::Current().SetEnabled(!configs || configs->isDebug);
    Log::Info("[解绳] 调试台 {}（GameConfigs.isDebug={}）", RopeDemoDebugGate::Current().Enabled() ? "开" : "关",
              configs ? Format("{0}", configs->isDebug) : "未找到配置，按开处理");
}
}  // namespace

RopeGameFlow* RopeGameFlow::Instance() {
    return Application::Current().world.Scene().InSubtree<RopeGameFlow>();
}

// ---- Its life

void RopeGameFlow::OnCreated() {
    PushDeveloperGate();
    clock.onTimeUp = {this, [this] { Lose(Loss::Time); }};
    Changed.Add({this, &RopeGameFlow::OnRoundChanged});
    if (!bootstrap) bootstrap = Application::Current().world.Scene().InSubtree<RopeGameBootstrap>();
    if (bootstrap) bootstrap->LevelReady.Add({this, &RopeGameFlow::OnLevelReady});
}

void RopeGameFlow::OnDestroyed() {
    // Another flow in the scene has pushed its own setting to the shared gate, which must then
    // stay.
    if (!Instance()) RopeDemoDebugGate::Current().ResetInjection();
}

// ---- Loading

Task RopeGameFlow::Load() {
    lastLevelError.clear();
    // Reset before the request, because a session that is no longer busy may have failed as well
    // as finished; only OnLevelReady sets this flag.
    isLevelReady = false;
    clock.Start(static_cast<float>(countdownSeconds));
    // GiveUp always throws, so the lines below can rely on a host.
    if (!bootstrap) GiveUp("场景里没有 RopeGameBootstrap", "[解绳] 场景里没有 RopeGameBootstrap");
    co_await Until([this] { return bootstrap->IsContentWorkflowReady(); });
    if (!bootstrap->HasAllAssets()) co_await bootstrap->EnsureAssets();
    const DadaZARA::RopeRuntimeSession* session = bootstrap->Session();
    // Waits at most LongestUnrest for the structure to be free. After that the request is made
    // anyway, and its answer decides.
    co_await Until([session] { return session->StructureBlocked().empty(); }, LongestUnrest);
    if (std::string error; !bootstrap->TryLoadLevel(level, error))
        GiveUp(error, fmt::format("[解绳] 第 {} 关加载失败：{}", level, error));
    co_await Until([session] { return !session->IsBusy(); });
    if (!isLevelReady) GiveUp(bootstrap->LastSessionError, "[解绳] 内容构造失败：" + bootstrap->LastSessionError);
}

void RopeGameFlow::GiveUp(std::string error, const std::string& line) {
    lastLevelError = std::move(error);
    throw std::runtime_error(line);
}

void RopeGameFlow::OnLevelReady(RopeWorld& world) {
    world.gestures.PointerFeedback.AddOnce({this, &RopeGameFlow::OnPointerFeedback});
    winTimer = 0;
    isLevelReady = true;
    SetWorldInteraction(TakesTaps());
}

void RopeGameFlow::Clear() {
    if (bootstrap && bootstrap->Session() && bootstrap->Session()->IsBusy()) bootstrap->Session()->Cancel();
}

// ---- Playing

void RopeGameFlow::OnUpdate() {
    const float seconds = FrameSeconds(Clock::Scaled);
    if (!TakesTaps() || clock.Left() <= seconds) return;  // in its last frame it is lost
    const bool isClear = World() && World()->AllRopesRetracted() && !World()->gestures.IsPointerDragging();
    // One frame that is not clear starts the count again. With frames of 0.25 seconds, the second
    // clear one in a row reaches the window of 0.5.
    winTimer = isClear ? winTimer + seconds : 0;
    if (winTimer < ConfirmWindow) return;
    Win();
    EventCenter::Trigger(MyEventType::GameWin);
    PlaySound("untie_rope.confetti");
}

void RopeGameFlow::OnPointerFeedback() {
    if (!TakesTaps()) return;
    PlaySound("untie_rope.pop");
    VibrationManager::VibrateShort();
}

// The world is kept as it was and the clock gains 30 seconds by default. Clear time from before
// the loss does not count towards the win.
void RopeGameFlow::GoOn() {
    clock.Add(static_cast<float>(reviveBonusSeconds));
    winTimer = 0;
}

RopeGameState RopeGameFlow::CurrentState() const {
    // Playing is split in two by whether the round is held; phases without a case here, such as
    // Idle, count as Loading.
    switch (CurrentPhase()) {
        case Phase::Playing:
            return IsHeld() ? Paused : Playing;
        case Phase::Won:
            return RopeGameState::Win;
        case Phase::Lost:
            return Fail;
        default:
            return Loading;
    }
}

void RopeGameFlow::OnRoundChanged() {
    SetWorldInteraction(TakesTaps());
    // The state is stored before the event is raised, so a listener that changes the round again
    // gets the right previous state. A change that leaves the state the same raises nothing.
    const RopeGameState now = CurrentState(), before = std::exchange(lastState, now);
    if (now != before) StateChanged(now, before);
}

void RopeGameFlow::SetWorldInteraction(bool enabled) {
    if (!World()) return;
    DadaZARA::RopeGestures& gestures = World()->gestures;
    gestures.InteractionEnabled = enabled;
    // A drag under way is dropped when touch is closed, but an end already in flight is left to
    // finish.
    if (!enabled && !gestures.IsFlying()) gestures.CancelActiveGesture();
}

}  // namespace UntieTheRope
