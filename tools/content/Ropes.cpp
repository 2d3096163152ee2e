#include "contentbuild/Ropes.h"

#include <fmt/format.h>

#include <sstream>

#include "DadaZARA.Levels/Book/RopeBookLevel.h"
#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"
#include "DadaZARA.Levels/Published/RopePublishedContent.h"
#include "DadaZARA.Levels/Published/RopePublishedSeries.h"
#include "contentbuild/Source.h"

namespace content {
namespace fs = std::filesystem;
using namespace DadaZARA;
namespace {

[[noreturn]] void Fail(const fs::path& file, std::string_view what) {
    throw Mistake(fmt::format("{}:1: error: {}", file.string(), what));
}

RopeBookLevel ReadLevel(const fs::path& folder, int number) {
    const fs::path file = folder / RopeBookLevel::FileName(number);
    if (!fs::exists(file)) Fail(file, "this level is missing");
    std::string error;
    const auto level = RopeBookLevel::TryRead(ReadFile(file), error);
    if (!level) Fail(file, error);
    if (level->Number != number) Fail(file, fmt::format("this is level {}", level->Number));
    return *level;
}

// An element of a data file, with its fields.
pugi::xml_node AddItem(pugi::xml_node list, std::initializer_list<std::pair<const char*, std::string>> fields) {
    pugi::xml_node item = list.append_child("item");
    for (const auto& [name, value] : fields) item.append_attribute(name) = value.c_str();
    return item;
}

std::string Text(const pugi::xml_document& document) {
    std::ostringstream text;
    document.save(text, " ");
    return text.str();
}

// The levels of one venue, in the form in which they are published.
struct Venue {
    std::vector<RopeBookLevel> levels;
    RopePublishedSeries series;
};

Venue ReadVenue(const fs::path& folder, int firstNumber) {
    Venue venue;
    for (int number = firstNumber; number < firstNumber + RopeBookLevel::Count; ++number) {
        const RopeBookLevel& level = venue.levels.emplace_back(ReadLevel(folder, number));
        venue.series.Add(level.Layout, level.Solution, level.DisplayName());
    }
    return venue;
}

void AddBoards(pugi::xml_node boards, const std::vector<RopeBookLevel>& levels) {
    for (const RopeBookLevel& level : levels)
        if (!boards.find_child_by_attribute("BoardId", level.Layout.BoardId.c_str()))
            AddItem(boards, {{"BoardId", level.Layout.BoardId},
                             {"GameplayHash", level.Layout.GameplayHash},
                             {"DisplayName", fmt::format("{} × {}", level.Columns, level.Rows)},
                             {"Mode", "Grid"},
                             {"Columns", fmt::to_string(level.Columns)},
                             {"Rows", fmt::to_string(level.Rows)},
                             {"HandleRestHeight", fmt::to_string(RopeBookLevel::HandleRestHeight)}});
}

// The store's levels, and the boards of both.
std::string CatalogText(const Venue& store, const Venue& pier) {
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("RopeContentCatalog");
    const pugi::xml_node boards = root.append_child("Boards"), layouts = root.append_child("Layouts");
    AddBoards(boards, store.levels);
    AddBoards(boards, pier.levels);
    for (const RopePublishedEntry& entry : store.series.manifest.Entries) {
        pugi::xml_node layout = AddItem(layouts, {{"LayoutId", entry.LayoutId},
                                                  {"BoardId", entry.BoardId},
                                                  {"GameplayHash", entry.GameplayHash},
                                                  {"ContentHash", entry.ContentHash},
                                                  {"DisplayName", entry.DisplayName},
                                                  {"DifficultyBand", entry.Difficulty},
                                                  {"SolutionRef", entry.SolutionRef}});
        layout.append_child("Json").text() = store.series.files.at(entry.LayoutFile).c_str();
    }
    return Text(document);
}

std::string TableText(const RopePublishedManifest& manifest) {
    pugi::xml_document document;
    const pugi::xml_node rows = document.append_child("RopeGameLevelTable").append_child("Levels");
    for (const RopePublishedEntry& entry : manifest.Entries)
        AddItem(rows, {{"LevelNumber", fmt::to_string(entry.Number)},
                       {"BoardId", entry.BoardId},
                       {"LayoutId", entry.LayoutId},
                       {"DisplayName", entry.DisplayName},
                       {"DifficultyBand", entry.Difficulty}});
    return Text(document);
}

// As the game will: one entry that it refuses would lock all levels.
void Check(const fs::path& folder, const std::string& catalogText, const Venue& venue) {
    const RopePublishedSeries& series = venue.series;
    const auto catalog = engine::ReadData<RopeContentCatalog>(catalogText, "RopeGameCatalog");
    const auto readFile = [&](const std::string& name, std::string&) { return series.files.at(name); };
    std::string error;
    if (!catalog.Validate(error)) Fail(folder, error);
    for (const RopePublishedEntry& entry : series.manifest.Entries)
        if (!RopePublishedContent::ValidateEntryFiles(entry, &catalog, readFile, error))
            Fail(folder / RopeBookLevel::FileName(venue.levels[entry.Number - 1].Number), error);
}

// Count it up when levels are added to the pier's: phones keep the series that they know until a higher number comes.
constexpr int Revision = 1;

}  // namespace

std::vector<Job> RopeJobs(const fs::path& content) {
    const fs::path folder = content / "ropes";
    if (!fs::exists(folder)) return {};
    Venue pier = ReadVenue(folder, 1);
    const Venue store = ReadVenue(folder, RopeBookLevel::Count + 1);
    RopePublishedSeries& series = pier.series;
    series.manifest.Revision = Revision - 1;
    series.Publish();

    const std::string catalog = CatalogText(store, pier), table = TableText(store.series.manifest);
    const auto make = [folder, catalog, table, store, pier](const fs::path& workshop, pugi::xml_node index) {
        Check(folder, catalog, store);
        Check(folder, catalog, pier);
        const auto add = [&](const char* kind, const std::string& name, const std::string& file,
                             std::string_view bytes) {
            WriteFile(workshop / file, bytes);
            pugi::xml_node entry = index.append_child(kind);
            entry.append_attribute("name") = name.c_str();
            entry.append_attribute("file") = file.c_str();
        };
        add("data", std::string(RopeContentCatalog::Address), "ropes/catalog.xml", catalog);
        add("data", "DadaZARA/RopeGameLevelTable", "ropes/table.xml", table);
        for (const auto& [name, bytes] : pier.series.files)
            add("download", name, fmt::format("series/{}/{}", pier.series.manifest.SeriesId, name), bytes);
    };
    return {{"rope levels", "ropes 1\n" + catalog + table + series.manifest.ToJson(), make}};
}

}  // namespace content
