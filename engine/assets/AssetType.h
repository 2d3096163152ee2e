#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

#include "core/reflection/Reflect.h"

namespace engine {

class AudioClip;
class Template;
class Texture;
class VideoClip;
struct Sprite;

// What can be asked for: a text as std::string, Sprite, Texture, AudioClip, VideoClip, Template (a screen), AnyAsset,
// and every described record as a data asset. Data assets are shared and may be written to; whoever holds the same one
// sees the change.
template <class T>
using AssetPtr = std::shared_ptr<std::conditional_t<detail::Described<T> || std::is_same_v<T, Texture>, T, const T>>;

// An asked-for class, as the loaders know it.
struct AssetType {
    const void* key;
    std::string_view name;
    const TypeInfo* record = nullptr;           // of data assets
    std::shared_ptr<void> (*make)() = nullptr;  // an empty one
    void (*loaded)(void* asset) = nullptr;      // its OnLoaded, for what it derives from its fields
};

template <class T>
const AssetType& AssetTypeOf() {
    static const AssetType type = [] {
        AssetType made{.key = KeyOf<T>(), .name = std::is_same_v<T, std::string> ? "text" : NameOf<T>()};
        if constexpr (detail::Described<T>) {
            made.record = &T::StaticType();
            made.make = []() -> std::shared_ptr<void> { return std::make_shared<T>(); };
            if constexpr (requires(T asset) { asset.OnLoaded(); })
                made.loaded = [](void* asset) { static_cast<T*>(asset)->OnLoaded(); };
        }
        return made;
    }();
    return type;
}

// What a remote asset is called in content: fields of this type are written as the key. It may be empty.
template <class T>
struct AssetReference {
    std::string key;
    bool HasValidKey() const { return !key.empty(); }
    auto operator<=>(const AssetReference&) const = default;
};
template <class T>
struct TextForm<AssetReference<T>> {
    static bool Parse(std::string_view text, AssetReference<T>& reference) {
        reference.key = text;
        return true;
    }
    static std::string Print(const AssetReference<T>& reference) { return reference.key; }
};

}  // namespace engine
