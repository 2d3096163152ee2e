/*
 * Keeps the table that leads a push to its parser, keyed by action and event type together.
 * Registration goes through Add, which refuses blank actions and taken keys, so a lookup has at
 * most one match. Resolve prefers the route for the exact event type and falls back to the
 * action's general one. The remaining methods report on the table without changing it. Lookups are
 * linear.
 */
#include "ServerConnection/Pushes/PushRouteRegistry.h"

#include <algorithm>
#include <stdexcept>

#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace ReZazerove {

void PushRouteRegistry::Add(PushRoute route) {
    if (IsBlank(route.action)) throw std::invalid_argument("注册路由的 action 不能为 null 或空白");
    const std::string& eventType = route.options.eventType;
    if (Find(route.action, eventType)) {
        throw std::logic_error(Format("路由重复注册：action={0}、eventType={1}，同一键只允许注册一次", route.action,
                                      eventType.empty() ? "(无)" : eventType));
    }
    routes.push_back(std::move(route));
}

// Both parts must match exactly, case included. The pointer leads into `routes` and is no longer
// valid after a later Register or Reset.
const PushRoute* PushRouteRegistry::Find(std::string_view action, std::string_view eventType) const {
    auto found = std::ranges::find_if(
        routes, [&](const PushRoute& route) { return route.action == action && route.options.eventType == eventType; });
    return found == routes.end() ? nullptr : &*found;
}

const PushRoute* PushRouteRegistry::Resolve(std::string_view action, const Json& data, const Json& headers) const {
    const Json& own = data["eventType"];
    std::string eventType = (own.HasValue() ? own : headers["eventType"]).To<std::string>().value_or("");
    // A blank type skips this search and goes straight to the general route. For an unregistered
    // type "F", the search finds nothing and the general route is taken as well.
    const PushRoute* special = IsBlank(eventType) ? nullptr : Find(action, eventType);
    return special ? special : Find(action, "");
}

std::vector<std::string> PushRouteRegistry::RegisteredActions() const {
    std::vector<std::string> actions;
    for (const PushRoute& route : routes)
        if (std::ranges::count(actions, route.action) == 0) actions.push_back(route.action);
    return actions;
}

// True as soon as one route has the action. Resolve can still return null when all its routes want
// other event types.
bool PushRouteRegistry::IsKnownAction(std::string_view action) const {
    return std::ranges::find(routes, action, &PushRoute::action) != routes.end();
}

// Gives one line per route, so two routes of one action without domains produce the same text
// twice.
std::vector<std::string> PushRouteRegistry::Validate() const {
    std::vector<std::string> problems;
    for (const PushRoute& route : routes) {
        if (route.options.expectedDomains.empty()) {
            problems.push_back(Format("路由 action={0} 未声明预期订阅域", route.action));
        }
    }
    return problems;
}

// Gives one line for each missing domain: a route that expects two domains, neither of them
// started, adds two lines.
std::vector<std::string> PushRouteRegistry::FindSubscriptionGaps(std::span<const DomainId> initializedDomains) const {
    std::vector<std::string> gaps;
    for (const PushRoute& route : routes) {
        if (route.options.isDebugOnly) continue;
        for (DomainId domain : route.options.expectedDomains) {
            if (std::ranges::find(initializedDomains, domain) != initializedDomains.end()) continue;
            gaps.push_back(Format("路由 action={0} 的预期订阅域 {1} 未初始化", route.action, EnumName(domain)));
        }
    }
    return gaps;
}

}  // namespace ReZazerove
