/*
 * Builds a button for each configured item, keeps its badges and its look up to date, and points
 * the guiding hand at a usable item when the player has been idle. OnCreated fills `views`, keyed
 * by item, and the other methods find their buttons there. Events of UseItemPanel lead to Refresh,
 * which reads counts and availability anew instead of storing them in the button. OnUpdate counts
 * the idle time, and RestartIdleTimer both resets it and takes back a hand that was asked for.
 */
#include "MiniGames/Items/ItemButtons.h"

#include "MiniGames/Guide/LevelGuide.h"
#include "MiniGames/Scene/PictureEffects.h"
#include "ReZazerove/Development.h"
#include "core/Changes.h"
#include "core/Log.h"
#include "ui/Interface.h"
#include "ui/widgets/Pieces.h"

namespace MiniGames {

std::shared_ptr<IItemIdleHintPresenter>& ItemIdleHintPresenterSlot::Current() {
    struct Slot {
        std::shared_ptr<IItemIdleHintPresenter> presenter = std::make_shared<ItemIdleHintGesturePresenter>();
    };
    // The first call creates the slot with the gesture presenter in it. The reference lets a
    // caller put in another one, or none, so users here test it for null.
    return Application::Current().Service<Slot>().presenter;
}

void ItemButtons::OnCreated() {
    // A prefab set on the component wins; the shared template is only the fallback.
    if (!itemButtonPrefab)
        itemButtonPrefab = Application::Current().Service<Templates>().Screen("MiniGames/ItemButton");
    if (!itemButtonPrefab) return Log::Error("[ItemButtons] itemButtonPrefab 未拖入，无法生成道具按钮。");
    for (const UseItemPanel::Entry& entry : entries) AddButton(entry);
}

void ItemButtons::AddButton(const UseItemPanel::Entry& entry) {
    const std::string key = entry.Key();
    if (key.empty()) return Log::Error("[ItemButtons] 存在 descriptionKey 与 titleKey 均为空的道具条目，已跳过。");
    // The key identifies the item in `views`, in clicks and in counts, so a second entry with the
    // same key gets no button.
    if (views.contains(key)) return Log::Error("[ItemButtons] 道具条目分发 key='{}' 重复，后一条已跳过。", key);
    Node& made = itemButtonPrefab->Instantiate(node);
    made.SetName(key);
    Button* button = made.Get<Button>();
    if (!button) return Log::Error("[ItemButtons] ItemButton '{}' 缺少 Button 组件，该道具无法点击。", key);
    // Missing parts are reported but do not stop the button: Refresh looks for each badge before
    // it uses it.
    for (const auto& [part, loss] : {std::pair("Icon", "图标"), {"+", "无道具角标"}, {"Num", "数量角标"}})
        if (!made.Find(part))
            Log::Error("[ItemButtons] ItemButton '{}' 未找到名为 {} 的子节点，{}不显示。", key, part, loss);
    views[key] = button;
    // The key is captured by value, because the handler outlives this call.
    button->clicked.Add({this, [this, key] { OnButtonClicked(key); }});
    if (entry.icon.empty()) Log::Error("[ItemButtons] 存在 icon 为空的道具条目，对应按钮图标不显示，请补全配置。");
    if (Node* icon = made.Find("Icon")) {
        icon->GetOrAdd<Image>().SetSprite(entry.icon);
        // An image without a sprite is switched off rather than left as an empty one.
        icon->SetActive(!entry.icon.empty());
    }
    if (Node* title = made.Find("Title")) title->GetOrAdd<Label>().SetKey(entry.titleKey);
}

void ItemButtons::OnEnabled() {
    UseItemPanel::OnItemUsed().AddOnce({this, &ItemButtons::Forward});
    UseItemPanel::ItemCountChanged().AddOnce({this, &ItemButtons::Refresh});
    UseItemPanel::RoundStateReset().AddOnce({this, &ItemButtons::RefreshAll});
    // Catches up with changes that were missed while the component was disabled and not listening.
    RefreshAll();
}

void ItemButtons::OnDisabled() {
    if (Application::Current().Quitting()) return;
    UseItemPanel::OnItemUsed().Remove({this, &ItemButtons::Forward});
    UseItemPanel::ItemCountChanged().Remove({this, &ItemButtons::Refresh});
    UseItemPanel::RoundStateReset().Remove({this, &ItemButtons::RefreshAll});
    // Idle time starts from zero when the bar is enabled again, and the hand does not stay at a
    // bar that is switched off.
    RestartIdleTimer();
}

const UseItemPanel::Entry* ItemButtons::FindEntry(const std::string& key) const {
    // The description keys of all entries are searched before any title key, so a match there wins
    // even over an earlier entry's title.
    auto found = std::ranges::find(entries, key, &UseItemPanel::Entry::descriptionKey);
    if (found == entries.end()) found = std::ranges::find(entries, key, &UseItemPanel::Entry::titleKey);
    return found == entries.end() ? nullptr : &*found;
}

Node* ItemButtons::TryGetItemButtonTransform(const std::string& key) const {
    const auto found = views.find(key);
    // Null for an unknown key, and also when the entry no longer has a button.
    return found != views.end() && found->second ? &found->second->node : nullptr;
}

bool ItemButtons::IsAvailable(const std::string& key) const {
    const auto found = itemAvailable.find(key);
    // An item that was never set counts as available.
    return found == itemAvailable.end() || found->second;
}

Node* ItemButtons::FirstOfUse() const {
    // Goes by the configured order. An item with a count of 0 still qualifies if more of it can be
    // got.
    for (const UseItemPanel::Entry& entry : entries)
        if (const std::string& key = entry.Key(); IsAvailable(key) && (GetCount(key) > 0 || UseItemPanel::CanGet(key)))
            return TryGetItemButtonTransform(key);
    return nullptr;
}

void ItemButtons::SetItemAvailable(const std::string& key, bool available) {
    // Setting what already holds does nothing, so making an unknown item available stores no
    // entry.
    if (key.empty() || available == IsAvailable(key)) return;
    itemAvailable[key] = available;
    Refresh(key);
}

void ItemButtons::SetInteractable(bool interactable) {
    if (!Changes(buttonsInteractable, interactable)) return;
    RefreshAll();
    // Idle time does not count while the buttons are locked. Restarting also withdraws the hand
    // from buttons that cannot be pressed.
    RestartIdleTimer();
}

void ItemButtons::RefreshAll() {
    for (const auto& [key, view] : views) Refresh(key);
}

void ItemButtons::Refresh(const std::string& key) {
    Node* button = TryGetItemButtonTransform(key);
    if (!button) return;
    if (Node* plus = button->Find("+")) plus->SetActive(UseItemPanel::CanGet(key));
    if (Node* count = button->Find("Num")) {
        count->GetOrAdd<Badge>().SetText(std::to_string(GetCount(key)));
        // The number is hidden at 0 instead of showing "0".
        count->SetActive(GetCount(key) > 0);
    }
    // Two separate locks: one for this item, one for the whole bar. Only the first also turns the
    // button grey.
    button->Get<Button>()->SetInteractable(IsAvailable(key) && buttonsInteractable);
    // The grayscale component is added when an item first becomes unavailable, and from then on
    // only switched on and off.
    if (!IsAvailable(key) || button->Get<UIGrayscale>()) button->GetOrAdd<UIGrayscale>().SetEnabled(!IsAvailable(key));
}

void ItemButtons::OnButtonClicked(const std::string& key) {
    if (!IsAvailable(key)) return Log::Info("[ItemButtons] 道具 '{}' 当前不可用，忽略点击。", key);
    // With none left, or when the use is refused, the panel for this item opens instead.
    if (GetCount(key) == 0 || !UseItemPanel::ConsumeItem(key)) UseItemPanel::Show(key);
}

void ItemButtons::OnUpdate() {
    if (!enableIdleHint || !buttonsInteractable || views.empty()) return;
    Application& application = Application::Current();
    // A press anywhere on the screen counts as activity, not only one on these buttons.
    for (const Pointers::Pointer& pointer : application.Service<Interface>().pointers.All())
        if (pointer.phase == Pointers::Phase::Began)
            return RestartIdleTimer(), NoteIdleState("玩家点击/触碰 → 计时归零");
    // Unscaled time keeps the count independent of a slowed or stopped game clock.
    idleSeconds += application.clocks.Delta(Clock::Unscaled);
    // After a granted request nothing more is asked until RestartIdleTimer clears the flag.
    if (hintRequested) return;
    if (idleSeconds < idleHintSeconds) return NoteIdleState("计时中");

    const auto& presenter = ItemIdleHintPresenterSlot::Current();
    // This point is reached in every frame past the threshold, so the flag limits the warning to
    // one.
    if (!presenter && First(presenterMissingLogged))
        Log::Warning("[ItemButtons] 空闲计时已到阈值，但未注册 IItemIdleHintPresenter（手势表现未接入），本次不显示。");
    Node* button = FirstOfUse();
    if (!button) return NoteIdleState("没有可用的道具 → 不显示");
    // A refusal leaves the flag false, so the request is repeated each frame until the hand is
    // free or the player taps.
    hintRequested = presenter && presenter->RequestShow(*button, idleHintKey);
    if (hintRequested)
        Log::Info(Format("[ItemButtons] 空闲 {0:0.#} 秒无点击 → 已请求引导手势指向道具按钮组（hintKey='{1}'）。",
                         idleSeconds, idleHintKey));
    else if (presenter)
        NoteIdleState("已到阈值但手势被其他引导占用 → 只累计不显示，等其释放");
}

// Only for developers: it changes twice with every tap.
void ItemButtons::NoteIdleState(std::string_view reason) {
    // Logs only when the reason differs from the last one, which keeps a state that lasts many
    // frames to a single line.
    if (!Development::Current().on || !Changes(idleState, reason)) return;
    Log::Info(
        Format("[ItemButtons][TEMP-DEBUG] 空闲提示状态：{0}｜idle={1:0.0}s/阈值{2:0.0}s enable={3} interactable={4} "
               "presenter={5}",
               reason, idleSeconds, idleHintSeconds, enableIdleHint, buttonsInteractable,
               ItemIdleHintPresenterSlot::Current() != nullptr));
}

void ItemButtons::RestartIdleTimer() {
    idleSeconds = 0;
    // The presenter is called only if this bar had asked for the hand, and the flag is down before
    // the call.
    if (!std::exchange(hintRequested, false)) return;
    if (const auto& presenter = ItemIdleHintPresenterSlot::Current()) presenter->RequestHide();
}

REGISTER(ItemButtons)

}  // namespace MiniGames
