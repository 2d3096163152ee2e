#include "Town/Monkey/Monkey.road.h"

#include <cstdlib>

#include "MainGame/Energy/EnergyService.h"
#include "MiniGames/MiniGames.road.h"
#include "MiniGames/Scene/Round.h"
#include "core/formats/Unicode.h"
#include "graphics/Bitmap.h"
#include "net/Turnstile.h"
#include "tour/Sight.h"
#include "ui/Interface.h"
#include "ui/widgets/TextField.h"

// A player who does whatever comes to mind, on a line that is as bad as lines get. His outings begin in the hub and go
// in turn to a house of the map, to a corner of the hub, or through the first minutes of a new player. After each he
// must find home by taps, and the game must then know what the server knows; what it says on the way must be true.
// Twenty-four outings see every house.
//
//     MONKEY_SEED=7 MONKEY_OUTINGS=48 ./play --checked --tour monkey
namespace Town::Monkeys {

using namespace MainGame;

namespace {

constexpr int StepsOfAnOuting = 60, StepsOfANewPlayer = 200, StepsHome = 800;
constexpr const char* Accounts[] = {Rich, Rich, Returning, Returning, Apprentice};
constexpr const char* NewPlayers[] = {Newcomer, Beginner, Apprentice};
constexpr const char* Corners[] = {"friendsTab",     "TownPanel/shop",
                                   "teamTab",        "mail",
                                   "trainTab",       "bag",
                                   "gate",           "me",
                                   "message",        "TownPanel/stage",
                                   "signin",         "achievement",
                                   "TownPanel/rank", "TownPanel/archives",
                                   "energy",         "life"};
constexpr const char* Languages[] = {"zh-CN", "zh-HK", "en-US"};
constexpr glm::ivec2 Screens[] = {{1080, 1920}, {1080, 2400}, {768, 1024}, {540, 960}};
constexpr const char* Words[] = {"",      "1", "-7", "99999999999999999999", "小镇", "<b>{0}</color>", "' OR 1=1 --",
                                 "😀 é\t"};
// How the log tells of an exception that was caught, or of broken content. Other errors come with a bad line.
constexpr const char* Mishaps[] = {"a call failed", "a job failed", "listener threw", "监听器",
                                   "is broken",     "[Assets]",     "[Figures]",      "[Interface]",
                                   "[Shader]",      "[Sprites]",    "[Theme]"};

// How likely a thing of this name is to lead home. Everything keeps a chance: a guide may want something else.
int Promise(const Node& node) {
    const std::string name = ToLower(node.Name());
    const auto has = [&](std::initializer_list<const char*> parts) {
        return std::ranges::any_of(parts, [&](const char* part) { return name.find(part) != name.npos; });
    };
    if (has({"home", "leave", "exit", "towntab", "tomain", "skip", "hole"})) return 300;
    if (has({"close", "back", "pause", "continue", "choice", "confirm", "ok"})) return 60;
    return has({"logout", "restart", "start", "revive", "resume"}) ? 1 : 4;
}

class Monkey {
public:
    Monkey(Tour::Player& player, int seed)
        : player(player), listener(player), random(static_cast<uint64_t>(seed)), outing(seed * 7) {
        player.frameSeconds = 0.05;
        player.Expect("");
    }

    void GoOut() {
        Log::Info("▶ outing {}", ++outing);
        lineLies = listener.isDeaf = random.Chance(0.15);
        if (outing % 2 == 0)
            VisitHouse(Houses()[static_cast<size_t>(outing / 2) % Houses().size()]);
        else if (outing % 8 == 7)
            BeginAnew(NewPlayers[static_cast<size_t>(outing / 8) % std::size(NewPlayers)]);
        else
            VisitCorner(OneOf(Corners));
        player.Screenshot();  // whatever he has made of the screen can be drawn

        MendTheLine(player);
        FindHome();
        if (lineLies) player.Restart(), FindHome();
        listener.isDeaf = false;
        CompareWithTheServer();
        Check(player.App().clocks.TimeScale() == 1, "time does not run in the town");
        for (const char* mishap : Mishaps) Check(player.log.Count(Severity::Error, mishap) == 0, mishap);
        // A guide that gives up on a slow answer says the word too, and is right to.
        Check(player.log.Count(Severity::Error, "异常") == player.log.Count(Severity::Error, "引导异常中断"), "异常");
        Check(player.log.Count(Severity::Warning, "未命中）") == 0,
              "a sound is not in the list where it is looked for");
        player.log.Clear();
        Log::Info("▶ so far the game has kept its word {} times", listener.verdicts);
    }

    void FindHome() {
        for (int step = 0; step < StepsHome; ++step) {
            if (IsHome() && !player.RunUntil([this] { return !IsHome(); }, 3)) return;
            if (player.Has("start/message")) player.Restart();  // a start without a network has stopped for good
            if (!LogsIn()) StepHomewards();
        }
        throw std::runtime_error(Format("outing {0} finds no way home from {1}", outing, Scene()));
    }

private:
    struct Spot {
        std::string name;
        glm::vec2 point;
        int promise;
    };

    // ---- Where he goes. He gets there on a good line, so that every place has its share of the bad one.

    void VisitHouse(const House& house) {
        Become(Rich);
        player.server.Change(Rich, R"({"energy":{"value":30}})");
        EnergyService::Current().Settle({});
        Log::Info("▶ to {}", house.scene);
        MapRoad::TapHouse(player, house.scene);
        player.AwaitScene(house.scene);
        MiniGames::Road::ReadStories(player);
        if (house.start) player.Tap(house.start).Gone(house.start);
        if (const auto* round = player.App().world.First<MiniGames::Round>(); round && house.win)
            player.CheckEqual(round->CurrentLevel(), *MiniGames::Road::Matches(player).back()["level"].To<int32_t>(),
                              "the level in " + std::string(house.scene));
        if (house.win && random.Chance(0.5)) WinOnABadLine(house);
        for (int step = 0; step < StepsOfAnOuting; ++step) Step();
    }

    // Chance never wins a round, and its report is what has most to lose on the way.
    void WinOnABadLine(const House& house) {
        player.Run(0.5);  // a round may have files to fetch
        SpoilAnswers(player, random);
        house.win(player);
        player.See("WinPanel");
        if (random.Chance(0.2)) player.Kill(), player.Restart();
    }

    void VisitCorner(const char* corner) {
        Become(random.Chance(0.7) ? Rich : Returning);
        Log::Info("▶ to {}", corner);
        if (Tour::CanTouch(corner)) player.TapNow(corner).Run(1);
        for (int step = 0; step < 2 * StepsOfAnOuting; ++step) Step();
    }

    // Half of the time he does as the guides say.
    void BeginAnew(const char* like) {
        account = Format("139{0}", 10'000'000 + outing);
        player.server.AddAccount(account, like);
        Log::Info("▶ as a new player like {}", like);
        player.Tap("settings").Tap("logout").See("LoginPanel/phone");
        for (int step = 0; step < StepsOfANewPlayer; ++step)
            random.Chance(0.5) && !Tour::CanTouch("LoginPanel/phone") ? StepHomewards() : Step();
    }

    void Become(const char* wanted) {
        account = wanted;
        if (LoggedIn() != wanted) {
            player.Tap("settings").Tap("logout").See("LoginPanel/phone");
            FindHome();
        }
        account = OneOf(Accounts);
    }

    // ---- What he sees

    template <class Choices>
    auto OneOf(const Choices& choices) -> decltype(choices[0]) {
        return choices[static_cast<size_t>(random.Range(static_cast<int>(std::size(choices))))];
    }
    glm::vec2 Anywhere() { return player.Ui().Screen() * glm::vec2{random.Real(0, 1), random.Real(0, 1)}; }
    std::string Scene() const { return player.App().scenes.Active(); }

    // All that a finger can meet and that wants to hear of it.
    std::vector<Spot> Spots() const {
        std::vector<Spot> spots;
        for (const Element* element : std::vector(player.Ui().Order())) {
            if (!element->Running() || !(element->Handles() & (Element::Click | Element::Press))) continue;
            const auto* panel = element->node.InAncestors<AbstractBasePanel>();
            if (const auto point = Tour::TouchPoint(element->node))
                spots.push_back(
                    {(panel ? panel->node.Name() : "") + "/" + element->node.Name(), *point, Promise(element->node)});
        }
        return spots;
    }

    // He is curious, and in no hurry to leave: so he gets to the buttons behind the buttons.
    const Spot& Tempting(const std::vector<Spot>& spots) {
        const auto staleness = [this](const Spot& spot) {
            return (touches[spot.name] + 1) * std::max(spot.promise / 20, 1);
        };
        const Spot* best = &OneOf(spots);
        for (int more = random.Range(4); more > 0; --more)
            if (const Spot& other = OneOf(spots); staleness(other) < staleness(*best)) best = &other;
        ++touches[best->name];
        return *best;
    }

    bool IsHome() const {
        return Scene() == "MainScene" && !SceneTransitionManager::Instance()->IsLoading() && player.Has("TownPanel") &&
               Tour::CanTouch("mapTab") && Tour::CanTouch("settings");
    }

    // ---- What he does

    void Touch(const Spot& spot) {
        Log::Info("▶ tap {}", spot.name);
        player.Tap(spot.point);
        if (!player.Ui().keyboard.Focus()) return;
        const char* word = OneOf(Words);
        Log::Info("▶ type {}", word);
        player.Ui().keyboard.Type(word);
    }

    bool LogsIn() {
        if (!Tour::CanTouch("LoginPanel/phone") || !Tour::CanTouch("LoginPanel/agree")) return false;
        Log::Info("▶ log in");
        player.TapNow("LoginPanel/phone");
        player.Ui().keyboard.Press(EditKey::SelectAll);
        player.Ui().keyboard.Type(account);
        if (player.Has("LoginPanel/agree") && !player["LoginPanel/agree"].As<Toggle>().On())
            player.TapNow("LoginPanel/agree");
        if (player.Has("LoginPanel/login")) player.TapNow("LoginPanel/login");
        player.Run(1);
        return true;
    }

    // Any way that a player would try, the likely ones first.
    void StepHomewards() {
        HoldToItsWord();
        const std::vector<Spot> spots = Spots();
        int draw = 0;
        for (const Spot& spot : spots) draw += spot.promise;
        draw = random.Range(draw);
        const auto chosen = std::ranges::find_if(spots, [&](const Spot& spot) { return (draw -= spot.promise) < 0; });
        if (Tour::CanTouch("GuideOverlayPanel/hole") && random.Chance(0.7)) {
            player.TapNow("GuideOverlayPanel/hole");
        } else if (random.Chance(0.1) || chosen == spots.end()) {
            const glm::vec2 from = Anywhere();
            player.Drag(from, Anywhere(), 0.1).Tap(Anywhere());
        } else if (chosen->name.ends_with("btn_battle")) {  // a battle cannot be left, only fought
            for (int taps = 0; taps < 10; ++taps) player.Tap(chosen->point);
            player.Hold(chosen->point, 2);
        } else {
            Touch(*chosen);
        }
        player.Run(0.4);
    }

    void Step() {
        HoldToItsWord();
        if (random.Chance(0.12)) SpoilTheLine(player, random);
        if (lineLies && random.Chance(0.06)) LetTheLineLie(player, random);
        if (random.Chance(0.01)) BringNews(player);
        if (random.Chance(0.4) && LogsIn()) return;
        const std::vector<Spot> spots = Spots();
        const int draw = random.Range(100), taps = spots.empty() ? 0 : Scene() == "MainScene" ? 72 : 35;
        if (draw < taps - 5) {
            const Spot& spot = Tempting(spots);
            Touch(spot);
            if (random.Chance(0.2)) Touch(spot);
        } else if (draw < taps) {
            const Spot& one = OneOf(spots);
            const Spot& other = OneOf(spots);
            Log::Info("▶ tap {} and {} at once", one.name, other.name);
            player.DragTogether({{one.point, one.point}, {other.point, other.point}}, 0.05);
        } else if (draw < 91) {
            Fumble();
        } else {
            PlayWithThePhone();
        }
        player.Run(random.Chance(0.3) ? 0 : random.Real(0, 0.8f));
    }

    // This is how boards, ropes, swords and golf clubs are played.
    void Fumble() {
        const glm::vec2 from = Anywhere(), to = Anywhere();
        const int draw = random.Range(10);
        Log::Info("▶ fumble {} in {}", draw, Scene());
        if (draw < 5)
            player.Tap(from);
        else if (draw < 9)
            player.Drag(from, to, random.Real(0.05f, 0.4f));
        else
            player.DragTogether({{from, to}, {Anywhere(), Anywhere()}});
    }

    void PlayWithThePhone() {
        const int draw = random.Range(20);
        Log::Info("▶ the phone: {}", draw);
        if (draw < 4) {
            player.Back();
        } else if (draw < 9) {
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

    // ---- What must hold

    void HoldToItsWord() {
        listener.LookAtRewards();
        if (!listener.lies.empty()) throw std::runtime_error(Format("outing {0}:{1}", outing, listener.lies));
    }

    bool Check(bool good, std::string_view what) { return player.Check(good, Format("outing {0}: {1}", outing, what)); }

    // Late answers and second tries get their time. One of them may bring a question, such as that the login has
    // expired.
    void CompareWithTheServer() {
        FetchWhatIsKnownToBeOld();
        std::string found = Differences(player);
        for (int seconds = 0; seconds < 120 && !found.empty(); seconds += 2) {
            player.frameSeconds = 0.25;
            player.Run(2);
            player.frameSeconds = 0.05;
            if (!IsHome()) FindHome(), FetchWhatIsKnownToBeOld();
            found = Differences(player);
        }
        if (!Check(found.empty(), found)) player.Restart();
        FindHome();
    }

    Tour::Player& player;
    Listener listener;
    Turnstile turnstile;  // a seed means the same run each time
    Random random;
    int outing;                  // counted from the seed, so that short runs see different houses
    std::string account = Rich;  // as whom he logs in next
    bool lineLies = false;       // such an outing ends with a restart
    std::map<std::string, int> touches;
};

}  // namespace

int FromEnvironment(const char* name, int otherwise) {
    const char* value = std::getenv(name);
    return ParseInt(value ? value : "").value_or(otherwise);
}

ROAD("monkey") {
    Monkey monkey(player, FromEnvironment("MONKEY_SEED", 1));
    player.LogInAs(Rich);
    monkey.FindHome();
    for (int left = FromEnvironment("MONKEY_OUTINGS", 24); left > 0; --left) monkey.GoOut();
    player.Picture("home");
}

}  // namespace Town::Monkeys
