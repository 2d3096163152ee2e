#pragma once
#include <string>

#include "MainGame/MainGame.h"
#include "MainGame/Rewards/RareItemObtainPresenter.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class FigureView;
class Image;
}  // namespace engine

namespace MainGame {

class RarityItemElement;

// One rare item: a present drops and bursts open, and out of its flash comes the item.
class GetRareItemWindow : public BasePanel {
public:
    DESCRIBE(GetRareItemWindow, BasePanel, skeletalGraphic, night, sunshine, itemRoot, itemElement, transitionMask,
             closeButtonRoot, appearAnimation, idleAnimation, maskFadeInLeadSeconds, maskFadeInDuration,
             maskFadeOutDuration, closeButtonDelaySeconds)

protected:
    void OnEnter() override;

private:
    void ApplyData(const GetRareItemContext& context);
    Task PlaySequence();
    float PlayAppear();  // returns its seconds
    void Reveal();

    Ref<FigureView> skeletalGraphic;
    Ref<Node> night, sunshine;  // behind it, before and after the flash
    Ref<Node> itemRoot, closeButtonRoot;
    Ref<RarityItemElement> itemElement;
    Ref<Image> transitionMask;
    std::string appearAnimation = "appear", idleAnimation = "idle";
    float maskFadeInLeadSeconds = 0.3f;  // before the end of `appearAnimation`
    float maskFadeInDuration = 0.3f, maskFadeOutDuration = 0.3f, closeButtonDelaySeconds = 1;
};

}  // namespace MainGame
