#pragma once
#include <glm/vec2.hpp>
#include <memory>
#include <optional>
#include <vector>

#include "ReZazerove/Tools/MyObjectPool.h"
#include "core/reflection/Template.h"
#include "ui/widgets/Control.h"
#include "ui/widgets/ScrollView.h"

namespace ReZazerove {

// One of the things that a list shows, whatever its type. It is valid during the call that brings it.
class CellData {
public:
    CellData() = default;
    template <class T>
    explicit CellData(const T& value) : value(&value), key(KeyOf<T>()) {}
    template <class T>
    const T* As() const {
        return key == KeyOf<T>() ? static_cast<const T*>(value) : nullptr;
    }

private:
    const void* value = nullptr;
    const void* key = nullptr;
};

// What the cells of a ScrollCellsView derive from. A cell shows one entry after another.
class ScrollCellItem : public Component, public IMyPoolObject {
public:
    static constexpr bool HasRectangle = true;
    glm::ivec2 pos{-1};  // column and row
    int index = -1;      // of the data
    Ref<Button> button;  // may be left out; its click calls OnClick

    void Set(glm::ivec2 newPos, int newIndex, const CellData& data);
    void Reset() final;
    DESCRIBE(ScrollCellItem, Component, button)

protected:
    virtual void OnGetData(const CellData&) {}
    virtual void OnReset() {}  // before each new entry: let go of what the last one showed
    virtual void OnClick();    // raises SelectObject with the index
};

// 水平 fills columns from top to bottom and scrolls through them, 垂直 fills rows from left to right, 两者 is a grid of
// ViewSize.x columns that scrolls both ways.
enum class DragDirection : int32_t { 水平, 垂直, 两者 };
DESCRIBE_ENUM(DragDirection, 水平, 垂直, 两者)

// Shows any number of entries with the few cells that fit into it. A cell that leaves comes back with another entry;
// one that stays is left alone.
//
//     <ScrollCellsView name="ranks" dragDirection="垂直" ViewSize="1 6" spacing="0 24">
//       <cellTemplate><RankItemCell height="152"><Image style="card"> … </Image></RankItemCell></cellTemplate>
//     </ScrollCellsView>
//     ranks->InitView(rows);
class ScrollCellsView : public ScrollView {
public:
    ScrollCellsView();
    TemplateRef cellTemplate;     // a ScrollCellItem; without a width or height it fills its lane
    glm::vec2 ViewSize{4, 6};     // most columns and rows at a time
    bool autoFitViewport = true;  // fewer columns or rows when no more fit
    int maxPooledCellCount = 256;
    Insets padding;
    glm::vec2 spacing{0};
    DragDirection dragDirection = DragDirection::水平;
    float dragDamping = 0.1f;      // the share of its speed that it loses in a sixtieth of a second
    bool reverse = false;          // begins at the lower right
    bool runTestsOnStart = false;  // shows the numbers from 0 on until there are data, for designers
    int cellCount = 100;

    // Binds these entries and shows them from the beginning, or so that the page before `lastIndex` shows.
    template <class T>
    void InitView(std::vector<T> datas, int lastIndex = -1) {
        const int count = static_cast<int>(datas.size());
        const auto kept = std::make_shared<const std::vector<T>>(std::move(datas));
        Bind(count, [kept](int index) { return CellData((*kept)[static_cast<size_t>(index)]); }, lastIndex);
    }

    void RunTests(int count);  // shows the numbers from 0 on

    // How far it is scrolled, in columns and rows.
    glm::vec2 ScrollIndex() const;
    glm::vec2 MaxScrollIndex() const;
    void SetScrollIndex(glm::vec2 value);
    bool CanScroll() const { return MaxScrollIndex() != glm::vec2(0); }
    void DragView(glm::vec2 delta);  // onwards by so much, in the canvas's units

    // The first and the last entry that have a cell: 0 and -1 when there is nothing to show, both -1 before InitView,
    // both 0 in a grid that scrolls both ways.
    int StartIndex() const;
    int EndIndex() const;

    glm::ivec2 CurrentViewSize() const { return viewSize; }  // as many columns and rows show at a time
    int ShowCellCount() const { return viewSize.x * viewSize.y; }
    glm::vec2 CellSize() const { return cellSize; }
    glm::ivec2 PositionOf(int index) const;                                              // column and row
    const std::vector<Ref<ScrollCellItem>>& ActiveCells() const { return activeCells; }  // by index

    DESCRIBE(ScrollCellsView, ScrollView, cellTemplate, ViewSize, autoFitViewport, maxPooledCellCount, padding, spacing,
             dragDirection, dragSensitivity, dragDamping, reverse, runTestsOnStart, cellCount)

protected:
    void OnBuilt() override;
    void OnFirstFrame() override;
    void OnResized() override;
    void OnScrolled() override { UpdateCells(); }

private:
    // Columns and rows, from the first to before the end.
    struct Range {
        glm::ivec2 first{0}, end{0};
        bool operator==(const Range&) const = default;
        bool Has(glm::ivec2 cell) const {
            return cell.x >= first.x && cell.y >= first.y && cell.x < end.x && cell.y < end.y;
        }
    };
    static constexpr Range Nothing{{0, 0}, {-1, -1}};
    void Bind(int count, std::function<CellData(int)> newDatas, int lastIndex);
    bool Moves(int axis) const {
        return dragDirection == DragDirection::两者 || static_cast<int>(dragDirection) == axis;
    }
    glm::vec2 Pitch() const { return glm::max(cellSize + spacing, glm::vec2(1)); }
    glm::vec2 Corner(glm::vec2 scrolled) const;  // of the content, when it is scrolled so far
    glm::ivec2 Cells() const;                    // columns and rows of all data
    int IndexOf(glm::ivec2 cell) const;
    glm::vec2 StartFor(int lastIndex) const;

    void MeasureCell();
    bool RecalculateViewSize();  // true when it is another one
    void RecalculateScrollBounds();
    Range VisibleRange() const;
    void UpdateCells();
    void RebuildCells();
    void InitOneCell(ScrollCellItem& cell, int index);
    void Place(ScrollCellItem& cell) const;

    std::optional<MyObjectPool<ScrollCellItem>> cellPool;
    std::vector<Ref<ScrollCellItem>> activeCells;
    std::function<CellData(int)> datas;
    glm::ivec2 viewSize{1};
    glm::vec2 ownSize{0}, cellSize{100};  // own: 0 where the template has none
    Range shown = Nothing;
    bool refreshing = false;
};

}  // namespace ReZazerove
