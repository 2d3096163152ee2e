/*
 * Keeps one WebSocket link to the push server for as long as the player wants it, and hands its
 * frames to listeners and handlers. Attempts and callbacks are held together by lastAttempt:
 * closing or starting anew raises it, and code that has waited or published a signal compares it
 * before going on. The wish for a link, desiredConnected, and the pause, pausedByLifecycle, are
 * kept apart from the status, and together they decide whether a lost link is sought again. A
 * token that the server refused is remembered, so that the next attempt renews it first.
 */
#include "ServerConnection/Pushes/LongConnectionService.h"

#include <algorithm>
#include <cmath>

#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "ServerConnection/Pushes/DomainEvents.h"
#include "ServerConnection/Pushes/LongConnectionTrace.h"
#include "ServerConnection/Pushes/LongConnectionTransport.h"
#include "ServerConnection/Pushes/SendGuard.h"
#include "ServerConnection/Requests/HTTPManager.h"
#include "ServerConnection/Requests/RequestSigner.h"
#include "ServerConnection/Session/ServerSessionService.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"
#include "net/LostLine.h"

// One step a frame moves everything on: it takes what the socket has to say, sends the heartbeat when it is due and
// opens the next connection when its time has come.
//
//     Connect ──► Open: token check ──► socket ──► Connected ──► lost ──► wait ──► Open …
//                   │                     │            │                   │
//                   └─────────────────────┴── Disconnect, suspension: ─────┘   nothing of it goes on
//
// What belongs to one connection lives in its Connection and goes with it. Waits run on the real clock: a paused game
// must not lose its server.

namespace ReZazerove {

using namespace LongConnectionTrace;

namespace {

// What is left after that many events is taken in the next frame.
constexpr int MostEventsPerFrame = 100;  // a flood must not hold the game up

double Now() {
    return Application::Current().clocks.RealNow();
}

// {"type":"heartbeat"}, or {"action":…} for a type of the server's own.
std::string BuildHeartbeatPayload(std::string_view configured) {
    std::string type(IsBlank(configured) ? "heartbeat" : Trim(configured));
    bool isCommon = EqualsIgnoreCase(type, "heartbeat") || EqualsIgnoreCase(type, "ping");
    return isCommon ? Json::Of({{"type", ToLower(type)}}).Print() : Json::Of({{"action", type}}).Print();
}

}  // namespace

// Gives nothing for text that is no JSON object, nests deeper than 64, exceeds 1,048,576 bytes or
// has no action, so callers need not tell these cases apart.
std::optional<LongConnectionMessageEnvelope> LongConnectionMessageEnvelope::Parse(std::string_view text) {
    std::string problem;
    std::optional<Json> frame = ParseJson(text, problem, {.depth = 64, .bytes = 1 << 20});
    if (!frame || !frame->AsObject()) return std::nullopt;
    ServiceMessage message = ApiEnvelopeCodec::ReadServiceMessage(*frame);
    // The envelope's message is plain text, so an object is replaced by its code before the fields
    // are read: {"messageCode":"M"} becomes "M". An empty object has no value, stays as it is and
    // makes the reading fail.
    if (message.HasValue()) frame->Set("message", message.messageCode);

    LongConnectionMessageEnvelope envelope;
    if (!ReadJson(*frame, envelope, problem, JsonNames::IgnoreCase) || IsBlank(envelope.action)) return std::nullopt;
    // Headers are kept as raw JSON and are not checked by the reading. They may be missing, but a
    // list is refused.
    if (envelope.headers.HasValue() && !envelope.headers.AsObject()) return std::nullopt;
    envelope.serviceMessage = std::move(message);
    return envelope;
}

struct LongConnectionService::Connection {
    // The token this link was opened with. The session may hold a newer one by the time the server
    // refuses this one.
    std::string token;
    // Compared with the session before each event, so that one player's pushes do not reach the
    // next.
    uint64_t sessionNumber = 0;
    // Empty until the handshake has succeeded; this tells a failed attempt from a lost link.
    std::optional<double> openSince;
    SendGuard guard;
};

LongConnectionService::LongConnectionService(ServerSessionService& session, const RequestSigner& signer,
                                             std::shared_ptr<ILongConnectionTransport> transport)
    : session(session),
      signer(signer),
      transport(transport ? std::move(transport) : LongConnectionTransportFactory::CreateDefault()) {
    Application& application = Application::Current();
    application.phases.input.Add({this, &LongConnectionService::Step});
    application.suspended.Add({this, &LongConnectionService::OnSuspended});
    application.resumed.Add({this, &LongConnectionService::OnResumed});
    application.quit.Add({this, &LongConnectionService::OnQuit});
}

// Defined here because Connection is complete only in this file, and destroying the pointer to it
// needs the full type.
LongConnectionService::~LongConnectionService() = default;

std::string LongConnectionService::EffectiveConnectUrl() const {
    const ServerURLProfileSO& profile = session.ServerUrlEndPoint();
    if (!IsBlank(profile.longConnectionUrl)) return profile.longConnectionUrl;
    std::optional<Url> url = Url::Parse(profile.httpUrl);
    if (!url) return "";
    url->scheme = url->scheme == "https" ? "wss" : "ws";
    if (!IsBlank(profile.longConnectionPath)) url->path = profile.longConnectionPath;
    return url->Text();
}

// The status alone lags behind, since it changes only when the closing event has been taken from
// the transport. A link kept through a pause does not count as connected here.
bool LongConnectionService::IsConnected() const {
    return status == LongConnectionStatus::Connected && transport->IsConnected();
}

// ---- Opening and closing ----

void LongConnectionService::Connect() {
    // A link open for the current session is left alone. A running attempt, a wait or a link of
    // another session is given up and begun anew.
    const bool isOpen = connection && connection->openSince && connection->sessionNumber == session.SessionNumber();
    if (Application::Current().Quitting() || isOpen) return;
    desiredConnected = true;
    pausedByLifecycle = false;
    // Close raises lastAttempt, so it has to come before Open is given the number.
    Close();
    Application::Current().Start(Open(lastAttempt));
}

void LongConnectionService::Disconnect(std::string_view reason) {
    // Withdrawn before Close, so that nothing heard on the way out schedules another attempt.
    desiredConnected = false;
    reconnectAttempts = 0;
    Close(reason);
    // During a pause the status stays Paused; OnResumed then finds that no link is wanted and
    // reports Closed.
    UpdateStatus(pausedByLifecycle ? LongConnectionStatus::Paused : LongConnectionStatus::Closed, std::string(reason));
}

// Ends the connection, the attempt and the wait, whichever there is.
void LongConnectionService::Close(std::string_view reason) {
    // Outdates an Open that is still waiting for the token, and tells callers further up that
    // their connection is gone.
    ++lastAttempt;
    // An attempt that never opened keeps its count, so calling Connect again and again does not
    // shorten the waits.
    if (connection && connection->openSince) {  // it worked, and we are the ones who end it
        reconnectAttempts = 0;
        TraceClosed(true, "", reason);
    }
    connection.reset();
    transport->Close();
    reconnectAt.reset();
    heartbeatAt.reset();
}

// Runs at once up to the first wait for the session. The number it was started with must still be
// the latest when it goes on.
Task LongConnectionService::Open(uint64_t attempt) {
    // Without an address no reconnect is scheduled, since waiting would not bring one; a later
    // Connect starts again.
    if (EffectiveConnectUrl().empty()) {
        Error("WS 连接中止：未配置可用的长连接地址（ServerURLProfile.longConnectionUrl / httpUrl 均为空）");
        UpdateStatus(LongConnectionStatus::Failed, "未配置长连接地址");
        co_return;
    }
    UpdateStatus(reconnectAttempts == 0 ? LongConnectionStatus::Connecting : LongConnectionStatus::Reconnecting);

    // A refused token is not tried again, however long it would last.
    if (!refusedToken.empty() && session.AccessToken() == refusedToken)
        co_await session.RefreshToken();
    else
        co_await session.CheckTokenCor();
    // While the token was checked, the player may have left, the game may have been suspended or a
    // newer attempt may have begun. The token work is still finished, only the link is not opened.
    if (attempt != lastAttempt) co_return;

    const std::string token = session.AccessToken();
    if (!session.CheckToken() || token == refusedToken) {  // its renewal may have been lost
        Error(
            "WS 连接中止：登录态校验后仍无有效 token（新后台要求握手时携带 Authorization，无 token 必然 AUTH_ERROR）");
        UpdateStatus(LongConnectionStatus::Failed, "长连接鉴权失败：无有效 token");
        // Listeners have just heard of the failure and may have disconnected; then no wait may
        // begin.
        if (attempt == lastAttempt) ScheduleReconnect("NoAccessToken");
        co_return;
    }

    const ServerURLProfileSO& profile = session.ServerUrlEndPoint();
    WebSocketRequest request{.url = EffectiveConnectUrl(),
                             .subProtocol = profile.longConnectionSubProtocol,
                             .headers = session.CreateAuthHeader(),
                             .connectSeconds = static_cast<double>(profile.longConnectionConnectTimeoutSeconds)};
    const std::optional<Url> url = Url::Parse(request.url);
    if (!url) {
        OnNotConnected("无效的长连接地址: " + request.url);
        co_return;
    }
    for (auto& header : signer.BuildHeaders("GET", *url, "")) request.headers.push_back(std::move(header));
    // Step pumps the transport only while this exists, so without it the outcome of the handshake
    // would not be heard.
    connection = std::make_unique<Connection>();
    transport->Connect(std::move(request));
    connection->token = token;
    connection->sessionNumber = session.SessionNumber();
}

// Does nothing if no link is wanted or the game is suspended. A negative limit means no limit, and
// a limit of 0 fails at the first loss.
void LongConnectionService::ScheduleReconnect(std::string reason) {
    if (!desiredConnected || pausedByLifecycle) return;
    const ServerURLProfileSO& profile = session.ServerUrlEndPoint();
    if (profile.longConnectionMaxReconnectAttempts >= 0 &&
        reconnectAttempts >= profile.longConnectionMaxReconnectAttempts) {
        return UpdateStatus(LongConnectionStatus::Failed,
                            IsBlank(reason) ? "ReconnectLimitReached" : std::move(reason));
    }
    if (IsBlank(reason)) reason = "ConnectionClosed";
    double base = std::max(profile.longConnectionReconnectDelaySeconds, 0.1f);
    // A cap configured below the base would shorten the first wait, so it is raised to the base.
    double cap = std::max<double>(profile.longConnectionMaxReconnectDelaySeconds, base);
    // The count is raised after its use, so the first delay is the base itself. With a base of 2
    // and a cap of 15 the delays are 2, 4, 8 and 15. The exponent stops at 30 to keep the power
    // within bounds.
    double delay = std::min(cap, base * std::pow(2, std::min(reconnectAttempts++, 30)));
    // Only the real wait is varied; the signal and the trace give the plain delay.
    reconnectAt = Now() + Pauses::Vary(delay);
    // Listeners may disconnect; the last word is theirs.
    uint64_t attempt = lastAttempt;
    UpdateStatus(LongConnectionStatus::Reconnecting, reason);
    if (attempt == lastAttempt)
        SignalBus::Publish(LongConnectionReconnectScheduledSignal{reconnectAttempts, delay, reason});
    if (attempt == lastAttempt)
        Warn(Format("WS 调度重连 attempt={0} delay={1:F1}s reason={2}", reconnectAttempts, delay, reason));
}

// A repeated status is published only if it brings a reason. The new status is stored before the
// signal goes out, so a listener that asks for it gets the new one.
void LongConnectionService::UpdateStatus(LongConnectionStatus next, std::string reason) {
    if (next == status && IsBlank(reason)) return;
    LongConnectionStatus previous = std::exchange(status, next);
    SignalBus::Publish(LongConnectionStatusChangedSignal{previous, next, std::move(reason)});
}

// ---- A frame of the game ----

void LongConnectionService::Step() {
    // Whoever hears an event may close the connection, open another or log out.
    for (int taken = 0; connection && taken < MostEventsPerFrame; ++taken) {
        // Checked before each event and not once a frame, because the event just handled may have
        // changed the player.
        if (connection->sessionNumber != session.SessionNumber()) {
            Close("SessionChanged");  // another player, or none
            ScheduleReconnect("SessionChanged");
            break;
        }
        std::optional<WebSocketEvent> event = transport->Pump();
        if (!event) break;
        OnEvent(*event);
    }
    if (heartbeatAt && Now() >= *heartbeatAt) SendHeartbeat();
    // Asked in every frame, outside the condition below, which would skip it when no wait is
    // pending. A line that is back cuts the wait short.
    const bool isLineBack = Changes(lineReturns, Pauses::Returns());
    if (reconnectAt && (Now() >= *reconnectAt || isLineBack)) {
        reconnectAt.reset();
        // The raised number also outdates an older Open that has not finished.
        Application::Current().Start(Open(++lastAttempt));
    }
}

void LongConnectionService::OnEvent(const WebSocketEvent& event) {
    switch (event.kind) {
        case WebSocketEvent::Kind::Opened:
            return OnOpened();
        case WebSocketEvent::Kind::Text:
            return OnText(event.text);
        case WebSocketEvent::Kind::Binary:
            return ReportError("收到非文本长连接消息，当前默认 transport 不处理该类型");
        case WebSocketEvent::Kind::Closed:
            return OnClosed(event);
    }
}

void LongConnectionService::OnOpened() {
    connection->openSince = Now();
    // Set before the status is published: a listener may disconnect at once, and a heartbeat
    // scheduled after that would outlive the link.
    ScheduleHeartbeat();
    UpdateStatus(LongConnectionStatus::Connected);
}

void LongConnectionService::OnClosed(const WebSocketEvent& event) {
    // Taken out before Close, which would otherwise count this as our own closing, trace it as
    // intentional and forget the earlier failures.
    std::unique_ptr<Connection> ended = std::move(connection);
    Close();
    const std::string& reason = event.text;
    // Lets the next Open refresh this token instead of offering it again.
    if (event.httpStatus == 401) refusedToken = ended->token;
    if (!ended->openSince) {
        bool isLate = event.reason == WebSocketEvent::Reason::TimedOut;
        return OnNotConnected(isLate ? "WebSocket 连接已取消或超时" : "WebSocket 连接失败: " + reason);
    }

    // A server that greets and hangs up must not be called again at once, so only a link that has held counts.
    bool hasHeld = Now() - *ended->openSince >= session.ServerUrlEndPoint().longConnectionMaxReconnectDelaySeconds;
    if (hasHeld) reconnectAttempts = 0;
    uint64_t attempt = lastAttempt;
    // With a code the server has said goodbye, which is a warning. Without one the line broke,
    // which is an error and is also published as such.
    if (event.closeCode) {
        Warn("WS ↓ 收到服务端 Close 帧 " + DescribeClose(*event.closeCode, reason));
    } else {
        Error(Format("WS 接收异常 intentionalClose={0} ex={1}: {2} → 将作为 close reason 参与重连", false,
                     transport->TransportName(), reason));
        ReportError("长连接接收失败: " + reason);
    }
    TraceClosed(false, event.closeCode ? std::to_string(*event.closeCode) : "", reason);
    // The error signal may have led a listener to disconnect or connect, and then the wait is no
    // longer ours to schedule.
    if (attempt == lastAttempt) ScheduleReconnect(reason);
}

// For attempts that never opened, including an address that cannot be parsed. The count is not
// reset, so the delays keep growing.
void LongConnectionService::OnNotConnected(const std::string& reason) {
    uint64_t attempt = lastAttempt;
    ReportError(reason);
    Warn(Format("WS transport.Connect 返回后仍未连接成功 reason={0} url={1}", reason, MaskUrl(EffectiveConnectUrl())));
    if (attempt == lastAttempt) ScheduleReconnect(reason);
}

void LongConnectionService::TraceClosed(bool isIntentional, std::string_view code, std::string_view reason) const {
    Warn(
        Format("WS 已关闭 intentional={0} code={1} reason={2} desirable={3} paused={4}（intentional=false "
               "即会进入重连调度）",
               isIntentional, NewPlatformDebugLog::Or(code, "<null>"), NewPlatformDebugLog::Or(reason, "<null>"),
               desiredConnected, pausedByLifecycle));
}

void LongConnectionService::ReportError(std::string message) {
    // Traced before it is published, so the cause stands in the log above whatever listeners do
    // about it; the text is also moved away in the next step.
    Warn("WS transport 错误: " + message);
    SignalBus::Publish(LongConnectionErrorSignal{std::move(message)});
}

// ---- What the server says ----

void LongConnectionService::RegisterHandler(std::string_view action, Handler handler) {
    // Handlers are kept under the action in lower case, as OnText looks them up. A blank action or
    // an empty handler is ignored.
    if (!IsBlank(action) && handler) handlers[ToLower(action)].Add(std::move(handler));
}

void LongConnectionService::UnregisterHandler(std::string_view action, const Handler& handler) {
    if (auto found = handlers.find(ToLower(action)); found != handlers.end()) found->second.Remove(handler);
}

void LongConnectionService::OnText(const std::string& text) {
    std::optional<LongConnectionMessageEnvelope> frame = LongConnectionMessageEnvelope::Parse(text);
    if (!frame) return;
    // Stamped on arrival, because the generation can rise while the link stays open.
    frame->sessionGeneration = SessionGeneration::Current();
    uint64_t attempt = lastAttempt;
    SignalBus::Publish(LongConnectionMessageReceivedSignal{*frame});
    // OnControlFrame uses the connection, which is gone if a listener has closed it; the unchanged
    // number shows that it is still there.
    if (attempt == lastAttempt) OnControlFrame(*frame);
    if (attempt != lastAttempt) return;  // a listener has logged out
    if (auto found = handlers.find(ToLower(frame->action)); found != handlers.end()) found->second(*frame);
}

void LongConnectionService::OnControlFrame(const LongConnectionMessageEnvelope& frame) {
    const ControlFrame* control = ControlFrame::Find(frame.action);
    if (!control) return;
    // The guard and the refused token are dealt with before the signal, because a listener may
    // close the connection and leave nothing to read from.
    if (control->isOffence) connection->guard.Suspend();
    if (frame.action == "AUTH_ERROR") refusedToken = connection->token;
    SignalBus::Publish(LongConnectionControlFrameSignal{frame.action, frame.serviceMessage, frame.message});
    const std::string data = frame.data.HasValue() ? frame.data.Print() : "";
    const auto trace = frame.action == "CLIENT_MESSAGE_WARNING" ? Warn : Error;
    trace(Format("WS ↓ {0}（{1}）message={2} data={3}{4}", frame.action, control->meaning,
                 NewPlatformDebugLog::Or(frame.message, "<null>"), NewPlatformDebugLog::Truncate(data, 1200),
                 control->advice));
}

// ---- What we say ----

void LongConnectionService::Send(const LongConnectionMessageEnvelope& envelope) {
    // An existing connection is not enough: it may still be in its handshake. What is sent too
    // early is dropped and reported, not queued.
    if (!connection || !connection->openSince) {
        Warn(Format("WS 发送被丢弃（连接未建立）action={0} status={1}（断线期间的上行业务消息会静默丢失）",
                    NewPlatformDebugLog::Or(envelope.action, "<null>"), EnumName(status)));
        return ReportError("长连接尚未建立，发送被忽略");
    }
    Warn(Format("WS 业务上行 action={0}：新后端入站协议只支持心跳，业务帧会被判违规（应改走 HTTP）", envelope.action));
    SendText(WriteJson(envelope).Print(), "业务帧(" + envelope.action + ")");
}

void LongConnectionService::SendText(std::string payload, std::string_view kind) {
    // Callers must have checked that there is a connection. The guard belongs to it, so its count
    // and its suspension end with the link; a payload it refuses is dropped.
    if (connection->guard.MaySend(payload, kind)) transport->SendText(std::move(payload));
}

void LongConnectionService::ScheduleHeartbeat() {
    float interval = session.ServerUrlEndPoint().longConnectionHeartbeatIntervalSeconds;
    heartbeatAt.reset();
    // Zero or less switches heartbeats off, and 0.5 is raised to 1 second.
    if (interval > 0) heartbeatAt = Now() + std::max(interval, 1.0f);
}

void LongConnectionService::SendHeartbeat() {
    // The next beat is set first, so a beat that the guard refuses does not end the series. It
    // counts from now, so a long frame causes no burst of overdue beats.
    ScheduleHeartbeat();
    if (!connection || pausedByLifecycle) return;
    std::string payload = BuildHeartbeatPayload(session.ServerUrlEndPoint().longConnectionHeartbeatMessageType);
    SendText(std::move(payload), "心跳");
}

// ---- The phone ----

void LongConnectionService::OnSuspended() {
    if (pausedByLifecycle || !desiredConnected) return;
    pausedByLifecycle = true;
    constexpr const char* Reason = "ApplicationPaused";
    // Only a working link may be kept through the pause. An attempt or a wait is ended in any
    // case, and OnResumed starts afresh.
    if (session.ServerUrlEndPoint().longConnectionDisconnectOnPause || !IsConnected()) Close(Reason);
    heartbeatAt.reset();
    UpdateStatus(LongConnectionStatus::Paused, Reason);
}

void LongConnectionService::OnResumed() {
    // A resume without a suspension that was acted on changes nothing, so a service nobody has
    // connected stays Idle.
    if (!std::exchange(pausedByLifecycle, false)) return;
    if (!desiredConnected)
        return UpdateStatus(LongConnectionStatus::Closed, "ApplicationResumedWithoutDesiredConnection");
    // The link was kept through the pause. Had it been lost meanwhile, no wait would have been
    // scheduled, and the attempt below makes up for it.
    if (connection) {
        ScheduleHeartbeat();
        return UpdateStatus(LongConnectionStatus::Connected, "ApplicationResumed");
    }
    Application::Current().Start(Open(++lastAttempt));
}

void LongConnectionService::OnQuit() {
    // With the connection gone, Close finds no open link and leaves out its warning, while
    // Disconnect still stops the attempts and publishes the last status.
    connection.reset();  // its end is no news any more
    Disconnect("Disposed");
}

}  // namespace ReZazerove
