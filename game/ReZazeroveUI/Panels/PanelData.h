#pragma once
#include <memory>
#include <string_view>
#include <type_traits>

#include "ReZazerove/Engine.h"
#include "core/Reflect.h"

namespace ReZazerove {

// Whatever is handed to a panel when it is shown: a record, a number, a text, or nothing.
class PanelData {
public:
    PanelData() = default;
    template <class T>
        requires(!std::is_same_v<std::remove_cvref_t<T>, PanelData>)
    PanelData(T&& value)
        : value(std::make_shared<std::decay_t<T>>(std::forward<T>(value))),
          key(KeyOf<std::decay_t<T>>()),
          typeName(NameOf<std::decay_t<T>>()) {}

    template <class T>
    const T* As() const {
        return key == KeyOf<T>() ? static_cast<const T*>(value.get()) : nullptr;
    }
    explicit operator bool() const { return value != nullptr; }
    std::string_view TypeName() const { return typeName; }

private:
    std::shared_ptr<const void> value;
    const void* key = nullptr;
    std::string_view typeName;
};

}  // namespace ReZazerove
