/*
 * Fetches which training videos have been watched and rebuilds the archive's library from that.
 * FetchAuthority needs two things in turn, the server's list and the loaded local catalog, and
 * replaces the cached topics when it has both. A settled training reports a change through
 * NotifyMutation.
 */
#include "MainGame/Archive/ArchivesDataService.h"

#include "GameServerApi/GameServerApiHub.h"
#include "MainGame/Training/TrainVideoCatalogService.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Format.h"

namespace MainGame {

ArchivesDataService& ArchivesDataService::Current() {
    return Application::Current().Service<ArchivesDataService>();
}

ArchivesDataService::ArchivesDataService()
    : CachedDataService("ArchivesDataService", ArchivesDataCache::Current(),
                        {.staleSeconds = 120, .failureText = "获取培训视频失败"}) {
    On<TrainingSettledFact>([this](auto&) { NotifyMutation(); });
}

TaskOf<bool> ArchivesDataService::FetchAuthority() {
    const auto videos = co_await Ask("创建 API Hub 失败: ", [](auto& hub) { return hub.friends.GetTrainingVideos(); });
    bool canBuild = Received(videos, "获取培训视频库失败: ");
    if (canBuild) {
        canBuild = co_await WaitForVideoCatalog();
        if (!canBuild)
            Log::Error(
                "{}培训主题目录始终未就绪（TrainVideos.xml 的 TrainTopics / StoryTriggerData 节点），"
                "本次不重建话题缓存，请检查配置表与导出产物",
                LogPrefix);
    }
    // Either failure leaves before ReplaceAll, so the topics of the last good fetch stay as they
    // are.
    if (!canBuild) co_return false;
    const std::map<int32_t, bool> watched = WatchedByVideoId(*videos.data);
    cache.ReplaceAll(watched);
    Log::Info(Format("{0}培训视频库对账完成: 服务端状态 {1} 条，话题 {2} 个（hadCache={3}）", LogPrefix, watched.size(),
                     cache.Topics().size(), cache.IsLoaded()));
    co_return true;
}

TaskOf<bool> WaitForVideoCatalog() {
    // The second try comes one frame after the first has failed, and its result is final: on false
    // the caller must not build a library.
    if (co_await TrainVideoCatalogService::Current().WaitLoaded()) co_return true;
    co_await NextFrame();
    co_return co_await TrainVideoCatalogService::Current().WaitLoaded();
}

}  // namespace MainGame
