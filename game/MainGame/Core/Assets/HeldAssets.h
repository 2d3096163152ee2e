#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"
#include "assets/Operation.h"

namespace MainGame {
using namespace ReZazerove;

template <class T>
using OnAsset = Delegate<void(AssetPtr<T>)>;

// What one owner has taken from the remote catalog: one load for each key and kind, shared by all who ask, and given
// back with the owner. A failed load is made anew by the next request. After a release nobody hears of a load any more.
class HeldAssets : public Object {
public:
    using OnFailed = std::function<void(const Operation& load)>;
    // Says in the log that a load has failed, once, however many wait for it.
    using Report = std::function<void(const Operation& load, std::string_view typeName)>;

    HeldAssets() = default;
    explicit HeldAssets(Report report) : report(std::move(report)) {}
    ~HeldAssets() override { ReleaseAll(); }

    // The handle stays this one's to release. Not valid for an empty key.
    template <class T>
    AssetHandle<T> Load(const std::string& key) {
        return AssetHandle<T>(Load(AssetTypeOf<T>(), key));
    }
    // Calls one of the two; `onReady` at once if it is there already. The key is not empty.
    template <class T>
    void Get(const std::string& key, OnAsset<T> onReady, OnFailed onFailed = nullptr) {
        Watch(
            Load<T>(key), [onReady](const Operation& load) { onReady(AssetHandle<T>(load).Result()); },
            std::move(onFailed));
    }
    // None unless it has been loaded.
    template <class T>
    AssetPtr<T> Find(std::string_view key) const {
        return AssetHandle<T>(Find(KeyOf<T>(), key)).Result();
    }
    // Loaded or on its way.
    template <class T>
    bool Has(std::string_view key) const {
        return Find(KeyOf<T>(), key).Valid();
    }
    std::vector<std::string> Keys() const;

    void ReleaseIf(const std::function<bool(const Operation& load)>& goes);
    void ReleaseAll();

private:
    struct Held {
        const void* type;
        Operation load;
        bool Counts() const { return load.Valid() && load.Status() != OperationStatus::Failed; }
    };
    Operation Load(const AssetType& type, const std::string& key);
    Operation Find(const void* type, std::string_view key) const;
    void Watch(const Operation& load, std::function<void(const Operation&)> onSucceeded, OnFailed onFailed);

    Report report;
    std::vector<Held> loads;
};

}  // namespace MainGame
