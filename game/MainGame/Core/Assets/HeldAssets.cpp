/*
 * Keeps one owner's loads in a list and hands the same operation to everyone who asks for the same
 * key and kind. A request first looks for a load that is running or has succeeded, and only then
 * turns to the Catalog service. Listeners are attached through Watch, whether the load is finished
 * or not.
 */
#include "MainGame/Core/Assets/HeldAssets.h"

#include "assets/Catalog.h"
#include "core/Application.h"

namespace MainGame {

Operation HeldAssets::Find(const void* type, std::string_view key) const {
    for (const Held& held : loads)
        if (held.type == type && held.load.Key() == key && held.Counts()) return held.load;
    return {};
}

Operation HeldAssets::Load(const AssetType& type, const std::string& key) {
    if (key.empty()) return {};
    if (const Operation known = Find(type.key, key); known.Valid()) return known;
    // Failed ones hold nothing. They are dropped, not released: some of their listeners may not have heard yet.
    std::erase_if(loads, [](const Held& held) { return !held.Counts(); });
    const Operation load = Application::Current().Service<Catalog>().Load(type, key);
    loads.push_back({type.key, load});
    // Attached where the load is made, not where it is asked for, so those who join it later add
    // no second report.
    if (report) Watch(load, nullptr, [this, name = type.name](const Operation& failed) { report(failed, name); });
    return load;
}

void HeldAssets::Watch(const Operation& load, std::function<void(const Operation&)> onSucceeded, OnFailed onFailed) {
    const auto tell = [onSucceeded, onFailed](const Operation& done) {
        if (const auto& listener = done.Succeeded() ? onSucceeded : onFailed) listener(done);
    };
    load.Done() ? tell(load) : load.WhenDone({this, tell});
}

std::vector<std::string> HeldAssets::Keys() const {
    std::vector<std::string> keys;
    for (const Held& held : loads)
        if (held.Counts()) keys.push_back(held.load.Key());
    return keys;
}

void HeldAssets::ReleaseIf(const std::function<bool(const Operation&)>& goes) {
    // Release must act on the list's own element: the erase below goes by handles that are no
    // longer valid.
    for (Held& held : loads)
        if (goes(held.load)) held.load.Release();
    std::erase_if(loads, [](const Held& held) { return !held.load.Valid(); });
}

void HeldAssets::ReleaseAll() {
    // The list is emptied first, so whatever a release sets off finds no half-released entries.
    for (Held& held : std::exchange(loads, {})) held.load.Release();
}

}  // namespace MainGame
