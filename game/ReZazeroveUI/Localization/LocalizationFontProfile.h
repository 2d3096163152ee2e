#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "ui/widgets/Label.h"

namespace ReZazerove {

// How a style of text looks in one language: outline, glow and shadow.
struct LocalizationFontMaterialStyle {
    std::string styleId;
    float outline = 0, glow = 0, shadowBlur = 4;
    glm::vec2 shadow{0};
    Paint outlineColor, glowColor, shadowColor;
    DESCRIBE(LocalizationFontMaterialStyle, Record, styleId, outline, glow, shadowBlur, shadow, outlineColor, glowColor,
             shadowColor)
    TextEffects Effects() const { return {outline, outlineColor, glow, glowColor, shadow, shadowBlur, shadowColor}; }
};

struct LocalizationFontProfile {
    std::vector<LocalizationFontMaterialStyle> materialStyles;
    DESCRIBE(LocalizationFontProfile, Record, materialStyles)
    const LocalizationFontMaterialStyle* Find(std::string_view styleId) const;
};

// A profile may build on another one: it takes that one's styles as a whole, or replaces them as a whole.
struct LocalizationFontProfileSO {
    std::string name;
    std::shared_ptr<LocalizationFontProfileSO> baseProfile;
    bool overrideFont = true;
    LocalizationFontProfile profile;
    DESCRIBE(LocalizationFontProfileSO, Record, name, baseProfile, overrideFont, profile)
    std::shared_ptr<LocalizationFontProfile> Resolve() const;
};

// Letters and digits of any script, in lower case: "Outline_White" and "outline white" are the same style.
std::string NormalizeStyleId(std::string_view raw);
// The style that a material named after its font stands for: "Title SDF Outline" of "Title SDF" is "outline".
std::string DeriveStyleId(std::string_view materialName, std::string_view fontAssetName);

}  // namespace ReZazerove
