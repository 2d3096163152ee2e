/*
 * Turns the messages of a long connection into signals on the bus. Attach registers one handler
 * for the actions in the route table and also listens to the raw messages. A known action goes
 * through DispatchEnvelope, where its route publishes a fact, drops the message or asks for its
 * domains to be read again. An action that the table does not know is passed on by OnRawEnvelope
 * as an UnknownPushSignal. Detach undoes both registrations and frees the connection for another
 * dispatcher.
 */
#include "MainGame.PushCore/GamePushDispatcher.h"

#include <algorithm>

#include "MainGame.PushCore/PushRoutingBootstrap.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Tools/DebugLogger.h"
#include "ReZazerove/Tools/LogWords.h"
#include "core/Application.h"
#include "core/formats/Format.h"

namespace ReZazerove {
namespace {

struct AttachedServices {
    std::vector<Ref<LongConnectionService>> all;
};
// The list belongs to the running Application, which is why Detach first asks whether there still
// is one.
auto& Attached() {
    return Application::Current().Service<AttachedServices>().all;
}

const Json Nothing;
// Gives back a reference, either to the argument or to the lasting Nothing, so the argument must
// outlive its use.
const Json& ObjectOrNothing(const Json& json) {
    return json.AsObject() ? json : Nothing;
}

DomainEventMeta MetaOf(const LongConnectionMessageEnvelope& envelope) {
    DomainEventMeta meta{.eventId = envelope.headers.FirstValue({"eventId", "event_id"}).To<std::string>().value_or(""),
                         .serverSequence = envelope.headers.FirstValue({"serverSeq", "server_seq"}).To<int64_t>(),
                         .sessionGeneration = envelope.sessionGeneration};
    // A timestamp that is absent, zero or negative leaves serverAt unset, so that it does not pass
    // for a real time.
    if (envelope.timestamp.value_or(0) >= 1) meta.serverAt = envelope.timestamp;
    return meta;
}

std::string Shown(const Json& data) {
    return NewPlatformDebugLog::Truncate(data.HasValue() ? data.Print() : "<null>", 1200);
}

}  // namespace

void GamePushDispatcher::Attach(LongConnectionService& service) {
    if (longConnection || IsAttachedTo(&service)) return;
    Attached().push_back(&service);
    // The routes must be there before the loop below reads them, or no handler would be
    // registered.
    PushRoutingBootstrap::EnsureRegistered();
    longConnection = &service;
    for (const PushRoute& route : PushRoutingBootstrap::Routes().Routes()) {
        // Routes may share an action. The set lets it be registered once, since a second handler
        // would dispatch the same push twice.
        if (handledActions.insert(route.action).second)
            service.RegisterHandler(route.action, {this, &GamePushDispatcher::DispatchEnvelope});
    }
    SignalBus::Subscribe(this, &GamePushDispatcher::OnRawEnvelope);
}

void GamePushDispatcher::Detach() {
    if (!Application::Exists()) return;
    if (longConnection) {
        std::erase(Attached(), longConnection);
        for (const std::string& action : handledActions)
            longConnection->UnregisterHandler(action, {this, &GamePushDispatcher::DispatchEnvelope});
        SignalBus::Unsubscribe(this, &GamePushDispatcher::OnRawEnvelope);
    }
    handledActions.clear();
    longConnection = nullptr;
}

bool GamePushDispatcher::IsAttachedTo(const LongConnectionService* service) {
    return service && std::ranges::any_of(Attached(), [&](const auto& one) { return one == service; });
}

void GamePushDispatcher::DispatchEnvelope(const LongConnectionMessageEnvelope& envelope) {
    const std::string& action = envelope.action;
    const Json& data = ObjectOrNothing(envelope.data);
    PushRoute::Result result{ParseOutcome::Drop, ""};
    // The session generation is set before anything can fail, so an invalidation still carries it
    // when MetaOf throws on a malformed header.
    DomainEventMeta meta{.sessionGeneration = envelope.sessionGeneration};
    const PushRoute* found = nullptr;
    try {
        found = PushRoutingBootstrap::Routes().Resolve(action, data, envelope.headers);
        if (!found) return;
    } catch (const JsonError&) {
        return;  // an event type that is no text belongs to nobody
    }
    const PushRoute route = *found;  // a listener may log out, which empties the table
    try {
        meta = MetaOf(envelope);
        result = route.deliver(data, envelope.headers, meta);
    } catch (const JsonError& error) {
        // A payload that cannot be read may still mean that something changed, so it leads to a
        // new read of the domains instead of a drop.
        result = {ParseOutcome::Invalidate, std::string("解析异常: ") + error.what()};
    }
    if (result.outcome == ParseOutcome::Drop && NewPlatformDebugLog::Enabled()) {
        NewPlatformDebugLog::Warn(NewPlatformDebugLog::CatPush,
                                  Format("推送载荷被丢弃 action={0} reason={1} "
                                         "data={2}（若这是 TASK_COMPLETED/TASK_PROGRESS，任务挂件就永远拿不到完成态）",
                                         action, NewPlatformDebugLog::Or(result.text, "<null>"), Shown(data)));
    }
    if (result.outcome != ParseOutcome::Invalidate) return;
    NewPlatformDebugLog::Warn(NewPlatformDebugLog::CatPush,
                              Format("推送解析为失效 action={0} hint={1} → 对预期域发 "
                                     "DomainInvalidatedSignal（触发权威重拉）",
                                     action, NewPlatformDebugLog::Or(result.text, "<null>")));
    // One signal goes out for each domain of the route, and none when it names no domain. A
    // finished dispatch without its id, for example, invalidates both Friend and Dispatch.
    for (DomainId domain : route.options.expectedDomains)
        SignalBus::Publish(DomainInvalidatedSignal{domain, result.text, action, meta});
}

void GamePushDispatcher::OnRawEnvelope(const LongConnectionMessageReceivedSignal& signal) {
    const LongConnectionMessageEnvelope& envelope = signal.envelope;
    // Known actions reach DispatchEnvelope through their handlers; without this they would be
    // reported as unknown as well.
    if (PushRoutingBootstrap::Routes().IsKnownAction(envelope.action)) return;
    const Json& data = ObjectOrNothing(envelope.data);
    if (NewPlatformDebugLog::Enabled()) {
        constexpr std::string_view ControlActions[] = {"AUTH_ERROR", "HEARTBEAT_PONG", "CLIENT_MESSAGE_WARNING",
                                                       "MESSAGE_VIOLATION"};
        // Only the wording of the log depends on this. A control frame is published as unknown
        // like the others.
        bool isControl = std::ranges::find(ControlActions, envelope.action) != std::end(ControlActions);
        NewPlatformDebugLog::Warn(
            NewPlatformDebugLog::CatPush,
            Format(
                "未识别推送 action={0}{1} message={2} success={3} data={4} → 已转发 UnknownPushSignal（无业务消费者）",
                envelope.action, isControl ? "（服务端控制帧）" : "",
                NewPlatformDebugLog::Or(envelope.message, "<null>"), TrueOrFalse(envelope.success.value_or(false)),
                Shown(data)));
    }
    SignalBus::Publish(UnknownPushSignal{envelope.action, data});
}

}  // namespace ReZazerove
