/*
 * Shows short messages on a single node that is made on first use and then reused. ShowToast
 * passes the message to UIManager, and the service stops the animation in progress before it
 * starts the next, so two never move the same node.
 */
#include "ReZazeroveUI/Toasts/ToastManager.h"

#include "ReZazeroveUI/Audio/Sounds.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "motion/NodeTweens.h"
#include "ui/Canvas.h"
#include "ui/Motion.h"
#include "ui/widgets/Label.h"

namespace ReZazerove {

void ToastManager::ShowToast(const std::string& message, float width, float height, float showTime) {
    if (UIManager* manager = UIManager::Instance())
        manager->ShowToast(message, width, height, showTime);
    else
        Log::Warning("ToastManager.ShowToast: UIManager 未初始化，消息被丢弃: {}", message);
}

void RichTextToastService::ShowToast(const std::string& message, float width, float height, float showTime) {
    UIManager* manager = UIManager::Instance();
    if (!manager) return;
    if (!toast) {
        const TemplateRef made = Application::Current().Service<Templates>().Screen("UI/Toast");
        if (!made) return Log::Error("RichTextToastService.ShowToast: 无法加载 UI/Toast 预制体");
        toast = &made->Instantiate(manager->TipLayer());
    }
    toast->SetPlace(-1);
    toast->SetSize({width, height});
    running.Stop();
    Log::Info("ShowToast: {}", message);
    PlayUISound("toast");
    if (auto* label = toast->InSubtree<Label>()) label->SetText(message);
    running = manager->Start(Play(toast, showTime));
}

// In interface time: a toast must also leave in a paused game.
Task RichTextToastService::Play(Ref<Node> toast, float showTime) {
    constexpr float Way = 150, Seconds = 0.5f;
    // Stopping the old task does not end the fade it started without waiting, so leftover tweens
    // are removed here.
    Tweens::Current().Kill(*toast);
    toast->SetActive(true);
    toast->SetAnchoredPosition({0, -Way});
    auto& group = toast->GetOrAdd<CanvasGroup>();
    group.SetAlpha(0);
    // Not awaited, so it runs alongside the slide. With a showTime of 2 the toast takes 0.5 + 2 +
    // 0.5 = 3 seconds.
    FadeTo(group, 1, Seconds);
    co_await SlideTo(*toast, {0, 0}, Seconds);
    // Qualified because the local constant Seconds hides the function's name.
    co_await engine::Seconds(showTime);
    FadeTo(group, 0, Seconds);
    co_await SlideTo(*toast, {0, Way}, Seconds);
    toast->SetActive(false);
}

}  // namespace ReZazerove
