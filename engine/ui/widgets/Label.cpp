/*
 * Shapes a text in a style of the theme and turns its glyphs into quads, one item for each batch
 * of the layout. Setters mark the shaping stale, and Shaped does the work when a measure, a count
 * or Build next needs it. Placed then sets the lines into the node's present size, and Build
 * stacks shadow, outline and letters from its batches. Changes that leave the glyphs as they are,
 * such as effects or the visible count, only rebuild the mesh. Height follows from width, so a new
 * width asks for layout again.
 */
#include "ui/widgets/Label.h"

#include <cmath>

#include "core/Application.h"
#include "graphics/Texture.h"
#include "text/Font.h"
#include "ui/Interface.h"

namespace engine {

namespace {
// Texts with the same effects share a material, so that they are drawn together.
struct TextMaterials {
    std::vector<std::pair<TextEffects, std::shared_ptr<Material>>> known;

    std::shared_ptr<Material> Find(Interface& ui, const TextEffects& effects) {
        const auto plain = ui.SharedMaterial("UI/Text");
        // Without effects the shared material itself is returned, so it must not be changed by the
        // caller.
        if (!plain || !effects.Any()) return plain;
        for (const auto& [other, material] : known)
            if (other == effects) return material;
        // A copy, so that these settings do not reach the plain texts.
        auto material = std::make_shared<Material>(*plain);
        material->Set("_OutlineWidth", effects.outline);
        material->Set("_OutlineColor", effects.outlineColor);
        material->Set("_GlowRadius", effects.glow);
        // Without a radius the glow is made fully transparent, whatever its colour.
        material->Set("_GlowColor", effects.glowColor.WithAlpha(effects.glow > 0 ? effects.glowColor.alpha : 0));
        material->Set("_ShadowOffset", glm::vec4(effects.shadow.x, -effects.shadow.y, 0, 0));
        material->Set("_ShadowSoftness", effects.shadowBlur);
        material->Set("_ShadowColor", effects.shadowColor);
        return known.emplace_back(effects, std::move(material)).second;
    }
};
}  // namespace

Label::Label() {
    if (const auto ink = Application::Current().Service<Theme>().FindColor("text")) color = *ink;
}

TextLayout* Label::Shaped() {
    Theme& theme = Application::Current().Service<Theme>();
    // A new font version makes the shaping stale even when the label itself has not changed.
    if (!shapeStale && fontVersion == theme.FontVersion()) return &layout;
    TextStyle style = theme.Text(textStyle);
    if (!font.empty()) style.font = theme.FindFont(font);
    // The stale flag stays set, so the next call tries again once a font is there.
    if (!style.font) return nullptr;
    // A size of 30 in a style of 20 gives 1.5, and the style's line height of 24 grows to 36. A
    // line height of the label's own is taken unscaled.
    const float ratio = size > 0 ? size / style.size : 1;
    style.size *= ratio;
    style.lineHeight = lineHeight > 0 ? lineHeight.value : style.lineHeight * ratio;
    if (weight > 0) style.weight = weight;
    // Opacity stays out of the glyphs' colours, which lets OnRecolored handle a fade without
    // shaping anew.
    style.color = color.WithAlpha(255);
    // The casts need the alignment enums to keep the same values on both sides.
    style.align = static_cast<TextAlign>(align);
    style.anchor = static_cast<TextAnchor>(alignY);
    style.wrap = wrap;
    style.overflow = overflow;
    // Size 30 with a shrink of 0.8 may go down to 24.
    style.smallestSize = shrink < 1 ? style.size * shrink : 0;
    style.markup = markup;
    if (fontVersion != theme.FontVersion()) layout = {};  // its glyphs may have left the atlas
    if (layout.SetText(ShownText(), style)) ++ui.counting.texts;
    shapeStale = false;
    fontVersion = theme.FontVersion();
    return &layout;
}

void Label::StyleChanged() {
    shapeStale = true;
    // No node has this width, so the next OnResized asks for layout again.
    measuredWidth = -1;
    Rebuild();
    WishChanged();
}

void Label::SetText(std::string_view value) {
    // The same string can be a key or a finished text, so both text and kind must match.
    if (text == value && !keyed) return;
    text = value;
    keyed = false;
    StyleChanged();
}

void Label::SetKey(std::string_view key) {
    if (text == key && keyed) return;
    text = key;
    keyed = true;
    StyleChanged();
}

std::string Label::ShownText() const {
    return keyed ? Application::Current().Service<Theme>().TextOf(text) : text;
}

void Label::SetTextStyle(const std::string& value) {
    if (textStyle == value) return;
    textStyle = value;
    StyleChanged();
}

void Label::SetVisible(int characters) {
    if (visible == characters) return;
    visible = characters;
    // Shaping and measuring still cover the whole text, so lines do not move while letters appear.
    Rebuild();
}

void Label::SetMarkup(bool value) {
    if (markup == value) return;
    markup = value;
    StyleChanged();
}

void Label::SetEffects(const TextEffects& effects) {
    outline = effects.outline, outlineColor = effects.outlineColor;
    glow = effects.glow, glowColor = effects.glowColor;
    shadow = effects.shadow, shadowBlur = effects.shadowBlur, shadowColor = effects.shadowColor;
    Rebuild();
}

void Label::OnRecolored(Color before) {
    // Only the opacity differs, and that is not part of the shaped text.
    if (color.WithAlpha(0) == before.WithAlpha(0)) return Graphic::OnRecolored(before);
    shapeStale = true;  // colours are in the mesh, since parts of a text have their own
    Rebuild();
}

glm::vec2 Label::Measure(float width) {
    const TextLayout* shaped = Shaped();
    return shaped ? shaped->Measure(width) : glm::vec2(0);
}

int Label::CharacterCount() {
    const TextLayout* shaped = Shaped();
    return shaped ? shaped->CharacterCount() : 0;
}

const TextLayout& Label::Placed() {
    // Callers need a layout to read, and without a font there is none. Build checks Shaped first
    // and so never gets here.
    if (!Shaped()) throw std::logic_error("Label " + node.Name() + ": no font is open");
    layout.Place(node.Size());
    return layout;
}

Wish Label::WishFor(int axis) {
    // A text that may wrap, be cut or shrink can give way down to 0. Rounding up, 99.3 to 100,
    // keeps a node of the wished width from being narrower than its text.
    if (axis == 0) return {wrap || overflow != TextOverflow::Show || shrink < 1 ? 0.0f : -1.0f, std::ceil(Measure().x)};
    // The node's width must be settled before the height is asked for. It is remembered so that
    // OnResized can tell whether this height still holds.
    measuredWidth = node.Size().x;
    return {-1, Measure(measuredWidth).y};
}

void Label::OnResized() {
    Rebuild();
    if (node.Size().x != measuredWidth) WishChanged();
}

std::shared_ptr<Material> Label::UsualMaterial(size_t piece) const {
    const TextEffects effects = Effects();
    // Must agree with `mixed` in Build, which passes no glyph page for such a batch.
    if (!effects.Any() && piece < layout.Batches().size() && layout.Batches()[piece].page == 0)
        return ui.MixedMaterial();
    return Application::Current().Service<TextMaterials>().Find(ui, effects);
}

void Label::Build(DrawMesh& mesh) {
    if (!Shaped()) return ShowNone(0);
    Placed();
    const Box area = node.Area();
    const glm::vec2 corner(area.min.x, area.max.y);
    const TextEffects effects = Effects();
    size_t item = 0;
    for (const TextLayout::Batch& batch : layout.Batches()) {
        const auto quads = TextLayout::Visible(batch.quads, visible);
        mesh.Clear();
        // Backmost first: shadow 2, outline and glow 1, letters 0.
        for (int layer = effects.shadow != glm::vec2(0) ? 2 : effects.Any() ? 1 : 0; layer >= 0; --layer) {
            // A shadow alone draws layers 2 and 0, as layer 1 would have nothing to show.
            if (layer == 1 && effects.outline <= 0 && effects.glow <= 0) continue;
            for (const TextQuad& quad : quads) {
                const glm::vec2 low = corner + quad.low, high = corner + quad.high;
                // The layout counts texture rows from the other end, so v is turned over.
                const Rect uv{{quad.textureLow.x, 1 - quad.textureLow.y}, {quad.textureHigh.x, 1 - quad.textureHigh.y}};
                const size_t first = mesh.vertices.size();
                mesh.AddQuad({low, high}, uv, quad.color);
                // Vertices 1 and 2 are the upper corners; moving just these slants the letter.
                mesh.vertices[first + 1].position.x += quad.lean;
                mesh.vertices[first + 2].position.x += quad.lean;
                for (size_t i = first; i < first + 4; ++i)
                    mesh.vertices[i].uv2 = {quad.unitsPerPixel, static_cast<float>(layer)};
            }
        }
        const bool mixed = batch.page == 0 && !effects.Any() && ui.MixedMaterial() && !OwnMaterial();
        Show(item++, mesh, mixed ? nullptr : Application::Current().Service<Theme>().GlyphPage(batch.page));
    }
    // Clears items left from a text that had more batches.
    ShowNone(item);
}

bool Label::Touched(glm::vec2 point) const {
    if (!node.Area().Contains(point)) return false;
    // A label that takes no touches still catches those on its links. The layout is read as last
    // placed, since this method cannot place it.
    return hit || (HasLinks() && !layout.LinkAt(point - glm::vec2(node.Area().min.x, node.Area().max.y)).empty());
}

void Label::OnClick(PointerEvent& event) {
    glm::vec2 point;
    if (!ui.ToLocal(node, event.position, point)) return;
    // A string of its own, so the target outlasts listeners that change the text.
    const std::string target(Placed().LinkAt(point - glm::vec2(node.Area().min.x, node.Area().max.y)));
    if (target.empty()) return;
    linkTapped(target);
    if (!link) return;
    // The target is added to a copy, or it would pile up in the field with each tap. A call `Open`
    // and a target `shop` give `Open(shop)`.
    Call call = link;
    call.text += "(" + target + ")";
    call();
}

REGISTER(Label)

}  // namespace engine
