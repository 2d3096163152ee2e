#pragma once
#include <memory>
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Event.h"
#include "core/reflection/Template.h"

namespace ReZazerove {

// A panel's template on its way. Dropping the handle releases what it loaded.
class IPanelAssetHandle {
public:
    virtual ~IPanelAssetHandle() = default;
    virtual const std::string& PanelKey() const = 0;
    virtual bool IsDone() const = 0;
    virtual bool IsValid() const = 0;  // it can still deliver a template, or has
    virtual float Progress() const = 0;
    virtual TemplateRef Template() const = 0;
    virtual std::string FailureException() const { return {}; }  // empty: no reason known
};
using PanelAssetHandle = std::shared_ptr<IPanelAssetHandle>;

// Turns panel keys into templates. The one with the highest priority that takes a key is asked, and only that one.
class IPanelAssetProvider {
public:
    virtual ~IPanelAssetProvider() = default;
    virtual std::string_view Name() const = 0;
    virtual int Priority() const = 0;
    virtual bool CanLoad(const std::string& panelKey) const = 0;
    virtual PanelAssetHandle TryLoadSync(const std::string& panelKey) = 0;  // none: not at once
    virtual PanelAssetHandle LoadAsync(const std::string& panelKey) = 0;
};

// The screens that come with the game.
class ResourcesPanelAssetProvider : public IPanelAssetProvider {
public:
    std::string_view Name() const override { return "ResourcesPanelAssetProvider"; }
    int Priority() const override { return 0; }
    bool CanLoad(const std::string& panelKey) const override;
    PanelAssetHandle TryLoadSync(const std::string& panelKey) override;
    PanelAssetHandle LoadAsync(const std::string& panelKey) override;
};

}  // namespace ReZazerove
