#pragma once
#include <memory>
#include <string_view>

#include "assets/Shelf.h"

namespace engine {

class Application;

// What came with the game: Application::Current().Service<Assets>().
//
//     auto track = assets.Load<BgmTrack>("Audio/Town");          content/data/Audio/Town.xml
//     auto click = assets.Load<AudioClip>("clickUI");             content/sounds/clickUI.xml, as the build has made it
//     auto terms = assets.Load<std::string>("texts/terms");       content/texts/terms.xml
//
// Names are looked up in the package's index and never become paths, so they may come from anywhere.
class Assets {
public:
    using Read = Shelf::Read;
    // Takes in the package that `read` reads, once its interface has started. From then on screens, sounds and films
    // that content names are found here, or in an open bundle of the remote catalog.
    void Open(Application& application, Read read);

    // None when it is missing, broken or of another kind, with one line in the log for each name.
    template <class T>
    AssetPtr<T> Load(std::string_view name) {
        return std::static_pointer_cast<typename AssetPtr<T>::element_type>(Load(AssetTypeOf<T>(), name));
    }
    std::shared_ptr<void> Load(const AssetType& type, std::string_view name);
    bool Has(std::string_view name) const { return shelf && shelf->Has(name); }
    const std::shared_ptr<Shelf>& Package() const { return shelf; }

    // Builds every packaged screen and scene once, out of sight, and returns what its classes do not know, each as
    // "screens/Login.xml:12: …". The game's own classes must have been made known before.
    std::vector<std::string> Check() const;

private:
    std::shared_ptr<Shelf> shelf;
    std::set<std::string, std::less<>> reported;
};

}  // namespace engine
