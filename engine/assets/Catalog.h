#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "assets/Operation.h"
#include "assets/Shelf.h"
#include "core/Ref.h"

namespace engine {

class Files;

// One download, for those who watch. They may keep it: it stays after the catalog has forgotten it.
struct CatalogRequest {
    std::string url;  // may be replaced while the request is announced
    bool done = false;
    int status = 0;  // of HTTP; 0 without an answer
    uint64_t bytes = 0;
    std::string result = "InProgress";  // then the name of its HttpOutcome
    std::string error;
};

// Assets that are downloaded when they are first wanted: Application::Current().Service<Catalog>().
//
// The catalog lists bundles, files of assets that come and go together, with their hashes. A bundle is looked for among
// the open ones, then on the device, and only then downloaded; it is kept on the device under its name, which carries
// its hash, never under its address. A bundle that a new catalog replaces stays until its successor has come, and
// serves for it while that does not come. Whoever loads an asset gets a handle of its own. The asset is there once, and
// goes with the last handle and the last user. What the catalog does not list is looked for in the package.
class Catalog : public Object {
public:
    Catalog();
    ~Catalog() override;

    // `packaged` is the catalog that came with the game.
    void Open(std::string packaged);
    // Where downloads are kept; without it they are made anew in every run.
    void KeepIn(std::shared_ptr<Files> files);

    // ---- Hooks, on the main thread
    // Runs to its end before each download, also before a repeated one: addresses may have to be renewed.
    std::function<Task()> prepareDownload;
    // The address of a file before it is downloaded, catalog files included → the one to use.
    std::function<std::string(const std::string& location)> transformLocation;
    // A request before it is sent. A repeated download is announced again.
    std::function<void(const std::shared_ptr<CatalogRequest>& request)> announceRequest;

    // ---- The catalog itself
    Operation Initialise();                                   // takes the newest catalog that the device has
    AssetHandle<std::vector<std::string>> CheckForUpdates();  // the names of catalogs that are out of date
    Operation UpdateCatalogs(const std::vector<std::string>& names);

    // ---- Assets
    // Bytes that are still to be downloaded for a key with all that it needs; 0 when everything is on the device.
    AssetHandle<uint64_t> DownloadSize(const std::string& key);
    // Brings everything for a key onto the device.
    Operation DownloadDependencies(const std::string& key);
    // Fails with an error that begins with "InvalidKey" for an empty or unknown key.
    template <class T>
    AssetHandle<T> Load(const std::string& key) {
        return AssetHandle<T>(Load(AssetTypeOf<T>(), key));
    }
    template <class T>
    AssetHandle<T> Load(const AssetReference<T>& reference) {
        return Load<T>(reference.key);
    }
    Operation Load(const AssetType& type, const std::string& key);
    // Builds a screen part below `parent`, at its origin. Fails if the parent has gone meanwhile.
    InstanceHandle Instantiate(const std::string& key, Node& parent);

    // An asset of a bundle that is in use, at once; content names its neighbours so.
    template <class T>
    AssetPtr<T> FindOpen(std::string_view name) {
        return std::static_pointer_cast<typename AssetPtr<T>::element_type>(FindOpen(AssetTypeOf<T>(), name));
    }

    // ---- For the tour and for tests
    std::map<std::string, int> Loads() const;      // handles that are held, by key
    std::vector<std::string> OpenBundles() const;  // in use, by name

private:
    struct Bundle;
    struct List;
    struct Opening;
    struct Answer {
        std::shared_ptr<const std::string> bytes;  // none after a failure
        std::string error;
    };
    using StateRef = std::shared_ptr<Operation::State>;
    using Shelves = std::vector<std::shared_ptr<Shelf>>;

    template <class Result>
    static void Succeed(const StateRef& state, Result result);
    static void Fail(const StateRef& state, std::string error);
    StateRef Register(const std::string& key);
    Operation Start(const StateRef& state, Task work);
    std::shared_ptr<void> FindOpen(const AssetType& type, std::string_view name);

    Task RunInitialise(StateRef state);
    Task RunCheck(StateRef state);
    Task RunUpdate(StateRef state);
    Task RunSize(StateRef state);
    Task RunDependencies(StateRef state);
    Task RunLoad(StateRef state, AssetType type);
    Task RunInstance(StateRef state, Ref<Node> parent);
    // The asset, with its bundle and those that it needs open. Throws what went wrong.
    TaskOf<std::shared_ptr<void>> Take(StateRef state, AssetType type);
    // All bundles for the state's key, its own first; none for what is packaged. Throws what went wrong.
    TaskOf<Shelves> Gather(StateRef state);

    std::shared_ptr<Opening> OpenBundle(std::shared_ptr<const List> from, const Bundle& bundle);
    Task RunOpening(std::shared_ptr<Opening> opening);
    // The bundle's own bytes, from the device or the network.
    Task Fetch(std::shared_ptr<Opening> opening, std::shared_ptr<Answer> own);
    TaskOf<std::shared_ptr<const std::string>> ReadKept(const Bundle& bundle);  // none when it is missing or damaged
    // Tries again after what may pass: a cut or a damaged answer, a server in trouble.
    TaskOf<Answer> Download(std::string file, std::string hash, uint64_t size, std::shared_ptr<Opening> watched);
    bool OnDevice(const Bundle& bundle) const;  // or open
    bool IsKept(const Bundle& bundle) const;
    std::unique_ptr<const Bundle> Replaced(const Bundle& bundle) const;  // an older one of that name on the device
    std::string KeptCatalog() const;
    void Use(std::shared_ptr<const List> newList);

    std::shared_ptr<const List> packaged, list;
    std::string newest;  // hash of the catalog that the last check has seen
    std::shared_ptr<Files> files;
    std::map<std::string, std::weak_ptr<Shelf>> shelves;       // open bundles, by file
    std::map<std::string, std::shared_ptr<Opening>> openings;  // by file
    std::vector<std::weak_ptr<Operation::State>> states;
};

}  // namespace engine
