/*
 * Runs the steps between a login and the main scene in the order of the table below, one at a
 * time, as a single task on the runner. A step hands back an error text: an empty one lets the
 * next step begin, the first other one ends the run with PreloadFailedSignal. The profile from the
 * first step stays in the flow, decides whether the player is new, and leaves with
 * PreloadCompletedSignal. A failed bag request or live connection does not stop the run.
 */
#include "MainGame/Session/MainGamePreloadFlow.h"

#include <iterator>

#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Profile/UserDataService.h"
#include "MainGame/Session/SessionBootstrap.h"
#include "MainGame/Settings/LanguageReport.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazerove/Tools/LogWords.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/LongConnectionService.h"
#include "core/Component.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {

// Never empty, which would read as a success.
static std::string ReasonOf(const ServerRequestContext& failure) {
    return failure.errorMessage.empty() ? GetText("未知错误") : failure.errorMessage;
}

// Both texts go through GetText before a signal carries them; the log of a failure has `name`
// untranslated.
struct MainGamePreloadFlow::StepInfo {
    const char* label;  // while it runs
    const char* name;   // when it has failed
    Step (MainGamePreloadFlow::*run)();
};
// The order counts. InitializeDomains asks UserDataService whether the player has a character, so
// the profile must be stored before it. The connection begins last, when the domains already
// listen.
const MainGamePreloadFlow::StepInfo MainGamePreloadFlow::Steps[] = {
    {"正在拉取玩家资料...", "拉取玩家资料", &MainGamePreloadFlow::FetchProfile},
    {"正在拉取身份配置...", "拉取身份配置", &MainGamePreloadFlow::FetchIdentityConfig},
    {"正在拉取背包...", "拉取背包", &MainGamePreloadFlow::FetchInventory},
    {"初始化数据域订阅...", "初始化数据域订阅", &MainGamePreloadFlow::InitializeDomains},
    {"正在建立实时连接...", "建立实时连接", &MainGamePreloadFlow::AttachLongConnection},
};

void MainGamePreloadFlow::Run() {
    if (running.Running()) return Log::Warning("[MainGamePreloadFlow] 已在运行中，忽略本次 Run() 调用");
    running = runner->Start(RunSteps());
}

Task MainGamePreloadFlow::RunSteps() {
    constexpr int total = std::size(Steps);
    // A run after a failed one must not start with the profile of the last.
    profile = {};
    SessionGeneration::Bump();
    for (int done = 0; done < total;) {
        const StepInfo& step = Steps[done];
        const std::string label = GetText(step.label);
        Log::Info("[MainGamePreloadFlow] step {}/{}: {}", done + 1, total, label);
        // Two signals go out for a step, before and after it, both with its label. With five steps
        // the ratios are 0, 0.2, 0.2, 0.4 and so on up to 1; the signal after the loop repeats 1
        // under the closing label.
        SignalBus::Publish(PreloadProgressSignal(static_cast<float>(done) / total, label, done, total));
        const std::string error = co_await (this->*step.run)();
        // Counted before the error is looked at: when the second step fails, 0.4 is still
        // reported, and then the failure.
        ++done;
        SignalBus::Publish(PreloadProgressSignal(static_cast<float>(done) / total, label, done, total));
        if (error.empty()) continue;
        Log::Error("[MainGamePreloadFlow] step 失败: stage={}, error={}", step.name, error);
        // Given up before the signal, so that a listener may call Run() from its handler without
        // being turned away.
        running = {};
        SignalBus::Publish(PreloadFailedSignal{GetText(step.name), error});
        co_return;
    }
    const bool isNewUser = IsBlank(profile.identityCode);
    Log::Info("[MainGamePreloadFlow] 全部 step 完成，isNewUser={}", TrueOrFalse(isNewUser));
    running = {};
    KeepServerInLanguage(profile.language);
    SignalBus::Publish(PreloadProgressSignal(1, GetText("加载完成"), total, total));
    SignalBus::Publish(PreloadCompletedSignal{profile, isNewUser});
}

MainGamePreloadFlow::Step MainGamePreloadFlow::FetchProfile() {
    const auto answer = co_await GameServerApiHub::CreateFromContainer().user.GetProfile();
    if (!answer) co_return ReasonOf(answer);
    // An answer that succeeded but carries no profile fails the step too.
    if (!answer.data) co_return "服务端未返回 profile";
    profile = *answer.data;
    Log::Info("[MainGamePreloadFlow] profile 拉取成功: playerId={}, identityCode={}, nickname={}", profile.playerId,
              profile.identityCode.empty() ? "<null>" : profile.identityCode, profile.nickname);
    UserDataService::Current().SetFromProfile(profile);
    co_return std::string();
}

MainGamePreloadFlow::Step MainGamePreloadFlow::FetchIdentityConfig() {
    const auto answer = co_await GameServerApiHub::CreateFromContainer().user.GetIdentityConfig();
    if (!answer) co_return ReasonOf(answer);
    // Missing data is an empty list here and no failure, unlike in FetchProfile().
    const auto entries = answer.data.value_or(std::vector<IdentityConfigEntry>());
    Log::Info("[MainGamePreloadFlow] identity_config 拉取成功: groups={}", entries.size());
    UserDataService::Current().SetIdentityConfig(entries);
    co_return std::string();
}

// Without it the game goes on: the next step asks again.
MainGamePreloadFlow::Step MainGamePreloadFlow::FetchInventory() {
    auto answer = co_await GameServerApiHub::CreateFromContainer().inventory.GetInventory();
    if (!answer) Log::Warning("[MainGamePreloadFlow] 背包拉取失败（不致命）: {}", answer.errorMessage);
    // Counted before the list is moved away. After a failed request the bag service is not touched
    // at all.
    Log::Info("[MainGamePreloadFlow] inventory 拉取完成: itemCount={}", answer.data ? answer.data->size() : 0);
    if (answer && answer.data) BagDataService::Current().ApplyPreloaded(std::move(*answer.data));
    co_return std::string();
}

MainGamePreloadFlow::Step MainGamePreloadFlow::InitializeDomains() {
    // True also when an earlier call has done the work. Which step failed stands in the log; the
    // player gets one general text.
    if (SessionBootstrap::Current().InitializeDomains()) co_return std::string();
    co_return GetText("数据域关键步骤失败（详见日志），预加载中止");
}

// Only begins to connect.
MainGamePreloadFlow::Step MainGamePreloadFlow::AttachLongConnection() {
    try {
        if (auto* connection = ServiceContainer::Find<LongConnectionService>()) {
            connection->Connect();
            Log::Info("[MainGamePreloadFlow] 长连接 Connect 已触发（推送分发器由 MainGameLongConnectionHost 持有）");
        } else {
            Log::Warning("[MainGamePreloadFlow] longConnection 为空，跳过长连接启动");
        }
    } catch (const std::exception& error) {
        Log::Warning("[MainGamePreloadFlow] 长连接启动失败（不致命）: {}", error.what());
    }
    co_return std::string();
}

}  // namespace MainGame
