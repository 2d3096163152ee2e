/*
 * Turns picture addresses into sprites through queues sorted by priority and three download
 * places. Load queues a request, and UpdateRequestQueue hands waiting requests to free places or
 * answers them from the cache. A download is fetched, decoded on a worker, cached and reported,
 * and then the queue is looked at again. Listeners may call back into the loader at any of these
 * answers, so queues and places are brought up to date before a listener runs.
 */
#include "ReZazeroveUI/Avatars/AvatarLoader.h"

#include "core/Log.h"
#include "core/WorkerPool.h"
#include "graphics/Texture.h"
#include "net/Network.h"

namespace ReZazerove {

namespace {
struct Decoded {
    Bitmap bitmap;
    std::string error;
};

// Off the main thread: a large picture takes longer than a frame.
TaskOf<Decoded> Decode(std::string file) {
    // The bytes are moved into the job, which therefore owns them for as long as it runs.
    return Application::Current().Service<WorkerPool>().Compute([file = std::move(file)] {
        Decoded result;
        if (!TryDecodeBitmap(file, result.bitmap, result.error, AvatarLoader::MostPixels)) result.bitmap = {};
        return result;
    });
}

// The uv range from 0 to 1 covers the whole texture.
SpriteRef WholeOf(const Bitmap& bitmap) {
    Sprite sprite;
    sprite.texture = Texture::FromBitmap(bitmap);
    sprite.uv = {{0, 0}, {1, 1}};
    sprite.size = bitmap.size;
    return std::make_shared<const Sprite>(std::move(sprite));
}
}  // namespace

void AvatarLoader::Load(const std::string& url, Loaded onLoaded, int priority, Failed onFailed) {
    // An empty address must not be queued, because an empty url marks a free place.
    if (url.empty()) return onFailed("URL为空");
    loadQueues[priority].push_back({priority, url, std::move(onLoaded), std::move(onFailed)});
    UpdateRequestQueue();
}

void AvatarLoader::UpdateRequestQueue() {
    for (size_t place = 0; place < loadTasks.size(); ++place) {
        // A cached answer leaves the place free, so the loop offers the same place to the next
        // request until a download takes it.
        while (loadTasks[place].url.empty()) {
            // Empty queues are dropped on each round, since the last pop or a listener may have
            // emptied one. What then comes first has a request and the lowest number.
            std::erase_if(loadQueues, [](const auto& queue) { return queue.second.empty(); });
            if (loadQueues.empty()) return;
            auto& queue = loadQueues.begin()->second;
            // The request leaves the queue before its listener is called, as the listener may
            // clear or extend the queues.
            AvatarLoadRequest request = std::move(queue.front());
            queue.pop_front();
            if (const SpriteRef known = avatarCache.GetCache(request.url, request.priority)) {
                Log::Info("头像缓存命中: {}", request.url);
                try {
                    request.onLoaded(known);
                } catch (const std::exception& error) {
                    Log::Error("加载头像异常: {}", error.what());
                }
                continue;
            }
            PropertiedTask& task = loadTasks[place];
            task.priority = request.priority;
            // The url is copied before the request is moved into the coroutine, and it marks the
            // place as taken.
            task.url = request.url;
            task.loadTask = Start(LoadImageFromRequest(std::move(request), place));
        }
    }
}

Task AvatarLoader::LoadImageFromRequest(AvatarLoadRequest request, size_t place) {
    Log::Info("开始加载头像: {}", request.url);
    try {
        HttpAnswer answer =
            co_await Fetch({.url = request.url, .totalSeconds = MostSeconds, .maxBytes = MostBytes, .redirects = 3});
        Decoded picture{.bitmap = {}, .error = answer.error};
        if (answer.outcome == HttpOutcome::Success) picture = co_await Decode(std::move(answer.body));
        // Once the place is empty, a listener that clears its own priority does not stop this
        // coroutine, which still has to reach the last line.
        loadTasks[place] = {};  // listeners may fill it at once
        if (picture.error.empty()) {
            Log::Info("加载头像成功: {}", request.url);
            const SpriteRef avatar = WholeOf(picture.bitmap);
            avatarCache.Add(request.url, avatar, request.priority);
            request.onLoaded(avatar);
        } else {
            Log::Error("加载头像失败: {}", picture.error);
            request.onFailed(picture.error);
        }
    } catch (const std::exception& error) {
        // A listener that throws ends up here after its place was freed, so the queue still moves
        // on.
        Log::Error("加载头像异常: {}", error.what());
    }
    UpdateRequestQueue();
}

// ---- Taken back

void AvatarLoader::ClearRequestByPriority(int priority) {
    // The queue goes first, otherwise the update at the end of StopLoads would start the very
    // requests being withdrawn.
    loadQueues.erase(priority);
    StopLoads(priority, nullptr);
}

void AvatarLoader::RemoveRequestByUrl(const std::string& url, int priority) {
    if (const auto queue = loadQueues.find(priority); queue != loadQueues.end())
        std::erase_if(queue->second, [&](const AvatarLoadRequest& request) { return request.url == url; });
    StopLoads(priority, &url);
}

void AvatarLoader::StopLoads(int priority, const std::string* url) {
    for (PropertiedTask& task : loadTasks) {
        // Without a url, every running download of that priority matches.
        if (task.url.empty() || task.priority != priority || (url && task.url != *url)) continue;
        // The place is emptied before the task is stopped, so it is already free while Stop runs.
        std::exchange(task, {}).loadTask.Stop();
    }
    UpdateRequestQueue();
}

}  // namespace ReZazerove
