/*
 * Gives long-lived services a node outside the scene, moves scene nodes there on request, and
 * forwards the application's pause, resume and quit events.
 */
#include "ReZazerove/PersistentServices.h"

namespace ReZazerove {

Node& PersistentServices::Root() {
    auto& root = Application::Current().Service<PersistentServices>().root;
    if (!root) root = &Application::Current().world.Persistent().AddChild("[PersistentServices]");
    return *root;
}

Node& PersistentServices::Create(std::string name) {
    return Root().AddChild(std::move(name));
}

void PersistentServices::Protect(Node* node) {
    auto& world = Application::Current().world;
    // A loaded scene is one node below the world's, and its own nodes stand below that.
    const Node* parent = node ? node->Parent() : nullptr;
    // Nodes deeper in the scene stay where they are, and so does one without a parent; a null node
    // is ignored.
    if (parent && (parent == &world.Scene() || parent->Parent() == &world.Scene())) node->SetParent(world.Persistent());
}

void AppLifecycleHook::OnCreated() {
    auto& application = Application::Current();
    // The hook's event is raised when the application's is, so listeners can still join after
    // creation.
    application.suspended.Add({this, [this] { onPause(); }});
    application.resumed.Add({this, [this] { onResume(); }});
    application.quit.Add({this, [this] { onQuit(); }});
}

}  // namespace ReZazerove
