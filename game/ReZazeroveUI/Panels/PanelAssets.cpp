/*
 * Serves panel templates from the application's template service, through handles that are
 * finished from the moment they exist. TryLoadSync does the real work; LoadAsync has nothing to
 * add and hands out a failed handle.
 */
#include "ReZazeroveUI/Panels/PanelAssets.h"

#include "core/Application.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

namespace {
class Ready : public IPanelAssetHandle {
public:
    Ready(std::string key, TemplateRef made) : key(std::move(key)), made(std::move(made)) {}
    const std::string& PanelKey() const override { return key; }
    bool IsDone() const override { return true; }
    bool IsValid() const override { return made != nullptr; }
    float Progress() const override { return 1; }
    TemplateRef Template() const override { return made; }

private:
    std::string key;
    TemplateRef made;
};
}  // namespace

bool ResourcesPanelAssetProvider::CanLoad(const std::string& panelKey) const {
    return !IsBlank(panelKey);
}

PanelAssetHandle ResourcesPanelAssetProvider::TryLoadSync(const std::string& panelKey) {
    TemplateRef made = Application::Current().Service<Templates>().Panel(panelKey);
    // Null rather than an invalid handle, which sends BeginPanelLoad on to LoadAsync.
    return made ? std::make_shared<Ready>(panelKey, std::move(made)) : nullptr;
}

// What is packaged is there at once, or not at all.
PanelAssetHandle ResourcesPanelAssetProvider::LoadAsync(const std::string& panelKey) {
    // Without a template the handle is done and invalid at once, so the failure is reported
    // without waiting.
    return std::make_shared<Ready>(panelKey, nullptr);
}

}  // namespace ReZazerove
