#pragma once
#include "MainGame/MainGame.h"
#include "core/Node.h"
#include "core/reflection/Template.h"

namespace MainGame {

// A cell below `content` for each item, for lists that are short enough to have them all, as guides need. Cells are
// used again; those left over are hidden. `bind` gets a hidden cell, so no two ever show under one guide anchor.
//
//     ShowCells<PackageElement>(*content, cellTemplate, items, [](PackageElement& cell, const auto& item) { … });
template <class Cell, class Items, class Bind>
void ShowCells(Node& content, const TemplateRef& cellTemplate, const Items& items, Bind bind) {
    for (Node* cell : content.Children()) cell->SetActive(false);
    size_t used = 0;
    for (const auto& item : items) {
        Node& cell = used < content.Children().size() ? *content.Children()[used] : cellTemplate->Instantiate(content);
        ++used;
        bind(*cell.Get<Cell>(), item);
        cell.SetActive(true);
    }
}

}  // namespace MainGame
