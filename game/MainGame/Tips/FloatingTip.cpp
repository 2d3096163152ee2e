/*
 * Lets a short text rise while it fades, then releases or closes its own panel. Show packs the
 * text and the place into a context and loads the panel. SetContextObject unpacks it, and OnEnter
 * starts the animation that ends in Finish.
 */
#include "MainGame/Tips/FloatingTip.h"

#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "core/Log.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"

namespace MainGame {

void FloatingTip::Show(std::string text, std::optional<glm::vec2> anchoredPosition) {
    if (!UIManager::Instance()) return Log::Warning("FloatingTip.Show: UIManager 未初始化，飘字被忽略。");
    Panels::Load(RegistryKey, FloatingTipContext{std::move(text), anchoredPosition});
}

void FloatingTip::SetContextObject(PanelData data) {
    if (const auto* given = data.As<FloatingTipContext>())
        context = *given;
    else if (const auto* text = data.As<std::string>())
        context = {*text};
    else if (data)
        Log::Warning("FloatingTip: 上下文类型不匹配（期望 FloatingTipContext 或 string，实际 {}），保留预制体默认文案",
                     data.TypeName());
}

void FloatingTip::OnBuilt() {
    // Noted before OnEnter first moves the node, so that a tip without a place of its own starts
    // here.
    defaultAnchoredPosition = node.Layout().position;
    node.GetOrAdd<CanvasGroup>().takesHits = false;
}

void FloatingTip::OnEnter() {
    if (context.Text.empty())
        Log::Warning("FloatingTip: 上下文为空（未传入文案），当前显示预制体默认文本。");
    else
        label->SetText(GetText(context.Text));
    const glm::vec2 start = context.AnchoredPosition.value_or(defaultAnchoredPosition);
    // A duration of zero or less becomes a hundredth of a second.
    const float seconds = std::max(duration, 0.01f);
    // A sequence still running from an earlier entry would go on moving the node and call Finish
    // too soon.
    playSequence.Kill();
    node.SetAnchoredPosition(start);
    group->SetAlpha(1);
    playSequence = Sequence()
                       .Append(SlideToY(node, start.y + riseDistance, seconds).SetEase(Ease::OutQuad))
                       .Join(FadeTo(*group, 0, seconds).SetEase(Ease::InQuad))
                       .OnCompleted(this, &FloatingTip::Finish);
}

void FloatingTip::Finish() {
    destroyOnComplete ? ReleaseSelf() : ClosePage();
}

REGISTER(FloatingTip)

}  // namespace MainGame
