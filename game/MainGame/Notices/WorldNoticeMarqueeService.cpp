/*
 * Collects login and system notices in a priority queue and plays them one by one as banners on a
 * layer of their own. A notice moves from the queue to `pending`, where its banner loads, then to
 * `current`, where it enters and scrolls, and then to `outgoing`, where it fades away. A single
 * task drives these moves, and TryAdvance starts it once the scene, the layer and a notice are
 * there. Meanwhile Update watches for open windows and keeps the banners at their anchor. Both
 * sides meet in `sight`: the task goes on to its next step only while that is Shown.
 */
#include "MainGame/Notices/WorldNoticeMarqueeService.h"

#include "MainGame/Notices/LoginNoticeService.h"
#include "MainGame/Notices/MarqueeViews.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "ReZazerove/Answer.h"
#include "ReZazerove/ConfigRegistry.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ServerConnection/Pushes/DomainFacts.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"
#include "ui/Interface.h"
#include "ui/Motion.h"

// One task plays the queue empty. It waits for loads and for the banners' tweens, so pausing those pauses it.

namespace MainGame {

WorldNoticeMarqueeService& WorldNoticeMarqueeService::Current() {
    return Application::Current().Service<WorldNoticeMarqueeService>();
}

// Without the configuration nothing is subscribed, which is why the handlers below use `cfg`
// without a check.
void WorldNoticeMarqueeService::Initialize() {
    cfg = ConfigRegistry::Get<WorldNoticeMarqueeConfigSO>(WorldNoticeMarqueeConfigSO::ResourcesPath);
    if (!cfg)
        return Log::Warning("[WorldNoticeMarquee] 配置缺失（Resources/Config/WorldNoticeMarqueeConfig），跑马灯不工作");
    RankLevelConfig::Current().EnsureLoaded();  // for the titles of ranks
    LoginNoticeService::Current().OnNotice.AddOnce({this, &WorldNoticeMarqueeService::OnLoginNotice});
    SignalBus::Subscribe(this, &WorldNoticeMarqueeService::OnSystemNotice);
    Application::Current().phases.timers.AddOnce({this, &WorldNoticeMarqueeService::Update});
    UIManager::WhenReady({this, &WorldNoticeMarqueeService::EnsureLayer});
}

void WorldNoticeMarqueeService::EnsureLayer() {
    if (layer || !UIManager::Instance()) return;
    layer = &UIManager::Instance()->EnsurePersistentLayer(LayerName, LayerSortingOrder).GetOrAdd<CanvasGroup>();
    // The layer lies above the pages, so it must let touches through to them.
    layer->takesHits = false;
    Log::Info("[WorldNoticeMarquee] 常驻 MarqueeLayer 已就绪");
    // Notices may have queued up before there was a layer to show them on.
    TryAdvance();
}

void WorldNoticeMarqueeService::NotifyMainSceneReady() {
    if (!First(mainSceneReady)) return;
    Log::Info("[WorldNoticeMarquee] 主场景就绪，跑马灯解禁");
    TryAdvance();
}

void WorldNoticeMarqueeService::Dispose() {
    // The task goes first, because it works on the places that are released next. The
    // subscriptions stay, so notices go on queueing, but none plays until NotifyMainSceneReady is
    // called again.
    playing.Stop();
    queue.Clear();
    for (Place* place : {&pending, &current, &outgoing}) Release(*place);
    layerFade.Kill();
    if (layer) layer->SetAlpha(1);
    mainSceneReady = isBlocked = false;
    sight = Sight::Shown;
}

// ---- What comes in

void WorldNoticeMarqueeService::OnSystemNotice(const WorldNoticeFact& fact) {
    // One of the two is enough; a notice with neither would be an empty banner.
    if (IsBlank(fact.title) && IsBlank(fact.content)) return;
    WorldNoticeData notice = WorldNoticeData::FromWorldNotice(fact, cfg->Lifespan(WorldNoticeTypes::System));
    notice.Priority = cfg->DefaultPriority(WorldNoticeTypes::System);
    Enqueue(std::move(notice));
}

void WorldNoticeMarqueeService::OnLoginNotice(const LoginNoticeModel& notice) {
    Enqueue(WorldNoticeData::FromLoginNotice(notice, cfg->Lifespan(notice.NoticeType)));
}

void WorldNoticeMarqueeService::Enqueue(WorldNoticeData notice) {
    queue.Enqueue(std::move(notice), *cfg);
    TryAdvance();
}

// ---- Playing

void WorldNoticeMarqueeService::TryAdvance() {
    // Whatever can make one of these conditions true has to call this afterwards, as Enqueue,
    // EnsureLayer, NotifyMainSceneReady and OnLayerShown do. While the task runs the call does
    // nothing, since the task looks into the queue itself.
    if (mainSceneReady && layer && sight == Sight::Shown && !queue.IsEmpty() && !playing.Running())
        playing = Application::Current().Start(Play());
}

Task WorldNoticeMarqueeService::Play() {
    const auto shown = [this] { return sight == Sight::Shown; };
    do {
        // The next banner loads while the present one is still in view, so the old one leaves just
        // when its successor is ready to enter.
        while (co_await LoadNext()) {
            co_await Until(shown);
            // Loading and waiting behind a window take time, so the age is checked again. LoadNext
            // releases the expired one on its next round.
            if (pending->data.IsExpired()) continue;
            Dismiss();
            current = std::exchange(pending, std::nullopt);
            co_await current->view->PlayEnter();
            co_await Until(shown);
            co_await current->view->PlayScroll();
            co_await Until(shown);
        }
        co_await Until(shown);
        Dismiss();
        // A notice that comes during the last exit finds the task still running and cannot start
        // another, so the queue is looked at once more after the exit.
        co_await Until([this] { return !outgoing && sight == Sight::Shown; });
    } while (!queue.IsEmpty());
}

// Into `pending`. What cannot be shown is passed over.
TaskOf<bool> WorldNoticeMarqueeService::LoadNext() {
    for (;;) {
        // Clears what the last round left behind: a banner that failed to load or a notice that
        // expired. After a successful round the place is already empty, as its slot has moved to
        // `current`.
        Release(pending);
        std::optional<WorldNoticeData> next = queue.TakeNext();
        if (!next) co_return false;
        pending = Slot{.data = std::move(*next)};
        if (co_await Load()) co_return true;
    }
}

TaskOf<bool> WorldNoticeMarqueeService::Load() {
    const auto* entry = cfg->GetEntry(pending->data.TypeKey);
    if (!entry) {
        Log::Warning("[WorldNoticeMarquee] 类型 '{}' 未配置有效预制体，跳过", pending->data.TypeKey);
        co_return false;
    }
    // Both callbacks answer the same question, so the wait ends on success and on failure alike.
    // Prepare works with the ticket it is handed and does not rely on `pending->ticket` being set
    // yet.
    const Answer<bool> loaded;
    pending->ticket = loader.InstantiateAsync(
        entry->prefabRef, layer->node, {this, [this, loaded](MarqueeTicket ticket) { loaded.Give(Prepare(ticket)); }},
        {this, [loaded] { loaded.Give(false); }});
    co_return co_await loaded;
}

// Before the banner is first drawn.
bool WorldNoticeMarqueeService::Prepare(const MarqueeTicket& ticket) {
    pending->view = ticket.Result()->Get<MarqueeItemView>();
    if (!pending->view) {
        Log::Warning("[WorldNoticeMarquee] 预制体缺少 MarqueeItemView，跳过");
        return false;
    }
    pending->view->Setup(pending->data.FormatText(cfg->templates), *cfg);
    // Update would place the banner only on its next run, so it gets its position here.
    ApplyFollowTo(*pending->view);
    return true;
}

// The present banner leaves, whether another one comes or not.
void WorldNoticeMarqueeService::Dismiss() {
    if (!current) return;
    // There is one place for a leaving banner; if an earlier one is still fading, it is cut short.
    Release(outgoing);
    outgoing = std::exchange(current, std::nullopt);
    outgoing->view->PlayExit().OnCompleted(this, [this] { Release(outgoing); });
}

void WorldNoticeMarqueeService::Release(Place& place) {
    if (!place) return;
    // The tweens end before the ticket gives the banner back. A slot that is still loading has no
    // view yet, and then disposing of the ticket is enough.
    if (place->view) place->view->KillAll();
    place->ticket.Dispose();
    place.reset();
}

// ---- Making way for windows

void WorldNoticeMarqueeService::Update() {
    if (!layer) return;
    UpdateSuppression();
    ForEachView([this](MarqueeItemView& view) { ApplyFollowTo(view); });
}

// Skips empty places and slots whose banner is still loading.
template <class Visit>
void WorldNoticeMarqueeService::ForEachView(const Visit& visit) const {
    for (const Place* place : {&pending, &current, &outgoing})
        if (*place && (*place)->view) visit(*(*place)->view);
}

void WorldNoticeMarqueeService::UpdateSuppression() {
    const UIManager* panels = UIManager::Instance();
    const bool blocked =
        panels && (panels->HasAnyActive(UILayerType::Global) || panels->HasAnyActive(UILayerType::Window));
    const double now = Now(Clock::Unscaled);
    // Each change starts the delay anew. With 0.2 seconds, a window that opens at 10.0 and closes
    // at 10.1 never hides the banner, while one that stays open hides it from 10.2 on.
    if (Changes(isBlocked, blocked)) blockedSince = now;
    const bool isHidden = sight == Sight::Hidden;
    if (isHidden == blocked || now - blockedSince < (blocked ? cfg->suppressDelaySeconds : cfg->resumeDelaySeconds))
        return;
    blocked ? Suppress() : Resume();
}

void WorldNoticeMarqueeService::Suppress() {
    sight = Sight::Hidden;
    ForEachView([](MarqueeItemView& view) { view.PauseContent(); });
    FadeLayer(0);
}

void WorldNoticeMarqueeService::Resume() {
    // Not yet Shown: the task keeps waiting until the layer has faded in, and OnLayerShown lets it
    // go on.
    sight = Sight::Returning;
    // If the banner outlived its notice behind the window, playing starts afresh. The task must
    // stop before its places are emptied, and the loaded successor goes back to the queue with its
    // old time stamp, so it still ages from its arrival.
    if (current && current->data.IsExpired()) {
        playing.Stop();
        if (pending) queue.PutBack(pending->data);
        for (Place* place : {&pending, &current, &outgoing}) Release(*place);
    }
    FadeLayer(1).OnCompleted(this, &WorldNoticeMarqueeService::OnLayerShown);
}

void WorldNoticeMarqueeService::OnLayerShown() {
    sight = Sight::Shown;
    ForEachView([](MarqueeItemView& view) { view.ResumeContent(); });
    TryAdvance();
}

Tween WorldNoticeMarqueeService::FadeLayer(float alpha) {
    // A fade that still runs would otherwise pull at the same alpha as the new one.
    layerFade.Kill();
    return layerFade = FadeTo(*layer, alpha, cfg->layerFadeSeconds);
}

// ---- Where it hangs

void WorldNoticeMarqueeService::RegisterAnchor(MarqueeAnchor& anchor) {
    if (std::ranges::count(anchors, Ref(&anchor)) == 0) anchors.emplace_back(&anchor);
}

void WorldNoticeMarqueeService::UnregisterAnchor(MarqueeAnchor& anchor) {
    std::erase(anchors, Ref(&anchor));
}

MarqueeAnchor* WorldNoticeMarqueeService::PickAnchor() const {
    MarqueeAnchor* best = nullptr;
    // Among equal priorities the one registered last wins: with 0, 5, 5 it is the second 5.
    // References that have become empty are passed over.
    for (const Ref<MarqueeAnchor>& anchor : anchors)
        if (anchor && (!best || anchor->priority >= best->priority)) best = anchor.Get();
    return best;
}

void WorldNoticeMarqueeService::ApplyFollowTo(MarqueeItemView& view) const {
    const Interface& ui = Application::Current().Service<Interface>();
    const MarqueeAnchor* anchor = PickAnchor();
    // Without an anchor the banner hangs at the top centre, below the covered strip: on a 1080 by
    // 1920 screen with 60 covered and a margin of 12 that is (540, 1848).
    glm::vec2 onScreen(ui.Screen().x / 2, ui.Screen().y - ui.Covered().top - cfg->topSafeMarginPx), inLayer;
    if (anchor) {
        const RectLayout& layout = anchor->node.Layout();
        // The offset is counted from the pivot: for a pivot of (0.5, 0.5) and a size of 400 by 80
        // it is (0, -40), the middle of the lower edge.
        onScreen = ui.ToScreen(anchor->node, (glm::vec2(0.5f, 0) - layout.pivot) * anchor->node.Size());
    }
    if (ui.ToLocal(layer->node, onScreen, inLayer)) view.ApplyFollow(inLayer, anchor ? anchor->node.Size().x : 0);
}

}  // namespace MainGame
