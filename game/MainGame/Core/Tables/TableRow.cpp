/*
 * Reads cells by column name and splits cells that hold lists. For a missing column pugixml gives
 * an empty attribute with the value "", so missing and empty cells take the same path.
 */
#include "MainGame/Core/Tables/TableRow.h"

#include <sstream>

#include "core/formats/Format.h"
#include "core/formats/Unicode.h"

namespace MainGame {

std::string TableRow::Trimmed(const char* column) const {
    return std::string(Trim(element.attribute(column).value()));
}

std::optional<int32_t> TableRow::Number(const char* column) const {
    return ParseInt(element.attribute(column).value());
}

double TableRow::Real(const char* column) const {
    return ParseDouble(element.attribute(column).value()).value_or(0);
}

// Trims first, so a name of blanks counts as missing; without either name both are empty.
std::pair<std::string, std::string> TableRow::NamesByGender() const {
    const std::string male = Trimmed("Name_Male"), female = Trimmed("Name_Female");
    return {male.empty() ? female : male, female.empty() ? male : female};
}

std::string TableRow::Xml() const {
    std::ostringstream text;
    element.print(text, "", pugi::format_raw);
    return text.str();
}

std::vector<TableRow> RowsOf(const pugi::xml_node& section) {
    std::vector<TableRow> rows;
    for (const pugi::xml_node element : section.children("info")) rows.emplace_back(element);
    return rows;
}

std::vector<std::string_view> PartsOfCell(std::string_view cell, char separator) {
    std::vector<std::string_view> parts;
    // "a|" gives "a" and "", and an empty cell gives one empty part. The parts are views into the
    // caller's text, which must outlive them.
    for (size_t end; (end = cell.find(separator)) != cell.npos; cell.remove_prefix(end + 1))
        parts.push_back(cell.substr(0, end));
    parts.push_back(cell);
    return parts;
}

}  // namespace MainGame
