#include "localserver/LocalServer.h"

#include <fcntl.h>
#include <openssl/hmac.h>
#include <unistd.h>

#include <charconv>
#include <cstring>
#include <fstream>
#include <future>
#include <sstream>
#include <thread>

#include "localserver/Accounts.h"
#include "localserver/Directory.h"
#include "localserver/Login.h"
#include "localserver/Pages.h"
#include "localserver/Rules.h"
#include "localserver/Sockets.h"

namespace localserver {

namespace {

constexpr std::size_t EventsKept = 60;
constexpr std::string_view Json = "application/json; charset=utf-8";
constexpr std::string_view Html = "text/html; charset=utf-8";

// Trouble that somebody asked for, waiting for its endpoint to be called.
struct Trouble {
    enum Kind { Refuse, Delay, Cut, Repeat } kind;
    std::string path;
    int times = 1;
    std::string messageCode = {};
    LocalServer::Refusal refusal = {};
    std::chrono::milliseconds delay{0};
};

std::string Decode(std::string_view text, bool plusIsBlank) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); ++i) {
        unsigned value = 0;
        if (text[i] == '%' && i + 2 < text.size() &&
            std::from_chars(text.data() + i + 1, text.data() + i + 3, value, 16).ptr == text.data() + i + 3) {
            plain += static_cast<char>(value);
            i += 2;
        } else {
            plain += text[i] == '+' && plusIsBlank ? ' ' : text[i];
        }
    }
    return plain;
}

void ReadQuery(std::string_view query, Fields& fields) {
    while (!query.empty()) {
        const std::string_view pair = query.substr(0, query.find('&'));
        query.remove_prefix(std::min(query.size(), pair.size() + 1));
        const auto equals = pair.find('=');
        if (equals == pair.npos) continue;
        fields.values[Decode(pair.substr(0, equals), true)] = Decode(pair.substr(equals + 1), true);
    }
}

std::string Signature(const Request& request, const std::string& secret) {
    const std::string_view target = request.target;
    const auto question = target.find('?');
    std::string text = request.method + "\n" + std::string(target.substr(0, question)) + "\n";
    if (question != target.npos) text += target.substr(question + 1);
    text += "\n" + request.Header("x-timestamp") + "\n" + request.Header("x-nonce") + "\n" + Hash(request.body);
    unsigned char digest[32];
    HMAC(EVP_sha256(), secret.data(), static_cast<int>(secret.size()),
         reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest, nullptr);
    return Hex(digest, sizeof digest);
}

// Replaces the file in one step: whoever reads it, or a crash, finds the old content or the new.
void WriteWhole(const std::filesystem::path& path, const std::string& content) {
    const std::string draft = path.string() + ".new";
    const int file = open(draft.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    const bool written = file >= 0 &&
                         write(file, content.data(), content.size()) == static_cast<ssize_t>(content.size()) &&
                         fsync(file) == 0;
    if (file >= 0) close(file);
    if (!written || rename(draft.c_str(), path.c_str()) != 0)
        throw std::runtime_error("cannot write " + path.string() + ": " + std::strerror(errno));
}

}  // namespace

struct LocalServer::House : Sockets::Owner {
    explicit House(Options given) : options(std::move(given)), world(options.tables), directory(options.files) {
        world.approveLogins = options.approveLogins;
        if (!options.state.empty() && std::filesystem::exists(options.state)) {
            std::ifstream file(options.state);
            std::ostringstream text;
            text << file.rdbuf();
            saved = text.str();
            FromJson(json::parse(saved), world.state);
        }
        OpenAccounts(world);
    }

    // Runs the function on the serving thread, or here when nobody serves, and hands on what it returns or throws.
    template <class Function>
    auto Do(Function function) {
        if (!serving.joinable() || serving.get_id() == std::this_thread::get_id()) return function();
        std::packaged_task<decltype(function())()> task(std::move(function));
        auto done = task.get_future();
        sockets->Post([&task] { task(); });
        return done.get();
    }

    // --- Requests

    Reply Answer(const Request& request) override {
        const std::string_view target = request.target;
        const std::string path(target.substr(0, target.find('?')));
        const Trouble refused = Take(Trouble::Refuse, path), late = Take(Trouble::Delay, path);
        const Trouble cut = Take(Trouble::Cut, path), repeated = Take(Trouble::Repeat, path);

        Reply reply;
        event = {world.Now(), "", request.method + " " + path, ""};
        try {
            if (repeated.times > 0 && answers.count(path)) {
                reply = answers[path];
                event.outcome = "重复了上一次的回答";
            } else if (refused.times > 0) {
                reply = RefuseOnPurpose(refused);
            } else {
                reply = Route(request, path);
                answers[path] = reply;
            }
        } catch (const std::exception& fault) {
            reply = {500, std::string(Json), json::serialize(json::object{{"detail", fault.what()}})};
            event.outcome = fault.what();
            event.good = false;
        }
        if (late.times > 0) reply.delay = late.delay;
        if (cut.times > 0) {
            reply.cut = true;
            event.outcome += "（回答被切断）";
        }
        if (!event.outcome.empty()) Note(event);
        SendPushes();
        return reply;
    }

    Reply Route(const Request& request, const std::string& path) {
        Fields fields;
        if (const auto question = request.target.find('?'); question != std::string::npos)
            ReadQuery(std::string_view(request.target).substr(question + 1), fields);

        if (request.method == "GET" && path.starts_with("/files/"))
            return directory.Fetch(Decode(path.substr(7), false), fields, world.Now());
        if (request.method == "POST" && !request.body.empty()) {
            boost::system::error_code failure;
            const json::value body = json::parse(request.body, failure);
            if (failure || !body.is_object())
                return Send(Refuse({"ValidationMessages.JSON_OBJECT_REQUIRED", {}, nullptr, 422}));
            for (const auto& [name, value] : body.get_object()) fields.values[name] = value;
        }
        if (!path.starts_with("/game/") && !path.starts_with("/item/") && !path.starts_with("/shop/"))
            return Serve(request, path, fields);
        if (path == "/game/resource/folder")
            return Send(Succeed(directory.List(fields, request.Header("host"), world.Now()), world.Now()));
        if (request.method == "GET" && path.starts_with("/game/notice/") && path.find("/page/") != path.npos)
            return {200, std::string(Html), NoticePage(world, path)};
        if (!options.signatureSecret.empty() &&
            request.Header("x-signature") != Signature(request, options.signatureSecret))
            return Send(Refuse({"AuthMessages.SIGNATURE_INVALID", {}, nullptr, 401}));

        for (const EntryEndpoint& endpoint : EntryEndpoints())
            if (request.method == endpoint.method && Matches(endpoint.path, path, fields))
                return LetIn(endpoint, fields);
        return Send(Play(request, path, fields));
    }

    Reply LetIn(const EntryEndpoint& endpoint, const Fields& fields) {
        // The path holds the login's id, which is worth a token.
        event.what = std::string(endpoint.method) + " " + std::string(endpoint.path);
        event.who = fields.Has("phone") ? Masked(fields.Text("phone")) : "";
        if (auto rejection = Check(endpoint.fields, fields)) return Send(*rejection);
        try {
            localserver::Answer answer = Succeed(nullptr, world.Now());
            answer.body.erase("data");
            for (auto& [name, value] : endpoint.answer(world, fields)) answer.body[name] = std::move(value);
            if (const auto* status = answer.body.if_contains("status");
                status && *status == "waiting" && endpoint.method == "GET")
                return Send(answer, false);  // asked once a second: not worth a line
            return Send(answer);
        } catch (const localserver::Refusal& refusal) {
            return Send(Refuse(refusal));
        }
    }

    localserver::Answer Play(const Request& request, const std::string& path, Fields& fields) {
        Player* player = Authorise(world, request.Header("authorization"));
        if (!player) return Refuse({"AuthMessages.LOGIN_EXPIRED", {}, nullptr, 401});
        if (player->approval == "banned") return Refuse({"AuthMessages.ACCOUNT_BANNED", {}, nullptr, 403});
        event.who = player->nickname + " " + Masked(player->phone);
        PassTime(world, *player);
        for (const auto domain : Domains()) {
            for (const Endpoint& endpoint : domain) {
                if (request.method != endpoint.method || !Matches(endpoint.path, path, fields)) continue;
                if (auto rejection = Check(endpoint.fields, fields)) return *rejection;
                return AnswerOnce(endpoint, path, Call{fields, world, *player, request.Header("authorization")});
            }
        }
        return Refuse({"SystemMessages.NOT_FOUND", {path}, nullptr, 404});
    }

    // Answers a request with an event id the first time and repeats itself afterwards. A refusal leaves the player
    // as he was, and his event id free.
    localserver::Answer AnswerOnce(const Endpoint& endpoint, const std::string& path, Call call) {
        const std::string id = call.Text("clientEventId");
        const std::string key = path + "|" + id, payload = Hash(json::serialize(call.values));
        Player& player = call.player;
        if (!id.empty()) {
            for (const Remembered& known : player.answers) {
                if (known.key != key) continue;
                if (known.payload != payload)
                    return Refuse({"SystemMessages.IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD"});
                json::value data = known.data;
                if (!endpoint.again.empty()) data.as_object()[endpoint.again] = true;
                return Succeed(std::move(data), world.Now());
            }
        }
        const Player before = player;
        const std::size_t pushesBefore = world.pushes.size();
        try {
            json::value data = endpoint.answer(call);
            if (!id.empty()) {
                constexpr std::size_t AnswersKept = 100;
                if (player.answers.size() >= AnswersKept) player.answers.erase(player.answers.begin());
                player.answers.push_back({key, payload, data});
            }
            return Succeed(std::move(data), world.Now());
        } catch (const localserver::Refusal& refusal) {
            player = before;
            world.pushes.resize(pushesBefore);
            return Refuse(refusal);
        }
    }

    Reply RefuseOnPurpose(const Trouble& trouble) {
        event.good = false;
        event.outcome = "按要求拒绝";
        const auto& refusal = trouble.refusal;
        if (refusal.status >= 500)
            return {refusal.status, std::string(Json), json::serialize(json::object{{"detail", trouble.messageCode}})};
        localserver::Answer answer = Refuse({trouble.messageCode, refusal.arguments, nullptr, refusal.code});
        if (refusal.status != 200) answer.status = refusal.status;
        return Send(answer);
    }

    localserver::Answer Refuse(const localserver::Refusal& refusal) {
        localserver::Answer answer = localserver::Refuse(refusal, world.Now());
        answer.body["msg"] = world.tables.Find("ServerMessages", "Code", refusal.messageCode).Text("Text");
        return answer;
    }

    Reply Send(const localserver::Answer& answer, bool noted = true) {
        if (noted) {
            const auto* message = answer.body.if_contains("message");
            event.good = !message || message->is_null();
            event.good = event.good && answer.status == 200;
            event.outcome = event.good ? "好"
                            : message  ? std::string(message->at("messageCode").as_string())
                                       : "字段不对";
        }
        return {answer.status, std::string(Json), json::serialize(answer.body)};
    }

    // --- Pages and controls

    Reply Serve(const Request& request, const std::string& path, const Fields& fields) {
        if (request.method == "POST") {
            if (path.starts_with("/approve/")) {
                if (!Decide(world, path.substr(9), fields.Flag("approved")))
                    return Sorry("这次登录已经处理过，或者已经过期");
                event = {world.Now(), "账号主人", fields.Flag("approved") ? "放行了一次登录" : "拒绝了一次登录", "好"};
                return Done();
            }
            if (path == "/accounts/new") {
                AddAccount(fields.Text("phone"), fields.Text("like"));
                return Done();
            }
            if (path.starts_with("/control/")) return Control(path.substr(9), fields);
        }
        if (request.method == "GET") {
            if (path == "/")
                return {200, std::string(Html),
                        OverviewPage(
                            world, events, [&](int id) { return sockets->Channels(id); }, directory.maintenance)};
            if (path == "/approve") return {200, std::string(Html), ApprovalPage(world)};
            if (path == "/accounts/new") return {200, std::string(Html), AccountPage(world)};
            if (path == "/feedback")
                return {200, std::string(Html),
                        MessagePage("意见反馈", "谢谢你告诉我们。这里是本地服务器，意见不会寄出去。")};
        }
        return {404, std::string(Html), MessagePage("找不到这个页面", "从首页重新开始吧：" + Url())};
    }

    // The hooks of LocalServer as small POST requests with a JSON object, for people and for tests outside the process.
    Reply Control(std::string_view name, const Fields& fields) {
        const int times = static_cast<int>(fields.Integer("times", 1));
        const std::string path = fields.Text("path");
        if (name == "refuse") {
            Refusal refusal{{},
                            static_cast<int>(fields.Integer("code", 400)),
                            static_cast<int>(fields.Integer("status", 200)),
                            times};
            troubles.push_back({Trouble::Refuse, path, times, fields.Text("messageCode"), refusal});
        } else if (name == "delay") {
            troubles.push_back(
                {Trouble::Delay, path, times, {}, {}, std::chrono::milliseconds(fields.Integer("milliseconds"))});
        } else if (name == "cut") {
            troubles.push_back({Trouble::Cut, path, times});
        } else if (name == "repeat") {
            troubles.push_back({Trouble::Repeat, path, times});
        } else if (name == "push") {
            PushTo(fields.Text("phone"), fields.Text("action"),
                   fields.Has("data") ? fields.values.at("data") : json::object());
        } else if (name == "disconnect") {
            sockets->Disconnect(PlayerOf(fields.Text("phone")).id);
        } else if (name == "clock") {
            MoveClock(fields.Integer("seconds"));
        } else if (name == "expire-tokens") {
            localserver::ExpireTokens(world);
        } else if (name == "maintenance") {
            directory.maintenance = fields.Text("message");
        } else if (name == "update") {
            directory.updateMessage = fields.Text("message");
            directory.updateUrl = fields.Text("url");
        } else if (name == "hide-file") {
            directory.hidden.insert(fields.Text("fileName"));
        } else if (name == "expire-files") {
            directory.lifetime = fields.Integer("seconds");
        } else if (name == "approve-logins") {
            world.approveLogins = fields.Flag("approve");
        } else {
            return Sorry("没有这个操作");
        }
        event.outcome = "好";
        return Done();
    }

    Reply Done() { return {200, std::string(Json), "{}"}; }
    Reply Sorry(std::string_view reason) {
        return {400, std::string(Json), json::serialize(json::object{{"detail", reason}})};
    }

    void AddAccount(const std::string& phone, const std::string& like) {
        if (phone.empty() || phone.find_first_not_of("0123456789") != phone.npos)
            throw std::runtime_error("手机号只能是数字");
        if (world.FindPlayer(phone)) throw std::runtime_error("这个手机号已经有账号了");
        OpenAccount(world, phone, world.tables.Find("Accounts", "Phone", like));
    }

    Player& PlayerOf(const std::string& phone) {
        Player* player = world.FindPlayer(phone);
        if (!player) throw std::runtime_error("没有这个账号");
        return *player;
    }

    void MoveClock(long long seconds) { world.state.clockOffset += seconds; }

    // --- Push channels

    int Admit(const Request& handshake) override {
        const Player* player = Authorise(world, handshake.Header("authorization"));
        const bool trusted = options.signatureSecret.empty() ||
                             handshake.Header("x-signature") == Signature(handshake, options.signatureSecret);
        return player && trusted && handshake.target.starts_with("/ws/") ? player->id : 0;
    }

    std::string Farewell() override { return Frame("AUTH_ERROR", {}, "AuthMessages.LOGIN_EXPIRED"); }

    std::string Hear(std::string_view text, int recently) override {
        boost::system::error_code failure;
        const json::value frame = json::parse(json::string_view(text.data(), text.size()), failure);
        const bool heartbeat = !failure && frame.is_object() && frame.get_object().contains("type") &&
                               frame.get_object().at("type") == "heartbeat";
        if (text.size() > 1024)
            return Frame("CLIENT_MESSAGE_REJECTED", {{"code", "WS_PAYLOAD_TOO_LARGE"}}, "PushMessages.TOO_LARGE");
        if (recently > 20)
            return Frame("CLIENT_MESSAGE_REJECTED", {{"code", "WS_RATE_LIMITED"}}, "PushMessages.TOO_MANY");
        if (!heartbeat)
            return Frame("CLIENT_MESSAGE_REJECTED", {{"code", "WS_UNSUPPORTED_MESSAGE"}}, "PushMessages.UNSUPPORTED");
        return Frame("HEARTBEAT_PONG", {}, "");
    }

    void Opened(int playerId) override {
        Player& player = *world.FindPlayer(playerId);
        Note({world.Now(), player.nickname + " " + Masked(player.phone), "推送通道", "上线了"});
        PassTime(world, player);
        EarnIncome(world, player, true);
        SendPushes();
    }

    void Closed(int playerId) override {
        const Player& player = *world.FindPlayer(playerId);
        Note({world.Now(), player.nickname + " " + Masked(player.phone), "推送通道", "离线了"});
    }

    // What time brings is told at once to those who listen.
    void Tick() {
        for (Player& player : world.state.players) {
            if (sockets->Channels(player.id) == 0) continue;
            PassTime(world, player);
            AskQuestions(world, player);
            EarnIncome(world, player, false);
        }
        SendPushes();
    }

    std::string Frame(std::string_view action, json::object data, std::string_view messageCode) {
        json::value message = "";
        if (!messageCode.empty()) message = {{"messageCode", messageCode}, {"messageArgs", json::array()}};
        const std::string id = Secret();
        return json::serialize(json::object{{"action", action},
                                            {"success", messageCode.empty()},
                                            {"message", std::move(message)},
                                            {"correlationId", id},
                                            {"headers", {{"eventId", id}, {"serverSeq", ++pushNumber}}},
                                            {"data", std::move(data)},
                                            {"timestamp", world.Now() * 1000}});
    }

    void PushTo(const std::string& phone, const std::string& action, const json::value& data) {
        world.Tell(PlayerOf(phone), action, data.is_object() ? data.get_object() : json::object());
        SendPushes();
    }

    void SendPushes() {
        for (localserver::Push& push : std::exchange(world.pushes, {}))
            sockets->Send(push.playerId, Frame(push.action, std::move(push.data), ""));
    }

    // --- Troubles, notes and the state file

    Trouble Take(Trouble::Kind kind, const std::string& path) {
        Trouble none{kind, {}, 0};
        Fields ignored;
        for (auto trouble = troubles.begin(); trouble != troubles.end(); ++trouble) {
            if (trouble->kind != kind || !Matches(trouble->path, path, ignored)) continue;
            Trouble taken = *trouble;
            if (--trouble->times <= 0) troubles.erase(trouble);
            return taken;
        }
        return none;
    }

    void Note(Event happened) {
        if (options.log) options.log(happened.who + "  " + happened.what + "  " + happened.outcome);
        events.push_front(std::move(happened));
        if (events.size() > EventsKept) events.pop_back();
    }

    void Save() {
        if (options.state.empty()) return;
        std::string text = json::serialize(ToJson(world.state));
        if (text == saved) return;
        WriteWhole(options.state, text);
        saved = std::move(text);
    }

    std::string Url() const { return "http://127.0.0.1:" + std::to_string(port); }

    Options options;
    World world;
    Directory directory;
    std::vector<Trouble> troubles;
    std::map<std::string, Reply> answers;  // the last one of each path
    std::deque<Event> events;              // newest first
    Event event;                           // of the request being answered
    long long pushNumber = 0;
    std::string saved;
    std::uint16_t port = 0;
    std::unique_ptr<Sockets> sockets;
    std::thread serving;
};

LocalServer::LocalServer(Options options) : house(std::make_unique<House>(std::move(options))) {}
LocalServer::~LocalServer() {
    Stop();
}

void LocalServer::Start() {
    if (house->serving.joinable()) return;
    house->sockets = std::make_unique<Sockets>(*house, house->options.port);
    house->port = house->sockets->Port();
    house->sockets->Every(std::chrono::milliseconds(300), [this] { house->Save(); });
    house->sockets->Every(std::chrono::seconds(1), [this] { house->Tick(); });
    house->serving = std::thread([this] { house->sockets->Run(); });
}

void LocalServer::Stop() {
    if (!house->serving.joinable()) return;
    house->sockets->Stop();
    house->serving.join();
    house->serving = {};
    house->sockets.reset();
    house->Save();
}

std::uint16_t LocalServer::Port() const {
    return house->port;
}
std::string LocalServer::Url() const {
    return house->Url();
}

void LocalServer::AddAccount(const std::string& phone, const std::string& like) {
    house->Do([&] { house->AddAccount(phone, like); });
}
void LocalServer::ApproveLogins(bool approve) {
    house->Do([&] { house->world.approveLogins = approve; });
}
void LocalServer::Refuse(const std::string& path, const std::string& messageCode, Refusal refusal) {
    house->Do([&] { house->troubles.push_back({Trouble::Refuse, path, refusal.times, messageCode, refusal}); });
}
void LocalServer::Delay(const std::string& path, std::chrono::milliseconds delay, int times) {
    house->Do([&] { house->troubles.push_back({Trouble::Delay, path, times, {}, {}, delay}); });
}
void LocalServer::Cut(const std::string& path, int times) {
    house->Do([&] { house->troubles.push_back({Trouble::Cut, path, times}); });
}
void LocalServer::Repeat(const std::string& path, int times) {
    house->Do([&] { house->troubles.push_back({Trouble::Repeat, path, times}); });
}
void LocalServer::Push(const std::string& phone, const std::string& action, const std::string& data) {
    house->Do([&] { house->PushTo(phone, action, json::parse(data)); });
}
void LocalServer::Disconnect(const std::string& phone) {
    house->Do([&] { house->sockets->Disconnect(house->PlayerOf(phone).id); });
}
bool LocalServer::Connected(const std::string& phone) const {
    return house->Do([&] { return house->sockets && house->sockets->Channels(house->PlayerOf(phone).id) > 0; });
}
void LocalServer::MoveClock(std::chrono::seconds forward) {
    house->Do([&] { house->MoveClock(forward.count()); });
}
void LocalServer::ExpireTokens() {
    house->Do([&] { localserver::ExpireTokens(house->world); });
}
void LocalServer::SetMaintenance(const std::string& message) {
    house->Do([&] { house->directory.maintenance = message; });
}
void LocalServer::SetForcedUpdate(const std::string& message, const std::string& url) {
    house->Do([&] {
        house->directory.updateMessage = message;
        house->directory.updateUrl = url;
    });
}
void LocalServer::HideFile(const std::string& fileName) {
    house->Do([&] { house->directory.hidden.insert(fileName); });
}
void LocalServer::ExpireFilesAfter(std::chrono::seconds lifetime) {
    house->Do([&] { house->directory.lifetime = lifetime.count(); });
}

}  // namespace localserver
