#pragma once
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "core/Ref.h"

namespace engine {

// What delegates have in common, whatever they pass on: compiled once for all of them.
class AnyDelegate {
public:
    explicit operator bool() const { return call != nullptr; }
    bool Live() const { return call && owner.Live(); }
    const AnyRef& Owner() const { return owner; }
    bool operator==(const AnyDelegate& other) const;

    // Only of a live one, and with the types that it was made for.
    template <class... Arguments>
    void Call(Arguments... arguments) const {
        reinterpret_cast<CallOf<Arguments...>>(call)(*this, std::forward<Arguments>(arguments)...);
    }

protected:
    AnyDelegate() = default;
    template <class Owner, class Class, class... Arguments>
    AnyDelegate(Owner* owner, void (Class::*method)(Arguments...))
        : owner(owner),
          target(static_cast<Class*>(owner)),
          call(Erased<Arguments...>(&CallMethod<Class, Arguments...>)) {
        static_assert(sizeof(method) <= sizeof(bytes));
        std::memcpy(bytes, &method, sizeof(method));
    }

    struct Function {
        virtual ~Function() = default;
    };
    template <class Body>
    struct FunctionOf final : Function {
        explicit FunctionOf(Body&& body) : body(std::move(body)) {}
        Body body;
    };
    AnyDelegate(Object* owner, Function* function, void (*call)()) : owner(owner), function(function), call(call) {}

    template <class... Arguments>
    using CallOf = void (*)(const AnyDelegate& self, Arguments... arguments);
    template <class... Arguments>
    static auto Erased(CallOf<Arguments...> call) {
        return reinterpret_cast<void (*)()>(call);
    }
    template <class Body, class... Arguments>
    static void CallFunction(const AnyDelegate& self, Arguments... arguments) {
        static_cast<FunctionOf<Body>&>(*self.function).body(std::forward<Arguments>(arguments)...);
    }

private:
    template <class Class, class... Arguments>
    static void CallMethod(const AnyDelegate& self, Arguments... arguments) {
        void (Class::*method)(Arguments...);
        std::memcpy(&method, self.bytes, sizeof(method));
        (static_cast<Class*>(self.target)->*method)(std::forward<Arguments>(arguments)...);
    }

    AnyRef owner;
    void* target = nullptr;
    unsigned char bytes[2 * sizeof(void*)] = {};  // of the pointer to a method
    std::shared_ptr<Function> function;
    void (*call)() = nullptr;
};

template <class Signature>
class Delegate;

// A call into an owner, silent once the owner is gone. Two delegates of the same owner and method are equal;
// one made from a lambda equals only its own copies.
template <class... Arguments>
class Delegate<void(Arguments...)> : public AnyDelegate {
public:
    Delegate() = default;
    template <class Owner, class Class>
    Delegate(Owner* owner, void (Class::*method)(Arguments...)) : AnyDelegate(owner, method) {}
    template <class Body>
        requires std::is_invocable_v<Body&, Arguments...>
    Delegate(Object* owner, Body body)
        : AnyDelegate(owner, new FunctionOf<Body>(std::move(body)),
                      Erased<Arguments...>(&CallFunction<Body, Arguments...>)) {}

    void operator()(Arguments... arguments) const {
        if (Live()) Call<Arguments...>(std::forward<Arguments>(arguments)...);
    }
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

// What events have in common: compiled once for all of them.
class AnyEvent {
public:
    void Clear() { listeners.reset(); }
    size_t Count() const;  // of the living

protected:
    void Add(AnyDelegate listener);
    bool Remove(const AnyDelegate& listener);
    bool Has(const AnyDelegate& listener) const;

    // A function of somebody who outlives this.
    struct Step {
        template <class Body>
        Step(const Body& body)
            : body(&body),
              call([](const void* body, const AnyDelegate& listener) { (*static_cast<const Body*>(body))(listener); }) {
        }
        void operator()(const AnyDelegate& listener) const { call(body, listener); }

    private:
        const void* body;
        void (*call)(const void* body, const AnyDelegate& listener);
    };
    void Raise(const Step& tell, const Step& failed);

private:
    // A list that a raise is walking over is left to it; changes go into a copy.
    std::vector<AnyDelegate>& Own();
    std::shared_ptr<std::vector<AnyDelegate>> listeners;
};

// Calls its listeners in order of subscription. They may add, remove and raise while it runs: a raise goes over
// the listeners as they were when it began.
template <class... Arguments>
class Event : public AnyEvent {
public:
    using Listener = Delegate<void(Arguments...)>;

    void Add(Listener listener) { AnyEvent::Add(std::move(listener)); }
    // Refuses a listener that is already there.
    bool AddOnce(Listener listener) {
        if (Has(listener)) return false;
        Add(std::move(listener));
        return true;
    }
    // Takes out the last equal listener; harmless when there is none.
    bool Remove(const Listener& listener) { return AnyEvent::Remove(listener); }
    bool Has(const Listener& listener) const { return AnyEvent::Has(listener); }

    void operator()(Arguments... arguments) {
        Raise([] { ReportListenerError(); }, arguments...);
    }
    // `failed` is called for each listener that throws, while its exception is being handled.
    template <class Failed>
    void Raise(const Failed& failed, Arguments... arguments) {
        const auto tell = [&](const AnyDelegate& listener) { listener.Call<Arguments...>(arguments...); };
        AnyEvent::Raise(tell, [&](const AnyDelegate&) { failed(); });
    }
};

}  // namespace engine
