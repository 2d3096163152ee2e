#pragma once
#include <map>
#include <string>
#include <vector>

#include "MiniGames/Items/UseItemPanel.h"
#include "MiniGames/MiniGames.h"
#include "ui/widgets/Control.h"

namespace MiniGames {

// Who points at the item bar when the player has done nothing for long.
class IItemIdleHintPresenter {
public:
    virtual ~IItemIdleHintPresenter() = default;
    virtual bool RequestShow(Node& itemButtonsRoot, const std::string& hintKey) = 0;  // false: the hand is busy
    virtual void RequestHide() = 0;
};
struct ItemIdleHintPresenterSlot {
    static std::shared_ptr<IItemIdleHintPresenter>& Current();  // the guide's hand, unless another is put here
};

// A button for each item, named by its key:
//
//     <ItemButtons name="items" style="item-bar">
//       <entries><item titleKey="删除赛车" descriptionKey="…" icon="cars/tow"/></entries>
//     </ItemButtons>
class ItemButtons : public Component {
public:
    static constexpr bool HasRectangle = true;

    Event<const std::string&> OnItemUsed;
    void SetItemAvailable(const std::string& key, bool available);  // one that is not is grey
    void SetInteractable(bool interactable);                        // the whole bar
    Node* TryGetItemButtonTransform(const std::string& key) const;
    int GetCount(const std::string& key) const { return UseItemPanel::GetUseCount(key); }
    const UseItemPanel::Entry* FindEntry(const std::string& key) const;

    DESCRIBE(ItemButtons, Component, itemButtonPrefab, entries, enableIdleHint, idleHintSeconds, idleHintKey)

protected:
    void OnCreated() override;
    void OnEnabled() override;
    void OnDisabled() override;
    void OnUpdate() override;

private:
    void AddButton(const UseItemPanel::Entry& entry);
    bool IsAvailable(const std::string& key) const;
    Node* FirstOfUse() const;  // in hand or to be had; none when there is none
    void Refresh(const std::string& key);
    void RefreshAll();
    void Forward(const std::string& key) { OnItemUsed(key); }
    void OnButtonClicked(const std::string& key);
    void RestartIdleTimer();
    void NoteIdleState(std::string_view reason);

    TemplateRef itemButtonPrefab;  // a Button with "Icon", "Title", "+" and "Num"; none: MiniGames/ItemButton
    std::vector<UseItemPanel::Entry> entries;
    bool enableIdleHint = false;
    float idleHintSeconds = 30;
    std::string idleHintKey;

    std::map<std::string, Ref<Button>> views;
    std::map<std::string, bool> itemAvailable;
    double idleSeconds = 0;
    std::string_view idleState;  // as the log last had it
    bool buttonsInteractable = true, hintRequested = false, presenterMissingLogged = false;
};

}  // namespace MiniGames
