#include <algorithm>

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Promotion/StarPromotionService.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Platform/VibrationManager.h"
#include "core/formats/Format.h"
#include "motion/NodeTweens.h"
#include "ui/Canvas.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/Particles.h"

namespace MainGame {

// The player's own next star: what it takes, the way to each of these, and the button that asks for it.
class PromoteWindow : public BasePanel {
public:
    struct PromoteItemBinding {
        Ref<Button> go;
        Ref<Image> isFinishIcon;
        Ref<Label> valueText;
        DESCRIBE(PromoteItemBinding, Record, go, isFinishIcon, valueText)
    };

    DESCRIBE(PromoteWindow, BasePanel, maxLevelRoot, belowMaxLevelRoot, iconNow, iconNext, txtNow, txtNext, maxLevel,
             itemDNum, itemClass, itemExam, dNumLabelText, btnSubmit, starIcons, finishSprite, unfinishedSprite,
             starsNow, starsNext, examHint, promised, glory, confetti, OnSubmitClicked, OnGoDNumClicked,
             OnGoClassClicked, OnGoExamClicked)

protected:
    void OnEnter() override {
        isRising = !promotion.truth.IsReady();
        shown.Open(*this, &PromoteWindow::Render,
                   {TrainingDataCache::Current().PromotionProgressChanged, RankLevelConfig::Current()});
        StarPromotionService::Current().RefreshPromotionProgressIfStale();
    }
    void OnExit() override {
        StopTasks();
        EndRise();
    }

private:
    void Render();
    void RenderEmpty();
    void RenderRequirements(const StarPromotionProgressModel& progress);
    void ApplyBranch(bool isMaxLevel);
    void ApplyRank(Image& icon, Label& name, Control& stars, int starLevel);
    Task Rise(int32_t star);
    void EndRise();
    static constexpr float Unknown = 0.3f;  // how faint a badge is that may be another one
    struct Requirement {
        bool finished = false, goInteractable = !finished;
    };
    void ApplyItem(const PromoteItemBinding& item, Requirement requirement);

    void OnSubmitClicked();
    void OnGoDNumClicked() { GoToTab(PanelType::TeamPanel); }
    void OnGoClassClicked() { GoToTab(PanelType::TrainPanel); }
    void OnGoExamClicked();
    void GoToTab(PanelType page);

    Ref<Node> maxLevelRoot, belowMaxLevelRoot;
    Ref<Image> iconNow, iconNext;
    Ref<Label> txtNow, txtNext, dNumLabelText;
    int maxLevel = 9;  // stars count from 0
    PromoteItemBinding itemDNum, itemClass, itemExam;
    Ref<Button> btnSubmit;
    std::vector<std::string> starIcons;  // by star
    std::string finishSprite, unfinishedSprite;
    Ref<Control> starsNow, starsNext;
    Ref<Label> examHint;
    Ref<Node> promised, glory;  // what surrounds the next badge, and one that has just been won
    Ref<Particles> confetti;
    bool isRising = false;  // the next badge is asked for, on its way to the present one, or celebrated there
    glm::vec2 badgeHome{0};
    ShownData shown;

    Command<StarPromoteResultModel> promotion = Command<StarPromoteResultModel>::Ready({});  // the last one asked for
};

REGISTER(PromoteWindow)

void PromoteWindow::Render() {
    WaitsFor(*btnSubmit, StarPromotionService::Current().promotions);
    if (isRising) return;
    const auto& progress = TrainingDataCache::Current().PromotionProgress();
    if (!progress) return RenderEmpty();
    const int current = progress->currentStar, wanted = std::max(current + 1, progress->targetStar);
    const bool isMaxLevel = progress->isMaxStar || current >= std::max(maxLevel - 1, 0);
    ApplyRank(*iconNow, *txtNow, *starsNow, current);
    const int next = wanted > RankLevelConfig::Current().MaxLevel() ? current : wanted;
    ApplyRank(*iconNext, *txtNext, *starsNext, next);
    ApplyBranch(isMaxLevel);
    btnSubmit->SetInteractable(!isMaxLevel && progress->canPromote && promotion.truth.IsReady());
    if (!isMaxLevel) RenderRequirements(*progress);
}

void PromoteWindow::RenderRequirements(const StarPromotionProgressModel& progress) {
    dNumLabelText->SetText(Fill(GetText("销量D数达到{{num}}"), {{"num", progress.districtDRequired}}));
    itemDNum.valueText->SetText(Format("{0}/{1}", progress.districtDLeft, progress.districtDRight));
    itemClass.valueText->SetText(Format("{0}/{1}", progress.trainingCompleted, progress.trainingRequired));
    const bool dReady = progress.districtDRequired >= 1 ? progress.districtDReady : progress.downlineReady;
    const bool mayTakeQuiz = dReady && progress.trainingReady && progress.quizConfigured && !progress.quizPassed;
    ApplyItem(itemDNum, {.finished = dReady});
    ApplyItem(itemClass, {.finished = progress.trainingReady});
    ApplyItem(itemExam, {.finished = progress.quizPassed, .goInteractable = mayTakeQuiz});
    examHint->SetKey(progress.quizPassed ? "已通过" : mayTakeQuiz ? "可以考试了" : "达成以上条件后开放");
}

void PromoteWindow::RenderEmpty() {
    ApplyRank(*iconNow, *txtNow, *starsNow, 0);
    ApplyRank(*iconNext, *txtNext, *starsNext, 1);
    ApplyBranch(false);
    for (const Ref<Control>& stars : {starsNow, starsNext}) stars->SetText("--");
    for (const Ref<Image>& icon : {iconNow, iconNext}) icon->SetAlpha(Unknown);
    for (const Ref<Label>& label : {dNumLabelText, itemDNum.valueText, itemClass.valueText}) label->SetText("--");
    ApplyItem(itemDNum, {});
    ApplyItem(itemClass, {});
    ApplyItem(itemExam, {.goInteractable = false});
    btnSubmit->SetInteractable(false);
}

void PromoteWindow::ApplyBranch(bool isMaxLevel) {
    maxLevelRoot->SetActive(isMaxLevel);
    belowMaxLevelRoot->SetActive(!isMaxLevel);
    iconNext->node.Parent()->SetActive(!isMaxLevel);
}

void PromoteWindow::ApplyRank(Image& icon, Label& name, Control& stars, int starLevel) {
    if (!starIcons.empty())
        icon.SetSprite(starIcons[std::min(static_cast<size_t>(std::max(starLevel, 0)), starIcons.size() - 1)]);
    const RankLevelConfig& ranks = RankLevelConfig::Current();
    const std::string key = ranks.GetTitleKey(std::clamp(starLevel, 0, ranks.MaxLevel()));
    const bool hasTitle = !key.starts_with("rank.level");
    name.SetText(hasTitle ? GetText(key) : Fill(GetText("{{level}}级"), {{"level", starLevel}}));
    stars.SetText(std::to_string(starLevel));
    icon.SetAlpha(1);
}

void PromoteWindow::ApplyItem(const PromoteItemBinding& item, Requirement requirement) {
    item.isFinishIcon->SetSprite(requirement.finished ? finishSprite : unfinishedSprite);
    item.go->SetInteractable(requirement.goInteractable);
    // What is done shows its tick there, and what has to wait a lock.
    const bool waits = !requirement.finished && !requirement.goInteractable;
    item.go->node.GetOrAdd<CanvasGroup>().SetAlpha(requirement.finished ? 0 : 1);
    item.go->SetText(waits ? "" : GetText("前往"));
    item.go->SetIcon(waits ? "icons/lock" : "");
}

void PromoteWindow::OnSubmitClicked() {
    btnSubmit->SetInteractable(false);  // until the truth is known, and the next star's requirements have come
    isRising = true;                    // what comes to be known meanwhile does not get ahead of the badge
    badgeHome = iconNext->node.Layout().position;
    promotion = StarPromotionService::Current().SubmitPromotion();
    promotion.truth.Then(this, [this](const auto& promoted) {
        const bool isSeen = State() == PanelState::Running;
        if (isSeen && promoted) return void(Start(Rise(promoted.data->toStar)));
        EndRise();
        Render();
    });
}

// The old badge makes way for the new one, which is celebrated in the middle before the star after it shows.
Task PromoteWindow::Rise(int32_t star) {
    constexpr float Larger = 1.5f;
    constexpr double Joy = 2.2;
    const Theme& theme = Application::Current().Service<Theme>();
    Node& badge = iconNext->node;
    const auto isKnown = [star] {
        const auto& progress = TrainingDataCache::Current().PromotionProgress();
        return progress && progress->currentStar >= star;
    };
    isRising = true;  // also for who has left and come back
    ApplyRank(*iconNext, *txtNext, *starsNext, star);
    promised->SetActive(false);
    starsNow->node.SetActive(false);
    starsNext->node.SetActive(false);
    PlayUISound("fanfare");
    VibrationManager::VibrateLong();
    const glm::vec2 way = (BoxIn(badge, iconNow->node).Centre() - BoxIn(badge, badge).Centre()) / 2.0f;
    ScaleTo(iconNow->node, 0, theme.Seconds("count") / 2);
    ScaleTo(badge, Larger, theme.Seconds("count") / 2).SetLoops(2, Tween::Loop::BackAndForth);
    co_await SlideTo(badge, badgeHome + way, theme.Seconds("count")).SetEase(Ease::InOutCubic);
    badge.Parent()->SetActive(false);  // so the other one has the middle
    iconNow->node.SetScale(1);
    starsNow->node.SetActive(true);
    ApplyRank(*iconNow, *txtNow, *starsNow, star);
    glory->SetActive(true);
    confetti->Play();
    PunchScale(iconNow->node, glm::vec3(0.25f), theme.Seconds("reveal"));
    co_await Seconds(Joy);
    co_await Until(isKnown);  // else the old one would be back on a slow line
    EndRise();
    Render();
}

void PromoteWindow::EndRise() {
    if (!std::exchange(isRising, false)) return;
    for (const Ref<Image>& icon : {iconNow, iconNext}) {
        Tweens::Current().Kill(icon->node);
        icon->node.SetScale(1);
    }
    for (const Ref<Control>& stars : {starsNow, starsNext}) stars->node.SetActive(true);
    iconNext->node.Parent()->SetActive(true);
    promised->SetActive(true);
    glory->SetActive(false);
    iconNext->node.SetAnchoredPosition(badgeHome);
}

void PromoteWindow::OnGoExamClicked() {
    ClosePage();
    Panels::Load(PanelType::TrainChoicePopupWindow);
}

void PromoteWindow::GoToTab(PanelType page) {
    ClosePage();
    if (auto* hub = MainSceneGuidePanel::Instance()) hub->SwitchPanel(PanelName(page).key);
}

}  // namespace MainGame
