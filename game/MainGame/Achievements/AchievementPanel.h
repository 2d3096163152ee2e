#pragma once
#include <string>
#include <vector>

#include "GameServerApi/Career/AchievementModels.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/MainGame.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ServerConnection/Requests/ServerRequestContext.h"

namespace engine {
class Button;
class Label;
class ProgressBar;
class ScrollView;
}  // namespace engine

namespace MainGame {

// One goal: how far it is, what it pays, and the button that claims it.
class AchievementElement : public Component {
public:
    static constexpr bool HasRectangle = true;

    void Bind(const AchievementItemModel& item, const std::string& desc);
    Event<int32_t> ClaimClicked;  // with the achievement's id

    DESCRIBE(AchievementElement, Component, nameText, descText, progressBar, btnUnfinished, btnFinished, btnClaimed,
             rewardRoot, randomRewardIcon, OnClaim)

private:
    void ShowRewards(const AchievementItemModel& item);
    void OnClaim() { ClaimClicked(achievementId); }

    Ref<Label> nameText, descText;
    Ref<ProgressBar> progressBar;
    Ref<Button> btnFinished;
    Ref<Node> btnUnfinished, btnClaimed;
    Ref<Node> rewardRoot;  // its children are the places for rewards
    std::string randomRewardIcon;
    int32_t achievementId = 0;
};

// The achievements, a tab for each series.
class AchievementPanel : public BasePanel {
public:
    // The three known ones first, the others as the server has them.
    static std::vector<std::string> CollectSeriesCodes(const AchievementListModel& list);
    static std::string SeriesDisplayName(const std::string& series);
    static std::string BuildConditionText(const AchievementItemModel& item);
    static std::string ResolveRankLevelName(int32_t worldLevel);

    void SelectSeriesBySlot(size_t slot);

    DESCRIBE(AchievementPanel, BasePanel, scroll, elementTemplate, tabRoot, face)

protected:
    void OnStart() override;
    void OnEnter() override;

private:
    Task Refresh();
    void Render();
    void SyncTabs();
    void OnElementClaimClicked(int32_t achievementId);

    Ref<ScrollView> scroll;
    TemplateRef elementTemplate;
    Ref<ListFace> face;
    Ref<Node> tabRoot;  // its children are the places for tabs

    std::vector<std::string> seriesCodes;
    std::string selectedSeries;
    ShownData shown;
};

}  // namespace MainGame
