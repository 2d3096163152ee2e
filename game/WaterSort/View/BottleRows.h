#pragma once
#include "WaterSort/View/BottoleView.h"

namespace WaterSort {

// Keeps a view for each bottle, and stands them on up to three shelves, as large as its rectangle allows.
class BottleRows : public Element {
public:
    enum class Newcomer { None, ToTheMiddleRow };  // the last bottle, when an item has brought it
    // The bottles of each row, from the top.
    static std::vector<std::vector<int32_t>> AssignRows(int32_t count, Newcomer newcomer);

    Event<BottoleView&> created;
    // Within a round, what those that were there already have shown stays seen.
    void InitBottles(WaterSortManager& manager, int32_t count, Newcomer newcomer, bool isNewRound);
    const std::vector<Ref<BottoleView>>& Views() const { return bottleViews; }
    Box Room() const;  // its rectangle, in the lengths of the bottles

    DESCRIBE(BottleRows, Element, stage, shelves, bottles, bottleTemplate, shelfTemplate, shadowTemplate, narrowestCell,
             widestCell, footY, largestScale)

protected:
    void OnResized() override { SetBoarder(); }

private:
    void SetBoarder();

    Ref<Node> stage, shelves, bottles;  // the first is scaled, and holds the others
    TemplateRef bottleTemplate, shelfTemplate, shadowTemplate;
    glm::vec2 narrowestCell{200, 590}, widestCell{252, 660};  // that a bottle has to itself
    float footY = -240;                                       // where a bottle touches its shelf, from its middle
    float largestScale = 0.97f;

    std::vector<Ref<BottoleView>> bottleViews;
    std::vector<std::vector<int32_t>> layerBottleMembers;
};

}  // namespace WaterSort
