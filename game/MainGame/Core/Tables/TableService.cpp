/*
 * Loads the tables named in a service's setup, passes their root nodes to the derived Apply and
 * tells those who asked how it went. Requests come through EnsureLoaded, Miss and WaitLoaded;
 * unless a file in the data folder serves at once, they meet in StartLoad, which lets one load run
 * at a time. Load hands its finds to Take, then settles the shared state in a fixed order before
 * it calls anybody.
 */
#include "MainGame/Core/Tables/TableService.h"

#include "MainGame/Core/Refetches.h"
#include "MainGame/Core/Tables/TableRow.h"
#include "ReZazerove/SignalBus.h"
#include "ServerConnection/Session/Installation.h"
#include "core/Log.h"
#include "core/Now.h"

namespace MainGame {

static constexpr double SecondsBetweenMisses = 10;

TableService::TableService(Setup setup) : setup(std::move(setup)) {}
TableService::~TableService() = default;

std::string TableService::LocalizeDisplay(const std::string& raw) {
    return DataManager::GetInstance().LocalizeDisplay(raw);
}

// ---- Loading

void TableService::EnsureLoaded(Delegate<void(bool)> onDone) {
    if (loaded) return onDone(true);
    if (onDone) pendingCallbacks.Add(std::move(onDone));
    isAwaited = true;
    // A good file answers the callbacks inside this call. After a missing or bad one they stay
    // queued for the load below.
    if (setup.prefersFile && !loading.Running() && (loaded = TryLoadFile()))
        return std::exchange(pendingCallbacks, {})(true);
    StartLoad();
}

void TableService::StartLoad() {
    if (loaded || loading.Running()) return arrivalChanged();
    // Tables that are at hand end the load inside this call, and a listener may have begun the next one by then.
    if (TaskHandle started = Application::Current().Start(Load()); started.Running()) loading = started;
    arrivalChanged();
}

Arrival TableService::Where() const {
    if (loaded) return Arrival::There;
    // A repeat that nobody has asked for counts as Late, although it is running.
    return loading.Running() && isAwaited ? Arrival::OnItsWay : Arrival::Late;
}

void TableService::Miss() {
    if (loaded || Now(Clock::Real) < missableAt) return;
    // Set before EnsureLoaded, which can call back at once: a miss from in there already finds the
    // pause. After a miss at 100, those before 110 are dropped.
    missableAt = Now(Clock::Real) + SecondsBetweenMisses;
    EnsureLoaded();
}

bool TableService::TryLoadFile() {
    const std::string_view name = setup.configNames.front();
    const auto& files = Installation::Current().files;
    const auto text = files ? files->Read(Format("DataConfig/{0}", name)) : std::nullopt;
    if (!text) return false;
    // The nodes given to Take point into this document, so it has to outlive the call. Take gets a
    // single root here, so `required` must not exceed 1.
    file = std::make_unique<pugi::xml_document>();
    const auto parsed = file->load_buffer(text->data(), text->size());
    if (!parsed) Warn(Format("磁盘读取 {0} 失败，回退运行时加载: {1}", name, parsed.description()));
    return parsed && Take({file->document_element()});
}

Task TableService::Load() {
    DataManager& data = DataManager::GetInstance();
    for (const std::string_view name : setup.configNames) data.Preload(name);
    Roots found;
    for (const std::string_view name : setup.configNames) found.push_back(co_await data.LoadConfigAsync(name));
    Guarded([&] { loaded = Take(found); });
    loading = {};  // whoever asks from inside a callback starts anew
    // Kept apart from `loaded`, which a callback can change by starting another load.
    const bool outcome = loaded;
    isAwaited = false;
    // The repeat enters at StartLoad and not at EnsureLoaded, so `isAwaited` stays false until
    // somebody asks.
    Refetches::Current().Note(*this, outcome, [this] { StartLoad(); });
    std::exchange(pendingCallbacks, {})(outcome);
    arrivalChanged();
    if (outcome) SignalBus::Publish(TableArrivedSignal{});
}

bool TableService::Take(const Roots& found) {
    std::string files;
    bool complete = true;
    for (size_t i = 0; i < setup.required; ++i) {
        const std::string_view name = setup.configNames[i];
        // Cuts each name to what follows its last slash: output_client/Equips.xml becomes
        // Equips.xml. Without a slash the name stays whole, since npos + 1 is 0.
        files += (i > 0 ? " 或 " : "") + std::string(name.substr(name.rfind('/') + 1));
        complete = complete && found[i];
    }
    if (!complete) {
        Warn(Format("{0}加载失败（{1} 为空），下次 EnsureLoaded 重试", setup.subject, files));
        return false;
    }
    if (!Apply(found)) return false;
    if (setup.keepsTranslations) {
        // RefreshLocalization reads this pointer unchecked, so it is set before the registration.
        roots = std::make_unique<Roots>(found);
        DataManager::GetInstance().RegisterLocalizationParser(*this);
    }
    return true;
}

TaskOf<bool> TableService::WaitLoaded() {
    EnsureLoaded();
    // A copy of the handle, because Load clears the member before it has finished.
    const TaskHandle load = loading;
    co_await load;
    co_return loaded;
}

TaskOf<bool> TableService::WaitLoaded(double timeoutSeconds) {
    EnsureLoaded();
    const TaskHandle load = loading;
    // A limit of 0 does not wait at all; the answer is then what `loaded` says now.
    if (timeoutSeconds > 0) co_await Until([&load] { return !load.Running(); }, timeoutSeconds);
    if (load.Running() && setup.warnsAtTimeout)
        Warn(Format("等待配置加载超时（{0:0.#}s），本次先按服务器内容渲染", timeoutSeconds));
    co_return loaded;
}

void TableService::RefreshLocalization() {
    Apply(*roots);
}

// ---- Reading

std::vector<TableRow> TableService::Section(const pugi::xml_node& root, const char* name,
                                            std::string_view consequence) const {
    const pugi::xml_node section = root.child(name);
    if (!section) Error(Format("未找到 {0} 节（检查 XML 结构）{1}", name, consequence));
    return RowsOf(section);
}

void TableService::Skip(const TableRow& row, std::string_view which) const {
    Warn(Format("跳过 {0}: {1}", which, row.Xml()));
}

RowsBy<std::string, SceneRow> TableService::ReadScenes(const pugi::xml_node& root, const char* section) const {
    RowsBy<std::string, SceneRow> scenes;
    for (const TableRow& row : Section(root, section)) {
        const SceneRow scene{row.Int("SceneID"), row.Text("SceneCode"), row.Text("SceneName"), row.Int("EnergyCost"),
                             row.Int("IsActive") != 0};
        if (scene.sceneCode.empty())
            Skip(row, "SceneCode 缺失的场景行");
        else
            Keep(scenes, "SceneCode", scene.sceneCode, scene);
    }
    return scenes;
}

void TableService::WarnRepeated(std::string_view column, FormatValue key) const {
    Warn(Format("{0}={1} 重复（后者覆盖前者），请核对表", column, key));
}

void TableService::ReportMiss(std::string_view column, FormatValue key, std::string_view what) const {
    Error(loaded ? Format("表中无 {0}={1} 的{2}", column, key, what)
                 : "配置尚未加载完成（调用方应先 EnsureLoaded / WaitLoaded）");
}

// ---- The log

void TableService::Info(std::string_view text) const {
    Log::Info("[{}] {}", setup.name, text);
}
void TableService::Warn(std::string_view text) const {
    Log::Warning("[{}] {}", setup.name, text);
}
void TableService::WarnOnce(std::string_view text) const {
    // The set refuses a text it already holds, so texts that differ in one number each get their
    // line.
    if (warned.emplace(text).second) Warn(text);
}
void TableService::Error(std::string_view text) const {
    Log::Error("[{}] {}", setup.name, text);
}

}  // namespace MainGame
