/*
 * Plays the main line from a new account to its end, once undisturbed and once with the game
 * killed inside its guide chains. PlayUpTo repeats one cycle: tap the task, follow the hand, do
 * what its event asks, return to town, and take the reward when it is complete. Prompts can come
 * up at nearly any point, so the steps call Attend, which passes each to Look; there it is
 * pictured, or the game is killed and restarted. Progress is read from the game's task cache, the
 * lasting effects mostly from the server's account.
 */
#include <set>

#include "DessertShop/Dessert.road.h"
#include "LianLianKan/LianLianKan.road.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Friends/Friends.road.h"
#include "MainGame/Guides/Guides.road.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Session/NewPlayer.road.h"
#include "MainGame/Tasks/TaskDataCache.h"
#include "MainGame/Team/Team.road.h"
#include "MainGame/Training/Training.road.h"
#include "MatchArrow/MatchArrow.road.h"
#include "MatchPairs/MatchPairs.road.h"
#include "MoveCars/MoveCars.road.h"
#include "WaterSort/WaterSort.road.h"
#include "core/Changes.h"

// A whole career by touch. The player knows nothing of the main line: he taps the task's button, follows the hand, and
// does what the screen at its end is for. Of the server he moves nothing but the clock.
namespace MainGame {
namespace {

using namespace GuideRoad;

// Both are compared with a task's sortOrder, and the task with that number is still played.
constexpr int LastTaskWithAChain = 16, LastTask = 24;
// In the order in which an undisturbed career ends them; the check below relies on it.
constexpr std::string_view Chains[] = {
    "test1",         "引导打开邮箱领取蜡烛", "引导赠送蜡烛给rir",    "D引导",
    "装备时装引导",  "引导打开邮箱领取胶囊", "引导打开商店购买胶囊", "引导打开背包使用胶囊",
    "引导点击生命值"};

class Career {
public:
    enum class Luck { Undisturbed, Interrupted };
    Career(Player& player, Luck luck) : player(player), luck(luck) { player.frameSeconds = 0.05; }

    void Begin() {
        player.LogInAs(Newcomer);
        ReachCharacterChoice(player);
        player.Tap("female").Tap("tempAvatar_officeworker").Type("nickname", "阿午").Tap("enter");
        player.See("RebirthAwakening");
        Attend();
    }

    void PlayUpTo(int lastTask) {
        constexpr int MostAttempts = 20;
        while (MainTask() && MainTask()->sortOrder <= lastTask) {
            // A copy, because its code is still needed after the reward is taken, when the current
            // task is already another.
            const GameTaskItemModel task = *MainTask();
            // One round need not finish a task: a round may only buy gifts or train, and the next
            // one uses them. After 20 rounds without an end the road gives up instead of looping
            // forever.
            for (int attempt = 0; MainTask()->status == TaskStatus::InProgress; ++attempt) {
                if (attempt == MostAttempts) throw std::runtime_error("he cannot finish " + task.taskName);
                player.Tap("mainTask/前往");
                FollowHand();
                Do(task);
                GoToTown();
            }
            SeeReward(player.Tap("mainTask/领取"));
            Attend();
            if (player.Has("ZonePanel")) Show(task.taskCode + "-opens-a-venue");
            GoToTown();
        }
    }

    // What the chains leave behind, however often they were begun.
    void CheckWhatTheChainsLeave() {
        // The D raises the world level, so after a restart in its chain the outfits come first.
        const std::vector<std::string> played = ChainsOnServer();
        // Either comparison wants each chain exactly once, so one that the server recorded twice
        // after a restart fails in both careers.
        player.Check(luck == Luck::Interrupted ? std::ranges::is_permutation(played, Chains)
                                               : std::ranges::equal(played, Chains),
                     fmt::format("the chains: {}", fmt::join(played, " ")));
        const Json account = player.Account();
        player.CheckEqual(account["guideIds"].AsList()->size(), 2u, "guide ids");
        for (const Json& mail : *account["mails"].AsList())
            if (const auto type = mail["typeIdentifier"].To<std::string>(); type != "" && type != "equipment_grant")
                player.CheckEqual(*mail["status"].To<int>(), 2, "the status of the mail " + *type);
        // Catches gifts granted twice or never used: a second 02501 fails, and so does a 02122
        // that is still in the bag.
        for (const auto& [item, left] : {std::pair{"02122", 0}, {"03304", 0}, {"02501", 1}, {"01101", 1}})
            player.CheckEqual(player.Owned(item), left, fmt::format("{} in the bag", item));
        player.CheckEqual(FriendSteps::OnServer(player, "ljh", "metric"), 100, "what the candle has done");
        player.CheckEqual(*account["counts"]["pairs"].To<int>(), 5, "pairs of D");
        player.CheckEqual(*account["counts"]["evt.capsule.used"].To<int>(), 1, "capsules taken");
        player.CheckEqual(UserDataService::Current().Profile()->WorldLevel(), 1, "the world level that shows");
    }

    int Restarts() const { return restarts; }

private:
    // Null once the main line is over, which is also what ends PlayUpTo. Ask again after each step
    // instead of keeping the pointer.
    static const GameTaskItemModel* MainTask() { return TaskDataCache::Current().CurrentMainTask(); }

    // In the order of their ends.
    std::vector<std::string> ChainsOnServer() const {
        std::vector<std::string> ids;
        const Json account = player.Account();
        // Ids that are not in Chains are skipped, but repeated ones are kept so that the check can
        // see them.
        for (const Json& chain : *account["chains"].AsList())
            if (const std::string id = *chain["id"].To<std::string>(); std::ranges::count(Chains, id))
                ids.push_back(id);
        return ids;
    }

    // ---- What the game brings up

    // Each thing once.
    void Show(std::string name) {
        // An interrupted career leaves here before the insertion, so it takes no pictures and its
        // `shown` stays empty.
        if (luck == Luck::Interrupted || !shown.insert(name).second) return;
        // Only the picture's name loses its slashes; the set keeps the name as given, and lookups
        // must use that form.
        std::ranges::replace(name, '/', '-');
        player.Picture(name);
    }

    void Attend() {
        GuideRoad::Attend(player, [this](const Prompt& prompt) { return Look(prompt); });
    }

    // Answers true only when the game has been killed and restarted, so that the prompt in hand no
    // longer exists.
    bool Look(const Prompt& prompt) {
        const bool isStory = Panels::IsPresent(PanelType::StoryDialogPanel);
        if (luck == Luck::Interrupted)
            return (IsChainRunning() || prompt.name == "雷天成成为客户选择分区后") && MayBeKilled();
        // Must come before Show, which adds the name: a story or a hole that a chain brings up a
        // second time is an error in the undisturbed career.
        if (IsChainRunning() && (isStory || player.Has("hole")))
            player.Check(!shown.contains(prompt.name), prompt.name + " comes once");
        if (isStory && !IsChainRunning()) return false;
        // A prompt gets time to settle before its first picture, a story longer than the others;
        // known ones are passed without the wait.
        if (!shown.contains(prompt.name)) player.Run(isStory ? 1.5 : 0.5);
        Show(prompt.name);
        return false;
    }

    // Each attempt at a chain gets two prompts further than the one before; odd and even take turns from chain to
    // chain.
    bool MayBeKilled() {
        // A finished chain resets the count. With killedAfter at 1 the first prompt is let through
        // and the second kills the game; the next attempt lets 3 through, then 5, until the chain
        // ends before its turn comes. After an even number of finished chains it starts at 0, so
        // the very first prompt kills. The first chain is the exception, as the count changes only
        // once a chain is done and the field starts at 1.
        if (const size_t done = ChainsOnServer().size(); Changes(chainsDone, done))
            answered = 0, killedAfter = static_cast<int>(done % 2);
        if (answered++ < killedAfter) return false;
        player.Kill();
        player.Restart();
        player.Arrive();
        answered = 0, killedAfter += 2, ++restarts;
        return true;
    }

    // Until it has arrived, or points again at what he has just tapped in vain.
    void FollowHand() {
        // Half a second without guidance ends the loop. Within it, the wait for the hand also ends
        // when the guidance stops or a prompt covers the screen, since no hand would come then.
        const auto isLeading = [] { return GuidanceRunner::Current().IsRunning(); };
        for (std::string tapped; player.RunUntil(isLeading, 0.5);) {
            player.Await("the hand", [&] { return !isLeading() || !PointedAt().empty() || NextPrompt(player); });
            player.Run(0.5);
            if (const auto prompt = NextPrompt(player)) {
                // Without this, the same target pointed at again would look like a tap in vain and
                // end the walk before the venue is entered.
                if (prompt->name == "SceneUnlockTipWindow") tapped.clear();  // the next tap enters
                Attend();
            }
            // Attending to the prompt may have ended the guidance or moved the hand, so the target
            // is read afresh.
            if (PointedAt().empty()) continue;
            // Pointing at the same target twice means that tapping does not help; what is needed
            // there is left to Do.
            if (!Changes(tapped, PointedAt())) return;
            Show("hand-" + tapped);
            TapWhereTheHandPoints(player);
        }
    }

    void GoToTown() {
        constexpr int MostTaps = 10;
        // Prompts are cleared before each look at the shop button, as one lying over it would make
        // the town seem out of reach.
        for (int taps = 0; Attend(), !Tour::CanTouch("TownPanel/shop"); ++taps) {
            if (taps == MostTaps) throw std::runtime_error("he does not find back to the town");
            const std::vector<std::string> closers =
                GuideAnchorRegistry::GetAnchorsBySemantic(AnchorSemanticType::Close);
            // Windows underneath may have close buttons registered too, so only one that can be
            // touched now will do. If there is none, the town tab is the way back.
            const auto closer = std::ranges::find_if(closers, [](const std::string& id) {
                return Tour::TouchPoint(GuideAnchorRegistry::TryGet(id)->Target()).has_value();
            });
            if (closer == closers.end())
                player.Tap("townTab");
            else
                player.Tap(GuideAnchorRegistry::TryGet(*closer)->Target());
        }
    }

    // ---- Where the hand has led

    void Do(const GameTaskItemModel& task) {
        // Only the first event type decides. What no line here names falls through to WinOver,
        // with a fixed friend when the task names none.
        const std::string& event = task.triggerEventTypes.front();
        // The training screen is left first because Train makes its own way from the town and may
        // have to shop before.
        if (event == "evt.training.finished") return player.Tap("TrainScenePanel/btn_back"), Train(1, 1);
        if (event == "evt.friend.chatted") return Chat();
        if (event == "evt.dessert.sold" || event.starts_with("evt.shop.")) return KeepShop(task);
        if (event == "evt.minigame.won") return WinRound();
        if (event == "evt.friend.made") return MeetSomebody();
        if (event == "evt.dispatch.claimed") return Dispatch();
        if (event == "evt.equip.upgraded") return UpgradeEquipment();
        if (event == "evt.draw.done") return Draw();
        if (event == "evt.star.promoted") return EarnStar();
        WinOver(task.triggerFriendCode.empty() ? "zsf" : task.triggerFriendCode);
    }

    void Chat() {
        player.Tap("MainMessageWindow/林小满").See("Selection_1");
        FriendSteps::Answer(player, "Selection_1");
        Show("chat");
    }

    // The hand has led to the level or to the expansion; of the sales it shows only the first.
    void KeepShop(const GameTaskItemModel& task) {
        player.AwaitScene("DessertShop");
        // A shop that is still locked on the server opens with a story; waiting for it keeps
        // Attend from looking too early.
        if (!*player.Account()["shop"]["unlocked"].To<bool>()) player.See("StoryDialogPanel");
        Attend();
        if (task.triggerEventTypes.front() == "evt.dessert.sold") {
            // The first sale may already be made when the hand is looked for, so progress ends the
            // wait as well. After it the player sells one by one until the task is complete.
            player.Await("the first sale", [&] { return !PointedAt().empty() || MainTask()->currentProgress > 0; });
            FollowHand();
            while (MainTask()->status == TaskStatus::InProgress) DessertRoad::Sell(player, 1);
        }
        Attend();
        Show(task.taskCode + "-in-the-shop");
        DessertRoad::Leave(player);
    }

    void WinRound() {
        const std::map<std::string, std::function<void()>> winningMoves = {
            {WaterSort::Road::Cafe, [&] { WaterSort::Road::SortAll(player); }},
            {MatchArrow::Road::Mall, [&] { MatchArrow::Road::SendOff(player); }},
            {LianLianKan::Road::Diner, [&] { LianLianKan::Road::LinkPairs(player); }},
            {MatchPairs::Road::Library, [&] { MatchPairs::Road::FindPairs(player); }},
            {MoveCars::Road::Station, [&] { MoveCars::Road::DriveOut(player); }}};
        // The hand has already entered a venue; its scene picks the moves, and a scene missing
        // from the map throws.
        const std::string venue = player.App().scenes.Active();
        player.Gone("StartPanel").Run(1);
        Show(venue);
        MiniGames::Road::Win(player, winningMoves.at(venue));
        MiniGames::Road::GoHome(player, "WinPanel");
    }

    // No round is played: entering the venue and answering its prompts is the whole step, so he
    // leaves from the start panel.
    void MeetSomebody() {
        player.See("StartPanel");
        Attend();
        MiniGames::Road::GoHome(player, "StartPanel");
    }

    // One step on a person's road: gifts, the story that lets him take more, or the battle.
    void WinOver(const std::string& code) {
        // Takes a single step for each visit, chosen by what is open after the prompts: a battle,
        // then a story if there is no gift panel, then gifts.
        Attend();
        if (player.Has("PromoteBattlePanel")) return Fight(code);
        if (!player.Has("GiftPanel")) return FriendSteps::ReadNewStory(player);
        // Tried from 02104 down, and only the first kind he owns is given in one visit. With none
        // left he buys nine of 02102, which the next round gives away.
        for (const char* gift : {"02104", "02103", "02102", "02101"})
            if (player.Owned(gift) > 0) return Show("gifts"), void(FriendSteps::SendAllThatAreTaken(player, gift));
        player.Tap("GiftPanel/close");
        Buy("02102", 9);
    }

    void Fight(const std::string& code) {
        TeamSteps::FightBattle(player);
        // A prompt may come up before either button, so it ends the wait too and is attended to
        // before the verdict is read.
        player.Await("the verdict", [&] {
            return player.Has("btn_success") || player.Has("btn_fail") || NextPrompt(player).has_value();
        });
        Attend();
        if (player.Has("btn_success")) {
            player.Tap("btn_success").Gone("PromoteBattlePanel").Run(1);
            Attend();
            if (player.Has("ChoiceDownlineAreaWindow")) FriendSteps::ChooseArea(player, code, 1);
            return;
        }
        Show("lost-battle");
        player.Tap("btn_fail").Gone("PromoteBattlePanel");
        Attend();
        // A lost battle is no failure of the road: he trains what this friend asks for, and
        // PlayUpTo sends him back in the next round.
        LearnFor(code);
    }

    void LearnFor(const std::string& code) {
        const std::string asked = FriendDataCache::Current().TryGetByFriendCode(code)->category;
        asked == "iq" ? Train(1, 1) : Train(3, 7);
    }

    void Buy(const std::string& itemCode, int quantity) {
        GoToTown();
        player.Tap("TownPanel/shop").Tap("Content/" + itemCode);
        // The window starts at one, so a quantity of 9 takes eight taps.
        for (int chosen = 1; chosen < quantity; ++chosen) player.Tap("btn_add");
        player.Tap("btn_buy").SeeToast("购买成功").Gone("ShopBuyWindow");
    }

    void Train(int topicId, int videoId) {
        // Buying three at a time spares a trip to the shop for each training. Buy ends in the
        // shop, hence the way back to town below.
        if (player.Owned("02201") == 0) Buy("02201", 3);
        GoToTown();
        TrainingSteps::TrainOnce(player, topicId, videoId);
    }

    void Dispatch() {
        Show("team");
        player.Tap("TeamPanel/高远").See("MyTeamPanel");
        Attend();
        player.Tap("btn_dispatch");
        TeamSteps::SendAway(player);
        // Moves the clock on, so that the rewards can be taken without playing through the hours.
        player.Skip(3h);
        Attend();
        TeamSteps::TakeRewards(player, [&] { player.Tap("btn_go"); });
        Attend();
        player.Tap("DispatchWindow/close");
    }

    void UpgradeEquipment() {
        player.Tap("btn_upgrade").See("btn_ok");
        Show("upgrade");
        player.Tap("btn_ok").SeeToast("升级成功");
    }

    void Draw() {
        Attend();
        SeeReward(player.Tap("去抽奖").Tap("machine/btn_draw"));
    }

    void EarnStar() {
        Show("star");
        // With fewer than two trainings done he closes the window and trains instead. From none,
        // two rounds go to training and the third takes the quiz.
        if (TrainingSteps::TrainingsDone(player) < 2) return player.Tap("PromoteWindow/close"), Train(3, 7);
        TrainingSteps::PassStarQuiz(player);
        player.Tap("btn_submit").SeeToast("晋升成功").Run(2);
        Show("risen");
        player.Tap("PromoteWindow/close");
    }

    Player& player;
    const Luck luck;
    // Names of the prompts and pictures seen so far; both Show and the check for repeated prompts
    // read it.
    std::set<std::string> shown;
    size_t chainsDone = 0;
    // The prompts let through in this attempt, the number to let through before the kill, and the
    // kills in the whole career.
    int answered = 0, killedAfter = 1, restarts = 0;
};

ROAD("career") {
    Career career(player, Career::Luck::Undisturbed);
    career.Begin();
    career.PlayUpTo(LastTaskWithAChain);
    // Checked before the later tasks are played, since those go on changing the bag and the
    // counts.
    career.CheckWhatTheChainsLeave();
    career.PlayUpTo(LastTask);
    player.Picture("the-end").Check(!TaskDataCache::Current().CurrentMainTask(), "the main line is over");
}

ROAD("career-interrupted") {
    Career career(player, Career::Luck::Interrupted);
    career.Begin();
    // Stops at the last task with a chain, because nearly all the kills depend on a running one.
    career.PlayUpTo(LastTaskWithAChain);
    career.CheckWhatTheChainsLeave();
    // Nine chains need at least nine restarts; this catches a career that passed only because it
    // was hardly disturbed.
    player.Picture("the-end").Check(career.Restarts() >= std::ssize(Chains), "every chain was interrupted");
}

}  // namespace
}  // namespace MainGame
