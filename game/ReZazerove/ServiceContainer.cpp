/*
 * Keeps services in a list searched by type, under one mutex, and hangs the default container on
 * the running application. The templates of the header reduce a service to an untyped pointer with
 * its type; Store and Find work on these alone.
 */
#include "ReZazerove/ServiceContainer.h"

#include <algorithm>

#include "core/Application.h"

namespace ReZazerove {

namespace {
struct DefaultContainer {
    std::shared_ptr<IServiceContainer> container;
};
}  // namespace

// Takes the lock through GetRegisteredTypes, so it must not be called while the mutex is held.
// With A and B registered the list reads "A, B".
void IServiceContainer::ThrowMissing(const ServiceType& type) const {
    std::string registered;
    for (const auto& known : GetRegisteredTypes())
        registered += (registered.empty() ? "" : ", ") + std::string(known.name);
    throw std::logic_error("ServiceContainer: 服务 " + std::string(type.fullName) + " 未注册。已注册: [" +
                           (registered.empty() ? "<空>" : registered) + "]");
}

IServiceContainer& ServiceContainer::Default() {
    if (auto* container = DefaultOrNull()) return *container;
    throw std::logic_error(
        "ServiceContainer.Default 尚未初始化，请在 Bootstrap 阶段调用 ServiceContainer.SetDefault。");
}

// Null without an application as well as before SetDefault, so it can be asked at any time.
IServiceContainer* ServiceContainer::DefaultOrNull() {
    return Application::Exists() ? Application::Current().Service<DefaultContainer>().container.get() : nullptr;
}

void ServiceContainer::SetDefault(std::shared_ptr<IServiceContainer> container) {
    Application::Current().Service<DefaultContainer>().container = std::move(container);
}

std::vector<ServiceType> ServiceContainer::GetRegisteredTypes() const {
    std::lock_guard lock(mutex);
    std::vector<ServiceType> types;
    for (const auto& [type, instance] : services) types.push_back(type);
    return types;
}

void ServiceContainer::Store(const ServiceType& type, Instance instance) {
    if (!instance.service) throw std::invalid_argument("instance");
    std::lock_guard lock(mutex);
    auto known =
        std::find_if(services.begin(), services.end(), [&](const auto& service) { return service.first == type; });
    // A replaced service keeps its place in the list, hence the order of first registration. The
    // swap matters because the destructor of the old service may itself look something up here,
    // and the mutex cannot be locked twice by one thread.
    if (known == services.end())
        services.emplace_back(type, std::move(instance));
    else
        std::swap(known->second, instance);  // the earlier one ends with the argument, outside the lock
}

void* ServiceContainer::Find(const ServiceType& type) const {
    std::lock_guard lock(mutex);
    // An Object that has ended reads as not registered, though its entry stays. The lock covers
    // the search only; the pointer returned holds no share in the service.
    for (const auto& [known, instance] : services)
        if (known == type) return instance.mayEnd && !instance.object.Target() ? nullptr : instance.service;
    return nullptr;
}

}  // namespace ReZazerove
