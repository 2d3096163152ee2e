/*
 * Plays the game against a local server and checks what comes of its pushes. The first road sends
 * a whole volley while the scene changes, in the town and under an open window. Fire notes how
 * often each kind of work has been done, watchers and popup closing raise the counters, and Judge
 * compares the differences. After that the pushes that make the game fetch something go out
 * singly. Two shorter roads check the order of the banners and the sum in the offline income
 * window.
 */
#include <set>

#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Map/SceneUnlockPushHandler.h"
#include "MainGame/Notices/WorldNoticeMarqueeService.h"
#include "MainGame/Push/MainGameLongConnectionHost.h"
#include "MainGame/Session/PreloadSignals.h"
#include "MainGame/Tasks/TaskDataCache.h"
#include "MainGame/Training/TrainingParams.h"
#include "ReZazerove/Guidance/RedDotModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "localserver/rules/Rules.h"
#include "tour/Road.h"

namespace MainGame {
namespace {

using Tour::Player;

// The server sends all that it can push at one moment; afterwards each must have done its work once.
class Volley : public Object {
public:
    // The counters run for the whole life of the volley and are not reset between rounds, so a
    // figure means something only as a difference from the one that Fire noted.
    explicit Volley(Player& player) : player(player) {
        player.Expect("小镇广播").Expect("今天的夕阳");
        player.App().phases.layout.Add({this, &Volley::WatchBanners});
        TaskDataCache::Current().CacheUpdated.Add({this, &Volley::WatchTasks});
        SignalBus::Subscribe<GuidanceEventFact>({this, [this](const auto&) { ++guidanceEvents; }});
        SignalBus::Subscribe<InventoryChangedFact>({this, [this](const auto&) { ++bagChanges; }});
        SignalBus::Subscribe<TaskCompletedUiSignal>({this, [this](const auto&) { ++tasksAnnounced; }});
        MainGameLongConnectionHost::SceneUnlockHandler()->PendingSceneEnqueued.Add({this, [this] { ++venuesToShow; }});
    }

    // The round goes up before the table is built, because ids and texts are made from it. A
    // repeated volley thus brings new ids instead of ones that the game has met.
    void Fire() {
        ++round;
        pushes = Pushes();
        for (Push& push : pushes) {
            // The count has to be read before the push goes out, or work done at once would
            // already be in it.
            push.before = push.work();
            // MAIL_NEW has no data and is not pushed by hand. The mail sent below is what has to
            // raise its count.
            if (!push.data.empty()) player.server.Push(Rich, push.action, push.data);
        }
        player.server.Edit(Rich, [](auto& world, auto& account) {
            localserver::SendMail(world, account, {.title = "下午好", .content = "镇长请你喝茶。"});
        });
    }

    // Whatever comes, until nothing has for a while.
    void ClosePopups() {
        // Every window found starts a new wait of up to 2 seconds, so popups that queue behind one
        // another are closed in turn. Windows are counted here and nowhere else; one closed by
        // other means would be missing in Judge.
        while (player.RunUntil([this] { return player.Has("离线收益") || player.Has("TrainFinishTipWindow"); }, 2)) {
            const bool isIncome = player.Has("离线收益");
            // The key comes from the parameters of the open window, so it is taken before the tap
            // closes it.
            ++windows[isIncome ? "income" : WhoHasLearnt()];
            player.Tap(isIncome ? "SelectionsWindow/关闭" : "TrainFinishTipWindow/btn_close").Settle();
        }
    }

    // Popups go first, since closing them is what counts them. Then the marquee must run empty,
    // because a banner is counted when it appears and several play one after another.
    void Judge(std::string_view situation) {
        ClosePopups();
        player.Gone("MarqueeLayer/line").Run(1);
        for (const Push& push : pushes)
            player.CheckEqual(push.work() - push.before, push.times, fmt::format("{}, {}", push.action, situation));
    }

    // Several actions make the game ask the server the same thing, so those questions are counted one push at a time.
    void FireSinglyAndCountQuestions() {
        // A new round again, so that the ids differ from those of the last volley.
        ++round;
        for (const Push& push : Pushes()) {
            if (push.asks.empty()) continue;
            const auto before = player.server.Requests(push.asks);
            player.server.Push(Rich, push.action, push.data);
            // This also gives the game at least the 2 seconds of the last wait to send its request
            // before the requests are counted.
            ClosePopups();
            player.CheckEqual(player.server.Requests(push.asks) - before, 1, push.action + " asks " + push.asks);
        }
    }

private:
    // Fire fills in before; times is the rise that Judge expects, 1 unless the entry says
    // otherwise. An empty asks keeps the entry out of the single round.
    struct Push {
        std::string action, data;
        std::function<size_t()> work;  // how often it has been done
        std::string asks = {};         // what it has fetched again
        size_t times = 1, before = 0;
    };

    // Built anew for each round, as the entries depend on the round and on the account at that
    // moment. Round 2 gives id 9020 and the trainings 9021 to 9023. The call also chooses the task
    // that WatchTasks looks for.
    std::vector<Push> Pushes() {
        const Json account = player.Account();
        const std::string relation = account["relations"][1]["id"].Print();
        const int32_t id = 9000 + 10 * round;
        const auto logged = [this](std::string part) {
            return [=, this] { return player.log.Count(Severity::Info, part); };
        };
        const auto asked = [this](std::string path) { return [=, this] { return player.server.Requests(path); }; };
        // The rest is pasted in as it is, so it must be JSON members without braces around them.
        // In round 1, training(1, 1, ...) has the trainingId 9011.
        const auto training = [&](int type, int number, std::string_view rest) {
            return fmt::format(R"({{"trainingType":{},"trainingId":{},"relationId":"{}",{}}})", type, id + number,
                               relation, rest);
        };
        const auto with = [](std::string_view key, int64_t value) {
            return Json::Of({{std::string(key), value}}).Print();
        };
        // With the round in the text, BubblesSaying finds none of this round's bubbles beforehand
        // and should find one afterwards.
        const std::string question = fmt::format("在吗？{}", round);
        // Needs a task snapshot with at least one daily task by the time of the first volley,
        // which is fired when loading ends.
        watchedTaskId = TaskDataCache::Current().Snapshot()->dailyTasks.at(0).taskId;
        // The window keys follow WhoHasLearnt, with IQ, EQ and AQ in that order: a friend's gain
        // of 2 EQ is "friend 0 2 0", the player's own 3 IQ "self 3 0 0". The work functions run
        // after this call has returned, so they hold copies of its local values.
        return {
            {"FRIEND_TRAINING_FINISHED", training(1, 1, R"("statGains":{"eq":2})"),
             [this] { return windows["friend 0 2 0"]; }},
            {"TRAINING_FINISHED", training(2, 2, R"("statGains":{"iq":3})"), [this] { return windows["self 3 0 0"]; }},
            {"TRAINING_VIDEO_READY", training(1, 3, R"("pendingVideo":true)"), logged("收到待看视频推送"),
             "/game/friend/training/active"},
            {"PLAYER_DEAD", "{}", logged("触发 profile 权威重拉"), "/game/user/profile"},
            // Who leaves the team, below, comes home and gives his book back: one more of both.
            {"FRIEND_DISPATCH_FINISHED", R"({"relationId":)" + relation + "}", asked("/game/friend/dispatch/active"),
             "", 2},
            {"PLAYER_SCENE_UNLOCKED", with("sceneId", id), [this] { return venuesToShow; }},
            {"TASK_PROGRESS",
             fmt::format(R"({{"taskId":{},"currentProgress":{},"targetValue":99999}})", watchedTaskId, id),
             [this] { return progressSeen.size(); }},
            {"TASK_COMPLETED", with("taskId", id), [this] { return tasksAnnounced; }, "/game/task/list"},
            {"PLAYER_ITEM_CHANGE_RESULT", with("player_id", 1), [this] { return bagChanges; }, "", 1},
            {"SYSTEM_NOTICE", R"({"title":"小镇广播","content":"今天的夕阳很好看"})",
             [this] { return banners["System"]; }},
            {"LOGIN_ANNOUNCEMENT", R"({"noticeType":"vip_login","playerId":7,"nickname":"Mia"})",
             [this] { return banners["Vip"]; }},
            {"GAME_EVENT", R"({"eventType":"evt.fair.opened"})", [this] { return guidanceEvents; }},
            {"MANAGEMENT_INCOME",
             fmt::format(R"({{"balanceAfter":{},"coin":1280,"isOffline":true}})", account["bag"]["03302"].Print()),
             [this] { return windows["income"]; }},
            {"FRIEND_DAILY_CHAT",
             fmt::format(R"({{"relationId":{},"topic":{{"topicId":{},"dialogue":"{}"}}}})", relation, id, question),
             [=] { return BubblesSaying(std::stoi(relation), question); }},
            {"STAGE_LEVEL_COMPLETED", with("completedLevel", 1), asked("/game/stage/progress")},
            {"ACHIEVEMENT_UNLOCKED", with("achievementId", 1), asked("/game/achievement/list")},
            {"FRIEND_DOWNGRADED", fmt::format(R"({{"relationId":{},"trigger":"death_weakness"}})", id),
             [this] { return std::ranges::count(player.Toasts(), GetText("虚弱超时，失去了一名下线")); }},
            {"MAIL_NEW", "", [] { return ServiceContainer::Find<IRedDotModule>()->GetCount("Mail"); }},
        };
    }

    // Who and how much together tell the two training windows of a volley apart, whichever opens
    // first.
    static std::string WhoHasLearnt() {
        const auto tip = Panels::Get(PanelType::TrainFinishTipWindow)->GetParameter<TrainFinishTipParam>();
        return fmt::format("{} {} {} {}", tip.IsPlayer ? "self" : "friend", tip.IqGain, tip.EqGain, tip.AqGain);
    }

    // A relation without a conversation counts as zero bubbles, which is a valid figure before the
    // push.
    static size_t BubblesSaying(int32_t relationId, const std::string& text) {
        const ConversationViewData* chat = DailyChatService::Current().GetConversation(relationId);
        return chat ? std::ranges::count(chat->messages, text, &MessageViewData::text) : 0;
    }

    // Runs with each layout and counts a banner when the last child of the layer is another node
    // than before. A banner that stays for many frames is therefore counted once.
    void WatchBanners() {
        const Node* layer = FindActive(WorldNoticeMarqueeService::LayerName);
        if (!layer || layer->Children().empty() || lastBanner == layer->Children().back()) return;
        lastBanner = layer->Children().back();
        ++banners[lastBanner->Name()];
    }

    // Pushed progress starts at 9010, so the limit of 9000 keeps the task's ordinary progress out.
    // The set counts a value once, however often the cache reports an update with it.
    void WatchTasks() {
        for (const GameTaskItemModel* task : TaskDataCache::Current().AllTasks())
            if (task->taskId == watchedTaskId && task->currentProgress > 9000)
                progressSeen.insert(task->currentProgress);
    }

    Player& player;
    int round = 0;
    std::vector<Push> pushes;
    size_t guidanceEvents = 0, bagChanges = 0, venuesToShow = 0, tasksAnnounced = 0;
    std::map<std::string, size_t> banners, windows;
    Ref<Node> lastBanner;
    int32_t watchedTaskId = 0;
    std::set<int32_t> progressSeen;
};

ROAD("pushes") {
    player.frameSeconds = 0.05;
    player.See("LoginPanel");
    Volley volley(player);
    // Subscribed before the login, as the signal comes during it. The volley is then fired from
    // within the signal, with the change of scenes still going on.
    SignalBus::Subscribe<LoadingFinishedSignal>({&volley, [&](const auto&) { volley.Fire(); }});
    player.LogInAs(Rich);
    volley.Judge("while the scene changes");

    volley.Fire();
    volley.Judge("in the town");

    player.Tap("settings").See("SettingPanel");
    volley.Fire();
    // Popups that come over the settings are closed before the picture and before the tap, which
    // needs the settings' own button. Judge then looks for late ones after the window has gone.
    volley.ClosePopups();
    player.Picture("under-a-window").Tap("SettingPanel/close");
    volley.Judge("under a window");

    volley.FireSinglyAndCountQuestions();
}

ROAD("marquee") {
    player.LogInAs(Rich).Expect("小镇广播").Expect("夏日集市");  // the server's own words have no translation
    player.server.Push(Rich, "SYSTEM_NOTICE",
                       R"({"title":"小镇广播","content":"周六下午四点，中央车站前有夏日集市，欢迎带上朋友一起来。"})");
    // Sent as Vip, Boss, God but expected as God, Boss, Vip below: the banners play by rank and
    // not by arrival. The player ids 1 to 3 make them three different players.
    int playerId = 0;
    for (const char* kind : {"vip_login", "boss_login", "god_login"})
        player.server.Push(
            Rich, "LOGIN_ANNOUNCEMENT",
            Json::Of({{"noticeType", kind}, {"playerId", ++playerId}, {"nickname", "高远"}, {"rankName", "小镇顾问"}})
                .Print());
    for (const std::string banner : {"System", "God", "Boss", "Vip"}) {
        player.See("MarqueeLayer/" + banner);
        player.Run(0.9);
        player.Picture(banner);
    }
    player.Gone("MarqueeLayer/line");
}

ROAD("offline-income") {
    player.LogInAs(Rich).Kill();
    // Read once the game is dead, so the difference below is what was added during the absence and
    // the return. If 500 has become 1780, the text must contain 1280 in its display form.
    const int64_t before = player.Owned("03302");
    player.Skip(3h);
    player.Restart();
    player.Arrive().See("离线收益");
    player.Check(player["SelectionsWindow/desc"].Text().find(ToDisplayString(player.Owned("03302") - before)) !=
                     std::string::npos,
                 "the window names what the server has paid");
    player.Picture("income").Tap("关闭").Gone("SelectionsWindow");
}

}  // namespace
}  // namespace MainGame
