#pragma once
#include <set>

#include "MainGame/Core/DataService.h"

namespace MainGame {

// The wish to play a story. Exactly one of `onStoryEnded` and `onDropped` follows, unless the player logs out first.
struct StoryRequest {
    using Gate = std::function<TaskOf<bool>()>;

    std::string storyId;
    int32_t tier = 0, priority = 0;  // lower ones play first, by tier and then by priority
    Gate evaluateGate;               // whether it may play now
    Delegate<void()> onStarted = {}, onStoryEnded = {};
    Delegate<void()> onDropped = {};  // it was not played, or not to its end
};

// Puts competing stories in order. The requests of one frame are a batch: its gates run side by side, then the stories
// that passed play one after another, each when it has the player's attention and for as long as he reads. Later
// requests wait for the next batch.
class StoryTriggerQueue : public DataService {
public:
    static constexpr int MostPlayCalls = 5;
    static constexpr double RetrySeconds = 0.2;

    static StoryTriggerQueue& Current();
    StoryTriggerQueue() : DataService("StoryTriggerQueue") {}
    static TaskOf<bool> AlwaysTrue() { co_return true; }  // a gate

    // A story that waits or plays already stays with its first request; the second hears nothing.
    void Request(StoryRequest request);
    bool IsQueued(std::string_view storyId) const { return queued.contains(storyId); }
    bool IsIdle() const { return !draining; }

private:
    using Requests = std::vector<StoryRequest>;
    void Forget() override;
    Task Drain();
    Task EvaluateOne(StoryRequest request, std::shared_ptr<Requests> eligible);
    TaskOf<bool> PlayOne(StoryRequest request);
    void Conclude(const StoryRequest& request, const Delegate<void()>& listener);

    Requests pending;
    std::set<std::string, std::less<>> queued;
    bool draining = false;
};

}  // namespace MainGame
