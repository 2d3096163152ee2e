#pragma once
#include <functional>
#include <string>

#include "MainGame/MainGame.h"
#include "core/Component.h"

// Components that bring a story about.
namespace MainGame {

// Asks for one story once, when the main line has come far enough, and reports its end. Its owner calls TryTrigger
// whenever that may have happened. The story may outlast this component, so what follows it belongs to nobody.
class TaskGatedStoryTrigger : public Component {
public:
    void TryTrigger();
    static bool IsStoryCompletedOnServer(std::string_view storyId);
    DESCRIBE(TaskGatedStoryTrigger, Component)

protected:
    virtual std::string StoryId() const = 0;
    virtual int32_t TargetSortOrder() const = 0;
    virtual std::function<void()> OnStoryReported() const {
        return [] {};
    }
    virtual bool UseLocalPlayRecord() const { return false; }  // the device's record counts, too
    virtual bool IsTriggerConditionMet() const;                // says in the log why not
    bool IsTargetTaskInProgress() const;
    std::string_view Name() const { return Type().name; }

private:
    bool HasBeenPlayed() const;
    std::function<void()> OnStoryEnded() const;
};

// The café's keeper becomes a friend.
class LinJiaHuiFriendStoryTrigger : public TaskGatedStoryTrigger {
public:
    static constexpr const char *StoryIdValue = "rir成为朋友", *CharacterCode = "ljh";
    static constexpr int32_t MinTaskSortOrder = 13;
    DESCRIBE(LinJiaHuiFriendStoryTrigger, TaskGatedStoryTrigger)

protected:
    std::string StoryId() const override { return StoryIdValue; }
    int32_t TargetSortOrder() const override { return MinTaskSortOrder; }
    std::function<void()> OnStoryReported() const override;
    bool IsTriggerConditionMet() const override;
};

// For a scene: whoever is still to be met here, each time that it is enabled.
class FriendStorySceneTrigger : public Component {
public:
    std::string sceneName;  // none: the scene's own
    DESCRIBE(FriendStorySceneTrigger, Component, sceneName)

protected:
    void OnEnabled() override;
};

// For a scene: a story that is due once a friend is fond enough of the player.
class AffectionGatedStoryTrigger : public Component {
public:
    std::string storyId, friendCode;
    int32_t priority = 70, thresholdPct = 70;
    DESCRIBE(AffectionGatedStoryTrigger, Component, storyId, priority, friendCode, thresholdPct)

protected:
    void OnEnabled() override;
};

}  // namespace MainGame
