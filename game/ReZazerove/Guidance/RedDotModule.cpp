/*
 * Offers a RedDotTree as a game module and announces each count that is set on the signal bus. The
 * tree exists from OnInit to OnDestroyModule; outside that time counts read as 0, and setting or
 * observing only logs an error.
 */
#include "ReZazerove/Guidance/RedDotModule.h"

#include "ReZazerove/SignalBus.h"
#include "core/Log.h"

namespace ReZazerove {

void RedDotModule::OnInit(IServiceContainer&) {
    tree = std::make_unique<RedDotTree>();
}
void RedDotModule::OnExitGame() {
    // The tree itself stays, so calls made while other modules exit still find one.
    if (tree) tree->Clear();
}
void RedDotModule::OnDestroyModule() {
    tree = nullptr;
}

int RedDotModule::GetCount(std::string_view nodeKey) const {
    return tree ? tree->GetCount(nodeKey) : 0;
}

void RedDotModule::SetCount(std::string_view nodeKey, int count) {
    if (!tree) return Log::Error("[RedDotModule] SetCount called before OnInit");
    tree->SetCount(nodeKey, count);
    // Goes out even if the count is unchanged, when the tree's own listeners hear nothing.
    SignalBus::Publish(RedDotChangedSignal{std::string(nodeKey), count});
}

void RedDotModule::RegisterObserver(std::string_view nodeKey, Delegate<void(int)> callback) {
    if (!tree) return Log::Error("[RedDotModule] RegisterObserver called before OnInit");
    tree->AddListener(nodeKey, callback);
    callback(tree->GetCount(nodeKey));
}

void RedDotModule::UnregisterObserver(std::string_view nodeKey, const Delegate<void(int)>& callback) {
    if (tree) tree->RemoveListener(nodeKey, callback);
}

}  // namespace ReZazerove
