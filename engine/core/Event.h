#pragma once
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/Ref.h"

namespace engine {

template <class Signature>
class Delegate;

// A call into an owner, silent once the owner is gone. Two delegates of the same owner and method are equal;
// one made from a lambda equals only its own copies.
template <class... Arguments>
class Delegate<void(Arguments...)> {
public:
    Delegate() = default;

    template <class Owner, class Class>
    Delegate(Owner* owner, void (Class::*method)(Arguments...)) : owner(owner), target(static_cast<Class*>(owner)) {
        static_assert(sizeof(method) <= sizeof(bytes));
        std::memcpy(bytes, &method, sizeof(method));
        call = [](const Delegate& self, Arguments... arguments) {
            void (Class::*method)(Arguments...);
            std::memcpy(&method, self.bytes, sizeof(method));
            (static_cast<Class*>(self.target)->*method)(std::forward<Arguments>(arguments)...);
        };
    }

    template <class Function>
        requires std::is_invocable_v<Function&, Arguments...>
    Delegate(Object* owner, Function function)
        : owner(owner), function(std::make_shared<std::function<void(Arguments...)>>(std::move(function))) {
        call = [](const Delegate& self, Arguments... arguments) {
            (*self.function)(std::forward<Arguments>(arguments)...);
        };
    }

    explicit operator bool() const { return call != nullptr; }
    bool Live() const { return call && owner.Live(); }
    const AnyRef& Owner() const { return owner; }
    void operator()(Arguments... arguments) const {
        if (Live()) call(*this, std::forward<Arguments>(arguments)...);
    }

    bool operator==(const Delegate& other) const {
        return call == other.call && target == other.target && function == other.function && owner == other.owner &&
               std::memcmp(bytes, other.bytes, sizeof(bytes)) == 0;
    }

private:
    AnyRef owner;
    void* target = nullptr;
    unsigned char bytes[2 * sizeof(void*)] = {};
    std::shared_ptr<std::function<void(Arguments...)>> function;
    void (*call)(const Delegate&, Arguments...) = nullptr;
};

// Reports what a listener threw; a broken listener never stops the others.
void ReportListenerError() noexcept;
template <class Call>
void Guarded(const Call& call) {
    try {
        call();
    } catch (...) {
        ReportListenerError();
    }
}
// What the exception that is being handled says.
std::string CaughtError();

// Calls its listeners in order of subscription. They may add, remove and raise while it runs: a raise goes over
// the listeners as they were when it began.
template <class... Arguments>
class Event {
public:
    using Listener = Delegate<void(Arguments...)>;

    void Add(Listener listener) { Own().push_back(std::move(listener)); }
    // Refuses a listener that is already there.
    bool AddOnce(Listener listener) {
        if (Has(listener)) return false;
        Add(std::move(listener));
        return true;
    }
    // Takes out the last equal listener; harmless when there is none.
    bool Remove(const Listener& listener) {
        if (!Has(listener)) return false;
        auto& own = Own();
        for (size_t i = own.size(); i-- > 0;)
            if (own[i] == listener) {
                own.erase(own.begin() + static_cast<std::ptrdiff_t>(i));
                break;
            }
        return true;
    }
    void Clear() { listeners.reset(); }

    bool Has(const Listener& listener) const {
        if (listeners)
            for (const auto& other : *listeners)
                if (other == listener) return true;
        return false;
    }
    size_t Count() const {
        size_t live = 0;
        if (listeners)
            for (const auto& listener : *listeners) live += listener.Live();
        return live;
    }

    void operator()(Arguments... arguments) { Raise(ReportListenerError, arguments...); }
    // `failed` is called for each listener that throws, while its exception is being handled.
    template <class Failed>
    void Raise(const Failed& failed, Arguments... arguments) {
        if (!listeners) return;
        auto snapshot = listeners;
        bool dead = false;
        for (const auto& listener : *snapshot) {
            if (!listener.Live()) {
                dead = true;
                continue;
            }
            try {
                listener(arguments...);
            } catch (...) {
                failed();
            }
        }
        snapshot.reset();
        if (dead) std::erase_if(Own(), [](const Listener& listener) { return !listener.Live(); });
    }

private:
    // A list that a raise is walking over is left to it; changes go into a copy.
    std::vector<Listener>& Own() {
        if (!listeners)
            listeners = std::make_shared<std::vector<Listener>>();
        else if (listeners.use_count() > 1)
            listeners = std::make_shared<std::vector<Listener>>(*listeners);
        return *listeners;
    }
    std::shared_ptr<std::vector<Listener>> listeners;
};

}  // namespace engine
