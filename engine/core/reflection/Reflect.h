#pragma once
#include <bit>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "core/Ref.h"

// One description of a class serves authored XML, data assets, JSON models and developer panels:
//
//     struct ItemRow { std::string itemCode; int quantity = 0; DESCRIBE(ItemRow, Record, itemCode, quantity) };
//
//     class LoginPanel : public BasePanel {
//         Ref<TextField> phone;
//         float pollSeconds = 1;
//         void OpenAgreement(const std::string& which);
//         DESCRIBE(LoginPanel, BasePanel, phone, pollSeconds, OpenAgreement)
//     };
//     REGISTER(LoginPanel)  // in its source file
//
// Fields may be private. Methods without or with one text argument can be called by name. A trailing underscore
// is not part of the name (class_ is "class"). Enumerations: DESCRIBE_ENUM(Layer, Panel, Window, Tip) beside them.
// Readers and writers work on ValueType and TypeInfo, so no code is generated for each class.
namespace engine {

class Node;
class Component;
struct TypeInfo;
struct ValueType;
struct Record {};  // the base of a description that has none

// An optional member that is left out of JSON when it is empty; a std::optional is written as null.
template <class T>
struct Maybe : std::optional<T> {
    using std::optional<T>::optional;
    Maybe() = default;
    Maybe(std::optional<T> value) : std::optional<T>(std::move(value)) {}
};

// A map with text keys that keeps the order in which they came.
template <class T>
struct OrderedMap : std::vector<std::pair<std::string, T>> {
    T* Find(std::string_view key) {
        for (auto& [name, value] : *this)
            if (name == key) return &value;
        return nullptr;
    }
    const T* Find(std::string_view key) const { return const_cast<OrderedMap*>(this)->Find(key); }
    T& operator[](std::string_view key) {
        if (T* found = Find(key)) return *found;
        return this->emplace_back(std::string(key), T()).second;
    }
};

// Types with a text form of their own ("#FFC93F", "10 20") specialise this.
template <class T>
struct TextForm;  // static bool Parse(std::string_view, T&); static std::string Print(const T&);

enum class Kind : uint8_t {
    Bool,
    Integer,
    Real,
    Text,
    Enum,
    Record,     // `record` describes it
    List,       // items of `element`
    Map,        // text keys to `element`
    Optional,   // an `element` or nothing; `omitted` when JSON leaves the empty one out
    Shared,     // std::shared_ptr to an `element`, made when read
    Reference,  // Ref to a node or component: `assign` takes it from a node
    Value,      // anything else with a text form
    Special,    // known to one reader by `key` (raw JSON, templates)
};

// What readers and writers can do with a value they know only by address.
struct ValueType {
    Kind kind;
    const void* key;  // KeyOf<T>
    uint32_t size = 0;
    bool isSigned = false, omitted = false;
    const ValueType& (*element)() = nullptr;
    const TypeInfo& (*record)() = nullptr;
    std::span<const std::pair<std::string_view, int64_t>> names = {};  // of an enumeration

    void (*copy)(void* to, const void* from) = nullptr;
    bool (*parse)(void* value, std::string_view text) = nullptr;
    std::string (*print)(const void* value) = nullptr;

    // Lists, maps, optionals and shared values. `add` returns the new item's address; a map wants its key.
    void (*each)(void* value, const std::function<void(std::string_view key, void* item)>& visit) = nullptr;
    void* (*add)(void* value, std::string_view key) = nullptr;
    void (*clear)(void* value) = nullptr;

    // References.
    const void* targetKey = nullptr;
    Object* (*target)(const void* value) = nullptr;
    void (*assign)(void* value, Object* object, void* asTarget) = nullptr;
};

struct Field {
    std::string_view name;
    const ValueType& (*type)();
    uint32_t offset;
    void* In(void* object) const { return static_cast<char*>(object) + offset; }
    const void* In(const void* object) const { return static_cast<const char*>(object) + offset; }
};

struct Method {
    std::string_view name;
    void (*call)(void* object, const std::string& argument);
};

struct TypeInfo {
    std::string_view name;
    const void* key;
    const TypeInfo* base;       // none for records without one
    std::vector<Field> fields;  // own ones, in order of declaration
    std::vector<Method> methods;
    uint32_t hooks = 0;                      // which per-frame hooks a component has: see Component.h
    int creationOrder = 0;                   // lower ones of a scene are created first
    bool hasRectangle = false;               // belongs on interface nodes
    Component* (*create)() = nullptr;        // components only; none for abstract ones
    void* (*fromObject)(Object*) = nullptr;  // an Object known to be of this type, as this type's address

    bool Is(const void* other) const {
        for (auto* type = this; type; type = type->base)
            if (type->key == other) return true;
        return false;
    }
    const Field* FindField(std::string_view name) const;
    const Method* FindMethod(std::string_view name) const;
    // Base classes first.
    void EachField(const std::function<void(const Field&)>& visit) const {
        if (base) base->EachField(visit);
        for (auto& field : fields) visit(field);
    }
};

// The address of a type's own byte: tells types apart, also incomplete ones.
template <class T>
inline constexpr char TypeByte = 0;
template <class T>
constexpr const void* KeyOf() {
    return &TypeByte<T>;
}

template <class T>
const ValueType& TypeOf();

// A type's name as C++ knows it, with and without its namespaces: "LoginCompletedSignal".
std::string_view ShortName(std::string_view prettyFunction);
std::string_view FullName(std::string_view prettyFunction);
template <class T>
std::string_view NameOf() {
    return ShortName(__PRETTY_FUNCTION__);
}
template <class T>
std::string_view FullNameOf() {
    return FullName(__PRETTY_FUNCTION__);
}

bool ParseEnum(const ValueType& type, void* value, std::string_view text);
std::string PrintEnum(const ValueType& type, const void* value);
template <class T>
std::string EnumName(T value) {
    return PrintEnum(TypeOf<T>(), &value);
}
template <class T>
bool EnumFrom(std::string_view text, T& value) {
    return ParseEnum(TypeOf<T>(), &value, text);
}

namespace detail {
bool ParseBool(void*, std::string_view);
bool ParseInteger(const ValueType&, void*, std::string_view);
bool ParseReal(const ValueType&, void*, std::string_view);
std::string PrintScalar(const ValueType&, const void*);

template <class T, template <class...> class Of>
constexpr bool Instance = false;
template <template <class...> class Of, class... A>
constexpr bool Instance<Of<A...>, Of> = true;
template <class T>
concept Described = requires {
    { T::StaticType() } -> std::same_as<const TypeInfo&>;
};
template <class T>
const TypeInfo& Description() {
    return T::StaticType();
}
// Not inline, so that a class that many derive from can be described in one place for all of them: `extern template` at
// the end of its header, `template` in its source file.
template <class T>
const TypeInfo& TypeInfoOf() {
    static const TypeInfo type = T::template MakeType<T>();
    return type;
}
template <class T>
concept DescribedEnum = requires(T value) { EnumNames(value); };

template <class T>
void FillScalar(ValueType& type) {
    type.isSigned = std::is_signed_v<T>;
    type.parse = [](void* value, std::string_view text) {
        if constexpr (std::is_same_v<T, bool>)
            return ParseBool(value, text);
        else if constexpr (std::is_integral_v<T>)
            return ParseInteger(TypeOf<T>(), value, text);
        else
            return ParseReal(TypeOf<T>(), value, text);
    };
    type.print = [](const void* value) { return PrintScalar(TypeOf<T>(), value); };
}

template <class T>
ValueType MakeValueType() {
    ValueType type{.kind = Kind::Value, .key = KeyOf<T>(), .size = sizeof(T)};
    if constexpr (std::is_copy_assignable_v<T>)
        type.copy = [](void* to, const void* from) { *static_cast<T*>(to) = *static_cast<const T*>(from); };
    if constexpr (requires { TextForm<T>::Parse(std::string_view(), std::declval<T&>()); }) {
        type.parse = [](void* value, std::string_view text) {
            return TextForm<T>::Parse(text, *static_cast<T*>(value));
        };
        type.print = [](const void* value) { return TextForm<T>::Print(*static_cast<const T*>(value)); };
    } else if constexpr (std::is_same_v<T, bool>) {
        type.kind = Kind::Bool;
        FillScalar<T>(type);
    } else if constexpr (std::is_integral_v<T>) {
        type.kind = Kind::Integer;
        FillScalar<T>(type);
    } else if constexpr (std::is_floating_point_v<T>) {
        type.kind = Kind::Real;
        FillScalar<T>(type);
    } else if constexpr (std::is_same_v<T, std::string>) {
        type.kind = Kind::Text;
        type.parse = [](void* value, std::string_view text) {
            *static_cast<std::string*>(value) = text;
            return true;
        };
        type.print = [](const void* value) { return *static_cast<const std::string*>(value); };
    } else if constexpr (DescribedEnum<T>) {
        type.kind = Kind::Enum;
        type.names = EnumNames(T());
        type.parse = [](void* value, std::string_view text) { return ParseEnum(TypeOf<T>(), value, text); };
        type.print = [](const void* value) { return PrintEnum(TypeOf<T>(), value); };
    } else if constexpr (Instance<T, Ref>) {
        using Target = std::remove_pointer_t<decltype(std::declval<T>().Get())>;
        type.kind = Kind::Reference;
        type.targetKey = KeyOf<Target>();
        type.target = [](const void* value) { return static_cast<const T*>(value)->Any().Target(); };
        type.assign = [](void* value, Object* object, void* asTarget) {
            *static_cast<T*>(value) = T(AnyRef(object), static_cast<Target*>(asTarget));
        };
    } else if constexpr (requires(T t) {
                             typename T::mapped_type;
                             t[std::string()];
                         } || Instance<T, OrderedMap>) {
        using Item = std::remove_reference_t<decltype(std::declval<T&>()[std::string()])>;
        type.kind = Kind::Map;
        type.element = &TypeOf<Item>;
        type.each = [](void* value, const std::function<void(std::string_view, void*)>& visit) {
            for (auto& [key, item] : *static_cast<T*>(value)) visit(key, &item);
        };
        type.add = [](void* value, std::string_view key) -> void* {
            return &(*static_cast<T*>(value))[std::string(key)];
        };
        type.clear = [](void* value) { static_cast<T*>(value)->clear(); };
    } else if constexpr (Instance<T, std::vector>) {
        using Item = typename T::value_type;
        static_assert(!std::is_same_v<Item, bool>, "a list of bool has no addresses: use uint8_t");
        type.kind = Kind::List;
        type.element = &TypeOf<Item>;
        type.each = [](void* value, const std::function<void(std::string_view, void*)>& visit) {
            for (auto& item : *static_cast<T*>(value)) visit({}, &item);
        };
        type.add = [](void* value, std::string_view) -> void* { return &static_cast<T*>(value)->emplace_back(); };
        type.clear = [](void* value) { static_cast<T*>(value)->clear(); };
    } else if constexpr (Instance<T, std::optional> || Instance<T, Maybe>) {
        using Item = typename T::value_type;
        type.kind = Kind::Optional;
        type.omitted = Instance<T, Maybe>;
        type.element = &TypeOf<Item>;
        type.each = [](void* value, const std::function<void(std::string_view, void*)>& visit) {
            if (auto& held = *static_cast<T*>(value)) visit({}, &*held);
        };
        type.add = [](void* value, std::string_view) -> void* { return &static_cast<T*>(value)->emplace(); };
        type.clear = [](void* value) { static_cast<T*>(value)->reset(); };
    } else if constexpr (Instance<T, std::shared_ptr>) {
        using Item = std::remove_const_t<typename T::element_type>;
        type.kind = Kind::Shared;
        type.element = &TypeOf<Item>;
        type.each = [](void* value, const std::function<void(std::string_view, void*)>& visit) {
            if (auto& held = *static_cast<T*>(value)) visit({}, const_cast<Item*>(held.get()));
        };
        if constexpr (std::is_default_constructible_v<Item>)
            type.add = [](void* value, std::string_view) -> void* {
                auto made = std::make_shared<Item>();
                *static_cast<T*>(value) = made;
                return made.get();
            };
        type.clear = [](void* value) { static_cast<T*>(value)->reset(); };
    } else if constexpr (Described<T>) {
        type.kind = Kind::Record;
        type.record = &Description<T>;
    } else {
        type.kind = Kind::Special;
    }
    return type;
}

constexpr std::string_view MemberName(std::string_view name) {
    return name.ends_with('_') ? name.substr(0, name.size() - 1) : name;
}

template <auto Member>
struct MemberOf;
template <class C, class T, T C::* Member>
struct MemberOf<Member> {
    static void Add(TypeInfo& type, std::string_view name) {
        if constexpr (std::is_function_v<T>)
            type.methods.push_back(MethodOf(name, Member));
        else
            type.fields.push_back(
                {MemberName(name), &TypeOf<T>, static_cast<uint32_t>(std::bit_cast<std::ptrdiff_t>(Member))});
    }
    static Method MethodOf(std::string_view name, void (C::*)()) {
        return {name, [](void* object, const std::string&) { (static_cast<C*>(object)->*Member)(); }};
    }
    static Method MethodOf(std::string_view name, void (C::*)(const std::string&)) {
        return {name, [](void* object, const std::string& text) { (static_cast<C*>(object)->*Member)(text); }};
    }
};

template <class Class, class Base>
TypeInfo BeginType(std::string_view name) {
    TypeInfo type{.name = name, .key = KeyOf<Class>(), .base = nullptr, .fields = {}, .methods = {}};
    if constexpr (Described<Base>) type.base = &Base::StaticType();
    if constexpr (std::is_base_of_v<Object, Class>) {
        type.fromObject = [](Object* object) -> void* { return static_cast<Class*>(object); };
        if constexpr (std::is_base_of_v<Component, Class>) {
            if constexpr (!std::is_abstract_v<Class> && std::is_default_constructible_v<Class>)
                type.create = []() -> Component* { return new Class; };
            if constexpr (requires { Class::CreationOrder; }) type.creationOrder = Class::CreationOrder;
            if constexpr (requires { Class::HasRectangle; }) type.hasRectangle = Class::HasRectangle;
        }
    }
    return type;
}
}  // namespace detail

template <class T>
const ValueType& TypeOf() {
    static const ValueType type = detail::MakeValueType<T>();
    return type;
}

extern template const ValueType& TypeOf<bool>();
extern template const ValueType& TypeOf<int32_t>();
extern template const ValueType& TypeOf<float>();
extern template const ValueType& TypeOf<std::string>();
extern template const ValueType& TypeOf<std::vector<std::string>>();

// A class that has announced itself with REGISTER. The list is complete before main begins and never changes.
struct Registration {
    Registration(std::string_view fullName, const TypeInfo& (*type)());
    std::string_view module;  // the outermost namespace of the class
    const TypeInfo& (*type)();
    const Registration* next;
};

// The component classes that screens and scenes may name. A name means the class of the file's own module, else the
// engine's, else the only one that is called so; "MiniGames::WinPanel" says which of several.
class TypeRegistry {
public:
    TypeRegistry();  // knows all that are registered
    // For classes that one application alone shall know, as those of a test.
    template <class... Components>
    void Add(std::string_view module) {
        (Add(module, Components::StaticType()), ...);
    }
    void Add(std::string_view module, const TypeInfo& type);
    const TypeInfo* Find(std::string_view module, std::string_view name) const;

private:
    struct Entry {
        std::string module;
        const TypeInfo* type;
    };
    std::map<std::string_view, std::vector<Entry>> types;
};

}  // namespace engine

// Applies a macro to each argument, up to 256 of them. Sixteen go in one pass, as each step is a macro of its own; only
// further ones need another pass over all that is there by then, which is what such lists cost the compiler.
#define ENGINE_EACH(macro, ...) __VA_OPT__(ENGINE_PASSES(ENGINE_EACH1(macro, __VA_ARGS__)))
#define ENGINE_PASSES(...) ENGINE_PASS4(ENGINE_PASS4(ENGINE_PASS4(ENGINE_PASS4(__VA_ARGS__))))
#define ENGINE_PASS4(...) ENGINE_PASS1(ENGINE_PASS1(ENGINE_PASS1(__VA_ARGS__)))
#define ENGINE_PASS1(...) __VA_ARGS__
#define ENGINE_EACH1(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH2(macro, __VA_ARGS__))
#define ENGINE_EACH2(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH3(macro, __VA_ARGS__))
#define ENGINE_EACH3(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH4(macro, __VA_ARGS__))
#define ENGINE_EACH4(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH5(macro, __VA_ARGS__))
#define ENGINE_EACH5(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH6(macro, __VA_ARGS__))
#define ENGINE_EACH6(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH7(macro, __VA_ARGS__))
#define ENGINE_EACH7(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH8(macro, __VA_ARGS__))
#define ENGINE_EACH8(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH9(macro, __VA_ARGS__))
#define ENGINE_EACH9(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH10(macro, __VA_ARGS__))
#define ENGINE_EACH10(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH11(macro, __VA_ARGS__))
#define ENGINE_EACH11(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH12(macro, __VA_ARGS__))
#define ENGINE_EACH12(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH13(macro, __VA_ARGS__))
#define ENGINE_EACH13(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH14(macro, __VA_ARGS__))
#define ENGINE_EACH14(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH15(macro, __VA_ARGS__))
#define ENGINE_EACH15(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH16(macro, __VA_ARGS__))
#define ENGINE_EACH16(macro, item, ...) macro(item) __VA_OPT__(ENGINE_EACH_AGAIN ENGINE_PARENTHESES(macro, __VA_ARGS__))
#define ENGINE_EACH_AGAIN() ENGINE_EACH1
#define ENGINE_PARENTHESES ()

// Which per-frame hooks a component class has of its own, so that the others cost nothing.
#define ENGINE_HOOK(C, hook, bit) (std::is_same_v<decltype(&C::hook), void (::engine::Component::*)()> ? 0u : bit)
#define ENGINE_HOOKS(C) \
    (ENGINE_HOOK(C, OnPhysicsStep, 1u) | ENGINE_HOOK(C, OnUpdate, 2u) | ENGINE_HOOK(C, OnLateUpdate, 4u))

// StaticType is a template so that only the files which ask for a description pay for compiling it.
#define ENGINE_MEMBER(member) ::engine::detail::MemberOf<&Self::member>::Add(made, #member);
#define DESCRIBE(Class, Base, ...)                                                                   \
public:                                                                                              \
    using DescribedClass = Class;                                                                    \
    template <class Self = Class>                                                                    \
    static const ::engine::TypeInfo& StaticType() {                                                  \
        return ::engine::detail::TypeInfoOf<Self>();                                                 \
    }                                                                                                \
    template <class Self>                                                                            \
    static ::engine::TypeInfo MakeType() {                                                           \
        auto made = ::engine::detail::BeginType<Self, Base>(#Class);                                 \
        if constexpr (std::is_base_of_v<::engine::Component, Self>) made.hooks = ENGINE_HOOKS(Self); \
        ENGINE_EACH(ENGINE_MEMBER, __VA_ARGS__)                                                      \
        return made;                                                                                 \
    }

// In the source file of described classes, inside their namespace: screens and scenes may name them from now on.
#define ENGINE_REGISTER(Class)                                                               \
    static const ::engine::Registration registrationOf##Class(::engine::FullNameOf<Class>(), \
                                                              &::engine::detail::Description<Class>);
#define REGISTER(...) ENGINE_EACH(ENGINE_REGISTER, __VA_ARGS__)

#define ENGINE_ENUMERATOR(item) std::pair<std::string_view, int64_t>{#item, static_cast<int64_t>(Described::item)},
#define DESCRIBE_ENUM(Enum, ...)                                                                                       \
    [[maybe_unused]] inline std::span<const std::pair<std::string_view, int64_t>> EnumNames(Enum) {                    \
        using Described = Enum;                                                                                        \
        static constexpr std::pair<std::string_view, int64_t> names[] = {ENGINE_EACH(ENGINE_ENUMERATOR, __VA_ARGS__)}; \
        return names;                                                                                                  \
    }
