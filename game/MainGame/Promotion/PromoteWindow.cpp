/*
 * Draws the player's present and next star from the cached promotion progress and leads to
 * whatever is still lacking. OnEnter names the progress and the rank names as sources for Render,
 * then asks for fresh progress if the cached one is stale. Render picks one of three pictures:
 * dashes without progress, the highest star, or the three conditions with their buttons. The
 * buttons change nothing here themselves: submitting goes through StarPromotionService, and the
 * others close this page before they open another.
 */
#include <algorithm>

#include "MainGame/Common/NodeSearch.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Hub/MainSceneGuidePanel.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "MainGame/Promotion/StarPromotionService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/formats/Format.h"
#include "ui/widgets/Control.h"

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
             OnSubmitClicked, OnGoDNumClicked, OnGoClassClicked, OnGoExamClicked)

protected:
    void OnEnter() override {
        shown.Open(*this, &PromoteWindow::Render,
                   {TrainingDataCache::Current().PromotionProgressChanged, RankLevelConfig::Current()});
        StarPromotionService::Current().RefreshPromotionProgressIfStale();
    }

private:
    void Render();
    void RenderEmpty();
    void RenderRequirements(const StarPromotionProgressModel& progress);
    void ApplyBranch(bool isMaxLevel);
    void ApplyRank(Image& icon, Control& name, int starLevel);
    // goInteractable follows finished unless it is given, so {.finished = true} turns the button
    // off and {} leaves it on. It must stay declared after finished, as its default reads that
    // field.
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
    Ref<Control> txtNow, txtNext;
    Ref<Label> dNumLabelText;
    int maxLevel = 9;  // stars count from 0
    PromoteItemBinding itemDNum, itemClass, itemExam;
    Ref<Button> btnSubmit;
    std::vector<std::string> starIcons;  // by star
    std::string finishSprite, unfinishedSprite;
    ShownData shown;
};

REGISTER(PromoteWindow)

void PromoteWindow::Render() {
    // Both buttons are tied to their commands before the progress is looked at, so this holds for
    // the empty picture too.
    WaitsFor(*btnSubmit, StarPromotionService::Current().promotions);
    WaitsFor(*itemExam.go, StarPromotionService::Current().quizzes);
    const auto& progress = TrainingDataCache::Current().PromotionProgress();
    if (!progress) return RenderEmpty();
    // The next star is at least one above the present one, even if the server's target lags
    // behind: star 3 with target 3 still gives 4.
    const int current = progress->currentStar, wanted = std::max(current + 1, progress->targetStar);
    // Either the server's word or the window's own limit ends the climb. With maxLevel 9 the
    // highest star is 8, as they count from 0; a limit of 0 or less makes star 0 the highest.
    const bool isMaxLevel = progress->isMaxStar || current >= std::max(maxLevel - 1, 0);
    ApplyRank(*iconNow, *txtNow, current);
    // A star beyond the known ranks has no name to show, so the present one is drawn twice
    // instead.
    const int next = wanted > RankLevelConfig::Current().MaxLevel() ? current : wanted;
    ApplyRank(*iconNext, *txtNext, next);
    ApplyBranch(isMaxLevel);
    btnSubmit->SetInteractable(!isMaxLevel && progress->canPromote);
    if (!isMaxLevel) RenderRequirements(*progress);
}

void PromoteWindow::RenderRequirements(const StarPromotionProgressModel& progress) {
    dNumLabelText->SetText(Fill(GetText("销量D数达到{{num}}"), {{"num", progress.districtDRequired}}));
    itemDNum.valueText->SetText(Format("{0}/{1}", progress.districtDLeft, progress.districtDRight));
    itemClass.valueText->SetText(Format("{0}/{1}", progress.trainingCompleted, progress.trainingRequired));
    // Where no D count is asked for, the state of the downlines decides about the first condition
    // in its place.
    const bool dReady = progress.districtDRequired >= 1 ? progress.districtDReady : progress.downlineReady;
    // The exam opens last: the first two conditions must be met, a quiz must exist, and it must
    // not have been passed already.
    const bool mayTakeQuiz = dReady && progress.trainingReady && progress.quizConfigured && !progress.quizPassed;
    ApplyItem(itemDNum, {.finished = dReady});
    ApplyItem(itemClass, {.finished = progress.trainingReady});
    ApplyItem(itemExam, {.finished = progress.quizPassed, .goInteractable = mayTakeQuiz});
}

void PromoteWindow::RenderEmpty() {
    ApplyRank(*iconNow, *txtNow, 0);
    ApplyRank(*iconNext, *txtNext, 1);
    ApplyBranch(false);
    // Without progress the first two ways stay open, since they only lead to other pages, while
    // exam and submission are shut because nothing shows that they are allowed.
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

void PromoteWindow::ApplyRank(Image& icon, Control& name, int starLevel) {
    // Stars past the last icon use the last one and negative stars the first: with 3 icons, star 5
    // takes index 2. An empty list leaves the sprite alone, which also keeps size() - 1 from
    // wrapping around.
    if (!starIcons.empty())
        icon.SetSprite(starIcons[std::min(static_cast<size_t>(std::max(starLevel, 0)), starIcons.size() - 1)]);
    const RankLevelConfig& ranks = RankLevelConfig::Current();
    // The name is looked up within the known ranks, but the fallback text uses the star as it was
    // given.
    const std::string title = ranks.GetLevelName(std::clamp(starLevel, 0, ranks.MaxLevel()), 1);
    name.SetText(title.empty() ? Fill(GetText("{{level}}级"), {{"level", starLevel}}) : title);
}

void PromoteWindow::ApplyItem(const PromoteItemBinding& item, Requirement requirement) {
    item.isFinishIcon->SetSprite(requirement.finished ? finishSprite : unfinishedSprite);
    item.go->SetInteractable(requirement.goInteractable);
}

void PromoteWindow::OnSubmitClicked() {
    StarPromotionService::Current().SubmitPromotion();
}

void PromoteWindow::OnGoExamClicked() {
    ClosePage();
    Panels::Load(PanelType::TrainChoicePopupWindow);
}

void PromoteWindow::GoToTab(PanelType page) {
    ClosePage();
    Panels::Close(PanelType::MePanel);  // it may have led here, and would lie over the tab
    if (auto* hub = MainSceneGuidePanel::Instance()) hub->SwitchPanel(PanelName(page).key);
}

}  // namespace MainGame
