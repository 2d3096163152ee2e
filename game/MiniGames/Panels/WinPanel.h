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

// One reward, on an ItemCell, or on an Image, which says no number.
class RewardItemElement : public Component, public IRewardItem {
public:
    void Show(const RewardItem& reward);
    const std::string& ItemCode() const override { return itemCode; }
    DESCRIBE(RewardItemElement, Component)

private:
    std::string itemCode;
};

// Shown by the game, and told by the session what the win has brought: before it opens, or while it is open.
class WinPanel : public BasePanel {
public:
    using RewardItem = MiniGames::RewardItem;
    static constexpr std::string_view SrFragmentItemCode = MainGame::ECGlobal::SrFragmentItemCode;

    static void DeliverRewards(std::vector<RewardItem> rewards);
    static void ClearPendingRewards();

    DESCRIBE(WinPanel, BasePanel, previewItem, rewardItemPrefab, rewardContent, coming, OnClickNext, OnClickBack,
             OnClickBackToMain)

protected:
    void OnEnter() override;

private:
    struct Pending {
        std::vector<RewardItem> rewards;
    };
    void Show(const std::vector<RewardItem>& rewards);
    void OnClickNext();
    void OnClickBack();
    void OnClickBackToMain() { ReturnHome(); }
    void NextLevel();

    Ref<RewardItemElement> previewItem;
    TemplateRef rewardItemPrefab;
    Ref<Node> rewardContent, coming;
};

}  // namespace MiniGames
