/*
 * Builds the chain that brings pushes from the long connection to the player, and keeps it in the
 * one live host. OnCreated settles which host that is, OnFirstFrame finds the connection and
 * builds the Pipeline, and OnUpdate lets the gate look again whether pop-ups may show. The
 * Pipeline also hears the connection's own signals: a regained connection declares the missed
 * domains stale, and a control frame becomes a toast. The static methods reach the Pipeline
 * through the live host and find none before the first frame or after TearDown.
 */
#include "MainGame/Push/MainGameLongConnectionHost.h"

#include <algorithm>

#include "MainGame.PushCore/GamePushDispatcher.h"
#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Core/ServerMessageResolver.h"
#include "MainGame/Map/SceneUnlockPushHandler.h"
#include "MainGame/Push/ModalPushPresenter.h"
#include "MainGame/Push/PushDeliveryGate.h"
#include "ReZazerove/PersistentServices.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MainGame {
namespace {

// The sign-in is not pushed, but after a night it is another day's.
constexpr DomainId MissedDomains[] = {DomainId::User,        DomainId::Task,     DomainId::Mail,     DomainId::Friend,
                                      DomainId::Chat,        DomainId::Training, DomainId::Dispatch, DomainId::Scene,
                                      DomainId::Achievement, DomainId::Signin};

// A login that has ended before its time is renewed by itself. Where that fails, the player is asked for a new one.
bool IsRenewed(const LongConnectionControlFrameSignal& signal) {
    // Both codes must match in full. An AUTH_ERROR with any other code is still told to the
    // player, and so is one of these codes under another action.
    constexpr std::string_view Ended[] = {"AuthMessages.LOGIN_EXPIRED",
                                          "AuthMessages.YOUR_USER_TOKEN_HAS_EXPIRED_PLEASE_LOG_IN_AGAIN"};
    return signal.action == "AUTH_ERROR" && std::ranges::count(Ended, signal.serviceMessage.messageCode) > 0;
}

// The slot belongs to the application, so another Application has its own. It is returned by
// reference because OnCreated and TearDown write to it.
Ref<MainGameLongConnectionHost>& Live() {
    return Application::Current().Service<Ref<MainGameLongConnectionHost>>();
}

}  // namespace

// Its members stop listening when they end.
struct MainGameLongConnectionHost::Pipeline : Object {
    // The members exist before this body runs, so the gate can be registered for others here while
    // the queue and the presenter already refer to it.
    explicit Pipeline(LongConnectionService& connection) : longConnection(&connection) {
        pushDispatcher.Attach(connection);
        ServiceContainer::Default().Register<IModalGate>(&pushDeliveryGate);
        panelShowQueue.Initialize();
        SignalBus::Subscribe(this, &Pipeline::OnStatusChanged);
        SignalBus::Subscribe(this, &Pipeline::OnReconnectScheduled);
        SignalBus::Subscribe(this, &Pipeline::OnError);
        SignalBus::Subscribe(this, &Pipeline::OnControlFrame);
    }

    // The server does not say again what it has pushed while the channel was down. A first connection that comes only
    // after some trouble has missed as much as one that was cut.
    void OnStatusChanged(const LongConnectionStatusChangedSignal& signal) {
        using enum LongConnectionStatus;
        // In session 3 a plain first Connected finds expectedIn empty, sets it to 3 and publishes
        // nothing. The next Connected in session 3 finds it equal and publishes. A Reconnecting or
        // Paused before the first Connected sets it beforehand, so that even the first one
        // publishes. A new session starts over.
        const int32_t session = SessionGeneration::Current();
        if (signal.currentStatus == Reconnecting || signal.currentStatus == Paused) expectedIn = session;
        if (signal.currentStatus != Connected || Changes(expectedIn, session)) return;
        const DomainEventMeta meta{.sessionGeneration = session, .source = EventSource::Local};
        for (const DomainId domain : MissedDomains)
            SignalBus::Publish(DomainInvalidatedSignal{domain, "长连接曾中断", "RECONNECTED", meta});
    }
    void OnReconnectScheduled(const LongConnectionReconnectScheduledSignal& signal) {
        Log::Warning("[MainGameLongConnectionHost] 已调度重连: attempt={}, delay={:.1f}s, reason={}", signal.attempt,
                     signal.delaySeconds, signal.reason);
    }
    void OnError(const LongConnectionErrorSignal& signal) {
        Log::Warning("[MainGameLongConnectionHost] 长连接错误: {}", signal.errorMessage);
    }
    void OnControlFrame(const LongConnectionControlFrameSignal& signal) {
        if (IsRenewed(signal)) return;
        const std::string& code = signal.serviceMessage.messageCode;
        // Without a code the raw message is shown. With one, its resolved text is, or the bare
        // code where there is no text for it: "Nobody.KNOWS" appears just so.
        Toast(code.empty() ? signal.rawMessage
                           : ServerMessageResolver::TryResolve(signal.serviceMessage).value_or(code));
    }

    Ref<LongConnectionService> longConnection;
    std::optional<int32_t> expectedIn;  // the session whose pushes may have been missed
    GamePushDispatcher pushDispatcher;
    // Must stay above the queue and the presenter, which take a reference to it: members are built
    // in this order and destroyed in reverse.
    PushDeliveryGate pushDeliveryGate;
    PanelShowQueue panelShowQueue{pushDeliveryGate};
    ModalPushPresenter modalPresenter{pushDeliveryGate};
    SceneUnlockPushHandler sceneUnlockHandler;
};

// Defined here, as is the destructor, because the unique_ptr needs the whole Pipeline, which the
// header only declares.
MainGameLongConnectionHost::MainGameLongConnectionHost() = default;

MainGameLongConnectionHost::~MainGameLongConnectionHost() = default;

MainGameLongConnectionHost* MainGameLongConnectionHost::Instance() {
    return Live().Get();
}

// Null without a live host, and also between OnCreated and OnFirstFrame, when the host is there
// but its pipeline is not.
MainGameLongConnectionHost::Pipeline* MainGameLongConnectionHost::LivePipeline() {
    return Live() ? Live()->pipeline.get() : nullptr;
}

void MainGameLongConnectionHost::OnCreated() {
    // A second host leaves before it takes the slot. When it is destroyed, its TearDown finds
    // another host in the slot and leaves that one alone.
    if (Instance()) {
        Log::Warning("[MainGameLongConnectionHost] 已存在实例，销毁重复挂载以避免推送信号双发");
        return Destroy(*this);
    }
    Live() = this;
    PersistentServices::Protect(&node);
    Application::Current().quit.Add({this, &MainGameLongConnectionHost::TearDown});
}

void MainGameLongConnectionHost::OnFirstFrame() {
    // Without a connection no pipeline is built and nothing tries again. The host lives on, but
    // its static methods find nothing to work with.
    auto* connection = ServiceContainer::Find<LongConnectionService>();
    if (!connection)
        return Log::Error(
            "[MainGameLongConnectionHost] 未在 DI 容器找到 LongConnectionService，推送分发挂接失败。请确认本宿主挂在带 "
            "GameBootstrap 的 GameRoot 上。");
    pipeline = std::make_unique<Pipeline>(*connection);
    Log::Info("[MainGameLongConnectionHost] 已创建并挂接推送分发器，订阅长连接状态信号");
}

void MainGameLongConnectionHost::OnUpdate() {
    // The gate gets no word when the screen turns or a scene has finished loading, so both are
    // looked at here in every update.
    if (pipeline) pipeline->pushDeliveryGate.Update();
}

// Comes at quit and again at destruction; the second run finds nothing left to do. The queue is
// disposed of while the gate that it refers to still exists.
void MainGameLongConnectionHost::TearDown() {
    if (pipeline) pipeline->panelShowQueue.Dispose();
    pipeline.reset();
    if (Live() == this) Live() = nullptr;
}

// ---- For others

SceneUnlockPushHandler* MainGameLongConnectionHost::SceneUnlockHandler() {
    Pipeline* live = LivePipeline();
    return live ? &live->sceneUnlockHandler : nullptr;
}

void MainGameLongConnectionHost::Disconnect(std::string_view reason) {
    // A missing host is worth a warning. A host that has no pipeline yet has no connection to
    // close, and is passed over in silence.
    if (!Instance()) return Log::Warning("[MainGameLongConnectionHost] 尝试断开长连接但实例不存在");
    const Pipeline* live = LivePipeline();
    if (!live || !live->longConnection) return;
    live->longConnection->Disconnect(reason);
    Log::Info("[MainGameLongConnectionHost] 已主动断开长连接: reason={}", reason);
}

void MainGameLongConnectionHost::ClearPendingSceneUnlocks() {
    if (SceneUnlockPushHandler* handler = SceneUnlockHandler()) handler->ClearPending();
}

void MainGameLongConnectionHost::ClearPendingPopups() {
    Pipeline* live = LivePipeline();
    if (!live) return;
    // A pop-up may wait in two places, as an action at the gate or as a panel in the queue, so
    // both are emptied.
    live->pushDeliveryGate.ResetForLogout();
    live->panelShowQueue.Clear();
}

REGISTER(MainGameLongConnectionHost)

}  // namespace MainGame
