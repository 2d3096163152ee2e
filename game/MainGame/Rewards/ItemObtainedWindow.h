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
    DESCRIBE(ItemObtainedWindow, BasePanel, itemGrid, itemTemplate, scrollView, cell, largeCell, mostColumns, mostRows)

protected:
    void OnEnter() override;
    void OnUpdate() override;

private:
    void BuildList(const ItemObtainedContext& context);
    void FitToItems(int count);

    Ref<Grid> itemGrid;
    TemplateRef itemTemplate;
    Ref<ScrollView> scrollView;
    glm::vec2 cell{168, 176}, largeCell{260, 272};  // up to three items are large
    int mostColumns = 4;
    float mostRows = 3.5f;  // half a row shows that there is more
};

}  // namespace MainGame
