#pragma once
#include <cstddef>
#include <optional>
#include <pugixml.hpp>
#include <string>
#include <string_view>

// Text files as people write, merge and half save them.
namespace engine {

// Why nobody can read a file, in words for its author.
struct Unreadable {
    size_t at = 0;  // byte
    std::string why;
};

// It is not UTF-8, or a merge has left its marks.
std::optional<Unreadable> FindUnreadable(std::string_view text);

// Leaves the document empty when something is wrong, so that nobody takes half a file for a whole one.
std::optional<Unreadable> LoadXml(pugi::xml_document& document, std::string_view text,
                                  unsigned options = pugi::parse_default);

}  // namespace engine
