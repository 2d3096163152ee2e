#pragma once
#include <string>
#include <utility>
#include <vector>

#include "core/Ref.h"
#include "core/Task.h"
#include "core/maths/Random.h"
#include "net/HttpClient.h"

// What a lost, silent or slow line does to whoever speaks over it. Nobody else decides what is sent again.
//
//                 nothing new for 4 s        lost before a word       ended without success
//   question      asked once more, on a      the same                 its service asks again after `Pauses`
//   (GET, HEAD)   new connection
//   command       waits for its answer,      never sent again here    its service finds out what has become of it,
//   (all others)  unless the line is dead                             and asks again after `Pauses`
//   download      as a question; after 10 s without a byte it ends    `Download` goes on where it stopped
//   film          10 s without a byte, then on where it stopped       gives up after half a minute
//   push channel  asked for a sign of life, and closed without one    opened anew after a pause, for ever
//
// All addresses of a name are tried side by side, so one that leads nowhere costs nothing. Certificates are always
// checked.
//
// A slow server and a dead line are told apart by the phone's system: a line is dead when what was sent on a kept
// connection is not even confirmed for 6 s. The push channel says something every 20 s, and has 10 s for an echo.
//
// Why HTTP/2, when it is worse with a line that dies in silence: all requests of a phone wait on its one connection,
// and the library goes on using it. But after an outage every phone asks a dozen things at once. With HTTP/1.1 that is
// ten connections with ten handshakes each, just when the server has most to do; on a slow line it is also what takes
// longest. So requests share a connection, and the first that hears nothing for 4 s leads all later ones away from it:
// `Network::Doubt`. A command that was under way is then in doubt after 6 s, or at most its 10 s.
namespace engine {

// What the application tells servers of itself, and whom it trusts. Set before the first request. A service.
struct NetworkSettings {
    std::string certificates;  // a file of trusted ones, for devices whose system has none; empty for the system's
    std::string agent = "Engine/1";  // "User-Agent"; there are firewalls that refuse who sends none
};

// One request to its end. `totalSeconds` runs on the application's real clock. A task that is stopped meanwhile
// aborts its request. `watch` hears once a frame how far it is.
//
//     HttpAnswer answer = co_await Fetch({.url = address, .redirects = 3});
TaskOf<HttpAnswer> Fetch(HttpRequest request, std::function<void(const HttpClient::Progress&)> watch = {});
// The same with further headers that are good for one sending, such as a signature with its time: made each time.
TaskOf<HttpAnswer> Fetch(HttpRequest request, std::function<HttpHeaders()> seal);

// The waits of whoever goes on asking by itself. Each is about twice as long as the one before, and has chance in it:
// phones that have lost the same server in the same moment must not come back in the same moment.
class Pauses {
public:
    explicit Pauses(double first = 1, double longest = 15) : first(first), longest(longest), next(first) {}
    double Next();  // seconds
    void Reset() { next = first; }
    // co_await pauses.Wait(): ends early when the line is back.
    ConditionWait Wait();

    // How often a server has answered again after it was lost: nobody who waits for that need wait any longer.
    static int Returns();

    // Chance for a wait whose length is settled elsewhere: between half and one and a half times as long.
    static double Vary(double seconds);

private:
    double first, longest, next;
};

// Repeats whose number and pauses are settings, while a player waits for what comes of them:
//
//     Tries tries(limit);
//     do answer = co_await Ask();
//     while (MayPass(answer) && co_await tries.Again(1));
class Tries {
public:
    explicit Tries(int most) : most(most) {}
    int Made() const { return made; }
    bool IsLast() const { return made >= most; }
    // After so many seconds; false when that was the last.
    TaskOf<bool> Again(double seconds);

private:
    int most, made = 1;
};

// A file that comes in as many pieces as the line makes of it:
//
//     Download download;
//     do answer = download.Join(co_await Fetch(download.Rest({.url = address})));
//     while (co_await download.MayGoOn(answer));
class Download {
public:
    // The same request for what is still missing.
    HttpRequest Rest(HttpRequest request) const;
    size_t Received() const { return received.size(); }
    // The answer with all that has come so far.
    HttpAnswer Join(HttpAnswer answer);
    // What has come is not what was wanted: it is forgotten, and the answer counts as a broken one.
    void Reject(HttpAnswer& answer);
    // After a pause. False for a success, for what will not pass, and when nothing more has come for too long. Whether
    // there is a network at all, the caller knows better; one that has been there will come back.
    TaskOf<bool> MayGoOn(const HttpAnswer& answer);

private:
    std::string received;
    size_t before = 0;  // the last attempt
    bool hasBegun = false;
    int triesInVain = 0, rejected = 0;
    Pauses pauses;
};

// The same for films, which the media library fetches itself: its options, by name.
std::vector<std::pair<std::string, std::string>> FilmOptions(const NetworkSettings& settings);

}  // namespace engine
