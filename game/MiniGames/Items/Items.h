#pragma once
#include <map>
#include <string>
#include <vector>

#include "MiniGames/MiniGames.h"
#include "ReZazeroveUI/Panels/BasePanel.h"
#include "ui/widgets/Control.h"

// A round's helpers. They cost nothing but a film and never reach the server: each can be got once and used once.
namespace MiniGames {

// Says what an item does, and gives it for a film. It also keeps the round's books, which a scene's end clears.
class UseItemPanel : public BasePanel {
public:
    static constexpr int PerRoundLimit = 1;
    struct Entry {
        std::string titleKey, descriptionKey, icon;
        const std::string& Key() const { return titleKey.empty() ? descriptionKey : titleKey; }
        DESCRIBE(Entry, Record, titleKey, descriptionKey, icon)
    };

    static void ResetRoundState();  // a game calls it as a round starts
    static int GetUseCount(const std::string& key);
    static bool IsClaimed(const std::string& key);
    static bool IsUsed(const std::string& key);
    static bool CanGet(const std::string& key) { return !key.empty() && !IsClaimed(key); }
    static int GetRoundProgress(const std::string& key) { return IsClaimed(key); }
    static bool TryClaim(const std::string& key);
    static bool ConsumeItem(const std::string& key);
    // For a game that can do nothing with the item just now: the player is told so, and has it again.
    static void Refuse(const std::string& key);
    static void GiveBack(const std::string& key);  // the same without a word
    static void Show(const std::string& key);      // one of an item bar that is on the screen

    static Event<const std::string&>& OnItemUsed();
    static Event<const std::string&>& ItemCountChanged();
    static Event<>& RoundStateReset();

    DESCRIBE(UseItemPanel, BasePanel, haveObject, noneObject, titleText, descriptionText, iconImage, getButton,
             getProgressKeyEmpty, getProgressKeyFull, OnClickUse, OnClickGet)

protected:
    void OnStart() override;
    void OnEnter() override;

private:
    void RefreshCount();
    void OnCountChanged(const std::string& key);
    void OnClickUse();
    void OnClickGet();

    Ref<Node> haveObject, noneObject;
    Ref<Label> titleText, descriptionText;
    Ref<Image> iconImage;
    Ref<Button> getButton;
    std::string getProgressKeyEmpty = "获得(0/1)", getProgressKeyFull = "获得(1/1)";
    std::string currentKey;
};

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
