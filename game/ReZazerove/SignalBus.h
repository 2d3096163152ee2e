#pragma once
#include <memory>
#include <unordered_map>

#include "ReZazerove/Engine.h"
#include "core/Event.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// How services tell views and one another that something happened, without knowing who listens. A signal is a small
// record; its type is the channel.
//
//     SignalBus::Subscribe(this, &MailPanel::OnMailArrived);     // void OnMailArrived(const MailArrivedFact&)
//     SignalBus::Publish(MailArrivedFact{…});                    // returns when every listener has run
//
// A listener is called once, however often it subscribes, and not after its owner's end. Those that come or go during
// a publication count from the next one on. Main thread only.
class SignalBus {
public:
    template <class T>
    static void Subscribe(Delegate<void(const T&)> listener) {
        if (listener) Channel<T>().AddOnce(std::move(listener));
    }
    template <class T, class Owner, class Class>
    static void Subscribe(Owner* owner, void (Class::*method)(const T&)) {
        Subscribe<T>(Delegate<void(const T&)>(owner, method));
    }

    template <class T>
    static void Unsubscribe(const Delegate<void(const T&)>& listener) {
        Channel<T>().Remove(listener);
    }
    template <class T, class Owner, class Class>
    static void Unsubscribe(Owner* owner, void (Class::*method)(const T&)) {
        Unsubscribe<T>(Delegate<void(const T&)>(owner, method));
    }

    // A listener that throws is reported and the next one is called.
    template <class T>
    static void Publish(const T& signal) {
        Channel<T>().Raise([] { Report(NameOf<T>()); }, signal);
    }

    template <class T>
    static void Clear() {
        Channel<T>().Clear();
    }
    static void ClearAll();

private:
    struct AnyChannel {
        virtual ~AnyChannel() = default;
        virtual void Clear() = 0;
    };
    template <class T>
    struct ChannelOf final : AnyChannel {
        void Clear() override { listeners.Clear(); }
        Event<const T&> listeners;
    };

    template <class T>
    static Event<const T&>& Channel() {
        auto& channel = Slot(KeyOf<T>());
        if (!channel) channel = std::make_unique<ChannelOf<T>>();
        return static_cast<ChannelOf<T>&>(*channel).listeners;
    }
    static std::unique_ptr<AnyChannel>& Slot(const void* type);
    static void Report(std::string_view signal);

    std::unordered_map<const void*, std::unique_ptr<AnyChannel>> channels;  // never removed: they may be publishing
};

}  // namespace ReZazerove
