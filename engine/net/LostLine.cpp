/*
 * Gets requests through a line that fails now and then. `Fetch` sends through an `Exchange`, lets
 * `Patience` decide how long to wait, and notes the result in `Line`, which knows the servers that
 * have gone silent. When one of them answers again, `Line` raises `returns`, and that ends the
 * waits of `Pauses` and `Tries` early. A `Download` is used in a circle: `Rest` prepares the
 * request, `Join` adds its answer to what is there, and `MayGoOn` decides on another round and
 * waits for it.
 */
#include "net/LostLine.h"

#include <algorithm>
#include <set>

#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "net/Network.h"
#include "net/Patience.h"

namespace engine {
namespace {

constexpr double LongestStandstill = 10;  // seconds, of an answer that has begun
constexpr double RarestReturn = 10;       // a server that answers only half of what it is asked is back all the time

// An answer that broke off isn't lost in this sense: the server was reached.
bool IsLost(const HttpAnswer& answer) {
    return answer.outcome == HttpOutcome::NoConnection || answer.outcome == HttpOutcome::OutOfTime;
}

bool IsQuestion(const HttpRequest& request) {
    return request.method == "GET" || request.method == "HEAD";
}

// What is known of the line, for all who use it.
struct Line : Object {
    static Line& Current() { return Application::Current().Service<Line>(); }

    void Note(const HttpAnswer& answer) {
        const auto url = Url::Parse(answer.url);
        if (!url) return;
        const double now = Application::Current().clocks.RealNow();
        // A status of 500 and above counts like silence, though the server did answer. A 404 shows
        // that it is back.
        if (IsLost(answer) || answer.status >= 500) {
            // The time is tested first, so a host that answers too early stays in the set. After a
            // return at 100 seconds, an answer at 105 changes nothing, while one at 111 still
            // counts as the return.
            lost.insert(url->host);
        } else if (now >= nextReturn && lost.erase(url->host) > 0) {
            ++returns;
            nextReturn = now + RarestReturn;
        }
    }

    std::set<std::string> lost;  // servers that have not answered since
    int returns = 0;
    double nextReturn = 0;   // real time
    // Taken from requests with a limit and set to 0 by a lost one. `Patience` gets it at the start
    // of the next `Fetch`.
    double lastSeconds = 0;  // that an answer has taken
    Random chance{static_cast<uint64_t>(Application::Current().clocks.UtcMilliseconds())};
};

// One request, which may be under way twice: then the first whole answer counts.
class Exchange {
public:
    Exchange(HttpRequest wanted, std::function<HttpHeaders()> seal)
        : request(std::move(wanted)), seal(std::move(seal)) {
        Send();
    }
    // The callbacks hold `this`, so none may be left when the object goes. For the same reason it
    // can't be copied.
    ~Exchange() { Abort(); }
    Exchange(const Exchange&) = delete;

    // Needs at least one sending. `GiveUp` empties the list, so nothing may ask for progress after
    // it.
    HttpClient::Progress Progress() const { return sent.back().client->ProgressOf(sent.back().id); }

    // Something has come since the last look.
    bool HasNews() { return Changes(heard, Progress().received + Progress().expected); }

    void Doubt() {
        // Told before `Send` asks for a client, so that the network can choose another. The first
        // sending isn't aborted and may still win.
        network.Doubt(sent.back().client);
        if (MayBeSentAgain()) Send();
    }

    // True when it had begun to leave.
    bool GiveUp(bool isStill) {
        // Must come before `Abort`, which empties `sent`.
        if (isStill) network.Doubt(sent.back().client);
        return Abort();
    }

    std::optional<HttpAnswer> answer;

private:
    struct Sending {
        std::shared_ptr<HttpClient> client;
        HttpClient::Id id;
    };

    bool MayBeSentAgain() const { return sent.size() < 2 && IsQuestion(request) && request.mayBeSentTwice; }

    void Send() {
        // A copy without seal is kept, so a second sending gets headers freshly made by `seal` and
        // not those of the first.
        HttpRequest sealed = request;
        if (seal)
            for (auto& header : seal()) sealed.headers.push_back(std::move(header));
        ++underWay;
        // The progress of the new sending begins at 0, and what the one before had received
        // mustn't count against it.
        heard = 0;
        const std::shared_ptr<HttpClient> client = network.Http();
        // Holds a plain pointer, as the client keeps this callback and a shared one would keep the
        // client alive through itself. `sent` owns the client for as long as the callback can run.
        const auto take = [this, asked = client.get()](HttpAnswer next) { Take(std::move(next), *asked); };
        sent.push_back({client, client->Send(std::move(sealed), take)});
    }

    void Take(HttpAnswer next, const HttpClient& from) {
        --underWay;
        if (answer) return;
        // Without a status nothing of an answer was seen. A timeout after a 200 is cut but not
        // lost, so it isn't sent again here.
        const bool isLost = IsLost(next) && next.status == 0;
        const bool isCut = IsLost(next) || next.outcome == HttpOutcome::BrokenBody;
        if (next.outcome == HttpOutcome::OutOfTime && &from == sent.back().client.get())
            network.Doubt(sent.back().client);
        // For instance a kept connection that the server had closed: the request left and no
        // answer came. One that didn't even leave is reported at once.
        if (isLost && next.wasSent && MayBeSentAgain()) return Send();
        // While the other sending is still under way, it decides. If that one is cut too,
        // `underWay` is 0 and its answer counts.
        if (isCut && underWay > 0) return;
        answer = std::move(next);
    }

    bool Abort() {
        bool hasLeft = false;
        // Empties the list, so the destructor does nothing after `GiveUp`. The combined assignment
        // doesn't stop at the first true, so every sending is aborted.
        for (const Sending& each : std::exchange(sent, {})) hasLeft |= !each.client->Abort(each.id);
        return hasLeft;
    }

    HttpRequest request;
    std::function<HttpHeaders()> seal;
    Network& network = Application::Current().Service<Network>();
    std::vector<Sending> sent;
    int underWay = 0;
    std::uint64_t heard = 0;  // of the last sending
};

TaskOf<HttpAnswer> Fetch(HttpRequest request, std::function<HttpHeaders()> seal,
                         std::function<void(const HttpClient::Progress&)> watch) {
    const Clocks& clocks = Application::Current().clocks;
    const double start = clocks.Now(Clock::Unscaled), startReal = clocks.Now(Clock::Real);
    // The limit is taken out of the request, or each sending would get the full time anew from its
    // client.
    const double limit = std::exchange(request.totalSeconds, 0);  // by our clocks, not by the client's
    request.silentSeconds = std::min(request.silentSeconds, LongestStandstill);
    if (FindHeader(request.headers, "User-Agent").empty())
        request.headers.emplace_back("User-Agent", Application::Current().Service<NetworkSettings>().agent);
    // Copied now because the request is moved away below, and an answer made here still has to
    // name its address.
    const std::string url = request.url;
    Line& line = Line::Current();

    Exchange exchange(std::move(request), std::move(seal));
    Patience patience(limit, line.lastSeconds);
    auto next = Patience::Next::Wait;
    const auto look = [&] {
        if (exchange.answer) return true;
        if (watch) watch(exchange.Progress());
        // Stored outside the lambda, so that the loop knows why it was woken. `HasNews` also
        // remembers what it has seen and should be asked once per look.
        next =
            patience.Look(clocks.Now(Clock::Real) - startReal, clocks.Now(Clock::Unscaled) - start, exchange.HasNews());
        return next != Patience::Next::Wait;
    };
    while (!exchange.answer) {
        co_await Until(look);
        if (exchange.answer) break;
        // After a doubt the loop goes on waiting, perhaps with two sendings. Anything else that
        // wakes it without an answer ends the exchange.
        if (next == Patience::Next::Doubt)
            exchange.Doubt();
        else
            exchange.answer = HttpAnswer{.outcome = HttpOutcome::OutOfTime,
                                         .error = "no answer in time",
                                         .url = url,
                                         .wasSent = exchange.GiveUp(patience.WasSilent())};
    }
    if (limit > 0) line.lastSeconds = IsLost(*exchange.answer) ? 0 : clocks.Now(Clock::Unscaled) - start;
    line.Note(*exchange.answer);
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

static ConditionWait UntilTheLineIsBack(double longest) {
    // Remembers the count at the start of the wait. The return of any server ends it, else
    // `longest` does, in real time.
    return Until([before = Pauses::Returns()] { return Pauses::Returns() != before; }, longest, Clock::Real);
}

double Pauses::Vary(double seconds) {
    // With 0.25 from `Real`, 4 seconds become 3.
    return seconds * (0.5 + Line::Current().chance.Real());
}

ConditionWait Pauses::Wait() {
    return UntilTheLineIsBack(Next());
}

int Pauses::Returns() {
    return Line::Current().returns;
}

double Pauses::Next() {
    // Returns the present pause and stores the doubled one: from 1 with a longest of 8 that is 1,
    // 2, 4, 8, 8. The variation comes after the limit and can exceed it.
    return Vary(std::exchange(next, std::min(2 * next, longest)));
}

TaskOf<bool> Tries::Again(double seconds) {
    // The last try isn't followed by a wait. Otherwise the try is counted before the pause, and 0
    // seconds go on at once.
    if (IsLast()) co_return false;
    ++made;
    if (seconds > 0) co_await UntilTheLineIsBack(seconds);
    co_return true;
}

// ---- Downloads

HttpRequest Download::Rest(HttpRequest request) const {
    if (received.empty()) return request;
    // Places count from 0: with 1000 bytes received, "bytes=1000-" asks for the first one missing.
    request.headers.emplace_back("Range", "bytes=" + std::to_string(received.size()) + "-");
    request.headers.emplace_back("Accept-Encoding", "identity");  // places are those of the file itself
    return request;
}

HttpAnswer Download::Join(HttpAnswer answer) {
    constexpr int Partial = 206, NoSuchPart = 416;
    // The dash belongs to the comparison: without it, a part that starts at 10000 would pass for
    // one that starts at 1000.
    const std::string place = "bytes " + std::to_string(received.size()) + "-";
    const bool isRest = answer.status == Partial && answer.Header("Content-Range").starts_with(place);
    // From here on the body is the file from its first byte, the same as in a whole answer.
    if (isRest) answer.body.insert(0, received);
    const bool isWrong = answer.status == NoSuchPart || answer.outcome == HttpOutcome::TooLarge;
    if (isWrong || (answer.status == Partial && !isRest)) {
        Reject(answer);
    } else if (answer.outcome != HttpOutcome::Success && answer.body.size() > received.size() && answer.status < 300) {
        // Of an encoded answer the body holds decoded bytes, whose number is no place in what the
        // server sends. It can't be continued, but it shows that the download had begun.
        const bool isFileItself = answer.Header("Content-Encoding").empty();
        if (isFileItself) received = answer.body;
        hasBegun = true;
    }
    return answer;
}

// A whole answer may be somebody else's, as a portal's page: what was there before it can still be right.
void Download::Reject(HttpAnswer& answer) {
    if (answer.status != 200) received.clear();
    // A complete answer of the wrong content would otherwise look like the end of the download to
    // `MayGoOn`.
    if (answer.outcome == HttpOutcome::Success) answer.outcome = HttpOutcome::BrokenBody;
    ++rejected;
}

TaskOf<bool> Download::MayGoOn(const HttpAnswer& answer) {
    constexpr int MostTries = 3, MostTriesOnceBegun = 6;
    constexpr int TooManyRequests = 429;
    using enum HttpOutcome;
    // Of the error statuses, only 429 and those from 500 on may pass with time. A missing
    // connection is worth another try only once some of the file has come.
    const bool mayPass = answer.outcome == StatusError    ? answer.status >= 500 || answer.status == TooManyRequests
                         : answer.outcome == NoConnection ? hasBegun
                                                          : answer.outcome != Success;
    // Compares with the size at the last call and stores the new one. Growth from 1000 to 1500
    // starts the tries and the pauses afresh, so a slow download may need many rounds.
    if (received.size() > std::exchange(before, received.size())) {
        triesInVain = 0;
        pauses.Reset();
    }
    ++triesInVain;
    // Before anything has come, the third failure is the last; afterwards it is the sixth without
    // progress. `rejected` isn't reset by progress.
    if (!mayPass || rejected >= MostTries || triesInVain >= (hasBegun ? MostTriesOnceBegun : MostTries))
        co_return false;
    co_await pauses.Wait();
    co_return true;
}

std::vector<std::pair<std::string, std::string>> FilmOptions(const NetworkSettings& settings) {
    // The names are those of FFmpeg's network options. The first value is 10 seconds, as long as
    // `LongestStandstill` allows.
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
