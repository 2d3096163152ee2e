#pragma once
#include "GameServerApi/Career/TrainingModels.h"
#include "GameServerApi/People/FriendModels.h"
#include "ServerConnection/Requests/ServerApi.h"

namespace ReZazerove {

// The characters whom the player has met: gifts, chats, conversions and areas; their trainings and the player's own;
// and the way to the next star.
class FriendServerApi : public ServerApi {
public:
    using ServerApi::ServerApi;

    // ---- Who is there ----
    ServerTask<PlacementTreeModel> GetPlacementTree() const;
    ServerTask<FriendDownlinesModel> GetFriendDownlines() const;
    ServerTask<FriendCatalogListModel> GetFriendCatalog() const;
    ServerTask<FriendRelationModel> GetRelation(const std::string& targetPlayerId) const;

    // ---- Gifts and chats ----
    ServerTask<FriendGiftPreviewModel> GetGiftPreview(int32_t relationId, const std::string& itemCode) const;
    ServerTask<SendGiftResult> SendGift(int32_t relationId, const std::string& itemCode, int32_t quantity) const;
    ServerTask<FriendChatResult> Chat(int32_t relationId, int32_t topicId, int32_t position) const;
    ServerTask<AnsweredChatTopicModel> GetChatTopic(int32_t relationId) const;  // without data: none today
    ServerTask<std::vector<AnsweredChatTopicModel>> GetChatTopics() const;
    ServerTask<FriendDailyStatusModel> GetDailyChatStatus() const;

    // ---- From friend to downline ----
    // A refusal with reasons is an answer as well: see `converted`.
    ServerTask<FriendConvertUnifiedResult> Convert(const std::string& relationId) const;
    ServerTask<SetFriendZoneResult> SetFriendZone(int32_t relationId, int32_t zone) const;
    ServerTask<DCollisionResult> ManualDCollision() const;
    RefusableTask<UnlockByFragmentResult, UnlockByFragmentFailureData> UnlockByFragment(
        const std::string& itemCode, std::optional<int32_t> friendId) const;

    // ---- Trainings of downlines ----
    ServerTask<FriendTrainResult> TrainFriend(int32_t relationId, const std::string& itemCode, int32_t topicId,
                                              int32_t videoId) const;
    ServerTask<std::vector<FriendTrainingActiveModel>> GetTrainingActive() const;
    // With a topic the video is bound to a training that had none; 0 for neither.
    ServerTask<FriendTrainingMarkVideoWatchedResult> FriendTrainingMarkVideoWatched(int32_t trainingId, int32_t topicId,
                                                                                    int32_t videoId) const;

    // ---- The player's own training ----
    ServerTask<std::vector<TrainingTopicModel>> GetTrainingTopics() const;
    ServerTask<std::vector<TrainingTopicVideoModel>> GetTrainingTopicVideos(int32_t topicId) const;
    ServerTask<TrainingSelectResult> TrainingSelect(int32_t topicId, int32_t videoId) const;
    ServerTask<TrainingCurrentModel> GetCurrentTraining() const;
    ServerTask<MarkVideoWatchedResult> MarkVideoWatched(int32_t trainingId) const;
    ServerTask<TrainingProgressModel> GetTrainingProgress() const;
    ServerTask<std::vector<TrainingVideoItemModel>> GetTrainingVideos() const;

    // ---- Stars ----
    ServerTask<StarQuizModel> GetStarQuiz() const;
    // The refusal is a quiz that was not passed; counts that the server kept to itself are -1.
    RefusableTask<StarQuizResultModel, StarQuizResultModel> SubmitStarQuiz(
        int32_t starLevel, const std::vector<StarQuizAnswer>& answers) const;
    ServerTask<StarPromoteResultModel> PromoteStar() const;
    ServerTask<StarPromotionProgressModel> GetStarPromotionProgress() const;
};

}  // namespace ReZazerove
