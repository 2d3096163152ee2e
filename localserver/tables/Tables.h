#pragma once

#include <filesystem>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "tables/Forms.h"

namespace localserver {

// The date of everything that the tables describe, for answers that tell one.
constexpr const char* TablesWrittenAt = "2026-01-01T00:00:00Z";

// One row of a design table. Its cells have been read by their columns' forms, so no question can meet a typo. A row
// that a look-up has not found is false, and reads as empty and 0. Asking for a column that the table does not have, or
// for the number in one that has none, throws std::logic_error.
class Row {
public:
    explicit operator bool() const { return !cells.empty(); }
    bool Has(std::string_view column) const { return cells.contains(column); }

    const std::string& Text(std::string_view column) const { return Find(column).text; }  // as written
    long long Integer(std::string_view column) const;
    double Number(std::string_view column) const;
    const std::vector<Amount>& Amounts(std::string_view column) const { return Find(column).amounts; }
    const json::value& Json(std::string_view column) const { return Find(column).parsed; }

private:
    friend class TableReader;
    const Cell& Find(std::string_view column) const;
    std::map<std::string, Cell, std::less<>> cells;
};

// Everything that is wrong in the tables, a line each: "content/tables/server/Draw.xml:14: error: …".
struct TableMistakes : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The design tables of a folder, read once. FOLDER.xml says how they are written. The game reads the same files.
class Tables {
public:
    // Throws TableMistakes.
    explicit Tables(const std::filesystem::path& folder);

    // The rows of a section, in order; none for one that no table has. Sections are named apart over all files,
    // but for those of the videos and of the stories, which take the file's name in front: "TrainVideos/…".
    const std::vector<Row>& Rows(std::string_view section) const;

    // The first row whose attribute has that value, or an empty row.
    const Row& Find(std::string_view section, std::string_view attribute, std::string_view value) const;
    const Row& Find(std::string_view section, std::string_view attribute, long long value) const;

private:
    std::map<std::string, std::vector<Row>, std::less<>> sections;
};

}  // namespace localserver
