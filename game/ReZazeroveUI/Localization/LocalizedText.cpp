/*
 * Puts texts, styles and pictures for the current language onto the label or image of a node. Each
 * element finds its widget when built, refreshes when enabled, and leaves the registry when
 * disabled. Later refreshes come from the enclosing panel or from the registry, and an element
 * uses only one of the two. Pictures load asynchronously, so a refresh may only start a load and
 * show the result later.
 */
#include "ReZazeroveUI/Localization/LocalizedText.h"

#include <algorithm>

#include "ReZazerove/ServiceContainer.h"
#include "ReZazeroveUI/Localization/LocalizationModule.h"
#include "ReZazeroveUI/Panels/AbstractBasePanel.h"
#include "core/Application.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

// Null until the localization module exists and is ready; the refreshes then return without
// touching the widget.
static ILocalizationModule* ReadyModule() {
    auto* container = ServiceContainer::DefaultOrNull();
    auto* module = container ? container->Resolve<ILocalizationModule>() : nullptr;
    return module && module->IsReady() ? module : nullptr;
}

// Panels refresh what is in them, hidden or not; everything else is refreshed through the registry.
static void RegisterOutsidePanels(Element& element, ILocalizationRefreshable& refreshable) {
    if (!element.node.InAncestors<AbstractBasePanel>()) LocalizationRefreshRegistry::Register(element, refreshable);
}

void LocalizedText::OnBuilt() {
    label = node.InSubtree<Label>();
}

void LocalizedText::OnEnabled() {
    RegisterOutsidePanels(*this, *this);
    RefreshLocalization();
}
void LocalizedText::OnDisabled() {
    LocalizationRefreshRegistry::Unregister(*this);
}

void LocalizedText::SetKey(std::string_view newKey, bool refresh) {
    zhKey = Trim(newKey);
    // A blank key hands the text over to the caller, so later refreshes leave it alone and update
    // only the style.
    useCodeText = zhKey.empty();
    if (refresh) RefreshLocalization();
}

void LocalizedText::RefreshLocalization() {
    ILocalizationModule* module = ReadyModule();
    if (!module || !label) return;
    if (!useCodeText) label->SetKey(zhKey);
    // An id that is not empty but has no material leaves the label's effects as they were; only an
    // empty id clears them.
    if (const auto* style = module->GetMaterial(styleId))
        label->SetEffects(style->Effects());
    else if (styleId.empty())
        label->SetEffects({});  // the font's own look
}

// ---- Pictures

void LocalizedImage::OnBuilt() {
    target = node.Get<Image>();
    // Remembered before the first refresh can replace it, for use as a fallback.
    if (target) original = target->Own();
}

void LocalizedImage::OnEnabled() {
    RegisterOutsidePanels(*this, *this);
    RefreshLocalization();
}

void LocalizedImage::OnDisabled() {
    LocalizationRefreshRegistry::Unregister(*this);
    loading.Release();
    active.Release();
}

void LocalizedImage::RefreshLocalization() {
    ILocalizationModule* module = ReadyModule();
    if (!Running() || !target || !module) return;
    const auto find = [&](std::string_view code) {
        return std::find_if(sprites.begin(), sprites.end(), [&](const SpriteEntry& entry) {
            return !IsBlank(entry.languageCode) && EqualsIgnoreCase(Trim(entry.languageCode), Trim(code));
        });
    };
    // Codes match trimmed and without regard to case, so an entry " EN" serves "en". The default
    // language is tried only when the current one has no entry; an entry with an invalid key goes
    // straight to the fallback.
    auto entry = find(module->CurrentLanguageCode());
    if (entry == sprites.end()) entry = find(LocalizationModule::DefaultLanguageCode);
    loading.Release();  // only the newest request counts
    if (entry == sprites.end() || !entry->sprite.HasValidKey()) return ShowFallback();
    loading = Application::Current().Service<Catalog>().Load(entry->sprite);
    loading.WhenDone({this, [this](const Operation& done) {
                          const auto sprite = AssetHandle<Sprite>(done).Result();
                          if (!sprite) return ShowFallback();
                          Show(sprite);
                          // The old picture is let go only after the new one is on the image.
                          active.Release();
                          active = std::exchange(loading, {});
                      }});
}

void LocalizedImage::ShowFallback() {
    active.Release();
    // The fallback picture wins, then the original if it may be kept; otherwise the image is
    // emptied.
    Show(fallbackSprite ? fallbackSprite : keepOriginalWhenMissing ? original : nullptr);
}

void LocalizedImage::Show(const SpriteRef& sprite) {
    if (!target) return;
    target->SetSprite(sprite);
    if (preserveNativeSize && sprite) target->TakeNativeSize();
}

REGISTER(LocalizedText, LocalizedImage)

}  // namespace ReZazerove
