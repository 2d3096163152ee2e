#pragma once

#include <boost/json/value.hpp>
#include <map>
#include <optional>
#include <regex>
#include <string>
#include <string_view>
#include <vector>

namespace localserver {

namespace json = boost::json;

// An amount of one item, written "03302|50" in the tables; several are joined by "&".
struct Amount {
    std::string itemCode;
    long long quantity = 0;
};

// What a cell says, read by the form of its column.
struct Cell {
    std::string text;                  // as written
    std::optional<long long> integer;  // of a whole number; 0 if it is left out
    std::optional<double> number;      // of one that may have a fraction
    std::vector<Amount> amounts;       // of amounts and rewards
    json::value parsed;                // of JSON
};

// How the cells of one column are written: content/tables.xml has one for each, and explains its words.
class Form {
public:
    // Forms with a name of their own; the sentence says what is right.
    struct Pattern {
        std::regex like;
        std::string sentence;
    };
    using Patterns = std::map<std::string, Pattern, std::less<>>;

    // Throws std::invalid_argument when the words make no sense. The patterns stay where they are.
    Form(std::string_view words, const Patterns& patterns);

    // Throws std::invalid_argument with what would be right: "a whole number from 1 to 5".
    Cell Read(const std::string& text) const;

    bool isUnique = false;        // no two rows have the same
    bool counts = false;          // every row has one more than the row above
    bool maybe = false;           // may be empty, or missing
    bool takesAll = false;        // "*" names everything
    std::string section, column;  // where what it names has to stand; empty if it names nothing
    bool namesOne = false;        // with the whole cell

private:
    using Reader = void (Form::*)(Cell&) const;
    Reader ReaderFor(const std::string& word, const Patterns& patterns);
    void ReadText(Cell&) const {}
    void ReadInteger(Cell& cell) const;
    void ReadNumber(Cell& cell) const;
    void ReadChoice(Cell& cell) const;
    void ReadName(Cell& cell) const;
    void ReadPattern(Cell& cell) const;
    void ReadAmounts(Cell& cell) const;
    void ReadRewards(Cell& cell) const;
    void ReadEvents(Cell& cell) const;
    [[noreturn]] void Refuse() const;

    Reader reader = nullptr;
    std::string right;  // what would be
    long long least = 0, most = 0;
    std::vector<std::string> choices;
    const std::regex* like = nullptr;
};

}  // namespace localserver
