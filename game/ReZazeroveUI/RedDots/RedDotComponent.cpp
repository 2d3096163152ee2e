/*
 * Ties a badge to a key of the red-dot module and redraws it when the module calls Show with a
 * count. OnCreated registers the observer, SetNodeKey moves it to another key and OnDestroyed
 * removes it.
 */
#include "ReZazeroveUI/RedDots/RedDotComponent.h"

#include "core/Log.h"
#include "ui/widgets/Pieces.h"

namespace ReZazerove {

void RedDotComponent::OnCreated() {
    auto* module = ServiceContainer::Find<IRedDotModule>();
    if (nodeKey.empty() || !module) {
        Log::Error("[RedDotComponent] '{}' {}，红点不生效", node.Name(),
                   nodeKey.empty() ? "nodeKey 为空" : "无法获取 IRedDotModule");
        return SetEnabled(false);
    }
    // Before this is set, SetNodeKey just stores the key, and OnCreated registers the last one.
    bound = true;
    module->RegisterObserver(nodeKey, {this, &RedDotComponent::Show});
}

void RedDotComponent::OnDestroyed() {
    if (auto* module = ServiceContainer::Find<IRedDotModule>(); module && bound)
        module->UnregisterObserver(nodeKey, {this, &RedDotComponent::Show});
}

void RedDotComponent::SetNodeKey(const std::string& key) {
    if (key == nodeKey) return;
    auto* module = bound ? ServiceContainer::Find<IRedDotModule>() : nullptr;
    // The old key must be released before it is overwritten, since unregistering needs it.
    if (module && !nodeKey.empty()) module->UnregisterObserver(nodeKey, {this, &RedDotComponent::Show});
    nodeKey = key;
    if (module && !nodeKey.empty()) module->RegisterObserver(nodeKey, {this, &RedDotComponent::Show});
}

// A Badge as the root bears the number itself, unless it only says "!".
void RedDotComponent::Show(int count) {
    // With showWhenZero a count of 0 or less reads "0"; other counts are worded by Badge, 120 as
    // "99+" at two digits.
    const std::string number = count <= 0 && showWhenZero ? "0" : Badge::Words(count, maxDigits);
    if (Badge* dot = redDotRoot ? redDotRoot->Get<Badge>() : nullptr; dot && dot->text != "!") dot->SetText(number);
    if (redDotRoot) redDotRoot->SetActive(count > 0 || showWhenZero);
    if (countText) countText->SetText(number);
}

REGISTER(RedDotComponent)

}  // namespace ReZazerove
