#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace localserver {

struct House;
struct Player;
class World;

// Those that the server starts with; tables/server/Accounts.xml says what they have.
inline namespace accounts {
constexpr const char* Newcomer = "13800000001";
constexpr const char* Beginner = "13800000002";  // in the middle of the first guide
constexpr const char* Returning = "13800000003";
constexpr const char* Rich = "13800000004";
constexpr const char* NeverApproved = "13800000005";
constexpr const char* Banned = "13800000006";
constexpr const char* Apprentice = "13800000007";  // on the way to her first visit of the dessert shop
}  // namespace accounts

// The game server for your own machine: the whole protocol over HTTP and WebSocket, on loopback only, with simple and
// honest rules behind it. It serves from a thread of its own; every method may be called from any thread.
//
//     LocalServer server({.approveLogins = true});
//     server.Start();
//     … server.Url() …
//
// Its pages: "/" shows the accounts, who is logged in and what happened last; on "/approve" an account's owner lets a
// login in; "/accounts/new" and "/feedback" are where the game sends its players.
class LocalServer {
public:
    struct Options {
        std::uint16_t port = 0;                           // 0 takes a free one
        std::filesystem::path state;                      // the file that remembers the players; empty: none does
        std::filesystem::path tables = "content/tables";  // the design tables, shared with the game
        std::filesystem::path files;                      // the folder whose files the resource directory hands out
        bool approveLogins = false;                       // nobody has to open the approval page
        std::chrono::seconds approvalTakes{0};            // then
        std::string signatureSecret;                      // when set, requests without a good signature are refused
        std::int64_t standsAt = 0;                        // Unix seconds; when set, time passes only by Pass
        std::function<void(std::string_view)> log;        // takes one line per event, from the serving thread
    };

    // Throws when a table or the state file cannot be read.
    explicit LocalServer(Options options);
    ~LocalServer();

    // Throws when the port is taken or the state cannot be saved. A stopped server starts again with the players that
    // it had.
    void Start();
    void Stop();
    bool HasSaved() const;  // what a stopped server knows is in its file, if it has one

    std::uint16_t Port() const;
    std::string Url() const;  // "http://127.0.0.1:" and the port

    // Accounts: a new one that starts like another, by phone number; what its owner says to the login that waits; and
    // whether that is needed at all from now on.
    void AddAccount(const std::string& phone, const std::string& like);
    void AnswerLogin(const std::string& phone, bool approved);  // throws when none waits
    void ApproveLogins(bool approve);

    // All that is remembered of an account, as JSON with the names of State.h; and two ways to arrange it, of which the
    // game is told nothing but what `edit` tells. The objects of `changes` are merged: {"bag":{"03302":0}}.
    std::string Account(const std::string& phone) const;
    void Change(const std::string& phone, const std::string& changes);
    void Edit(const std::string& phone, const std::function<void(World&, Player&)>& edit);
    int Requests(const std::string& path) const;  // that an endpoint has had; it is named as below
    // What became of a request, by its "X-Request-Id"; the latest ten thousand are remembered.
    struct Deed {
        std::string requestId, what;  // "POST /game/mail/claim"
        bool isDone = false;          // carried out, whether or not its answer arrived
    };
    std::optional<Deed> DeedOf(const std::string& requestId) const;

    // Trouble on purpose, for the next `times` requests of an endpoint, which is named by its path without the query;
    // open parts of a path may be left open: "/game/scene/{id}/enter", and "*" is whichever comes next.
    struct Refusal {
        std::vector<std::string> arguments;
        int code = 400;    // the envelope's
        int status = 200;  // HTTP's; from 500 on the answer is no envelope, only a "detail"
        int times = 1;
    };
    void Refuse(const std::string& path, const std::string& messageCode, Refusal refusal);
    void Refuse(const std::string& path, const std::string& messageCode) { Refuse(path, messageCode, {}); }
    void Delay(const std::string& path, std::chrono::milliseconds delay, int times = 1);  // acts, then answers late
    // Takes the request, and acts and answers only then, also when the game has given it up.
    void ActLate(const std::string& path, std::chrono::milliseconds delay, int times = 1);
    void Cut(const std::string& path, int times = 1);     // acts, then closes the connection instead of answering
    void Repeat(const std::string& path, int times = 1);  // says the endpoint's last answer again and does nothing
    void ForgetTroubles();                                // those that are still to come

    // A fact for an account's open push channels; `data` is a JSON object.
    void Push(const std::string& phone, const std::string& action, const std::string& data);
    void LosePushes(bool lose);                 // from now on, everybody's
    void RepeatPushes(bool repeat);             // each is sent twice
    void Disconnect(const std::string& phone);  // cuts its push channels
    bool Connected(const std::string& phone) const;

    // Time and tokens.
    void MoveClock(std::chrono::seconds forward);
    void ExpireTokens();  // every access token now in use

    // For whoever drives the clock of a server that stands, and waits for all that is on its way before he moves it.
    void Pass(std::chrono::microseconds time);
    int SendDueAnswers();      // acts and answers where a delay is over; returns how many requests still wait
    std::size_t Said() const;  // on the push channels that are open now: one for the opening and one for each text

    // What the update manifest says; an empty message takes it back.
    void SetMaintenance(const std::string& message);
    void SetForcedUpdate(const std::string& message, const std::string& url);

    // The resource directory: files that it keeps to itself, and how long its addresses work (0: for good).
    void HideFile(const std::string& fileName);
    void ExpireFilesAfter(std::chrono::seconds lifetime);

private:
    std::unique_ptr<House> house;
};

}  // namespace localserver
