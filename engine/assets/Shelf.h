#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "assets/AssetType.h"
#include "ui/Sprites.h"

namespace engine {

// The assets that an index lists: those of the package, or of one downloaded bundle. Each is made when it is first
// asked for and shared by all who ask while somebody still has it. An asset keeps its shelf, so a bundle stays as long
// as anything from it is in use.
class Shelf : public std::enable_shared_from_this<Shelf> {
public:
    using Read = std::function<std::optional<std::string>(const std::string& file)>;
    // `pictures` already knows the index's sprites, or none: then the shelf takes them in itself.
    Shelf(const std::string& index, Read read, Sprites* pictures = nullptr);

    // None when there is no such asset, or it is of another kind; what is broken is thrown as a std::exception.
    template <class T>
    AssetPtr<T> Find(std::string_view name) {
        return std::static_pointer_cast<typename AssetPtr<T>::element_type>(Find(AssetTypeOf<T>(), name));
    }
    std::shared_ptr<void> Find(const AssetType& type, std::string_view name);
    bool Has(std::string_view name) const;
    std::vector<std::string> Names(std::string_view kind) const;
    // These stay open as long as this one, which names assets of theirs.
    void Hold(std::vector<std::shared_ptr<Shelf>> others) { held = std::move(others); }

private:
    struct Entry {
        std::string kind, file;
        double seconds = 0;  // of a sound or a film, so that no frame has to wait for the file; 0: unknown
        glm::ivec2 size{0};  // of a film
    };
    std::shared_ptr<void> Make(const AssetType& type, const std::string& name);
    std::shared_ptr<void> MakeData(const AssetType& type, const Entry& entry);
    const Entry* Look(std::string_view kind, const std::string& name) const;
    std::string Text(const Entry& entry) const;

    Read read;
    Sprites own;
    Sprites& sprites;
    std::multimap<std::string, Entry, std::less<>> entries;
    std::map<std::pair<const void*, std::string>, std::weak_ptr<void>> shared;
    std::vector<std::shared_ptr<Shelf>> held;
};

// An asset of whatever kind its name stands for.
class AnyAsset {
public:
    AnyAsset(Shelf& shelf, std::string name) : shelf(shelf), name(std::move(name)) {}
    // None if it is of another kind.
    template <class T>
    AssetPtr<T> As() const {
        return shelf.Find<T>(name);
    }

private:
    Shelf& shelf;  // lives as long as its assets
    std::string name;
};

}  // namespace engine
