/*
 * Converts values to JSON and back, choosing the branch from the C++ type at compile time. Lists,
 * maps and structs call ToJson or FromJson again for their parts, down to numbers, texts and raw
 * JSON values. Reading fills an object that already exists and does not report what it could not
 * use.
 */
#pragma once

#include <boost/describe.hpp>
#include <boost/json/value.hpp>
#include <boost/mp11/algorithm.hpp>
#include <map>
#include <string>
#include <type_traits>
#include <vector>

// Described structs to and from JSON, member by member under their own names. Reading keeps the default of
// a member that is missing or of another kind, so that an old state file outlives a change of the structs.
namespace localserver {

namespace json = boost::json;

template <class T>
void FromJson(const json::value& from, T& into);

namespace detail {
template <class T>
struct IsMap : std::false_type {};
// Matches only maps with the default order and allocator; another map would be taken for a
// described struct.
template <class K, class V>
struct IsMap<std::map<K, V>> : std::true_type {};
template <class T>
struct IsList : std::false_type {};
template <class V>
struct IsList<std::vector<V>> : std::true_type {};

inline std::string KeyText(const std::string& key) {
    return key;
}
// Serves int keys too, which are widened, because JSON allows only text as a key.
inline std::string KeyText(long long key) {
    return std::to_string(key);
}
inline void ReadKey(std::string_view text, std::string& key) {
    key = text;
}
// A key that does not begin with a number reads as 0.
inline void ReadKey(std::string_view text, int& key) {
    key = std::atoi(std::string(text).c_str());
}
}  // namespace detail

template <class T>
json::value ToJson(const T& value) {
    if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, std::string> || std::is_same_v<T, json::value>) {
        return json::value(value);
    } else if constexpr (detail::IsList<T>::value) {
        json::array list;
        for (const auto& entry : value) list.push_back(ToJson(entry));
        return list;
    } else if constexpr (detail::IsMap<T>::value) {
        json::object map;
        for (const auto& [key, entry] : value) map[detail::KeyText(key)] = ToJson(entry);
        return map;
    } else {
        json::object record;
        // mod_public alone lists neither private nor inherited members, so those are not written.
        boost::mp11::mp_for_each<boost::describe::describe_members<T, boost::describe::mod_public>>(
            [&](auto member) { record[member.name] = ToJson(value.*member.pointer); });
        return record;
    }
}

template <class T>
void FromJson(const json::value& from, T& into) {
    if constexpr (std::is_same_v<T, json::value>) {
        into = from;
    } else if constexpr (std::is_same_v<T, bool>) {
        // Stands before the arithmetic branch, which bool would match as well and which accepts
        // only JSON numbers.
        if (from.is_bool()) into = from.get_bool();
    } else if constexpr (std::is_arithmetic_v<T>) {
        if (!from.is_number()) return;
        boost::system::error_code failure;
        // For a whole-number T this fails unless the number fits exactly: 2.5 or 3000000000 leaves
        // an int as it was.
        const T number = from.to_number<T>(failure);
        if (!failure) into = number;
    } else if constexpr (std::is_same_v<T, std::string>) {
        if (from.is_string()) into = from.get_string();
        if (from.is_int64()) into = std::to_string(from.get_int64());  // what was known by its number
    } else if constexpr (detail::IsList<T>::value) {
        if (!from.is_array()) return;
        // A list that is present replaces the default entries instead of adding to them.
        into.clear();
        // An entry of the wrong kind still takes its place: [1, "x", 3] read as ints gives 1, 0,
        // 3.
        for (const auto& entry : from.get_array()) FromJson(entry, into.emplace_back());
    } else if constexpr (detail::IsMap<T>::value) {
        if (!from.is_object()) return;
        into.clear();
        for (const auto& [text, entry] : from.get_object()) {
            typename T::key_type key;
            detail::ReadKey(text, key);
            FromJson(entry, into[key]);
        }
    } else {
        if (!from.is_object()) return;
        // Names that the struct does not have are skipped, so they are gone once it is written
        // again.
        boost::mp11::mp_for_each<boost::describe::describe_members<T, boost::describe::mod_public>>([&](auto member) {
            if (const auto* entry = from.get_object().if_contains(member.name)) FromJson(*entry, into.*member.pointer);
        });
    }
}

}  // namespace localserver
