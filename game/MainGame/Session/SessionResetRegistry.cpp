/*
 * Forgets the player at logout or account switch by running an ordered list of named steps and
 * then asking the caches whether anything is still there. ResetAll takes the list from Steps,
 * hands it to RunGuardedSteps and logs what FindResidues returns. The order carries meaning: the
 * connection is cut and guidance stopped before queues and caches are emptied, and the guard of
 * the bootstrap is released last. The check reads and repairs nothing, so a cache with its own
 * loaded state needs a row there as well as a reset, or its leftovers go unreported.
 */
#include "MainGame/Session/SessionResetRegistry.h"

#include <fmt/ranges.h>

#include "MainGame.PushCore/PushRoutingBootstrap.h"
#include "MainGame/Achievements/AchievementDataCache.h"
#include "MainGame/Archive/ArchivesDataCache.h"
#include "MainGame/Bag/BagDataCache.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Draw/GateOfOpportunityDataCache.h"
#include "MainGame/Equipment/EquipDataCache.h"
#include "MainGame/Fashion/FashionDataCache.h"
#include "MainGame/Friends/FriendDataCache.h"
#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Guides/Hand/GuidanceRunner.h"
#include "MainGame/Guides/SingleClickGuide.h"
#include "MainGame/Leaderboard/RankDataCache.h"
#include "MainGame/Map/StageDataCache.h"
#include "MainGame/Notices/LoginNoticeService.h"
#include "MainGame/Notices/WorldNoticeMarqueeService.h"
#include "MainGame/Push/MainGameLongConnectionHost.h"
#include "MainGame/Reminders/LocalNotificationManager.h"
#include "MainGame/Reminders/RedDotServices.h"
#include "MainGame/Session/OnboardingDecision.h"
#include "MainGame/Session/SessionBootstrap.h"
#include "MainGame/Shop/ShopDataCache.h"
#include "MainGame/Signin/SigninDataCache.h"
#include "MainGame/Tasks/TaskDataCache.h"
#include "MainGame/Team/DispatchDataCache.h"
#include "MainGame/Training/TrainingDataCache.h"
#include "ReZazerove/Flows.h"
#include "ReZazerove/Guidance/GuideModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Log.h"

namespace MainGame::SessionResetRegistry {
namespace {

// Gives the Dispose of a service the shape of a plain function without arguments, so that a row of
// the list can name it. The instance is looked up when the step runs, not when the list is built.
template <class Service>
void Dispose() {
    Service::Current().Dispose();
}

// Guidance runs in three places, and each is stopped by its own call. The guide module may be
// absent from the container or idle, hence the test before StopFlow. The calls form a single
// guarded step: if one throws, those after it are skipped and the step is logged once.
void StopGuide() {
    GuidanceRunner::Current().Stop();
    SingleClickGuide::Current().Cancel("登出");
    if (auto* guide = ServiceContainer::Find<IGuideModule>(); guide && guide->IsRunning()) guide->StopFlow();
}

// Nothing new comes in before the first cache is emptied, and the next session may start only when all is done.
std::vector<GuardedStep> Steps() {
    // Both queues are emptied after the disconnect, so that the channel cannot fill them again,
    // and the pop-ups after the guide has ended, as that may release some. The generation changes
    // before routes and caches go. The last row clears the flag that makes InitializeDomains do
    // nothing; without it the next login would start no domains.
    return {
        {"长连接断开（MainGameLongConnectionHost.Disconnect）",
         [] { MainGameLongConnectionHost::Disconnect("SessionReset"); }},
        {"引导流程停止", StopGuide},  // which ends its chain, and that lets pop-ups through
        {"场景解锁待消费队列清空", MainGameLongConnectionHost::ClearPendingSceneUnlocks},
        {"待显示弹窗清空", MainGameLongConnectionHost::ClearPendingPopups},
        {"会话代际换代（SessionGeneration.Bump）", SessionGeneration::Bump},
        {"推送路由清空（PushRouteRegistry.Reset）", [] { PushRoutingBootstrap::Routes().Reset(); }},
        {"数据域重置（DataService.ResetAllForLogout）", DataService::ResetAllForLogout},
        {"预加载进度缓存清空（OnboardingProgressCache）", [] { OnboardingProgressCache::Current().ResetForLogout(); }},
        {"推送服务 Dispose（TrainRedDot）", Dispose<TrainRedDotService>},
        {"推送服务 Dispose（SigninRedDot）", Dispose<SigninRedDotService>},
        {"推送服务 Dispose（AchievementRedDot）", Dispose<AchievementRedDotService>},
        {"推送服务 Dispose（LoginNotice）", Dispose<LoginNoticeService>},
        {"推送服务 Dispose（WorldNoticeMarquee）", Dispose<WorldNoticeMarqueeService>},
        {"本地推送模块重置（LocalNotificationManager.ResetForLogout）",
         [] { LocalNotificationManager::Current().ResetForLogout(); }},
        {"新手引导标记复位", [] { HasRunOnboarding() = false; }},

        {"SessionBootstrap 守卫复位", [] { SessionBootstrap::Current().ResetBootstrapState(); }},
    };
}

}  // namespace

void ResetAll() {
    Log::Info("[SessionResetRegistry] 开始统一会话重置（登出/切号）...");
    // Failed steps are logged behind this prefix and do not stop the run, so the line that follows
    // says that the list is finished, not that each step succeeded.
    RunGuardedSteps("[SessionResetRegistry] 清理步骤失败: ", Steps());
    Log::Info("[SessionResetRegistry] 统一会话重置完成");
    // Asked after the last step, as a cache still waiting for its turn would be reported as left
    // over.
    const std::vector<std::string> residues = FindResidues();
    if (residues.empty()) return Log::Info("[SessionResetRegistry] 复位完整性断言通过（各缓存域均已回未加载态）");
    Log::Error(
        "[SessionResetRegistry] 复位完整性断言失败，{} 项残留（换号数据泄漏风险，请检查对应域是否已注册清理）: {}",
        residues.size(), fmt::format("{}", fmt::join(residues, "; ")));
}

// Looks at the caches without changing them. During a running session it names whatever is loaded,
// so the answer means something just after a reset.
std::vector<std::string> FindResidues() {
    // Training keeps a flag for each part that it loads, hence a row for each. Its phase and the
    // last settled id are no flags: they are compared with Unknown and 0, and the value found goes
    // into the text.
    const TrainingDataCache& training = TrainingDataCache::Current();
    // True means that something is left. Texts are built for rows that pass, too. A second row for
    // the same cache covers a snapshot that its loaded flag would not betray, such as the stage
    // progress.
    const std::pair<bool, std::string> checks[] = {
        {training.SelfLoaded(), "培训域 SelfLoaded 仍为 true"},
        {training.FriendLoaded(), "培训域 FriendLoaded 仍为 true"},
        {training.CatalogLoaded(), "培训域 CatalogLoaded 仍为 true"},
        {training.SelfProgressLoaded(), "培训域 SelfProgressLoaded 仍为 true"},
        {training.VideoLibraryLoaded(), "培训域 VideoLibraryLoaded 仍为 true"},
        {training.SelfPhase() != SelfTrainingPhase::Unknown,
         fmt::format("培训状态机未回 Unknown（当前 {}）", EnumName(training.SelfPhase()))},
        {training.LastSettledTrainingId() != 0,
         fmt::format("培训结算去重键未归零（当前 {}）", training.LastSettledTrainingId())},
        {ArchivesDataCache::Current().IsLoaded(), "档案馆域 IsLoaded 仍为 true"},
        {BagDataCache::Current().IsLoaded(), "背包域 IsLoaded 仍为 true"},
        {FriendDataCache::Current().IsLoaded(), "朋友域 IsLoaded 仍为 true"},
        {RankDataCache::Current().IsLoaded(), "排行榜域 IsLoaded 仍为 true"},
        {ShopDataCache::Current().IsLoaded(), "商店域 IsLoaded 仍为 true"},
        {StageDataCache::Current().IsLoaded(), "关卡域 IsLoaded 仍为 true"},
        {StageDataCache::Current().Progress().has_value(), "关卡域 Progress 快照未清空"},
        {SigninDataCache::Current().IsLoaded(), "签到域 IsLoaded 仍为 true"},
        {AchievementDataCache::Current().IsLoaded(), "成就域 IsLoaded 仍为 true"},
        {DispatchDataCache::Current().IsLoaded(), "派遣域 IsLoaded 仍为 true"},
        {EquipDataCache::Current().IsLoaded(), "装备域 IsLoaded 仍为 true"},
        {FashionDataCache::Current().IsLoaded(), "时装域 IsLoaded 仍为 true"},
        {GateOfOpportunityDataCache::Current().IsLoaded(), "活动域 IsLoaded 仍为 true"},
        {GateOfOpportunityDataCache::Current().HasSrConditions(), "活动域 SR 获得条件快照未清空"},
        {TaskDataCache::Current().IsLoaded(), "任务域 IsLoaded 仍为 true"},
        {OnboardingProgressCache::Current().Progress.has_value(),
         "预加载进度缓存未清空（OnboardingProgressCache.Progress）"},
    };
    std::vector<std::string> residues;
    // Keeps the order of the table: a loaded shop and a settled id of 7 give two texts, training
    // first.
    for (const auto& [isLeft, what] : checks)
        if (isLeft) residues.push_back(what);
    return residues;
}

}  // namespace MainGame::SessionResetRegistry
