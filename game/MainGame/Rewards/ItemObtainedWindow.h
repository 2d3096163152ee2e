#pragma once
#include "MainGame/MainGame.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Grid;
class ScrollView;
}  // namespace engine

namespace MainGame {

// All that was received. A tap anywhere closes it; a finger that rests on an item asks what it is.
class ItemObtainedWindow : public BasePanel {
public:
    DESCRIBE(ItemObtainedWindow, BasePanel, itemGrid, itemTemplate, scrollView, mostHeight)

protected:
    void OnEnter() override;
    void OnUpdate() override;

private:
    void BuildList(const ItemObtainedContext& context);
    void FitToItems();

    Ref<Grid> itemGrid;
    TemplateRef itemTemplate;
    Ref<ScrollView> scrollView;
    float mostHeight = 890;  // of the list; more is scrolled to
};

}  // namespace MainGame
