#pragma once
#include "MainGame/Core/ECGlobal.h"
#include "MainGame/Friends/FriendRules.h"
#include "MainGame/Guides/Chains/GuideChainController.h"

// The two controllers that follow an item through the mail box and the bag.
namespace ReZazerove {
struct StoryEndedSignal;
struct StoryProgressFact;
}  // namespace ReZazerove

namespace MainGame {

struct UserDataChangedSignal;

// During the first tasks: fetching the candle from the mail box, and giving it to the café's keeper.
class CandleGuideChainController : public GuideChainController, public OnePerScene<CandleGuideChainController> {
public:
    static constexpr std::string_view CandleItemCode = "02122", LinJiaHuiCode = FriendGiftRules::LinJiaHuiCode;
    static constexpr const char* FirstMeetChainId = "test1";
    static constexpr int32_t TaskGateMaxSortOrder = 3;
    static constexpr ChainSlot MailChain{"Onboarding/游戏初始引导/引导打开邮箱领取蜡烛"},
        GiveChain{"Onboarding/游戏初始引导/引导赠送蜡烛给rir"};
    static constexpr const char* AfterGiftStepId = "道谢";

    CandleGuideChainController();
    void EvaluateFromMainScene() override;
    DESCRIBE(CandleGuideChainController, GuideChainController)

private:
    void Subscribe() override;
    void OnBagCacheChanged();
    void OnFriendDataChanged();
    void OnStoryProgressFact(const StoryProgressFact& fact);
    void OnStoryEnded(const StoryEndedSignal& signal);
    void OnChainCompleted(const std::string& chainId, std::optional<Report>) override;
    void OnBagReady() override;

    void Evaluate(const std::string& reason) override;
    bool IsDataReady(const std::string& reason);
    Task EnsureFriendDataThenEvaluate(std::string reason);
    Task AwaitTaskThenEvaluate(std::string reason);
    Task AwaitLetterThenEvaluate();
    bool TryPlayByGate(const ChainSlot& slot, const std::string& reason, const std::string& fromStepId = {});
    void PlayChain(const ChainSlot& slot, const std::string& fromStepId);
    std::string DescribeGateState() const;

    bool friendReady = false, taskReady = false, letterReady = false;
    TaskHandle awaitingFriend, awaitingTask, awaitingLetter;
};

// At its main task: the way of the first capsule by mail, shop and bag. Once one has been taken: the clock of life.
class CapsuleGuideChainController : public GuideChainController, public OnePerScene<CapsuleGuideChainController> {
public:
    static constexpr std::string_view CapsuleItemCode = ECGlobal::CapsuleItemCode,
                                      TicketItemCode = ECGlobal::CapsuleTicketItemCode;
    static constexpr const char* TicketMailType = "capsule_ticket";
    static constexpr int32_t TaskGateSortOrder = 16;
    enum : int32_t { DebugIndexMail, DebugIndexShop, DebugIndexBag, DebugIndexLife };
    static constexpr ChainSlot chainSlots[] = {{"Onboarding/胶囊/引导打开邮箱领取胶囊"},
                                               {"Onboarding/胶囊/引导打开商店购买胶囊"},
                                               {"Onboarding/胶囊/引导打开背包使用胶囊"},
                                               {"Onboarding/胶囊/引导点击生命值"}};

    CapsuleGuideChainController();
    bool PlayChainDebug(int32_t index);  // at once, past every gate; it is neither reported nor recorded
    DESCRIBE(CapsuleGuideChainController, GuideChainController)

private:
    void Subscribe() override;
    void OnUserDataChanged(const UserDataChangedSignal& signal);
    void OnChainCompleted(const std::string& chainId, std::optional<Report> own) override;
    void Evaluate(const std::string& reason) override;
    bool TryPlayByGate(int32_t index, bool gate);
};

}  // namespace MainGame
