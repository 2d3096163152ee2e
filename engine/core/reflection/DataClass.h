#pragma once
#include <memory>
#include <string_view>
#include <type_traits>

#include "core/reflection/Reflect.h"

namespace engine {

// A record that data files are written for. The game asks for a file by its class; this is for the check, which meets
// the file first and goes by its root.
struct DataClass {
    template <class T>
    DataClass(std::string_view root, std::type_identity<T>)
        : root(root),
          type(&detail::Description<T>),
          make([]() -> std::shared_ptr<void> { return std::make_shared<T>(); }),
          loaded([]([[maybe_unused]] void* data) {
              if constexpr (requires(T record) { record.OnLoaded(); }) static_cast<T*>(data)->OnLoaded();
          }) {
        Announce();
    }
    static const DataClass* Find(std::string_view root);  // none if nobody has announced it

    std::string_view root;
    const TypeInfo& (*type)();
    std::shared_ptr<void> (*make)();  // an empty one
    void (*loaded)(void* data);       // its OnLoaded, for what it derives from its fields

private:
    void Announce();
    const DataClass* next = nullptr;
};

}  // namespace engine

// In a source file that knows the records, inside their namespace: files of content/data may be written for them.
#define ENGINE_REGISTER_DATA(Class) \
    static const ::engine::DataClass dataClassOf##Class(#Class, std::type_identity<Class>());
#define REGISTER_DATA(...) ENGINE_EACH(ENGINE_REGISTER_DATA, __VA_ARGS__)
