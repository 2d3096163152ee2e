/*
 * Maps ids to the guide anchors that are registered now, and raises events when one comes, goes or
 * is clicked. The static methods reach one shared instance through Own(), a service of the
 * application. Each registration gets a rising number, because the map sorts by id while the lists
 * are given in order of registration.
 */
#include "ReZazerove/Guidance/GuideAnchorRegistry.h"

#include <algorithm>

#include "core/Application.h"
#include "core/Log.h"

namespace ReZazerove {

GuideAnchorRegistry& GuideAnchorRegistry::Own() {
    return Application::Current().Service<GuideAnchorRegistry>();
}

void GuideAnchorRegistry::Register(Object& owner, IGuideAnchor& anchor) {
    std::string id = anchor.AnchorId();  // a listener may give the anchor another
    if (id.empty()) return;
    auto& own = Own();
    // Registering the same anchor again gives no warning, but it does get a new place in the
    // order.
    if (auto* earlier = TryGet(id); earlier && earlier != &anchor)
        Log::Warning("GuideAnchorRegistry: duplicate anchorId '{}' (existing on '{}', new on '{}'). Overwriting.", id,
                     earlier->Target().Name(), anchor.Target().Name());
    // Stored before the event is raised, so a listener can already find the anchor with TryGet.
    own.anchors[id] = {Ref<IGuideAnchor>(AnyRef(&owner), &anchor), ++own.registrations};
    own.registered.Raise([] { Log::Error("GuideAnchorRegistry.OnAnchorRegistered listener threw: {}", CaughtError()); },
                         id);
}

void GuideAnchorRegistry::Unregister(IGuideAnchor& anchor) {
    auto& own = Own();
    std::string id = anchor.AnchorId();
    auto entry = own.anchors.find(id);
    // The pointer is compared as well as the id, so an anchor that was replaced can't remove its
    // successor.
    if (entry == own.anchors.end() || entry->second.anchor != &anchor) return;
    own.anchors.erase(entry);
    own.unregistered(id);
}

IGuideAnchor* GuideAnchorRegistry::TryGet(std::string_view anchorId) {
    auto& anchors = Own().anchors;
    auto entry = anchors.find(anchorId);
    // An entry whose reference is no longer live is answered like an unknown id, though it stays
    // in the map.
    return entry != anchors.end() && entry->second.anchor.Any().Live() ? entry->second.anchor.Get() : nullptr;
}

std::vector<std::string> GuideAnchorRegistry::Ids(const std::function<bool(IGuideAnchor&)>& wanted) const {
    std::vector<std::pair<uint64_t, std::string>> found;
    for (const auto& [id, entry] : anchors)
        if (entry.anchor && wanted(*entry.anchor)) found.emplace_back(entry.order, id);
    // Pairs compare by number first, and numbers don't repeat. With "b" registered first and "a"
    // second, the map yields a, b and the sort turns it into b, a.
    std::sort(found.begin(), found.end());
    std::vector<std::string> ids;
    for (auto& [order, id] : found) ids.push_back(std::move(id));
    return ids;
}

std::vector<std::string> GuideAnchorRegistry::EnumerateIds() {
    return Own().Ids([](IGuideAnchor&) { return true; });
}

std::vector<std::string> GuideAnchorRegistry::GetAnchorsBySemantic(AnchorSemanticType type) {
    if (type == AnchorSemanticType::None) return {};
    return Own().Ids([type](IGuideAnchor& anchor) { return anchor.SemanticType() == type; });
}

// The id isn't looked up, so listeners may hear one that has no entry.
void GuideAnchorRegistry::NotifyClicked(const std::string& anchorId) {
    if (anchorId.empty()) return;
    Own().clicked.Raise([] { Log::Error("GuideAnchorRegistry.OnAnchorClicked listener threw: {}", CaughtError()); },
                        anchorId);
}

}  // namespace ReZazerove
