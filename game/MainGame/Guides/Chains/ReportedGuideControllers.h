#pragma once
#include "GameServerApi/Account/UserModels.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Guides/Chains/GuideChainController.h"

// The two controllers whose one chain, once it is over, leaves a guide id in the player's profile.
namespace ReZazerove {
struct StoryEndedSignal;
}

namespace MainGame {

struct EquipAndFashionIntroClosedSignal;
struct UserDataChangedSignal;

// Leaves a guide's id in the player's profile, however long that takes.
class GuideReports : public DataService {
public:
    static GuideReports& Current();
    GuideReports() : DataService("GuideReports") {}

    // `logPrefix` is that of the controller whose guide it is. A second report of one that is under way is not sent.
    Command<GuideReportResultModel> Report(const std::string& guideId, const std::string& logPrefix);

private:
    void Forget() override {}
    CommandTask<GuideReportResultModel> Send(std::string guideId, std::string logPrefix);

    CommandSlots reports{*this};  // by guide
};

// What they share: idle → preparing → the outfits' introduction → playing → reported.
class ReportedGuideController : public GuideChainController {
public:
    virtual bool ForcePlayForDebug() { return StartSequence(Report::None, "DebugGm"); }  // past every gate
    DESCRIBE(ReportedGuideController, GuideChainController)

protected:
    struct Guide {
        std::string_view name;
        ChainSlot chain;
        std::string_view GuideReportId, TriggerStoryId;
        MailboxErrand::Terms mail;
    };
    explicit ReportedGuideController(const Guide& guide);

    void Subscribe() override;
    void OnChainCompleted(const std::string& chainId, std::optional<Report> own) override;
    void OnOwnChainAborted() override;

    // Ends in PlayChain or ResetPlayState. The reason is for the log.
    virtual Task Prepare(Report how, std::string reason) = 0;
    virtual std::string DescribePlayState() const = 0;
    virtual void OnDebugPlayCompleted() = 0;
    virtual void ResetPlayState() { stage = Stage::Idle; }

    bool IsGuideReported() const;
    bool IsUnderWay() const { return stage != Stage::Idle || IsPlaying(); }
    bool IsStillDue(Report how) const;  // after a preparation
    std::string DescribeParts() const;
    bool StartSequence(Report how, const std::string& reason);
    bool PlayChain(Report how);
    void ReportIfOwed();
    void ReportGuideCompleted() const;

    const Guide guide;
    OnboardingOrchestrator::Chain chain;
    enum class Stage { Idle, Preparing, Introducing } stage = Stage::Idle;  // on the way to the chain

private:
    void OnStoryEnded(const StoryEndedSignal& signal);
    Task EvaluateAfterStoryReportedRoutine();
};

// Once both areas have a customer: the D that comes by mail, and how it is paired off.
class DCompensateGuideController : public ReportedGuideController, public OnePerScene<DCompensateGuideController> {
public:
    static constexpr double MailListReadyTimeoutSeconds = 5;

    DCompensateGuideController();
    DESCRIBE(DCompensateGuideController, ReportedGuideController)

private:
    void Subscribe() override;
    void Evaluate(const std::string& reason) override;
    void TryTrigger(const std::string& reason);
    Task FetchProgressThenEvaluateRoutine(std::string reason);
    Task Prepare(Report how, std::string reason) override;
    Task RequestTestMail();
    Task EnsureMailListReadyRoutine();
    std::string DescribePlayState() const override;
    void OnDebugPlayCompleted() override;

    TaskHandle progressFetch;
};

// At the first world level: outfits and equipment. Until it has been played, the game shows world level 0.
class EquipAndFashionGuideController : public ReportedGuideController,
                                       public OnePerScene<EquipAndFashionGuideController> {
public:
    static constexpr int32_t MinWorldLevel = 1;

    EquipAndFashionGuideController();
    bool ForcePlayForDebug() override;
    DESCRIBE(EquipAndFashionGuideController, ReportedGuideController)

protected:
    void OnDestroyed() override;

private:
    void Subscribe() override;
    void OnUserDataChanged(const UserDataChangedSignal& signal);
    void OnPanelVisibilityChanged(const std::string& panelKey, bool isVisible);
    void OnIntroClosed(const EquipAndFashionIntroClosedSignal&) {
        if (stage == Stage::Introducing) stage = Stage::Preparing;
    }
    void Evaluate(const std::string& reason) override;
    Task Prepare(Report how, std::string reason) override;
    std::string DescribePlayState() const override;
    void OnDebugPlayCompleted() override;
    void ResetPlayState() override;
    void ApplyWorldLevelPolicy(std::string_view reason);
};

}  // namespace MainGame
