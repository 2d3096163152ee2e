#pragma once
#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>

#include "GameServerApi/Career/TrainingModels.h"
#include "MainGame/MainGame.h"

// What the training's windows are opened with, and what they tell.
namespace MainGame {

// For VideoPopupWindow and the panel that streams a lesson.
struct TrainingVideoParam {
    std::optional<TrainingCurrentModel> Video;  // the player's own training
    int32_t BrowseVideoId = 0;                  // a downline's lesson, or one of the library
    std::string Url, Title;
    int32_t FriendTrainingId = 0, RelationId = 0;
    int32_t BindTopicId = 0;  // chosen late, for a downline's training that had none
    double StartSeconds = 0;

    int32_t VideoId() const { return Video ? Video->videoId : std::max(0, BrowseVideoId); }
    int32_t TrainingId() const { return Video ? Video->trainingId : 0; }
    bool IsFriendTraining() const { return FriendTrainingId > 0; }
    std::string ResolvedUrl() const { return Url.empty() && Video ? Video->videoUrl : Url; }
    std::string ResolvedTitle() const;  // in the player's language, where the catalog knows the lesson
};

// For TrainFinishTipWindow.
struct TrainFinishTipParam {
    std::string IdentityCode;  // empty when it is not known who has trained
    bool IsPlayer = false;
    int32_t Status = 0;  // a RelationStatus
    int32_t IqGain = 0, EqGain = 0, AqGain = 0;
};

// The video has run to its end. TrainingVideoFlow settles the training and closes the window.
struct TrainingVideoWatchedSignal {
    int32_t TrainingId = 0;
};
struct FriendTrainingVideoWatchedSignal {
    int32_t TrainingId = 0, RelationId = 0, TopicId = 0, VideoId = 0;
};
// A video has been watched to its end outside of any training. The prize draw counts these.
struct ActivityVideoWatchedSignal {};

}  // namespace MainGame
