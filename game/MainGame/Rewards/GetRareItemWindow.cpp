/*
 * Plays the reveal of one rare item. OnEnter stops any sequence still running, fills in the item
 * and starts PlaySequence, which waits on the appearing animation, covers the scene with a mask,
 * lets Reveal change what lies beneath and uncovers it again. The close button comes last, so the
 * reveal cannot be cut short with it.
 */
#include "MainGame/Rewards/GetRareItemWindow.h"

#include <algorithm>

#include "MainGame/Common/ItemElements.h"
#include "MainGame/Rewards/PopIn.h"
#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Log.h"
#include "ui/Motion.h"
#include "ui/widgets/FigureView.h"

namespace MainGame {

void GetRareItemWindow::OnEnter() {
    StopTasks();
    ApplyData(GetParameter<GetRareItemContext>());
    Start(PlaySequence());
}

void GetRareItemWindow::ApplyData(const GetRareItemContext& context) {
    if (context.Code.empty()) {
        itemElement->Reset();
        return itemElement->SetIcon("");
    }
    itemElement->Show(context.Code, context.Num);
    // Written after Show so that it replaces the amount set there: a quantity of 0 reads as 1.
    itemElement->SetNum(std::to_string(std::max<int64_t>(1, context.Num)));
}

Task GetRareItemWindow::PlaySequence() {
    constexpr float ShortestFade = 0.01f;
    // An old fade left running would go on changing the alpha set next.
    Tweens::Current().Kill(*transitionMask);
    transitionMask->SetAlpha(0);
    night->SetActive(true);
    for (const auto& part : {sunshine, itemRoot, closeButtonRoot}) part->SetActive(false);
    PlayUISound("unwrap");
    // An animation of 2 seconds with a lead of 0.3 waits 1.7, so the mask begins to close before
    // the animation ends. A missing animation gives 0 and the mask closes at once.
    co_await Seconds(std::max(0.f, PlayAppear() - std::max(0.f, maskFadeInLeadSeconds)));
    co_await FadeTo(*transitionMask, 1, std::max(ShortestFade, maskFadeInDuration));
    Reveal();
    co_await FadeTo(*transitionMask, 0, std::max(ShortestFade, maskFadeOutDuration));
    co_await Seconds(std::max(0.f, closeButtonDelaySeconds));
    closeButtonRoot->SetActive(true);
    PopIn(*closeButtonRoot, "window-in");
}

float GetRareItemWindow::PlayAppear() {
    Figure* figure = skeletalGraphic->Player();
    if (const auto play = figure ? figure->Play(appearAnimation, {.blend = 0}) : nullptr)
        return play->animation->seconds;
    Log::Warning("[GetRareItemWindow] 骨架中未找到出现动画 '{}'，跳过强光演出直接进入待机", appearAnimation);
    return 0;
}

// Called while the mask is opaque, which hides the jump from night to sunshine.
void GetRareItemWindow::Reveal() {
    if (Figure* figure = skeletalGraphic->Player()) figure->Play(idleAnimation, {.loops = true, .blend = 0});
    night->SetActive(false);
    sunshine->SetActive(true);
    itemRoot->SetActive(true);
    PopIn(itemElement->node, "reveal");
    PlayUISound("fanfare");
}

REGISTER(GetRareItemWindow)

}  // namespace MainGame
