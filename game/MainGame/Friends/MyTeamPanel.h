#pragma once
#include "MainGame/Core/ShownData.h"
#include "MainGame/Friends/FriendCards.h"
#include "MainGame/Friends/FriendScreens.h"
#include "MainGame/Friends/Whereabouts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Button;
}  // namespace engine
namespace ReZazerove {
class RedDotComponent;
}

namespace MainGame {

// The name, the tag and the figure of the detail screen. It leaves the relation's guide anchor to the roster's card.
class MyTeamPanelCharacterDisplay : public FriendBaseItem {
public:
    DESCRIBE(MyTeamPanelCharacterDisplay, FriendBaseItem)

protected:
    bool ShouldBindGuideAnchor() const override { return false; }
};

// One relation, and the next step of its road: gifts, the promotion battle, dispatches, its chat and its stories.
// It shows what the caches hold, and follows them.
class MyTeamPanel : public BasePanel, public IPanelContext<MyTeamPanelContext> {
public:
    static constexpr const char *GIFT_BUTTON_ANCHOR = "myTeam.gift", *StoryAnchorId = "myTeam.story",
                                *PromoteAnchorId = "myTeam.promote", *UpgradeAnchorId = "myTeam.upgrade";

    void SetContext(const MyTeamPanelContext& value) override { context = value; }
    bool IsLinJiaHui() const { return context.CharacterCode == FriendGiftRules::LinJiaHuiCode; }

    // ---- For guides
    const FriendViewData* Relation() const;  // whom it shows; none before the roster is there
    Node* GetGiftButtonTransform() const;
    bool HasStoryBeforeGifts() const;  // one that waits to be read: until then no gift is taken
    // What to press next for this relation, or for the one that is shown when it is 0.
    std::optional<std::string> TryGetAcquisitionActionAnchorId(int64_t relationId) const;

    DESCRIBE(MyTeamPanel, BasePanel, characterDisplay, sceneSlot, stage, text_affection, text_affectionLabel,
             img_affectionProgress, text_team, text_influenceNum, text_iqNum, text_eqNum, text_aqNum, giftButton,
             btnAttack, btnUpgrade, whereabouts, storyRedDot, OnGiftClicked, OnAttackClicked, OnUpgradeClicked,
             OnMessageClicked, OnStoryClicked, OnDispatchClicked)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    bool HasRelation(std::string_view toastIfNot) const;

    // ---- The character
    void BuildView();
    Task SetScene();
    void ShowFigure(int32_t status);
    void HideScene();

    // ---- The figures and the buttons
    void Render();
    void ApplyAffection();
    void ApplyInfoStats(const FriendViewData* relation);
    void RefreshRedDots();
    void PlayStoryHooks() const;

    // ---- Taps
    void OnGiftClicked();
    void OnAttackClicked();
    void OnUpgradeClicked();
    void OnMessageClicked();
    void OnStoryClicked();
    void OnDispatchClicked();

    void HandleChallengeSucceeded(int32_t relationId, int32_t promotedToStatus);
    Task OpenZoneAfterChallengeClosed(int32_t relationId);

    Ref<FriendBaseItem> characterDisplay;
    Ref<Node> sceneSlot;  // a friend at home
    Ref<Node> stage;      // anybody else, before the town
    Ref<Label> text_affection, text_affectionLabel;
    Ref<ProgressBar> img_affectionProgress;
    Ref<Label> text_team, text_influenceNum, text_iqNum, text_eqNum, text_aqNum;
    Ref<Button> giftButton, btnAttack, btnUpgrade;
    Ref<RedDotComponent> storyRedDot;
    Ref<Whereabouts> whereabouts;

    MyTeamPanelContext context;
    CharacterAssetLoader sceneAssetLoader;
    Ref<Node> currentSceneInstance;
    ShownData shown;
};

}  // namespace MainGame
