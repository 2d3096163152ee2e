#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "GameServerApi/Belongings/RewardModels.h"
#include "MainGame/MainGame.h"
#include "ReZazerove/Contracts/IStoryModule.h"
#include "core/formats/Json.h"

// What the player's services, the guides and a few screens tell one another on the signal bus.
namespace MainGame {

class UserData;
struct CharacterConfigSO;

// ---- The player ----

enum class UserDataChangeKind : int32_t {
    Full,
    Identity,
    Gold,
    Coin,
    Attributes,
    Influence,
    Energy,
    Life,
    Tutorial,
    Guide,
    Training,
    Rank,
    WorldLevel
};
struct UserDataChangedSignal {
    UserDataChangeKind Kind;
    std::shared_ptr<const UserData> Snapshot;  // the live record: whoever keeps it sees later changes too
};
struct CharacterSelectionConfirmedSignal {
    std::string IdentityCode;
    const CharacterConfigSO* Character = nullptr;  // in the catalog of characters
};

// ---- Progress ----

struct AchievementStateChangedSignal {
    int32_t ClaimableCount = 0;
};
struct SigninStateChangedSignal {
    bool CanSigninToday = false;
};
struct DispatchStateChangedSignal {
    int32_t RelationId = 0;  // 0: all of them
};
struct SceneUnlockStateChangedSignal {
    int32_t SceneId = 0;
};
struct SceneUnlockableSignal {  // the player may unlock it from now on
    int32_t SceneId = 0;
};
struct SceneStoryHintChangedSignal {};
struct TaskCompletedUiSignal {
    int32_t TaskId = 0;
};
struct TaskClaimedSignal {
    int32_t TaskId = 0;
    std::string TaskCode, TaskName;
    std::vector<RewardItem> Rewards;
};

// ---- Between screens ----

struct CapsuleUsedSignal {
    int32_t ItemCode = 0;
};
struct CapsuleMailClaimedSignal {};
struct FashionPreviewSignal {
    std::optional<int32_t> FashionId;  // none: back to the worn one
};
struct RankRowClickedSignal {
    int32_t PlayerId = 0;
};
struct StageNextLevelRequestedSignal {};
struct StoryLineDisplayedSignal {
    std::string StoryId;
    StoryLineResult Line;
};

// ---- Guides ----

// One run of a task's guidance.
struct GuidanceRunHandle {
    int32_t Generation = 0;
    std::string TaskGuidanceId;
    bool operator==(const GuidanceRunHandle&) const = default;
};
enum class GuidanceStopReason : int32_t { Replaced, OffChainClick, Timeout, PathError, TaskClaimed, OwnerRequested };
DESCRIBE_ENUM(GuidanceStopReason, Replaced, OffChainClick, Timeout, PathError, TaskClaimed, OwnerRequested)

struct GuidanceArrivedSignal {
    GuidanceRunHandle Handle;
    std::string TaskGuidanceId, ResolvedTargetNode;
    Json EventData;
};
struct GuidanceStoppedSignal {
    GuidanceRunHandle Handle;
    std::string TaskGuidanceId;
    GuidanceStopReason Reason;
};
struct OnboardingStepStartedSignal {
    std::string ChainId, StepId, StoryId;
    int32_t ConfigVersion = 0;
};
struct OnboardingPanelClosedSignal {
    std::string PanelKey;
};
struct EquipAndFashionIntroClosedSignal {};

}  // namespace MainGame
