#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "ReZazerove/Storage/DataStorage.h"
#include "core/reflection/Reflect.h"

namespace ReZazerove {

// Two name spaces: the same key in both names two values.
enum class StorageSpace : uint8_t {
    PlayerData,  // everybody who asks for a key shares one live object
    LocalData,   // every read makes a new object
};

// Small records that the phone keeps between runs: settings, the language, flags. Main thread only: other threads are
// refused with a log line and get the default.
//
//     auto config = storage.GetData<GameConfig>("GameConfig");
//     config->isMusicOn = false;
//     storage.SaveData("GameConfig", config);
class ILocalStorage : public Object {
public:
    static ILocalStorage& Current();  // that of the default container; throws while it has none

    // Something has changed since the last successful flush.
    virtual bool IsDirty() const = 0;

    // A missing value is set to the default, or to a new T without one. None where none was saved, or off the main
    // thread.
    template <class T>
    std::shared_ptr<T> GetData(std::string_view key, std::shared_ptr<T> defaultValue = nullptr,
                               StorageSpace space = StorageSpace::PlayerData) {
        return std::static_pointer_cast<T>(Get(key, DataType::Of<T>(), std::move(defaultValue), space));
    }
    template <class T>
    std::shared_ptr<T> GetLocalData(std::string_view key) {
        return GetData<T>(key, nullptr, StorageSpace::LocalData);
    }

    // Keeps the value as it is now. It reaches the disk with the next flush.
    template <class T>
    void SaveToMemory(std::string_view key, std::shared_ptr<T> value, StorageSpace space = StorageSpace::PlayerData) {
        Set(key, DataType::Of<T>(), std::move(value), space);
    }
    // The same, and at once on the disk. False when that failed; the value is then tried again with the next flush.
    template <class T>
    bool SaveData(std::string_view key, std::shared_ptr<T> value, StorageSpace space = StorageSpace::PlayerData) {
        SaveToMemory(key, std::move(value), space);
        return FlushToDisk();
    }
    virtual bool FlushToDisk() = 0;

    // Flags beside the two name spaces; true when they have reached the disk.
    virtual int32_t GetInt(std::string_view key, int32_t defaultValue = 0) = 0;
    virtual bool SetInt(std::string_view key, int32_t value) = 0;
    virtual bool DeleteKey(std::string_view key) = 0;

protected:
    // What the untyped half needs to know of a T.
    struct DataType {
        const ValueType& value;
        std::string_view name;
        std::shared_ptr<void> (*make)();
        template <class T>
        static DataType Of() {
            return {TypeOf<T>(), FullNameOf<T>(), []() -> std::shared_ptr<void> { return std::make_shared<T>(); }};
        }
    };
    virtual std::shared_ptr<void> Get(std::string_view key, const DataType& type, std::shared_ptr<void> defaultValue,
                                      StorageSpace space) = 0;
    virtual void Set(std::string_view key, const DataType& type, std::shared_ptr<void> value, StorageSpace space) = 0;
};

// Holds every value as JSON text, so that a flush is two writes: the backend's "PlayerData" and "LocalData" are JSON
// objects whose members are such texts. What cannot be read is reported and counts as missing; before something takes
// its place it is kept under its name with ".damaged" behind it.
class LocalStorage final : public ILocalStorage {
public:
    explicit LocalStorage(std::unique_ptr<IDataStorage> storage);

    bool IsDirty() const override { return isDirty; }
    bool FlushToDisk() override;
    int32_t GetInt(std::string_view key, int32_t defaultValue) override;
    bool SetInt(std::string_view key, int32_t value) override;
    bool DeleteKey(std::string_view key) override;

private:
    struct Value {
        std::string text;
        std::shared_ptr<void> object;  // player data only: what the last reader or writer holds
        const void* type = nullptr;
        bool wasRead = false, wasRefused = false;  // as some type, in this run
    };
    using Values = std::map<std::string, Value, std::less<>>;

    std::shared_ptr<void> Get(std::string_view key, const DataType& type, std::shared_ptr<void> defaultValue,
                              StorageSpace space) override;
    void Set(std::string_view key, const DataType& type, std::shared_ptr<void> value, StorageSpace space) override;
    Values& In(StorageSpace space) { return space == StorageSpace::PlayerData ? playerData : localData; }
    void Load(std::string_view key, Values& values);
    void PutAside(Values& values, std::string_view key);

    std::unique_ptr<IDataStorage> storage;
    Values playerData, localData;
    bool isDirty = false;
};

}  // namespace ReZazerove
