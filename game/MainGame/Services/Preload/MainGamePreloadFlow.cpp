/*
 * Runs the rows of a table one after another in a coroutine and publishes how far it has come.
 * Each step answers with an error text, where empty means success, and the first that fails ends
 * the run with a PreloadFailedSignal. When all have passed, PreloadCompletedSignal carries the
 * profile that the steps have filled in.
 */
#include "MainGame/Services/Preload/MainGamePreloadFlow.h"

#include <iterator>

#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "core/Component.h"
#include "core/Log.h"
#include "core/Unicode.h"

namespace MainGame {

struct MainGamePreloadFlow::StepInfo {
    const char* label;  // while it runs
    const char* name;   // when it has failed
    Step (MainGamePreloadFlow::*run)();
};
// A further step needs only a row here, as the total and the fractions follow from the size of the
// table.
const MainGamePreloadFlow::StepInfo MainGamePreloadFlow::Steps[] = {
    {"正在拉取玩家资料...", "拉取玩家资料", &MainGamePreloadFlow::FetchProfile},
};

void MainGamePreloadFlow::Run() {
    if (running.Running()) return Log::Warning("[MainGamePreloadFlow] 已在运行中，忽略本次 Run() 调用");
    running = runner->Start(RunSteps());
}

Task MainGamePreloadFlow::RunSteps() {
    constexpr int total = std::size(Steps);
    profile = {};
    for (int done = 0; done < total;) {
        const StepInfo& step = Steps[done];
        const std::string label = GetText(step.label);
        Log::Info("[MainGamePreloadFlow] step {}/{}: {}", done + 1, total, step.name);
        // Said before and after each step: one step gives 0 and 1, two would give 0, 0.5, 0.5 and
        // 1.
        SignalBus::Publish(PreloadProgressSignal(static_cast<float>(done) / total, label, done, total));
        const std::string error = co_await (this->*step.run)();
        ++done;
        SignalBus::Publish(PreloadProgressSignal(static_cast<float>(done) / total, label, done, total));
        if (error.empty()) continue;
        Log::Error("[MainGamePreloadFlow] step 失败: stage={}, error={}", step.name, error);
        // Cleared before the signal, so that a subscriber who calls Run() at once is not turned
        // away as already running.
        running = {};
        SignalBus::Publish(PreloadFailedSignal{GetText(step.name), error});
        co_return;
    }
    const bool isNewUser = IsBlank(profile.identityCode);
    Log::Info("[MainGamePreloadFlow] 全部 step 完成，isNewUser={}", isNewUser);
    running = {};
    SignalBus::Publish(PreloadProgressSignal(1, GetText("加载完成"), total, total));
    SignalBus::Publish(PreloadCompletedSignal{profile, isNewUser});
}

MainGamePreloadFlow::Step MainGamePreloadFlow::FetchProfile() {
    const auto answer = co_await GameServerApiHub::CreateFromContainer().user.GetProfile();
    if (!answer) co_return answer.errorMessage;
    if (!answer.data) co_return "服务端未返回 profile";
    profile = *answer.data;
    Log::Info("[MainGamePreloadFlow] profile 拉取成功: playerId={}, identityCode={}", profile.playerId,
              profile.identityCode.empty() ? "<null>" : profile.identityCode);
    co_return std::string();
}

}  // namespace MainGame
