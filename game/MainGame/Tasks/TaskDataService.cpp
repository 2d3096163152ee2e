/*
 * Starts and ends the task domain with a session and answers questions about the main line.
 * InitializeForSession registers the guidance catalogues, then the manager, and then has the
 * manager fetch the list unless the caller only subscribes. Most questions read the shared cache
 * directly; IsMainTaskCompletedBySortOrder goes through the manager in the container instead.
 */
#include "MainGame/Tasks/TaskDataService.h"

#include "MainGame/Guides/Hand/Guidance.h"
#include "MainGame/Tasks/TaskManager.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazerove/ServiceContainer.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {
namespace {

// One that is registered already stays.
template <class Catalog>
void EnsureRegistered(IServiceContainer& container, std::string_view whatIsMissing) {
    if (container.IsRegistered<Catalog>()) return;
    // The registry gives a pointer to const while the container takes a mutable one, hence the
    // cast. A missing catalogue costs a warning and the start goes on.
    if (const auto catalog = ConfigRegistry::Get<Catalog>(Catalog::ResourcesPath))
        container.Register<Catalog>(std::const_pointer_cast<Catalog>(catalog));
    else
        Log::Warning("[TaskDataService] 未找到 Resources/{}，{}", Catalog::ResourcesPath, whatIsMissing);
}

}  // namespace

TaskDataService& TaskDataService::Current() {
    return Application::Current().Service<TaskDataService>();
}

void TaskDataService::InitializeForSession(bool subscribeOnly) {
    // Comes before ResolveOrCreate, which warns when it finds no TaskGuidanceConfigSO in the
    // container.
    EnsureGuidanceConfigRegistered();
    TaskManager& manager = ResolveOrCreate();
    manager.InitializeForSession();
    if (!subscribeOnly) manager.RefreshFromServer(TaskChangeKind::Full);
}

void TaskDataService::ResetForLogout() {
    TaskManager::Current().ResetForLogout();
}

void TaskDataService::EnsureGuidanceConfigRegistered() {
    IServiceContainer* container = ServiceContainer::DefaultOrNull();
    if (!container) return;
    EnsureRegistered<TaskGuidanceConfigSO>(*container, "任务引导配置缺失（回退服务端文本 + guidance=None）");
    EnsureRegistered<EventGuidanceMappingSO>(*container, "事件引导映射缺失");
}

TaskManager& TaskDataService::ResolveOrCreate() {
    TaskManager& manager = TaskManager::Current();
    IServiceContainer* container = ServiceContainer::DefaultOrNull();
    if (!container) return manager;
    container->Register<ITaskProgressReporter>(&manager);
    // The reporter is registered on each call, but what follows runs just once per container, so
    // the warning and the log line are not repeated.
    if (container->IsRegistered<TaskManager>()) return manager;

    container->Register<TaskManager>(&manager);
    if (!container->IsRegistered<TaskGuidanceConfigSO>())
        Log::Warning(
            "[TaskManager] TaskGuidanceConfigSO 未注册到 DI，回退服务端文本 + guidance=None。请在创建 .asset 后注册。");
    Log::Info("[TaskDataService] TaskManager 已创建并注册（含 ITaskProgressReporter 窄接口）");
    return manager;
}

std::optional<int32_t> TaskDataService::MainTaskReached() const {
    if (const GameTaskItemModel* current = cache.CurrentMainTask()) return current->sortOrder;
    // LineFinished is INT32_MAX, which no ordinary task has as its sort order. With no current
    // task, the cache says yes to it if a non-empty list is there, and no if the list is missing
    // or empty; the latter gives none.
    return cache.IsMainTaskCompletedBySortOrder(LineFinished) ? std::optional(LineFinished) : std::nullopt;
}

bool TaskDataService::IsMainTaskInProgress(int32_t sortOrder) const {
    const GameTaskListResultModel* tasks = TryGetSnapshot();
    return tasks && std::ranges::any_of(tasks->mainTasks, [=](const GameTaskItemModel& task) {
               return task.sortOrder == sortOrder && task.status == TaskStatus::InProgress;
           });
}

bool TaskDataService::IsMainTaskPastSortOrder(int32_t maxSortOrder) const {
    const GameTaskItemModel* current = cache.CurrentMainTask();
    // With 5 current, 4 is past but 5 is not. Without a current task the answer is false, whether
    // the list is unknown or done.
    return current && current->sortOrder > maxSortOrder;
}

bool TaskDataService::IsMainTaskCompletedBySortOrder(int32_t threshold) const {
    const auto* manager = ServiceContainer::Find<TaskManager>();
    return manager && manager->IsMainTaskCompletedBySortOrder(threshold);
}

TaskOf<bool> TaskDataService::AwaitSnapshot(double timeoutSeconds) {
    // A closed session ends the wait as well, or a logout would hold the caller until the
    // deadline. With a timeout of zero or less nothing is awaited and the present state is the
    // answer.
    const auto isDecided = [this] { return cache.IsLoaded() || !DataService::IsSessionOpen(); };
    if (timeoutSeconds > 0) co_await Until(isDecided, timeoutSeconds);
    co_return cache.IsLoaded();
}

}  // namespace MainGame
