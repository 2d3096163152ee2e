#pragma once
#include <cstdint>
#include <optional>
#include <pugixml.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "ReZazerove/Engine.h"

namespace MainGame {
using namespace ReZazerove;

// One "info" element of a design table, read leniently: what is missing or no number is empty or 0.
class TableRow {
public:
    explicit TableRow(pugi::xml_node element) : element(element) {}

    bool Has(const char* column) const { return element.attribute(column); }
    std::string Text(const char* column) const { return element.attribute(column).value(); }  // as written
    std::string Trimmed(const char* column) const;
    std::optional<int32_t> Number(const char* column) const;
    int32_t Int(const char* column) const { return Number(column).value_or(0); }
    double Real(const char* column) const;
    // "Name_Male" and "Name_Female"; either stands in for the other.
    std::pair<std::string, std::string> NamesByGender() const;
    std::string Xml() const;  // for the log

private:
    pugi::xml_node element;
};

std::vector<TableRow> RowsOf(const pugi::xml_node& section);
// The parts of a cell that holds a list, as written, empty ones too: "a||b" has three.
std::vector<std::string_view> PartsOfCell(std::string_view cell, char separator);

}  // namespace MainGame
