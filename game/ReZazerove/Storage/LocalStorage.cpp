/*
 * Caches records as JSON text in two maps, filled from the backend on construction and written
 * back whole by a flush. Get turns text into an object on demand and, for player data, keeps that
 * object so that later readers share it; Set takes a new snapshot as text and marks the storage
 * dirty. Text that cannot be read is never simply overwritten: a broken map is renamed on loading,
 * a refused record when something is saved in its place.
 */
#include "ReZazerove/Storage/LocalStorage.h"

#include <stdexcept>

#include "ReZazerove/ServiceContainer.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Json.h"

namespace ReZazerove {

namespace {

constexpr std::string_view PlayerDataKey = "PlayerData", LocalDataKey = "LocalData";

bool OnMainThread(std::string_view operation) {
    if (Application::OnMainThread()) return true;
    Log::Error(
        "[LocalStorage] {} 只能在主线程调用（当前为后台线程）。本框架的本地存储不是线程安全的，请把访问切回主线程。",
        operation);
    return false;
}

// "GameConfig.damaged", or with a number behind it when that is taken: nothing that was put aside is lost.
template <class Taken>
std::string NameAside(std::string_view key, const Taken& taken) {
    // With "GameConfig.damaged" and "GameConfig.damaged2" taken, the loop stops at
    // "GameConfig.damaged3".
    std::string first = std::string(key) + ".damaged", name = first;
    for (int number = 2; taken(name); ++number) name = first + std::to_string(number);
    return name;
}

}  // namespace

ILocalStorage& ILocalStorage::Current() {
    return ServiceContainer::Default().ResolveOrThrow<ILocalStorage>();
}

LocalStorage::LocalStorage(std::unique_ptr<IDataStorage> backend) : storage(std::move(backend)) {
    if (!storage) throw std::invalid_argument("storage");
    if (!OnMainThread("构造")) return;
    Load(PlayerDataKey, playerData);
    Load(LocalDataKey, localData);
}

// Reads into a map of its own first, so that a text which breaks off halfway leaves `values`
// untouched.
void LocalStorage::Load(std::string_view key, Values& values) {
    std::string text = storage->Load(key), error;
    std::map<std::string, std::string> stored;
    if (text.empty()) return;
    if (!ReadJsonText(text, stored, error)) {
        Log::Error("反序列化 {} 失败: {}", key, error);
        // The copy is saved before the original is deleted, and both go out with one flush.
        // Without it the next FlushToDisk would write over the damaged text.
        storage->Save(NameAside(key, [&](const std::string& name) { return !storage->Load(name).empty(); }), text);
        storage->Delete(key);
        storage->Flush();
        return;
    }
    for (auto& [name, value] : stored) values[name].text = std::move(value);
}

// The key must be present. Inserting into a std::map leaves `damaged` valid, so it can still be
// moved from and erased afterwards.
void LocalStorage::PutAside(Values& values, std::string_view key) {
    auto damaged = values.find(key);
    values[NameAside(key, [&](const std::string& name) { return values.contains(name); })].text =
        std::move(damaged->second.text);
    values.erase(damaged);
    isDirty = true;
}

std::shared_ptr<void> LocalStorage::Get(std::string_view key, const DataType& type, std::shared_ptr<void> defaultValue,
                                        StorageSpace space) {
    if (!OnMainThread("GetData")) return defaultValue;
    auto& values = In(space);
    if (auto known = values.find(key); known != values.end()) {
        Value& value = known->second;
        // This also answers for a null saved in this run: the type matches and the object is null.
        if (value.type == type.value.key) return value.object;
        if (value.object) Log::Warning("类型不匹配: 无法将缓存对象转换为 {}", type.name);

        std::string error;
        // Another type is read from the saved text, so changes made to the live object but not
        // saved are not in it.
        auto json = ParseJson(value.text, error);
        // A saved null is a value: it wins over the caller's default.
        if (json && !json->HasValue()) return nullptr;
        auto object = type.make();
        if (json && ReadJson(*json, type.value, object.get(), error, JsonNames::Exact)) {
            // The newest reader's object becomes the shared one. Whoever holds the earlier object
            // keeps it, but later readers no longer see its changes.
            if (space == StorageSpace::PlayerData) value.object = object, value.type = type.value.key;
            value.wasRead = true;
            return object;
        }
        Log::Error("反序列化Key: {} 对应的数据失败: {}", key, error);
        value.wasRefused = true;  // it stays: perhaps the reader is wrong, not the record
        return defaultValue ? defaultValue : type.make();
    }
    if (!defaultValue) defaultValue = type.make();
    // Storing the default makes the storage dirty, and in player data the next reader gets this
    // same object.
    Set(key, type, defaultValue, space);
    return defaultValue;
}

void LocalStorage::Set(std::string_view key, const DataType& type, std::shared_ptr<void> value, StorageSpace space) {
    if (!OnMainThread("SaveToMemory")) return;
    std::string text = value ? WriteJson(type.value, value.get()).Print() : "null";
    Values& values = In(space);
    // Put aside only if no type could read it in this run. A record refused as a number but then
    // read as settings is sound and is simply replaced.
    if (auto old = values.find(key); old != values.end() && old->second.wasRefused && !old->second.wasRead)
        PutAside(values, key);
    auto& stored = values[std::string(key)];
    // Assigning a whole new Value also resets wasRefused and drops the old object and type.
    stored = {.text = std::move(text), .wasRead = true};
    if (space == StorageSpace::PlayerData) stored.object = std::move(value), stored.type = type.value.key;
    isDirty = true;
}

bool LocalStorage::FlushToDisk() {
    if (!OnMainThread("FlushToDisk")) return false;
    // Nothing was loaded or set, so there is nothing to write and the backend is left alone.
    if (playerData.empty() && localData.empty()) return true;
    for (StorageSpace space : {StorageSpace::PlayerData, StorageSpace::LocalData}) {
        Json::Object texts;
        // Each text goes in as a string, not as nested JSON, so one unreadable record does not
        // spoil the others.
        for (const auto& [key, value] : In(space)) texts.emplace_back(key, value.text);
        storage->Save(space == StorageSpace::PlayerData ? PlayerDataKey : LocalDataKey, Json(std::move(texts)).Print());
    }
    // A failed write leaves the mark, so that the next chance is taken.
    if (!storage->Flush()) return false;
    isDirty = false;
    return true;
}

int32_t LocalStorage::GetInt(std::string_view key, int32_t defaultValue) {
    return OnMainThread("GetInt") ? storage->LoadInt(key, defaultValue) : defaultValue;
}

// Goes straight to the backend and flushes at once, without touching isDirty. Flags share the
// backend's names with "PlayerData" and "LocalData" and so need others.
bool LocalStorage::SetInt(std::string_view key, int32_t value) {
    if (!OnMainThread("SetInt")) return false;
    storage->SaveInt(key, value);
    return storage->Flush();
}

bool LocalStorage::DeleteKey(std::string_view key) {
    if (!OnMainThread("DeleteKey")) return false;
    storage->Delete(key);
    return storage->Flush();
}

}  // namespace ReZazerove
