/*
 * Plays a long random session in which a simulated player and a troublesome server act from one
 * seeded generator. Interruptions makes things happen, answers prompts and wanders about, while
 * Judge looks at the panels in the layout phase and collects complaints. The two meet in plain
 * words: facts heard from the server become debts in the Judge, and the text of the open window is
 * compared with them. The Judge is tried out first, then come the subscriptions, the random life
 * and the rest at the end. Only after that are open debts and unfinished stories counted, and
 * every complaint fails the road.
 */
#include <memory>
#include <set>

#include "MainGame/Common/PanelShowQueue.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Guides/Chains/GuideChainController.h"
#include "MainGame/Guides/Guides.road.h"
#include "MainGame/Map/Map.road.h"
#include "MainGame/Map/SceneUnlockPushHandler.h"
#include "MainGame/Push/MainGameLongConnectionHost.h"
#include "MainGame/Story/FriendStoryPlayer.h"
#include "MainGame/Training/FilmViews.h"
#include "MainGame/Training/TrainingParams.h"
#include "MiniGames/Scene/Venue.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "Town/Monkey/Monkey.road.h"
#include "core/Changes.h"
#include "localserver/rules/Rules.h"

// Whatever can come up by itself falls due at random, on a line that takes its time. The player answers what he is
// asked, and otherwise opens this and that, learns, plays a round, and now and then logs out. He is judged by what he
// sees in each frame: one thing at a time wants his attention, he is told what he is owed, unless it goes with its
// scene, and nothing twice, nobody waits in vain, and there is always a way on.
//
//     MONKEY_SEED=7 ./play --checked --tour interruptions
namespace Town {
namespace {

using namespace MainGame;
using namespace GuideRoad;

constexpr const char* Corners[] = {"mail", "bag", "signin", "settings", "TownPanel/shop", "friendsTab", "trainTab"};
constexpr const char* Venues[] = {"图书馆", "咖啡厅", "中央车站", "购物中心", "快餐店"};
constexpr std::string_view Tutorials[] = {"D引导", "装备时装引导", "引导点击生命值"};
constexpr const char* Tales[] = {"引导玩家对战智怪", "个人培训介绍", "引导玩家培训"};  // which the server never records
// Each of these counts as a thing of its own in LookAtWhatIsThere. A pop-up that is not listed
// here is not noticed when it overlaps another.
constexpr const char* Popups[] = {"SelectionsWindow",    "GetClientWindow",      "GetRareItemWindow",
                                  "ItemObtainedWindow",  "TrainFinishTipWindow", "TeamGetGWTipPanel",
                                  "CommonBlockTipsPanel"};
// Whose answers are lost now and then.
constexpr const char* Commands[] = {"/game/story/node/complete", "/game/user/guide", "/game/mail/claim",
                                    "/game/training/mark-video-watched"};
// The likely ones first.
constexpr const char* WaysOut[] = {"StartPanel/home", "PausePanel/home", "FailPanel/home", "GamePanel/pause",
                                   "返回登录",        "close",           "btn_close",      "btn_back",
                                   "townTab",         "Button Close"};

// The first touchable entry wins, so the order of WaysOut decides what is tapped when several can
// be. Null when there is none.
const char* WayOut() {
    const auto way = std::ranges::find_if(WaysOut, [](const char* it) { return Tour::CanTouch(it); });
    return way == std::end(WaysOut) ? nullptr : *way;
}

// ---- What he sees

std::string TrainingWords(int gain) {
    // Built both when the debt is noted and when the window is read, so the two can be compared as
    // text: a gain of 7 is "a training brings 7" on both sides.
    return fmt::format("a training brings {}", gain);
}
std::string IncomeWords(double coins) {
    return Fill(GetText("离线期间共产生 {{coin}} 金币收益"), {{"coin", fmt::to_string(coins)}});
}
// Only for a panel that is present and has such a label: nothing is tested for null here, so
// callers ask IsPresent first.
const std::string& LabelOf(PanelType panel, const char* name) {
    return Panels::Get(panel)->node.FindDeep(name)->Get<Label>()->text;
}
// Whom he has met, or what he is told, in words that Judge::Owe has as well.
std::string WhatHeIsTold() {
    // Only one window is read, in this order: with a friend and a finished training both open, the
    // friend's code is the answer. Without such a window the result is empty.
    if (Panels::IsPresent(PanelType::GetClientWindow))
        return Panels::Get(PanelType::GetClientWindow)->GetParameter<GetClientWindowContext>().CharacterCode;
    if (Panels::IsPresent(PanelType::TrainFinishTipWindow))
        return TrainingWords(Panels::Get(PanelType::TrainFinishTipWindow)->GetParameter<TrainFinishTipParam>().EqGain);
    return Panels::IsPresent(PanelType::SelectionsWindow) ? LabelOf(PanelType::SelectionsWindow, "desc") : "";
}

const FilmPlayback* Film() {
    const auto* screen = Application::Current().world.First<FullscreenFilm>();
    return screen ? screen->node.InAncestors<FilmPlayback>() : nullptr;
}
bool IsAskedToLogIn() {
    return Panels::IsPresent(PanelType::SelectionsWindow) &&
           LabelOf(PanelType::SelectionsWindow, "title") == GetText("登录已失效");
}
// A round goes on while its game panel is there without the start or win panel. A pause or a
// failure on top does not end it here.
bool IsInARound() {
    const auto* venue = MiniGames::MiniGameVenue::Instance();
    return venue && Panels::IsPresent(venue->gamePanel) && !Panels::IsPresent(PanelType::StartPanel) &&
           !Panels::IsPresent(PanelType::WinPanel);
}

// Sees each frame, and holds against it what the player is owed. It knows nothing of who waits for whom.
class Judge : public Object {
public:
    static constexpr double Patience = 20;  // seconds without a way on

    // When a scene is unloaded, the words still owed at that moment are marked as droppable. They
    // stay in owed, so they may still be told later, but Conclude does not hold them against the
    // game.
    explicit Judge(Player& player) : player(player) {
        player.App().phases.layout.Add({this, &Judge::Look});
        // What waits goes with its scene.
        player.App().scenes.unloaded.Add(
            {this, [this](const std::string&) { droppable.insert(owed.begin(), owed.end()); }});
    }

    // To tell him once.
    void Owe(const std::string& words) {
        // While nobody is logged in nothing is owed, and Look would clear it in the next frame
        // anyway.
        if (Monkeys::LoggedIn().empty()) return;
        owed.insert(words);
        known.insert(words);
    }
    // Somebody asks for a story, which is to be told to its end or dropped, once.
    StoryRequest Follow(const std::string& storyId) {
        // The callbacks hold the tale by shared pointer, since the queue may end a story after
        // Look has cleared the list at a logout.
        const auto tale = tales.emplace_back(std::make_shared<Tale>(storyId));
        // Both ways out come through here. A second call is a fault in either case, but being
        // unseen is one only for a story that is said to have been told.
        const auto end = [this, tale](bool wasTold) {
            if (tale->isOver) Complain("a story is over twice: " + tale->storyId);
            if (wasTold && !tale->wasSeen) Complain("a story has passed unseen: " + tale->storyId);
            tale->isOver = true;
        };
        return {.storyId = storyId,
                .evaluateGate = StoryTriggerQueue::AlwaysTrue,
                .onStoryEnded = {this, [end] { end(true); }},
                .onDropped = {this, [end] { end(false); }}};
    }

    void Complain(const std::string& what) {
        ++complaints[what];
        Log::Info("▶ fault: {}", what);
    }
    const std::map<std::string, int>& Complaints() const { return complaints; }
    // Tales and droppable words are kept; only debts and complaints are wiped.
    void Forgive() { complaints.clear(), owed.clear(), known.clear(); }
    int Sights() const { return sights; }  // things that have wanted his attention

    // To be called once, when all has come to rest: a second call would count the same faults
    // again.
    void Conclude() {
        for (const std::string& words : owed)
            if (!droppable.contains(words)) Complain("never told: " + words);
        for (const auto& tale : tales)
            if (!tale->isOver) Complain("a story was neither told nor dropped: " + tale->storyId);
    }

private:
    struct Tale {
        explicit Tale(std::string id) : storyId(std::move(id)) {}
        std::string storyId;
        bool wasSeen = false, isOver = false;
    };

    void Look() {
        // Known words outlive the logout, so what was told before it and comes again without a new
        // debt is still told twice.
        if (Monkeys::LoggedIn().empty()) owed.clear(), tales.clear();  // it was his who has left
        LookAtWhatIsThere();
        LookAtWhatHeIsTold();
        if (player.Now() > looksForAWayAt) LookForAWayOn();
    }

    // Joins all that wants attention into one text, such as "dialogue + mask", which is both the
    // state to compare and the complaint.
    void LookAtWhatIsThere() {
        std::string seen;
        int things = 0;
        const auto see = [&](bool shows, const std::string& what) {
            if (shows) seen += (things++ ? " + " : "") + what;
        };
        const FilmPlayback* film = Film();
        const auto* advert = Panels::Get("MiniGameAdPopupWindow");
        see(Panels::IsPresent(PanelType::StoryDialogPanel), "dialogue");
        see(Panels::IsPresent(PanelType::GuideOverlayPanel), "mask");
        see(IsChainRunning() && Tour::CanTouch("skip"), "cut-scene");
        see(film && film->IsUnderWay(), "film");
        see(advert && advert->State() == PanelState::Running, "advert");
        // The question about the lapsed login may come on top of a round, so the round does not
        // count beside it.
        see(IsInARound() && !IsAskedToLogIn(), "round");
        // Which has questions of its own.
        see(Panels::IsPresent(PanelType::LoginPanel) && !Panels::IsPresent(PanelType::SelectionsWindow), "login");
        for (const char* popup : Popups) see(Panels::IsPresent(popup), popup);
        // A sight is judged when it changes, not in each frame: an overlap that stays for 100
        // frames is one complaint.
        if (!Changes(lastSeen, seen)) return;
        sights += things > 0;
        if (things > 1) Complain("at once: " + seen);
    }
    void LookAtWhatHeIsTold() {
        if (Panels::IsPresent(PanelType::StoryDialogPanel))
            for (const auto& tale : tales)
                tale->wasSeen |= tale->storyId == ServiceContainer::Find<IStoryPlaybackController>()->CurrentStoryId();
        const std::string words = WhatHeIsTold();
        // A debt is paid when its words disappear, not when they appear, so that a window still
        // counts as owed while it stands. With 7 owed once, the first showing passes, closing it
        // removes the debt, and a second showing finds the words known but no longer owed: told
        // twice.
        const std::string before = std::exchange(told, words);
        if (before == words) return;
        // Erasing by iterator takes away one copy only. If the same words are owed twice, they
        // have to be told twice.
        if (const auto it = owed.find(before); it != owed.end()) owed.erase(it);
        if (known.contains(words) && !owed.contains(words)) Complain("told twice: " + words);
    }
    void LookForAWayOn() {
        looksForAWayAt = player.Now() + 1;
        const bool watches = Film() && Film()->State() == FilmState::Playing;
        // A playing film counts as a way on, as it moves by itself. Otherwise there must be a
        // prompt to answer, an exit, the settings at home or the login.
        if (watches || NextPrompt(player) || WayOut() || Tour::CanTouch("settings") ||
            Tour::CanTouch("LoginPanel/phone"))
            hadAWayAt = player.Now();
        if (player.Now() - hadAWayAt < Patience) return;
        Complain("he can do nothing");
        // The clock starts again, so a player who stays stuck is reported about every 20 seconds
        // rather than at each look.
        hadAWayAt = player.Now();
    }

    Player& player;
    int sights = 0;
    std::string lastSeen, told;
    std::map<std::string, int> complaints;
    std::multiset<std::string> owed;
    std::set<std::string> known;  // all that he has ever been owed
    // Words are never taken out again, so later debts in the same words may be dropped as well.
    std::set<std::string> droppable;
    std::vector<std::shared_ptr<Tale>> tales;
    // Patience is counted from the creation of the Judge, and player has to be declared before
    // this for its clock to be read here.
    double hadAWayAt = player.Now(), looksForAWayAt = 0;
};

// ---- What happens to him, and what he does

class Interruptions : public Object {
public:
    Interruptions(Player& player, int seed) : player(player), random(static_cast<uint64_t>(seed)) {
        player.frameSeconds = 0.05;
        player.Expect("");
    }

    // The judge is no judge unless he sees this.
    void TryTheJudge() {
        // Walks through one good case and two bad ones. Each window is shown for a second so that
        // the Judge gets frames in which to see it.
        constexpr PanelType Tip = PanelType::TrainFinishTipWindow, Friend = PanelType::GetClientWindow;
        judge.Owe(TrainingWords(7));
        const auto show = [this](PanelType panel, PanelData data) {
            Panels::Load(panel, std::move(data));
            player.Run(1);
        };
        const auto close = [this](PanelType panel) {
            Panels::Close(panel);
            player.Settle();
        };
        show(Tip, TrainFinishTipParam{.EqGain = 7}), close(Tip);
        player.Check(judge.Complaints().empty(), "what he is owed may be told");
        // The debt of 7 was paid by the first closing, so this showing has to be a complaint. The
        // window stays open for the next step.
        show(Tip, TrainFinishTipParam{.EqGain = 7});
        player.Check(judge.Complaints().size() == 1, "a thing that is told twice is noticed");
        // The friend comes on top of the training, which makes two at once. When it closes, the
        // training's words may come into view again and be reported again, but complaints are kept
        // by their text, so the number of kinds stays 2.
        show(Friend, GetClientWindowContext{"lx"}), close(Friend), close(Tip);
        player.Check(judge.Complaints().size() == 2, "two windows at once are noticed");
        // Without this, the faults made on purpose would fail the road at its end.
        judge.Forgive();
    }

    void RememberWhatHeIsOwed() {
        // Subscribed only after the trial, so that no fact from the server adds debts to the
        // counts checked there.
        SignalBus::Subscribe(this, &Interruptions::OnIncome);
        SignalBus::Subscribe(this, &Interruptions::OnTrained);
        SignalBus::Subscribe(this, &Interruptions::OnStoryReported);
    }

    void LiveFor(double seconds) {
        for (const double end = player.Now() + seconds; player.Now() < end;) {
            if (random.Chance(0.3)) Happen();
            player.Run(random.Real(0, 1.5f));
            // Half the time he stays in his round, if he is in one, or takes an offer. The rest of
            // the time he answers or leaves, so rounds are also broken off midway.
            if (random.Chance(0.5) && (IsInARound() || TakesWhatIsOffered())) continue;
            if (!GoesOn() || random.Chance(0.3)) GoSomewhere();
        }
    }

    // Nothing more happens, and he answers all. Then nobody may be left who waits.
    void ComeToRest() {
        constexpr double Quiet = 10, Longest = 60;
        Monkeys::MendTheLine(player);
        const auto isOver = [this] { return IsAtHome() && WhoWaits().empty(); };
        // Rest needs both: ten seconds without anything to answer, and nobody waiting while he is
        // at home. If he last answered at 700, it is over at 710 at the earliest, and after 760
        // somebody is held to wait in vain.
        for (double askedAt = player.Now(); player.Now() < askedAt + Quiet || !isOver(); player.Run(0.5)) {
            if (GoesOn()) askedAt = player.Now();
            if (player.Now() > askedAt + Longest) return judge.Complain("somebody waits in vain: " + WhoWaits());
        }
    }

    const Judge& Verdict() {
        judge.Conclude();
        return judge;
    }

private:
    // ---- What he is owed: what the game has heard from the server

    void OnIncome(const CoinBalanceChangedFact& fact) {
        // Only income earned offline is announced to him. A missing or zero amount makes no debt.
        if (const double coins = fact.incomeDelta.value_or(0); fact.isOffline && coins > 0)
            judge.Owe(IncomeWords(coins));
    }
    void OnTrained(const FriendTrainingCompletedFact& fact) {
        // Happen uses one number for both the id and the gain, so the id tells what the window
        // will say: id 1000005 is owed as "a training brings 1000005". Lower ids are not made up
        // here and are passed over.
        if (fact.trainingId > MadeUp) judge.Owe(TrainingWords(fact.trainingId));
    }
    void OnStoryReported(const StoryProgressFact& fact) {
        // The end of a first meeting owes him the window of that friend, which WhatHeIsTold reads
        // as the same code.
        for (const char* code : {"zsf", "ltc", "jmy", "wdt", "lcy", "lx", "skx", "gdq"})
            if (FriendStoryPlayer::TryGetFirstMeetStoryId(code) == fact.storyId) judge.Owe(code);
    }

    static std::string WhoWaits() {
        std::string who;
        const auto add = [&](bool waits, std::string_view what) {
            if (waits) who += fmt::format(" {}", what);
        };
        add(PanelShowQueue::Instance()->Count() > 0, "a pop-up");
        add(!StoryTriggerQueue::Current().IsIdle(), "a story");
        add(MainGameLongConnectionHost::SceneUnlockHandler()->HasPending(), "a venue");
        // An unfinished tutorial counts as waiting, so those that ForgetSome has taken away must
        // be gone through again before the rest at the end.
        for (const std::string_view chain : Tutorials) add(!GuideChainController::IsChainCompleted(chain), chain);
        return who;
    }

    // ---- What happens to him

    void Happen() {
        if (Monkeys::LoggedIn().empty()) return;
        // Counted up at every event, whatever is drawn, so that no two windows made here carry the
        // same number and a repeated one can be recognised.
        const int draw = random.Range(16), number = MadeUp + ++happenings;
        Log::Info("▶ it happens: {}", draw);
        if (draw < 3)
            player.server.Push(Rich, "MANAGEMENT_INCOME",
                               fmt::format(R"({{"balanceAfter":1,"coin":{},"isOffline":true}})", happenings));
        else if (draw < 6)
            player.server.Push(
                Rich, "FRIEND_TRAINING_FINISHED",
                fmt::format(R"({{"trainingType":1,"trainingId":{0},"statGains":{{"eq":{0}}}}})", number));
        else if (draw < 9)
            player.server.Delay("*", std::chrono::milliseconds(random.Range(9000)), random.Range(1, 4));
        else if (draw < 10)
            player.server.Cut(OneOf(Commands), random.Range(1, 3));
        else if (draw < 12)
            AskForATale();
        else if (draw < 13)
            player.server.Push(Rich, "PLAYER_SCENE_UNLOCKED", fmt::format(R"({{"sceneId":{}}})", random.Range(1, 7)));
        else if (draw < 14)
            FinishATraining();
        else if (draw < 15)
            Monkeys::BringNews(player);
        else if (random.Chance(0.3))
            LetTheLoginLapse();
    }

    void AskForATale() {
        const char* tale = OneOf(Tales);
        // A tale that already stands in the queue is not asked for again, and the Judge gets no
        // second entry for it, which might never be ended.
        if (!StoryTriggerQueue::Current().IsQueued(tale)) StoryTriggerQueue::Current().Request(judge.Follow(tale));
    }

    // Whoever opens the school finds that a lesson waits for him.
    void FinishATraining() {
        player.server.Edit(Rich, [](localserver::World& world, localserver::Player& account) {
            constexpr int Own = 2, Topic = 2, Lesson = 5;
            // Adds one only if the account has no training of this type, so repeated draws do not
            // pile them up.
            if (std::ranges::count(account.trainings, Own, &localserver::Training::type) == 0)
                account.trainings.push_back(
                    {++world.state.lastId, Own, 0, Topic, Lesson, "02202", world.Now(), world.Now(), true});
        });
    }

    void LetTheLoginLapse() {
        // Both are needed: with the tokens expired alone, the game could fetch new ones through
        // /game/refresh and the player would not be asked.
        player.server.ExpireTokens();
        player.server.Refuse("/game/refresh", "AuthMessages.LOGIN_EXPIRED", {.code = 401, .status = 401});
    }

    // While he is away: tutorials and first meetings that are due again.
    void ForgetSome() {
        player.server.Edit(Rich, [this](auto&, localserver::Player& account) {
            // Each chain that matches goes with a chance of one half. The generator is asked only
            // for those, so the stored chains influence all later draws.
            std::erase_if(account.chains, [&](const auto& chain) {
                return (std::ranges::count(Tutorials, chain.id) > 0 || chain.id.starts_with("初遇")) &&
                       random.Chance(0.5);
            });
            account.guideIds.clear();
        });
    }

    // ---- What he does

    bool IsAtHome() const {
        // Being in the town is not enough: a prompt or a running chain means that something is
        // still to be done.
        return !NextPrompt(player) && !IsChainRunning() && player.Has("TownPanel") && Tour::CanTouch("settings");
    }

    // Answers what he is asked, or leaves what he has opened. False when there is nothing to do.
    bool GoesOn() {
        // The login comes first, then prompts, and only then a way out, so that a question is
        // answered before what lies under it is closed.
        if (Tour::CanTouch("LoginPanel/phone")) {
            ForgetSome();
            if (random.Chance(0.3))  // what he has been told is asked for until it is known
                player.server.Refuse("/game/story/progress", "", {.status = 503, .times = random.Range(1, 8)});
            player.LogInAs(Rich);
        } else if (const auto prompt = NextPrompt(player)) {
            prompt->answer();
        } else {
            // At home there is nothing to leave, even if WayOut would find something touchable.
            // Tapping it would count as an answer and keep pushing back the end of ComeToRest.
            const char* way = IsAtHome() ? nullptr : WayOut();
            return way && TapIfHeCan(way);
        }
        return true;
    }

    bool TakesWhatIsOffered() {
        // The first tap that succeeds ends the chain, so at most one offer is taken in a turn.
        return TapIfHeCan("VideoPopupWindow/Button Play") || TapIfHeCan("State/培训视频") ||
               TapIfHeCan("btn_receiveAll") || TapIfHeCan("StartPanel/start");
    }

    void GoSomewhere() {
        if (!IsAtHome()) return;
        // Six times in ten he opens a corner. Of the other four tenths, a fifth is logging out,
        // which makes 8 in 100, and the rest goes to the map.
        if (const char* corner = OneOf(Corners); random.Chance(0.6)) {
            // The second tap is tried only if the first was made, and does nothing in corners
            // without such a button.
            TapIfHeCan(corner) && TapIfHeCan("btn_self");
        } else if (random.Chance(0.2)) {
            TapIfHeCan("settings") && TapIfHeCan("logout");
        } else if (TapIfHeCan("mapTab")) {
            player.Run(0.4);
            if (auto* map = Panels::Get<ZonePanel>("ZonePanel")) {
                const auto* house = map->GetButtonBySceneName(OneOf(Venues));
                // A house may exist without a point that can be touched at the moment, so this is
                // asked before the tap.
                if (house && Tour::TouchPoint(house->node)) player.TapNow(house->node);
            }
        }
    }

    bool TapIfHeCan(const char* target) {
        if (!Tour::CanTouch(target)) return false;
        Log::Info("▶ tap {}", target);
        // The short run lets the tap take effect before the next question about what can be
        // touched. True means that he has tapped, not that anything has opened.
        player.TapNow(target).Run(0.3);
        return true;
    }

    // Takes the array by reference, so its length comes from the type and a list can grow without
    // a count to keep in step.
    template <size_t Count>
    const char* OneOf(const char* const (&choices)[Count]) {
        return choices[random.Range(static_cast<int>(Count))];
    }

    static constexpr int MadeUp = 1'000'000;  // trainings with a higher number

    Player& player;
    Random random;
    // Declared after player, as members are initialised in this order and the Judge uses the
    // player at once.
    Judge judge{player};
    int happenings = 0;
};

ROAD("interruptions") {
    player.LogInAs(Rich);
    Interruptions life(player, Monkeys::FromEnvironment("MONKEY_SEED", 1));
    life.TryTheJudge();
    life.RememberWhatHeIsOwed();
    life.LiveFor(600);
    life.ComeToRest();
    const Judge& verdict = life.Verdict();
    // Guards against an empty success: a session in which hardly anything came up would have no
    // complaints either.
    player.Check(verdict.Sights() > 50, "much has come up");
    for (const auto& [what, times] : verdict.Complaints())
        player.Check(false, fmt::format("{} ({} times)", what, times));
    player.Picture("home");
}

}  // namespace
}  // namespace Town
