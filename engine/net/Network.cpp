#include "net/Network.h"

#include "core/Application.h"

namespace engine {

static std::function<void()> WakesApplication() {
    return [&application = Application::Current()] { application.Wake(); };
}

Network::Network()
    : http(Application::Current().Service<TrustedCertificates>().file, WakesApplication()),
      sockets(Application::Current().Service<TrustedCertificates>().file, WakesApplication()) {
    Application::Current().phases.input.Add({this, &Network::Pump});
}

constexpr double SecondsToWakeUp = 1;

TaskOf<HttpAnswer> Fetch(HttpRequest request, std::function<void(const HttpClient::Progress&)> watch) {
    struct Exchange {
        HttpClient& client;
        HttpClient::Id id = 0;
        std::optional<HttpAnswer> answer;
        ~Exchange() { client.Abort(id); }
    } exchange{Application::Current().Service<Network>().http};

    // The application's clock counts, not the client's: a phone that wakes up finds its answer, not a time-out.
    const Clocks& clocks = Application::Current().clocks;
    const double start = clocks.Now(Clock::Unscaled);
    const double limit = std::exchange(request.totalSeconds, 0);
    std::string url = request.url;
    exchange.id =
        exchange.client.Send(std::move(request), [&](HttpAnswer answer) { exchange.answer = std::move(answer); });
    const auto answered = [&] {
        if (watch && !exchange.answer) watch(exchange.client.ProgressOf(exchange.id));
        return exchange.answer.has_value();
    };
    bool inTime = co_await Until(answered, limit, Clock::Real);
    // What has come in its sleep is still to be read.
    const bool hasSlept = clocks.Now(Clock::Unscaled) - start < limit - SecondsToWakeUp;
    if (!inTime && hasSlept) inTime = co_await Until(answered, SecondsToWakeUp, Clock::Unscaled);
    if (!inTime)
        co_return HttpAnswer{.outcome = HttpOutcome::OutOfTime,
                             .error = "no answer in time",
                             .url = std::move(url),
                             .wasSent = !exchange.client.Abort(exchange.id)};
    co_return std::move(*exchange.answer);
}

}  // namespace engine
