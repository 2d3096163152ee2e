/*
 * Keeps the worn outfit in step with the server and has its figure or film loaded ahead of need.
 * FetchAuthority fills the cache from the server's answer, while ChangeFashion runs SendChange,
 * which touches the cache only after the server has agreed. Either way Preload follows, and it
 * gives up quietly when the cache, the wearer or a name is lacking. The handle of the video
 * catalogue is shared by these preloads until Forget lets it go.
 */
#include "MainGame/Fashion/FashionDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Core/Assets/FashionVideosSO.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Fashion/FashionConfigService.h"
#include "MainGame/Profile/UserDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "assets/Catalog.h"
#include "core/Application.h"
#include "core/Log.h"

namespace MainGame {

FashionDataService& FashionDataService::Current() {
    return Application::Current().Service<FashionDataService>();
}

FashionDataService::FashionDataService() : CachedDataService("FashionDataService", FashionDataCache::Current(), {}) {}

void FashionDataService::Forget() {
    cache.Clear();
    // The loaded assets are released first, while the catalogue can still be reached through its
    // handle.
    if (const auto videos = AssetHandle<FashionVideosSO>(fashionVideosHandle).Result()) videos->ReleaseAll();
    fashionVideosHandle.Release();
}

TaskOf<bool> FashionDataService::FetchAuthority() {
    auto worn = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.fashion.GetFashionCurrent(); });
    if (!Received(worn, "获取当前时装失败: ")) co_return false;
    Log::Info("{}服务端返回当前时装: playerId={}, fashionId={}, fashionName={}, wornAt={}", LogPrefix,
              worn.data->playerId, worn.data->fashionId, worn.data->fashionName, worn.data->wornAt);
    // The record is moved away here, so the log line above has to read it first.
    cache.Apply(std::move(*worn.data));
    co_return true;
}

Command<FashionChangeResultModel> FashionDataService::ChangeFashion(int32_t fashionId) {
    const auto change = changes.Run(SendChange(fashionId));
    Tell(change, {});
    return change;
}

CommandTask<FashionChangeResultModel> FashionDataService::SendChange(int32_t fashionId) {
    auto changed = co_await AskUntilKnown(
        "更换时装创建 API Hub 失败: ", [=](auto& hub) { return hub.fashion.ChangeFashion(fashionId); },
        {.twice = Twice::IsAnswered, .rememberedSeconds = IfLost::Always, .refetch = [this] { return Reconcile(); }});
    if (!changed) {
        // A missing reason is filled in before the log line and the caller read it.
        if (changed.errorMessage.empty()) changed.errorMessage = GetText("更换时装失败");
        Log::Warning("{}更换时装失败: {}", LogPrefix, changed.errorMessage);
        co_return changed;
    }
    // An agreement may come without a record. One is then built from the requested id, so that the
    // code below and the callers can read data after a success.
    if (!changed.data) changed.data = {.fashionId = fashionId};
    const FashionChangeResultModel& result = *changed.data;
    Log::Info("{}服务端返回更换时装结果: playerId={}, fashionId={}, wornAt={}", LogPrefix, result.playerId,
              result.fashionId, result.wornAt);
    Supersede();
    // Has to come before the preload, which stops at once if the cache is not loaded and takes the
    // id from it.
    cache.ApplyChange(result.fashionId, result.wornAt);
    PreloadCurrentFashion();
    co_return changed;
}

// ---- Having it at hand

Task FashionDataService::Preload() {
    const UserDataService& user = UserDataService::Current();
    const auto hasWearer = [&] { return user.HasData() && !user.Profile()->IdentityCode.empty(); };
    if (!cache.IsLoaded() || !hasWearer()) co_return;
    co_await FashionConfigService::Current().WaitLoaded();
    const std::optional<FashionConfigInfo> outfit =
        FashionConfigService::Current().TryGetFashionInfo(*cache.CurrentFashionId(), user.ResolveCurrentGender());
    // The profile may have gone while the table was loading, so it is tested again before it is
    // dereferenced.
    if (!outfit || !hasWearer()) co_return;

    const UserData& wearer = *user.Profile();
    // The figure wins if its cell is set at all, even if it names nothing for this wearer; the
    // film is not tried then. There is no random fallback here, so an outfit reserved for others
    // preloads nothing. The name is settled before the next wait, after which the profile is not
    // read again.
    const std::string name = outfit->HasSkeletal() ? outfit->GetSkeletalName(wearer.IdentityCode, wearer.Phone)
                                                   : outfit->GetVideoName(wearer.IdentityCode, wearer.Phone);
    if (name.empty()) co_return;
    const auto videos = co_await EnsureFashionVideosSO();
    if (!videos) co_return;
    const auto warn = [this](std::string line) -> FashionVideosSO::OnError {
        return {this, [=, this](const std::string& error) { Log::Warning("{}{}{}", LogPrefix, line, error); }};
    };
    if (outfit->HasSkeletal())
        videos->LoadSkeletalPrefab(name, {}, warn("预载当前时装骨骼动画失败: "));
    else
        videos->LoadVideoClip(name, {}, warn("预载当前时装视频失败: "));
}

TaskOf<std::shared_ptr<FashionVideosSO>> FashionDataService::EnsureFashionVideosSO() {
    // Read before the assignment makes the handle valid. Later callers wait on the same load and
    // get the same result, and only the first one logs a failure.
    const bool isFirst = !fashionVideosHandle.Valid();
    if (isFirst)
        fashionVideosHandle = Application::Current().Service<Catalog>().Load<FashionVideosSO>(FashionVideosSO::Address);
    const AssetHandle<FashionVideosSO> handle(fashionVideosHandle);
    co_await handle.Wait();
    if (isFirst && !handle.Result())
        Log::Warning("{}FashionVideosSO 加载失败: address={}, status={}", LogPrefix, FashionVideosSO::Address,
                     EnumName(handle.Status()));
    co_return handle.Result();
}

}  // namespace MainGame
