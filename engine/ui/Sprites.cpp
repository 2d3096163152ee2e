/*
 * Keeps a catalogue of pictures and the texture pages they lie on, and makes sprites from it on
 * demand. AddPackage only records descriptions and how to read the files; nothing is loaded until
 * Find asks for a picture, which has Open fetch its page. Both maps hold weak pointers, so a
 * sprite or texture in use is shared and one that nobody holds is made again when next asked for.
 * A sprite keeps its texture alive.
 */
#include "ui/Sprites.h"

#include <pugixml.hpp>
#include <sstream>
#include <stdexcept>

#include "core/Application.h"
#include "core/Inventory.h"
#include "core/Log.h"
#include "core/WorkerPool.h"
#include "graphics/PackedPicture.h"
#include "graphics/Texture.h"
#include "ui/Audience.h"

namespace engine {

namespace {
// Reads numbers parted by blanks. What is missing becomes 0, as strtof then stays where it is: "4
// 8" read as four gives 4, 8, 0, 0.
template <size_t Count>
std::array<float, Count> Numbers(const pugi::xml_attribute& attribute) {
    std::array<float, Count> numbers{};
    const char* next = attribute.value();
    for (float& number : numbers) {
        char* end = nullptr;
        number = std::strtof(next, &end);
        next = end;
    }
    return numbers;
}

Insets InsetsOf(const pugi::xml_attribute& attribute) {
    const auto [left, top, right, bottom] = Numbers<4>(attribute);
    return {left, top, right, bottom};
}
}  // namespace

void Sprites::AddPackage(const std::string& index, Read read) {
    pugi::xml_document document;
    if (const auto result = document.load_buffer(index.data(), index.size()); !result)
        throw std::runtime_error(std::string("The content index is no XML: ") + result.description());
    const auto reader = std::make_shared<const Read>(std::move(read));
    for (const pugi::xml_node entry : document.document_element().children("texture")) {
        const auto [width, height] = Numbers<2>(entry.attribute("size"));
        Page& page = pages[entry.attribute("name").value()];
        // A later package replaces a page of the same name, and the empty weak pointer makes the
        // next Open load it anew.
        page = {entry.attribute("file").value(), {width, height}, reader, {}};
        if (const std::string over = entry.attribute("over").value(); !over.empty())
            page.read =
                std::make_shared<const Read>([reader, over](const std::string& file) -> std::optional<std::string> {
                    // Such a page is stored as a change to another file, so both must be readable;
                    // if either is lost, the whole page counts as lost.
                    const auto first = (*reader)(over), change = (*reader)(file);
                    return first && change ? std::optional(PackedPicture::Over(*first, *change)) : std::nullopt;
                });
    }
    for (const pugi::xml_node entry : document.document_element().children("sprite")) {
        Picture picture;
        const auto [x, y, width, height] = Numbers<4>(entry.attribute("at"));
        picture.corner = {x, y};
        picture.extent = {width, height};
        picture.page = entry.attribute("texture").value();
        Sprite& sprite = picture.description;
        sprite.name = entry.attribute("name").value();
        const auto [across, up] = Numbers<2>(entry.attribute("size"));
        sprite.size = {across, up};
        sprite.trim = InsetsOf(entry.attribute("trim"));
        // The presence of the attribute decides, so a slice of four zeros still counts as sliced.
        sprite.sliced = !entry.attribute("slice").empty();
        sprite.slice = InsetsOf(entry.attribute("slice"));
        sprite.bleed = InsetsOf(entry.attribute("bleed"));
        sprite.tintable = entry.attribute("tint").as_bool();
        if (const auto part = entry.attribute("solid")) {
            // Insets count from the edges, the box from the lower left. A size of 100 by 60 with
            // "10 5 10 15" gives (10, 15) to (90, 55).
            const Insets open = InsetsOf(part);
            sprite.solid = {{open.left, open.bottom}, sprite.size - glm::vec2(open.right, open.top)};
        }
        pictures[sprite.name] = std::move(picture);
    }
}

std::shared_ptr<Texture> Sprites::Open(const std::string& name) {
    Page& page = pages[name];
    if (auto texture = page.texture.lock()) return texture;
    Application& application = Application::Current();
    const Audience audience = application.Service<Audience>();
    // A lost file becomes the same stand-in as a broken one.
    const auto read = [read = page.read, file = page.file] { return read ? (*read)(file).value_or("") : ""; };
    std::shared_ptr<Texture> texture;
    // A live audience gets its texture decoded by the workers. Otherwise the bytes are read here
    // and now, and if nobody watches they stay undecoded, with the size from the index. Empty
    // bytes go to FromFile in either case.
    if (audience.watches && audience.isLive)
        texture = Texture::DecodedBy(application.Service<WorkerPool>(), page.file, read, page.size);
    else if (std::string bytes = read(); audience.watches || bytes.empty())
        texture = Texture::FromFile(page.file, std::move(bytes));
    else
        texture = Texture::Undecoded(std::move(bytes), page.size);
    page.texture = texture;
    application.Service<Inventory>().Note(page.file, texture);
    return texture;
}

SpriteRef Sprites::Find(std::string_view name) {
    if (name.empty()) return nullptr;
    const auto found = pictures.find(name);
    if (found == pictures.end()) {
        // Asked on every call, since its answer isn't kept here; only a name that it doesn't know
        // either is reported.
        if (SpriteRef sprite = more ? more(std::string(name)) : nullptr) return sprite;
        if (reported.emplace(name).second) Log::Error("[Sprites] There is no picture \"{}\"", name);
        return nullptr;
    }
    Picture& picture = found->second;
    if (SpriteRef sprite = picture.shared.lock()) return sprite;
    auto sprite = std::make_shared<Sprite>(picture.description);
    sprite->texture = Open(picture.page);
    const glm::vec2 page = pages[picture.page].size;
    // The index counts down from the top, texture coordinates up from the bottom. On a page 1024
    // high, a picture at 100 and 50 high starts at 1024 - 100 - 50 = 874.
    const glm::vec2 low(picture.corner.x, page.y - picture.corner.y - picture.extent.y);
    sprite->uv = {low / page, (low + picture.extent) / page};
    picture.shared = sprite;
    return sprite;
}

std::vector<std::string> Sprites::Names(std::string_view beginning) const {
    std::vector<std::string> names;
    // The map is sorted, so all names with this beginning lie side by side. They sort as text:
    // "fx/flame/10" comes before "fx/flame/2".
    for (auto picture = pictures.lower_bound(beginning);
         picture != pictures.end() && picture->first.starts_with(beginning); ++picture)
        names.push_back(picture->first);
    return names;
}

bool TextForm<SpriteRef>::Parse(std::string_view text, SpriteRef& sprite) {
    sprite = Application::Current().Service<Sprites>().Find(text);
    // An empty text is valid and means no picture; an unknown name is a failure.
    return sprite || text.empty();
}

}  // namespace engine
