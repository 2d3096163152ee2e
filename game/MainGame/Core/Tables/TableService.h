#pragma once
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "MainGame/Core/Arriving.h"
#include "MainGame/Core/Tables/DataManager.h"
#include "core/Application.h"
#include "core/Event.h"
#include "core/formats/Format.h"

namespace MainGame {

class TableRow;

// Records by a key; those with text keys are found by any kind of text.
template <class Key, class Row>
using RowsBy = std::map<Key, Row, std::less<>>;
template <class Key, class Row, class Wanted>
const Row* FindRow(const RowsBy<Key, Row>& rows, const Wanted& key) {
    const auto found = rows.find(key);
    return found == rows.end() ? nullptr : &found->second;
}

// A place of the town, as several tables list them.
struct SceneRow {
    int32_t sceneId = 0;
    std::string sceneCode, sceneName;
    int32_t energyCost = 0;
    bool isActive = false;
};

// A table can be asked. At the first start on a bad line that is minutes after the login.
struct TableArrivedSignal {};

// What is made of one or more design tables: loaded once, then asked at any time. Before that, queries find nothing.
// The records that it hands out stay for the life of the application. Faults of single rows are logged and stop
// nothing.
class TableService : public IDataConfigParser, public Arriving {
public:
    bool IsLoaded() const { return loaded; }
    bool IsLoading() const { return loading.Running(); }
    Arrival Where() const override;
    void AskFor() override { EnsureLoaded(); }
    // `onDone` hears how it went, at once when it is there already. A failed load is tried again with the next call.
    void EnsureLoaded(Delegate<void(bool)> onDone = {});
    // The same for look-ups that miss the table, however often they do: it is asked for every ten seconds at most.
    void Miss();
    // False when it failed.
    TaskOf<bool> WaitLoaded();
    // Also when it took longer; then it goes on by itself.
    TaskOf<bool> WaitLoaded(double timeoutSeconds);

    // A text of a table in the player's language.
    static std::string LocalizeDisplay(const std::string& raw);

protected:
    struct Setup {
        std::string_view name;                      // of the class, for the log
        std::vector<std::string_view> configNames;  // in the order in which `Apply` gets them
        size_t required = 1;                        // without the first so many there is no `Apply`
        std::string_view subject = "配置";          // what the log says has failed to load
        bool warnsAtTimeout = false;
        bool keepsTranslations = false;  // then `Apply` runs again after each change of language
        bool prefersFile = false;  // a designer's copy in the data folder, below DataConfig/, goes before the catalog
    };
    using Roots = std::vector<pugi::xml_node>;

    explicit TableService(Setup setup);
    ~TableService() override;
    // Makes records of the tables and says whether they are good. A missing table is an empty node. It runs once, so it
    // may add to empty lists; only one that keeps translations has to empty its own first.
    virtual bool Apply(const Roots& roots) = 0;

    // ---- For Apply
    // The rows of a section. A missing one is an error, whose line ends with `consequence`.
    std::vector<TableRow> Section(const pugi::xml_node& root, const char* name,
                                  std::string_view consequence = {}) const;
    void Skip(const TableRow& row, std::string_view which) const;  // "Level 缺失/非正数的关卡行"
    // The later of two rows with one key counts.
    template <class Key, class Row>
    void Keep(RowsBy<Key, Row>& rows, std::string_view column, const Key& key, const Row& row) const {
        if (!rows.insert_or_assign(key, row).second) WarnRepeated(column, key);
    }
    RowsBy<std::string, SceneRow> ReadScenes(const pugi::xml_node& root, const char* section) const;

    // ---- For queries
    // A row that must be there: every miss is an error, which calls it `what`.
    template <class Key, class Row, class Wanted>
    const Row* Demand(const RowsBy<Key, Row>& rows, std::string_view column, const Wanted& key,
                      std::string_view what) const {
        const Row* row = FindRow(rows, key);
        if (!row) ReportMiss(column, key, what);
        return row;
    }

    // ---- Log lines, behind "[Name] "
    void Info(std::string_view text) const;
    void Warn(std::string_view text) const;
    void WarnOnce(std::string_view text) const;
    void Error(std::string_view text) const;

private:
    void RefreshLocalization() override;
    void StartLoad();
    Task Load();
    bool TryLoadFile();
    bool Take(const Roots& found);
    void WarnRepeated(std::string_view column, FormatValue key) const;
    void ReportMiss(std::string_view column, FormatValue key, std::string_view what) const;

    const Setup setup;
    std::unique_ptr<Roots> roots;
    std::unique_ptr<pugi::xml_document> file;
    Event<bool> pendingCallbacks;
    TaskHandle loading;
    bool loaded = false;
    bool isAwaited = false;  // somebody has asked for the running load; else it repeats a failed one
    double missableAt = 0;   // on the real clock
    mutable std::set<std::string, std::less<>> warned;
};

// The one of its class:  co_await RankLevelConfig::Current().WaitLoaded();
template <class Self>
class Table : public TableService {
public:
    static Self& Current() { return Application::Current().Service<Self>(); }

protected:
    using TableService::TableService;
};

}  // namespace MainGame
