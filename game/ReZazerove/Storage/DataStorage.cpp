/*
 * Maps ids to factories and builds a LocalStorage over the backend that the chosen factory makes;
 * the registry itself is a service of the current application. The second half passes the calls of
 * a backend straight on to the preferences, where changes wait for Flush, except that DeleteAll
 * saves at once.
 */
#include "ReZazerove/Storage/DataStorage.h"

#include <stdexcept>

#include "ReZazerove/Storage/LocalStorage.h"
#include "core/Application.h"
#include "storage/Preferences.h"

namespace ReZazerove {

void DataStorageRegistry::Register(std::shared_ptr<IDataStorageFactory> factory) {
    if (!factory) throw std::invalid_argument("factory");
    // The id is read before the factory is moved into the map.
    std::string id = factory->Id();
    if (id.empty()) throw std::invalid_argument("factory: Id 不能为空");
    Application::Current().Service<DataStorageRegistry>().factories[id] = std::move(factory);
}

// Each call makes a new backend and a new LocalStorage with a cache of its own, so two results for
// one id do not share live objects. Callers should keep the one they got.
std::shared_ptr<ILocalStorage> DataStorageRegistry::Create(std::string_view backendId) {
    if (backendId.empty()) throw std::invalid_argument("存储后端 id 不能为空");
    auto& factories = Application::Current().Service<DataStorageRegistry>().factories;
    auto factory = factories.find(backendId);
    std::string name = "存储后端 '" + std::string(backendId) + "' ";
    if (factory == factories.end())
        throw std::logic_error(name + "未注册。已注册：[" + DescribeRegisteredIds() +
                               "]。请在 GameBootstrap 创建阶段调用 DataStorageRegistry.Register 注册对应的 Factory。");
    auto backend = factory->second->Create();
    // Checked here so that the message can name the backend; LocalStorage would refuse the null
    // too, but without the id.
    if (!backend) throw std::logic_error(name + "的 Factory.Create() 返回 null。");
    return std::make_shared<LocalStorage>(std::move(backend));
}

std::vector<std::string> DataStorageRegistry::RegisteredIds() {
    std::vector<std::string> ids;
    // The map is sorted, so the ids come in alphabetical order and not in that of their
    // registration.
    for (const auto& [id, factory] : Application::Current().Service<DataStorageRegistry>().factories) ids.push_back(id);
    return ids;
}

std::string DataStorageRegistry::DescribeRegisteredIds() {
    std::string ids;
    for (const std::string& id : RegisteredIds()) ids += (ids.empty() ? "" : ", ") + id;
    return ids.empty() ? "无" : ids;
}

std::string PreferenceStorage::Load(std::string_view key) {
    return preferences.Text(key);
}
void PreferenceStorage::Save(std::string_view key, std::string_view value) {
    preferences.Set(key, value);
}
void PreferenceStorage::Delete(std::string_view key) {
    preferences.Delete(key);
}
bool PreferenceStorage::Flush() {
    return preferences.Save();
}
int32_t PreferenceStorage::LoadInt(std::string_view key, int32_t defaultValue) {
    return preferences.Integer(key, defaultValue);
}
void PreferenceStorage::SaveInt(std::string_view key, int32_t value) {
    preferences.Set(key, value);
}
bool PreferenceStorage::DeleteAll() {
    // Empties the whole of the preferences, including entries that were not written through this
    // backend.
    preferences.DeleteAll();
    return preferences.Save();
}

}  // namespace ReZazerove
