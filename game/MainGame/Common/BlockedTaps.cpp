/*
 * Lays a stretched, wholly transparent image over everything below the global layer's sorting
 * order, on a canvas that the destructor removes again.
 */
#include "MainGame/Common/BlockedTaps.h"

#include "ReZazeroveUI/Panels/UIManager.h"
#include "ui/Canvas.h"
#include "ui/widgets/Image.h"

namespace MainGame {

BlockedTaps::BlockedTaps(Node& parent) : sheet(&parent.AddChild("sheet", Node::Shape::Rectangle)) {
    sheet->Add<Canvas>().SetOrder(UIManager::GlobalLayerSortingOrder);
    Node& cover = sheet->AddChild("cover", Node::Shape::Rectangle);
    cover.Stretch();
    cover.Add<Image>().SetAlpha(0);
}

}  // namespace MainGame
