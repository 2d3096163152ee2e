#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "ReZazerove/ServiceContainer.h"

namespace ReZazerove {

// Which services a module class offers and needs:
//
//     ModuleMetadata Metadata() const override {
//         return ModuleMetadata::Of<StoryModule>().Provides<IStoryModule>().Optionally<ILocalizationModule>();
//     }
struct ModuleMetadata {
    struct ServiceRequirement {
        ServiceType serviceType;
        bool optional;  // the module can work without it
    };
    std::string_view name;  // of the class
    std::vector<ServiceType> provided;
    std::vector<ServiceRequirement> required;

    template <class Module>
    static ModuleMetadata Of() {
        return {.name = NameOf<Module>()};
    }
    template <class TService>
    ModuleMetadata Provides() && {
        return provided.push_back(ServiceType::Of<TService>()), std::move(*this);
    }
    template <class TService>
    ModuleMetadata Requires() && {
        return required.push_back({ServiceType::Of<TService>(), false}), std::move(*this);
    }
    template <class TService>
    ModuleMetadata Optionally() && {
        return required.push_back({ServiceType::Of<TService>(), true}), std::move(*this);
    }
};

// A long-lived feature of the framework, driven by the composition root.
class IGameModule : public Object {
public:
    virtual ModuleMetadata Metadata() const = 0;
    virtual void OnInit(IServiceContainer& container) = 0;  // after the modules that provide what it needs
    virtual void OnEnterGame() {}                           // the first frame, once localisation is ready
    virtual void OnExitGame() {}                            // the application quits
    virtual void OnDestroyModule() {}                       // after every module's OnExitGame
};

// The modules in the order of their dependencies. What is missing or goes round in circles is told in the log and
// never stops the start; nor does a module that throws.
class GameModules {
public:
    void Start(std::vector<std::shared_ptr<IGameModule>> modules, IServiceContainer& container);
    void EnterGame();
    void Exit();

    // Reports required and optional services that nobody registered.
    static void ValidateModuleDependencies(const IServiceContainer& container,
                                           const std::vector<std::shared_ptr<IGameModule>>& modules);
    // Among modules that are ready at the same time the earlier one goes first. With a circle the order stays.
    static std::vector<std::shared_ptr<IGameModule>> TopoSortModules(std::vector<std::shared_ptr<IGameModule>> modules);

private:
    std::vector<std::shared_ptr<IGameModule>> modules;
};

}  // namespace ReZazerove
