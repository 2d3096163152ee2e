#pragma once
#include <vector>

#include "GameServerApi/Belongings/InventoryModels.h"
#include "GameServerApi/People/FriendModels.h"
#include "MainGame/Common/ListFace.h"
#include "MainGame/Core/DataService.h"
#include "MainGame/Friends/FriendViewData.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Button;
class Label;
class Slider;
}  // namespace engine

namespace MainGame {

class RarityItemElement;

// How many of a gift somebody takes. Gifts alone bring a friend only to a first cap; the last one may pass it.
struct GiftLimit {
    static constexpr int32_t FriendCap = 70;

    // What one of them brings; none unless that is a whole number above 0.
    static std::optional<int32_t> TryParsePerItemDelta(const Json& effectValue);
    static GiftLimit Of(const FriendViewData& relation, int32_t perItemDelta, int32_t owned);

    int32_t cap = 0;
    int64_t capCount = 0;  // until the cap is reached
    int32_t finalMax = 0;  // and no more than there are
};

// Gives gifts from the bag to the relation of its PanelRelationParam.
class GiftPanel : public BasePanel {
public:
    DESCRIBE(GiftPanel, BasePanel, itemPrefab, itemContent, target, face, refreshing, friendNameText, plusButton,
             minusButton, quantitySlider, quantityText, sendButton, checking, OnSendClicked)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    Task LoadGifts();
    void ReleaseActiveItems();
    void OnListItemClicked(const InventoryItemModel& gift);
    void ApplyLocalLimit(const InventoryItemModel& gift);
    Task FetchPreviewLimit();

    void BindQuantityRange(int32_t most);  // 0 locks the panel
    void SetQuantity(int32_t quantity);
    void ShowState();

    void OnSendClicked();
    void OnGiven(int32_t receiver);

    TemplateRef itemPrefab;
    Ref<Node> itemContent;
    Ref<RarityItemElement> target;
    Ref<ListFace> face;
    Ref<Node> refreshing;  // where the face has its sign
    Ref<Label> friendNameText;
    Ref<Button> plusButton, minusButton;
    Ref<Slider> quantitySlider;
    Ref<Label> quantityText;
    Ref<Button> sendButton;
    Ref<Node> checking;  // on that button, until the server has said how many may be given

    int32_t relationId = 0;
    std::string selectedItemCode;
    int32_t selectedQuantity = 0, finalMax = 0;
    TaskHandle preview;
    bool previewPending = false;
    bool dataInvalid = false;  // the relation or the gift cannot be made sense of
};

}  // namespace MainGame
