/*
 * Loads every XML file below a folder once, in the constructor, and answers lookups from memory.
 * Rows are grouped by the name of their section, whichever file they come from. What is absent
 * gives an empty row, an empty text or 0 instead of an error, so callers have to tell a missing
 * value from a real 0 themselves.
 */
#include "localserver/rules/Tables.h"

#include <charconv>
#include <pugixml.hpp>
#include <stdexcept>

namespace localserver {

std::string Row::Text(std::string_view name) const {
    const auto found = attributes.find(name);
    return found == attributes.end() ? std::string() : found->second;
}

// Reads as far as the digits go: "12x" gives 12. Empty text, a leading space or plus sign and a
// number too large all leave 0.
long long Row::Integer(std::string_view name) const {
    const std::string text = Text(name);
    long long value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

double Row::Number(std::string_view name) const {
    const std::string text = Text(name);
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

// Takes codes with quantities: "A|5&B" gives 5 of A and 1 of B. A quantity that cannot be read
// stays 1 as well.
std::vector<Amount> Amounts(std::string_view text) {
    std::vector<Amount> amounts;
    while (!text.empty()) {
        const std::string_view one = text.substr(0, text.find('&'));
        // The last part has no '&' behind it, so size plus one would reach beyond the end without
        // the min.
        text.remove_prefix(std::min(text.size(), one.size() + 1));
        const auto bar = one.find('|');
        Amount amount{std::string(one.substr(0, bar)), 1};
        if (bar != one.npos) std::from_chars(one.data() + bar + 1, one.data() + one.size(), amount.quantity);
        amounts.push_back(std::move(amount));
    }
    return amounts;
}

Tables::Tables(const std::filesystem::path& folder) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (entry.path().extension() != ".xml") continue;
        pugi::xml_document document;
        const auto result = document.load_file(entry.path().c_str());
        // One unreadable file stops the whole load, so no tables exist with a part missing.
        if (!result) throw std::runtime_error(entry.path().string() + ": " + result.description());
        for (const pugi::xml_node section : document.document_element().children()) {
            std::string name = section.name();
            // These stay apart by file: in intro.xml the section becomes "intro/StoryTriggerData".
            // Other sections of one name are joined, in no fixed order of files.
            if (name == "StoryTriggerData") name = entry.path().stem().string() + "/" + name;
            for (const pugi::xml_node info : section.children("info")) {
                Row& row = sections[name].emplace_back();
                for (const auto& attribute : info.attributes()) row.attributes[attribute.name()] = attribute.value();
            }
        }
    }
}

const std::vector<Row>& Tables::Rows(std::string_view section) const {
    // Static, since a reference to it is returned.
    static const std::vector<Row> none;
    const auto found = sections.find(section);
    return found == sections.end() ? none : found->second;
}

// Goes through the rows in order and returns the first match. A row that lacks the attribute does
// not match, even when an empty value is sought.
const Row& Tables::Find(std::string_view section, std::string_view attribute, std::string_view value) const {
    static const Row none;
    for (const Row& row : Rows(section)) {
        const auto found = row.attributes.find(attribute);
        if (found != row.attributes.end() && found->second == value) return row;
    }
    return none;
}

// Compares as text: 7 finds "7" but not "07".
const Row& Tables::Find(std::string_view section, std::string_view attribute, long long value) const {
    return Find(section, attribute, std::to_string(value));
}

}  // namespace localserver
