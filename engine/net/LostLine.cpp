#include "net/LostLine.h"

#include <algorithm>
#include <charconv>
#include <set>

#include "core/Application.h"
#include "core/Log.h"
#include "net/Network.h"

namespace engine {
namespace {

constexpr double LongestSilence = 4;      // seconds without a word, after which a connection is doubted
constexpr double LongestStandstill = 10;  // of an answer that has begun
constexpr double SecondsToWakeUp = 1;     // for what has come while the phone slept
constexpr double LongestRest = 300;       // that a server can ask for

bool IsLost(const HttpAnswer& answer) {
    return answer.outcome == HttpOutcome::NoConnection || answer.outcome == HttpOutcome::OutOfTime;
}

// What is known of the line, for all who use it.
struct Line : Object {
    static Line& Current() { return Application::Current().Service<Line>(); }

    // As seconds; a date would need the server's clock.
    void Heed(const HttpAnswer& answer) {
        const std::string_view text = answer.Header("Retry-After");
        double seconds = 0;
        const auto end = std::from_chars(text.data(), text.data() + text.size(), seconds).ptr;
        if (text.empty() || end != text.data() + text.size() || !(seconds > 0)) return;
        const double until = Application::Current().clocks.RealNow() + std::min(seconds, LongestRest);
        restsUntil = std::max(restsUntil, until);
    }

    void Note(const HttpAnswer& answer) {
        const auto url = Url::Parse(answer.url);
        if (!url) return;
        if (IsLost(answer) || answer.status >= 500)
            lost.insert(url->host);
        else if (lost.erase(url->host) > 0)
            ++returns;
        Heed(answer);
    }

    std::set<std::string> lost;  // servers that have not answered since
    int returns = 0;
    double restsUntil = 0;   // real time
    double lastSeconds = 0;  // that an answer has taken: a slow server must not be asked everything twice
    Random chance{static_cast<uint64_t>(Application::Current().clocks.UtcMilliseconds())};
};

// One request, which may be under way twice: then the first whole answer counts.
class Exchange {
public:
    Exchange(HttpRequest wanted, std::function<HttpHeaders()> seal)
        : request(std::move(wanted)), seal(std::move(seal)) {
        Send();
    }
    ~Exchange() { Abort(); }
    Exchange(const Exchange&) = delete;

    HttpClient::Progress Progress() const { return sent.back().client->ProgressOf(sent.back().id); }
    bool IsSilent() const { return !answer && Progress().received + Progress().expected == 0; }

    // Nothing has come for a while.
    void Doubt() {
        if (!IsSilent()) return;
        network.Doubt(sent.back().client);
        if (MayBeSentAgain()) Send();
    }

    // True when it had begun to leave.
    bool GiveUp() {
        if (IsSilent()) network.Doubt(sent.back().client);
        return Abort();
    }

    std::optional<HttpAnswer> answer;

private:
    struct Sending {
        std::shared_ptr<HttpClient> client;
        HttpClient::Id id;
    };

    bool MayBeSentAgain() const { return sent.size() < 2 && (request.method == "GET" || request.method == "HEAD"); }

    void Send() {
        HttpRequest sealed = request;
        if (seal)
            for (auto& header : seal()) sealed.headers.push_back(std::move(header));
        ++underWay;
        const auto& client = network.Http();
        sent.push_back({client, client->Send(std::move(sealed), [this](HttpAnswer next) { Take(std::move(next)); })});
    }

    void Take(HttpAnswer next) {
        --underWay;
        if (answer) return;
        const bool isLost = IsLost(next) && next.status == 0;
        if (next.outcome == HttpOutcome::OutOfTime) network.Doubt(sent.back().client);
        if (isLost && next.wasSent && MayBeSentAgain()) return Send();
        if (isLost && underWay > 0) return;
        answer = std::move(next);
    }

    bool Abort() {
        bool hasLeft = false;
        for (const Sending& each : std::exchange(sent, {})) hasLeft |= !each.client->Abort(each.id);
        return hasLeft;
    }

    HttpRequest request;
    std::function<HttpHeaders()> seal;
    Network& network = Application::Current().Service<Network>();
    std::vector<Sending> sent;
    int underWay = 0;
};

TaskOf<HttpAnswer> Fetch(HttpRequest request, std::function<HttpHeaders()> seal,
                         std::function<void(const HttpClient::Progress&)> watch) {
    // The application's clock counts, not the client's: a phone that wakes up finds its answer, not a time-out.
    const Clocks& clocks = Application::Current().clocks;
    const double start = clocks.Now(Clock::Unscaled), startReal = clocks.Now(Clock::Real);
    const double limit = std::exchange(request.totalSeconds, 0);
    request.silentSeconds = std::min(request.silentSeconds, LongestStandstill);
    if (FindHeader(request.headers, "User-Agent").empty())
        request.headers.emplace_back("User-Agent", Application::Current().Service<NetworkSettings>().agent);
    const std::string url = request.url;
    Exchange exchange(std::move(request), std::move(seal));
    const auto answered = [&] {
        if (watch && !exchange.answer) watch(exchange.Progress());
        return exchange.answer.has_value();
    };
    const double patience = std::max(LongestSilence, 2 * Line::Current().lastSeconds);
    bool inTime = false;
    if (limit == 0 || limit > patience) {
        inTime = co_await Until(answered, patience, Clock::Real);
        if (!inTime) exchange.Doubt();
    }
    const double left = limit - (clocks.Now(Clock::Real) - startReal);
    if (!inTime && (limit == 0 || left > 0)) inTime = co_await Until(answered, limit == 0 ? 0 : left, Clock::Real);
    // What has come in its sleep is still to be read.
    const bool hasSlept = clocks.Now(Clock::Unscaled) - start < limit - SecondsToWakeUp;
    if (!inTime && hasSlept) inTime = co_await Until(answered, SecondsToWakeUp, Clock::Unscaled);
    if (!inTime)
        exchange.answer = HttpAnswer{
            .outcome = HttpOutcome::OutOfTime, .error = "no answer in time", .url = url, .wasSent = exchange.GiveUp()};
    const double took = clocks.Now(Clock::Unscaled) - start;
    if (limit > 0) Line::Current().lastSeconds = IsLost(*exchange.answer) ? 0 : took;
    Line::Current().Note(*exchange.answer);
    co_return std::move(*exchange.answer);
}

}  // namespace

TaskOf<HttpAnswer> Fetch(HttpRequest request, std::function<void(const HttpClient::Progress&)> watch) {
    return Fetch(std::move(request), nullptr, std::move(watch));
}

TaskOf<HttpAnswer> Fetch(HttpRequest request, std::function<HttpHeaders()> seal) {
    return Fetch(std::move(request), std::move(seal), nullptr);
}

// ---- Asking again

double Pauses::Vary(double seconds) {
    Line& line = Line::Current();
    const double varied = seconds * (0.5 + line.chance.Real());
    const double rest = line.restsUntil - Application::Current().clocks.RealNow();
    return rest > 0 ? rest + varied : varied;
}

ConditionWait Pauses::Wait() {
    return Until([before = Returns()] { return Returns() != before; }, Next(), Clock::Real);
}

int Pauses::Returns() {
    return Line::Current().returns;
}

double Pauses::Next() {
    return Vary(std::exchange(next, std::min(2 * next, longest)));
}

// ---- Downloads

HttpRequest Download::Rest(HttpRequest request) const {
    if (received.empty()) return request;
    request.headers.emplace_back("Range", "bytes=" + std::to_string(received.size()) + "-");
    request.headers.emplace_back("Accept-Encoding", "identity");  // places are those of the file itself
    request.maxBytes -= std::min(request.maxBytes, received.size());
    return request;
}

HttpAnswer Download::Join(HttpAnswer answer) {
    constexpr int Partial = 206, NoSuchPart = 416;
    const std::string place = "bytes " + std::to_string(received.size()) + "-";
    const bool isRest = answer.status == Partial && answer.Header("Content-Range").starts_with(place);
    if (isRest) answer.body.insert(0, received);
    const bool isWrong = answer.status == NoSuchPart || answer.outcome == HttpOutcome::TooLarge;
    if (isWrong || (answer.status == Partial && !isRest)) {
        Reject(answer);
    } else if (answer.outcome != HttpOutcome::Success && answer.body.size() > received.size() && answer.status < 300) {
        const bool isFileItself = answer.Header("Content-Encoding").empty();
        if (isFileItself) received = answer.body;
        hasBegun = true;
    }
    return answer;
}

// A whole answer may be somebody else's, as a portal's page: what was there before it can still be right.
void Download::Reject(HttpAnswer& answer) {
    if (answer.status != 200) received.clear();
    if (answer.outcome == HttpOutcome::Success) answer.outcome = HttpOutcome::BrokenBody;
    ++rejected;
}

TaskOf<bool> Download::MayGoOn(const HttpAnswer& answer) {
    constexpr int MostTries = 3, MostTriesOnceBegun = 6;
    constexpr int TooManyRequests = 429;
    using enum HttpOutcome;
    const bool mayPass = answer.outcome == StatusError    ? answer.status >= 500 || answer.status == TooManyRequests
                         : answer.outcome == NoConnection ? hasBegun
                                                          : answer.outcome != Success;
    if (received.size() > std::exchange(before, received.size())) {
        triesInVain = 0;
        pauses.Reset();
    }
    ++triesInVain;
    if (!mayPass || rejected >= MostTries || triesInVain >= (hasBegun ? MostTriesOnceBegun : MostTries))
        co_return false;
    co_await pauses.Wait();
    co_return true;
}

std::vector<std::pair<std::string, std::string>> FilmOptions(const NetworkSettings& settings) {
    std::vector<std::pair<std::string, std::string>> options = {
        {"rw_timeout", "10000000"},  // microseconds without a byte
        {"reconnect", "1"},
        {"reconnect_delay_max", "8"},
        {"user_agent", settings.agent},
    };
    if (!settings.certificates.empty()) options.emplace_back("ca_file", settings.certificates);
    return options;
}

}  // namespace engine
