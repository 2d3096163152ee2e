/*
 * Shows an item's icon over a glow: both pop up while the group fades in, then pulse until the
 * time is up. HandleShowItemTag ends the running show before a new one begins. KillItemShowTweens
 * comes before each new show and each fade-out, so that no old tween works against a new one.
 */
#include "MainGame/Story/Playback/ItemShowcase.h"

#include "MainGame/Bag/ItemCatalog.h"
#include "core/Log.h"
#include "motion/NodeTweens.h"
#include "ui/Motion.h"

namespace MainGame {

namespace {

constexpr float ItemShowPopDuration = 0.4f, ItemShowBreatheDuration = 1.1f, ItemShowFadeDuration = 0.25f;
constexpr float ItemShowGlowMinAlpha = 0.45f;

std::string ResolveItemShowIcon(const std::string& code) {
    if (code.empty()) return {};
    if (!ItemCatalog::IsReady())
        return Log::Error("[StoryDialogPanel] 道具展示：道具表/图标表未就绪，itemCode={} 无法展示", code), "";
    const auto item = ItemCatalog::TryGet(code);
    if (!item) return Log::Error("[StoryDialogPanel] 道具展示：ItemData.xml 未登记 itemCode={}", code), "";
    if (item->Icon.empty())
        Log::Warning("[StoryDialogPanel] 道具展示：物品 {} 在图标库中没有图标，请检查图标名与图标目录", code);
    return item->Icon;
}

}  // namespace

void ItemShowcase::HandleShowItemTag(StoryLineRules::Tags tags) {
    std::string icon = ResolveItemShowIcon(StoryLineRules::Value(tags, ShowItemTagKey).value_or(""));
    // Stops the wait of the item before, or its FadeOut would cut the new one short.
    StopTasks();
    // Without a tag, a known item or an icon, what is on show goes away.
    if (icon.empty()) return FadeOut();
    Start(ShowItemShowcase(std::move(icon)));
}

Task ItemShowcase::ShowItemShowcase(std::string icon) {
    // Must precede the start sizes below, as it sets the scales back to 1.
    KillItemShowTweens();
    itemShowIconImage->SetSprite(icon);
    itemShowIconImage->node.SetScale(0.5f);
    itemShowGlowImage->node.SetScale(0.7f);
    itemShowGlowImage->SetAlpha(1);
    itemShowGroup->SetAlpha(0);
    itemShowGroup->node.SetActive(true);
    FadeTo(*itemShowGroup, 1, ItemShowFadeDuration);
    ScaleTo(itemShowGlowImage->node, 1, ItemShowPopDuration).SetEase(Ease::OutBack);
    // Both pops last 0.4 s, so the glow has reached its size too when the breathing takes over the
    // same nodes.
    ScaleTo(itemShowIconImage->node, 1, ItemShowPopDuration)
        .SetEase(Ease::OutBack)
        .OnCompleted(this, &ItemShowcase::StartItemShowBreathe);
    // Counts from the start of the fade-in: of the default 4 s, the pop takes the first 0.4.
    co_await Seconds(itemShowDuration, Clock::Scaled);
    FadeOut();
}

void ItemShowcase::StartItemShowBreathe() {
    // These loop without end, until KillItemShowTweens stops them.
    for (Tween breath : {ScaleTo(itemShowIconImage->node, 1.06f, ItemShowBreatheDuration),
                         ScaleTo(itemShowGlowImage->node, 1.12f, ItemShowBreatheDuration),
                         FadeTo(*itemShowGlowImage, ItemShowGlowMinAlpha, ItemShowBreatheDuration)})
        breath.SetEase(Ease::InOutSine).SetLoops(-1, Tween::Loop::BackAndForth).SetCalm();
}

void ItemShowcase::FadeOut() {
    KillItemShowTweens();
    if (itemShowGroup->node.Active())
        FadeTo(*itemShowGroup, 0, ItemShowFadeDuration).OnCompleted(this, &ItemShowcase::HideAtOnce);
}

void ItemShowcase::HideAtOnce() {
    StopTasks();
    KillItemShowTweens();
    itemShowGroup->node.SetActive(false);
}

void ItemShowcase::KillItemShowTweens() {
    for (Node* part : {&itemShowGroup->node, &itemShowGlowImage->node, &itemShowIconImage->node}) {
        Tweens::Current().Kill(*part);
        part->SetScale(1);
    }
}

REGISTER(ItemShowcase)

}  // namespace MainGame
