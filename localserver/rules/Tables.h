#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace localserver {

// The date of everything that the tables describe, for answers that tell one.
constexpr const char* TablesWrittenAt = "2026-01-01T00:00:00Z";

// One row of a design table: its attributes by name. A missing one reads as empty or 0, as in the game.
class Row {
public:
    std::string Text(std::string_view name) const;
    long long Integer(std::string_view name) const;
    double Number(std::string_view name) const;

    std::map<std::string, std::string, std::less<>> attributes;
};

// An amount of one item, written "03302|50" in the tables; several are joined by "&".
struct Amount {
    std::string itemCode;
    long long quantity = 0;
};
std::vector<Amount> Amounts(std::string_view text);

// The design tables of a folder, read once. The game reads the same files.
class Tables {
public:
    // Throws with the file and the reason when one of the tables cannot be read.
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
