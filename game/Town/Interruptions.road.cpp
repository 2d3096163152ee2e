#include <set>

#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Guides/Chains/GuideChainController.h"
#include "MainGame/Guides/Guides.road.h"
#include "MainGame/Map/Map.road.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Training/FilmViews.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "Town/Monkey/Monkey.road.h"
#include "localserver/rules/Rules.h"

// Whatever can come up by itself falls due at random, on a line that takes its time. The player answers what he is
// asked, and otherwise opens this and that, goes to a venue and back, and now and then logs out. What he sees is
// judged: one thing at a time wants his attention, he is told all that he is owed, and there is always a way on.
//
//     MONKEY_SEED=7 ./play --checked --tour interruptions
namespace Town {
namespace {

using namespace MainGame;
using namespace GuideRoad;

constexpr const char* Corners[] = {"mail", "bag", "signin", "settings", "TownPanel/shop", "friendsTab", "trainTab"};
constexpr const char* Venues[] = {"图书馆", "咖啡厅", "中央车站", "购物中心", "快餐店"};
constexpr std::string_view Tutorials[] = {"D引导", "装备时装引导", "引导点击生命值"};
constexpr const char* Popups[] = {"SelectionsWindow", "GetClientWindow", "GetRareItemWindow", "ItemObtainedWindow",
                                  "TrainFinishTipWindow"};

class Interruptions : public Object {
public:
    Interruptions(Player& player, int seed) : player(player), random(static_cast<uint64_t>(seed)) {
        player.frameSeconds = 0.05;
        player.Expect("");
        player.App().phases.layout.Add({this, &Interruptions::Watch});
    }

    // The judge is no judge unless he sees this.
    void OpenTwoThingsAtOnce() {
        for (const PanelType panel : {PanelType::GetClientWindow, PanelType::TrainFinishTipWindow}) Panels::Load(panel);
        player.Run(2);
        player.Check(!breaches.empty(), "two windows at once are noticed");
        for (const PanelType panel : {PanelType::GetClientWindow, PanelType::TrainFinishTipWindow})
            Panels::Close(panel);
        player.Settle();
        breaches.clear();
    }

    void RememberWhatHeIsOwed() {
        SignalBus::Subscribe<CoinBalanceChangedFact>({this, [this](const CoinBalanceChangedFact& fact) {
                                                          if (fact.isOffline) Owe(Income(fact.incomeDelta.value_or(0)));
                                                      }});
        SignalBus::Subscribe<FriendTrainingCompletedFact>({this, [this](const auto&) { Owe("training"); }});
        SignalBus::Subscribe<StoryProgressFact>({this, &Interruptions::OnStoryReported});
        UIManager::Instance()->OnPanelVisibilityChanged.Add({this, &Interruptions::OnPanel});
        FriendScreenEvents::Current().WindowClosed.Add({this, [this](const GetClientWindowContext& context) {
                                                            if (!IsSceneGoing()) Give(context.CharacterCode);
                                                        }});
    }

    void LiveFor(double seconds) {
        for (const double end = player.Now() + seconds; player.Now() < end;) {
            if (random.Chance(0.3)) Happen();
            if (!GoesOn() || random.Chance(0.3)) GoSomewhere();
        }
    }

    void ComeToRest() {
        Monkeys::MendTheLine(player);
        for (const double end = player.Now() + 120; player.RunUntil([this] { return !IsAtHome(); }, 5);) {
            if (player.Now() > end) throw std::runtime_error("he does not get home");
            GoesOn();
        }
    }

    int Sights() const { return sights; }  // things that have wanted his attention
    const std::map<std::string, int>& Breaches() const { return breaches; }
    const std::multiset<std::string>& Owed() const { return owed; }

private:
    // ---- What he is owed: what the game has heard from the server, and has not told him yet

    static std::string Income(double coins) { return fmt::format(" {} ", coins); }
    static bool IsSceneGoing() { return UIManager::Instance()->IsClearingLayers(); }

    void Owe(const std::string& what) {
        if (!Monkeys::LoggedIn().empty()) owed.insert(what);
    }
    void Give(const std::string& what) {
        if (const auto it = owed.find(what); it != owed.end()) owed.erase(it);
    }
    void OnStoryReported(const StoryProgressFact& fact) {
        for (const char* code : {"zsf", "ltc", "jmy", "wdt", "lcy", "lx", "skx", "gdq"})
            if (FriendStoryPlayer::TryGetFirstMeetStoryId(code) == fact.storyId) Owe(code);
    }
    void OnPanel(const std::string& panel, bool isVisible) {
        if (panel == ReZazerove::Key(PanelType::TrainFinishTipWindow) && !isVisible && !IsSceneGoing())
            Give("training");
    }
    void ReadIncome() {
        if (!Panels::IsPresent(PanelType::SelectionsWindow)) return;
        const Node* description = Panels::Get(PanelType::SelectionsWindow)->node.FindDeep("desc");
        const std::string& words = description->Get<Label>()->text;
        if (const auto it =
                std::ranges::find_if(owed, [&](const auto& what) { return words.find(what) != std::string::npos; });
            it != owed.end())
            owed.erase(it);
    }

    // ---- What happens to him

    void Happen() {
        if (Monkeys::LoggedIn().empty()) return;
        const int draw = random.Range(10);
        Log::Info("▶ it happens: {}", draw);
        if (draw < 3)
            player.server.Push(Rich, "MANAGEMENT_INCOME",
                               fmt::format(R"({{"balanceAfter":1,"coin":{},"isOffline":true}})", ++pushes));
        else if (draw < 6)
            player.server.Push(
                Rich, "FRIEND_TRAINING_FINISHED",
                fmt::format(R"({{"trainingType":1,"trainingId":{},"statGains":{{"eq":2}}}})", 9000 + ++pushes));
        else if (draw < 9)
            player.server.Delay("*", std::chrono::milliseconds(random.Range(9000)), random.Range(1, 4));
        else if (random.Chance(0.3))
            LetTheLoginLapse();
    }

    void LetTheLoginLapse() {
        player.server.ExpireTokens();
        player.server.Refuse("/game/refresh", "AuthMessages.LOGIN_EXPIRED", {.code = 401, .status = 401});
    }

    // While he is away: tutorials and first meetings that are due again.
    void ForgetSome() {
        player.server.Edit(Rich, [this](auto&, localserver::Player& account) {
            std::erase_if(account.chains, [&](const auto& chain) {
                return (std::ranges::count(Tutorials, chain.id) > 0 || chain.id.starts_with("初遇")) &&
                       random.Chance(0.5);
            });
            account.guideIds.clear();
        });
    }

    // ---- What he does

    bool IsAtHome() const {
        return !NextPrompt(player) && !IsChainRunning() && player.Has("TownPanel") && Tour::CanTouch("settings");
    }

    // Answers what he is asked, or leaves what he has opened. False when there is neither.
    bool GoesOn() {
        constexpr double Patience = 40;
        player.Run(random.Real(0, 1.5f));
        if (player.Now() - hadAWayAt > Patience) throw std::runtime_error("he is held, and can do nothing");
        if (Tour::CanTouch("LoginPanel/phone")) {
            ForgetSome();
            player.Run(15);  // a logout that is still under way would take the next login along
            player.LogInAs(Rich);
        } else if (const auto prompt = NextPrompt(player)) {
            prompt->answer();
        } else if (!IsAtHome()) {
            if (!TapIfHeCan({"StartPanel/home", "返回登录", "close", "btn_close", "btn_back", "townTab"})) return true;
        } else {
            hadAWayAt = player.Now();
            return false;
        }
        hadAWayAt = player.Now();
        return true;
    }

    void GoSomewhere() {
        const auto oneOf = [this](const auto& choices) {
            return choices[static_cast<size_t>(random.Range(static_cast<int>(std::size(choices))))];
        };
        if (const char* corner = oneOf(Corners); random.Chance(0.6)) {
            TapIfHeCan({corner});
        } else if (random.Chance(0.2)) {
            if (TapIfHeCan({"settings"})) player.Run(0.5), TapIfHeCan({"logout"});
        } else if (Tour::CanTouch("mapTab")) {
            player.TapNow("mapTab").Run(0.7);
            if (auto* map = Panels::Get<ZonePanel>("ZonePanel")) {
                const auto* house = map->GetButtonBySceneName(oneOf(Venues));
                if (house && Tour::TouchPoint(house->node)) player.TapNow(house->node);
            }
        }
    }

    bool TapIfHeCan(std::initializer_list<const char*> targets) {
        const auto target = std::ranges::find_if(targets, [](const char* it) { return Tour::CanTouch(it); });
        if (target == targets.end()) return false;
        Log::Info("▶ tap {}", *target);
        player.TapNow(*target).Run(0.3);
        return true;
    }

    // ---- What he sees

    void Watch() {
        if (Monkeys::LoggedIn().empty()) owed.clear();  // it was his who has left
        ReadIncome();
        std::string seen;
        int things = 0;
        const auto see = [&](bool shows, const std::string& what) {
            if (shows) seen += (things++ ? " + " : "") + what;
        };
        const auto* film = player.App().world.First<FullscreenFilm>();
        const auto* advert = Panels::Get("MiniGameAdPopupWindow");
        see(Panels::IsPresent(PanelType::StoryDialogPanel), "dialogue");
        see(Panels::IsPresent(PanelType::GuideOverlayPanel), "mask");
        see(IsChainRunning() && Tour::CanTouch("skip"), "cut-scene");
        see(film && film->node.InAncestors<FilmPlayback>()->IsUnderWay(), "film");
        see(advert && advert->State() == PanelState::Running, "advert");
        for (const char* popup : Popups) see(Panels::IsPresent(popup), popup);
        if (lastSeen == seen) return;
        lastSeen = seen;
        sights += things > 0;
        if (things > 1) {
            ++breaches[seen];
            Log::Info("▶ at once: {}", seen);
        }
    }

    Player& player;
    Random random;
    int pushes = 0, sights = 0;
    std::string lastSeen;
    std::map<std::string, int> breaches;
    std::multiset<std::string> owed;
    double hadAWayAt = player.Now();
};

ROAD("interruptions") {
    Interruptions life(player, Monkeys::FromEnvironment("MONKEY_SEED", 1));
    player.LogInAs(Rich);
    life.OpenTwoThingsAtOnce();
    life.RememberWhatHeIsOwed();
    life.LiveFor(600);
    life.ComeToRest();
    player.Check(life.Sights() > 50, "much has come up");
    for (const auto& [what, times] : life.Breaches()) Log::Info("▶ {} times at once: {}", times, what);
    player.Check(life.Breaches().empty(), "one thing at a time has wanted his attention");
    for (const std::string& what : life.Owed()) Log::Info("▶ never told: {}", what);
    player.Check(life.Owed().empty(), "he has been told all");
    for (const std::string_view chain : Tutorials)
        player.Check(GuideChainController::IsChainCompleted(chain), fmt::format("he has been through {}", chain));
    player.Picture("home");
}

}  // namespace
}  // namespace Town
