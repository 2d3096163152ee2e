#pragma once
#include "ReZazerove/Engine.h"
#include "motion/Tween.h"
#include "ui/widgets/ScrollView.h"

namespace ReZazerove {

enum class SwitchDirection : int32_t { Horizontal, Vertical };  // a vertical one has its next page above
DESCRIBE_ENUM(SwitchDirection, Horizontal, Vertical)

// Pages beside one another, of which one shows; a swipe turns to the next. They are the children of its content, each
// as large as the view. Lists on them scroll as usual: what they cannot follow, a swipe across, comes here.
class SwitchScrollRect : public ScrollView {
public:
    SwitchScrollRect() { elastic = false; }
    SwitchDirection direction = SwitchDirection::Horizontal;

    int CurrentIndex() const { return currentIndex; }
    int PageCount() const { return Content() ? static_cast<int>(Content()->Children().size()) : 0; }
    Tween SwitchTo(int index);  // turns there; none when there is no such page
    void SetIndex(int index);   // at once
    Event<int> OnSwitch;        // another page is the current one

    void OnDragBegin(PointerEvent& event) override;
    void OnDragEnd(PointerEvent& event) override;
    DESCRIBE(SwitchScrollRect, ScrollView, direction)

protected:
    void OnBuilt() override;
    void OnResized() override;
    void OnDisabled() override;

private:
    int Axis() const { return static_cast<int>(direction); }
    glm::vec2 PlaceOf(int index) const;
    bool Choose(int index);
    int currentIndex = 0;
    Tween turning;
};
}  // namespace ReZazerove
