#pragma once
#include <optional>
#include <string>
#include <vector>

#include "MainGame/Common/Tooltips.h"
#include "MainGame/Core/ECGlobal.h"
#include "MiniGames/Session/Match.h"
#include "ReZazeroveUI/Localization/LocalizationRefreshable.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Pieces.h"

// The panels around a round. They never touch a game: every decision leaves them as an event.
namespace MiniGames {

// Names the shared level, on a label or on the plate of its node.
class MiniGameLevelView : public Component, public ILocalizationRefreshable {
public:
    void Refresh();
    void SetLevel(int32_t level) { MiniGameLevelState::SetCurrentLevel(level); }
    void RefreshLocalization() override { Refresh(); }
    DESCRIBE(MiniGameLevelView, Component, levelText, isAboveBoard)

protected:
    void OnEnabled() override;
    void OnDisabled() override;

private:
    Ref<Label> levelText;
    bool isAboveBoard = false;  // it keeps the level of a board that is won
};

class StartPanel : public BasePanel {
public:
    // What the start button does, in this order.
    bool jumpscene = false;
    std::string sceneName = "GameScene";
    bool openPanel = false;  // and closes itself
    std::string panelname;
    bool sentEvent = false;  // GameStart

    DESCRIBE(StartPanel, BasePanel, jumpscene, sceneName, openPanel, panelname, sentEvent, collectionButton, price,
             OnClickStart, OnClickHome, OnClickCollection, OnClickStamina)

protected:
    void OnEnter() override;

private:
    void OnClickStart();
    void OnClickHome() { ReturnHome(); }
    void OnClickCollection() { OpenPanelByPanelName("CollectionPanel"); }
    void OnClickStamina();
    void Begin();

    Ref<Button> collectionButton;
    Ref<Plate> price;
};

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
             emblem, notice, OnClickNext, OnClickBack, OnClickBackToMain)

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
    Ref<Label> previewName, notice;
    TemplateRef rewardItemPrefab;
    Ref<Node> rewardContent;
    // A find takes the emblem's place, and all rewards stand below it. Coins alone stand below the emblem.
    Ref<Node> emblem, findPlace, coinPlace;
};

// "FailPanel" when the time is up, "FailPanel2" when the lives are. A game may show it with the key of a headline of
// its own, and closes it itself when it has revived the round.
class FailPanel : public BasePanel {
public:
    DESCRIBE(FailPanel, BasePanel, outOfLives, picture, headline, offer, OnClickClose, OnClickRestart,
             OnClickBackToMain, OnClickRevive)

protected:
    void OnEnter() override;

private:
    void OnClickClose();
    void OnClickRestart();
    void OnClickBackToMain();
    void OnClickRevive();
    void Restart();
    void Revive(uint32_t askedIn);

    bool outOfLives = false;
    Ref<Image> picture;
    Ref<Label> headline, offer;
    uint32_t showing = 0;  // counts them: a film revives only the loss that it was watched for
};

// Beside the SettingPanel that is shown as "PausePanel".
class PausePanel : public Component {
public:
    DESCRIBE(PausePanel, Component, OnClickClose, OnClickRestart, OnClickBackToMain)

private:
    void OnClickClose();
    void OnClickRestart();
    void OnClickBackToMain() { ReturnHome(); }
};

// A panel whose only control closes it.
class MiniGameFeedbackPanel : public BasePanel {
public:
    DESCRIBE(MiniGameFeedbackPanel, BasePanel, closeButton)

protected:
    void OnStart() override;

private:
    void Close();
    Ref<Button> closeButton;
};

}  // namespace MiniGames
