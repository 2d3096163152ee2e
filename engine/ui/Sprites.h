#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/reflection/Reflect.h"
#include "graphics/Sprite.h"

namespace engine {

// Pictures by name: "ui/card", "icons/coin". Whoever shows one holds it; what nobody holds is freed with its texture.
class Sprites {
public:
    // The bytes of a packaged file, such as "textures/interface.webp".
    using Read = std::function<std::optional<std::string>(const std::string& path)>;
    // Takes in all that a content index lists. Throws std::runtime_error if it is no XML.
    void AddPackage(const std::string& index, Read read);
    // Asked for names that no package has.
    std::function<SpriteRef(const std::string& name)> more;

    // None for an unknown name, which is logged once.
    SpriteRef Find(std::string_view name);
    bool Has(std::string_view name) const { return pictures.contains(name); }
    // All that begin so, by name: the pictures of a flip-book, "fx/flame/".
    std::vector<std::string> Names(std::string_view beginning) const;

private:
    struct Page {
        std::string file;
        glm::vec2 size{0};
        std::shared_ptr<const Read> read;
        std::weak_ptr<Texture> texture;
    };
    struct Picture {
        Sprite description;
        std::string page;
        glm::vec2 corner{0}, extent{0};  // on the page, in pixels from the upper left
        std::weak_ptr<const Sprite> shared;
    };
    std::shared_ptr<Texture> Open(const std::string& name);

    std::map<std::string, Page, std::less<>> pages;
    std::map<std::string, Picture, std::less<>> pictures;
    std::set<std::string, std::less<>> reported;
};

// In content a picture is named.
template <>
struct TextForm<SpriteRef> {
    static bool Parse(std::string_view text, SpriteRef& sprite);
    static std::string Print(const SpriteRef& sprite) { return sprite ? sprite->name : std::string(); }
};

}  // namespace engine
