/*
 * Answers the game's requests, its push channels and a few pages for people from one serving
 * thread, which owns the players' state while it runs. A request comes in through Take and Serve;
 * Route leads it to a file, a page or the game's rules, unless a trouble ordered beforehand takes
 * its place. What the rules have to tell gathers in world.pushes, and SendPushes gives it to open
 * channels or keeps it with the player. Calls from other threads reach the world through Do, so
 * the state has no lock. Start and Stop begin and end that thread; the state outlives it, so a
 * stopped server can be asked, changed and started again.
 */
#include "localserver/LocalServer.h"

#include <openssl/hmac.h>

#include <algorithm>
#include <atomic>
#include <future>
#include <iostream>
#include <thread>

#include "localserver/Accounts.h"
#include "localserver/Directory.h"
#include "localserver/Login.h"
#include "localserver/Pages.h"
#include "localserver/StateFile.h"
#include "localserver/TableChanges.h"
#include "localserver/Troubles.h"
#include "localserver/rules/Rules.h"
#include "localserver/wire/Pushes.h"
#include "localserver/wire/Sockets.h"

namespace localserver {

namespace {

// PushesKept counts for one player; the other two count for the whole server.
constexpr std::size_t EventsKept = 60, DeedsKept = 10'000, PushesKept = 100;
// Also the mark of success: Serve begins with this outcome, and Send calls the event good if it is
// still there at the end.
constexpr std::string_view Fine = "好 OK";

// Somebody has asked for what cannot be done. The text is for a person.
struct Mistake : std::runtime_error {
    using std::runtime_error::runtime_error;
};

Reply AsJson(int status, const json::value& body) {
    return {status, "application/json; charset=utf-8", json::serialize(body)};
}
// DENY keeps browsers from showing these pages in a frame of another site, where a reader could
// press a button without knowing what it belongs to.
Reply AsPage(std::string html) {
    return {200, "text/html; charset=utf-8", std::move(html), {{"X-Frame-Options", "DENY"}}};
}

// Any web page can make its reader's browser call this machine: under the page's own Origin, or under a name of its own
// that it lets point here. The game sends no Origin, and our pages send ours.
bool ComesFromHere(const Request& request) {
    const std::string host = request.Header("host"), origin = request.Header("origin");
    const std::string name = host.substr(0, host.find(':'));
    return (name == "127.0.0.1" || name == "localhost") && (origin.empty() || origin == "http://" + host);
}

// Where its own answers lead the game: to the proxy that it stands behind, if there is one.
std::string AddressFor(const Request& request) {
    const bool isSecure = request.Header("x-forwarded-proto") == "https";
    return (isSecure ? "https://" : "http://") + request.Header("host");
}

// HMAC-SHA256 in hex over six lines: method, path, query without its '?', timestamp, nonce and the
// hash of the body. The signer must build the same text byte for byte. Without a query its line
// stays, empty: "GET /a?b=1" begins GET, /a, b=1, and "GET /a" begins GET, /a and an empty line.
std::string Signature(const Request& request, const std::string& secret) {
    const std::string_view target = request.target;
    const auto question = target.find('?');
    std::string text = request.method + "\n" + std::string(target.substr(0, question)) + "\n";
    if (question != target.npos) text += target.substr(question + 1);
    text += "\n" + request.Header("x-timestamp") + "\n" + request.Header("x-nonce") + "\n" + Hash(request.body);
    // A SHA-256 digest is 32 bytes long.
    unsigned char digest[32];
    HMAC(EVP_sha256(), secret.data(), static_cast<int>(secret.size()),
         reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest, nullptr);
    return Hex(digest, sizeof digest);
}

// Goes down only where both sides are objects; anything else, arrays and null included, is
// replaced whole. {"bag":{"a":1,"b":2}} with {"bag":{"a":0}} becomes {"bag":{"a":0,"b":2}}. A name
// that is new starts as null, which is no object, and so takes the change as it is.
void Merge(json::value& into, const json::value& changes) {
    if (!into.is_object() || !changes.is_object()) return void(into = changes);
    for (const auto& [name, change] : changes.get_object()) Merge(into.get_object()[name], change);
}

}  // namespace

// Everything happens on the serving thread: requests, texts from push channels, the tick of every second, and what the
// methods of LocalServer ask for.
struct House : Sockets::Owner {
    using Deed = LocalServer::Deed;

    // `options` must stay declared before `file`, `world` and `directory`: members are made in the
    // order of their declaration, and these three take their paths from it.
    House(LocalServer& server, LocalServer::Options given)
        : server(server),
          options(std::move(given)),
          file(options.state),
          world(options.tables),
          directory(options.files) {
        world.approveLogins = options.approveLogins;
        world.approvalTakes = options.approvalTakes.count();
        if (options.standsAt != 0) world.byHand = options.standsAt;
        // The saved state is read before the next two calls, so that they work on the players that
        // were remembered and not on an empty world.
        file.Read(world.state);
        FollowTables(world);
        OpenAccounts(world);
    }

    // Runs the function on the serving thread, or here when nobody serves, and hands on what it returns or throws.
    template <class Function>
    auto Do(Function function) {
        // The serving thread comes here too, as when Act calls server.AddAccount. If it posted the
        // work and waited, it would wait for itself for good.
        if (!serving.joinable() || serving.get_id() == std::this_thread::get_id()) return function();
        // The task keeps what the function throws, and get() throws it again in the caller's
        // thread. It may be captured by reference, as this frame does not end before the task has
        // run.
        std::packaged_task<decltype(function())()> task(std::move(function));
        auto done = task.get_future();
        sockets->Post([&task] { task(); });
        return done.get();
    }

    // --- Requests

    static std::string PathOf(const Request& request) { return request.target.substr(0, request.target.find('?')); }

    // The request is counted here and not in Serve, so one that ActLate holds back shows in
    // Requests before it has acted.
    std::chrono::milliseconds Take(const Request& request) override {
        const std::string path = PathOf(request);
        ++requests[path];
        const auto late = troubles.Take(Trouble::ActLate, path);
        return late ? late->delay : std::chrono::milliseconds(0);
    }

    // The order of the branches matters. Foreign sites and unreadable addresses are turned away
    // before a Repeat or a Refuse is looked up. A Repeat without an earlier answer for its path
    // falls through to the next branches. Whatever is thrown on the way becomes an answer: 400 for
    // a Mistake, 500 for other exceptions.
    Reply Serve(const Request& request) override {
        const std::string path = PathOf(request);
        event = {world.Now(), "", request.method + " " + path, std::string(Fine)};
        Reply reply;
        try {
            if (!ComesFromHere(request)) {
                reply = Fail(403, "别的网站不能使用这台服务器 Other sites may not use this server");
            } else if (!ReadsBack(json::string(Unescape(request.target)))) {
                reply = Fail(400, "地址不是 UTF-8 The address is not UTF-8");
            } else if (troubles.Take(Trouble::Repeat, path) && lastReplies.count(path)) {
                event.outcome = "重复了上一次的回答 Repeated the last answer";
                reply = lastReplies[path];
            } else if (const auto refused = troubles.Take(Trouble::Refuse, path)) {
                reply = RefuseOnPurpose(*refused);
            } else {
                reply = Route(request, path);
                // Comes after Route, which may have put a name without ids into event.what and has
                // settled event.good, the deed's isDone. A request whose handling throws leaves no
                // deed and no answer to repeat.
                Remember({request.Header("x-request-id"), event.what, event.good});
                // Copied before the delay and the cut are set below, so a repeated answer does not
                // inherit them. Answers with files are left out, which keeps their contents from
                // piling up here.
                if (!path.starts_with("/files/")) lastReplies[path] = reply;
            }
        } catch (const Mistake& mistake) {
            reply = Fail(400, mistake.what());
        } catch (const std::exception& fault) {
            reply = Fail(500, fault.what());
        }
        // Marks an answer that may tell of a change to the saved state. A GET counts as changing
        // nothing, except under /game/login/; without a state file there is nothing to promise.
        reply.isPromise = file.IsKept() && (request.method != "GET" || path.starts_with("/game/login/"));
        // Delay and Cut are looked up after the request has acted, so the world has changed even
        // if the game hears late or not at all. ActLate, in Take, works the other way round.
        if (const auto late = troubles.Take(Trouble::Delay, path)) reply.delay = late->delay;
        if (troubles.Take(Trouble::Cut, path)) {
            event.outcome += "（回答被切断 answer cut off）";
            reply.cut = true;
        }
        Note(event);
        SendPushes();
        return reply;
    }

    // For answers outside the game's envelope: just a "detail". The event is marked as failed too,
    // so the front page and the deed agree with the answer.
    Reply Fail(int status, const std::string& why) {
        event.good = false;
        event.outcome = why;
        return AsJson(status, {{"detail", why}});
    }

    // Goes from special to general. The folder list and the notice pages also begin with /game/,
    // but are answered before that prefix is tested, since Play would ask them for a signature and
    // a login.
    Reply Route(const Request& request, const std::string& path) {
        Fields fields;
        // Skips the path and the '?'. Of "/a?x=1" it reads from 3 on, "x=1". "/a" has nothing at
        // 3, and substr would throw there; the smaller number, 2, gives an empty query.
        fields.ReadQuery(std::string_view(request.target).substr(std::min(path.size() + 1, request.target.size())));
        if (path.starts_with("/files/"))
            return directory.Fetch(Unescape(path.substr(7)), fields, request.Header("range"), world.Now());
        if (!fields.ReadBody(request.body))
            return Send(Refuse(world, {"ValidationMessages.JSON_OBJECT_REQUIRED", {}, nullptr, 422}));
        if (path == "/game/resource/folder")
            return Send(Succeed(world, directory.List(fields, AddressFor(request), world.Now())));
        if (path.starts_with("/game/notice/") && path.find("/page/") != path.npos)
            return AsPage(NoticePage(world, path));
        if (path.starts_with("/game/") || path.starts_with("/item/") || path.starts_with("/shop/"))
            return Send(Play(request, path, fields));
        return request.method == "POST" ? Act(path, fields) : Show(path);
    }

    // The signature is checked first, then come the endpoints that need no login, and only then
    // the token. An entry endpoint moved behind Authorise would lock out a player who has no token
    // yet.
    Answer Play(const Request& request, const std::string& path, Fields& fields) {
        if (!Signed(request)) return Refuse(world, {"AuthMessages.SIGNATURE_INVALID", {}, nullptr, 401});
        for (const EntryEndpoint& endpoint : EntryEndpoints())
            if (request.method == endpoint.method && Matches(endpoint.path, path, fields))
                return LetIn(endpoint, fields);

        const std::string token = request.Header("authorization");
        Player* player = Authorise(world, token);
        if (!player) return Refuse(world, {"AuthMessages.LOGIN_EXPIRED", {}, nullptr, 401});
        event.who = NameOf(*player);
        // What time has brought is settled before the request acts, because Tick passes over
        // players without an open channel.
        PassTime(world, *player);
        // Needs its namespace: the bare name would find this method.
        return localserver::Play(world, *player, token, request.method, path, fields);
    }

    // Entry endpoints answer in a shape of their own: the members they return stand beside the
    // envelope's, not inside "data". So "data" is taken out first, and a returned member may still
    // bring one back. A Refusal that the endpoint throws becomes an ordinary refusing envelope.
    Answer LetIn(const EntryEndpoint& endpoint, const Fields& fields) {
        // The path may hold the login's id, which is worth a token.
        event.what = std::string(endpoint.method) + " " + std::string(endpoint.path);
        // Nobody is authorised yet, so the log takes the number from the fields, masked.
        if (fields.Has("phone")) event.who = Masked(fields.Text("phone"));
        if (auto rejection = Check(endpoint.fields, fields)) return *rejection;
        try {
            Answer answer = Succeed(world, nullptr);
            answer.body.erase("data");
            for (auto& [name, value] : endpoint.answer(world, fields)) answer.body[name] = std::move(value);
            return answer;
        } catch (const Refusal& refusal) {
            return Refuse(world, refusal);
        }
    }

    // From 500 on there is no envelope, as if the server itself had failed. Below that the
    // refusal's `code` goes into the envelope, and `status` replaces HTTP's only when it is not
    // 200: a code of 400 with a status of 429 gives an envelope with 400 under HTTP 429.
    Reply RefuseOnPurpose(const Trouble& trouble) {
        const auto& refusal = trouble.refusal;
        if (refusal.status >= 500) return AsJson(refusal.status, {{"detail", trouble.messageCode}});
        Answer answer = Refuse(world, {trouble.messageCode, refusal.arguments, nullptr, refusal.code});
        if (refusal.status != 200) answer.status = refusal.status;
        return Send(answer);
    }

    // Reads the event's outcome back from the answer. A message object brings its code and a
    // "detail" means wrong fields; with neither, the outcome stays Fine as Serve set it and the
    // event is good. Remember relies on this to tell whether a request was carried out.
    Reply Send(const Answer& answer) {
        const auto* message = answer.body.if_contains("message");
        if (message && message->is_object()) event.outcome = message->at("messageCode").as_string();
        if (answer.body.contains("detail")) event.outcome = "字段不对 Wrong fields";
        event.good = event.outcome == Fine;
        return AsJson(answer.status, answer.body);
    }

    // Asked for requests of the game and, by Admit, for the handshake of a push channel.
    bool Signed(const Request& request) const {
        return options.signatureSecret.empty() ||
               request.Header("x-signature") == Signature(request, options.signatureSecret);
    }

    // --- Pages, and what people press there

    Reply Show(const std::string& path) {
        if (path == "/")
            return AsPage(
                OverviewPage(world, events, [&](int id) { return sockets->Channels(id); }, directory.maintenance));
        if (path == "/approve") return AsPage(ApprovalPage(world));
        if (path == "/accounts/new") return AsPage(AccountPage(world));
        if (path == "/feedback" || path == "/feedback/")
            return AsPage(MessagePage({"意见反馈", "Feedback"},
                                      {"谢谢你告诉我们。这里是本地服务器，意见不会寄出去。",
                                       "Thank you. This is the local server: nothing is sent anywhere."}));
        // Unknown paths get a page for people, yet with the status 404.
        Reply lost = AsPage(MessagePage({"找不到这个页面", "No such page"},
                                        {"从首页重新开始吧。", "Please start again from the front page."}));
        lost.status = 404;
        return lost;
    }

    // Actions go through the public methods of LocalServer. Their Do sees that it is on the
    // serving thread and runs at once, and a Mistake they throw becomes a 400 in Serve.
    Reply Act(const std::string& path, const Fields& fields) {
        // Checked ahead of the actions, as the clock reads this field as a number.
        if (const auto wrong = Check("seconds i?", fields)) return Send(*wrong);
        const auto text = [&](const char* name) { return fields.Text(name); };
        if (path.starts_with("/approve/")) {
            // The real path holds the login's id, which must not show in the log or on the front
            // page.
            event.what = "POST /approve/{sessionId}";
            if (!Decide(world, path.substr(9), fields.Flag("approved")))
                throw Mistake("这次登录已经处理过，或者已经过期 This login has been answered or has lapsed");
        } else if (path == "/accounts/new") {
            server.AddAccount(text("phone"), text("like"));
            return AsJson(200, {{"page", NewAccountPage(text("phone"))}});
        } else if (path == "/control/clock") {
            server.MoveClock(std::chrono::seconds(fields.Integer("seconds")));
        } else if (path == "/control/expire-tokens") {
            server.ExpireTokens();
        } else if (path == "/control/maintenance") {
            server.SetMaintenance(text("message"));
        } else {
            return Fail(404, "没有这个操作 There is no such action");
        }
        return AsJson(200, json::object());
    }

    void Remember(Deed deed) {
        // Without an id nobody could ask for the deed, and it would only push out others.
        if (deed.requestId.empty()) return;
        deeds.push_back(std::move(deed));
        if (deeds.size() > DeedsKept) deeds.pop_front();
    }

    // --- Push channels

    int Admit(const Request& handshake) override {
        // Returns the player's id, or 0 to turn the channel away. It takes a valid token, a good
        // signature and a path under /ws/.
        const Player* player = Authorise(world, handshake.Header("authorization"));
        return player && Signed(handshake) && handshake.target.starts_with("/ws/") ? player->id : 0;
    }

    std::string Farewell() override { return Frame(world, "AUTH_ERROR", {}, "AuthMessages.LOGIN_EXPIRED"); }
    std::string Hear(std::string_view text, int recently) override { return AnswerFrame(world, text, recently); }

    // What was kept for the player goes out ahead of what passing time adds now. The channel must
    // already count as open in Sockets; otherwise SendPushes would put it all back into `untold`.
    void Opened(int playerId) override {
        Player& player = *world.FindPlayer(playerId);
        Note({world.Now(), NameOf(player), "推送通道 Push channel", "上线了 Online"});
        std::ranges::move(std::exchange(player.untold, {}), std::back_inserter(world.pushes));
        PassTime(world, player);
        EarnIncome(world, player, true);
        SendPushes();
    }

    void Closed(int playerId) override {
        Note({world.Now(), NameOf(*world.FindPlayer(playerId)), "推送通道 Push channel", "离线了 Offline"});
    }

    // Empty means that real time runs, and then Start lets Tick run every second. With a standing
    // clock it tells how far Pass has moved it.
    std::optional<std::chrono::microseconds> HandTime() const override {
        return options.standsAt != 0 ? std::optional(passed.load()) : std::nullopt;
    }

    // What time brings is told at once to those who listen.
    void Tick() {
        for (Player& player : world.state.players) {
            // Players without a channel are left as they are; Play or Opened makes up for their
            // time when they come.
            if (sockets->Channels(player.id) == 0) continue;
            PassTime(world, player);
            TellQuestions(world, player);
            EarnIncome(world, player, false);
        }
        SendPushes();
    }

    // Losing comes before waiting, so pushes are lost during a delay too. While the delay lasts
    // they stay in world.pushes in their order, and a later call, such as that of the next Tick,
    // sends them.
    void SendPushes() {
        if (losesPushes) world.pushes.clear();
        if (world.Now() < pushesWaitUntil) return;
        // The list is emptied before the first push is handled, so each push is taken up once.
        for (Push& push : std::exchange(world.pushes, {})) {
            if (sockets->Channels(push.playerId) == 0) {
                KeepUntilHeComes(std::move(push));
                continue;
            }
            const std::string frame = Frame(world, push.action, std::move(push.data.as_object()));
            sockets->Send(push.playerId, frame);
            if (repeatsPushes) sockets->Send(push.playerId, frame);
        }
    }

    // The requests of a game that starts come before its channel, and much that they bring about is told nowhere else.
    void KeepUntilHeComes(Push push) {
        // What matters only at its moment would be stale later and is dropped. Of the rest the
        // newest hundred stay: the 101st pushes out the first.
        if (push.isOfTheMoment) return;
        std::vector<Push>& untold = world.FindPlayer(push.playerId)->untold;
        if (untold.size() == PushesKept) untold.erase(untold.begin());
        untold.push_back(std::move(push));
    }

    // --- What is remembered

    static std::string NameOf(const Player& player) { return player.nickname + " " + Masked(player.phone); }

    Player& PlayerOf(const std::string& phone) {
        Player* player = world.FindPlayer(phone);
        if (!player) throw Mistake("没有这个账号 There is no such account");
        return *player;
    }

    // The same again in a row, such as a game that waits for its login, stays one line.
    void Note(Event happened) {
        // The newer event takes the place of the older one, with its time, and the count goes up
        // by one. It returns before the log, so a game that asks every second writes one line
        // there, not thousands.
        if (!events.empty() && events.front().SameAs(happened)) {
            happened.times = events.front().times + 1;
            events.front() = std::move(happened);
            return;
        }
        if (options.log) options.log(happened.who + "  " + happened.what + "  " + happened.outcome);
        events.push_front(std::move(happened));
        if (events.size() > EventsKept) events.pop_back();
    }

    // Once, and also to those who do not read the log.
    void Complain(const std::string& fault) override {
        // Compares with the last complaint and puts the new one in its place. A save that fails
        // every second for the same reason is told once.
        if (std::exchange(complaint, fault) == fault) return;
        std::cerr << "localserver: " << fault << std::endl;
        Note({world.Now(), "", "故障 Trouble", fault, false});
    }

    // Empty when the state is saved, otherwise the 503 that says why it is not. It does not throw,
    // so the timer and Stop can call it too; HasSaved tells the result afterwards.
    std::optional<Reply> Keep() override {
        try {
            file.Write(world.state);
            // Speaks up only for the first success after a failure. That also replaces the old
            // complaint, so the same fault is told again if it comes back.
            if (!std::exchange(isKept, true)) Complain("the state is saved again");
            return std::nullopt;
        } catch (const std::exception& fault) {
            isKept = false;
            Complain(fault.what());
            return AsJson(503, {{"detail", fault.what()}});
        }
    }

    LocalServer& server;
    LocalServer::Options options;
    StateFile file;
    bool isKept = true;  // the state is in its file, as far as the last attempt goes
    std::string complaint;
    World world;
    Directory directory;
    Troubles troubles;
    std::map<std::string, Reply> lastReplies;  // by path
    std::deque<Event> events;                  // newest first
    // Serve sets it up and the methods below it fill it in, which works because requests are
    // answered one at a time.
    Event event;                               // of the request being answered
    std::deque<Deed> deeds;                    // newest last
    std::map<std::string, int> requests;       // by path
    // Atomic because Pass sets it from its caller's thread while HandTime reads it.
    std::atomic<std::chrono::microseconds> passed = std::chrono::microseconds(0);
    bool losesPushes = false, repeatsPushes = false;
    // In the seconds of world.Now(); 0 means no wait.
    Time pushesWaitUntil = 0;
    std::uint16_t port = 0;
    // Null before the first Start and after Stop.
    std::unique_ptr<Sockets> sockets;
    std::thread serving;
};

LocalServer::LocalServer(Options options) : house(std::make_unique<House>(*this, std::move(options))) {}
// Stop must come before the members go: a std::thread that is destroyed while still joinable ends
// the program.
LocalServer::~LocalServer() {
    Stop();
}

// The port is taken first, then the state is written, and the thread starts last, so that the
// setting up has no other thread beside it. A second call while the server runs does nothing.
void LocalServer::Start() {
    if (house->serving.joinable()) return;
    house->sockets = std::make_unique<Sockets>(*house, house->options.port);
    house->file.Write(house->world.state);  // a second server, which gets no port, must not touch the first one's
    house->options.port = house->port = house->sockets->Port();  // where the players look for it after a stop
    if (!house->HandTime()) house->sockets->Every(std::chrono::seconds(1), [this] { house->Tick(); });
    if (house->file.IsKept()) house->sockets->Every(std::chrono::seconds(1), [this] { house->Keep(); });
    house->serving = std::thread([this] { house->sockets->Run(); });
}

// Run has to end and the thread has to be joined before the sockets go, as the thread uses them to
// the last. The final save follows when nothing can change the state any more. Not for the serving
// thread, which cannot join itself.
void LocalServer::Stop() {
    if (!house->serving.joinable()) return;
    house->sockets->Stop();
    house->serving.join();
    house->serving = {};
    house->sockets.reset();
    house->Keep();
}

bool LocalServer::HasSaved() const {
    return house->isKept;
}

std::uint16_t LocalServer::Port() const {
    return house->port;
}
std::string LocalServer::Url() const {
    return "http://127.0.0.1:" + std::to_string(house->port);
}

// `like` is looked up in the Accounts table and not among the open accounts, so what that player
// has done since plays no part.
void LocalServer::AddAccount(const std::string& phone, const std::string& like) {
    house->Do([&] {
        if (phone.empty() || phone.find_first_not_of("0123456789") != phone.npos)
            throw Mistake("手机号只能是数字 A phone number is made of digits");
        if (house->world.FindPlayer(phone)) throw Mistake("这个手机号已经有账号了 This number has an account already");
        OpenAccount(house->world, phone, house->world.tables.Find("Accounts", "Phone", like));
    });
}
void LocalServer::AnswerLogin(const std::string& phone, bool approved) {
    house->Do([&] {
        // A phone may have several logins here, answered or lapsed ones among them. Decide returns
        // false for those, and the search goes on to the first that it can settle.
        for (const localserver::Login& login : house->world.state.logins)
            if (login.phone == phone && Decide(house->world, login.sessionId, approved)) return;
        throw Mistake("没有等待放行的登录 No login is waiting");
    });
}
void LocalServer::ApproveLogins(bool approve) {
    house->Do([&] { house->world.approveLogins = approve; });
}
std::string LocalServer::Account(const std::string& phone) const {
    return house->Do([&] { return json::serialize(ToJson(house->PlayerOf(phone))); });
}
// Works on a copy in JSON and writes it back at the end, so a wrong name or broken JSON leaves the
// player untouched.
void LocalServer::Change(const std::string& phone, const std::string& changes) {
    Edit(phone, [&](World&, Player& player) {
        json::value account = ToJson(player);
        const json::value wanted = json::parse(changes);
        // Looks at the outermost names only; deeper ones, such as a new item in a bag, may be new
        // and are merged in.
        for (const auto& member : wanted.as_object())
            if (!account.get_object().contains(member.key()))
                throw std::invalid_argument("an account has no " + std::string(member.key()));
        Merge(account, wanted);
        FromJson(account, player);
    });
}
void LocalServer::Edit(const std::string& phone, const std::function<void(World&, Player&)>& edit) {
    house->Do([&] {
        edit(house->world, house->PlayerOf(phone));
        // Before Start there are no channels to ask; what `edit` tells then stays in world.pushes
        // until a later SendPushes.
        if (house->sockets) house->SendPushes();
    });
}
// Requests are counted under their real paths, so one open path may gather several: two for
// /game/scene/1/enter and one for /game/scene/3/enter make 3 for "/game/scene/{id}/enter".
int LocalServer::Requests(const std::string& path) const {
    return house->Do([&] {
        int count = 0;
        for (const auto& [asked, times] : house->requests)
            if (Fields open; Matches(path, asked, open)) count += times;
        return count;
    });
}
std::optional<LocalServer::Deed> LocalServer::DeedOf(const std::string& requestId) const {
    return house->Do([&] {
        // Searches from the oldest, so of several requests with the same id the first one
        // remembered is found.
        const auto deed = std::ranges::find(house->deeds, requestId, &Deed::requestId);
        return deed == house->deeds.end() ? std::nullopt : std::optional(*deed);
    });
}
void LocalServer::Refuse(const std::string& path, const std::string& messageCode, Refusal refusal) {
    house->Do([&] { house->troubles.Order({Trouble::Refuse, path, refusal.times, messageCode, refusal}); });
}
void LocalServer::Delay(const std::string& path, std::chrono::milliseconds delay, int times) {
    house->Do([&] {
        // The world's clock knows whole seconds, so the delay is rounded up: 1500 ms wait for 2 s.
        // `times` plays no part here.
        if (path == "pushes")  // all of them, in their order
            house->pushesWaitUntil = house->world.Now() + std::chrono::ceil<std::chrono::seconds>(delay).count();
        else
            house->troubles.Order({.kind = Trouble::Delay, .path = path, .times = times, .delay = delay});
    });
}
void LocalServer::ActLate(const std::string& path, std::chrono::milliseconds delay, int times) {
    house->Do([&] { house->troubles.Order({.kind = Trouble::ActLate, .path = path, .times = times, .delay = delay}); });
}
void LocalServer::Cut(const std::string& path, int times) {
    house->Do([&] { house->troubles.Order({Trouble::Cut, path, times}); });
}
void LocalServer::Repeat(const std::string& path, int times) {
    house->Do([&] { house->troubles.Order({Trouble::Repeat, path, times}); });
}
// Ends a delay of the pushes as well; those held back go out with the next SendPushes. LosePushes
// and RepeatPushes stay as they were set.
void LocalServer::ForgetTroubles() {
    house->Do([&] { house->troubles = {}, house->pushesWaitUntil = 0; });
}
void LocalServer::Push(const std::string& phone, const std::string& action, const std::string& data) {
    house->Do([&] {
        house->world.Tell(house->PlayerOf(phone), action, json::parse(data).as_object());
        house->SendPushes();
    });
}
void LocalServer::RepeatPushes(bool repeat) {
    house->Do([&] { house->repeatsPushes = repeat; });
}

void LocalServer::LosePushes(bool lose) {
    house->Do([&] { house->losesPushes = lose; });
}
void LocalServer::Disconnect(const std::string& phone) {
    house->Do([&] { house->sockets->Disconnect(house->PlayerOf(phone).id); });
}
// False without sockets, and the account is not looked up then; on a running server an unknown
// number throws.
bool LocalServer::Connected(const std::string& phone) const {
    return house->Do([&] { return house->sockets && house->sockets->Channels(house->PlayerOf(phone).id) > 0; });
}
// Moves add up: twice 60 s make 120. Nothing is settled here; that comes with the next Tick or the
// player's next request.
void LocalServer::MoveClock(std::chrono::seconds forward) {
    house->Do([&] { house->world.state.clockOffset += forward.count(); });
}
void LocalServer::ExpireTokens() {
    house->Do([&] { localserver::ExpireTokens(house->world); });
}
// The world's clock moves only when a whole second is crossed. From 1.4 s, 0.3 s more make 1.7,
// whose second, 1, is not past 1.4, so nothing happens; 0.7 s more make 2.1, and the clock stands
// at standsAt + 2. A leap over several seconds brings a single Tick.
void LocalServer::Pass(std::chrono::microseconds time) {
    const auto before = house->passed.load(), now = before + time;
    house->passed = now;
    const auto second = std::chrono::floor<std::chrono::seconds>(now);
    if (second <= before) return;
    house->Do([&] {
        house->world.byHand = house->options.standsAt + second.count();
        if (house->sockets) house->Tick();
    });
}
// The caller waits until the serving thread has done both jobs, so `waiting` may be captured by
// reference, and the serving thread itself must not call this. `count` is copied, because the
// first job is over when the second runs.
int LocalServer::SendDueAnswers() {
    if (!house->sockets || !house->sockets->Delaying()) return 0;
    std::promise<int> waiting;
    house->sockets->Post([&] {
        const int count = house->sockets->SendDue();
        house->sockets->Post([&, count] { waiting.set_value(count); });  // behind those that were due, who act first
    });
    return waiting.get_future().get();
}
// 0 when the server is stopped, since Stop drops the sockets.
std::size_t LocalServer::Said() const {
    return house->sockets ? house->sockets->Said() : 0;
}
void LocalServer::SetMaintenance(const std::string& message) {
    house->Do([&] { house->directory.maintenance = message; });
}
// Both are set in one go on the serving thread, so no answer pairs a new message with an old
// address.
void LocalServer::SetForcedUpdate(const std::string& message, const std::string& url) {
    house->Do([&] {
        house->directory.updateMessage = message;
        house->directory.updateUrl = url;
    });
}
void LocalServer::HideFile(const std::string& fileName) {
    house->Do([&] { house->directory.hidden.insert(fileName); });
}
// Kept as a plain number of seconds, the unit of the world.Now() that the directory is given.
void LocalServer::ExpireFilesAfter(std::chrono::seconds lifetime) {
    house->Do([&] { house->directory.lifetime = lifetime.count(); });
}

}  // namespace localserver
