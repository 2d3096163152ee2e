#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "DadaZARA.Levels/Layout/Refusals.h"

// The reader of level files: well-formed JSON, no key twice, exact sets of keys and exact types. The engine's reader
// has good will where this one must have none.
namespace DadaZARA {

// Layouts and the files that publish them word their refusals differently, and only the latter may write 007.
enum class JsonDialect { Layout, Published };
enum class JsonKind { Object, Array, String, Number, Bool, Null };

struct JsonValue {
    static constexpr int MaxDepth = 64;

    JsonKind Kind = JsonKind::Null;
    bool Bool = false;
    double Number = 0;
    std::string String;
    std::vector<JsonValue> Items;  // of an array, or the members of an object
    std::string Key;               // of a member
    std::string_view Source;       // as it stands in the parsed text

    // Refuses with `failure`, in which {0} is what is wrong.
    static JsonValue Parse(std::string_view text, JsonDialect dialect, std::string_view failure);

    // All of these refuse what is not as they say. `label` names the object.
    void RequireExactKeys(std::string_view label, std::span<const std::string_view> keys, JsonDialect dialect) const;
    const JsonValue& operator[](std::string_view key) const;
    const std::string& ReadString(std::string_view key) const;
    bool ReadBool(std::string_view key) const;
    double ReadNumber(std::string_view key) const;
    int ReadInt(std::string_view key, JsonDialect dialect) const;
};

}  // namespace DadaZARA
