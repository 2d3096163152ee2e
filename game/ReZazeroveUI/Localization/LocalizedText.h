#pragma once
#include <string>
#include <vector>

#include "ReZazeroveUI/Localization/LocalizationRefreshable.h"
#include "assets/Catalog.h"
#include "ui/widgets/Image.h"
#include "ui/widgets/Label.h"

namespace ReZazerove {

// Gives the label on its node a text by its Chinese key and a style by its id, in whatever language is in force.
// Texts written in a screen file are keys already; this is for keys chosen at run time and for styles.
class LocalizedText : public Element, public ILocalizationRefreshable {
public:
    // A blank key leaves the text to the caller; only the style follows.
    void SetKey(std::string_view newKey, bool refresh = true);
    const std::string& Key() const { return zhKey; }
    std::string styleId;

    void RefreshLocalization() override;
    DESCRIBE(LocalizedText, Element, zhKey, useCodeText, styleId)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    std::string zhKey;
    bool useCodeText = false;
    Ref<Label> label;
};

// Shows a picture of its own for each language, else that for "zh-CN", else the one it was made with.
class LocalizedImage : public Element, public ILocalizationRefreshable {
public:
    struct SpriteEntry {
        std::string languageCode;
        AssetReference<Sprite> sprite;
        DESCRIBE(SpriteEntry, engine::Record, languageCode, sprite)
    };
    void RefreshLocalization() override;
    DESCRIBE(LocalizedImage, Element, sprites, fallbackSprite, keepOriginalWhenMissing, preserveNativeSize)

protected:
    void OnBuilt() override;
    void OnEnabled() override;
    void OnDisabled() override;

private:
    void Show(const SpriteRef& sprite);
    void ShowFallback();

    std::vector<SpriteEntry> sprites;
    SpriteRef fallbackSprite, original;
    bool keepOriginalWhenMissing = true, preserveNativeSize = true;
    Ref<Image> target;
    AssetHandle<Sprite> loading, active;
};

}  // namespace ReZazerove
