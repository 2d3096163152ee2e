/*
 * Loads XML tables by name from the catalog and shares each parsed document among those who ask.
 * Begin finds the entry of a name and starts its load if need be, Fetch puts the document into
 * that entry, and LoadConfigAsync waits and then reads it from there. The language part looks up
 * translations by the Chinese text and has the registered parsers renew what they hold.
 */
#include "MainGame/Core/Tables/DataManager.h"

#include <algorithm>
#include <pugixml.hpp>

#include "assets/Catalog.h"
#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Unicode.h"

namespace MainGame {

static constexpr const char* AddressFolder = "Assets/DataConfig/";
static constexpr double LongestLoad = 30;  // seconds; then it counts as failed

DataManager& DataManager::GetInstance() {
    return Application::Current().Service<DataManager>();
}

TaskOf<pugi::xml_node> DataManager::LoadConfigAsync(std::string_view configName) {
    if (configName.empty()) co_return pugi::xml_node();
    const Table& table = Begin(configName);
    if (!table.document) co_await table.loading;
    // A load can end without a document, hence the second check. The node is a mere handle into
    // the document, which the entry keeps alive.
    co_return table.document ? table.document->document_element() : pugi::xml_node();
}

void DataManager::Preload(std::string_view configName) {
    Begin(configName);
}

DataManager::Table& DataManager::Begin(std::string_view configName) {
    const std::string name(configName);
    Table& table = tables[name];  // it stays where it is
    // A failed load leaves neither a document nor a running task, so the next request starts a new
    // one here.
    if (!table.document && !table.loading.Running()) table.loading = Application::Current().Start(Fetch(name));
    return table;
}

// Takes the name by value, because the coroutine uses it after a wait, when a caller's view may be
// gone.
Task DataManager::Fetch(std::string configName) {
    const std::string address = AddressFolder + configName;
    auto handle = Application::Current().Service<Catalog>().Load<std::string>(address);
    co_await Until([&] { return handle.Done(); }, LongestLoad);
    const auto text = handle.Result();
    if (!text) {
        Log::Error("加载配置文件失败 = {}\nstatus={} {}", address, EnumName(handle.Status()), handle.Error());
    } else {
        auto document = std::make_shared<pugi::xml_document>();
        const auto parsed = document->load_buffer(text->data(), text->size());
        if (parsed && document->document_element())
            tables[configName].document = std::move(document);
        else
            Log::Error("解析配置文件失败 = {}\n{}", configName, parsed.description());
    }
    // load_buffer has parsed a copy of the text, so the document does not need the handle.
    handle.Release();
}

// ---- Languages

bool DataManager::ContainsChinese(std::string_view value) {
    const Characters all(value);
    return std::any_of(all.begin(), all.end(), [](char32_t c) {
        // Ideographs count, punctuation does not: "3级" is Chinese for its U+7EA7, while "3。" with
        // U+3002 is not.
        return (c >= 0x3400 && c <= 0x4DBF) || (c >= 0x4E00 && c <= 0x9FFF) || (c >= 0xF900 && c <= 0xFAFF);
    });
}

std::string DataManager::LocalizeDisplay(const std::string& raw) const {
    if (!localizationModule || !ContainsChinese(raw)) return raw;
    // The lookup ignores blanks at the ends, but without a translation raw comes back with them.
    const std::string_view key = Trim(raw);
    const std::string text = localizationModule->GetText(key);
    return text.empty() || text == key ? raw : text;
}

void DataManager::RegisterLocalizationParser(IDataConfigParser& parser) {
    const Ref<IDataConfigParser> entry(&parser);
    if (std::find(localizationParsers.begin(), localizationParsers.end(), entry) == localizationParsers.end())
        localizationParsers.push_back(entry);
}

void DataManager::RefreshLocalizationData() {
    // Loops over a copy, so that a parser may register another one while it refreshes. A
    // std::exception from one is logged and the rest still get their turn.
    const auto parsers = localizationParsers;
    for (const auto& parser : parsers) {
        try {
            if (parser) parser->RefreshLocalization();
        } catch (const std::exception& error) {
            Log::Error("[DataManager] 配置解析器刷新失败: {}", error.what());
        }
    }
}

}  // namespace MainGame
