#pragma once
#include <climits>
#include <string>
#include <vector>

#include "core/reflection/Template.h"
#include "text/TextLayout.h"
#include "ui/Graphic.h"
#include "ui/Layout.h"

namespace engine {

DESCRIBE_ENUM(TextOverflow, Show, Cut, Ellipsis)

// What lies behind the letters. Lengths are canvas units.
struct TextEffects {
    float outline = 0;
    Paint outlineColor;
    float glow = 0;
    Paint glowColor;
    glm::vec2 shadow{0};
    float shadowBlur = 4;
    Paint shadowColor{Color::Hex(0x2F2E4D, 77)};
    bool operator==(const TextEffects&) const = default;
    bool Any() const { return outline > 0 || glow > 0 || shadow != glm::vec2(0); }
};

// A text in one of the look's styles. It is shaped once, when text or style change, and broken into lines again when
// its width does.
class Label : public Graphic {
public:
    Label();
    std::string text;
    bool keyed = true;  // the text is a key, and shows in the player's language; off for texts that code has made
    std::string textStyle = "body";
    std::string font;  // none: the language's
    Length size;       // 0: the style's, as for the next two
    Length lineHeight;
    int weight = 0;
    AlignX align = AlignX::Left;
    AlignY alignY = AlignY::Middle;
    bool wrap = true;
    TextOverflow overflow = TextOverflow::Show;
    float shrink = 1;       // how small a text may get that does not fit: 0.8 for four fifths
    bool markup = true;     // off for what players or servers write
    int visible = INT_MAX;  // characters that show, for texts that appear letter by letter
    float outline = 0, glow = 0, shadowBlur = 4;
    glm::vec2 shadow{0};
    Paint outlineColor, glowColor, shadowColor{Color::Hex(0x2F2E4D, 77)};
    Call link;  // told the target when a <link=…> is tapped

    void SetText(std::string_view value);  // as it is
    void SetKey(std::string_view key);     // in the player's language
    std::string ShownText() const;         // what the player reads
    void SetTextStyle(const std::string& value);
    void SetVisible(int characters);
    void SetMarkup(bool value);
    void SetEffects(const TextEffects& effects);
    // After a change of a field that has no call of its own.
    void StyleChanged();

    // What the text needs, right at any time. A width makes it wrap.
    glm::vec2 Measure(float width = TextLayout::Unlimited);
    int CharacterCount();
    // Set into the present rectangle; its points count from the upper left corner. A font must be open.
    const TextLayout& Placed();
    Event<const std::string&> linkTapped;

    Wish WishFor(int axis) override;
    uint8_t Handles() const override { return HasLinks() ? Click : 0; }
    void OnClick(PointerEvent& event) override;
    bool Touched(glm::vec2 point) const override;
    DESCRIBE(Label, Graphic, text, keyed, textStyle, font, size, lineHeight, weight, align, alignY, wrap, overflow,
             shrink, markup, visible, outline, glow, shadow, shadowBlur, outlineColor, glowColor, shadowColor, link)

protected:
    void Build(DrawMesh& mesh) override;
    void OnResized() override;
    void OnRecolored(Color before) override;
    Color Tint() const override { return {}; }
    bool Greys() const override { return false; }
    std::shared_ptr<Material> UsualMaterial(size_t piece) const override;
    const char* ShaderToCopy() const override { return "UI/Text"; }

private:
    TextLayout* Shaped();  // none before a font is open
    TextEffects Effects() const { return {outline, outlineColor, glow, glowColor, shadow, shadowBlur, shadowColor}; }
    bool HasLinks() const { return markup && text.find("<link=") != std::string::npos; }

    TextLayout layout;
    uint32_t fontVersion = 0;
    bool shapeStale = true;
    float measuredWidth = -1;
};

}  // namespace engine
