#pragma once
#include <optional>
#include <string>
#include <vector>

#include "GameServerApi/Career/DispatchModels.h"
#include "MainGame/Core/Assets/HeldAssets.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Core/ShownData.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "assets/Catalog.h"
#include "ui/widgets/Bars.h"

namespace MainGame {

struct DispatchStateChangedSignal;

struct CityMapEntry {
    AssetReference<Sprite> mapReference;
    std::string cityKey, descKey;
    DESCRIBE(CityMapEntry, Record, mapReference, cityKey, descKey)
};

// Sends one member to a city for three hours, and calls them home. It is opened with a PanelRelationParam and shows
// what the dispatch cache holds; its commands go on when it is closed.
class DispatchWindow : public BasePanel {
public:
    DESCRIBE(DispatchWindow, BasePanel, btn_go, txt_title, txt_address, txt_desc, img_city, lastTime, txt_time,
             progressBar, progressNodes, txt_rewardsTitle, rewardContent, rewardCell, cityMaps, OnActionClicked)

protected:
    void OnEnter() override;
    void OnUpdate() override;
    void OnExit() override;

private:
    // Unknown: the list has not come, so nobody may be sent.
    enum class DispatchState { Idle, Dispatching, ReadyToClaim, Unknown };

    void CloseIfHeLeft();
    void OnDispatchStateChanged(const DispatchStateChangedSignal& signal);
    void RequestRefresh();
    Task RefreshRoutine();
    const ActiveDispatchModel* FindMine() const;
    void ShowCache();
    void SetState(DispatchState next);
    void UpdateButton();
    void UpdateProgressUI();
    void ApplyLocation();
    void LoadCityMap(const CityMapEntry& city);
    void RenderRewards(const std::vector<GameFriendDispatchRewardModel>& rewards);

    void OnActionClicked();
    void DoDispatch();
    void DoClaim();
    template <class Result>
    void Follow(const Command<Result>& command, std::string_view failureLine);

    Ref<Button> btn_go;
    Ref<Label> txt_title, txt_address, txt_desc, txt_time;
    Ref<Image> img_city;
    Ref<ProgressBar> progressBar;
    std::vector<Ref<Node>> progressNodes;
    Ref<Node> lastTime, txt_rewardsTitle, rewardContent;
    TemplateRef rewardCell;
    std::vector<CityMapEntry> cityMaps;

    ShownData shown;
    int32_t relationId = 0;
    DispatchState state = DispatchState::Unknown;
    std::optional<ActiveDispatchModel> active;
    int32_t remainSeconds = 0;  // as shown
    bool refreshInFlight = false, refreshQueued = false;
    HeldAssets cityMap;
};

}  // namespace MainGame
