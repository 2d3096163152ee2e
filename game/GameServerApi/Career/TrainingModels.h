/*
 * Describes what the training, star quiz and star promotion calls send and receive. DESCRIBE lists
 * a record's members for reflection, through which they travel as JSON; a member left out of the
 * list stays off the wire. The phase, the video flags and the gains return in several answers, and
 * trainingId is the thread that leads from starting a training to marking its video as watched. An
 * optional member keeps "not sent" apart from zero.
 */
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

// A training runs for a time (phase "training") and then waits for its video (phase "video"). Times are texts,
// durations seconds. Gains come by "iq", "eq" and "aq".
namespace ReZazerove {

struct TrainingProgressModel {
    int32_t currentStar = 0, starTargetTrainingCount = 0, starCompletedTrainingCount = 0;
    bool starQuizReady = false;
    int32_t nextTopicId = 0, nextVideoId = 0, starCumulativeTrainingCount = 0, starCumulativeTrainingRequired = 0;
    float starTrainingBonus = 0;
    // A new member needs its place both above and in this list; declared above alone, it would
    // keep its default whatever the server says.
    DESCRIBE(TrainingProgressModel, Record, currentStar, starTargetTrainingCount, starCompletedTrainingCount,
             starQuizReady, nextTopicId, nextVideoId, starCumulativeTrainingCount, starCumulativeTrainingRequired,
             starTrainingBonus)
};

struct FriendTrainRequest {
    // A number here, while FriendTrainResult and FriendTrainingActiveModel give the relation as
    // text, so matching one with the other takes a conversion.
    int32_t relationId = 0;
    std::string itemCode;
    int32_t topicId = 0, videoId = 0;
    DESCRIBE(FriendTrainRequest, Record, relationId, itemCode, topicId, videoId)
};

struct FriendTrainResult {
    int32_t trainingId = 0, trainingType = 0;
    std::string relationId, finishAt;
    int32_t durationSeconds = 0;
    // Unset when the answer brings no progress, which a record full of zeros could not show.
    std::optional<TrainingProgressModel> progress;
    int32_t topicId = 0, videoId = 0;
    std::string phase;
    bool videoWatched = false, rewardGranted = false;
    int32_t remainQuantity = 0;
    DESCRIBE(FriendTrainResult, Record, trainingId, trainingType, relationId, finishAt, durationSeconds, progress,
             topicId, videoId, phase, videoWatched, rewardGranted, remainQuantity)
};

struct FriendTrainingActiveModel {
    std::string relationId, friendId, friendCode, friendName;
    int32_t trainingId = 0;
    int32_t trainingType = 0;  // 2 is the player's own
    std::string startTime;
    int32_t durationSeconds = 0;
    std::string finishTime;
    int32_t status = 0, zone = 0;
    std::string expectedFinishTime;
    int32_t remainSeconds = 0;  // when the answer was made
    std::string itemCode, phase;
    bool videoWatched = false, rewardGranted = false;
    int32_t topicId = 0;
    std::string topicTitle;
    int32_t videoId = 0;  // below 1: none is bound
    std::string videoTitle, videoUrl;
    int32_t videoDurationSeconds = 0;
    // DESCRIBE below leaves it out, so reading an answer cannot fill it: a freshly read model has
    // no deadline until our side sets one.
    std::optional<int64_t> localDeadlineUtc;  // milliseconds; ours, never on the wire
    // Starts false in a freshly read model, as DESCRIBE does not name it. Whoever replaces a model
    // by a newer answer has to carry this and the deadline over or set them again.
    bool videoBindingKnown = false;           // ours too
    DESCRIBE(FriendTrainingActiveModel, Record, relationId, friendId, friendCode, friendName, trainingId, trainingType,
             startTime, durationSeconds, finishTime, status, zone, expectedFinishTime, remainSeconds, itemCode, phase,
             videoWatched, rewardGranted, topicId, topicTitle, videoId, videoTitle, videoUrl, videoDurationSeconds)
};

// The last two come together, for a training without a video.
struct FriendTrainingMarkVideoWatchedRequest {
    int32_t trainingId = 0;
    // An unset one is left out of the JSON, not sent as 0: topic 0 with video 9 gives
    // {"trainingId":5}, topic 3 with video 9 gives both members, and topic 3 with video 0 is
    // refused before anything is sent.
    Maybe<int32_t> topicId, videoId;
    DESCRIBE(FriendTrainingMarkVideoWatchedRequest, Record, trainingId, topicId, videoId)
};

struct FriendTrainingMarkVideoWatchedResult {
    int32_t trainingId = 0, trainingType = 0;
    std::string relationId, phase;
    bool videoWatched = false, rewardGranted = false;
    // std::less<> lets a gain be looked up by a literal or a string_view without building a
    // std::string. Prefer find, as operator[] would add a missing gain as 0.
    std::map<std::string, float, std::less<>> statGains;
    int32_t activityStatus = 0;
    DESCRIBE(FriendTrainingMarkVideoWatchedResult, Record, trainingId, trainingType, relationId, phase, videoWatched,
             rewardGranted, statGains, activityStatus)
};

// The player's own.
struct TrainingCurrentModel {
    int32_t trainingId = 0;
    std::string phase;
    bool videoWatched = false, rewardGranted = false;
    std::string finishAt;
    int32_t remainingSeconds = 0;  // when the answer was made
    int32_t topicId = 0;
    std::string topicTitle;
    int32_t videoId = 0;
    std::string videoUrl, videoTitle;
    int32_t durationSeconds = 0;
    std::optional<TrainingProgressModel> progress;
    // Missing from DESCRIBE like its counterpart in FriendTrainingActiveModel, so a newer answer
    // comes without it.
    std::optional<int64_t> localDeadlineUtc;  // milliseconds; ours, never on the wire
    DESCRIBE(TrainingCurrentModel, Record, trainingId, phase, videoWatched, rewardGranted, finishAt, remainingSeconds,
             topicId, topicTitle, videoId, videoUrl, videoTitle, durationSeconds, progress)
};

// Carries no topic or video, unlike the friend's request: the player's own training got both
// through TrainingSelectRequest.
struct MarkVideoWatchedRequest {
    int32_t trainingId = 0;
    DESCRIBE(MarkVideoWatchedRequest, Record, trainingId)
};

struct MarkVideoWatchedResult {
    int32_t trainingId = 0;
    std::string phase;
    bool videoWatched = false, rewardGranted = false;
    std::map<std::string, float, std::less<>> statGains;
    int32_t trainingStageCount = 0;
    DESCRIBE(MarkVideoWatchedResult, Record, trainingId, phase, videoWatched, rewardGranted, statGains,
             trainingStageCount)
};

struct TrainingTopicModel {
    int32_t topicId = 0;
    std::string topicTitle;
    // A text to be split at the commas; a plain search for "1" would also hit "10".
    std::string applicableStars;  // "1,2,3"
    int32_t videoCount = 0;
    DESCRIBE(TrainingTopicModel, Record, topicId, topicTitle, applicableStars, videoCount)
};

struct TrainingTopicVideoModel {
    int32_t videoId = 0;
    std::string videoTitle, videoUrl;
    int32_t durationSeconds = 0, sortOrder = 0;
    std::string trainItemCode;
    bool watched = false;
    DESCRIBE(TrainingTopicVideoModel, Record, videoId, videoTitle, videoUrl, durationSeconds, sortOrder, trainItemCode,
             watched)
};

struct TrainingSelectRequest {
    // Both are chosen in one call; the trainingId that TrainingSelectResult brings back is what
    // MarkVideoWatchedRequest names later.
    int32_t topicId = 0, videoId = 0;
    DESCRIBE(TrainingSelectRequest, Record, topicId, videoId)
};

struct TrainingSelectResult {
    int32_t trainingId = 0, topicId = 0, videoId = 0;
    std::string phase, videoUrl, videoTitle;
    int32_t durationSeconds = 0;
    std::string finishAt;
    int32_t remainQuantity = 0;
    DESCRIBE(TrainingSelectResult, Record, trainingId, topicId, videoId, phase, videoUrl, videoTitle, durationSeconds,
             finishAt, remainQuantity)
};

struct TrainingVideoTopicModel {
    int32_t topicId = 0;
    // Look a title up with find: operator[] on a language without a title would insert an empty
    // one, and at would throw.
    std::map<std::string, std::string, std::less<>> titleI18n;
    std::string applicableStars;
    int32_t sortOrder = 0, isActive = 0;
    std::string createdAt, updatedAt;
    DESCRIBE(TrainingVideoTopicModel, Record, topicId, titleI18n, applicableStars, sortOrder, isActive, createdAt,
             updatedAt)
};

// Titles come by the server's language codes.
struct TrainingVideoItemModel {
    int32_t videoId = 0;
    std::map<std::string, std::string, std::less<>> titleI18n;
    std::string videoUrl;
    int32_t durationSeconds = 0, topicId = 0, sortOrder = 0;
    // Unset is kept apart from 0 here, while the topic's own isActive starts at 0 and cannot show
    // the difference.
    std::optional<int32_t> isActive;
    bool watched = false;
    std::string createdAt, updatedAt;
    // May be unset while topicId above still names the topic.
    std::optional<TrainingVideoTopicModel> topic;
    DESCRIBE(TrainingVideoItemModel, Record, videoId, titleI18n, videoUrl, durationSeconds, topicId, sortOrder,
             isActive, watched, createdAt, updatedAt, topic)
};

struct StarQuizQuestionModel {
    int32_t sortOrder = 0;  // the question's number, sent back with the answer
    std::string statement;  // true or false?
    std::string source, explanation;
    DESCRIBE(StarQuizQuestionModel, Record, sortOrder, statement, source, explanation)
};

struct StarQuizModel {
    int32_t starLevel = 0;
    bool quizReady = false;
    std::vector<StarQuizQuestionModel> questions;
    DESCRIBE(StarQuizModel, Record, starLevel, quizReady, questions)
};

struct StarQuizAnswer {
    // The member order matters to callers that write answers in braces: {3, 0} says that statement
    // 3 is false.
    int32_t sortOrder = 0;
    int32_t answer = 0;  // 1 true, 0 false
    DESCRIBE(StarQuizAnswer, Record, sortOrder, answer)
};

struct StarQuizSubmitRequest {
    int32_t starLevel = 0;
    // SubmitStarQuiz refuses an empty list without asking the server.
    std::vector<StarQuizAnswer> answers;
    DESCRIBE(StarQuizSubmitRequest, Record, starLevel, answers)
};

struct StarQuizResultModel {
    int32_t fromStar = 0, toStar = 0, correctCount = 0, totalCount = 0;
    // Three separate statements: read promoted to learn whether the star has changed, as
    // quizPassed alone does not say so.
    bool quizPassed = false, canPromote = false, promoted = false;
    std::string reason;
    DESCRIBE(StarQuizResultModel, Record, fromStar, toStar, correctCount, totalCount, quizPassed, canPromote, promoted,
             reason)
};

struct StarPromoteResultModel {
    int32_t fromStar = 0, toStar = 0;
    bool promoted = false;
    std::string reason;
    DESCRIBE(StarPromoteResultModel, Record, fromStar, toStar, promoted, reason)
};

// What the next star asks for, and what is there.
struct StarPromotionProgressModel {
    int32_t currentStar = 0, targetStar = 0, maxStar = 0;
    bool isMaxStar = false, promotionReady = false;
    std::vector<std::string> missing;
    int32_t treeStarLevel = 0;
    bool treeReady = false;
    int32_t districtDRequired = 0, districtDLeft = 0, districtDRight = 0;
    bool districtDReady = false;
    // Unset means that the answer named no such demand, which a 0 would blur.
    std::optional<int32_t> downlineStarLevel, downlineRequiredCount;
    int32_t downlineLeftCount = 0, downlineRightCount = 0, downlineGapLeft = 0, downlineGapRight = 0;
    bool downlineReady = false;
    int32_t trainingRequired = 0, trainingCompleted = 0, trainingGap = 0;
    bool trainingReady = false;
    int32_t trainingCumulativeRequired = 0, trainingCumulativeCompleted = 0, questionCount = 0;
    // The test of the whole tour waits for canPromote and does not work it out from the ready
    // flags above.
    bool quizConfigured = false, quizPassed = false, canPromote = false;
    DESCRIBE(StarPromotionProgressModel, Record, currentStar, targetStar, maxStar, isMaxStar, promotionReady, missing,
             treeStarLevel, treeReady, districtDRequired, districtDLeft, districtDRight, districtDReady,
             downlineStarLevel, downlineRequiredCount, downlineLeftCount, downlineRightCount, downlineGapLeft,
             downlineGapRight, downlineReady, trainingRequired, trainingCompleted, trainingGap, trainingReady,
             trainingCumulativeRequired, trainingCumulativeCompleted, questionCount, quizConfigured, quizPassed,
             canPromote)
};

}  // namespace ReZazerove
