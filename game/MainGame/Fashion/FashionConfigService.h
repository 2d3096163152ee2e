#pragma once
#include <optional>

#include "MainGame/Core/Tables/TableService.h"
#include "core/maths/Color.h"

namespace MainGame {

// The name of an asset, or one for each kind of wearer: "1001|suit_a&2001|suit_b". A key is a profession's code or,
// with eight digits or more, the number of one player.
class FashionAssetField {
public:
    FashionAssetField() = default;
    explicit FashionAssetField(std::string cell);

    bool IsSet() const;
    // Empty when it has none for this wearer. With `phoneFallbackRandom`, what is reserved shows as any of its kind.
    std::string NameFor(std::string_view professionCode, std::string_view phone, bool phoneFallbackRandom) const;
    bool HasPhoneKey() const;
    bool Lists(std::string_view key) const { return byWearer.Find(key); }

private:
    std::string raw;
    OrderedMap<std::string> byWearer;
};

// An outfit for one gender, in the player's language.
struct FashionConfigInfo {
    int32_t ID = 0;
    std::string Name, Describe;
    int32_t OpenLevel = 0, TutorialCompleted = 0;  // what the player must have reached
    int32_t Frame = 0, Star = 0;
    std::optional<Color> NameColor;
    FashionAssetField IconField, SkeletalField, VideoField;

    bool HasSkeletal() const { return SkeletalField.IsSet(); }
    bool HasVideo() const { return VideoField.IsSet(); }
    // For FashionIconsSO and FashionVideosSO.
    std::string GetIconName(std::string_view professionCode, std::string_view phone = {},
                            bool phoneFallbackRandom = false) const {
        return IconField.NameFor(professionCode, phone, phoneFallbackRandom);
    }
    std::string GetSkeletalName(std::string_view professionCode, std::string_view phone = {},
                                bool phoneFallbackRandom = false) const {
        return SkeletalField.NameFor(professionCode, phone, phoneFallbackRandom);
    }
    std::string GetVideoName(std::string_view professionCode, std::string_view phone = {},
                             bool phoneFallbackRandom = false) const {
        return VideoField.NameFor(professionCode, phone, phoneFallbackRandom);
    }
    bool IsPhoneRestricted() const;
    bool IsWearableBy(std::string_view phone) const;
};

// The outfits of the player's character. Gender 1 is male, any other female.
class FashionConfigService final : public Table<FashionConfigService> {
public:
    FashionConfigService();

    std::optional<FashionConfigInfo> TryGetFashionInfo(int32_t fashionId, int32_t gender) const;
    std::vector<int32_t> GetAllFashionIds() const;  // ascending

private:
    struct Outfit {
        FashionConfigInfo male, female;  // in Chinese
    };
    bool Apply(const Roots& roots) override;
    std::optional<Color> TryParseNameColor(const std::string& raw, int32_t fashionId) const;

    RowsBy<int32_t, Outfit> fashionInfos;
};

}  // namespace MainGame
