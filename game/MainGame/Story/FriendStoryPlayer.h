#pragma once
#include <algorithm>
#include <map>
#include <optional>

#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Story/StoryTriggerQueue.h"

namespace ReZazerove {
struct FriendTrainingCompletedFact;
}

namespace MainGame {

struct StoryTriggerInfo;

// From the window that tells of a finished training, when it has closed.
struct TrainFinishTipClosedSignal {};

// Decides when the stories of the town's people play. Screens tell it what has happened and go on:
//
//     FriendStoryPlayer::Current().TryPlaySceneFirstMeets("咖啡厅");
//
// The roster, trainings and FriendScreenEvents it hears by itself. A story that has ended is reported to the server.
// What it remembers on the device is each player's own, and a logout clears the rest.
class FriendStoryPlayer : public DataService {
public:
    static constexpr std::string_view TrainingItemPrefix = ECGlobal::TrainingPrefix,
                                      SrFragmentItemCode = ECGlobal::SrFragmentItemCode;
    static constexpr const char* DailyReminder = "提醒每日聊天";

    static FriendStoryPlayer& Current();
    FriendStoryPlayer();
    void Bootstrap();  // the player is in town: from now until the logout, a change of the roster may bring a story

    static bool HasPlayedOrCompleted(std::string_view storyId);
    static void MarkPlayedLocally(const std::string& storyId);
    // Whose detail screen a story opens; empty unless the tip after the first meeting waits or plays.
    const std::string& PendingTipFriendCode() const { return pendingTipFriendCode; }

    // Shows whom the player has just gained, next and wherever he is by then. Its window holds a round.
    void Reveal(const GetClientWindowContext& gained);

    // All that may be due when the player comes home, as one batch.
    void TryPlayMainSceneStories();

    // ---- First meetings: one for each visit of a venue, which goes by its Chinese name
    struct FirstMeet {
        const StoryTriggerInfo* info;  // has the scene, too
        std::string friendCode;
    };
    void TryPlaySceneFirstMeets(const std::string& sceneName);
    // None as well while the table of triggers is not loaded.
    std::optional<FirstMeet> TryGetNextSceneFirstMeet(std::string_view sceneName) const;
    std::optional<FirstMeet> TryGetNextFirstMeetScene() const;
    static const StoryTriggerInfo* TryGetFirstMeetInfoForScene(std::string_view sceneName, std::string_view friendCode);
    static std::optional<std::string> TryGetFirstMeetStoryId(std::string_view friendCode);

    // ---- Affection and trust, in per cent of their maximum
    static bool IsAffectionStoryPlayable(std::string_view friendCode, int32_t thresholdPct,
                                         std::string_view storyId = {});
    void TryPlayAffectionStory(const std::string& storyId, int32_t priority, const std::string& friendCode,
                               int32_t thresholdPct);
    void TryPlayZsfAffection70Hint();
    void TryPlayZsfAffection100Story();
    void TryPlayZsfTrust100Story();

    // ---- Milestones of a relation
    void TryPlayZsfDownlineAfterStory();
    void TryPlayZsfDispatchIntro(std::string_view friendCode, int32_t status);  // a detail screen opens
    void MarkZsfNoDFirst(int32_t relationId);                                   // a dispatch was claimed, without D
    void MarkZsfDFirst(int32_t relationId);                                     // or with
    void TryPlayZsfNoDFirstStory();                                             // both when its reward window closes
    void TryPlayZsfDFirstStory();
    void TryPlayZsfFirstTrainingStory();

    // ---- Rewards, training, the day. A reward is anything with an `itemCode`.
    bool FirstMiniGameClearedThisSession = false;  // the café sets it at a win
    void TryPlayFirstMiniGameGiftStory();
    static bool ContainsTrainingMaterial(const auto& rewards) {
        return std::ranges::any_of(rewards, [](const auto& it) { return it.itemCode.starts_with(TrainingItemPrefix); });
    }
    static bool ContainsSrFragment(const auto& rewards) {
        return std::ranges::any_of(rewards, [](const auto& it) { return it.itemCode == SrFragmentItemCode; });
    }
    void TryPlayTrainingMaterialIntro();  // waits for the WinPanel
    void TryPlayFirstSrFragmentStory();
    void TryPlayTrainingGuide();
    void TryPlayDailyChatReminder();
    static bool HasPlayedToday(std::string_view storyId);
    static void MarkPlayedToday(std::string_view storyId);

    // ---- Stories that the caller waits for. False: go on at once. True: the callback comes when the story is over or
    // has failed to begin, but not when it is broken off, as by a logout.
    bool TryPlayLtcNoZoneGuide(int32_t relationId, Delegate<void()> onZoneOpen);
    bool TryPlayZsfFirstPromotionGuide(std::string_view friendCode, Delegate<void()> onGuideDone);
    bool TryPlayPersonalTrainingIntro(Delegate<void()> onDone);

private:
    // What follows a story once the server knows of its end.
    struct PendingPopup {
        std::string code;
        CharacterIdentity identity = CharacterIdentity::Friend;
        bool reportOnly = true;  // off: that character is revealed
    };
    struct Rule;
    struct DirectStory;

    void Forget() override;
    void Queue(const Rule& rule);
    StoryRequest RequestFor(const std::string& storyId, int32_t tier, int32_t priority, StoryRequest::Gate gate);
    bool PlayDirectly(const DirectStory& story, Delegate<void()> onDone);
    void HandleStoryEnded(const std::string& storyId);
    void OnReported(const std::string& storyId, const PendingPopup& popup);
    Task RevealInTurn(GetClientWindowContext gained);

    void MaybeArmFollowUp(const GetClientWindowContext& context);
    void OnGetClientClosed(const GetClientWindowContext& context);
    void QueueFollowUpStory();

    Task FindFirstMeet(std::string sceneName);
    std::optional<FirstMeet> NextFirstMeet(const std::function<bool(std::string_view scene)>& isWanted) const;
    void RequestFirstMeetByConfig(const FirstMeet& meeting);
    TaskOf<bool> ConfigFirstMeetGate(FirstMeet meeting);
    TaskOf<bool> AffectionGate(std::string storyId, std::string friendCode, int32_t thresholdPct);

    void OnFriendCacheUpdated();
    void OnChallengeSucceeded(int32_t relationId, int32_t promotedToStatus);
    static void MarkZsfDownlineAfterPending();
    void OnZsfZoneSet(int32_t relationId);
    void OnLtcZoneSet(int32_t relationId);
    Task CatchUpOnLtcZoneStory();
    void OnFriendTrainingCompleted(const FriendTrainingCompletedFact& fact);

    std::map<std::string, PendingPopup, std::less<>> pendingPopups;  // committed to, and not over yet
    std::string pendingTipFriendCode;
    bool PendingZsfNoDFirst = false, PendingZsfDFirst = false;
};

}  // namespace MainGame
