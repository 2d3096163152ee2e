/*
 * Lets the player pick one downline who has no training slot and passes that relation id to the
 * lesson choice. Render is tied to both the slots and the roster: it filters the cached downlines,
 * and Show then settles the choice and fills the list. The rows hold no choice of their own;
 * BindRow sets their toggles from chosenRelationId, and a tap writes back to it and refreshes the
 * list. Confirming loads TrainSelectWindow with the id and closes this page.
 */
#include "MainGame/Common/ListFace.h"
#include "MainGame/Common/PanelRelationParam.h"
#include "MainGame/Common/People/CharacterDisplay.h"
#include "MainGame/Core/ShownData.h"
#include "MainGame/Friends/FriendDataService.h"
#include "MainGame/MainGame.h"
#include "MainGame/Training/TrainingDataService.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "core/Changes.h"
#include "ui/widgets/ScrollView.h"
#include "ui/widgets/Toggle.h"

namespace MainGame {

class TrainDownlineElement : public Component {
public:
    static constexpr bool HasRectangle = true;

    // Runs again whenever the list reuses the row. The toggle is set silently so that binding does
    // not count as a tap, and the picture is cleared first because an empty friendId would
    // otherwise leave the previous person's picture standing.
    void Setup(const FriendViewData& data, bool isChosen) {
        RelationId = data.relationId;
        txt_name->SetText(data.displayName);
        toggle->SetOnSilently(isChosen);
        characterDisplay->Clear();
        if (!data.friendId.empty())
            characterDisplay->SetNpc(data.friendId, CharacterAssetType::HalfLengthPhoto, data.status);
    }

    // Zero until the first Setup, which is how BindRow recognises a fresh row; Render lets no id
    // below 1 into the list.
    int32_t RelationId = 0;
    Ref<Toggle> toggle;
    DESCRIBE(TrainDownlineElement, Component, characterDisplay, toggle, txt_name)

private:
    Ref<CharacterDisplay> characterDisplay;
    Ref<Label> txt_name;
};

// The downlines who are in no training; the first is chosen already.
class TrainDownlineWindow : public BasePanel {
public:
    DESCRIBE(TrainDownlineWindow, BasePanel, content, face, OnConfirmClicked)

protected:
    void OnEnter() override {
        hasToldOfNone = false;
        shown.Open(*this, &TrainDownlineWindow::Render, {slots, roster});
    }
    // An empty list also puts chosenRelationId back to 0, so the next showing starts from its
    // first downline.
    void OnExit() override { Show({}); }

private:
    void Render();
    void Show(std::vector<FriendViewData> list);
    void BindRow(Node& row, int index);
    void OnConfirmClicked();

    Ref<List> content;  // it keeps its rows for the next showing
    Ref<ListFace> face;
    AuthorityFetch& slots = TrainingDataService::Current().FriendSlots();
    AuthorityFetch& roster = FriendDataService::Current();
    ShownData shown;
    std::vector<FriendViewData> downlines;
    int32_t chosenRelationId = 0;
    bool hasToldOfNone = false;
};

void TrainDownlineWindow::Render() {
    // Until both have arrived the list stays empty, since without the slots a downline already in
    // training would look free.
    const bool isKnown = slots.Where() == Arrival::There && roster.Where() == Arrival::There;
    std::vector<FriendViewData> free;
    if (isKnown) free = FriendDataCache::Current().GetAllDownlines();
    // Slots are keyed by the relation id as text: relation 42 is looked up as "42" and dropped if
    // a slot is found.
    std::erase_if(free, [](const FriendViewData& one) {
        return one.relationId < 1 || TrainingDataCache::Current().TryGetFriendSlot(std::to_string(one.relationId));
    });
    Show(std::move(free));
    face->Show({&slots, &roster}, downlines.empty());
    // Render can run several times in one showing; the flag keeps the toast to one, and is left
    // untouched until an empty result is certain.
    if (isKnown && downlines.empty() && First(hasToldOfNone)) Toast("暂无可用培训的下线");
}

void TrainDownlineWindow::Show(std::vector<FriendViewData> list) {
    downlines = std::move(list);
    // A choice outlives a refresh as long as its downline is still listed. With 9 chosen, a new
    // list of 7, 9, 12 keeps 9, while 7, 12 moves the choice to 7.
    const bool isChosenThere = std::ranges::count(downlines, chosenRelationId, &FriendViewData::relationId) > 0;
    if (!isChosenThere) chosenRelationId = downlines.empty() ? 0 : downlines.front().relationId;
    content->Fill(static_cast<int>(downlines.size()), [this](Node& row, int index) { BindRow(row, index); });
}

// Rows come and go as the list scrolls, so the choice is kept here and not in a group of toggles.
void TrainDownlineWindow::BindRow(Node& row, int index) {
    auto& element = *row.Get<TrainDownlineElement>();
    // This test must come before Setup, which fills RelationId, or the handler would not be added.
    // The handler reads the id at the time of the tap, so a reused row reports the person it shows
    // now.
    if (element.RelationId == 0)
        element.toggle->changed.Add({this, [this, &element](bool) {
                                         chosenRelationId = element.RelationId;
                                         // The toggle's own value is ignored: refreshing turns the
                                         // old row off, and turns the chosen row on again if it
                                         // was tapped a second time.
                                         content->Refresh();
                                     }});
    element.Setup(downlines[index], downlines[index].relationId == chosenRelationId);
}

void TrainDownlineWindow::OnConfirmClicked() {
    if (face->MustWait()) return;
    if (chosenRelationId < 1) return Toast("请先选择一位下线");
    Panels::Load(PanelType::TrainSelectWindow, PanelRelationParam{.RelationId = chosenRelationId});
    ClosePage();
}

REGISTER(TrainDownlineElement, TrainDownlineWindow)

}  // namespace MainGame
