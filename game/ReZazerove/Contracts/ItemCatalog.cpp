/*
 * Looks up rarities in a table, fetches item texts from the catalogue in the container with the
 * caller's texts as a reserve, and checks or generates ids. The id functions work on whole
 * characters rather than bytes, so Chinese ids are valid, while generated ones are reduced to
 * small Latin letters and digits.
 */
#include "ReZazerove/Contracts/ItemCatalog.h"

#include <algorithm>

#include "ReZazerove/ServiceContainer.h"
#include "core/formats/Unicode.h"
#include "core/reflection/DataClass.h"
#include "crypto/Crypto.h"

namespace ReZazerove {

REGISTER_DATA(RarityTableSO)

RarityTier RarityTier::WithDisplayName(const std::string& localizedName) const {
    RarityTier tier = *this;
    tier.DisplayName = localizedName.empty() ? DisplayNameKey : localizedName;
    return tier;
}

// The first matching row wins, and an empty id finds nothing even if a row has an empty one. The
// pointer leads into `tiers` and is good only until that vector changes.
const RarityTierDef* RarityTableSO::GetTier(std::string_view rarityId) const {
    auto tier = std::find_if(tiers.begin(), tiers.end(), [&](const auto& row) { return row.rarityId == rarityId; });
    return rarityId.empty() || tier == tiers.end() ? nullptr : &*tier;
}

RarityTier RarityTableSO::Resolve(std::string_view rarityId) const {
    const auto* tier = GetTier(rarityId);
    return tier ? tier->ToTier() : RarityTier();
}

std::optional<LocalizedItemView> ItemDisplay::TryResolve(std::string_view itemCode, std::string_view fallbackName,
                                                         std::string_view fallbackDesc) {
    auto* catalog = ServiceContainer::Find<IItemCatalogService>();
    if (!catalog) return {};
    // The two interfaces are unrelated, so the cast succeeds only for a catalogue that implements
    // both. With any other, the fallback texts are not used here.
    if (auto* source = dynamic_cast<IItemCatalogFallbackSource*>(catalog))
        return source->TryGetLocalized(itemCode, fallbackName, fallbackDesc);
    return catalog->TryGetLocalized(itemCode);
}

std::string ItemDisplay::ComposeMessage(std::string_view itemCode, std::string_view fallbackName,
                                        std::string_view fallbackDesc) {
    auto view = TryResolve(itemCode, fallbackName, fallbackDesc);
    // The name falls back from the view to the caller's text to the code, but a view's description
    // is taken even when empty.
    std::string name(view && !view->Name.empty() ? view->Name : fallbackName.empty() ? itemCode : fallbackName);
    std::string description(view ? view->Description : fallbackDesc);
    return name.empty() || description.empty() ? name + description : name + "\n" + description;
}

namespace {
bool Illegal(char32_t c) {
    return c < 0x20 || (c >= 0x7F && c < 0xA0) ||
           std::u32string_view(U"/\\:*?\"<>|").find(c) != std::u32string_view::npos;
}
bool Separator(char32_t c) {
    return c == '-' || c == '_' || c == '.';
}
bool IsLatin(char32_t c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
}
// Small Latin letters and digits; the rest is dropped.
std::string LatinOf(std::string_view text) {
    std::string result;
    // Only ASCII is lowered, since a few other characters, such as the Kelvin sign, have a small
    // form that is a Latin letter.
    for (char32_t c : Characters(text))
        if (char32_t small = c < 0x80 ? ToLower(c) : c; IsLatin(small)) Append(result, small);
    return result;
}
}  // namespace

bool ItemIdChars::IsValidItemId(std::string_view id) {
    Characters all(id);
    return !IsBlank(id) && std::none_of(all.begin(), all.end(), Illegal);
}

// True for an empty id as well, so callers test for blank first.
bool ItemIdChars::AllSeparators(std::string_view id) {
    Characters all(id);
    return std::all_of(all.begin(), all.end(), Separator);
}

bool ItemIdChars::IsValidId(std::string_view id) {
    return IsValidItemId(id) && !AllSeparators(id);
}

std::string ItemIdChars::DescribeInvalid(std::string_view id) {
    if (IsBlank(id)) return "不能为空";
    if (IsValidId(id)) return "";
    // The order matters: blank ids are gone by now, and an id of separators alone has no illegal
    // character, so whatever passes this line must contain one.
    if (AllSeparators(id)) return "不能只由连字符（- _ .）组成，至少要有一个有效字符";
    return "不能包含路径非法字符（/ \\ : * ? \" < > |）或控制字符";
}

// Keeps 8 of the 32 hex digits, so two different inputs can share a hash.
std::string ItemIdChars::FallbackHash8(std::string_view input) {
    return crypto::Hex(crypto::Md5(input)).substr(0, 8);
}

std::string ItemIdChars::GenerateFrom(std::string_view displayName,
                                      const std::function<std::string(std::string_view)>& shortHash8) {
    auto name = Trim(displayName);
    if (name.empty()) return "";
    // One Latin letter or digit is enough to skip the hash: "金币2" becomes "2". Nothing here
    // compares the result with ids already in use.
    if (auto latin = LatinOf(name); !latin.empty()) return latin;
    std::string hash = shortHash8 ? shortHash8(name) : FallbackHash8(name);
    // The caller's hash may hold any characters, so it is filtered too. An empty hash ends as
    // "ccat", one like "--" as "cat".
    std::string latin = LatinOf(hash.empty() ? "cat" : hash);
    return latin.empty() ? "cat" : "c" + latin;
}

}  // namespace ReZazerove
