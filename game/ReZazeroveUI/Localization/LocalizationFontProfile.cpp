/*
 * Finds a text style by a loosely written id and settles which profile in a line of bases supplies
 * the styles. Wanted and stored ids both go through NormalizeStyleId before they are compared, and
 * DeriveStyleId ends in the same form, so its result can be handed straight to Find.
 */
#include "ReZazeroveUI/Localization/LocalizationFontProfile.h"

#include <algorithm>
#include <cctype>

#include "core/Log.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"

namespace ReZazerove {

REGISTER_DATA(LocalizationFontProfileSO)

const LocalizationFontMaterialStyle* LocalizationFontProfile::Find(std::string_view styleId) const {
    // An id that comes out empty matches nothing, not even a style whose own id is empty. Of two
    // equal ids the first wins.
    const std::string wanted = NormalizeStyleId(styleId);
    const auto found = std::find_if(materialStyles.begin(), materialStyles.end(), [&](const auto& style) {
        return !wanted.empty() && NormalizeStyleId(style.styleId) == wanted;
    });
    return found == materialStyles.end() ? nullptr : &*found;
}

// The nearest profile that brings its own styles wins; the last of the line counts in any case.
std::shared_ptr<LocalizationFontProfile> LocalizationFontProfileSO::Resolve() const {
    constexpr size_t DeepestInheritance = 16;
    std::vector line{this};
    while (!line.back()->overrideFont && line.back()->baseProfile) {
        const LocalizationFontProfileSO* base = line.back()->baseProfile.get();
        // Tested before the depth, so a circle is reported as one. A line holds at most 16
        // profiles, this one included.
        if (std::ranges::count(line, base) > 0) {
            Log::Error("[LocalizationFontProfileSO] 继承环检测: {}", base->name);
            break;
        }
        if (line.size() == DeepestInheritance) {
            Log::Error("[LocalizationFontProfileSO] 继承深度超过 16 层上限");
            break;
        }
        line.push_back(base);
    }
    // A copy, so the result does not hang on the asset it came from, and it is never null.
    return std::make_shared<LocalizationFontProfile>(line.back()->profile);
}

// Everything that is no letter or digit in the scripts that styles are named in.
static bool Separates(char32_t character) {
    if (character < 0x80) return !std::isalnum(static_cast<int>(character));
    return IsWhiteSpace(character) || (character >= 0x2000 && character < 0x2070) ||
           (character >= 0x3000 && character < 0x3040) || (character >= 0xFF00 && character < 0xFF10);
}

std::string NormalizeStyleId(std::string_view raw) {
    std::string id;
    for (char32_t character : Characters(raw))
        if (!Separates(character)) Append(id, ToLower(character));
    return id;
}

std::string DeriveStyleId(std::string_view materialName, std::string_view fontAssetName) {
    constexpr std::string_view Suffix = " SDF";
    std::string_view style = Trim(materialName);
    const auto drop = [&style](std::string_view font) {
        if (!font.empty() && style.starts_with(std::string(font) + ' ')) style.remove_prefix(font.size() + 1);
    };
    const std::string_view font = Trim(fontAssetName);
    // The full name goes first: dropping "Title " from "Title SDF Outline" would leave "SDF
    // Outline" and give "sdfoutline".
    drop(font);
    if (font.ends_with(Suffix)) drop(font.substr(0, font.size() - Suffix.size()));
    return NormalizeStyleId(style);
}

}  // namespace ReZazerove
