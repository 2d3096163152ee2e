#pragma once

#include <boost/json.hpp>
#include <map>
#include <string>
#include <string_view>

namespace localserver {

// Whether JSON has a shape, written down briefly: "playerId i, nickname s, pools [{poolId i, prizes [j]}], energy i?".
// i whole number, d any number, s text, b true or false, j anything, map<i> an object of whole numbers; "?" behind a
// field that may be null or missing. A word with a capital is a model, by which it is a field's kind or adds its
// fields.
class Shape {
public:
    using Models = std::map<std::string, std::string, std::less<>>;

    // What is wrong and where, or nothing.
    static std::string Mismatch(const boost::json::value& value, std::string_view shape, const Models& models) {
        Shape reader{shape, models};
        const bool single = shape.starts_with('[') || shape.size() == 1;
        return single ? reader.Value(&value) : reader.Fields(&value);
    }

private:
    using Entry = const boost::json::value*;

    Shape(std::string_view text, const Models& models) : rest(text), models(models) {}

    bool Take(std::string_view text) {
        const bool there = rest.starts_with(text);
        if (there) rest.remove_prefix(text.size());
        return there;
    }
    std::string_view Word() {
        const std::string_view word = rest.substr(0, rest.find_first_of(" ,]}>?"));
        rest.remove_prefix(word.size());
        return word;
    }

    // Both read one piece of the shape and compare; without a value they only read past it.
    std::string Value(Entry value) {
        if (Take("{")) return Closed(Fields(value), "}");
        if (Take("[")) return Closed(Items(value, value && value->is_array(), "a list"), "]");
        if (Take("map<")) return Closed(Items(value, value && value->is_object(), "an object"), ">");
        const std::string_view kind = Word();
        if (!value) return "";
        if (kind.size() > 1) return Shape(models.find(kind)->second, models).Fields(value);
        const bool fits = kind == "i"   ? value->is_int64()
                          : kind == "d" ? value->is_number()
                          : kind == "s" ? value->is_string()
                          : kind == "b" ? value->is_bool()
                                        : true;
        return fits ? "" : ": " + std::string(kind) + " is expected, not " + boost::json::serialize(*value);
    }

    std::string Closed(std::string fault, std::string_view end) {
        Take(end);
        return fault;
    }

    std::string Items(Entry value, bool fits, const char* expected) {
        const std::string_view item = rest;
        Value(nullptr);
        const std::string_view after = rest;
        std::string fault = value && !fits ? std::string(": ") + expected + " is expected" : "";
        const auto compare = [&](const boost::json::value& entry) {
            rest = item;
            if (fault.empty()) fault = Value(&entry);
        };
        if (value && value->is_array()) std::for_each(value->get_array().begin(), value->get_array().end(), compare);
        if (value && value->is_object())
            for (const auto& [name, entry] : value->get_object()) compare(entry);
        rest = after;
        return fault;
    }

    std::string Fields(Entry value) {
        std::string fault = value && !value->is_object() ? ": an object is expected" : "";
        while (!rest.empty() && !rest.starts_with('}')) {
            const std::string name(Word());
            if (std::isupper(static_cast<unsigned char>(name.front()))) {
                if (value && fault.empty()) fault = Shape(models.find(name)->second, models).Fields(value);
            } else {
                Take(" ");
                const auto* member = value && value->is_object() ? value->get_object().if_contains(name) : nullptr;
                const std::string_view shape = rest;
                Value(nullptr);
                const bool optional = Take("?");
                const std::string_view after = rest;
                const bool absent = !member || (optional && member->is_null());
                rest = shape;
                if (value && fault.empty()) {
                    fault = !absent ? Value(member) : optional ? "" : " is missing";
                    if (!fault.empty()) fault = "." + name + fault;
                }
                rest = after;
            }
            Take(", ");
        }
        return fault;
    }

    std::string_view rest;
    const Models& models;
};

}  // namespace localserver
