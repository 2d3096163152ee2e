#pragma once
#include <cstdint>
#include <type_traits>
#include <utility>

namespace engine {

// Whatever can die while others still remember it: nodes, components, and every class that owns
// listeners or tasks. Main thread only.
class Object {
public:
    Object() = default;
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;
    virtual ~Object() {
        if (anchor) Release();
    }

    // Destroyed, but not yet gone: references still work, listeners are already silent.
    bool Retired() const { return anchor && anchor->retired; }

private:
    friend class AnyRef;
    friend class World;
    void Retire() { Hold()->retired = true; }
    struct Anchor {
        Object* object;
        uint32_t count = 1;  // the object itself and every reference to it
        bool retired = false;
    };
    Anchor* Hold() { return anchor ? anchor : anchor = new Anchor{this}; }
    void Release() {
        anchor->object = nullptr;
        if (--anchor->count == 0) delete anchor;
        anchor = nullptr;
    }
    Anchor* anchor = nullptr;
};

// The untyped half of a reference: is it still there?
class AnyRef {
public:
    AnyRef() = default;
    explicit AnyRef(Object* object) : anchor(object ? object->Hold() : nullptr) {
        if (anchor) ++anchor->count;
    }
    AnyRef(const AnyRef& other) : anchor(other.anchor) {
        if (anchor) ++anchor->count;
    }
    AnyRef(AnyRef&& other) noexcept : anchor(std::exchange(other.anchor, nullptr)) {}
    AnyRef& operator=(AnyRef other) noexcept {
        std::swap(anchor, other.anchor);
        return *this;
    }
    ~AnyRef() {
        if (anchor && --anchor->count == 0) delete anchor;
    }

    Object* Target() const { return anchor ? anchor->object : nullptr; }
    // There, and not on its way out.
    bool Live() const { return anchor && anchor->object && !anchor->retired; }
    bool operator==(const AnyRef& other) const { return Target() == other.Target(); }

private:
    Object::Anchor* anchor = nullptr;
};

// Remembers an object without keeping it alive; none once it is gone. T may be incomplete here.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* object) : any(object), pointer(object) {}
    template <class U>
        requires std::is_convertible_v<U*, T*>
    Ref(const Ref<U>& other) : any(other.Any()), pointer(other.Get()) {}
    Ref(AnyRef object, T* as) : any(std::move(object)), pointer(as) {}

    T* Get() const { return any.Target() ? pointer : nullptr; }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    explicit operator bool() const { return any.Target() != nullptr; }
    const AnyRef& Any() const { return any; }
    bool operator==(const Ref& other) const { return Get() == other.Get(); }
    bool operator==(const T* other) const { return Get() == other; }

private:
    AnyRef any;
    T* pointer = nullptr;
};

}  // namespace engine
