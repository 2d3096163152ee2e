/*
 * Times a push from its JSON text, through parsing and routing, to a listener that adds up the
 * progress.
 */
#include "MainGame.PushCore/GamePushDispatcher.h"
#include "MainGame.PushCore/PushRoutingBootstrap.h"
#include "ReZazerove/SignalBus.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "testing/Bench.h"

namespace ReZazerove {

// From the text on the socket to the last listener.
BENCH(push) {
    Application application;
    GamePushDispatcher dispatcher;
    // The dispatcher is never attached, and Attach is what otherwise fills the route table.
    PushRoutingBootstrap::EnsureRegistered();
    struct : Object {
        void OnProgress(const TaskProgressFact& fact) { sum += fact.currentProgress; }
        int64_t sum = 0;
    } listener;
    SignalBus::Subscribe(&listener, &decltype(listener)::OnProgress);
    const std::string frame =
        R"({"action":"TASK_PROGRESS","success":true,"message":null,"headers":{"eventId":"5f2b","serverSeq":12},)"
        R"("data":{"taskId":7,"currentProgress":3,"targetValue":5,"progressVersion":9},"timestamp":1700000000000})";
    // Parse is inside the timed call, so its cost is part of the result. The frame has headers and
    // a timestamp, so that the metadata is read as well.
    double price = engine::bench::MicrosecondsPer(
        2000, [&] { dispatcher.DispatchEnvelope(*LongConnectionMessageEnvelope::Parse(frame)); });
    engine::bench::Report("push.frame_to_fact", price, "us");
}

}  // namespace ReZazerove
