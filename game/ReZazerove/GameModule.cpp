/*
 * Checks the modules against the services they need, puts them in order and drives them through
 * their life. Start reports unregistered services, sorts the list by metadata, keeps it and runs
 * OnInit over it; EnterGame and Exit then walk that same kept list, so before Start they do
 * nothing. Hooks run through ForEach, which turns a module's exception into a log line.
 */
#include "ReZazerove/GameModule.h"

#include <algorithm>
#include <map>
#include <queue>

#include "core/Event.h"
#include "core/Log.h"

namespace ReZazerove {

namespace {

using Modules = std::vector<std::shared_ptr<IGameModule>>;

// The try stands inside the loop, so the modules after a failing one still get the same step.
template <class Call>
void ForEach(const Modules& modules, std::string_view step, const Call& call) {
    for (const auto& module : modules) {
        try {
            call(*module);
        } catch (...) {
            Log::Error("模块 {} 异常: {} -> {}", step, module->Metadata().name, CaughtError());
        }
    }
}

std::string Join(const std::vector<std::string>& parts, std::string_view separator) {
    std::string text;
    // The separator goes in only once there is text before it: "a" and "b" with ", " give "a, b",
    // and an empty list gives "".
    for (const auto& part : parts) text += text.empty() ? part : std::string(separator) + part;
    return text;
}

}  // namespace

// Start calls this before any OnInit, so a service that a module would only register there counts
// as missing here.
void GameModules::ValidateModuleDependencies(const IServiceContainer& container, const Modules& modules) {
    auto registered = container.GetRegisteredTypes();
    std::vector<std::string> missing;
    for (const auto& module : modules) {
        auto metadata = module->Metadata();
        for (const auto& [service, optional] : metadata.required) {
            if (std::find(registered.begin(), registered.end(), service) != registered.end()) continue;
            auto text = "模块 " + std::string(metadata.name) + " 依赖服务 " + std::string(service.name) + " 未注册";
            // An optional service is reported at once, while the required ones are collected so
            // that a single error lists them all.
            if (optional)
                Log::Warning("[Bootstrap] {}", text);
            else
                missing.push_back(text);
        }
    }
    if (!missing.empty()) Log::Error("[Bootstrap] 模块依赖校验失败:\n  - {}", Join(missing, "\n  - "));
}

// Kahn's algorithm: whoever waits for nobody goes next, and then the others wait for one less.
Modules GameModules::TopoSortModules(Modules modules) {
    std::vector<ModuleMetadata> metadata;
    std::map<const void*, size_t> providers;
    for (size_t i = 0; i < modules.size(); ++i) {
        metadata.push_back(modules[i]->Metadata());
        // When two modules provide the same service the later index replaces the earlier, and
        // dependants wait for that one alone.
        for (const auto& service : metadata[i].provided) providers[service.key] = i;
    }
    std::vector<std::vector<size_t>> dependants(modules.size());
    std::vector<int> waitsFor(modules.size());
    // A module that takes two services from one provider is listed and counted twice; the sort
    // below takes both off again, so the numbers stay even. A service that no module here provides
    // adds no wait.
    for (size_t i = 0; i < modules.size(); ++i)
        for (const auto& requirement : metadata[i].required)
            if (auto provider = providers.find(requirement.serviceType.key);
                provider != providers.end() && provider->second != i)
                dependants[provider->second].push_back(i), ++waitsFor[i];

    // If A needs B, and B and C need nobody, the list A, B, C starts with waits 1, 0, 0. B and C
    // are queued, A joins when B is taken out, and the result is B, C, A.
    std::queue<size_t> ready;
    for (size_t i = 0; i < modules.size(); ++i)
        if (waitsFor[i] == 0) ready.push(i);
    Modules sorted;
    for (; !ready.empty(); ready.pop()) {
        sorted.push_back(modules[ready.front()]);
        for (size_t dependant : dependants[ready.front()])
            if (--waitsFor[dependant] == 0) ready.push(dependant);
    }
    if (sorted.size() == modules.size()) return sorted;

    std::vector<std::string> circle;
    // Modules that merely depend on a member of the circle never get down to 0 either, so they are
    // named too.
    for (size_t i = 0; i < modules.size(); ++i)
        if (waitsFor[i] > 0) circle.emplace_back(metadata[i].name);
    Log::Warning(
        "[Bootstrap] 模块依赖图存在环或无法拓扑排序，退化为原始顺序。涉及模块: {}。请运行 ReZazerove/校验/模块依赖图 "
        "排查。",
        Join(circle, ", "));
    // The sort copied the pointers rather than moving them, so this list is still whole.
    return modules;
}

void GameModules::Start(Modules unsorted, IServiceContainer& container) {
    ValidateModuleDependencies(container, unsorted);
    modules = TopoSortModules(std::move(unsorted));
    ForEach(modules, "Init", [&](IGameModule& module) { module.OnInit(container); });
}

void GameModules::EnterGame() {
    ForEach(modules, "OnEnterGame", [](IGameModule& module) { module.OnEnterGame(); });
}

void GameModules::Exit() {
    // Two full passes, so that no module is destroyed before the others have heard OnExitGame.
    // Both run in the order of initialisation, not in reverse.
    ForEach(modules, "OnExitGame", [](IGameModule& module) { module.OnExitGame(); });
    ForEach(modules, "OnDestroyModule", [](IGameModule& module) { module.OnDestroyModule(); });
}

}  // namespace ReZazerove
