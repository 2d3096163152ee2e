/*
 * Plays the game from end to end: RunTour goes through a table of roads, and for each it starts a
 * local server and an offscreen program, then runs frames until the road's coroutine is done. A
 * road acts through a Player, which types, taps, waits, takes pictures and collects complaints.
 * What the roads share is kept on a phone, a data folder plus a server state file, so roads with
 * the same phone depend on their order. The number of complaints is the result.
 */
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <map>
#include <optional>
#include <thread>

#include "ReZazeroveUI/Adverts/MiniGameAdPopupWindow.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "Town/Tour.h"
#include "assets/Catalog.h"
#include "core/Log.h"
#include "localserver/LocalServer.h"

// The roads that the tour walks. Each starts the game anew on a phone of its own, unless it says which road's phone it
// takes over.
namespace Town {

using namespace engine;
using localserver::LocalServer;

namespace {

// RunTour starts each server with logins approved, so the roads for the last two numbers hold only
// if the server treats these numbers differently from others.
constexpr const char* Newcomer = "13800000001";
constexpr const char* NeverApproved = "13800000005";
constexpr const char* Banned = "13800000006";

// The phone names both the program's data folder and the server's state file, for example phones/a
// and phones/a.json. RunTour calls prepare when the server has started but the program has not
// been built, so the very first request already meets what it sets up.
struct Road {
    const char* name;
    const char* phone;  // whose saves it uses
    Task (*walk)(Player& player, LocalServer& server);
    void (*prepare)(LocalServer& server) = nullptr;
    glm::ivec2 screen{1080, 1920};
    bool withServer = true;
};

Task LogIn(Player& player, std::string phone) {
    co_await player.Type("phone", phone);
    co_await player.Tap("agree");
    co_await player.Tap("login");
}

Task FirstLogin(Player& player, LocalServer& server) {
    // Takes back the approval that RunTour gives by default. Otherwise the waiting window could be
    // gone before its picture is taken; here it stays until AnswerLogin.
    server.ApproveLogins(false);
    co_await player.See("LoginPanel");
    co_await player.Wait(0.6f);
    co_await player.Picture("login");
    co_await player.Type("phone", "+");
    co_await player.Tap("agree");
    co_await player.Tap("login");
    // Gives a login window time to appear, as the check below would otherwise pass merely because
    // it came too early.
    co_await player.Wait(0.8f);
    co_await player.Picture("wrong-number");
    player.Check(!FindActive("AuthLoginWindow"), "a number without a digit must not go to the server");
    co_await player.Type("phone", Newcomer);
    co_await player.Tap("login");
    co_await player.See("AuthLoginWindow");
    co_await player.Wait(0.6f);
    co_await player.Picture("waiting-for-approval");
    server.AnswerLogin(Newcomer, true);
    co_await player.Gone("AuthLoginWindow");
    co_await player.See("greeting");
    co_await player.Wait(1);
    co_await player.Picture("greeted");
}

// Needs the saves that FirstLogin leaves on the same phone. It never types a number, so the
// greeting can only come from the login that was kept.
Task Restart(Player& player, LocalServer&) {
    co_await player.See("greeting");
    co_await player.Wait(1);
    co_await player.Picture("back-again");
    player.Check(!FindActive("AuthLoginWindow"), "whoever is logged in is not asked again");
}

Task Languages(Player& player, LocalServer&) {
    co_await player.See("LoginPanel");
    for (const char* language : {"english", "traditional", "simplified"}) {
        co_await player.Tap(language);
        co_await player.Wait(0.5f);
        co_await player.Picture(std::string("login-") + language);
    }
}

// Pages, windows and a tip open and close in every order, some while others still move. Afterwards nothing is left over
// and the login reacts as before; so it does after a change of scene in the middle of a movement.
Task PanelsInEveryOrder(Player& player, LocalServer&) {
    using namespace ReZazerove;
    co_await player.See("LoginPanel");
    // In alphabetical order, because next_permutation below stops when it comes back to the sorted
    // order. That makes all 3 * 2 * 1 = 6 orders.
    std::vector<std::string> keys = {"FeedbackPanel", "LoginFailedWindow", "SettingPanel"};
    // Panels and windows are asked for separately, since the keys hold both kinds. The login panel
    // underneath has to be the only one left.
    const auto settled = [] {
        return UIManager::Instance()->GetActiveKeys(UILayerType::Panel) == std::vector<std::string>{"LoginPanel"} &&
               !UIManager::Instance()->HasAnyWindowActive();
    };
    do {
        UIManager& panels = *UIManager::Instance();
        for (const std::string& key : keys) {
            panels.LoadPanel(key);
            panels.ShowToast(key);
            co_await player.Wait(0.04f);
        }
        // Two of the six orders begin with this key, so the picture is taken twice.
        if (keys.front() == "SettingPanel") co_await player.Picture("many-panels");
        for (const std::string& key : keys) {
            // One comes back from its own close callback, and is closed again.
            const bool returns = key == keys.back();
            // The callback holds its own copy of the key: it runs later, and next_permutation
            // moves the strings within the vector.
            panels.Close(key,
                         returns ? UIManager::Callback(&panels, [key] { Panels::Show(key); }) : UIManager::Callback());
            co_await player.Wait(0.03f);
            // The second close has to wait until the panel is there, which can take until the
            // callback of the first has run.
            if (returns) co_await Until([key] { return UIManager::Instance()->IsPanelPresent(key); }, 3, Clock::Real);
            if (returns) panels.Close(key);
        }
        player.Check(co_await Until(settled, 3, Clock::Real),
                     "a panel is left over after " + keys[0] + ", " + keys[1] + ", " + keys[2]);
    } while (std::next_permutation(keys.begin(), keys.end()));

    // The window is left open on purpose while the scene changes, to see that it goes with the old
    // scene.
    UIManager::Instance()->LoadPanel("LoginFailedWindow");
    SceneTransitionManager::Instance()->LoadSceneAsync("LoadingScene", SceneTransitionAnimations::Fade);
    co_await player.Wait(1);
    co_await player.Gone("DefaultSceneLoadingPage", 40);
    player.Check(!FindActive("LoginFailedWindow"), "a window outlives its scene");
    co_await player.Type("phone", "13800000003");
    co_await player.Tap("agree");
    player.Check(Seen(*co_await player.See("login")).Interactable(),
                 "the login does not react after the change of scene");
}

// A film from the remote catalog, seen twice: what it needs is there once, and goes with it.
Task Adverts(Player& player, LocalServer&) {
    using namespace ReZazerove;
    co_await player.See("LoginPanel");
    const Catalog& catalog = Application::Current().Service<Catalog>();
    // The bundles that are open without any advert. Each round has to differ from this while the
    // film plays and come back to it afterwards.
    const auto open = catalog.OpenBundles();
    std::map<std::string, int> heldAfterFirst;
    for (const char* name : {"advert", "advert-again"}) {
        // Shared with the callback, so that it stays valid whenever that is called. While it is
        // empty the film has not finished; false would mean that it finished without a reward.
        // Each round has a fresh one.
        const auto earned = std::make_shared<std::optional<bool>>();
        MiniGameAdPopupWindow::Show(
            {.onFinished = {&Application::Current(), [earned](bool reward) { *earned = reward; }}, .videoId = "cafe"});
        co_await player.See("MiniGameAdPopupWindow");
        co_await player.Wait(2);
        co_await player.Picture(name);
        player.Check(catalog.OpenBundles() != open, "an advert that plays needs its film");
        // The value is read only if Until succeeded, as an optional that is still empty must not
        // be dereferenced.
        player.Check(co_await Until([&] { return earned->has_value(); }, 40, Clock::Real) && **earned,
                     "whoever sees the whole film earns the reward");
        co_await player.Gone("MiniGameAdPopupWindow");
        player.Check(co_await Until([&] { return catalog.OpenBundles() == open; }, 3, Clock::Real),
                     "an advert's film stays in memory");
        // Taken after the first film has been let go, so that the second round is compared at the
        // same point.
        if (heldAfterFirst.empty()) heldAfterFirst = catalog.Loads();
    }
    player.Check(catalog.Loads() == heldAfterFirst, "an advert that comes again holds more than the first time");
}

Task Unapproved(Player& player, LocalServer&) {
    co_await LogIn(player, NeverApproved);
    co_await player.See("AuthLoginWindow");
    // An approval that came by mistake would need a moment to show, so the checks wait for it.
    co_await player.Wait(2.5f);
    player.Check(FindActive("AuthLoginWindow") != nullptr, "the game goes on waiting for an approval");
    player.Check(!FindActive("greeting"), "nobody gets in without one");
}

Task BannedNumber(Player& player, LocalServer&) {
    co_await LogIn(player, Banned);
    co_await player.Wait(2);
    co_await player.Picture("banned");
    player.Check(!FindActive("greeting"), "a banned player stays outside");
}

// The program meets the maintenance that prepare has set. The road then changes it on the running
// server, and the retry button alone has to lead to the login, without a restart.
Task Maintenance(Player& player, LocalServer& server) {
    co_await player.See("retry");
    co_await player.Picture("maintenance");
    server.SetMaintenance("");
    co_await player.Tap("retry");
    co_await player.See("LoginPanel");
}

Task ForcedUpdate(Player& player, LocalServer&) {
    co_await player.See("update-button");
    co_await player.Picture("forced-update");
    player.Check(!FindActive("LoginPanel"), "an old version goes no further");
}

// Every answer on the way takes its time: the boot screen and the login say that they wait, and get there.
Task SlowServer(Player& player, LocalServer&) {
    // Half of the three seconds by which the server delays its answers, so the picture falls into
    // the wait.
    co_await player.Wait(1.5f);
    co_await player.Picture("slow-start");
    co_await player.See("LoginPanel", 20);
    co_await LogIn(player, Newcomer);
    co_await player.Wait(1);
    co_await player.Picture("slow-login");
    co_await player.See("greeting", 20);
}

// RunTour has stopped the server before the program starts. The road starts it again, and a retry
// has to find it.
Task NoServer(Player& player, LocalServer& server) {
    co_await player.See("retry", 40);
    co_await player.Picture("no-server");
    server.Start();
    co_await player.Tap("retry");
    co_await player.See("LoginPanel", 20);
}

// Roads run in this order, whatever the order of the names given to RunTour. "restart" has to come
// after "first-login", and needs it in the same run, because RunTour empties the phones at its
// start.
const Road Roads[] = {
    {"first-login", "a", FirstLogin},
    {"restart", "a", Restart},
    {"languages", "b", Languages},
    {"tall-phone", "b", Languages, nullptr, {1080, 2400}},
    {"panels", "f", PanelsInEveryOrder},
    {"adverts", "f", Adverts},
    {"unapproved", "c", Unapproved},
    {"banned", "d", BannedNumber},
    {"maintenance", "e", Maintenance,
     [](LocalServer& server) { server.SetMaintenance("小镇正在打扫街道，四点半见。"); }},
    {"forced-update", "e", ForcedUpdate,
     [](LocalServer& server) { server.SetForcedUpdate("小镇搬进了新版本，请先更新。", "https://example.com/town"); }},
    {"slow-server", "g", SlowServer,
     [](LocalServer& server) {
         // A login passes the last two paths one after the other, so its delays add up to 3 + 3 =
         // 6 seconds or more.
         for (const char* path : {"/game/resource/folder", "/game/login", "/game/login/status/{sessionId}"})
             server.Delay(path, std::chrono::seconds(3));
     }},
    {"no-server", "e", NoServer, nullptr, {1080, 1920}, false},
};

// Turns an exception into a complaint, so that one failing road does not end the tour. Since done
// is set in either case, the loop in RunTour ends too. The references belong to RunTour and have
// to last until then.
Task Walk(const Road& road, Player& player, LocalServer& server, bool& done) {
    try {
        co_await road.walk(player, server);
    } catch (const std::exception& error) {
        player.Check(false, error.what());
    }
    co_await NextFrame();  // the last picture
    done = true;
}

}  // namespace

// Returns the number of complaints, 0 if all went well. An empty list of roads means all of them,
// and a name that is not in the table is passed over. Size, data, server and offscreen in the
// given options are replaced for each road.
int RunTour(const std::string& folder, const ProgramOptions& given, const std::vector<std::string>& roads) {
    namespace fs = std::filesystem;
    // Deletes whatever the folder held, so it has to be one that belongs to the tour alone.
    fs::remove_all(folder);
    const fs::path phones = fs::path(folder) / "phones";
    fs::create_directories(phones);
    int complaints = 0, pictures = 0;
    for (const Road& road : Roads) {
        if (!roads.empty() && std::find(roads.begin(), roads.end(), road.name) == roads.end()) continue;
        std::printf("%s\n", road.name);
        std::fflush(stdout);
        LocalServer server({.state = phones / (std::string(road.phone) + ".json"),
                            .files = given.content + "/remote",
                            .approveLogins = true});
        server.Start();
        if (road.prepare) road.prepare(server);
        ProgramOptions options = given;
        options.size = road.screen;
        options.offscreen = true;
        options.data = (phones / road.phone).string();
        options.server = server.Url();
        // Stopped only after its address has been taken: the program needs one to try, even though
        // nobody answers there yet.
        if (!road.withServer) server.Stop();
        bool done = false;
        std::string errors;
        // Built before the program, so that errors from its construction are caught as well, and
        // destroyed after it.
        const LogSink sink([&](Severity severity, std::string_view line) {
            if (severity == Severity::Error) errors += "    " + std::string(line) + "\n";
        });
        Program program(options);
        Player player(program, folder, pictures);
        program.Start();
        program.application.Start(Walk(road, player, server, done));
        while (!done) {
            // Taken before the frame, so the frame's own work counts: after 10 ms of work it
            // sleeps for 23, and after more than 33 not at all.
            const auto next =
                std::chrono::steady_clock::now() + std::chrono::milliseconds(33);  // leaves the machine to others
            program.Frame();
            std::this_thread::sleep_until(next);
        }
        // Handed to the next road's Player, so that the count goes on through the whole tour.
        pictures = player.Pictures();
        complaints += static_cast<int>(player.Complaints().size());
        // Logged errors are no complaints by themselves. They are printed only to help explain a
        // road that has some.
        if (!player.Complaints().empty() && !errors.empty()) std::printf("%s", errors.c_str());
    }
    fs::remove_all(phones);
    std::printf("%d pictures are in %s. %s\n", pictures, folder.c_str(),
                complaints ? "The tour has complaints." : "All roads are open.");
    return complaints;
}

}  // namespace Town
