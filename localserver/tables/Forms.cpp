/*
 * Turns the words that describe a column into a check for its cells, and then reads cells with it.
 * The constructor picks one reader function through ReaderFor, which also sets what that reader
 * needs, such as a range, choices or a pattern, and the sentence for a refusal. Read fills a Cell
 * through the chosen reader, or throws that sentence. Names of other rows are only noted here:
 * section and column say where the caller has to look them up.
 */
#include "tables/Forms.h"

#include <algorithm>
#include <boost/json/parse.hpp>
#include <charconv>
#include <limits>
#include <sstream>
#include <stdexcept>

namespace localserver {

namespace {

constexpr long long Endless = std::numeric_limits<int>::max();  // the game's numbers are no larger

// Only as it is written back: "07", "+7" and "7 " are none.
std::optional<long long> AsNumber(std::string_view text) {
    long long number = 0;
    const auto end = std::from_chars(text.data(), text.data() + text.size(), number);
    // from_chars stops at the first character that does not fit, so "12a" gives 12; writing the
    // number back as "12" and comparing shows the rest.
    if (end.ec != std::errc() || std::to_string(number) != text) return std::nullopt;
    return number;
}

// An empty part in the middle is kept, but nothing follows a closing mark: "a|b|" gives a and b,
// and an empty text gives no parts.
std::vector<std::string> Split(const std::string& text, char mark) {
    std::vector<std::string> parts;
    std::istringstream in(text);
    for (std::string part; std::getline(in, part, mark);) parts.push_back(part);
    return parts;
}

// Three names become "a", "b" or "c", each in quotes; a single one stands alone.
std::string Listed(const std::vector<std::string>& names) {
    std::string list;
    for (std::size_t i = 0; i < names.size(); ++i)
        list += (i == 0 ? "" : i + 1 == names.size() ? " or " : ", ") + ('"' + names[i] + '"');
    return list;
}

std::string RangeOf(long long least, long long most) {
    return "a whole number from " + std::to_string(least) + (most == Endless ? "" : " to " + std::to_string(most));
}

}  // namespace

Form::Form(std::string_view words, const Patterns& patterns) {
    std::istringstream in{std::string(words)};
    for (std::string word; in >> word;) {
        // The three flags may stand before or after the form, in any order; the one other word is
        // the form itself.
        if (word == "unique")
            isUnique = true;
        else if (word == "counts")
            counts = true;
        else if (word == "maybe")
            maybe = true;
        else if (!reader)
            reader = ReaderFor(word, patterns);
        else
            throw std::invalid_argument("\"" + word + "\" follows a form and is none of unique, counts and maybe");
    }
    if (!reader) throw std::invalid_argument("it does not say how a cell is written");
}

// The order of the tests matters: fixed words win over patterns of the same name, and ".." and "|"
// are looked for before the single dot, or "0..100" would be taken for a section and a column.
Form::Reader Form::ReaderFor(const std::string& word, const Patterns& patterns) {
    if (word == "text") {
        right = "some text";
        return &Form::ReadText;
    }
    if (word == "number") {
        right = "a number such as 5 or 12.5";
        return &Form::ReadNumber;
    }
    if (word == "amounts" || word == "bag") {
        right = "items and how many of each, such as 02101|2 or 02101|2&02102|3";
        takesAll = word == "bag";
        section = "ItemData", column = "ItemCode";
        return &Form::ReadAmounts;
    }
    if (word == "rewards") {
        right = R"(JSON such as {"rewards":[{"itemCode":"coin","quantity":50}]})";
        section = "ItemData", column = "ItemCode";
        return &Form::ReadRewards;
    }
    if (word == "events") {
        right = R"(JSON such as ["evt.friend.made"])";
        return &Form::ReadEvents;
    }
    if (const auto known = patterns.find(word); known != patterns.end()) {
        right = known->second.sentence;
        // Only a pointer is kept, so the map of patterns has to outlive the Form and its copies.
        like = &known->second.like;
        return &Form::ReadPattern;
    }
    if (const auto dots = word.find(".."); dots != word.npos) {
        const std::string from = word.substr(0, dots), to = word.substr(dots + 2);
        // For "1.." the upper part is empty and allowed; the lower one is required, so "..5" is
        // refused.
        if (!AsNumber(from) || (!to.empty() && !AsNumber(to)))
            throw std::invalid_argument("\"" + word + "\" is no range such as 1.. or 0..100");
        least = *AsNumber(from);
        most = to.empty() ? Endless : *AsNumber(to);
        right = RangeOf(least, most);
        return &Form::ReadInteger;
    }
    if (word.find('|') != word.npos) {
        choices = Split(word, '|');
        right = Listed(choices);
        return &Form::ReadChoice;
    }
    const auto dot = word.find('.');
    if (dot == word.npos) throw std::invalid_argument("there is no form \"" + word + "\"");
    // "ItemData.ItemCode" gives the section ItemData and the column ItemCode.
    section = word.substr(0, dot), column = word.substr(dot + 1);
    right = "a " + column + " of " + section;
    namesOne = true;
    return &Form::ReadName;
}

// An empty text never reaches the reader. Where it is allowed, numbers and names get the integer
// 0, and other forms leave it unset.
Cell Form::Read(const std::string& text) const {
    Cell cell{.text = text};
    if (!text.empty())
        (this->*reader)(cell);
    else if (!maybe)
        Refuse();
    else if (reader == &Form::ReadInteger || reader == &Form::ReadNumber || reader == &Form::ReadName)
        cell.integer = 0;
    return cell;
}

void Form::Refuse() const {
    throw std::invalid_argument(right);
}

void Form::ReadInteger(Cell& cell) const {
    cell.integer = AsNumber(cell.text);
    if (!cell.integer || *cell.integer < least || *cell.integer > most) Refuse();
}

void Form::ReadNumber(Cell& cell) const {
    double number = 0;
    const char* const last = cell.text.data() + cell.text.size();
    const auto end = std::from_chars(cell.text.data(), last, number);
    // The whole text has to be used up. The range is tested in the positive and then negated,
    // because from_chars also accepts "nan", for which every comparison is false.
    if (end.ec != std::errc() || end.ptr != last || !(number >= 0 && number <= Endless)) Refuse();
    cell.number = number;
}

void Form::ReadChoice(Cell& cell) const {
    if (std::ranges::count(choices, cell.text) == 0) Refuse();
}

// Refuses nothing: whether the name exists can't be told from the cell. A name such as "02101"
// gets no integer, as it would be written back without its zero.
void Form::ReadName(Cell& cell) const {
    cell.integer = AsNumber(cell.text);
}

void Form::ReadPattern(Cell& cell) const {
    if (!std::regex_match(cell.text, *like)) Refuse();
}

void Form::ReadAmounts(Cell& cell) const {
    // Split drops an empty part at the end, so the added "&" makes the one in "02101|2&" show up,
    // and it is refused for having no bar.
    for (const std::string& one : Split(cell.text + '&', '&')) {
        const auto bar = one.find('|');
        const auto quantity = bar == one.npos ? std::nullopt : AsNumber(one.substr(bar + 1));
        if (!quantity || *quantity < 1 || bar == 0) Refuse();
        cell.amounts.push_back({one.substr(0, bar), *quantity});
    }
}

void Form::ReadRewards(Cell& cell) const {
    boost::system::error_code failure;
    cell.parsed = json::parse(cell.text, failure);
    const auto* object = cell.parsed.if_object();
    const auto* rewards = object ? object->if_contains("rewards") : nullptr;
    if (failure || !rewards || !rewards->is_array() || rewards->get_array().empty()) Refuse();
    for (const json::value& reward : rewards->get_array()) {
        const auto* fields = reward.if_object();
        const auto* code = fields ? fields->if_contains("itemCode") : nullptr;
        const auto* quantity = fields ? fields->if_contains("quantity") : nullptr;
        // A quantity written 50.0 is a double to the JSON parser and is refused, as are 0 and
        // negative ones.
        if (!code || !code->is_string() || !quantity || !quantity->is_int64() || quantity->get_int64() < 1) Refuse();
        cell.amounts.push_back({std::string(code->get_string()), quantity->get_int64()});
    }
}

void Form::ReadEvents(Cell& cell) const {
    boost::system::error_code failure;
    cell.parsed = json::parse(cell.text, failure);
    const auto* events = cell.parsed.if_array();
    const auto isName = [](const json::value& event) { return event.is_string() && !event.get_string().empty(); };
    // An empty list is refused, and so is an empty name in it. The names stay in the parsed JSON
    // alone; amounts is not filled.
    if (failure || !events || events->empty() || !std::ranges::all_of(*events, isName)) Refuse();
}

}  // namespace localserver
