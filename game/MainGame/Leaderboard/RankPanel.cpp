// The leaderboard: three on the podium, who can be worshipped, and everybody else in a list. A tap visits a profile.
#include "MainGame/Common/ListFace.h"
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Common/WaitsFor.h"
#include "MainGame/Core/FirstWith.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Core/Signals.h"
#include "MainGame/Core/Telling.h"
#include "MainGame/Leaderboard/RankDataService.h"
#include "MainGame/Leaderboard/RankMockData.h"
#include "MainGame/Profile/MePanelContext.h"
#include "MainGame/Profile/RankLevelConfig.h"
#include "ReZazerove/Contracts/PanelType.h"
#include "ReZazerove/Storage/LocalStorage.h"
#include "ReZazerove/Tools/NumberFormat.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ReZazeroveUI/Panels/Panels.h"
#include "ReZazeroveUI/Widgets/ScrollCellsView.h"
#include "core/formats/Format.h"
#include "ui/Motion.h"

namespace MainGame {

// The level's name is looked up by gender too, which comes from the identity code in two steps,
// the first result feeding the second.
static std::string ShownLevel(const RankRowModel& row) {
    const auto configured = MePanelViewData::ResolveConfigGender(row.identityCode);
    return RankLevelConfig::Current().GetLevelNameOrRaw(row.realLevel,
                                                        MePanelViewData::ResolveGender(row.identityCode, configured));
}

// A row of the list below the podium. It opens nothing itself: a tap publishes the player's id,
// and RankPanel, which knows the source of the data, turns that into a visit.
class RankItemCell : public ScrollCellItem {
public:
    DESCRIBE(RankItemCell, ScrollCellItem, txtRankNum, txtNickName, txtLevel, avatarDisplay)

protected:
    void OnGetData(const CellData& data) override {
        const RankRowModel* row = data.As<RankRowModel>();
        // Data of another type leaves the cell as it was.
        if (!row) return;
        playerId = row->playerId;
        txtRankNum->SetText(std::to_string(row->rankNo));
        txtNickName->SetText(ShownName(*row));
        txtLevel->SetText(ShownLevel(*row));
        avatarDisplay->SetCharacter(row->identityCode, CharacterAssetType::Avatar);
    }

    void OnReset() override {
        // Without an id OnClick publishes nothing, so a cell that has been reset cannot lead to
        // the player it showed before.
        playerId = 0;
        avatarDisplay->Clear();
    }

    void OnClick() override {
        if (playerId > 0) SignalBus::Publish(RankRowClickedSignal{playerId});
    }

private:
    Ref<Label> txtRankNum, txtNickName, txtLevel;
    Ref<CharacterDisplay> avatarDisplay;
    int32_t playerId = 0;
};

// One step of the podium.
class Top3Slot : public Component {
public:
    static constexpr bool HasRectangle = true;

    // Null stands for a step that nobody has reached: the texts are emptied, the id becomes 0 and
    // both buttons are switched off, so nothing of an earlier row remains. The figure is left to
    // RankPanel::ApplyFromSource, which chooses it by the source of the data.
    void RenderSlot(const RankRowModel* row) {
        playerId = row ? row->playerId : 0;
        rankText->SetText(row ? ShownLevel(*row) : "");
        nickText->SetText(row ? ShownName(*row) : "");
        numText->SetText(row ? ToDisplayString(row->worshipCount) : "");
        worshipBtn->SetInteractable(row != nullptr);
        WaitsFor(*worshipBtn, RankDataService::Current().worships);
        rankBtn->SetInteractable(row != nullptr);
    }

    Ref<CharacterDisplay> display;

    DESCRIBE(Top3Slot, Component, display, rankText, nickText, numText, worshipBtn, rankBtn, OnWorshipClicked,
             OnProfileClicked)

private:
    // Id 0 is not held back here as it is in the list cell; RankPanel::OnRowClicked drops it.
    void OnProfileClicked() { SignalBus::Publish(RankRowClickedSignal{playerId}); }

    void OnWorshipClicked() {
        RankDataService& ranking = RankDataService::Current();
        // The steps share one service, so while a worship from one of them is under way, a tap on
        // another sends nothing either.
        if (!ranking.IsWorshipping()) Tell(ranking.Worship(playerId), {}, TellOfReward);
    }

    static void TellOfReward(const RequestResult<RankWorshipResultModel>& worship) {
        // A worship without a known reward passes without sound or toast, instead of announcing
        // zero coins.
        if (worship.data->rewardQuantity <= 0) return;
        PlaySound("gold");
        ToastInTurn(Fill(GetText("膜拜成功，获得金币 ×{{count}}"), {{"count", worship.data->rewardQuantity}}));
    }

    Ref<Label> rankText, nickText, numText;
    Ref<Button> worshipBtn, rankBtn;
    int32_t playerId = 0;
};

// Draws podium and list from one set of rows. SourceRows chooses between live and sample data,
// ApplyFromSource deals the rows out, and OnRowClicked asks SourceRows again to find who was
// tapped. ShownData is given ApplyFromSource along with the two services that the picture depends
// on.
class RankPanel : public BasePanel {
public:
    DESCRIBE(RankPanel, BasePanel, listView, face, useMockData, tipGroup, no1, no2, no3)

protected:
    void OnStart() override { SignalBus::Subscribe(this, &RankPanel::OnRowClicked); }

    void OnEnter() override {
        // Hidden before PlayTipOnce, which returns early once the tip has been seen and would
        // leave the group as it stood.
        tipGroup->node.SetActive(false);
        PlayTipOnce();
        if (useMockData) Log::Info("[RankPanel] mock 开关已打开：榜单/详情用 RankMockData；被膜拜次数取线上真实数据");
        shown.Open(*this, &RankPanel::ApplyFromSource, {RankDataService::Current(), RankLevelConfig::Current()});
    }

    void OnExit() override {
        tipSequence.Kill();
        // The figures are released on leaving; ApplyFromSource sets them again.
        for (const Ref<Top3Slot>& slot : {no1, no2, no3}) slot->display->ReleaseAll();
    }

private:
    static constexpr std::string_view PrefTipShown = "RankPanelTipShown";

    void PlayTipOnce() {
        auto& storage = ILocalStorage::Current();
        if (storage.GetInt(PrefTipShown) != 0) return;
        // Noted before the animation starts, so a tip that is cut short by leaving counts as
        // shown.
        storage.SetInt(PrefTipShown, 1);
        tipGroup->node.SetActive(true);
        tipGroup->SetAlpha(0);
        // Half a second to appear, two to read, half a second to vanish: three in all.
        tipSequence = Sequence().Append(FadeTo(*tipGroup, 1, 0.5f)).Interval(2).Append(FadeTo(*tipGroup, 0, 0.5f));
        tipSequence.OnCompleted(this, [this] { tipGroup->node.SetActive(false); });
    }

    // The sample too has the real counts of worship.
    std::vector<RankRowModel> SourceRows() const {
        const std::vector<RankRowModel>& live = RankDataCache::Current().Rows();
        if (!useMockData) return live;
        std::vector<RankRowModel> rows = RankMockData::Rows();
        // Only the count is taken over, matched by player id. A sample player who is missing from
        // the live rows keeps the count of the table.
        for (RankRowModel& row : rows)
            if (const RankRowModel* real = FirstWith(live, &RankRowModel::playerId, row.playerId))
                row.worshipCount = real->worshipCount;
        return rows;
    }

    void ApplyFromSource() {
        std::vector<RankRowModel> rows = SourceRows();
        size_t place = 0;
        for (const Ref<Top3Slot>& slot : {no1, no2, no3}) {
            // The place moves on only when a row is there. With two rows it ends at 2, and the
            // third step is rendered with null.
            const RankRowModel* row = place < rows.size() ? &rows[place++] : nullptr;
            slot->RenderSlot(row);
            if (useMockData)
                slot->display->ShowPrefabFallback();
            else
                row ? slot->display->SetCharacter(row->identityCode) : slot->display->SetNpc("");
        }
        // Takes off just the rows that the podium has used, so it stays within range for a short
        // board: of 40 rows 37 remain, of two none.
        rows.erase(rows.begin(), rows.begin() + static_cast<ptrdiff_t>(place));
        // Asked before the rows are moved into the list. Empty refers to the list alone: three
        // rows fill the podium and still count as empty here.
        face->Show(RankDataService::Current(), rows.empty());
        listView->InitView(std::move(rows));
    }

    void OnRowClicked(const RankRowClickedSignal& signal) {
        if (signal.PlayerId <= 0) return;
        // Kept in a local because the row found next points into it.
        const std::vector<RankRowModel> rows = SourceRows();
        const RankRowModel* row = FirstWith(rows, &RankRowModel::playerId, signal.PlayerId);
        // The board may have changed since it was drawn; a player no longer on it is visited by id
        // alone.
        MePanelContext visit = row ? MePanelContext::FromRankRow(*row) : MePanelContext{.PlayerId = signal.PlayerId};
        // The profile has to read from the same source as the board, or a sample player would be
        // looked up among the real ones.
        visit.UseMockData = useMockData;
        Panels::Load(PanelType::MePanel, visit);
    }

    Ref<ScrollCellsView> listView;
    Ref<ListFace> face;
    bool useMockData = false;
    Ref<CanvasGroup> tipGroup;
    Ref<Top3Slot> no1, no2, no3;

    ShownData shown;
    Tween tipSequence;
};

REGISTER(RankItemCell, Top3Slot, RankPanel)

}  // namespace MainGame
