#pragma once
#include <string>

#include "ReZazerove/Engine.h"
#include "core/Application.h"

namespace ReZazerove {

// A home for services that outlive a scene change.
class PersistentServices {
public:
    // The node "[PersistentServices]".
    static Node& Root();

    // A new node below the root, with a component on it.
    static Node& Create(std::string name);
    template <class T>
    static T& Create(std::string name) {
        return Create(std::move(name)).Add<T>();
    }

    // Keeps a top-level node of the scene when the scene goes. A child lives as long as its parent does.
    static void Protect(Node* node);

    // Runs a task that belongs to no screen.
    template <class Result>
    static TaskHandle Run(TaskOf<Result> routine) {
        return Application::Current().Start(std::move(routine));
    }
    static void Stop(TaskHandle handle) { handle.Stop(); }

private:
    Ref<Node> root;
};

// A component of which there is one, made at its first use and kept when scenes change. A second one that a scene
// brings along destroys its node.
//
//     class ToastManager : public Singleton<ToastManager> { … DESCRIBE(ToastManager, Singleton<ToastManager>) };
//     if (auto* toasts = ToastManager::Instance()) …           // none while the application quits
template <class T>
class Singleton : public Component {
public:
    static T* Instance() {
        auto& application = Application::Current();
        if (application.Quitting()) return nullptr;
        auto& instance = application.Service<Slot>().instance;
        if (!instance) instance = application.world.First<T>();
        if (!instance) instance = &PersistentServices::Create<T>(std::string(NameOf<T>()));
        return instance.Get();
    }

protected:
    virtual void OnAwake() {}

    void OnCreated() final {
        auto& instance = Application::Current().Service<Slot>().instance;
        if (instance && instance != static_cast<T*>(this)) return Destroy(node);
        instance = static_cast<T*>(this);
        PersistentServices::Protect(&node);
        OnAwake();
    }

private:
    struct Slot {
        Ref<T> instance;
    };
};

// Passes on what happens to the application, for owners that live on a node.
class AppLifecycleHook : public Component {
public:
    Event<> onPause, onResume, onQuit;
    DESCRIBE(AppLifecycleHook, Component)

protected:
    void OnCreated() override;
};

// Tells the thread that runs the game from others.
struct MainThreadGuard {
    static bool IsMainThread() { return Application::OnMainThread(); }
};

}  // namespace ReZazerove
