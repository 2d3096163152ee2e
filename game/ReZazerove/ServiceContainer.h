#pragma once
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// The class or interface under which a service is known.
struct ServiceType {
    const void* key;
    std::string_view name, fullName;  // without and with its namespaces
    template <class TService>
    static ServiceType Of() {
        return {KeyOf<TService>(), NameOf<TService>(), FullNameOf<TService>()};
    }
    bool operator==(const ServiceType& other) const { return key == other.key; }
};

// The game's shared services by type. An instance is found under the type that it was registered with and no other.
// The last registration wins; nothing is taken out.
class IServiceContainer {
public:
    virtual ~IServiceContainer() = default;

    // The container keeps the instance alive.
    template <class TService>
    void Register(std::shared_ptr<TService> instance) {
        TService* service = instance.get();
        Store(ServiceType::Of<TService>(), {service, std::move(instance)});
    }
    // For services that somebody else owns: components, members of others. One that is an Object reads as none after
    // its end; any other must outlive the container.
    template <class TService>
    void Register(TService* instance) {
        Object* object = dynamic_cast<Object*>(instance);
        Store(ServiceType::Of<TService>(), {instance, nullptr, AnyRef(object), object != nullptr});
    }

    // None when it is not registered.
    template <class TService>
    TService* Resolve() const {
        return static_cast<TService*>(Find(ServiceType::Of<TService>()));
    }
    // Names what is registered instead.
    template <class TService>
    TService& ResolveOrThrow() const {
        if (auto* service = Resolve<TService>()) return *service;
        ThrowMissing(ServiceType::Of<TService>());
    }
    template <class TService>
    bool IsRegistered() const {
        return Find(ServiceType::Of<TService>()) != nullptr;
    }

    // In the order of their first registration.
    virtual std::vector<ServiceType> GetRegisteredTypes() const = 0;

protected:
    struct Instance {
        void* service;
        std::shared_ptr<void> owned;
        AnyRef object;
        bool mayEnd = false;  // with `object`
    };
    virtual void Store(const ServiceType& type, Instance instance) = 0;  // refuses an empty one
    virtual void* Find(const ServiceType& type) const = 0;

private:
    [[noreturn]] void ThrowMissing(const ServiceType& type) const;
};

// Register and look up from any thread.
class ServiceContainer final : public IServiceContainer {
public:
    // The one of this application. `Default` throws while there is none.
    static IServiceContainer& Default();
    static IServiceContainer* DefaultOrNull();
    static void SetDefault(std::shared_ptr<IServiceContainer> container);
    // The service of the default container; none when either is missing. Callers then fall back to something safe.
    template <class TService>
    static TService* Find() {
        auto* container = DefaultOrNull();
        return container ? container->Resolve<TService>() : nullptr;
    }

    std::vector<ServiceType> GetRegisteredTypes() const override;

private:
    void Store(const ServiceType& type, Instance instance) override;
    void* Find(const ServiceType& type) const override;

    mutable std::mutex mutex;
    std::vector<std::pair<ServiceType, Instance>> services;
};

}  // namespace ReZazerove
