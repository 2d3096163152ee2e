/*
 * Keeps one state per item key for the current round and shows it in a panel that gives an item
 * for a film or uses it up. TryClaim takes a key from None to Held and ConsumeItem on to Used;
 * GiveBack leads from Used back to Held, and ResetRoundState forgets every key. The static calls
 * and the panel share the RoundItems service, whose events tell the panel to redraw or close.
 */
#include "MiniGames/Items/UseItemPanel.h"

#include <map>

#include "MiniGames/Items/ItemButtons.h"
#include "MiniGames/Scene/PictureEffects.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Platform/PlatformBridge.h"
#include "core/Log.h"

namespace MiniGames {

namespace {
struct RoundItems : Object {
    enum class State { None, Held, Used };

    static RoundItems& Current() { return Application::Current().Service<RoundItems>(); }
    RoundItems() {
        Application::Current().scenes.unloaded.Add({this, [](const std::string&) { UseItemPanel::ResetRoundState(); }});
    }
    State Of(const std::string& key) const {
        const auto found = states.find(key);
        return found == states.end() ? State::None : found->second;
    }
    void Set(const std::string& key, State state) {
        // Stored before the event, so a listener that asks for the count gets the new one.
        states[key] = state;
        countChanged(key);
    }

    std::map<std::string, State> states;
    uint32_t round = 0;
    Event<const std::string&> used, countChanged;
    Event<> reset;
};
using ItemState = RoundItems::State;
}  // namespace

Event<const std::string&>& UseItemPanel::OnItemUsed() {
    return RoundItems::Current().used;
}
Event<const std::string&>& UseItemPanel::ItemCountChanged() {
    return RoundItems::Current().countChanged;
}
Event<>& UseItemPanel::RoundStateReset() {
    return RoundItems::Current().reset;
}

void UseItemPanel::ResetRoundState() {
    RoundItems& items = RoundItems::Current();
    // Counted up even when no item was touched, because a film begun earlier compares its round
    // with this number.
    ++items.round;
    // The map is emptied before the event, so listeners find None everywhere. ItemCountChanged
    // stays silent here, so whoever shows counts needs RoundStateReset too.
    if (!std::exchange(items.states, {}).empty()) items.reset();
}

int UseItemPanel::GetUseCount(const std::string& key) {
    // A used item counts 0 like one never had, but CanGet tells them apart.
    return RoundItems::Current().Of(key) == ItemState::Held ? PerRoundLimit : 0;
}
bool UseItemPanel::IsClaimed(const std::string& key) {
    return RoundItems::Current().Of(key) != ItemState::None;
}
bool UseItemPanel::IsUsed(const std::string& key) {
    return RoundItems::Current().Of(key) == ItemState::Used;
}

bool UseItemPanel::TryClaim(const std::string& key) {
    if (!CanGet(key)) return false;
    RoundItems::Current().Set(key, ItemState::Held);
    return true;
}

bool UseItemPanel::ConsumeItem(const std::string& key) {
    if (key.empty()) return false;
    if (IsUsed(key)) return Log::Warning("[UseItemPanel] 道具 '{}' 本局已使用过，忽略重复使用。", key), false;
    if (!IsClaimed(key)) return Log::Warning("[UseItemPanel] 道具 '{}' 无剩余使用次数，忽略本次使用。", key), false;
    // Marked as used before OnItemUsed goes out: a listener that calls Refuse or GiveBack at once
    // finds Used and can turn it back to Held. The other way round, GiveBack would do nothing and
    // the item would be lost.
    RoundItems::Current().Set(key, ItemState::Used);
    OnItemUsed()(key);
    return true;
}

void UseItemPanel::Refuse(const std::string& key) {
    Toast("当前无法使用该道具");
    GiveBack(key);
}

void UseItemPanel::GiveBack(const std::string& key) {
    // From None or Held nothing changes, so a call after a reset hands out no free item.
    if (IsUsed(key)) RoundItems::Current().Set(key, ItemState::Held);
}

void UseItemPanel::Show(const std::string& key) {
    Panels::Load("UseItemPanel", key);
}

void UseItemPanel::OnStart() {
    RoundStateReset().Add({this, &UseItemPanel::RefreshCount});
    ItemCountChanged().Add({this, &UseItemPanel::OnCountChanged});
}

void UseItemPanel::OnEnter() {
    currentKey = GetParameter<std::string>();
    // Comes before the look-up, so the counts fit the new key even when no entry is found.
    RefreshCount();
    const auto* bar = Application::Current().world.First<ItemButtons>();
    const Entry* entry = bar ? bar->FindEntry(currentKey) : nullptr;
    if (!entry) return Log::Error("[UseItemPanel] 未找到 descriptionKey='{}' 的道具配置，面板内容不更新。", currentKey);
    titleText->SetKey(entry->titleKey);
    descriptionText->SetKey(entry->descriptionKey);
    iconImage->SetSprite(entry->icon);
    iconImage->node.SetActive(!entry->icon.empty());
}

void UseItemPanel::RefreshCount() {
    haveObject->SetActive(GetUseCount(currentKey) > 0);
    noneObject->SetActive(GetUseCount(currentKey) == 0);
    getButton->SetText(GetText(GetRoundProgress(currentKey) ? getProgressKeyFull : getProgressKeyEmpty));
    getButton->node.GetOrAdd<UIGrayscale>().SetEnabled(!CanGet(currentKey));  // a tap is told why
}

// Got or used: either way the bar and the board have more to show now.
void UseItemPanel::OnCountChanged(const std::string& key) {
    if (key != currentKey) return;
    RefreshCount();
    ClosePage();
}

void UseItemPanel::OnClickUse() {
    ConsumeItem(currentKey);
}

void UseItemPanel::OnClickGet() {
    if (!CanGet(currentKey)) {
        Log::Warning("[UseItemPanel] 道具 '{}' 本局已获得/使用过，忽略本次 Get 点击。", currentKey);
        return Toast("该道具本局获取已达上限");
    }
    // A film that was watched to its end counts for its round, whatever has become of the panel.
    const auto grant = [key = currentKey, round = RoundItems::Current().round] {
        // If the film began in round 4 and a scene was unloaded meanwhile, the round is now 5 and
        // nothing is granted.
        if (round != RoundItems::Current().round)
            Log::Info("[UseItemPanel] 广告看完但本局已结束(key='{}')，不增加次数。", key);
        else if (!TryClaim(key))
            Log::Warning("[UseItemPanel] 道具 '{}' 本局已领取，忽略重复广告回调。", key);
    };
    // The callback is tied to RoundItems and holds its own copy of the key, so it needs nothing
    // from the panel.
    PlatformBridge::Instance().ShowVideoAd("mini_game_item", {&RoundItems::Current(), grant});
}

REGISTER(UseItemPanel)

}  // namespace MiniGames
