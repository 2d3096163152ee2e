#pragma once
#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

#include "ReZazerove/Engine.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Whatever is handed to a panel or a scene: a record, a number, a text, or nothing. Every kind of text is kept as a
// std::string, and a record is also found under the classes that it derives from.
class PanelData {
public:
    PanelData() = default;
    PanelData(std::nullptr_t) {}
    PanelData(const char* text) : PanelData(std::string(text)) {}
    PanelData(std::string_view text) : PanelData(std::string(text)) {}
    template <class T>
    PanelData(T given) : value(std::make_shared<T>(std::move(given))), key(KeyOf<T>()), typeName(NameOf<T>()) {
        if constexpr (std::is_class_v<T>) throwAddress = [](const void* held) { throw static_cast<const T*>(held); };
    }

    // None when it is something else.
    template <class T>
    const T* As() const {
        if (key == KeyOf<T>()) return static_cast<const T*>(value.get());
        if constexpr (std::is_class_v<T>) {
            // A handler is the one place where the language finds the base of a class without virtual functions.
            try {
                if (throwAddress) throwAddress(value.get());
            } catch (const T* base) {
                return base;
            } catch (const void*) {
            }
        }
        return nullptr;
    }
    explicit operator bool() const { return value != nullptr; }
    std::string_view TypeName() const { return typeName; }

private:
    std::shared_ptr<const void> value;
    const void* key = nullptr;
    std::string_view typeName;
    void (*throwAddress)(const void*) = nullptr;
};

// What a panel base hands its data to; screens derive from IPanelContext.
class IPanelContextReceiver {
public:
    virtual ~IPanelContextReceiver() = default;
    virtual void ReceiveContext(const PanelData& data) = 0;
};

// For a panel that is shown with a T: `class MePanel : public BasePanel, public IPanelContext<MePanelContext>`.
// SetContext comes before OnStart and OnEnter, also when a buried page is only lifted, and not for a show without a T.
template <class T>
class IPanelContext : public IPanelContextReceiver {
public:
    virtual void SetContext(const T& context) = 0;

private:
    void ReceiveContext(const PanelData& data) final {
        if (const T* context = data.As<T>()) SetContext(*context);
    }
};

}  // namespace ReZazerove
