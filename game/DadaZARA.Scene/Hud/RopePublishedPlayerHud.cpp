#include "DadaZARA.Scene/Hud/RopePublishedPlayerHud.h"

#include "DadaZARA.Scene/Host/RopeDemoBootstrap.h"
#include "DadaZARA.Scene/Hud/RopeHudSkin.h"
#include "DadaZARA.View/RopeHudLayout.h"
#include "DadaZARA/Gestures/RopeInputGate.h"
#include "ReZazeroveUI/Localization/Texts.h"
#include "ReZazeroveUI/Panels/UIManager.h"
#include "ReZazeroveUI/Widgets/DoubleTap.h"
#include "core/Application.h"
#include "core/Changes.h"
#include "core/formats/Format.h"
#include "ui/Interface.h"
#include "ui/Theme.h"

namespace DadaZARA {

using namespace engine;
using namespace RopeHudLayout;
using ReZazerove::GetText;
using ReZazerove::UIManager;

REGISTER(RopePublishedPlayerHud)

namespace {

constexpr float TextsLogical = 150, WarningLogical = 34, ButtonGapLogical = 12;

Color Tone(std::string_view name) {
    return Application::Current().Service<Theme>().FindColor(name).value_or(Color());
}

GuiStyle Plate(std::string_view fill, std::string_view edge, float corner, float edgeWidth) {
    const float side = std::ceil(2 * corner) + 4, border = side / 2 - 1;
    return RopeHudSkin::Nine(RopeHudSkin::Shape({.size = static_cast<int>(side),
                                                 .shape = Vec2(side),
                                                 .corner = corner,
                                                 .fill = Tone(fill).ToVector(),
                                                 .edge = Tone(edge).ToVector(),
                                                 .edgeWidth = edgeWidth}),
                             {border, border, border, border});
}

}  // namespace

void RopePublishedPlayerHud::Bind(RopeDemoBootstrap* host) {
    bootstrap = host;
}

void RopePublishedPlayerHud::OnBuilt() {
    auto& view = node.GetOrAdd<GuiView>();
    view.order = UIManager::PanelLayerSortingOrder + 1;  // windows and the loading page cover it
    view.passes.Add({this, &RopePublishedPlayerHud::Draw});
}

void RopePublishedPlayerHud::OnEnabled() {
    RopeInputGate::Register(RopeInputGate::Blocker::Of<&RopePublishedPlayerHud::BlocksPointer>(this));
}

void RopePublishedPlayerHud::OnDisabled() {
    RopeInputGate::Unregister(RopeInputGate::Blocker::Of<&RopePublishedPlayerHud::BlocksPointer>(this));
}

// ---- Where it lies

float RopePublishedPlayerHud::Ppu() {
    return PixelsPerLogicalUnit(SafeGui());
}

float RopePublishedPlayerHud::ButtonHeight() {
    return Px(ButtonHeightLogical);
}

GuiRect RopePublishedPlayerHud::PanelRect() const {
    if (!Running() || !bootstrap || !bootstrap->UsePublishedContent || bootstrap->DebugPanelOpenOrEditing()) return {};
    const RopePublishedLevels& levels = bootstrap->published;
    const float warnings =
        static_cast<float>(!levels.PublishedError().empty() + !levels.PublishedTuningNotice().empty());
    const GuiRect safe = SafeGui();
    const float margin = Px(MarginLogical), height = Px(TextsLogical + warnings * WarningLogical) + ButtonHeight();
    return {safe.x + margin, safe.Bottom() - margin - height, Min(Px(MaxWidthLogical), safe.width - 2 * margin),
            height};
}

bool RopePublishedPlayerHud::BlocksPointer(glm::vec2 screenPoint) const {
    const float screenHeight = Application::Current().Service<Interface>().Screen().y;
    return PanelRect().Contains({screenPoint.x, screenHeight - screenPoint.y});
}

// ---- What it shows

std::string RopePublishedPlayerHud::NumberText() const {
    const int number = bootstrap ? bootstrap->published.CurrentPublishedNumber() : 0;
    const int highest = bootstrap ? bootstrap->published.PublishedMaxNumber() : 0;
    return (number < 1 ? "—" : std::to_string(number)) + (highest < 1 ? "" : "/" + std::to_string(highest));
}

void RopePublishedPlayerHud::EnsureStyles() {
    if (!Changes(stylePpu, Ppu())) return;
    const GuiSkin& skin = GuiSkin::Current();
    box = Plate("ink", "lagoon-shade", Px(12), Px(4));
    body = skin.label;
    body.fontSize = std::nearbyint(Px(FontBodyLogical));
    body.normal.text = Color::From({0.86f, 0.89f, 0.95f, 1});
    ok = warn = body;
    ok.normal.text = Color::From({0.45f, 0.88f, 0.56f, 1});
    warn.normal.text = Color::From({0.96f, 0.45f, 0.42f, 1});
    button = Plate("cream", "straw", Px(10), Px(2));
    button.align = GuiAlign::Center;
    button.fontSize = body.fontSize;
    button.bold = true;
    button.normal.text = button.held.text = Tone("text");
    button.held.fill = Tone("mist");
}

void RopePublishedPlayerHud::Draw(Gui& gui) {
    const GuiRect panel = PanelRect();
    if (panel.width <= 0) return;
    EnsureStyles();
    gui.Box(panel, {}, box);
    GuiRect row{panel.x + Px(10), panel.y + Px(8), panel.width - Px(20)};
    const auto line = [&](float logicalHeight, std::string_view text, const GuiStyle& style) {
        row.height = Max(Px(logicalHeight), style.Height(text, row.width));  // a long one wraps
        gui.Label(row, text, style);
        row.y += row.height + Px(2);
    };

    const RopePublishedLevels& levels = bootstrap->published;
    line(22, Format(GetText("关卡 {0}"), NumberText()), body);
    line(20, levels.PublishedStatus(), levels.IsPublishedLoading() ? ok : body);
    if (!levels.PublishedError().empty()) line(32, Format(GetText("错误：{0}"), levels.PublishedError()), warn);
    if (const std::string notice = levels.PublishedTuningNotice(); !notice.empty()) line(32, notice, warn);
    DrawButtons(gui,
                {row.x, row.y, Min(Px(ButtonWidthLogical), (row.width - Px(ButtonGapLogical)) / 2), ButtonHeight()});
}

void RopePublishedPlayerHud::DrawButtons(Gui& gui, GuiRect place) {
    RopePublishedLevels& levels = bootstrap->published;
    // The second tap of a double tap may find another button here, or the same one with the next level.
    const double now = Application::Current().clocks.RealNow();
    const bool isSecondTap = now - tappedAt < ReZazerove::DoubleTapSeconds && place.Contains(gui.event.position);
    if (isSecondTap && gui.event.kind == GuiEvent::Kind::Down) gui.event.Use();
    const auto isPressed = [&](std::string_view text) {
        const bool pressed = gui.Button(place, text, button);
        if (pressed) tappedAt = now;
        return pressed;
    };

    if (levels.IsPublishedLoading()) {
        if (isPressed(GetText("取消"))) levels.CancelPublished();
        return;
    }
    if (levels.PublishedHasNext()) {
        if (isPressed(GetText("下一关"))) levels.LoadNextPublished();
        place.x += place.width + Px(ButtonGapLogical);
    }
    if (levels.CurrentPublishedNumber() > 0) {
        if (isPressed(GetText("重试"))) levels.RetryPublished();
    } else if (isPressed(GetText("开始"))) {
        levels.LoadPublished(std::max(1, bootstrap->PublishedStartNumber));
    }
}

}  // namespace DadaZARA
