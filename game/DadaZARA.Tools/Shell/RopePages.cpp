/*
 * Draws the look page and the board page of the shell in immediate mode: a call lays out the
 * controls, reads what was pressed and acts on it in the same pass. The look page picks a rope and
 * lets a LookPage, built for that one call, edit it; what must last between calls, such as
 * half-typed text and the chosen index, lives in page.view. Texts are compared with those last
 * applied, so that an unchanged colour is not sent again on each pass. The board page offers shell
 * actions and reports the history and the selection.
 */
#include "DadaZARA.Tools/Editor/RopeBoardEditController.h"
#include "DadaZARA.Tools/Parameters/RopeContentParameterCatalog.h"
#include "DadaZARA.Tools/Shell/ShellPage.h"
#include "DadaZARA.View/RopeContactShadow.h"
#include "DadaZARA.View/RopeTubeRenderer.h"
#include "core/formats/Unicode.h"
#include "ui/Interface.h"

// The two pages that work on single ropes: adding and removing them, and how they look.
namespace DadaZARA {

using namespace engine;
namespace Controls = RopeContentParameterCatalog;

namespace {

constexpr glm::vec4 Black{0, 0, 0, 1};
constexpr auto& TintSwatches = RopePlacementDraft::PreviewTints;

// Names are compared without regard to case, and the values run red, green, blue from the high
// byte down. Some colours stand under two names, such as gray and grey.
constexpr std::pair<std::string_view, uint32_t> NamedColors[] = {
    {"aqua", 0x00FFFF},    {"black", 0x000000},  {"blue", 0x0000FF},  {"brown", 0xA52A2A},  {"cyan", 0x00FFFF},
    {"fuchsia", 0xFF00FF}, {"gray", 0x808080},   {"green", 0x008000}, {"grey", 0x808080},   {"lime", 0x00FF00},
    {"magenta", 0xFF00FF}, {"maroon", 0x800000}, {"navy", 0x000080},  {"olive", 0x808000},  {"orange", 0xFFA500},
    {"pink", 0xFFC0CB},    {"purple", 0x800080}, {"red", 0xFF0000},   {"silver", 0xC0C0C0}, {"teal", 0x008080},
    {"white", 0xFFFFFF},   {"yellow", 0xFFFF00}};

// Alpha is set to 255 first, so two colours that differ in alpha alone give the same text.
std::string HexOf(glm::vec4 color) {
    return TextForm<Color>::Print(Color::From(color).WithAlpha(255));
}

// Every six-digit colour begins with a three-digit one, so only the long forms count while they are being typed.
std::optional<glm::vec4> TypedColor(std::string_view text) {
    // Seven characters are '#' and six digits: "#1a2b3" is held back and "#1a2b3c" goes through.
    // Names have no '#' and are tried at any length.
    return text.starts_with('#') && text.size() < 7 ? std::nullopt : TryParseHtmlColor(text);
}

std::string SelectedRopeId(const ShellPage& page) {
    return page.hud.BoardEdit() ? page.hud.BoardEdit()->SelectedRopeId() : "";
}

// Needs a session as soon as an id is selected. An id that the session does not find gives
// nullopt, just as no selection does.
std::optional<int> SelectedRope(const ShellPage& page) {
    const std::string id = SelectedRopeId(page);
    return id.empty() ? std::nullopt : page.session->looks.TryGetRopeIndex(id);
}

std::optional<float> CatalogSlider(ShellPage& page, std::string_view label, std::string_view name, float value) {
    // The name must stand in the catalogue, since the result of Find is dereferenced at once.
    const RopeContentParam& range = *Controls::Find(name);
    return page.Slider(label, "F2", value, range.Min, range.Max);
}

void DrawShadowFold(ShellPage& page) {
    RopeContactShadow* shadow = page.session->looks.CurrentContactShadow();
    if (!shadow) return page.Context("当前世界没有接触阴影组件。");
    // Writes straight into the shadow component through the reference. A slider that was not moved
    // yields no value, and the old one stays.
    const auto slider = [&](std::string_view label, std::string_view name, float& value) {
        value = CatalogSlider(page, label, name, value).value_or(value);
    };
    page.flow.BeginIndent();
    shadow->EnabledShadows = page.Switch("假接触阴影", shadow->EnabledShadows);
    slider("不透明度", Controls::NameShadowOpacity, shadow->Opacity);
    slider("基础宽度（米）", Controls::NameShadowWidth, shadow->BaseWidth);
    slider("渐隐高度（米）", Controls::NameShadowFade, shadow->FadeHeight);
    slider("扩散", Controls::NameShadowSpread, shadow->Spread);
    page.flow.EndIndent();
}

// The look of one rope. Changes are made at once, and what the session refuses becomes the status.
class LookPage {
public:
    LookPage(ShellPage& page, int index, const RopeTubeRenderer& tube) : page(page), index(index), tube(tube) {}

    void Draw() {
        // Comes first, so that the fields drawn below it show the rope as it now stands.
        RefreshFields();
        DrawChoiceOfRope();
        DrawSkins();
        DrawTint();
        DrawDensityAndEmission();
    }

private:
    std::string Key() const;
    void RefreshFields();
    void DrawChoiceOfRope();
    void DrawSkins();
    void DrawTint();
    void DrawColorFields();
    void DrawDensityAndEmission();

    // The exchange hands over the message and leaves error empty for the next request.
    bool Reported(bool succeeded) {
        page.hud.ShowBoardEditStatus(std::exchange(error, {}));
        return succeeded;
    }
    bool TrySetRopeTintLive(glm::vec4 tint) { return Reported(looks.TrySetRopeTint(index, tint, error)); }
    // Density and emission go in one request, so a caller that changes one has to pass the present
    // value of the other. The clamp holds a density that came from text to the catalogue's range.
    bool TrySetRopeLookLive(float density, glm::vec4 emission) {
        return Reported(
            looks.TrySetRopeLook(index, Controls::Find(Controls::NameSkinDensity)->Clamp(density), emission, error));
    }

    // Declared first because flow, looks and fields are initialised from it, in the order of
    // declaration.
    ShellPage& page;
    const int index;
    const RopeTubeRenderer& tube;
    RopeContentFlow& flow = page.flow;
    RopeLiveLooks& looks = page.session->looks;
    ShellView::LookFields& fields = page.view.look;
    std::string error;
};

// Identifies the state from which the fields were filled. Density and emission are not part of it,
// so code that changes them and wants the fields filled again clears appliedKey.
std::string LookPage::Key() const {
    const glm::vec4 tint = tube.Tint();
    return Format("{0}|{1}|{2},{3},{4},{5}", index, tube.SkinId(), tint.r, tint.g, tint.b, tint.a);
}

void LookPage::RefreshFields() {
    // Focus in any text field holds the refill back, or letters would be overwritten while they
    // are typed.
    const bool typing = Application::Current().Service<Interface>().keyboard.Focus() != nullptr;
    if (typing || fields.appliedKey == Key()) return;
    fields.appliedKey = Key();
    // Text and applied text are set together. If they differed, the drawing code would take the
    // refilled text for a new entry and send it.
    fields.appliedTint = fields.tintText = HexOf(tube.Tint());
    fields.appliedEmission = fields.emissionText = HexOf(tube.Emission());
    fields.densityText = FormatNumber(tube.LengthTiling(), "F2");
}

void LookPage::DrawChoiceOfRope() {
    // Without a Draw nothing is painted, but the space below is taken either way, so the layout
    // stays the same.
    if (flow.Draw)
        flow.Draw->Fill({flow.ContentX(), flow.Y + flow.Px(9), flow.Px(24), flow.Px(24)}, Color::From(tube.Tint()));
    flow.Space(30);
    page.Body("当前选中：" + ShellNames::RopeHumanLabel(*page.session, index));
    if (const int pressed = flow.ButtonRow(page.styles.button, {{"◀ 上一根"}, {"下一根 ▶"}}); pressed >= 0) {
        // LookRopeIndex prefers the rope selected on the board, which would override the step made
        // here.
        if (page.hud.BoardEdit()) page.hud.BoardEdit()->ClearSelectedRope();
        const int count = static_cast<int>(page.session->CurrentWorld()->Ropes.size());
        // Adding count - 1 steps back without going below zero: with four ropes, index 0 goes to
        // (0 + 3) % 4 = 3. The rest of this pass still shows the old rope.
        fields.ropeIndex = (index + (pressed ? 1 : count - 1)) % count;
        fields.appliedKey.clear();
    }
    page.Action("在棋盘上选择另一根绳", ShellAction::BeginLookSelect);
}

void LookPage::DrawSkins() {
    page.Heading(8, "皮肤");
    std::vector<RopeContentFlow::SkinCard> cards;
    if (const RopeSkinCatalog* catalog = page.session->ResolveSkinCatalog())
        for (const auto& skin : catalog->Selectable())
            cards.push_back(
                {skin->Id, RopeSkinCatalog::DisplayNameOf(skin), skin->Thumbnail ? skin->Thumbnail : skin->Texture});
    if (cards.empty()) return page.Context("皮肤目录为空或全部材质无效；仅保留保底材质。");

    const int pressed = flow.SkinCards(page.styles.context, cards, tube.SkinId(), 92);
    if (pressed < 0) return;
    Reported(looks.TrySetRopeSkin(index, cards[pressed].id, error));
    // Accepted or not, the fields are filled anew from the tube at the next refresh.
    fields.appliedKey.clear();
}

void LookPage::DrawTint() {
    page.Small("纹理保留明暗，颜色可单独调整。");
    page.Heading(8, "绳颜色");
    if (const int pressed = flow.Swatches(TintSwatches, -1, 44); pressed >= 0) {
        TrySetRopeTintLive(TintSwatches[pressed]);
        // Lets RefreshFields put the new colour into the HEX field.
        fields.appliedKey.clear();
    }
    if (page.Fold("自定义颜色 / 发光", page.view.lookAdvanced)) DrawColorFields();
}

void LookPage::DrawColorFields() {
    // Shared by typing and by the button. A refused tint leaves appliedTint and the key as they
    // were.
    const auto apply = [&](glm::vec4 tint) {
        if (!TrySetRopeTintLive(tint)) return;
        fields.appliedTint = fields.tintText;
        fields.appliedKey = Key();  // what was typed stays as it was typed
    };
    flow.BeginIndent();
    page.Small("HEX 颜色");
    fields.tintText = flow.TextField(fields.tintText, page.styles.field);
    // Applies while typing, and just when the text differs from the one last applied; otherwise
    // every frame would send the same tint again.
    if (const auto tint = TypedColor(fields.tintText); flow.Draw && tint && fields.tintText != fields.appliedTint)
        apply(*tint);
    // The button also takes the short forms that typing holds back: "#1A2" becomes 11AA22.
    if (flow.Button(page.styles.button, "应用颜色")) {
        if (const auto tint = TryParseHtmlColor(fields.tintText))
            apply(*tint);
        else
            page.hud.SetContentStatus("颜色格式无效");
    }
    page.Small("发光 HEX（黑色 = 关闭）");
    fields.emissionText = flow.TextField(fields.emissionText, page.styles.field);
    flow.EndIndent();
}

void LookPage::DrawDensityAndEmission() {
    // Text that is no number falls back to the density the tube has now.
    auto density = static_cast<float>(ParseDouble(fields.densityText).value_or(tube.LengthTiling()));
    // The density is captured by reference, so the slider below can change it before this is
    // called. Emission text that cannot be read is sent as black, which the page describes as off.
    const auto apply = [&] {
        if (TrySetRopeLookLive(density, TryParseHtmlColor(fields.emissionText).value_or(Black)))
            fields.appliedEmission = fields.emissionText;
    };
    flow.Space(8);
    if (const auto moved = CatalogSlider(page, "纹理密度（次/米）", Controls::NameSkinDensity, density)) {
        fields.densityText = FormatNumber(density = *moved, "F2");
        apply();
        fields.appliedKey.clear();
    }
    // Stands outside the fold and so runs when that is closed too; it sends nothing as long as the
    // text equals the one last applied.
    if (flow.Draw && TypedColor(fields.emissionText) && fields.emissionText != fields.appliedEmission) apply();
    if (flow.Button(page.styles.button, "应用外观参数")) {
        apply();
        fields.appliedKey.clear();
    }
}

// Gives -1 without a session, a world or ropes. The board's selection wins; otherwise the stored
// index is clamped and stored back, as the world may now have fewer ropes: index 3 in a world of
// two becomes 1.
int LookRopeIndex(const ShellPage& page) {
    const RopeWorld* world = page.session ? page.session->CurrentWorld() : nullptr;
    // With no ropes the clamp below would get an upper bound of -1, under its lower bound, which
    // std::clamp does not allow.
    if (!world || world->Ropes.empty()) return -1;
    if (const auto selected = SelectedRope(page)) return *selected;
    int& index = page.view.look.ropeIndex;
    return index = std::clamp(index, 0, static_cast<int>(world->Ropes.size()) - 1);
}

}  // namespace

// Takes a colour name in any case, or '#' with digits; digits without the '#' are refused.
std::optional<glm::vec4> TryParseHtmlColor(std::string_view text) {
    for (const auto& [name, rgb] : NamedColors)
        if (EqualsIgnoreCase(text, name)) return Color::Hex(rgb).ToVector();
    if (!text.starts_with('#')) return std::nullopt;
    std::string digits(text);
    // Four digits carry alpha and are doubled here: "#F808" becomes "#FF880088".
    if (text.size() == 5) digits = {'#', text[1], text[1], text[2], text[2], text[3], text[3], text[4], text[4]};
    Color color;
    return TextForm<Color>::Parse(digits, color) ? std::optional(color.ToVector()) : std::nullopt;
}

void DrawShellLook(ShellPage& page) {
    const int index = LookRopeIndex(page);
    // An index of -1 also covers a page without a session, so looks is not reached in that case.
    const RopeTubeRenderer* tube = index < 0 ? nullptr : page.session->looks.Tube(index);
    if (!tube) return page.Body("当前没有可换皮的绳（先应用一个摆法）。");
    LookPage(page, index, *tube).Draw();
    page.flow.Space(8);
    if (page.Fold("接触阴影", page.view.shadowFold)) DrawShadowFold(page);
}

void DrawShellBoard(ShellPage& page) {
    using enum ShellAction;
    if (!page.session) return;
    const RopeRuntimeSession& session = *page.session;
    page.Small("点击放置/删除后，直接在棋盘选择。");
    page.flow.Space(8);
    page.Actions(page.styles.accent, {{"放置绳", BeginPlace}, {"删除绳", BeginDelete}});
    page.flow.Space(4);
    if (page.flow.Button(page.styles.card, "在外观页选择绳…")) page.view.Open(ShellTab::Look);

    page.flow.Space(12);
    page.Body("撤销 / 重做");
    // The third value enables the button, so each is offered just when there is a step to take.
    page.Actions({{"撤销", Undo, session.HistoryCount() > 0}, {"重做", Redo, session.RedoCount() > 0}});
    page.Small(Format("历史 {0} · 重做 {1} · 当前 {2}", session.HistoryCount(), session.RedoCount(),
                      ShellNames::ModeText(session.CurrentMode())));
    // A selected id that the session does not find prints neither of the two lines.
    if (SelectedRopeId(page).empty())
        page.Context("尚未选择绳。删除确认默认取消，成功后仍可撤销。");
    else if (const auto selected = SelectedRope(page))
        page.Body("当前选择：" + ShellNames::RopeHumanLabel(session, *selected));
    page.Heading(12, "编辑期间自动收绳会暂时停下；退出后回到你原来的开关。");
}

}  // namespace DadaZARA
