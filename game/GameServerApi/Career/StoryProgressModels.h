#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/formats/Json.h"

namespace ReZazerove {

// A reward of one place in a story.
struct StoryRewardGrantModel {
    std::string storyId, nodePath;
    int32_t lineIndex = 0;
    Maybe<std::string> choiceKey;
    Json rewardPayload;
    DESCRIBE(StoryRewardGrantModel, Record, storyId, nodePath, lineIndex, choiceKey, rewardPayload)
};

struct StoryProgressItemModel {
    std::string chainId, configId;
    int32_t configVersion = 0;
    std::string currentStepId, currentNodePath;
    int32_t currentLineIndex = 0;
    bool canRestart = false;
    std::string sourceType;
    Maybe<std::string> packageName;
    int64_t revision = 0;
    DESCRIBE(StoryProgressItemModel, Record, chainId, configId, configVersion, currentStepId, currentNodePath,
             currentLineIndex, canRestart, sourceType, packageName, revision)
};

struct StoryProgressResultModel {
    int64_t serverTime = 0;
    int32_t activeManifestVersion = 0;
    std::vector<std::string> completedChains;
    std::vector<StoryProgressItemModel> inProgress;
    std::vector<StoryRewardGrantModel> pendingRewards;
    DESCRIBE(StoryProgressResultModel, Record, serverTime, activeManifestVersion, completedChains, inProgress,
             pendingRewards)
};

struct StoryCheckpointRequest {
    std::string chainId;
    Maybe<std::string> storyId;
    int32_t configVersion = 0;
    std::string stepId;
    Maybe<std::string> nodePath;
    Maybe<int32_t> lineIndex;
    Maybe<std::string> fromNode;  // where a choice was taken …
    Maybe<std::string> choiceKey;
    Maybe<std::string> toNode;  // … and where it leads
    std::string eventType;      // "DialogueLine", "BranchTaken", "ReachRewardNode" or "StepCompleted"
    std::string clientEventId;  // a new one for each report
    DESCRIBE(StoryCheckpointRequest, Record, chainId, storyId, configVersion, stepId, nodePath, lineIndex, fromNode,
             choiceKey, toNode, eventType, clientEventId)
};

struct StoryCheckpointResultModel {
    std::string authoritativeStepId, authoritativeNodePath;
    int32_t authoritativeLineIndex = 0;
    int64_t revision = 0;
    std::vector<StoryRewardGrantModel> grantedRewards;
    bool idempotentHit = false;  // this event id was known
    DESCRIBE(StoryCheckpointResultModel, Record, authoritativeStepId, authoritativeNodePath, authoritativeLineIndex,
             revision, grantedRewards, idempotentHit)
};

struct StoryNodeCompleteRequest {
    std::string chainId;
    Maybe<std::string> storyId;
    std::string nodePath;
    int32_t configVersion = 0;
    std::string clientEventId;
    DESCRIBE(StoryNodeCompleteRequest, Record, chainId, storyId, nodePath, configVersion, clientEventId)
};

struct StoryNodeCompleteResultModel {
    std::string authoritativeStepId, authoritativeNodePath;
    std::vector<std::string> completedNodes;
    int64_t revision = 0;
    bool idempotentHit = false;
    DESCRIBE(StoryNodeCompleteResultModel, Record, authoritativeStepId, authoritativeNodePath, completedNodes, revision,
             idempotentHit)
};

enum class CheckpointOutcome : int32_t {
    Proceed,
    Correct,  // move to the authoritative place and drop the reports that wait
    Retry,    // report again
    Desync,   // restart the story or leave it
};
DESCRIBE_ENUM(CheckpointOutcome, Proceed, Correct, Retry, Desync)

// What a report means for the story that is being played.
struct CheckpointResult {
    CheckpointOutcome outcome = CheckpointOutcome::Proceed;
    std::optional<StoryCheckpointResultModel> data;
    int32_t bizCode = 0;
    std::string message;
    // For `Correct`. An empty text or -1: the server did not say.
    std::string authoritativeStepId, authoritativeNodePath;
    int32_t authoritativeLineIndex = 0;
};

}  // namespace ReZazerove
