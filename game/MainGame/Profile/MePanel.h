#pragma once
#include "MainGame/Core/Assets/ScreenAssetLoaders.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Equipment/EquipPieceView.h"
#include "MainGame/Fashion/FashionDisplay.h"
#include "MainGame/Profile/MePanelContext.h"
#include "MainGame/Profile/MePanelHonorRing.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/Canvas.h"

namespace MainGame {

// The profile: the player's own, or with a MePanelContext that of somebody on the leaderboard, where nothing can be
// changed. Own names and numbers are written by the UserDataBinder on its node, the heart is LifeHearts' business.
class MePanel : public BasePanel {
public:
    void SetContextObject(PanelData data) override;
    bool IsVisitor() const { return panelContext.IsVisitor(); }

    // ---- For the list of outfits, which uses this screen as its mirror
    void SetFashionListOverlay(bool on);
    void ReleaseNonCurrentFashionCache();
    bool IsFashionLoading() const { return fashion->IsLoading(); }

    DESCRIBE(MePanel, BasePanel, front, ownOnly, detailOnly, equips, equipSlots, fashion, outfitWaits, honorRoot,
             levelText, levelBoxSkeletalRoot, nicknameText, iqText, eqText, aqText, influenceText, OpenFashionList)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    void ApplyMode();
    void ApplyVisitorGating();
    void OnRankLevelTable(bool loaded);
    void Render();
    void ApplyVisitorView();
    int32_t ResolveGender() const;
    std::string IdentityCode() const;

    void RequestOwnData();
    void RequestVisitorData();
    Task FetchVisitorData();
    void TakeSampleData();
    void TakeDetail(const RankDetailModel& detail);
    void ForgetVisitor();

    void ApplyLevelName();
    int32_t ShownWorldLevel() const;  // -1 when it is not known
    void ApplyLevelBox(int32_t worldLevel);
    void ApplyEquipsFromCache();

    void ApplyFashionDisplay();
    void ApplyFashionDisplayFor(int32_t fashionId);
    void OnFashionPreview(const FashionPreviewSignal& signal);
    void OpenFashionList();

    Ref<Node> front;  // all but the room and the figure
    std::vector<Ref<Node>> ownOnly;
    std::vector<Ref<Node>> detailOnly;  // hidden until a visited player's detail is here
    Ref<CanvasGroup> equips;
    std::vector<Ref<EquipPieceView>> equipSlots;  // each with a Button
    Ref<FashionDisplay> fashion;
    Ref<HonorRingView> honorRoot;
    Ref<Label> levelText, nicknameText, iqText, eqText, aqText, influenceText;
    Ref<Node> outfitWaits;  // in the empty mirror
    Ref<Node> levelBoxSkeletalRoot;

    MePanelContext panelContext;
    int32_t requestedDetailPlayerId = -1;  // the next three are always this player's
    std::optional<MePanelViewData> visitorData;
    int32_t visitorRingCount = 0;
    std::string visitorPhone;
    VersionedLoad detailLoad;

    std::optional<int32_t> previewedFashionId;
    MePanelAssetLoader assets;
    ShownData shown;
    LevelBoxSkeletalTicket levelBoxTicket;
    Ref<Node> levelBox;
    int32_t currentLevelBoxIndex = -1;  // shown or on its way
};

}  // namespace MainGame
