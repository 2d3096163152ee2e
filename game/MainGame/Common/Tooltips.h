#pragma once
#include <memory>
#include <optional>
#include <string>

#include "MainGame/MainGame.h"
#include "ReZazerove/PersistentServices.h"
#include "core/maths/Box.h"
#include "ui/Element.h"

namespace ReZazerove {
struct LocalizationLanguageChangedSignal;
}

// An item says what it is while a finger rests on it. A cell needs only with="ItemTooltipHandler".
namespace MainGame {

// Notices a finger that rests on its node. Such a press is no tap.
class LongPressHandler : public Element {
public:
    float longPressDuration = 0.35f;  // seconds
    float movementSlop = 18;          // pixels that it may stray until then

    Event<glm::vec2> OnLongPress;  // where it came down
    Event<> OnLongPressEnd;        // it was lifted, or has left the node
    bool IsLongPressing() const { return longPressFired; }

    uint8_t Handles() const override { return Press; }
    void OnPress(PointerEvent& event) override;
    void OnRelease(PointerEvent& event) override;

    DESCRIBE(LongPressHandler, Element, longPressDuration, movementSlop)

protected:
    void OnDisabled() override { EndPress(); }

private:
    Task Watch(int pointer, glm::vec2 from);
    void EndPress();

    TaskHandle pressing;
    bool longPressFired = false;
};

// Knows the item of one cell, and keeps its tooltip in the player's language.
class ItemTooltipTextSource : public Component {
public:
    void SetItem(const std::string& code, const std::string& nameFallback = {}, const std::string& descFallback = {});
    const std::string& ItemCode() const { return itemCode; }
    std::string ComposeCurrent() const;

    void Show(Node* anchorRect = nullptr);  // none: beside its own node
    void Hide();
    bool IsShowing() const { return showing; }

    DESCRIBE(ItemTooltipTextSource, Component, itemCode)

protected:
    void OnDisabled() override { Hide(); }

private:
    void OnLanguageChanged(const LocalizationLanguageChangedSignal&);

    std::string itemCode, fallbackName, fallbackDesc;
    bool showing = false;
};

// Joins the two above, and adds them to its node where they are missing.
class ItemTooltipHandler : public Component {
public:
    void SetItemCode(const std::string& code, const std::string& nameFallback = {},
                     const std::string& descFallback = {});
    const std::string& ItemCode() const { return textSource->ItemCode(); }

    DESCRIBE(ItemTooltipHandler, Component)

protected:
    void OnBuilt() override;
    void OnDisabled() override { Hide(); }
    virtual void OnLongPress(glm::vec2);

private:
    void Hide() { textSource->Hide(); }

    Ref<ItemTooltipTextSource> textSource;
};

// A cell of a mini-game's rewards, as far as its tooltip is concerned.
class IRewardItem {
public:
    virtual ~IRewardItem() = default;
    virtual const std::string& ItemCode() const = 0;
};

// Asks the IRewardItem on its node which item it is.
class RewardItemTooltipHandler : public ItemTooltipHandler {
public:
    DESCRIBE(RewardItemTooltipHandler, ItemTooltipHandler)

protected:
    void OnLongPress(glm::vec2 position) override;
};

class ITooltipService {
public:
    virtual ~ITooltipService() = default;
    virtual void ShowTooltip(const std::string& message, Node* target, float showTime) = 0;
    virtual void RefreshText(const std::string& message) = 0;
    virtual void HideTooltip() = 0;
    virtual bool IsShowing() const = 0;  // also while it fades out
};

// The game's one tooltip.
class TooltipManager : public Singleton<TooltipManager> {
public:
    // Beside `target`; for so many seconds, or with 0 until it is hidden.
    void ShowTooltip(const std::string& message, Node* target, float showTime = 0) {
        Service().ShowTooltip(message, target, showTime);
    }
    void RefreshText(const std::string& message) { Service().RefreshText(message); }
    void HideTooltip() { Service().HideTooltip(); }
    bool IsShowing() { return Service().IsShowing(); }

    void SetTooltipService(std::shared_ptr<ITooltipService> service) { tooltipService = std::move(service); }

    DESCRIBE(TooltipManager, Component)

private:
    ITooltipService& Service();

    std::shared_ptr<ITooltipService> tooltipService;
};

// The lower left corner of a tooltip of this size: off the first corner of `target` at which it fits into `screen`, of
// upper right, upper left, lower right and lower left. Where none does, the best of them is pushed inside.
glm::vec2 ChoosePlacement(const Box& target, glm::vec2 size, const Box& screen);

}  // namespace MainGame
