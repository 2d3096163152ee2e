/*
 * Reads what a request brings and shapes what it is answered. Matches compares a path with a
 * pattern and adds the open parts to the request's fields, Check holds the fields against a short
 * description of what is expected, and the getters of Fields then read them leniently. Succeed and
 * Refuse fill the same envelope, while Check answers in a form of its own with status 422.
 */
#include "localserver/Protocol.h"

#include <algorithm>
#include <charconv>
#include <limits>

namespace localserver {

namespace {

std::string_view Trimmed(std::string_view text) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    return text;
}

// Returns what stands before the mark and moves text past it: "a,b" gives "a" and leaves "b".
// Without a mark the whole text is the part, and the min keeps the removal within its length.
std::string_view CutAt(std::string_view& text, char mark) {
    const std::string_view part = text.substr(0, text.find(mark));
    text.remove_prefix(std::min(text.size(), part.size() + 1));
    return part;
}

// Path parts arrive as text, so digits in a string count as well, but only if they fill it: "12"
// is read, while "12a", "" and a number too large for long long are not. Fractions are refused,
// even 3.0.
std::optional<long long> AsInteger(const json::value& value) {
    if (value.is_int64()) return value.get_int64();
    if (value.is_uint64() || value.is_double()) return std::nullopt;
    if (!value.is_string()) return std::nullopt;
    const std::string_view text = value.get_string();
    long long number = 0;
    const auto end = std::from_chars(text.data(), text.data() + text.size(), number);
    if (end.ec != std::errc() || end.ptr != text.data() + text.size()) return std::nullopt;
    return number;
}

// 's' admits integers because Text writes them out as digits. A letter not listed here admits
// anything.
bool Fits(const json::value& value, char kind) {
    switch (kind) {
        case 'i':
            return AsInteger(value).has_value();
        case 's':
            return value.is_string() || value.is_int64();
        case 'b':
            return value.is_bool();
        default:
            return true;
    }
}

json::object Envelope(int code, bool success, Time now) {
    return {{"code", code}, {"success", success}, {"message", nullptr},
            {"msg", ""},    {"data", nullptr},    {"time", Moment(now)}};
}

}  // namespace

bool Fields::Has(std::string_view name) const {
    const auto* value = values.if_contains(name);
    return value && !value->is_null();
}

// The fallback stands in for a value that can't be read as well as for a missing one.
long long Fields::Integer(std::string_view name, long long fallback) const {
    const auto* value = values.if_contains(name);
    return value ? AsInteger(*value).value_or(fallback) : fallback;
}

std::string Fields::Text(std::string_view name) const {
    const auto* value = values.if_contains(name);
    if (!value) return {};
    if (value->is_string()) return std::string(value->get_string());
    return value->is_int64() ? std::to_string(value->get_int64()) : std::string();
}

bool Fields::Flag(std::string_view name) const {
    const auto* value = values.if_contains(name);
    return value && value->is_bool() && value->get_bool();
}

json::object Page(const json::array& all, long long number, long long size) {
    // Pages count from 1 and hold 1 to 100 rows. With 45 entries, page 3 of size 20 runs from 40
    // to 45 and has five rows; page 4 begins at 60, past the end, and is empty. The total is 45
    // either way.
    size = std::clamp(size, 1LL, 100LL);
    json::array rows;
    const long long begin = (std::max(number, 1LL) - 1) * size, end = std::min<long long>(begin + size, all.size());
    for (long long i = begin; i < end; ++i) rows.push_back(all[i]);
    return {{"rows", std::move(rows)}, {"total", all.size()}};
}

Answer Succeed(json::value data, Time now) {
    json::object body = Envelope(200, true, now);
    body["data"] = std::move(data);
    return {200, std::move(body)};
}

// Most codes travel in the body only: a refusal with code 404 goes out with status 200.
Answer Refuse(const Refusal& refusal, Time now) {
    json::object body = Envelope(refusal.code, false, now);
    body["message"] = {{"messageCode", refusal.messageCode}, {"messageArgs", json::value_from(refusal.arguments)}};
    body["data"] = refusal.data;
    // Who may not come in at all is told so by the status as well.
    return {refusal.code == 401 || refusal.code == 403 ? refusal.code : 200, std::move(body)};
}

// Expected reads like "phone s, page i?": a name, a space, a letter for Fits, and a question mark
// if the field may be missing or null. The letter is required, as front() needs one. An optional
// field of the wrong kind is still a fault, and all faults are gathered into one answer.
std::optional<Answer> Check(std::string_view expected, const Fields& fields) {
    json::array wrong;
    while (!expected.empty()) {
        std::string_view kind = Trimmed(CutAt(expected, ','));
        const std::string_view name = CutAt(kind, ' ');
        const auto* value = fields.values.if_contains(name);
        const char* fault = nullptr;
        if (!value || value->is_null()) {
            if (!kind.ends_with('?')) fault = "ValidationMessages.FIELD_REQUIRED";
        } else if (!Fits(*value, kind.front())) {
            fault = "ValidationMessages.FIELD_INVALID";
        }
        if (fault) wrong.push_back({{"loc", {"body", name}}, {"message", {{"messageCode", fault}}}});
    }
    if (wrong.empty()) return std::nullopt;
    return Answer{422, {{"detail", std::move(wrong)}}};
}

// "/game/notice/{id}/page/{language}" takes "/game/notice/7/page/zh" and yields id "7" and
// language "zh". An empty part never fills a placeholder, and a slash at the end makes no
// difference.
bool Matches(std::string_view pattern, std::string_view path, Fields& fields) {
    json::object open;
    while (!pattern.empty() || !path.empty()) {
        const std::string_view expected = CutAt(pattern, '/');
        const std::string_view part = CutAt(path, '/');
        if (expected.starts_with('{') && !part.empty()) {
            open[expected.substr(1, expected.size() - 2)] = part;
        } else if (expected != part) {
            return false;
        }
    }
    // Stored only after the whole path has matched, so a failed try leaves the fields untouched. A
    // part of the path replaces a field of the same name.
    for (auto& [name, value] : open) fields.values[name] = std::move(value);
    return true;
}

}  // namespace localserver
