#include "MainGame/Map/StageDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Bag/BagDataService.h"
#include "MainGame/Core/Failures.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

StageDataService& StageDataService::Current() {
    return Application::Current().Service<StageDataService>();
}

StageDataService::StageDataService()
    : CachedDataService("StageDataService", StageDataCache::Current(), {}),
      advanceSlot(*this, {.busyText = "", .reconcile = [this] { return ReconcileBelongingsAnd(*this); }}) {
    OnInvalidated(DomainId::Stage, "关卡域", "触发权威对账", [this] { RefreshFromServer(); });
    On(&StageDataService::OnStageLevelCompleted);
}

TaskOf<bool> StageDataService::FetchAuthority() {
    const auto progress =
        co_await Ask("创建 API Hub 失败（保留旧缓存）: ", [](auto& hub) { return hub.stage.GetStageProgress(); });
    if (!Received(progress, "获取关卡进度失败（保留旧缓存）: ")) co_return false;
    cache.Replace(*progress.data);
    Log::Info("{}关卡进度写入缓存: level={}, tables={}", LogPrefix, progress.data->currentLevel,
              progress.data->availableTables);
    co_return true;
}

void StageDataService::OnStageLevelCompleted(const StageLevelCompletedFact& fact) {
    const auto told = [](std::optional<int32_t> level) { return level ? std::to_string(*level) : "<none>"; };
    Log::Info("{}收到关卡完成事实（completed={}, new={}），触发权威对账", LogPrefix, told(fact.completedLevel),
              told(fact.newLevel));
    RefreshFromServer();
}

// ---- The next step

Command<AdvanceStageResultModel> StageDataService::Advance() {
    if (advanceSlot.IsBusy()) Log::Info("{}推进请求在途，忽略重复点击。", LogPrefix);
    return ToastingFailure(*this, advanceSlot.Run(SendAdvance()));
}

CommandTask<AdvanceStageResultModel> StageDataService::SendAdvance() {
    auto advanced = co_await Ask("推进创建 API Hub 失败: ", [](auto& hub) { return hub.stage.AdvanceStage(); });
    if (!Delivered(advanced, "")) {
        WordFailure(advanced);
        co_return advanced;
    }
    // The result does not tell how many tables a level has.
    const bool isNewLevel = !cache.Progress() || cache.Progress()->currentLevel != advanced.data->currentLevel;
    Supersede();
    cache.ApplyAdvance(*advanced.data);
    if (isNewLevel) StartFetch();
    AdvanceCompleted(advanced.data->balanceAfter);
    co_return advanced;
}

void StageDataService::WordFailure(ServerRequestContext& failure) const {
    std::string& text = failure.errorMessage;
    if (failure.errorCode == ServerErrorCode::Timeout) {
        Log::Warning("{}推进请求无响应。", LogPrefix);
        text = GetText("推进请求无响应");
    } else if (!HadNoConnection(failure)) {
        Log::Warning("{}推进失败: {}", LogPrefix, text);
        text = text.empty() ? GetText("推进失败") : Fill(GetText("推进失败: {{err}}"), {{"err", text}});
    }
}

void StageDataService::AdvanceCompleted(std::optional<double> balanceAfter) {
    if (balanceAfter >= 0) PublishFact(CoinBalanceChangedFact{.balanceAfter = balanceAfter});
}

}  // namespace MainGame
