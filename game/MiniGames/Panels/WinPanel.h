#pragma once
#include <string>
#include <vector>

#include "MainGame/Common/Tooltips.h"
#include "MainGame/Core/ECGlobal.h"
#include "MiniGames/MiniGames.h"
#include "MiniGames/Session/Match.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Pieces.h"

namespace MiniGames {

// One reward, on an ItemCell.
class RewardItemElement : public Component, public IRewardItem {
public:
    void Show(const RewardItem& reward);
    void CountUp(float delay);  // to the quantity that it shows
    const std::string& ItemCode() const override { return itemCode; }
    DESCRIBE(RewardItemElement, Component)

private:
    std::string itemCode;
    int32_t quantity = 0;
};

// Shown by the game, and told by the session what the win has brought: before it opens, or while it is open.
class WinPanel : public BasePanel {
public:
    using RewardItem = MiniGames::RewardItem;
    static constexpr std::string_view SrFragmentItemCode = MainGame::ECGlobal::SrFragmentItemCode;
    enum class Settlement { None, UnderWay, Overdue, Failed };

    static void DeliverRewards(std::vector<RewardItem> rewards);
    static void Announce(Settlement settlement);  // why there are none yet
    static void ClearPendingRewards();

    DESCRIBE(WinPanel, BasePanel, previewItem, previewName, findPlace, coinPlace, rewardItemPrefab, rewardContent,
             emblem, notice, account, OnClickNext, OnClickBack, OnClickBackToMain)

protected:
    void OnEnter() override;

private:
    struct News {
        std::vector<RewardItem> rewards;
        Settlement settlement = Settlement::None;
    };
    static void Tell(News news);
    void Show(const News& news);
    void OnClickNext();
    void OnClickBack();
    void OnClickBackToMain() { ReturnHome(); }
    void NextLevel();

    Ref<RewardItemElement> previewItem;
    Ref<Label> previewName, notice, account;
    TemplateRef rewardItemPrefab;
    Ref<Node> rewardContent;
    // A find takes the emblem's place, and all rewards stand below it. Coins alone stand below the emblem.
    Ref<Node> emblem, findPlace, coinPlace;
};

}  // namespace MiniGames
