/*
 * Plays the game at random from a seed and fails when the game logs a mishap, cannot be brought
 * back to the hub, or disagrees with the server's account. Each outing sets off from the hub,
 * takes random steps while the connection is being disturbed, mends the connection, taps its way
 * home and only then compares. All choices come from one generator, so the order of the draws is
 * part of what a seed means: an added or removed draw changes everything after it.
 */
#include <cstdlib>

#include "MainGame/Services/Bag/BagDataService.h"
#include "MainGame/Services/Profile/UserDataService.h"
#include "MainGame/Services/Tasks/TaskManager.h"
#include "MainGame/View/Map/Map.road.h"
#include "ReZazeroveUI/Scenes/SceneTransitionManager.h"
#include "core/formats/Unicode.h"
#include "core/maths/Random.h"
#include "tour/Road.h"
#include "tour/Sight.h"
#include "ui/Interface.h"
#include "ui/widgets/TextField.h"

// A player who does whatever comes to mind, on a line that is as bad as lines get. His outings begin in the hub, each
// towards another place; after each he must find home by taps, and the game must then know what the server knows.
//
//     MONKEY_SEED=7 MONKEY_OUTINGS=200 ./play --checked --tour monkey
namespace Town {

using namespace MainGame;

namespace {

constexpr int StepsOfAnOuting = 60, StepsHome = 600;
// An account that is listed more often is drawn more often: Rich in 3 of 7 logins, Returning in 2,
// the others in 1 each.
constexpr const char* Accounts[] = {Rich, Rich, Rich, Returning, Returning, Beginner, Newcomer};
constexpr const char* Languages[] = {"zh-CN", "zh-HK", "en-US"};
constexpr glm::ivec2 Screens[] = {{1080, 1920}, {1080, 2400}, {768, 1024}, {540, 960}};
constexpr const char* Words[] = {"",      "1", "-7", "99999999999999999999", "小镇", "<b>{0}</color>", "' OR 1=1 --",
                                 "😀 é\t"};
// How the log tells of an exception that was caught, or of broken content. Other errors come with a bad line.
constexpr const char* Mishaps[] = {"a call failed", "a job failed",   "监听器",
                                   "回调异常",      "listener threw", "is broken"};

// A variable that is not set is passed on as empty text, because ParseInt cannot be given a null
// pointer here. Whatever ParseInt rejects becomes the fallback.
int FromEnvironment(const char* name, int otherwise) {
    const char* value = std::getenv(name);
    return ParseInt(value ? value : "").value_or(otherwise);
}

// How likely a thing of this name is to lead home. Everything keeps a chance: a guide may want something else.
int Promise(const Node& node) {
    const std::string name = ToLower(node.Name());
    const auto has = [&](std::initializer_list<const char*> parts) {
        return std::ranges::any_of(parts, [&](const char* part) { return name.find(part) != name.npos; });
    };
    // The first group that matches decides, and parts match anywhere in the lower-case name. So
    // "CloseHome" weighs 300 and not 60, and "bookButton" weighs 60 because it contains "ok". Keep
    // this in mind before adding a short part. The last line puts names such as "logout" below the
    // 4 of an unknown name, since they lead away from the hub.
    if (has({"home", "leave", "exit", "towntab", "skip"})) return 300;
    if (has({"close", "back", "pause", "continue", "choice", "confirm", "ok"})) return 60;
    return has({"logout", "restart", "start", "revive", "resume"}) ? 1 : 4;
}

class Monkey {
public:
    // The count of outings starts at the seed, so with seed 7 the first outing is number 8. The
    // player is kept by reference and must outlive the monkey.
    Monkey(Tour::Player& player, int seed) : player(player), random(static_cast<uint64_t>(seed)), outings(seed) {
        player.frameSeconds = 0.05;
        player.Expect("");
    }

    // Must be called in the hub. The order matters: lineLies is drawn first because SpoilTheLine
    // reads it, the line is mended before the way home is sought, and the log is cleared last so
    // that each outing answers only for its own mishaps.
    void GoOut() {
        Log::Info("▶ outing {}", ++outings);
        // What is said falsely or never said, no game can know. Such outings end with a restart.
        lineLies = random.Chance(0.2);
        SetOff();
        for (int step = 0; step < StepsOfAnOuting; ++step) {
            // With 60 steps and a chance of 0.12, about seven troubles fall on an outing, and they
            // may overlap.
            if (random.Chance(0.12)) SpoilTheLine();
            Step();
        }
        MendTheLine();
        FindHome();
        if (lineLies) player.Restart(), FindHome();
        CompareWithTheServer();
        for (const char* mishap : Mishaps)
            player.CheckEqual(player.log.Count(Severity::Error, mishap), 0u,
                              Format("outing {0}: {1}", outings, mishap));
        player.log.Clear();
    }

    // Any way that a player would try, the likely ones first.
    void FindHome() {
        for (int step = 0; step < StepsHome; ++step) {
            // Home counts only if it lasts: when something covers the hub or leads away within the
            // 3 seconds, the search goes on from there.
            if (IsHome() && !player.RunUntil([this] { return !IsHome(); }, 3)) return;
            // A login uses up the step, and the spots are gathered afresh in the next one.
            if (LogsIn()) continue;
            const std::vector<Spot> spots = Spots();
            int draw = 0;
            for (const Spot& spot : spots) draw += spot.promise;
            // Draws a spot in proportion to its promise. With promises 300, 60 and 4 the sum is
            // 364; a draw of 310 leaves 10 after the first and -50 after the second, so the second
            // is chosen. The predicate changes draw as it goes, which is why the spots must be
            // visited once and in order. With no spots the search returns end, which the next
            // condition catches.
            draw = random.Range(draw);
            const auto chosen =
                std::ranges::find_if(spots, [&](const Spot& spot) { return (draw -= spot.promise) < 0; });
            if (random.Chance(0.1) || chosen == spots.end())
                player.Drag(Anywhere(), Anywhere(), 0.1).Tap(Anywhere());
            else if (step > 20 && random.Chance(0.1))
                player.Hold(chosen->point, 20);  // a battle cannot be left, only won
            else
                Touch(*chosen);
            player.Run(0.4);
        }
        // Nothing in GoOut catches this, so the comparison is skipped and no further outing
        // follows.
        throw std::runtime_error(
            Format("outing {0} finds no way home from {1}", outings, player.App().scenes.Active()));
    }

private:
    // Holds copies and no pointer to the element, so a spot can still be tapped after an earlier
    // tap has removed what was there.
    struct Spot {
        std::string name;
        glm::vec2 point;
        int promise;
    };

    template <class Choices>
    const auto& OneOf(const Choices& choices) {
        // The choices must not be empty. The result refers into them, so a temporary list is good
        // only until the end of the statement that makes it.
        return choices[static_cast<size_t>(random.Range(static_cast<int>(std::size(choices))))];
    }
    glm::vec2 Anywhere() { return player.Ui().Screen() * glm::vec2{random.Real(0, 1), random.Real(0, 1)}; }

    // All that a finger can meet and that wants to hear of it.
    std::vector<Spot> Spots() const {
        std::vector<Spot> spots;
        // Walks over a copy of the order, so the loop does not depend on the interface leaving its
        // own list alone meanwhile.
        for (const Element* element : std::vector(player.Ui().Order())) {
            if (!element->Running() || !(element->Handles() & (Element::Click | Element::Press))) continue;
            if (const auto point = Tour::TouchPoint(element->node))
                spots.push_back({element->node.Name(), *point, Promise(element->node)});
        }
        return spots;
    }

    void Touch(const Spot& spot) {
        Log::Info("▶ tap {}", spot.name);
        player.Tap(spot.point);
        // A tap that leaves a text field in focus is followed by one of the awkward words, so
        // fields are filled without a step of their own.
        if (player.Ui().keyboard.Focus()) player.Ui().keyboard.Type(OneOf(Words));
    }

    // To exist is not enough: a node without a touch point cannot be reached by a finger and
    // counts as absent.
    bool CanTouch(std::string_view what) const {
        Node* node = Tour::Find(what);
        return node && Tour::TouchPoint(*node);
    }

    bool IsHome() const {
        // The scene alone does not prove the hub. The transition must be over, the town panel
        // there, and two of its buttons within reach, which fails while something lies over them.
        return player.App().scenes.Active() == "MainScene" && !SceneTransitionManager::Instance()->IsLoading() &&
               player.Has("TownPanel") && CanTouch("mapTab") && CanTouch("settings");
    }

    // Answers whether the login screen was there and the step is therefore spent, not whether the
    // login succeeded. On a spoilt line it may fail, and a later step tries again.
    bool LogsIn() {
        if (!CanTouch("LoginPanel/phone") || !CanTouch("LoginPanel/agree")) return false;
        player.TapNow("LoginPanel/phone");
        // Selecting everything first lets the account replace what an earlier attempt typed
        // instead of being added to it.
        player.Ui().keyboard.Press(EditKey::SelectAll);
        player.Ui().keyboard.Type(OneOf(Accounts));
        // The toggle is tapped only while it is off, since a second tap would take the consent
        // back. Presence is asked again after each action, because the panel may have gone.
        if (player.Has("LoginPanel/agree") && !player["LoginPanel/agree"].As<Toggle>().On())
            player.TapNow("LoginPanel/agree");
        if (player.Has("LoginPanel/login")) player.TapNow("LoginPanel/login");
        player.Run(1);
        return true;
    }

    static std::string Phone() {
        const UserData* user = UserDataService::Current().Profile();
        return user ? user->Phone : "";
    }

    // Every other outing goes to the next house of the map; some begin as somebody else.
    void SetOff() {
        player.server.Change(Phone(), R"({"energy":{"value":30}})");
        // One outing in ten tries to log out here; the steps that follow then find the login
        // screen and draw an account.
        if (random.Chance(0.1)) {
            player.TapNow("settings").Run(1);
            if (CanTouch("logout")) player.TapNow("logout");
            return;
        }
        if (outings % 2) return;
        player.TapNow("mapTab").Run(1);
        ZonePanel* map = Panels::Get<ZonePanel>(PanelType::ZonePanel);
        if (!map) return;
        std::vector<ZoneSceneButton*> houses;
        map->node.EachInSubtree<ZoneSceneButton>([&](ZoneSceneButton& house) { houses.push_back(&house); });
        // Outings 8, 10 and 12 go to houses 4, 5 and 6, counted from 0 and wrapped round at the
        // end of the list. The house is held by a Ref and tested again below, because it may be
        // gone after the scrolling and the frame.
        const Ref<ZoneSceneButton> house = houses[static_cast<size_t>(outings / 2) % houses.size()];
        Log::Info("▶ to {}", house->SceneName());
        map->ScrollToTargetImmediate(house->SceneName());
        player.Frame();
        if (house) player.TapNow(house->node).Run(2);
        if (CanTouch("StartPanel/start")) player.TapNow("StartPanel/start");
    }

    void Step() {
        if (LogsIn()) return;
        const std::vector<Spot> spots = Spots();
        // Of 100 draws 55 tap a spot, 5 tap two at once, 16 tap blindly, 12 drag, 3 drag with two
        // fingers and 9 use the phone. Without any spot the first 60 fall through to the blind
        // tap.
        const int draw = random.Range(100);
        if (draw < 55 && !spots.empty()) {
            const Spot& one = OneOf(spots);
            const Spot& other = OneOf(spots);
            const Spot& spot = other.promise < one.promise ? other : one;  // he is in no hurry to leave
            Touch(spot);
            if (random.Chance(0.2)) Touch(spot);
        } else if (draw < 60 && !spots.empty()) {
            const Spot& one = OneOf(spots);
            const Spot& other = OneOf(spots);
            Log::Info("▶ tap {} and {} at once", one.name, other.name);
            // Each path ends where it begins, which makes two short touches at the same time out
            // of a drag.
            player.DragTogether({{one.point, one.point}, {other.point, other.point}}, 0.05);
        } else if (draw < 76) {
            player.Tap(Anywhere());
        } else if (draw < 88) {
            const glm::vec2 from = Anywhere();
            player.Drag(from, Anywhere(), random.Real(0.05f, 0.4f));
        } else if (draw < 91) {
            player.DragTogether({{Anywhere(), Anywhere()}, {Anywhere(), Anywhere()}});
        } else {
            PlayWithThePhone();
        }
        player.Run(random.Chance(0.3) ? 0 : random.Real(0, 0.8f));
    }

    void PlayWithThePhone() {
        // Of 20 draws 4 go back, 5 suspend the game, 4 resize it, 3 change the language, 3 wait
        // and 1 kills it.
        const int draw = random.Range(20);
        Log::Info("▶ the phone: {}", draw);
        if (draw < 4) {
            player.Back();
        } else if (draw < 9) {
            // The finger goes down and is not lifted here, so the game is suspended in the middle
            // of a touch.
            player.Ui().pointers.Down(5, Anywhere());
            player.Frame();
            player.Suspend(OneOf(std::array<std::chrono::seconds, 4>{2s, 40s, 15min, 3h}));
        } else if (draw < 13) {
            player.Resize(OneOf(Screens));
        } else if (draw < 16) {
            if (auto* texts = ServiceContainer::Find<ILocalizationModule>()) texts->SetLanguage(OneOf(Languages));
        } else if (draw < 19) {
            player.Run(8);
        } else {
            player.Kill();
            player.Restart();
        }
    }

    void SpoilTheLine() {
        localserver::LocalServer& server = player.server;
        // The numbers from 8 up are the lies, a repeated request, lost pushes and a disconnection,
        // and can be drawn only when lineLies is set. A new honest trouble must go before them and
        // move both limits.
        const int times = random.Range(1, 4), draw = random.Range(lineLies ? 11 : 8);
        Log::Info("▶ the line: {}, {} times", draw, times);
        switch (draw) {
            case 0:
                return server.Refuse("*", "ValidationMessages.JSON_OBJECT_REQUIRED", {.times = times});
            case 1:
                return server.Refuse("*", "down", {.status = 503, .times = times});
            case 2:
                return server.Delay("*", std::chrono::milliseconds(random.Range(100, 5000)), times);
            case 3:
                return server.Delay("*", 40s);
            case 4:
                return server.Cut("*", times);
            case 5:
                return server.ExpireTokens();
            case 6:
                return server.RepeatPushes(true);
            case 7:
                return server.Cut("*");
            case 8:
                return server.Repeat("*", times);
            case 9:
                return server.LosePushes(true);
            default:
                if (!Phone().empty()) server.Disconnect(Phone());
        }
    }

    void MendTheLine() {
        // The two switches for pushes are set back by name as well, because SpoilTheLine turns
        // them on without a count that would run out.
        player.server.ForgetTroubles();
        player.server.LosePushes(false);
        player.server.RepeatPushes(false);
    }

    // What the game believes of the player and the server does not.
    std::string Differences() const {
        // Needs somebody logged in, as the profile is used without a test; the caller asks Phone()
        // first. An empty result means agreement.
        std::string error, found;
        const Json account = ParseJson(player.server.Account(Phone()), error).value();
        const auto compare = [&](std::string_view what, int64_t believed, const Json& known) {
            if (believed != known.To<int64_t>().value_or(0))
                found += Format(" {0} is {1}, not {2};", what, believed, known.Print());
        };
        const UserData& user = *UserDataService::Current().Profile();
        compare("wealth", user.Gold, account["bag"]["03301"]);
        compare("coins", std::llround(user.Coin), account["bag"]["03302"]);
        compare("star", user.StarLevel, account["starLevel"]);
        const BagDataService& bag = BagDataService::Current();
        for (const auto& [code, count] : *account["bag"].AsObject())
            if (!code.starts_with("033")) compare(code, bag.TryGetQty(code).value_or(0), count);
        if (const GameTaskItemModel* main = TaskManager::Current().CurrentMainTask())
            for (const Json& task : *account["tasks"].AsList())
                if (task["id"].To<int32_t>() == main->taskId)
                    compare("the main task's status", main->status, task["status"]);
        return found;
    }

    // Late answers and second tries get their time.
    void CompareWithTheServer() {
        // A bag that knows itself to be out of date is fetched by whoever shows it next.
        if (BagDataCache::Current().IsDirty()) BagDataService::Current().RefreshFromServer();
        // Longer frames make the wait cheaper: 120 seconds take 480 frames instead of 2400. The
        // usual length is restored before anything else is played.
        player.frameSeconds = 0.25;
        player.RunUntil([this] { return Phone().empty() || Differences().empty(); }, 120);
        player.frameSeconds = 0.05;
        // The differences are worked out again, as RunUntil tells only whether they vanished.
        // After a failure the game restarts, so that one wrong belief is not reported by the next
        // outings too.
        if (const std::string found = Phone().empty() ? "" : Differences(); !found.empty()) {
            player.Check(false, Format("outing {0}:{1}", outings, found));
            player.Restart();
        }
        FindHome();
    }

    Tour::Player& player;
    Random random;
    int outings;  // counted from the seed, so that short runs see different houses
    bool lineLies = false;
};

}  // namespace

ROAD("monkey") {
    Monkey monkey(player, FromEnvironment("MONKEY_SEED", 1));
    player.LogInAs(Rich);
    // The first outing needs the hub as well, and a login may end elsewhere.
    monkey.FindHome();
    for (int left = FromEnvironment("MONKEY_OUTINGS", 12); left > 0; --left) monkey.GoOut();
    player.Picture("home");
}

}  // namespace Town
