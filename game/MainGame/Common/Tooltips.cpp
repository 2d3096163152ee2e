/*
 * Turns a resting finger into a tooltip beside an item. LongPressHandler times the press in a task
 * and raises its two events; ItemTooltipHandler passes them to ItemTooltipTextSource, which
 * composes the text and calls TooltipManager. The manager forwards to its service, by default
 * RichTextTooltipService, which reuses one node. Each text source remembers whether it has shown
 * something, and listens for language changes only in that time.
 */
#include "MainGame/Common/Tooltips.h"

#include <algorithm>

#include "MainGame/Common/NodeSearch.h"
#include "ReZazerove/Contracts/ItemCatalog.h"
#include "ReZazerove/SignalBus.h"
#include "ReZazeroveUI/Localization/LocalizationSignals.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/ResourceManager.h"
#include "ReZazeroveUI/Widgets/UITool.h"
#include "core/Log.h"
#include "ui/Interface.h"
#include "ui/widgets/Label.h"

namespace MainGame {

// ---- LongPressHandler

void LongPressHandler::OnPress(PointerEvent& event) {
    // A second finger takes over: the earlier watch stops, and its long press is ended if it had
    // begun.
    EndPress();
    pressing = Start(Watch(event.id, event.position));
}

void LongPressHandler::OnRelease(PointerEvent& event) {
    // Has to come before EndPress, which clears the flag.
    if (longPressFired) event.mayClick = false;
    EndPress();
}

Task LongPressHandler::Watch(int pointer, glm::vec2 from) {
    const Clocks& clocks = Application::Current().clocks;
    // Unscaled time, so that slowing the game does not lengthen the wait.
    const double due = clocks.Now(Clock::Unscaled) + longPressDuration;
    const auto position = [&] {
        const auto found = std::ranges::find(ui.pointers.All(), pointer, &Pointers::Pointer::id);
        // A pointer no longer listed counts as being where it came down.
        return found == ui.pointers.All().end() ? from : found->position;
    };
    while (clocks.Now(Clock::Unscaled) < due) {
        co_await NextFrame();
        // Measured from the starting point, not from frame to frame, so a slow drift counts too.
        // With the default of 18, straying 20 pixels gives up, and the press may still become a
        // click.
        if (glm::distance(position(), from) > movementSlop) co_return;
    }
    // Set before the event is raised, so that listeners already find IsLongPressing true.
    longPressFired = true;
    OnLongPress(from);
    while (ui.Contains(node, position())) co_await NextFrame();
    EndPress();
}

void LongPressHandler::EndPress() {
    pressing.Stop();
    // Raises the end only for a press that had fired. The flag is cleared first, so a listener
    // that leads back here does not raise it twice.
    if (std::exchange(longPressFired, false)) OnLongPressEnd();
}

// ---- An item's tooltip

void ItemTooltipTextSource::SetItem(const std::string& code, const std::string& nameFallback,
                                    const std::string& descFallback) {
    itemCode = code;
    fallbackName = nameFallback;
    fallbackDesc = descFallback;
    // Whatever is on show belongs to the former item.
    Hide();
}

std::string ItemTooltipTextSource::ComposeCurrent() const {
    return ItemDisplay::ComposeMessage(itemCode, fallbackName, fallbackDesc);
}

void ItemTooltipTextSource::Show(Node* anchorRect) {
    TooltipManager* tooltips = TooltipManager::Instance();
    // Without an item or a manager, an earlier tooltip of this cell goes as well.
    if (itemCode.empty() || !tooltips) return Hide();
    tooltips->ShowTooltip(ComposeCurrent(), anchorRect ? anchorRect : &node);
    showing = true;
    SignalBus::Subscribe(this, &ItemTooltipTextSource::OnLanguageChanged);
}

// Only its own: cells of a list come and go while a finger rests on another.
void ItemTooltipTextSource::Hide() {
    if (!std::exchange(showing, false)) return;
    SignalBus::Unsubscribe(this, &ItemTooltipTextSource::OnLanguageChanged);
    if (TooltipManager* tooltips = TooltipManager::Instance()) tooltips->HideTooltip();
}

void ItemTooltipTextSource::OnLanguageChanged(const LocalizationLanguageChangedSignal&) {
    if (TooltipManager* tooltips = TooltipManager::Instance()) tooltips->RefreshText(ComposeCurrent());
}

void ItemTooltipHandler::OnBuilt() {
    textSource = &node.GetOrAdd<ItemTooltipTextSource>();
    auto& longPress = node.GetOrAdd<LongPressHandler>();
    longPress.OnLongPress.Add({this, &ItemTooltipHandler::OnLongPress});
    longPress.OnLongPressEnd.Add({this, &ItemTooltipHandler::Hide});
}

void ItemTooltipHandler::SetItemCode(const std::string& code, const std::string& nameFallback,
                                     const std::string& descFallback) {
    // Asks the node instead of using `textSource`, which is not set until OnBuilt.
    node.GetOrAdd<ItemTooltipTextSource>().SetItem(code, nameFallback, descFallback);
}

void ItemTooltipHandler::OnLongPress(glm::vec2) {
    // The listener added in OnBuilt stays attached while this component is disabled, hence the
    // check.
    if (Running()) textSource->Show();
}

void RewardItemTooltipHandler::OnLongPress(glm::vec2 position) {
    const IRewardItem* element = node.Get<IRewardItem>();
    // Asked at each long press, since the cell may hold another item by now. Without an
    // IRewardItem the code is empty and no tooltip appears.
    SetItemCode(element ? element->ItemCode() : "");
    ItemTooltipHandler::OnLongPress(position);
}

// ---- The tooltip itself

glm::vec2 ChoosePlacement(const Box& target, glm::vec2 size, const Box& screen) {
    constexpr float MarginPx = 12;
    const glm::vec2 high = target.max + MarginPx, low = target.min - MarginPx - size;
    const auto overflow = [&](glm::vec2 corner) {
        // How far the tooltip sticks out, summed over the sides; 0 means that it fits.
        const glm::vec2 out = glm::max(screen.min - corner, 0.f) + glm::max(corner + size - screen.max, 0.f);
        return out.x + out.y;
    };
    // The first of equals wins, so the order is the preference. On a screen of 1000 by 600, a
    // target from (900, 300) to (960, 360) and a size of 200 by 100 give 172 too much at upper
    // right and 0 at upper left, so (688, 372) is taken.
    const glm::vec2 best =
        std::ranges::min({high, glm::vec2(low.x, high.y), glm::vec2(high.x, low.y), low}, {}, overflow);
    // The lower bound is applied last: a tooltip larger than the screen starts at its lower left
    // corner.
    return glm::max(screen.min, glm::min(best, screen.max - size));
}

namespace {

// One node on the tip layer, made when it is first needed.
class RichTextTooltipService final : public ITooltipService, public Object {
public:
    void ShowTooltip(const std::string& message, Node* target, float showTime) override {
        if (!EnsureNode()) return;
        // Otherwise the timer of an earlier tooltip would hide this one too soon.
        autoHide.Kill();
        fadeTween.Kill();
        shownTarget = target;
        // Comes before Write, which places the node in its parent's coordinates.
        UIManager::Instance()->AttachTip(*tooltip);
        Write(message);
        fadeTween = UITool::FadeIn(*tooltip, FadeDuration);
        if (showTime <= 0) return;
        autoHide = Tween::Wait(*this, showTime);
        autoHide.SetClock(Clock::Scaled).OnCompleted(this, &RichTextTooltipService::HideTooltip);
    }

    void RefreshText(const std::string& message) override {
        if (IsShowing()) Write(message);
    }

    void HideTooltip() override {
        if (!IsShowing()) return;
        autoHide.Kill();
        fadeTween.Kill();
        fadeTween = UITool::FadeOut(*tooltip, FadeDuration);
    }

    bool IsShowing() const override { return tooltip && tooltip->Active(); }

private:
    static constexpr const char* TooltipResourcesPath = "UI/Tooltip";
    static constexpr float FadeDuration = 0.15f;

    bool EnsureNode() {
        UIManager* panels = UIManager::Instance();
        if (!panels) return false;
        if (tooltip) return true;
        tooltip = ResourceManager::Instance()->Instantiate(TooltipResourcesPath, &panels->TipLayer());
        if (!tooltip) {
            Log::Error("RichTextTooltipService.ShowTooltip: 无法加载 UI/Tooltip 预制体");
            return false;
        }
        label = tooltip->InSubtree<Label>();
        // Taken before Write first resizes the node, so that a short message does not narrow the
        // ones after it.
        widest = label->node.Size().x;
        return true;
    }

    void Write(const std::string& message) {
        label->SetText(message);
        // Read before resizing. A tooltip of 240 by 60 around a label of 200 by 40 has margins of
        // 40 by 20; text of 120.3 by 38.5 is rounded up to 121 by 39 and makes it 161 by 59.
        const glm::vec2 margins = tooltip->Size() - label->node.Size();
        tooltip->SetSize(glm::ceil(label->Measure(widest)) + margins);

        const Interface& ui = Application::Current().Service<Interface>();
        const Insets& covered = ui.Covered();
        // The covered edges are left out, so that the tooltip keeps clear of them.
        const Box screen{{covered.left, covered.bottom}, ui.Screen() - glm::vec2(covered.right, covered.top)};
        // Measured after SetSize and in screen units, as ChoosePlacement compares it with the
        // screen.
        const glm::vec2 size = ScreenBox(*tooltip).Size();
        if (!shownTarget) Log::Warning("RichTextTooltipService: 目标矩形缺失，提示回落到屏幕中心");
        const glm::vec2 corner =
            shownTarget ? ChoosePlacement(ScreenBox(*shownTarget), size, screen) : screen.Centre() - size / 2.f;
        glm::vec2 place;
        // The position belongs to the pivot, not the corner: a corner at (100, 100), a size of 160
        // by 60 and a pivot of (0.5, 0.5) give (180, 130).
        if (ui.ToLocal(*tooltip->Parent(), corner + size * tooltip->Layout().pivot, place))
            tooltip->SetPosition({place, 0});
    }

    Ref<Node> tooltip, shownTarget;
    Ref<Label> label;
    float widest = 0;  // of the text, as the screen file has it
    Tween fadeTween, autoHide;
};

}  // namespace

ITooltipService& TooltipManager::Service() {
    // Made at first use unless SetTooltipService has supplied another; setting null brings this
    // one back.
    if (!tooltipService) tooltipService = std::make_shared<RichTextTooltipService>();
    return *tooltipService;
}

REGISTER(LongPressHandler, ItemTooltipTextSource, ItemTooltipHandler, RewardItemTooltipHandler)

}  // namespace MainGame
