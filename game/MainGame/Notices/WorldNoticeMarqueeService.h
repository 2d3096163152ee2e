#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "MainGame/Core/Assets/InstanceLoader.h"
#include "MainGame/Notices/WorldNoticeData.h"
#include "core/OwnTask.h"
#include "motion/Tween.h"

namespace engine {
class CanvasGroup;
}

namespace MainGame {

class MarqueeAnchor;
class MarqueeItemView;

// Shows the server's notices and the logins of notable players one after another, as a banner above the pages. It
// begins when the main scene is ready, and waits out of sight while a window is open.
class WorldNoticeMarqueeService : public Object {
public:
    static constexpr const char* LayerName = "MarqueeLayer";
    static constexpr int LayerSortingOrder = 10;

    static WorldNoticeMarqueeService& Current();

    void Initialize();  // may be called again
    void NotifyMainSceneReady();
    void Dispose();  // at logout; it goes on collecting for the next main scene

    void RegisterAnchor(MarqueeAnchor& anchor);
    void UnregisterAnchor(MarqueeAnchor& anchor);

private:
    // A notice and its banner, which may still be loading.
    struct Slot {
        WorldNoticeData data;
        MarqueeTicket ticket;
        Ref<MarqueeItemView> view;
    };
    using Place = std::optional<Slot>;

    void EnsureLayer();
    void OnSystemNotice(const WorldNoticeFact& fact);
    void OnLoginNotice(const LoginNoticeModel& notice);
    void Enqueue(WorldNoticeData notice);

    void TryAdvance();
    Task Play();
    TaskOf<bool> LoadNext();
    TaskOf<bool> Load();
    bool Prepare(const MarqueeTicket& ticket);
    void Dismiss();
    static void Release(Place& place);

    void Update();
    template <class Visit>
    void ForEachView(const Visit& visit) const;
    void UpdateSuppression();
    void Suppress();
    void Resume();
    void OnLayerShown();
    Tween FadeLayer(float alpha);
    MarqueeAnchor* PickAnchor() const;
    void ApplyFollowTo(MarqueeItemView& view) const;

    std::shared_ptr<const WorldNoticeMarqueeConfigSO> cfg;
    WorldNoticeMarqueeAssetLoader loader;
    Ref<CanvasGroup> layer;
    std::vector<Ref<MarqueeAnchor>> anchors;
    WorldNoticeQueue queue;

    Place pending, current, outgoing;  // the way of each notice
    bool mainSceneReady = false;

    bool isBlocked = false;                         // by a window
    double blockedSince = 0;                        // or clear since, in unscaled time
    enum class Sight { Shown, Hidden, Returning };  // Hidden once it has been blocked for long enough
    Sight sight = Sight::Shown;
    Tween layerFade;
    OwnTask playing;
};

}  // namespace MainGame
