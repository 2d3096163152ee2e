#pragma once
#include <string>

#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class FigureView;
class Grid;
class Image;
class Label;
class ScrollView;
}  // namespace engine

// The two windows behind RareItemObtainPresenter.
namespace MainGame {

class RarityItemElement;

// Lets a node spring up from nothing within the look's `time`, `place` steps behind the first of its kind.
void PopIn(Node& node, const char* time, int place = 0);

// One rare item: a present drops and bursts open, and out of its flash comes the item.
class GetRareItemWindow : public BasePanel {
public:
    DESCRIBE(GetRareItemWindow, BasePanel, skeletalGraphic, night, sunshine, itemRoot, itemElement, description,
             transitionMask, closeButtonRoot, appearAnimation, idleAnimation, maskFadeInLeadSeconds, maskFadeInDuration,
             maskFadeOutDuration, closeButtonDelaySeconds)

protected:
    void OnEnter() override;
    void OnExit() override { StopTasks(); }

private:
    void ApplyData(const GetRareItemContext& context);
    Task PlaySequence();
    float PlayAppear();  // returns its seconds
    void Reveal();

    Ref<FigureView> skeletalGraphic;
    Ref<Node> night, sunshine;  // behind it, before and after the flash
    Ref<Node> itemRoot, closeButtonRoot;
    Ref<RarityItemElement> itemElement;
    Ref<Label> description;
    Ref<Image> transitionMask;
    std::string appearAnimation = "appear", idleAnimation = "idle";
    float maskFadeInLeadSeconds = 0.3f;  // before the end of `appearAnimation`
    float maskFadeInDuration = 0.3f, maskFadeOutDuration = 0.3f, closeButtonDelaySeconds = 1;
};

// All that was received. A tap anywhere closes it; a finger that rests on an item asks what it is.
class ItemObtainedWindow : public BasePanel {
public:
    DESCRIBE(ItemObtainedWindow, BasePanel, itemGrid, itemTemplate, scrollView, mostColumns, mostRows)

protected:
    void OnEnter() override;
    void OnPanelVisibilityChanged(bool isShow) override;
    void OnUpdate() override;

private:
    void BuildList(const ItemObtainedContext& context);
    void FitToItems(int count);

    Ref<Grid> itemGrid;
    TemplateRef itemTemplate;
    Ref<ScrollView> scrollView;
    int mostColumns = 4;
    float mostRows = 3.5f;  // half a row shows that there is more
};

}  // namespace MainGame
