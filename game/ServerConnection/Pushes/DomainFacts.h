/*
 * Defines plain records for things that have happened, and the one function that publishes them
 * for our own requests. Each fact carries a `meta` with session, version and source, by which a
 * receiver can drop what belongs to another session. PublishFact asks the fact for its version if
 * it offers one, writes a new `meta` and hands the fact to the bus. A fact that is published in
 * another way needs its `meta` filled in first, since the default session is 0.
 */
#pragma once
#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "ReZazerove/SignalBus.h"
#include "ServerConnection/Pushes/DomainEvents.h"
#include "core/formats/Json.h"

// What has happened on the server, as small records on the signal bus. A push brings them, or a request of ours that
// succeeded tells the others:
//
//     PublishFact(TaskCompletedFact{.taskId = 7});
//
//     void TaskManager::OnCompleted(const TaskCompletedFact& fact) {
//         if (!fact.meta.IsCurrentSession()) return;
//
// An empty text or optional means that nobody said.
namespace ReZazerove {

// Increments of a training.
struct StatGains {
    int32_t iq = 0, eq = 0, aq = 0;
    bool IsZero() const { return iq == 0 && eq == 0 && aq == 0; }
    // Never below 1, so it can stand under a fraction: {0, 0, 0} gives 1 and {3, 5, 2} gives 5.
    int32_t Max() const { return std::max({iq, eq, aq, 1}); }
    bool operator==(const StatGains&) const = default;
};

// Travels inside a DailyChatArrivedFact and so has no `meta` of its own.
struct DailyChatChoiceData {
    int32_t position = 0;
    std::string choiceText, reply;
    int64_t choiceId = 0;
};

// ---- The player ----

struct PlayerDeadFact {
    Json raw;
    DomainEventMeta meta;
};
struct EnergyChangedFact {
    int32_t energy = 0;
    DomainEventMeta meta;
};
struct LifeChangedFact {
    int32_t lifeRemainingSeconds = 0;
    DomainEventMeta meta;
};
// Balances are those after the change. With `isOffline` the income was earned while the player was away.
struct CoinBalanceChangedFact {
    // Empty is not 0: a player without coins has 0, while empty leaves the balance unknown. Test
    // for a value before using the number.
    std::optional<double> balanceAfter;
    bool isOffline = false;
    std::optional<double> incomeDelta;
    DomainEventMeta meta;
};
struct GoldBalanceChangedFact {
    // Whole units, while coins may have fractions.
    std::optional<int64_t> balanceAfter;
    bool isOffline = false;
    std::optional<int64_t> incomeDelta;
    DomainEventMeta meta;
};

// ---- Goods ----

struct InventoryChangedFact {
    std::string itemCode;
    std::optional<int32_t> quantity;
    DomainEventMeta meta;
};
struct ShopPurchaseCompletedFact {
    std::string itemCode;
    int32_t quantity = 0;
    std::optional<int32_t> shopId;
    DomainEventMeta meta;
};
struct MailArrivedFact {
    std::vector<int64_t> mailIds;
    DomainEventMeta meta;
};

// ---- Progress ----

struct AchievementUnlockedFact {
    std::string playerId;
    std::optional<int32_t> achievementId;
    std::string name, series;
    DomainEventMeta meta;
};
struct SceneUnlockFact {
    int32_t sceneId = 0;
    DomainEventMeta meta;
};
struct StageLevelCompletedFact {
    std::optional<int32_t> completedLevel, newLevel;
    DomainEventMeta meta;
};
struct StoryProgressFact {
    std::string storyId, nodeId;
    DomainEventMeta meta;
};
struct GuidanceEventFact {
    std::string eventType;
    Json raw;
    DomainEventMeta meta;
};
struct TaskCompletedFact {
    int32_t taskId = 0;
    DomainEventMeta meta;
    // The task id doubles as version. A DedupLedger that is given it calls task 5 stale once task
    // 7 was applied, even if 5 was never seen.
    std::optional<int64_t> EntityVersion() const { return taskId; }
};
struct TaskProgressFact {
    int32_t taskId = 0, currentProgress = 0, targetValue = 0;
    std::optional<int64_t> progressVersion;
    DomainEventMeta meta;
    // Progress has a version of its own, because the task id stays the same from step to step.
    // When that is empty, the fact goes out without a version.
    std::optional<int64_t> EntityVersion() const { return progressVersion; }
};

// ---- Friends, customers and downlines ----

struct FriendDCollisionFact {
    std::optional<int32_t> pairs;
    std::string source;
    DomainEventMeta meta;
};
struct FriendDispatchFinishedFact {
    std::optional<int32_t> relationId;
    std::string dispatchId;
    DomainEventMeta meta;
};
struct FriendMetricChangedFact {
    std::optional<int32_t> relationId, metricValue;
    DomainEventMeta meta;
};
struct FriendStatusChangedFact {
    std::optional<int32_t> relationId, status;
    DomainEventMeta meta;
};
struct FriendZoneChangedFact {
    std::optional<int32_t> relationId, zoneId;
    DomainEventMeta meta;
};
struct FriendDowngradedFact {
    std::optional<int32_t> relationId, friendId;
    std::string friendCode, trigger;
    // Whole numbers, each optional by itself: a roll may be there without its threshold.
    std::optional<int32_t> intimacyPct, intimacyBonusPct, thresholdPct, probabilityPct, rollPct, trustAfter,
        downlineCountAfter;
    std::string downgradedAt;
    DomainEventMeta meta;
};
struct DailyChatArrivedFact {
    int32_t relationId = 0, friendId = 0;
    std::string friendCode, friendName, friendRarity;
    // In plain numbers like these, 0 also stands for a value that was never set; only the optional
    // fields tell the two apart.
    int32_t status = 0, topicId = 0;
    std::string topicCode, dialogue;
    std::vector<DailyChatChoiceData> choices;
    DomainEventMeta meta;
};

// ---- Training ----

// `phase` "video" or `pendingVideo`: the training still waits for its video.
struct FriendTrainingCompletedFact {
    int32_t trainingType = 0, trainingId = 0;
    std::optional<int32_t> relationId;
    std::optional<StatGains> gains;
    std::optional<bool> pendingVideo;
    std::string phase;
    DomainEventMeta meta;
    // The training id is the version in all three training facts. Two facts about training 12 have
    // equal versions, so in a DedupLedger only the key can tell a new one from a repeat.
    std::optional<int64_t> EntityVersion() const { return trainingId; }
};
struct TrainingSelectedFact {
    int32_t topicId = 0, videoId = 0, trainingId = 0;
    std::string itemCode;
    std::optional<int32_t> remainQuantity;
    std::string trainingStatus, trainingFinishTime;
    DomainEventMeta meta;
    std::optional<int64_t> EntityVersion() const { return trainingId; }
};
struct TrainingSettledFact {
    int32_t trainingId = 0;
    bool videoWatched = false;
    std::string trainingStatus;
    // Empty means that nobody told the gains, while gains that are IsZero say that there were
    // none.
    std::optional<StatGains> gains;
    std::optional<int32_t> trainingStageCount;
    DomainEventMeta meta;
    std::optional<int64_t> EntityVersion() const { return trainingId; }
};

// ---- Notices ----

struct WorldNoticeFact {
    std::optional<int32_t> noticeId;
    std::string title, content;
    DomainEventMeta meta;
};
struct LoginNoticeFact {
    std::string noticeType;
    // A number here but text in AchievementUnlockedFact: convert before comparing the two.
    int64_t playerId = 0;
    std::string nickname, rank, rankName;
    DomainEventMeta meta;
};

// Tells everybody what a request of ours has done.
template <class Fact>
void PublishFact(Fact fact) {
    std::optional<int64_t> version;
    // Settled at compile time: a fact takes part by having the method, without a base class. A
    // misspelt method still compiles, and the fact then goes out without a version.
    if constexpr (requires { fact.EntityVersion(); }) version = fact.EntityVersion();
    // Replaces the whole `meta`, whatever the caller put in. TaskCompletedFact{.taskId = 7} goes
    // out with version 7, source Command, a new event id and the present session. The fact is a
    // parameter by value, so an object that the caller keeps is not changed.
    fact.meta = DomainEventMeta::CreateCommand(version);
    SignalBus::Publish(fact);
}

}  // namespace ReZazerove
