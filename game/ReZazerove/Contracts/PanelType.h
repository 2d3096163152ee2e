#pragma once
#include <cstdint>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Every screen of the game. A member's name is the screen's key: the name of its file and of its node. The codes are
// stable, for whoever stores or sends them. Panels/Panels.h opens and closes them.
enum class PanelType : int32_t {
    // no panel
    none = 0,
    // start-up and login
    LoadingPanel = 1,
    MainPanel = 2,
    GamePanel = 3,
    SettingPanel = 4,
    LoginPanel = 5,
    SelectCharacterPanel = 6,
    UserAgreementPanel = 7,
    LoginRequestWindow = 8,
    AuthLoginWindow = 9,
    LoginFailedWindow = 10,
    // main hub and town
    MainSceneGuidePanel = 101,
    TownPanel = 102,
    ZonePanel = 103,
    BuildWindow = 104,
    // shared mini-game screens
    StartPanel = 201,
    WinPanel = 202,
    LosePanel = 203,
    GameOverPanel = 204,
    StaminaWindow = 205,
    // tile-tapping game
    PianoTilesModeSelectPanel = 301,
    PianoTilesHUDPanel = 302,
    PianoTilesGameOverPanel = 303,
    // café game
    CafeStartPanel = 401,
    CafeGamePanel = 402,
    CafeResultPanel = 403,
    // shop, bag and items
    ShopPanel = 501,
    ShopBuyWindow = 502,
    BagPanel = 503,
    ItemWindow = 504,
    ItemUseWindow = 505,
    ItemObtainedWindow = 506,
    GetRareItemWindow = 507,
    // friends, clients and team
    FriendsClientsWindow = 601,
    TeamPanel = 602,
    MyTeamPanel = 603,
    TeamNotesWindow = 604,
    TeamGetGWTipPanel = 605,
    SelectionsWindow = 606,
    GetClientWindow = 607,
    GiftPanel = 608,
    MainMessageWindow = 609,
    ChoiceDownlineAreaWindow = 610,
    // stages, rank, sign-in, profile, notices, daily quiz
    StagePanel = 701,
    RankPanel = 702,
    SignInPanel = 703,
    MePanel = 704,
    NoticePanel = 705,
    LevelNextPanel = 706,
    DailyProblemWindow = 707,
    // stories, guides and promotion battle
    StoryDialogPanel = 801,
    GuideOverlayPanel = 802,
    DIntroPanel = 803,
    PromoteBattlePanel = 804,
    StoryReviewPanel = 805,
    StoryListWindow = 806,
    // training
    TrainPanel = 901,
    TrainScenePanel = 902,
    TrainSelectWindow = 903,
    TrainFinishWindow = 904,
    TrainFinishTipWindow = 905,
    TrainDownlineWindow = 906,
    TrainDownlineScenePanel = 907,
    VideoPopupWindow = 908,
    // dispatch and promotion
    DispatchWindow = 1001,
    DispatchFinishWindow = 1002,
    PromoteDelayWindow = 1003,
    PromoteTimeAddWindow = 1004,
    PromoteWindow = 1005,
    TrainChoicePopupWindow = 1006,
    // archives, equipment and fashion
    ArchivesPanel = 1101,
    EquipDetailPanel = 1102,
    EquipUpgradePanel = 1103,
    EquipBookPanel = 1104,
    FashionListPanel = 1105,
    EquipAndFashionIntroPanel = 1106,
    EquipAndFashionVideoPanel = 1107,
    EquipAndFashionSkeletalPanel = 1108,
    FashionShowVideoPanel = 1109,
    // common pop-ups
    GetHealthWindow = 1201,
    ChoicePopupWindow = 1202,
    FavorabilityChangeWindow = 1203,
    SceneUnlockTipWindow = 1204,
    CommonBlockTipsPanel = 1205,
    // Gate of Opportunity prize draw
    GateOfOpportunity = 9001,
    GateOfOpportunityDesc = 9002,
    GateOfOpportunityAction = 9003,
    GateOfOpportunityDraw = 9004,
    GateOfOpportunityRedeemTip = 9005,
    // service overlays
    FeedbackPanel = 10001,
    CaptureGuardOverlayPanel = 10002,
    MiniGameAdPopupWindow = 10003,
    // debug
    DebugGmConsolePanel = 9999001,
};
DESCRIBE_ENUM(PanelType, none, LoadingPanel, MainPanel, GamePanel, SettingPanel, LoginPanel, SelectCharacterPanel,
              UserAgreementPanel, LoginRequestWindow, AuthLoginWindow, LoginFailedWindow, MainSceneGuidePanel,
              TownPanel, ZonePanel, BuildWindow, StartPanel, WinPanel, LosePanel, GameOverPanel, StaminaWindow,
              PianoTilesModeSelectPanel, PianoTilesHUDPanel, PianoTilesGameOverPanel, CafeStartPanel, CafeGamePanel,
              CafeResultPanel, ShopPanel, ShopBuyWindow, BagPanel, ItemWindow, ItemUseWindow, ItemObtainedWindow,
              GetRareItemWindow, FriendsClientsWindow, TeamPanel, MyTeamPanel, TeamNotesWindow, TeamGetGWTipPanel,
              SelectionsWindow, GetClientWindow, GiftPanel, MainMessageWindow, ChoiceDownlineAreaWindow, StagePanel,
              RankPanel, SignInPanel, MePanel, NoticePanel, LevelNextPanel, DailyProblemWindow, StoryDialogPanel,
              GuideOverlayPanel, DIntroPanel, PromoteBattlePanel, StoryReviewPanel, StoryListWindow, TrainPanel,
              TrainScenePanel, TrainSelectWindow, TrainFinishWindow, TrainFinishTipWindow, TrainDownlineWindow,
              TrainDownlineScenePanel, VideoPopupWindow, DispatchWindow, DispatchFinishWindow, PromoteDelayWindow,
              PromoteTimeAddWindow, PromoteWindow, TrainChoicePopupWindow, ArchivesPanel, EquipDetailPanel,
              EquipUpgradePanel, EquipBookPanel, FashionListPanel, EquipAndFashionIntroPanel, EquipAndFashionVideoPanel,
              EquipAndFashionSkeletalPanel, FashionShowVideoPanel, GetHealthWindow, ChoicePopupWindow,
              FavorabilityChangeWindow, SceneUnlockTipWindow, CommonBlockTipsPanel, GateOfOpportunity,
              GateOfOpportunityDesc, GateOfOpportunityAction, GateOfOpportunityDraw, GateOfOpportunityRedeemTip,
              FeedbackPanel, CaptureGuardOverlayPanel, MiniGameAdPopupWindow, DebugGmConsolePanel)

// Marks an enumeration as a catalogue of panels.
template <class Enum>
inline constexpr bool UIPanelTypeAttribute = false;
template <>
inline constexpr bool UIPanelTypeAttribute<PanelType> = true;

// "BagPanel"; the number for a value that is no member.
inline std::string Key(PanelType panelType) {
    return EnumName(panelType);
}

}  // namespace ReZazerove
