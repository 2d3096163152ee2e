#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>

namespace engine {

class Files;

// Small texts and integers by key, kept between runs in one file. Changes are in memory until `Save`.
// A damaged file is put aside as NAME.damaged, reported, and counts as empty.
class Preferences {
public:
    explicit Preferences(Files& files, std::string name = "preferences");

    std::string Text(std::string_view key, std::string_view fallback = {}) const;
    std::int32_t Integer(std::string_view key, std::int32_t fallback = 0) const;

    void Set(std::string_view key, std::string_view text);
    void Set(std::string_view key, std::int32_t integer);
    void Delete(std::string_view key);
    void DeleteAll();

    // True once everything set so far would survive a crash.
    bool Save();

private:
    bool Load(std::string_view content);

    Files& files;
    std::string name;
    std::map<std::string, std::variant<std::string, std::int32_t>, std::less<>> values;
    bool changed = false;
};

}  // namespace engine
