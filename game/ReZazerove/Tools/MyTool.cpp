/*
 * Holds small helpers that do not depend on each other: a search by name in the node tree, an
 * unseeded random source, Chinese numerals and a simple CSV reader. The CSV functions work in two
 * steps, first text into lines and then one line into fields, and the first step knows nothing of
 * quotes.
 */
#include "ReZazerove/Tools/MyTool.h"

#include "core/Application.h"
#include "core/Node.h"
#include "core/Now.h"
#include "core/formats/Unicode.h"
#include "core/maths/Random.h"

namespace ReZazerove {

Node* FindFirstDescendantByName(const Node& root, std::string_view targetName) {
    if (targetName.empty()) return nullptr;
    for (Node* child : root.Children())
        if (Node* found = child->FindDeep(targetName)) return found;
    return nullptr;
}

Random& Luck() {
    struct Source {
        // Seeded from the clock when the service is first asked for; later calls in the same
        // application continue the same sequence.
        Random random{Random::Mix(static_cast<uint64_t>(UtcNow()))};
    };
    return Application::Current().Service<Source>().random;
}

// From the highest place down. A place without a digit is silent, but what follows it begins with 零.
std::string IntegerToCN(int value) {
    constexpr const char* Numerals[] = {"零", "一", "二", "三", "四", "五", "六", "七", "八", "九", "十"};
    constexpr const char* Units[] = {"", "十", "百", "千"};
    // Also ends the recursion below, which asks for single digits.
    if (value <= 10) return Numerals[std::max(value, 0)];
    std::string text;
    bool gap = false;
    int place = 8;
    for (int divisor = 100'000'000; divisor > 0; divisor /= 10, --place) {
        int digit = value / divisor, rest = value % divisor;
        if (digit == 0) continue;
        if (gap) text += "零";
        // Recursive because the highest place can hold more than one digit: 1'200'000'000 gives 12
        // here, written 十二 before 亿.
        text += IntegerToCN(digit);
        // The units repeat every four places; places 8, 4 and 0 add nothing here.
        text += Units[place % 4];
        if (place == 8)
            text += "亿";
        else if (place >= 4 && rest < 10'000)
            text += "万";
        // True when the next lower place is empty. 1001 leaves 1 after 一千, which is less than 100,
        // so 零 comes before 一; 110 leaves 10 after 一百, which is not less than 10, so none does.
        gap = rest < divisor / 10;
        value = rest;
    }
    // 十五, but 一百一十五.
    return text.starts_with("一十") ? text.substr(std::string_view("一").size()) : text;
}

std::vector<std::string> CSVReader::GetLines(std::string_view csvText) {
    std::vector<std::string> lines;
    if (IsBlank(csvText)) return lines;
    std::string line;
    for (size_t i = 0; i <= csvText.size(); ++i) {
        // A line break is imagined behind the text, so a last line without one is still added.
        char c = i < csvText.size() ? csvText[i] : '\n';
        if (c != '\n' && c != '\r') line += c;
        if (c == '\n' && !line.empty()) lines.push_back(std::exchange(line, {}));
    }
    return lines;
}

std::optional<std::vector<std::string>> CSVReader::TryGetLines(std::string_view csvText) {
    std::vector<std::string> lines = GetLines(csvText);
    return lines.empty() ? std::nullopt : std::optional(std::move(lines));
}

std::vector<std::string> CSVReader::SplitCsvLine(std::string_view line) {
    if (line.empty()) return {};
    // Begins with one field and adds one per comma, so "a," gives "a" and an empty field.
    std::vector<std::string> fields(1);
    bool quoted = false;
    for (size_t i = 0; i < line.size(); ++i) {
        char c = line[i];
        if (c == ',' && !quoted) {
            fields.emplace_back();
        } else if (c != '"') {
            fields.back() += c;
        } else if (quoted && i + 1 < line.size() && line[i + 1] == '"') {
            fields.back() += line[++i];
        } else {
            // A quote that is not doubled only switches the state and is itself dropped.
            quoted = !quoted;
        }
    }
    return fields;
}

}  // namespace ReZazerove
