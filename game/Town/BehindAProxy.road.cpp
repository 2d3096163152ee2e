/*
 * Plays the game through a breakable line and a real web server, and measures how soon it recovers
 * from each fault. Connection builds the chain and points the game at its near end; the road then
 * logs in, plays a film, idles for an hour and buys one gift per fault. Each purchase must end
 * with an answer to the player, a bag that agrees with it and a connected push channel. A fault
 * that needs mending is mended before the next one begins.
 */
#include "MainGame/Core/CommandsUnderWay.h"
#include "MainGame/Training/VideoPlayingPanel.h"
#include "audio/MediaNetwork.h"
#include "boot/GameServer.h"
#include "localserver/Directory.h"
#include "net/Network.h"
#include "nettesting/TestProxy.h"
#include "nettesting/TestWebServer.h"
#include "tour/Road.h"
#include "tour/ScratchFolder.h"
#include "tour/Sight.h"

// As players are connected: a line that can fail, then a real web server with TLS, HTTP/2 and web sockets, and only
// behind that the game server.
//
//     phone ── line ── web server ── game server

using namespace engine;

namespace {

using Face = TestWebServer::Face;
using Certificate = TestWebServer::Certificate;

constexpr double LongestRecovery = 15;  // seconds

class Connection {
public:
    explicit Connection(Tour::Player& player) : player(player) {
        // The game gets the port of the line, not of the web server, so that its traffic passes
        // through the part that can fail.
        Boot::GameServer::Current().address = "https://localhost:" + std::to_string(line.Port());
        auto& settings = player.App().Service<NetworkSettings>();
        settings.certificates = web.Authority();
        // The film options are made from the settings, so the certificates must be in them by now.
        SetMediaNetwork(FilmOptions(settings));
    }

    // The player buys a gift just when it begins. `end` brings the line back after a while.
    void Suffer(const std::string& name, const std::function<void()>& begin, const std::function<void()>& end = {}) {
        Log::Info("▶ {}", name);
        const int64_t before = player.Owned("02104");
        player.Tap("Content/02104").See("btn_buy");
        begin();
        // Counted just before the tap, so that an older toast is not taken for the answer to this
        // purchase.
        const size_t said = player.Toasts().size();
        player.Tap("btn_buy");
        if (end) {
            player.Run(5);
            end();
        }
        // The clock starts after the mending: the 5 seconds of a lasting fault do not count as
        // recovery.
        const double since = player.Now();
        const auto isTold = [&] { return player.Toasts().size() > said && !MainGame::IsAnyCommandUnderWay(); };
        // Both waits allow far more than LongestRecovery, so that a recovery of 20 s is still
        // measured and then fails the check below with its figure.
        player.Await("what has become of the gift", isTold, 60);
        player.Await("the push channel", [&] { return player.server.Connected(player.Number()); }, 60);
        const double took = player.Now() - since;
        const bool isBought = Tour::Says(player.Toast(), "购买成功");
        Log::Info("▶ {}: well again after {:.1f} s; {}", name, took, player.Toast());
        player.Check(took <= LongestRecovery, fmt::format("{}: {:.1f} s until all is well again", name, took));
        // A failed purchase is allowed, but not a wrong message: after "购买成功" the bag must hold
        // exactly one more, after any other toast none.
        player.CheckEqual(player.Owned("02104") - before, isBought ? 1 : 0, name + ": gifts, as the player was told");
        // The window may close by itself; if it is still there after a second it is closed by
        // hand, as the next purchase starts from the shop behind it.
        const auto isClosed = [&] { return !player.Has("ShopBuyWindow"); };
        if (!player.RunUntil(isClosed, 1)) player.Tap("ShopBuyWindow/btn_close").Gone("ShopBuyWindow");
    }

    // The order of these members counts: the web server needs the player's server port and the
    // folder, and the line needs the web server's port.
    Tour::Player& player;
    const Tour::ScratchFolder scratch;
    TestWebServer web{scratch.path, player.server.Port()};
    TestProxy line{web.Port()};
};

}  // namespace

ROAD("behind-a-proxy") {
    player.server.Change(Returning, R"({"bag":{"03302":100000}})");
    // Comes before the login, which must already use the new address and certificates.
    Connection connection(player);
    player.LogInAs(Returning);

    const MainGame::TrainingVideoParam film{.Url = localserver::Directory::FilmAddress("沟通技巧 学会倾听")};
    player.Open(MainGame::VideoPlayingPanel::RegistryKey, film).Run(3);
    player.Picture("film").Check(connection.web.Log().find("/files/videos/") != std::string::npos, "the film comes");
    player.Tap("VideoPlayingPanel/Button Back").Gone("VideoPlayingPanel");

    // The push channel alone; nothing else is asked.
    const size_t up = connection.line.BytesUp(), down = connection.line.BytesDown();
    // Long frames get through the idle hour in 7200 steps; they are shortened again before
    // recovery is timed.
    player.frameSeconds = 0.5;
    player.Run(3600);
    Log::Info("▶ an hour in town: {} bytes up, {} down", connection.line.BytesUp() - up,
              connection.line.BytesDown() - down);
    player.Tap("TownPanel/shop").Tap("toggleGift").See("Content/02104");
    player.isOnTheWall = true;
    player.frameSeconds = 1.0 / 30;
    TestWebServer& web = connection.web;
    const auto mend = [&] { web.Reload(); };
    connection.Suffer("nothing", [] {});
    // Nothing is mended after this one: the game has to recover by its own means.
    connection.Suffer("a new mast", [&] { connection.line.Silence(); });
    connection.Suffer("a reload", mend);
    connection.Suffer("nobody behind the proxy", [&] { web.Reload(Face::BadGateway); }, mend);
    connection.Suffer("a portal", [&] { web.Reload(Face::Portal); }, mend);
    connection.Suffer("an expired certificate", [&] { web.Reload(Face::Proxy, Certificate::Expired); }, mend);
    player.Picture("after-all");
}
