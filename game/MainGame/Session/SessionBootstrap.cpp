/*
 * Starts the data services of a session, once the profile is known and before the connection
 * begins. Steps() is one ordered table: the push routes are registered and validated, then the
 * domains begin to listen, and all of that is critical. A check of the subscriptions and the
 * warming up of the caches follow, and their failure does not fail the start. InitializeDomains()
 * has the table run and remembers a success, so that a second call returns at once.
 */
#include "MainGame/Session/SessionBootstrap.h"

#include "MainGame.PushCore/PushRoutingBootstrap.h"
#include "MainGame/Achievements/AchievementConfigService.h"
#include "MainGame/Achievements/AchievementDataService.h"
#include "MainGame/Archive/ArchivesDataService.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Bag/ItemDataConfig.h"
#include "MainGame/Chat/ChatContentConfigService.h"
#include "MainGame/Chat/DailyChatService.h"
#include "MainGame/Core/ServerMessageResolver.h"
#include "MainGame/Draw/GateOfOpportunityDataService.h"
#include "MainGame/Equipment/EquipDataService.h"
#include "MainGame/Fashion/FashionDataService.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/Map/SceneDataService.h"
#include "MainGame/Map/StageDataService.h"
#include "MainGame/Profile/IdentityConfigService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Reminders/LocalNotificationManager.h"
#include "MainGame/Shop/ShopDataService.h"
#include "MainGame/Signin/SigninDataService.h"
#include "MainGame/Tasks/TaskDataService.h"
#include "MainGame/Tasks/TaskTemplateConfigService.h"
#include "MainGame/Team/DispatchDataService.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ReZazerove/Flows.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {
namespace {

// Marks a step in the table whose failure makes InitializeDomains() return false.
constexpr bool Critical = true;

template <class Service>
void Listen() {
    Service::Current().InitializeForSession();
}
// Nobody waits for it.
template <class Service>
void Warm() {
    Service::Current().EnsureLoaded();
}

// Right only when the preload has stored the profile. The steps ask at the moment they run, not
// when the table is built.
bool IsReturningUser() {
    return UserDataService::Current().HasCharacter();
}

// BuildSessionInitializedDomains() leaves Chat out under the same condition, so that the check of
// the subscriptions knows about a newcomer without daily chat. The two must change together.
void EnsureDailyChatServiceEarly() {
    if (IsReturningUser()) DailyChatService::Current().Initialize();
}

// Every problem is logged first, then one exception carries their number. The throw is what makes
// the step count as failed.
void ValidateRoutes() {
    const auto problems = PushRoutingBootstrap::Routes().Validate();
    for (const std::string& problem : problems) Log::Error("[SessionBootstrap] 路由表校验问题: {}", problem);
    if (!problems.empty()) throw std::logic_error(fmt::format("路由表启动校验未通过（{} 项）", problems.size()));
}

// Compares the routes with a list kept by hand, not with what has really subscribed. A gap is only
// logged and does not throw, so the start goes on.
void WarnOfRoutesWithoutListener() {
    auto domains = SessionBootstrap::BuildSessionInitializedDomains(IsReturningUser());
    domains.push_back(DomainId::Notice);  // its services have listened since the login
    for (const std::string& gap : PushRoutingBootstrap::Routes().FindSubscriptionGaps(domains))
        Log::Warning("[SessionBootstrap] 订阅矩阵缺口: {}", gap);
}

// The order matters: validation needs the registered routes, and the domains listen before their
// data is fetched. A failed critical step does not keep the later ones from running; it only turns
// the result to false.
std::vector<GuardedStep> Steps() {
    return {
        {"推送路由注册", [] { PushRoutingBootstrap::EnsureRegistered(); }, Critical},
        {"路由表启动校验", ValidateRoutes, Critical},
        {"培训域会话初始化", Listen<TrainingDataService>, Critical},
        {"背包域事实订阅", Listen<BagDataService>, Critical},
        {"朋友域事实订阅", Listen<FriendDataService>, Critical},
        {"档案馆域事实订阅", Listen<ArchivesDataService>, Critical},
        {"关卡域事实订阅", Listen<StageDataService>, Critical},
        {"场景域事实订阅", Listen<SceneDataService>, Critical},
        {"签到域会话初始化", Listen<SigninDataService>, Critical},
        {"活动域会话初始化", Listen<GateOfOpportunityDataService>, Critical},
        {"派遣域事实订阅", Listen<DispatchDataService>, Critical},
        {"商店域会话初始化", Listen<ShopDataService>, Critical},
        {"成就域会话初始化", Listen<AchievementDataService>, Critical},
        {"任务域会话初始化", [] { TaskDataService::Current().InitializeForSession(!IsReturningUser()); }, Critical},
        {"每日聊天提前创建", EnsureDailyChatServiceEarly, Critical},
        {"本地推送模块初始化", [] { LocalNotificationManager::Current().InitializeForSession(); }, Critical},

        {"订阅矩阵校验", WarnOfRoutesWithoutListener},
        {"背包域预热", Warm<BagDataService>},
        {"朋友域预热", Warm<FriendDataService>},
        {"培训域自我预热", [] { TrainingDataService::Current().EnsureSelfLoaded(); }},
        {"培训域朋友槽预热", [] { TrainingDataService::Current().EnsureFriendSlotsLoaded(); }},
        {"签到域预热", Warm<SigninDataService>},
        {"派遣域预热", Warm<DispatchDataService>},
        {"商店域预热", Warm<ShopDataService>},
        {"装备域预热", Warm<EquipDataService>},
        {"时装域预热", Warm<FashionDataService>},
        {"道具表预热", Warm<ItemDataConfig>},
        {"服务端消息表预热", Warm<ServerMessageResolver>},
        {"成就模板表预热", Warm<AchievementConfigService>},
        {"成就域预热", Warm<AchievementDataService>},
        {"身份技能表预热", Warm<IdentityConfigService>},
        {"任务模板表预热", Warm<TaskTemplateConfigService>},
        {"聊天题库预热", Warm<ChatContentConfigService>},
    };
}

}  // namespace

SessionBootstrap& SessionBootstrap::Current() {
    return Application::Current().Service<SessionBootstrap>();
}

bool SessionBootstrap::InitializeDomains() {
    if (initialized) {
        Log::Info("[SessionBootstrap] 数据域已初始化，本次调用跳过（幂等）");
        return true;
    }
    // Set only by a run without a critical failure. After a failed one the next call goes through
    // the whole table again, with the steps that had succeeded, so a step must bear being run
    // twice.
    initialized = RunGuardedSteps("[SessionBootstrap] 域初始化步骤失败: ", Steps());
    if (initialized)
        Log::Info("[SessionBootstrap] 数据域初始化完成（订阅 + 预热已就绪，先于长连接）");
    else
        Log::Error("[SessionBootstrap] 数据域初始化存在关键步骤失败，未置完成标记（下次调用可重试）");
    return initialized;
}

std::vector<DomainId> SessionBootstrap::BuildSessionInitializedDomains(bool isReturningUser) {
    using enum DomainId;
    // Kept by hand beside the table: a domain that gets a listening step there has to be named
    // here too, or the check may report its routes as a gap. User and Mail are named although no
    // step of the table listens for them.
    std::vector domains{Training, Bag,      Friend, Archives, Stage, User,     Scene,
                        Mail,     Dispatch, Signin, Task,     Shop,  Activity, Achievement};
    if (isReturningUser) domains.push_back(Chat);
    return domains;
}

}  // namespace MainGame
