#pragma once
#include <optional>
#include <string>

#include "MainGame/Bag/ItemUseRouteCatalog.h"
#include "MainGame/Core/ShownData.h"
#include "ReZazeroveUI/Panels/BasePanel.h"

namespace engine {
class Button;
class Label;
class TextField;
}  // namespace engine

namespace MainGame {

class RarityItemElement;

struct ItemUseWindowContext {
    int32_t itemCode = 0, itemType = 0;  // 1101 for "01101"; the server's type
    std::string displayName, icon;
    int32_t totalQuantity = 0;
    std::string description;
};

// One item of the bag. Life capsules are used here; for everything else it leads to the place where that is spent.
class ItemUseWindow : public BasePanel {
public:
    static constexpr int32_t CapsuleItemCode = 1101;
    static constexpr const char* CapsuleShopItemCode = "capsule_coin";

    // For the next opening that brings no context of its own.
    static void SetPendingCapsuleContext(ItemUseWindowContext context);
    // In the player's language: what the table says of getting an item, and why a use has failed.
    static std::string HowToObtainText(std::string_view obtainPath);
    static std::string FailureText(const std::string& error);

    DESCRIBE(ItemUseWindow, BasePanel, usuallyRoot, item, descText, totalText, howToObtainText, goUseButton,
             capsuleRoot, capsuleTotalText, capsuleUseNumInput, capsuleUseButton, OnGoUseClicked, OnCapsuleUseClicked,
             OnBuyClicked)

protected:
    void OnStart() override;
    void OnEnter() override;
    void OnExit() override;

private:
    using UseRoute = ItemUseRouteCatalog::UseRoute;
    std::string Code5() const { return ItemUseRouteCatalog::ToCode5(currentData.itemCode); }
    void Setup(ItemUseWindowContext context);
    void RefreshTexts();
    void OnBagChanged();
    void ShowQuantity();
    void UpdateButtons();

    void OnGoUseClicked();
    void GoToTab(PanelType tab);
    void OnBuyClicked();

    int32_t TakeUseQuantity();
    void OnCapsuleUseClicked();
    Task UseCapsules(int32_t count);

    Ref<Node> usuallyRoot, capsuleRoot;
    Ref<RarityItemElement> item;
    Ref<Label> descText, totalText, howToObtainText, capsuleTotalText;
    Ref<Button> goUseButton, capsuleUseButton;
    Ref<TextField> capsuleUseNumInput;

    ItemUseWindowContext currentData;
    UseRoute route = UseRoute::None;
    ShownData shownTexts;
    bool usingItem = false;
};

}  // namespace MainGame
