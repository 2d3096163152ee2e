#pragma once
#include <string>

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

}  // namespace MiniGames
