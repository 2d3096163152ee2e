#pragma once
#include <array>
#include <deque>

#include "ReZazerove/PersistentServices.h"
#include "ReZazeroveUI/Avatars/AvatarCache.h"

namespace ReZazerove {

// Pictures of people from their addresses, three downloads at a time, the lowest priority number first.
//
//     AvatarLoader::Instance()->Load(row.avatarUrl, {this, &FriendRow::ShowFace}, 1);
//
// A picture that is cached comes at once. Each request is answered once, unless it is taken back or its listener ends.
class AvatarLoader : public Singleton<AvatarLoader> {
public:
    using Loaded = Delegate<void(const SpriteRef&)>;
    using Failed = Delegate<void(const std::string&)>;

    void Load(const std::string& url, Loaded onLoaded, int priority = 0, Failed onFailed = {});
    void ClearRequestByPriority(int priority);
    void RemoveRequestByUrl(const std::string& url, int priority);

    // Addresses come from other players, so what lies there may be anything.
    static constexpr size_t MostBytes = 4 << 20;
    static constexpr int MostPixels = 2048;  // a side
    static constexpr double MostSeconds = 30;

    AvatarCache avatarCache;
    DESCRIBE(AvatarLoader, Component)

private:
    struct AvatarLoadRequest {
        int priority;
        std::string url;
        Loaded onLoaded;
        Failed onFailed;
    };
    struct PropertiedTask {  // a download's place
        int priority = 0;
        std::string url;  // none: free
        TaskHandle loadTask;
    };
    void UpdateRequestQueue();
    Task LoadImageFromRequest(AvatarLoadRequest request, size_t place);
    void StopLoads(int priority, const std::string* url);

    std::map<int, std::deque<AvatarLoadRequest>> loadQueues;
    std::array<PropertiedTask, 3> loadTasks;
};

}  // namespace ReZazerove
