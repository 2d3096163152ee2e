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
constexpr float LipLogical = 3.3f, PressedLogical = 2.3f, SunEdgeLogical = 1.7f;  // as the game's own buttons have them
constexpr float FrameLogical = 5, AboveLogical = 6;  // the slate's frame, and how far it rises above the panel
constexpr float CornerLogical = 16, OutlineLogical = 1.2f;
constexpr float LowestCardLogical = 40;   // for two lines in the footer
constexpr float LongestLineLogical = 62;  // a text that wraps takes room from the footer

Color Token(std::string_view name) {
    return Application::Current().Service<Theme>().FindColor(name).value_or(Color());
}

GuiStyle Rounded(GuiStyle style, float corner) {
    corner = std::ceil(corner);
    const float side = 2 * corner + 4, border = corner + 1;
    style.normal.texture = style.held.texture = RopeHudSkin::Shape({.size = static_cast<int>(side),
                                                                    .shape = Vec2(side),
                                                                    .corner = corner,
                                                                    .fill = glm::vec4(1),
                                                                    .edge = glm::vec4(1)});
    style.border = {border, border, border, border};
    return style;
}

// It takes no finger: what does is the panel, which is narrower than the slate.
void Slab(Gui& gui, const GuiRect& rect, GuiStyle& shape, std::string_view tone) {
    shape.normal.fill = Token(tone);
    gui.Label(rect, {}, shape);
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

GuiRect RopePublishedPlayerHud::SlateRect() const {
    const GuiRect panel = PanelRect(), safe = SafeGui();
    if (panel.width <= 0) return {};
    const float top = panel.y - Px(AboveLogical);
    const float bottom = Application::Current().Service<Interface>().Screen().y + Px(CornerLogical);
    return {safe.x, top, safe.width, bottom - top};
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
    board = Rounded(skin.box, Px(CornerLogical));
    slate = Rounded(skin.box, Px(11));
    button = Rounded(skin.box, Px(12));
    body = skin.label;
    body.fontSize = std::nearbyint(Px(FontBodyLogical));
    body.normal.text = Color::From({0.86f, 0.89f, 0.95f, 1});
    title = ok = warn = body;
    title.bold = true;
    title.align = GuiAlign::MiddleLeft;
    ok.normal.text = Color::From({0.45f, 0.88f, 0.56f, 1});
    warn.normal.text = Color::From({0.96f, 0.45f, 0.42f, 1});
    warn.normal.fill = Token("ink");  // red chalk cannot be read on the slate
    warn.padding = {Px(6), 0, Px(6), 0};
    warn.align = GuiAlign::MiddleLeft;
    buttonText = title;
    buttonText.normal.text = Token("text");
    buttonText.align = GuiAlign::Center;
    outlineText = buttonText;
    outlineText.normal.text = Token("cream");
    tally = body;
    tally.fontSize = std::nearbyint(Px(FontSmallLogical));
    tally.align = GuiAlign::Center;
}

void RopePublishedPlayerHud::Draw(Gui& gui) {
    const GuiRect panel = PanelRect();
    if (panel.width <= 0) return;
    EnsureStyles();
    DrawSlate(gui);
    GuiRect row{panel.x + Px(10), panel.y + Px(8), panel.width - Px(20)};
    const auto line = [&](float logicalHeight, std::string_view text, const GuiStyle& style) {
        row.height = Max(Px(logicalHeight), Min(style.Height(text, row.width), Px(LongestLineLogical)));
        if (!text.empty()) gui.Label(row, text, style);
        row.y += row.height + Px(2);
    };

    const RopePublishedLevels& levels = bootstrap->published;
    const float inside = panel.x + Px(10) - SlateRect().x, whole = SlateRect().width - 2 * inside;
    DrawSideNote(gui, {row.x, row.y, whole, Px(24)});
    line(22, Format(GetText("关卡 {0}"), NumberText()), title);
    line(20, levels.PublishedStatus(), levels.IsPublishedLoading() ? ok : body);
    if (!levels.PublishedError().empty()) line(32, Format(GetText("错误：{0}"), levels.PublishedError()), warn);
    if (const std::string notice = levels.PublishedTuningNotice(); !notice.empty()) line(32, notice, warn);
    row.height = ButtonHeight();
    DrawButtons(gui, row);
    const float top = row.Bottom() + Px(MarginLogical);
    const GuiRect card{row.x, top, whole, panel.Bottom() - Px(MarginLogical) - top};
    slate.normal.fill = Token("ink").WithAlpha(72);
    if (card.height >= Px(LowestCardLogical)) gui.Label(card, {}, slate);
    footer(gui, card, body);
}

// A slate in a frame, like those of the town's classrooms.
void RopePublishedPlayerHud::DrawSlate(Gui& gui) {
    const GuiRect frame = SlateRect();
    const float wide = Px(FrameLogical);
    Slab(gui, frame, board, "wood-light");
    Slab(gui, {frame.x, frame.y + wide / 3, frame.width, frame.height}, board, "wood-shade");
    Slab(gui, {frame.x + wide, frame.y + wide, frame.width - 2 * wide, frame.height}, slate, "lagoon-deep");
}

void RopePublishedPlayerHud::DrawSideNote(Gui& gui, const GuiRect& row) {
    if (sideNote.empty()) return;
    const float width = tally.Width(sideNote) + Px(24);
    const GuiRect tag{row.Right() - width, row.y, width, row.height};
    Slab(gui, tag, slate, "lagoon-shade");
    gui.Label(tag, sideNote, tally);
}

bool RopePublishedPlayerHud::DrawButton(Gui& gui, const GuiRect& place, std::string_view text, Button kind) {
    const bool pressed = gui.Button(place, {}, {});
    if (pressed) tappedAt = Application::Current().clocks.RealNow();
    const bool held = gui.PointerHeld() && place.Contains(gui.event.position);
    const bool isMain = kind == Button::Main, isOutline = kind == Button::Outline;
    GuiRect face{place.x, place.y, place.width, place.height - Px(LipLogical)};
    if (!isOutline) Slab(gui, place, button, isMain ? "sun-shade" : "straw");
    if (held) face.y += Px(PressedLogical);
    if (!held || isOutline) {
        const float edge = Px(isOutline ? OutlineLogical : SunEdgeLogical);
        Slab(gui, face, button, isMain ? "sun-light" : isOutline ? "lagoon-light" : "white");
        face = {face.x + edge, face.y + edge, face.width - 2 * edge, face.height - 2 * edge};
    }
    Slab(gui, face, button, isMain ? "sun" : isOutline ? "lagoon-deep" : held ? "sand" : "cream");
    gui.Label(face, text, isOutline ? outlineText : buttonText);
    return pressed;
}

void RopePublishedPlayerHud::DrawButtons(Gui& gui, const GuiRect& row) {
    RopePublishedLevels& levels = bootstrap->published;
    GuiRect place{row.x, row.y, Min(Px(ButtonWidthLogical), (row.width - Px(ButtonGapLogical)) / 2), row.height};
    // The second tap of a double tap may find another button here, or the same one with the next level.
    const bool isSecondTap = Application::Current().clocks.RealNow() - tappedAt < ReZazerove::DoubleTapSeconds;
    if (isSecondTap && gui.event.kind == GuiEvent::Kind::Down && place.Contains(gui.event.position)) gui.event.Use();
    if (levels.IsPublishedLoading()) {
        if (DrawButton(gui, place, GetText("取消"), Button::Plain)) levels.CancelPublished();
        return;
    }
    const bool playing = levels.CurrentPublishedNumber() > 0, hasNext = levels.PublishedHasNext();
    const bool isSolved = bootstrap->World() && bootstrap->World()->AllRopesRetracted();
    if (hasNext) {
        if (DrawButton(gui, place, GetText("下一关"), isSolved ? Button::Main : Button::Plain))
            levels.LoadNextPublished();
        place.x += place.width + Px(ButtonGapLogical);
    }
    const Button kind = playing ? Button::Outline : Button::Main;
    if (!DrawButton(gui, place, playing ? GetText("重试") : GetText("开始"), kind)) return;
    if (playing)
        levels.RetryPublished();
    else
        levels.LoadPublished(std::max(1, bootstrap->PublishedStartNumber));
}

}  // namespace DadaZARA
