/*
 * Builds the requests about characters, trainings and stars. Most methods only pick an endpoint,
 * attach a query or body, and state their preconditions with `Needs`, each with the message for a
 * breach. The rest reshape the outcome after the request has ended: `Then` runs a function on the
 * result, and `Refusable` takes a reader that turns a refusal into typed data. The helpers in the
 * unnamed namespace do this for chat topics, conversions and the quiz. The class changes no state
 * of its own in these methods.
 */
#include "GameServerApi/People/FriendServerApi.h"

#include "GameServerApi/GameServerEndpoints.h"
#include "GameServerApi/ServerApiHooks.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {
namespace {

// The hook is optional. Without one the topic stays as the server sent it, and nothing fails.
void ApplyChatContent(AnsweredChatTopicModel& topic) {
    if (const auto& apply = ServerApiHooks::Current().applyChatContent) apply(topic);
}

// Reduces a list of topics to its first one. A list [A, B] gives A, and B is dropped; an empty
// list gives a result without data that keeps the context of the request. The task is taken by
// value so that it lives in the coroutine while being awaited.
ServerTask<AnsweredChatTopicModel> FirstTopic(ServerTask<std::vector<AnsweredChatTopicModel>> request) {
    auto topics = co_await std::move(request);
    // Carries over the request's context, so that a failed request stays a failure for the caller,
    // with its code and message.
    RequestResult<AnsweredChatTopicModel> first{ServerRequestContext(topics)};
    if (topics.data && !topics.data->empty()) first.data = std::move(topics.data->front());
    co_return first;
}

// Gives `Convert` its special outcome: a refusal that explains itself becomes a success whose data
// says why. A real success is left untouched. Any other failure stays a failure, as does a refusal
// whose payload cannot be read.
void AcceptReasonedRefusal(RequestResult<FriendConvertUnifiedResult>& result) {
    if (result) return;
    using enum ServerErrorCode;
    // Trouble, a lapsed login or a ban is no verdict on the battle.
    const bool isVerdict =
        result.fate == Fate::Refused && (result.errorCode == Failure || result.errorCode == ValidationError);
    // For a failure that is no verdict the payload is not even tried, so a ban that happened to
    // carry data could not pass for a lost challenge.
    auto refusal = isVerdict ? RefusalAs<FriendConvertUnifiedResult>(result) : std::nullopt;
    Log::Warning(
        "[FriendServerApi][FAIL-PATH] Convert 请求未成功：bizCode={}, bizRejected={}, validation={}, "
        "errorPayload={}, msg={}",
        result.bizCode, result.bizRejected, result.isValidationError,
        result.errorPayload.HasValue() ? "<有>" : "<null>", result.errorMessage);
    if (!refusal) {
        Log::Warning(
            "[FriendServerApi][FAIL-PATH] 失败载荷为 null/解析失败 → onError（上层将显示 fail 节点兜底文案）。");
        // The result is still a failure here, so the caller takes its error path.
        return;
    }
    std::string reasons;
    // The comma is put before each entry but the first: "gate_not_full" and "challenge_failed"
    // give "gate_not_full,challenge_failed".
    for (const std::string& reason : refusal->reasons) reasons += (reasons.empty() ? "" : ",") + reason;
    Log::Warning("[FriendServerApi][FAIL-PATH] 失败载荷解析成功 → onSuccess：converted={}, reasons={}, gaps={}",
                 refusal->converted, reasons, refusal->gaps.size());
    // Both steps belong together. A success without data would leave the caller no `converted` to
    // check, and data in a failed result would not be taken for an answer.
    result.Succeed();
    result.data = std::move(refusal);
}

// Reads a quiz refusal field by field, so a partial payload still counts. A payload with just
// `correctCount` 3 gives 3 correct, a total of -1 and no reason. If neither count nor a reason can
// be found, there is no refusal to report and the result is empty.
std::optional<StarQuizResultModel> ReadQuizRefusal(const ServerRequestContext& context) {
    const Json& payload = context.errorPayload;
    StarQuizResultModel quiz;
    try {
        quiz.correctCount = payload["correctCount"].To<int32_t>().value_or(-1);
        quiz.totalCount = payload["totalCount"].To<int32_t>().value_or(-1);
        quiz.reason = payload["reason"].To<std::string>().value_or("");
    } catch (const JsonError&) {
        // A payload that throws while being read is treated like one without quiz data.
        return {};
    }
    if (quiz.correctCount < 0 && quiz.totalCount < 0 && quiz.reason.empty()) return {};
    Log::Warning("[FriendServerApi] 升星答题提交业务失败: reason={}, correct={}/{}, msg={}", quiz.reason,
                 quiz.correctCount, quiz.totalCount, context.errorMessage);
    return quiz;
}

}  // namespace

// ---- Who is there ----

ServerTask<PlacementTreeModel> FriendServerApi::GetPlacementTree() const {
    return Get(endpoints->friendPlacementTree);
}

ServerTask<FriendDownlinesModel> FriendServerApi::GetFriendDownlines() const {
    return Get(endpoints->friendDownlines);
}

ServerTask<FriendCatalogListModel> FriendServerApi::GetFriendCatalog() const {
    return Get(endpoints->friendCatalog);
}

ServerTask<FriendRelationModel> FriendServerApi::GetRelation(const std::string& targetPlayerId) const {
    return Get(PathBelow(endpoints->friendRelation, targetPlayerId));
}

// ---- Gifts and chats ----

ServerTask<FriendGiftPreviewModel> FriendServerApi::GetGiftPreview(int32_t relationId,
                                                                   const std::string& itemCode) const {
    // The area-independent checks concern the arguments alone; whether the item is owned shows in
    // the answer's `ownedQuantity`.
    return Get(endpoints->friendGiftPreview, Query({{"relationId", relationId}, {"itemCode", itemCode}}))
        .Needs(relationId >= 1, "relationId 无效")
        .Needs(!IsBlank(itemCode), "itemCode 不能为空");
}

ServerTask<SendGiftResult> FriendServerApi::SendGift(int32_t relationId, const std::string& itemCode,
                                                     int32_t quantity) const {
    return Post(endpoints->friendGiftSend, SendGiftRequest{relationId, itemCode, quantity})
        .Needs(relationId >= 1, "relationId 无效")
        .Needs(!IsBlank(itemCode), "itemCode 不能为空");
}

ServerTask<FriendChatResult> FriendServerApi::Chat(int32_t relationId, int32_t topicId, int32_t position) const {
    // A chat that the server did not take comes as a success without data.
    auto look = [=](RequestResult<FriendChatResult>& result) {
        // Passes on what is already settled: a failure keeps its own error, and a success with
        // data is a chat that was taken. What remains is a success without data, which is turned
        // into a failure below.
        if (!result || result.data) return;
        std::string why = result.msg.empty() ? "聊天失败，请稍后重试" : result.msg;
        // The ids are captured by value because this runs after the request has ended, when the
        // parameters of `Chat` may be gone.
        Log::Warning("[FriendServerApi] 聊天提交业务失败: relationId={}, topicId={}, position={}, msg={}", relationId,
                     topicId, position, why);
        // Marked as refused, so that callers can tell the server's no from trouble on the way.
        result.Fail(ServerErrorCode::Failure, why, Fate::Refused);
    };
    return Then<FriendChatResult>(Post(Path(endpoints->friendChat, {relationId}), ChatRequest{topicId, position})
                                      .Needs(relationId >= 1, "relationId 无效")
                                      .Needs(topicId >= 1, "topicId 无效"),
                                  look);
}

// Uses the endpoint of `GetChatTopics`, narrowed by a relation. The answer is a list here too,
// hence `FirstTopic`; the content hook runs after it and so sees just the topic that is returned.
ServerTask<AnsweredChatTopicModel> FriendServerApi::GetChatTopic(int32_t relationId) const {
    return Then<AnsweredChatTopicModel>(FirstTopic(Get(endpoints->friendChatTopic, Query({{"relationId", relationId}}))
                                                       .Needs(relationId >= 1, "relationId 无效")),
                                        [](auto& result) {
                                            if (result.data) ApplyChatContent(*result.data);
                                        });
}

ServerTask<std::vector<AnsweredChatTopicModel>> FriendServerApi::GetChatTopics() const {
    return Then<std::vector<AnsweredChatTopicModel>>(Get(endpoints->friendChatTopic), [](auto& result) {
        // A failed request has no list to go through.
        if (!result.data) return;
        for (auto& topic : *result.data) ApplyChatContent(topic);
    });
}

ServerTask<FriendDailyStatusModel> FriendServerApi::GetDailyChatStatus() const {
    return Get(endpoints->friendDailyStatus);
}

// ---- From friend to downline ----

ServerTask<FriendConvertUnifiedResult> FriendServerApi::Convert(const std::string& relationId) const {
    // The id is a string in this method, so it is checked for being blank and not for being at
    // least 1.
    return Then<FriendConvertUnifiedResult>(
        Post(Path(endpoints->friendConvert, {relationId})).Needs(!IsBlank(relationId), "relationId 不能为空"),
        AcceptReasonedRefusal);
}

// Area 0, which the models use for none, is not accepted, so this call cannot take a relation out
// of both areas.
ServerTask<SetFriendZoneResult> FriendServerApi::SetFriendZone(int32_t relationId, int32_t zone) const {
    return Post(Path(endpoints->friendSetZone, {relationId}), SetFriendZoneRequest{zone})
        .Needs(relationId >= 1, "relationId 无效")
        .Needs(zone == 1 || zone == 2, "zone 必须为 1（左区）或 2（右区）");
}

ServerTask<DCollisionResult> FriendServerApi::ManualDCollision() const {
    return Post(endpoints->friendDCollision);
}

// Gives the caller two typed outcomes: the unlocked character, or the data on what is still
// lacking. `friendId` may be empty and has no condition.
RefusableTask<UnlockByFragmentResult, UnlockByFragmentFailureData> FriendServerApi::UnlockByFragment(
    const std::string& itemCode, std::optional<int32_t> friendId) const {
    return Refusable<UnlockByFragmentResult>(
        Post(endpoints->friendUnlockByFragment, UnlockByFragmentRequest{itemCode, friendId})
            .Needs(!IsBlank(itemCode), "itemCode 不能为空"),
        RefusalAs<UnlockByFragmentFailureData>);
}

// ---- Trainings of downlines ----

ServerTask<FriendTrainResult> FriendServerApi::TrainFriend(int32_t relationId, const std::string& itemCode,
                                                           int32_t topicId, int32_t videoId) const {
    return Post(endpoints->friendTrain, FriendTrainRequest{relationId, itemCode, topicId, videoId})
        .Needs(relationId >= 1, "relationId 非法")
        .Needs(!IsBlank(itemCode), "itemCode 不能为空")
        .Needs(topicId >= 1 && videoId >= 1, "topicId / videoId 无效");
}

ServerTask<std::vector<FriendTrainingActiveModel>> FriendServerApi::GetTrainingActive() const {
    return Get(endpoints->friendTrainingActive);
}

ServerTask<FriendTrainingMarkVideoWatchedResult> FriendServerApi::FriendTrainingMarkVideoWatched(
    int32_t trainingId, int32_t topicId, int32_t videoId) const {
    FriendTrainingMarkVideoWatchedRequest body{trainingId, {}, {}};
    // A topic below 1 means that nothing is to be bound, and `videoId` is then ignored. Arguments
    // (7, 0, 5) send training 7 alone, (7, 3, 5) add topic 3 and video 5, and (7, 3, 0) break the
    // last condition, since a topic needs its video.
    if (topicId >= 1) body.topicId = topicId, body.videoId = videoId;
    return Post(endpoints->friendTrainingMarkVideoWatched, body)
        .Needs(trainingId >= 1, "trainingId 无效")
        .Needs(topicId < 1 || videoId >= 1, "补绑必须同时提供 topicId 与 videoId");
}

// ---- The player's own training ----

ServerTask<std::vector<TrainingTopicModel>> FriendServerApi::GetTrainingTopics() const {
    return Get(endpoints->trainingTopics);
}

ServerTask<std::vector<TrainingTopicVideoModel>> FriendServerApi::GetTrainingTopicVideos(int32_t topicId) const {
    return Get(Path(endpoints->trainingTopicVideos, {topicId})).Needs(topicId >= 1, "topicId 无效");
}

// Topic and video are chosen together: one without the other breaks the condition.
ServerTask<TrainingSelectResult> FriendServerApi::TrainingSelect(int32_t topicId, int32_t videoId) const {
    return Post(endpoints->trainingSelect, TrainingSelectRequest{topicId, videoId})
        .Needs(topicId >= 1 && videoId >= 1, "topicId / videoId 无效");
}

ServerTask<TrainingCurrentModel> FriendServerApi::GetCurrentTraining() const {
    return Get(endpoints->trainingCurrent);
}

ServerTask<MarkVideoWatchedResult> FriendServerApi::MarkVideoWatched(int32_t trainingId) const {
    return Post(endpoints->trainingMarkVideoWatched, MarkVideoWatchedRequest{trainingId})
        .Needs(trainingId >= 1, "trainingId 无效");
}

ServerTask<TrainingProgressModel> FriendServerApi::GetTrainingProgress() const {
    return Get(endpoints->trainingProgress);
}

ServerTask<std::vector<TrainingVideoItemModel>> FriendServerApi::GetTrainingVideos() const {
    return Get(endpoints->trainingVideos);
}

// ---- Stars ----

ServerTask<StarQuizModel> FriendServerApi::GetStarQuiz() const {
    return Get(endpoints->starQuiz);
}

// Success and refusal share one type, so the caller must go by which of the two it received and
// not by the type. An empty list of answers breaks the condition.
RefusableTask<StarQuizResultModel, StarQuizResultModel> FriendServerApi::SubmitStarQuiz(
    int32_t starLevel, const std::vector<StarQuizAnswer>& answers) const {
    return Refusable<StarQuizResultModel>(Post(endpoints->starQuizSubmit, StarQuizSubmitRequest{starLevel, answers})
                                              .Needs(!answers.empty(), "answers 不能为空"),
                                          ReadQuizRefusal);
}

ServerTask<StarPromoteResultModel> FriendServerApi::PromoteStar() const {
    return Post(endpoints->starPromote);
}

ServerTask<StarPromotionProgressModel> FriendServerApi::GetStarPromotionProgress() const {
    return Get(endpoints->starPromotionProgress);
}

}  // namespace ReZazerove
