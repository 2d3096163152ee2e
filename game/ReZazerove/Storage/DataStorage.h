#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"

namespace engine {
class Preferences;
}

namespace ReZazerove {

class ILocalStorage;

// Where local storage keeps its texts and integers between runs.
class IDataStorage {
public:
    virtual ~IDataStorage() = default;
    virtual std::string Load(std::string_view key) = 0;  // empty when there is none
    virtual void Save(std::string_view key, std::string_view value) = 0;
    virtual void Delete(std::string_view key) = 0;
    // True when everything saved so far would survive a crash.
    virtual bool Flush() = 0;
    virtual int32_t LoadInt(std::string_view key, int32_t defaultValue) = 0;
    virtual void SaveInt(std::string_view key, int32_t value) = 0;
    virtual bool DeleteAll() = 0;
};

class IDataStorageFactory {
public:
    virtual ~IDataStorageFactory() = default;
    virtual std::string Id() const = 0;
    virtual std::unique_ptr<IDataStorage> Create() = 0;
};

// The kinds of storage that the composition root knows, by id.
class DataStorageRegistry {
public:
    // Replaces a factory of the same id.
    static void Register(std::shared_ptr<IDataStorageFactory> factory);
    // Throws for an id that nobody registered.
    static std::shared_ptr<ILocalStorage> Create(std::string_view backendId);
    static std::vector<std::string> RegisteredIds();
    static std::string DescribeRegisteredIds();

private:
    std::map<std::string, std::shared_ptr<IDataStorageFactory>, std::less<>> factories;
};

// The engine's preferences as a backend.
class PreferenceStorage final : public IDataStorage {
public:
    explicit PreferenceStorage(Preferences& preferences) : preferences(preferences) {}
    std::string Load(std::string_view key) override;
    void Save(std::string_view key, std::string_view value) override;
    void Delete(std::string_view key) override;
    bool Flush() override;
    int32_t LoadInt(std::string_view key, int32_t defaultValue) override;
    void SaveInt(std::string_view key, int32_t value) override;
    bool DeleteAll() override;

private:
    Preferences& preferences;
};

class PreferenceStorageFactory final : public IDataStorageFactory {
public:
    static constexpr std::string_view BackendId = "preferences";
    explicit PreferenceStorageFactory(Preferences& preferences) : preferences(preferences) {}
    std::string Id() const override { return std::string(BackendId); }
    std::unique_ptr<IDataStorage> Create() override { return std::make_unique<PreferenceStorage>(preferences); }

private:
    Preferences& preferences;
};

}  // namespace ReZazerove
