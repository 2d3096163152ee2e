/*
 * Holds the icon table and translates an item's icon name into a sprite name. GetSprite never
 * waits: while the table is absent it returns an empty name, and after a failed load it can start
 * the next attempt itself, at a limited pace.
 */
#include "MainGame/Bag/ItemIconLibrary.h"

#include "core/Application.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {

static constexpr double SecondsBetweenRetries = 10;  // of those that look-ups start

ItemIconLibrary::ItemIconLibrary() : held([this](const Operation& load, std::string_view) { OnFailed(load); }) {}

ItemIconLibrary& ItemIconLibrary::Current() {
    return Application::Current().Service<ItemIconLibrary>();
}

void ItemIconLibrary::EnsureLoaded(Delegate<void()> onDone) {
    failed = false;
    const auto done = [onDone](const auto&) { onDone(); };
    held.Get<ItemIconsSO>(ItemIconsSO::Address, {this, done}, done);
}

void ItemIconLibrary::OnFailed(const Operation& load) {
    failed = true;
    retryAt = Now(Clock::Real) + SecondsBetweenRetries;
    Log::Error("[ItemIconLibrary] 物品图标表加载失败：address={}, status={}。物品图标将不显示。", load.Key(),
               EnumName(load.Status()));
}

std::string ItemIconLibrary::GetSprite(std::string_view iconName) {
    if (iconName.empty()) return {};
    if (const auto icons = Icons()) {
        const std::string sprite = icons->GetSprite(iconName);
        // The set's emplace succeeds only for a new name, so each missing icon is logged once.
        if (sprite.empty() && warnedNotFound.emplace(iconName).second)
            Log::Warning(
                "[ItemIconLibrary] 图标未命中：ItemIcon=\"{}\"，请检查 Assets/Arts/ItemIcon 下是否存在同名图。",
                iconName);
        return sprite;
    }
    if (First(warnedNotReady))
        Log::Warning(
            "[ItemIconLibrary] 图标表尚未就绪就取图（{}），该图标本次不显示；请确认 LoadingSceneEntry 的预热未跳过。",
            iconName);
    // After a failure at 100 s, look-ups before 110 s only return empty, and the first one from
    // then on loads again. EnsureLoaded clears `failed` at once, so the look-ups that follow do
    // not start further attempts unless this one fails too.
    if (failed && Now(Clock::Real) >= retryAt) EnsureLoaded();
    return {};
}

}  // namespace MainGame
