/*
 * Turns the rows of the fashion table into a male and a female outfit under one id, and works out
 * which asset a given wearer sees. Apply reads the rows and parses each asset cell into a
 * FashionAssetField, which keeps both the raw text and the names by wearer. Lookups hand out a
 * copy of the stored outfit and localize only that copy, so the rows stay in their source
 * language.
 */
#include "MainGame/Fashion/FashionConfigService.h"

#include <algorithm>

#include "MainGame/Core/Tables/TableRow.h"
#include "ReZazerove/Tools/MyTool.h"
#include "core/formats/Unicode.h"
#include "core/maths/Random.h"

namespace MainGame {

// ---- Assets by wearer

static bool IsPhoneKey(std::string_view key) {
    // Length alone parts the two kinds of key: "1001" is read as a profession, "12345678" as a
    // player. A profession code of eight digits would count as a player's number.
    return key.size() >= 8 && key.find_first_not_of("0123456789") == key.npos;
}

FashionAssetField::FashionAssetField(std::string cell) : raw(std::move(cell)) {
    // An entry without '|' or with a blank side is skipped, and the first entry for a key wins:
    // "1001|a&1001|b" gives a. If nothing usable is left, NameFor takes the whole cell as one
    // name.
    for (const std::string_view entry : PartsOfCell(raw, '&')) {
        const auto parts = PartsOfCell(entry, '|');
        if (parts.size() < 2) continue;
        const std::string_view key = Trim(parts[0]), value = Trim(parts[1]);
        if (!key.empty() && !value.empty() && !Lists(key)) byWearer[key] = value;
    }
}

// Looks at the raw text and not at the wearer, so a cell that lists only others is still set.
bool FashionAssetField::IsSet() const {
    return !IsBlank(raw);
}

bool FashionAssetField::HasPhoneKey() const {
    return std::ranges::any_of(byWearer, [](const auto& entry) { return IsPhoneKey(entry.first); });
}

std::string FashionAssetField::NameFor(std::string_view professionCode, std::string_view phone,
                                       bool phoneFallbackRandom) const {
    if (byWearer.empty()) return raw;
    // The profession is asked first, so its entry beats one for the player's own number.
    for (const std::string_view key : {professionCode, phone})
        if (const std::string* name = byWearer.Find(key)) return *name;
    // With "12345678|a&87654321|b", an unlisted wearer gets an empty name without the fallback,
    // and a or b with it. A cell of profession keys alone gives an empty name either way.
    if (!phoneFallbackRandom || !HasPhoneKey()) return {};
    // Drawn anew at each call, from all entries, those for professions included.
    return byWearer.at(static_cast<size_t>(Luck().Range(static_cast<int>(byWearer.size())))).second;
}

// One player's number in one of the three fields reserves the whole outfit.
bool FashionConfigInfo::IsPhoneRestricted() const {
    return IconField.HasPhoneKey() || SkeletalField.HasPhoneKey() || VideoField.HasPhoneKey();
}

bool FashionConfigInfo::IsWearableBy(std::string_view phone) const {
    return !IsPhoneRestricted() || IconField.Lists(phone) || SkeletalField.Lists(phone) || VideoField.Lists(phone);
}

// ---- The table

FashionConfigService::FashionConfigService()
    : Table({.name = "FashionConfigService", .configNames = {DataConfig::Fashions}}) {}

std::optional<FashionConfigInfo> FashionConfigService::TryGetFashionInfo(int32_t fashionId, int32_t gender) const {
    const Outfit* outfit = FindRow(fashionInfos, fashionId);
    if (!outfit) return std::nullopt;
    FashionConfigInfo info = gender == 1 ? outfit->male : outfit->female;
    info.Name = LocalizeDisplay(info.Name);
    info.Describe = LocalizeDisplay(info.Describe);
    return info;
}

std::vector<int32_t> FashionConfigService::GetAllFashionIds() const {
    std::vector<int32_t> ids;
    for (const auto& [id, outfit] : fashionInfos) ids.push_back(id);
    return ids;
}

std::optional<Color> FashionConfigService::TryParseNameColor(const std::string& raw, int32_t fashionId) const {
    std::string_view digits = Trim(raw);
    if (digits.empty()) return std::nullopt;
    if (digits.starts_with('#')) digits.remove_prefix(1);
    std::string full;
    // Only four digits are doubled: "#F80A" becomes FF8800AA, while other lengths reach the parser
    // as they are.
    for (const char digit : digits) full.append(digits.size() == 4 ? 2 : 1, digit);  // RGBA is RRGGBBAA
    if (Color color; TextForm<Color>::Parse("#" + full, color)) return color;
    Warn(Format("NameColor 解析失败: ID={0}, value={1}（按未配置处理，保持默认颜色）", fashionId, raw));
    return std::nullopt;
}

bool FashionConfigService::Apply(const Roots& roots) {
    for (const TableRow& row : RowsOf(roots.front().child("Fashions"))) {
        const int32_t id = row.Number("ID").value_or(-1);
        // A row without a readable ID falls here with -1; 0 is a valid id.
        if (id < 0) continue;
        const auto field = [&](const char* column) { return FashionAssetField(row.Text(column)); };
        const FashionConfigInfo male{.ID = id,
                                     .Name = row.Text("Name"),
                                     .Describe = row.Text("Describe"),
                                     .OpenLevel = row.Int("OpenLevel"),
                                     .TutorialCompleted = row.Int("TutorialCompleted"),
                                     .Frame = row.Int("Frame"),
                                     .Star = row.Int("Star"),
                                     .NameColor = TryParseNameColor(row.Text("NameColor"), id),
                                     .IconField = field("Icon_Male"),
                                     .SkeletalField = field("Skeletal_Male"),
                                     .VideoField = field("Video_Male")};
        FashionConfigInfo female = male;
        female.IconField = field("Icon_Female");
        female.SkeletalField = field("Skeletal_Female");
        female.VideoField = field(row.Text("Video_Female").empty() ? "Video_Female_2" : "Video_Female");
        // With a repeated ID the later row replaces the earlier one.
        fashionInfos[id] = {male, female};
    }
    Info(Format("配置加载完成: fashions={0}", fashionInfos.size()));
    return true;
}

}  // namespace MainGame
