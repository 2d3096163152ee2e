/*
 * Plays requested stories one at a time, in batches. Request puts a story into pending and starts
 * Drain when none is running; Drain gathers a frame's requests, lets EvaluateOne judge them side
 * by side, sorts those that passed and hands each to PlayOne. The set queued holds each id from
 * Request until Conclude, which is where a request leaves the queue and its last listener is
 * called.
 */
#include "MainGame/Story/StoryTriggerQueue.h"

#include <algorithm>

#include "MainGame/Guides/Chains/OnboardingProgressCache.h"
#include "MainGame/Story/Playback/IStoryPlaybackController.h"
#include "MainGame/Story/Playback/StorySessionCleanup.h"
#include "MainGame/Story/StoryProgressCoordinator.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Attention/Attention.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"

namespace MainGame {
namespace {

constexpr double LongestWaitForProgress = 10;  // seconds

// Until then every story would pass for new.
bool IsProgressKnown() {
    return OnboardingProgressCache::Current().Progress.has_value();
}

bool IsPlayed(const StoryRequest& request) {
    return StoryProgressCoordinator::Current().HasPlayedOrCompleted(request.storyId);
}

bool NobodyReads() {
    return !StorySessionCleanup::IsHeldByLivePlayer(ServiceContainer::Find<IStoryModule>());
}

}  // namespace

StoryTriggerQueue& StoryTriggerQueue::Current() {
    return Application::Current().Service<StoryTriggerQueue>();
}

// With draining back at false, the next Request starts a Drain of its own.
void StoryTriggerQueue::Forget() {
    pending.clear();
    queued.clear();
    draining = false;
}

void StoryTriggerQueue::Request(StoryRequest request) {
    if (request.storyId.empty()) return Log::Warning("[StoryTriggerQueue] 请求 storyId 为空，跳过");
    if (!request.evaluateGate)
        return Log::Warning("[StoryTriggerQueue] 请求 '{}' 缺少 evaluateGate，跳过", request.storyId);
    if (!IsSessionOpen()) return request.onDropped();
    // The id stays in queued through gate, sorting and playing, not just while the request is in
    // pending, so a repeat is turned away at each of these stages.
    if (!queued.insert(request.storyId).second) return;
    pending.push_back(std::move(request));
    if (First(draining)) Start(Drain());
}

Task StoryTriggerQueue::Drain() {
    while (!pending.empty()) {
        // Waiting for the end of the frame lets requests made later in the same frame join this
        // batch and be sorted with it.
        co_await EndOfFrame();
        const auto eligible = std::make_shared<Requests>();
        std::vector<TaskHandle> gates;
        // The exchange empties pending first, so whatever is requested from here on makes the next
        // round of the loop.
        for (StoryRequest& request : std::exchange(pending, {}))
            gates.push_back(Start(EvaluateOne(std::move(request), eligible)));
        // All gates are running before the first is awaited, so the batch waits as long as its
        // slowest gate, not for their sum.
        for (const TaskHandle& gate : gates) co_await gate;

        // Tier 0 with priority 70 comes before tier 1 with priority 5. Equal ones keep the order
        // in which their gates passed.
        std::ranges::stable_sort(*eligible, {}, [](const StoryRequest& it) { return std::pair(it.tier, it.priority); });
        for (const StoryRequest& request : *eligible) {
            const bool ended = co_await OrEmpty(PlayOne(request));
            Conclude(request, ended ? request.onStoryEnded : request.onDropped);
        }
    }
    draining = false;
}

Task StoryTriggerQueue::EvaluateOne(StoryRequest request, std::shared_ptr<Requests> eligible) {
    bool passed = false;
    if (!IsProgressKnown()) co_await Until(IsProgressKnown, LongestWaitForProgress);
    // If the progress is still unknown after the wait, the story is dropped without asking its
    // gate, rather than risk playing it twice.
    if (IsProgressKnown() && !IsPlayed(request)) passed = co_await OrEmpty(request.evaluateGate());
    passed ? eligible->push_back(std::move(request)) : Conclude(request, request.onDropped);
}

// True when it was read to its end. The story may have been played elsewhere while it waited.
TaskOf<bool> StoryTriggerQueue::PlayOne(StoryRequest request) {
    // A refused Play is tried again after 0.2 seconds, so five refusals cost about one second
    // besides the waits for attention.
    for (int call = 0; call < MostPlayCalls; ++call) {
        Attention::Turn turn = co_await Attention::Current().Take(
            {.who = request.storyId, .rank = Attention::Rank::Story, .when = NobodyReads});
        if (IsPlayed(request)) co_return false;
        auto* controller = ServiceContainer::Find<IStoryPlaybackController>();
        if (!controller) {
            Log::Warning("[StoryTriggerQueue] IStoryPlaybackController 未注册，跳过 '{}'", request.storyId);
            co_return false;
        }
        const Answer<StoryOutcome> outcome;
        const bool plays =
            controller->Play(request.storyId, {}, {this, [outcome](StoryOutcome how) { outcome.Give(how); }});
        // After a refusal the turn is given back too, so others can have the player's attention
        // during the pause.
        turn.reset();  // a story that plays has one of its own
        if (plays) {
            request.onStarted();
            co_return co_await outcome == StoryOutcome::Ended;
        }
        co_await Seconds(RetrySeconds, Clock::Scaled);
    }
    Log::Warning("[StoryTriggerQueue] Play 被拒且重试失败，跳过 '{}'", request.storyId);
    co_return false;
}

// The id is erased before the listener runs, so the listener may request the same story again. An
// exception from it ends here; otherwise it would break off Drain and leave the rest of the batch
// unplayed.
void StoryTriggerQueue::Conclude(const StoryRequest& request, const Delegate<void()>& listener) {
    queued.erase(request.storyId);
    try {
        listener();
    } catch (...) {
        Log::Error("[StoryTriggerQueue] onStoryEnded 异常 '{}': {}", request.storyId, CaughtError());
    }
}

}  // namespace MainGame
