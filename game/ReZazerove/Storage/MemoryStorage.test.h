#pragma once
#include <map>
#include <string>

#include "ReZazerove/Storage/DataStorage.h"

namespace ReZazerove {

// Keeps saves in a map of the test's, which outlives it as a disk would.
struct MemoryStorage : IDataStorage {
    std::map<std::string, std::string, std::less<>>& disk;
    explicit MemoryStorage(std::map<std::string, std::string, std::less<>>& disk) : disk(disk) {}
    std::string Load(std::string_view key) override { return disk.contains(key) ? disk.find(key)->second : ""; }
    void Save(std::string_view key, std::string_view value) override { disk[std::string(key)] = value; }
    void Delete(std::string_view key) override { disk.erase(std::string(key)); }
    bool Flush() override { return true; }
    int32_t LoadInt(std::string_view, int32_t value) override { return value; }
    void SaveInt(std::string_view, int32_t) override {}
    bool DeleteAll() override { return true; }
};

}  // namespace ReZazerove
