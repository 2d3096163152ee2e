/*
 * Sends GET requests to the game server in a fixed order, then logs pushed messages for a set
 * time. Run makes sure that the bridge and a login are there and starts RunAll, which awaits one
 * group of requests after the other. The groups send nearly everything through Get, which turns a
 * failed answer into a log line and an empty optional, so one failure does not end the run. The
 * scene list and the rank list each supply an id to the requests behind them. Listen comes last
 * and owns a PushWatch, whose subscriptions write the pushes down.
 */
#include "MainGame.PushCore/GamePushDispatcher.h"
#include "ServerConnection/ServerBridgeRoot.h"
#include "core/formats/Unicode.h"

namespace DebugConsoles {

using namespace ReZazerove;

namespace {
// Plain strings and Json go to the two overloads below, as a non-template function wins over a
// template for an exact match.
template <class T>
std::string OrNull(const std::optional<T>& value) {
    return value ? fmt::to_string(*value) : "<null>";
}

std::string OrNull(const std::string& text) {
    return text.empty() ? "<null>" : text;
}

// Anything that is not a JSON object, an array or a number for instance, is shown as <null> as
// well.
std::string OrNull(const Json& raw) {
    return raw.AsObject() ? raw.Print() : "<null>";
}

// One step: what came, or nothing after a failure, which is logged.
template <class T>
TaskOf<std::optional<T>> Get(std::string path, std::string name, ServerTask<T> request) {
    // Path, name and request are taken by value, because a coroutine keeps only its parameters
    // across co_await. References to the callers' temporary strings could dangle by the time the
    // failure is logged.
    Log::Info("[ApiSmoke] → GET {}", path);
    RequestResult<T> result = co_await std::move(request);
    if (!result) Log::Error("[ApiSmoke] ← {} 失败: {}", name, result.errorMessage);
    co_return std::move(result.data);
}

// Most failures are named by their path.
template <class T>
TaskOf<std::optional<T>> Get(const std::string& path, ServerTask<T> request) {
    // Cuts "/game/" or else just the leading slash: "/game/vip/levels" is reported as
    // "vip/levels", "/shop/items" as "shop/items". This overload is no coroutine itself, so its
    // reference to the path is needed only until the call below has copied it.
    return Get(path, path.substr(path.starts_with("/game/") ? 6 : 1), std::move(request));
}

// Zero is a real value here: -1 gives nothing, 0 gives 0.
std::optional<int32_t> UnlessNegative(int32_t value) {
    return value < 0 ? std::nullopt : std::optional(value);
}

// Logs what is pushed for as long as it lives.
class PushWatch : public Object {
public:
    PushWatch() {
        // The describing lambdas may capture nothing and must return a std::string, or they would
        // not convert to the function pointer that Tell takes. The fact type has to be named,
        // since it cannot be deduced from a generic lambda.
        Tell<PlayerDeadFact>(
            [](const auto& fact) { return "PLAYER_DEAD fact 收编（Raw 透传兼容层）raw=" + OrNull(fact.raw); });
        Tell<FriendDispatchFinishedFact>([](const auto& fact) {
            return "FRIEND_DISPATCH_FINISHED relationId=" + OrNull(fact.relationId) +
                   ", dispatchId=" + OrNull(fact.dispatchId);
        });
        Tell<SceneUnlockFact>(
            [](const auto& fact) { return Format("PLAYER_SCENE_UNLOCKED sceneId={0}", fact.sceneId); });
        Tell<TaskCompletedFact>([](const auto& fact) { return Format("TASK_COMPLETED taskId={0}", fact.taskId); });
        Tell<WorldNoticeFact>([](const auto& fact) {
            return "SYSTEM_NOTICE noticeId=" + OrNull(fact.noticeId) + ", title=" + OrNull(fact.title) +
                   ", content=" + OrNull(fact.content);
        });
        Tell<GuidanceEventFact>([](const auto& fact) { return "GAME_EVENT eventType=" + OrNull(fact.eventType); });
        Tell<DailyChatArrivedFact>([](const auto& fact) {
            return Format("FRIEND_DAILY_CHAT relationId={0}, friendCode={1}, topicId={2}, choices={3}", fact.relationId,
                          OrNull(fact.friendCode), fact.topicId, fact.choices.size());
        });
        Tell<FriendDowngradedFact>([](const auto& fact) {
            return "FRIEND_DOWNGRADED relationId=" + OrNull(fact.relationId) +
                   ", friendCode=" + OrNull(fact.friendCode) + ", intimacyPct=" + OrNull(fact.intimacyPct) +
                   ", threshold=" + OrNull(fact.thresholdPct) + ", prob=" + OrNull(fact.probabilityPct) +
                   ", roll=" + OrNull(fact.rollPct) + ", trustAfter=" + OrNull(fact.trustAfter) +
                   ", downlineCountAfter=" + OrNull(fact.downlineCountAfter);
        });
        // These two have handlers of their own because their lines differ from Tell's, one in its
        // prefix and the other in its level.
        SignalBus::Subscribe(this, &PushWatch::OnWsItemChange);
        SignalBus::Subscribe(this, &PushWatch::OnWsUnknownPush);
    }

private:
    template <class Fact>
    void Tell(std::string (*describe)(const Fact&)) {
        // The pointer is captured by value, as the parameter is gone once Tell returns while the
        // subscription stays.
        SignalBus::Subscribe<Fact>(
            {this, [describe](const Fact& fact) { Log::Info("[ApiSmoke WS] ← {}", describe(fact)); }});
    }
    void OnWsItemChange(const InventoryChangedFact& fact) {
        Log::Info(
            "[ApiSmoke] ← InventoryChangedFact（命令侧发布；PLAYER_ITEM_CHANGE_RESULT 推送已停用）itemCode={}, qty={}",
            OrNull(fact.itemCode), OrNull(fact.quantity));
    }
    void OnWsUnknownPush(const UnknownPushSignal& push) {
        Log::Warning("[ApiSmoke WS] ← UNKNOWN action={}, raw={}", OrNull(push.action), OrNull(push.raw));
    }
};
}  // namespace

// Checks a logged-in game against its server: asks for much that changes nothing, one after the other, then listens to
// the pushes for a while. All that it finds goes to the log.
class MainGameApiSmokeTester : public Component {
public:
    // Each switch guards its own requests. All are on but runPlacementTree and runOnStart.
    bool runUserProfile = true, runIdentityConfig = true, runVipLevels = true, runTaskList = true, runInventory = true,
         runSceneList = true, runShopList = true, runStageProgress = true, runStageNextPersonPrice = true,
         runActiveDispatches = true, runAchievementList = true, runFriendDownlines = true, runPlacementTree = false,
         runNoticeList = true, runStarPromotionProgress = true, runFriendCatalog = true, runRankListAndDetail = true,
         runEquipmentLevel = true, runFashionCurrent = true, runWebSocket = true, runOnStart = false;
    int32_t identityConfigGender = -1, noticeTypeFilter = -1;  // negative: all
    int64_t vipCalculateScore = -1;                            // negative: not asked
    int32_t sceneIdForFriends = 0;                             // 0: the first of the list
    std::string friendRelationTargetPlayerId;                  // blank: not asked
    float wsListenSeconds = 15;

    void Run() {
        // Both conditions are tested before anything is sent, and a run that fails one of them
        // ends with a single log line and starts no task.
        ServerBridgeRoot* bridge = ServiceContainer::Find<ServerBridgeRoot>();
        if (!bridge) return Log::Error("[ApiSmoke] ServerBridgeRoot 未注册到 ServiceContainer.Default，无法联调");
        if (IsBlank(bridge->session.AccessToken()))
            return Log::Warning("[ApiSmoke] 当前无 AccessToken，请先完成 Quarn 登录后再跑联调");
        Log::Info("[ApiSmoke] 开始联调验证 Quarn 业务 API（Phase 1+2+3）");
        Start(RunAll(GameServerApiHub(bridge->executor), &bridge->longConnection));
    }

    // Lists all the public fields and Run by name, so a new switch needs its entry here too.
    DESCRIBE(MainGameApiSmokeTester, Component, runUserProfile, runIdentityConfig, identityConfigGender, runVipLevels,
             vipCalculateScore, runTaskList, runInventory, runSceneList, sceneIdForFriends, runShopList,
             runStageProgress, runStageNextPersonPrice, runActiveDispatches, runAchievementList, runFriendDownlines,
             runPlacementTree, runNoticeList, noticeTypeFilter, friendRelationTargetPlayerId, runStarPromotionProgress,
             runFriendCatalog, runRankListAndDetail, runEquipmentLevel, runFashionCurrent, runWebSocket,
             wsListenSeconds, runOnStart, Run)

protected:
    void OnFirstFrame() override {
        // There is no second try: if the login is not complete by the first frame, Run only logs
        // its warning and has to be called again.
        if (runOnStart) Run();
    }

private:
    // The hub is passed by value down to each group, so every coroutine holds its own copy for as
    // long as it is suspended.
    Task RunAll(GameServerApiHub hub, Ref<LongConnectionService> connection) {
        co_await AskOfPlayer(hub);
        co_await AskOfTown(hub);
        co_await AskOfPeople(hub);
        if (runRankListAndDetail) co_await AskOfRanks(hub);
        if (runWebSocket) co_await Listen(connection);
        Log::Info("[ApiSmoke] 联调完毕，请检查上方日志（HTTPManager 已逐条打印请求/响应）");
    }

    Task AskOfPlayer(GameServerApiHub hub) {
        // One value serves both the logged path and the request, so the log shows the filter that
        // was really sent.
        const auto gender = UnlessNegative(identityConfigGender);
        if (runUserProfile) co_await Get("/game/user/profile", hub.user.GetProfile());
        // The name is given by hand because the short form of Get would carry the query into the
        // failure line.
        if (runIdentityConfig)
            co_await Get("/game/user/identity_config" + Query({{"gender", gender}}), "identity_config",
                         hub.user.GetIdentityConfig(gender));
        if (runVipLevels) co_await Get("/game/vip/levels", hub.user.GetVipLevels());
        // A score of 0 is sent; only negative ones are left out.
        if (vipCalculateScore >= 0)
            co_await Get(Format("/game/vip/calculate/{0}", vipCalculateScore), "vip/calculate",
                         hub.user.CalculateVip(vipCalculateScore));
        if (runTaskList) co_await Get("/game/task/list", hub.task.GetTaskList());
        if (runInventory) co_await Get("/item/get_inventory", hub.inventory.GetInventory());
    }

    Task AskOfTown(GameServerApiHub hub) {
        // A local copy, so that a scene picked from the list does not overwrite the setting. With
        // 7 set, scene 7 is asked for whatever the list says. With 0, the first scene of the list
        // is taken. With 0 and no usable list, both scene requests below are skipped.
        int32_t scene = sceneIdForFriends;
        if (runSceneList) {
            const auto scenes = co_await Get("/game/scene/list", hub.scene.GetSceneList());
            // The order of the tests matters: the optional must hold a list, and the list an
            // entry, before front may be read.
            if (scene < 1 && scenes && !scenes->empty()) scene = scenes->front().sceneId;
        }
        if (scene > 0) {
            co_await Get(Format("/game/scene/{0}/friends", scene), hub.scene.GetSceneFriends(scene));
            co_await Get(Format("/game/scene/{0}/access", scene), hub.scene.GetSceneAccess(scene));
        }
        if (runShopList) co_await Get("/shop/items", hub.shop.GetShopItems());
        if (runStageProgress) co_await Get("/game/stage/progress", hub.stage.GetStageProgress());
        if (runStageNextPersonPrice) co_await Get("/game/stage/next-person-price", hub.stage.GetNextPersonPrice());
    }

    Task AskOfPeople(GameServerApiHub hub) {
        // Both settings are read once, before the first co_await, so a change to the fields during
        // the requests cannot make path and request disagree.
        const auto type = UnlessNegative(noticeTypeFilter);
        const std::string other = friendRelationTargetPlayerId;
        if (runActiveDispatches)
            co_await Get("/game/friend/dispatch/active", "dispatch/active", hub.dispatch.GetActiveDispatches());
        if (runFriendDownlines)
            co_await Get("/game/friend/friend_downlines", "friend_downlines", hub.friends.GetFriendDownlines());
        if (runPlacementTree)
            co_await Get("/game/friend/placement_tree", "placement_tree", hub.friends.GetPlacementTree());
        if (runNoticeList)
            co_await Get("/game/notice/list" + Query({{"noticeType", type}}), "notice/list",
                         hub.notice.GetNoticeList(type, {}, {}));
        if (runAchievementList) co_await Get("/game/achievement/list", hub.achievement.GetAchievementList());
        // The id is part of the path, so without one there is nothing to ask for.
        if (!IsBlank(other))
            co_await Get("/game/friend/relation/" + other, "friend/relation", hub.friends.GetRelation(other));
        if (runStarPromotionProgress)
            co_await Get("/game/star/promotion/progress", hub.friends.GetStarPromotionProgress());
        if (runFriendCatalog) co_await Get("/game/friend/catalog", hub.friends.GetFriendCatalog());
        if (runEquipmentLevel) co_await Get("/game/equipment/level", hub.equip.GetEquipmentLevel());
        if (runFashionCurrent) co_await Get("/game/fashion/current", hub.fashion.GetFashionCurrent());
    }

    static Task AskOfRanks(GameServerApiHub hub) {
        const auto list = co_await Get("/game/rank/list", hub.rank.GetRankList(""));
        // The detail needs a player, and the first row supplies one. A failed request, an empty
        // list and an id below 1 all end here without asking for it.
        const int32_t first = list && !list->rows.empty() ? list->rows[0].playerId : 0;
        if (first < 1) co_return;
        Log::Info("[ApiSmoke] → GET /game/rank/detail?playerId={}", first);
        // Awaited without Get, because a failure counts here as a warning and not as an error. A
        // success adds no line of its own.
        if (const auto detail = co_await hub.rank.GetRankDetail(first, ""); !detail)
            Log::Warning("[ApiSmoke] ← rank/detail 失败（榜可能为空）: {}", detail.errorMessage);
    }

    // Dispatcher and watch end with the task, however it ends.
    Task Listen(Ref<LongConnectionService> connection) {
        if (!connection) co_return Log::Error("[ApiSmoke] LongConnectionService 不可用，跳过 WS Phase 3");
        GamePushDispatcher dispatcher;
        // Has to be asked before Attach, while the answer still tells of somebody else's
        // dispatcher. It decides two things: whether this one is attached, and whether the
        // connection is closed at the end.
        const bool ownsLongConnection = !GamePushDispatcher::IsAttachedTo(connection.Get());
        if (ownsLongConnection)
            dispatcher.Attach(*connection);
        else
            Log::Info("[ApiSmoke] 已存在 GamePushDispatcher（MainGameLongConnectionHost），复用其分发，仅订阅信号");
        // Subscribed before Connect, so that the first pushes find a listener. Being declared
        // after the dispatcher, it is also destroyed before it.
        PushWatch watch;
        connection->Connect();
        Log::Info("[ApiSmoke WS] LongConnectionService.Connect() 已调用，等待推送消息...");
        Log::Info("[ApiSmoke] WS 推送监听已启动，等待 {} 秒后自动断连", wsListenSeconds);
        // Measured in game time: at double speed, 15 seconds pass in 7.5 real ones, and while game
        // time stands still the wait does not end.
        co_await Seconds(wsListenSeconds, Clock::Scaled);
        // A connection that another dispatcher uses stays open. One's own is tested again, as the
        // service may have gone during the wait.
        if (!ownsLongConnection)
            Log::Info("[ApiSmoke WS] 复用宿主长连接，仅退订本工具信号（不断开共享连接）");
        else if (connection)
            connection->Disconnect("ApiSmoke 联调结束");
        Log::Info("[ApiSmoke WS] 信号已退订，WS 联调收尾完成");
    }
};

REGISTER(MainGameApiSmokeTester)

}  // namespace DebugConsoles
