/*
 * Turns the entries of an XML index into assets, each made on demand. The constructor only lists
 * names, kinds and files; Find looks for a living asset of the wanted type and otherwise has Make
 * read or open the file. What it hands out keeps the shelf alive, while the shelf itself remembers
 * assets only weakly, so the two do not hold each other forever. Because of that the shelf must
 * itself be owned by a shared_ptr before Find is called.
 */
#include "assets/Shelf.h"

#include <pugixml.hpp>
#include <sstream>
#include <stdexcept>

#include "assets/ContentNames.h"
#include "audio/AudioClip.h"
#include "core/Application.h"
#include "core/Inventory.h"
#include "core/WorkerPool.h"
#include "core/reflection/Template.h"
#include "ui/Audience.h"
#include "video/VideoClip.h"

namespace engine {
namespace {

constexpr int BuiltChannels = 2;

// Read by whoever opens it, which need not be the main thread.
MediaSource Source(const std::string& name, const Shelf::Read& read, const std::string& file) {
    // The reader and file name are copied, so the source does not depend on the entry. A missing
    // file shows only when the source is opened.
    return {.address = name, .read = [read, file]() -> MediaSource::Bytes {
                const auto bytes = read(file);
                if (!bytes) throw std::runtime_error("The file \"" + file + "\" is missing");
                return std::make_shared<const std::vector<unsigned char>>(bytes->begin(), bytes->end());
            }};
}

}  // namespace

Shelf::Shelf(const std::string& index, Read reader, Sprites* pictures)
    : read(std::move(reader)), sprites(pictures ? *pictures : own) {
    pugi::xml_document document;
    if (const auto result = document.load_buffer(index.data(), index.size()); !result)
        throw std::runtime_error(std::string("The index is no XML: ") + result.description());
    for (const pugi::xml_node entry : document.document_element().children()) {
        Entry made{entry.name(), entry.attribute("file").value(), entry.attribute("seconds").as_double()};
        if (made.seconds > 0) std::istringstream(entry.attribute("size").value()) >> made.size.x >> made.size.y;
        // One name may stand for several kinds, such as a sound and a text, hence a multimap; Look
        // tells them apart.
        entries.emplace(entry.attribute("name").value(), std::move(made));
    }
    if (!pictures) own.AddPackage(index, read);
}

bool Shelf::Has(std::string_view name) const {
    return entries.contains(name);
}

std::vector<std::string> Shelf::Names(std::string_view kind) const {
    std::vector<std::string> names;
    for (const auto& [name, entry] : entries)
        if (entry.kind == kind) names.push_back(name);
    return names;
}

const Shelf::Entry* Shelf::Look(std::string_view kind, const std::string& name) const {
    // Entries of equal name keep the order of the index, so the first of the wanted kind wins.
    for (auto [entry, end] = entries.equal_range(name); entry != end; ++entry)
        if (entry->second.kind == kind) return &entry->second;
    return nullptr;
}

std::string Shelf::Text(const Entry& entry) const {
    auto text = read(entry.file);
    if (!text) throw std::runtime_error("The file \"" + entry.file + "\" is missing");
    return std::move(*text);
}

std::shared_ptr<void> Shelf::Find(const AssetType& type, std::string_view name) {
    // The type is part of the key: one name asked for as Sprite and as Texture gives two separate
    // entries.
    std::pair key(type.key, std::string(name));
    auto& known = shared[key];
    if (auto asset = known.lock()) return asset;
    const auto asset = Make(type, key.second);
    if (!asset) {
        // The lookup above has already added an empty entry, which would otherwise stay for each
        // name that was not found.
        shared.erase(key);
        return nullptr;
    }
    struct Kept {
        std::shared_ptr<Shelf> shelf;
        std::shared_ptr<void> asset;
    };
    // Points to the asset but owns the pair. When the last user lets go, the asset is destroyed
    // before the shelf reference, as members go in reverse order, so an AnyAsset never outlives
    // the shelf it refers to.
    std::shared_ptr<void> kept(std::make_shared<Kept>(shared_from_this(), asset), asset.get());
    shared[key] = kept;
    Application::Current().Service<Inventory>().Note(key.second, kept);
    return kept;
}

std::shared_ptr<void> Shelf::Make(const AssetType& type, const std::string& name) {
    if (type.key == KeyOf<AnyAsset>()) return Has(name) ? std::make_shared<AnyAsset>(*this, name) : nullptr;
    if (type.key == KeyOf<Sprite>()) {
        return sprites.Has(name) ? std::const_pointer_cast<Sprite>(sprites.Find(name)) : nullptr;
    }
    if (type.key == KeyOf<Texture>()) return sprites.Has(name) ? sprites.Find(name)->texture : nullptr;
    if (type.record) {
        const Entry* entry = Look("data", name);
        return entry ? MakeData(type, *entry) : nullptr;
    }
    if (type.key == KeyOf<std::string>()) {
        const Entry* entry = Look("text", name);
        return entry ? std::make_shared<std::string>(Text(*entry)) : nullptr;
    }
    Application& application = Application::Current();
    const auto comesLater = [&](const Entry& entry) {
        // Only a live audience gets a clip before its file is read, and only if the index gives a
        // length; otherwise the file is loaded at once and a broken one throws here.
        return entry.seconds > 0 && application.Service<Audience>().isLive;
    };
    if (type.key == KeyOf<AudioClip>()) {
        const Entry* entry = Look("sound", name);
        if (!entry) return nullptr;
        const MediaSource source = Source(name, read, entry->file);
        // Live without watching, the sound is streamed; with watching, the worker pool decodes it.
        if (comesLater(*entry) && !application.Service<Audience>().watches)
            return std::const_pointer_cast<AudioClip>(AudioClip::Streamed(source, name, entry->seconds, BuiltChannels));
        return std::const_pointer_cast<AudioClip>(
            comesLater(*entry)
                ? AudioClip::DecodedBy(application.Service<WorkerPool>(), source, name, entry->seconds, BuiltChannels)
                : AudioClip::Load(source, name));
    }
    if (type.key == KeyOf<VideoClip>()) {
        const Entry* entry = Look("video", name);
        if (!entry) return nullptr;
        const MediaSource source = Source(name, read, entry->file);
        return comesLater(*entry) ? std::make_shared<VideoClip>(name, source, entry->size, entry->seconds)
                                  : std::const_pointer_cast<VideoClip>(VideoClip::Load(source, name));
    }
    if (type.key == KeyOf<Template>()) {
        const Entry* entry = Look("screen", name);
        auto& templates = application.Service<Templates>();
        return entry ? std::const_pointer_cast<Template>(
                           templates.Parse(Text(*entry), entry->file, ModuleOf(entry->file)))
                     : nullptr;
    }
    return nullptr;
}

std::shared_ptr<void> Shelf::MakeData(const AssetType& type, const Entry& entry) {
    const std::string text = Text(entry);
    // Another root means that the data is of another class, which counts as not found and not as
    // an error.
    if (RootName(text) != type.record->name) return nullptr;
    auto asset = type.make();
    ReadData(text, entry.file, *type.record, asset.get());
    // Runs only once all fields are read, so the hook sees the finished object.
    if (type.loaded) type.loaded(asset.get());
    return asset;
}

}  // namespace engine
