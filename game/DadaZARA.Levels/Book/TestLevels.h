/*
 * Reads stored levels for tests and dresses them up as the catalog that other code expects.
 * BookText fetches the raw file by a path relative to the working directory, and BookLevel parses
 * it and refuses what cannot be read. CatalogOf then wraps one level as a catalog with a single
 * board and a single layout, while Replaced alters text, such as that of a level.
 */
#pragma once
#include <fstream>
#include <sstream>

#include "DadaZARA.Levels/Book/RopeBookLevel.h"
#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"

// For tests and measurements: the game's levels, straight from content/ropes.
namespace DadaZARA {

inline std::string BookText(int number) {
    std::ostringstream text;
    text << std::ifstream("content/ropes/" + RopeBookLevel::FileName(number)).rdbuf();
    return text.str();
}

inline RopeBookLevel BookLevel(int number) {
    std::string error;
    const auto level = RopeBookLevel::TryRead(BookText(number), error);
    Demand(level.has_value(), "level {0}: {1}", number, error);
    return *level;
}

inline RopeBoardCatalogEntry BoardEntryOf(const RopeBookLevel& level) {
    return {.BoardId = level.Board->BoardId(),
            .GameplayHash = level.Board->GameplayHash(),
            .Mode = RopeBoardMode::Grid,
            .Columns = level.Columns,
            .Rows = level.Rows};
}

// Taken by value, so the caller's level stays untouched when its layout is handed on by reference.
// The fields below are filled in the order written, the Json first.
inline RopeContentCatalog CatalogOf(RopeBookLevel level) {
    std::string error;
    RopeContentCatalog catalog;
    RopeLayoutV2& layout = level.Layout;
    catalog.Boards = {BoardEntryOf(level)};
    catalog.Layouts = {{.Json = *RopeLayoutV2Json::TrySerialize(layout, RopeLayoutV2Json::Form::Compact, error),
                        .LayoutId = layout.LayoutId,
                        .BoardId = layout.BoardId,
                        .GameplayHash = layout.GameplayHash,
                        .ContentHash = layout.ContentHash,
                        .DifficultyBand = layout.DifficultyBand,
                        .SolutionRef = layout.SolutionRef}};
    return catalog;
}

// With the first `what` replaced; it must be there.
inline std::string Replaced(std::string text, std::string_view what, std::string_view with) {
    // If `what` is missing, find gives npos and replace throws std::out_of_range.
    return text.replace(text.find(what), what.size(), with);
}

}  // namespace DadaZARA
