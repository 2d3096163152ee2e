/*
 * Turns a request into the game's answer. Query, body and path are gathered in one Fields object;
 * Play looks through the domains' tables for the first endpoint whose method and path fit, Check
 * compares the fields with its list, and AnswerOnce runs it or repeats an answer given before.
 * Rules refuse by throwing a Refusal, which Play catches after putting the player and the pushes
 * back. Succeed and Refuse wrap both outcomes in the same envelope, while a failed Check answers
 * 422 in a form of its own.
 */
#include "localserver/wire/Protocol.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace localserver {

namespace {

std::string_view Trimmed(std::string_view text) {
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
    while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
    return text;
}

// Takes the part before the mark and leaves the rest in `text`: "a&b" gives "a" and leaves "b".
// Without a mark the whole is taken. One mark at the end leaves nothing behind, so a path "/a/" is
// read like "/a".
std::string_view CutAt(std::string_view& text, char mark) {
    const std::string_view part = text.substr(0, text.find(mark));
    text.remove_prefix(std::min(text.size(), part.size() + 1));
    return part;
}

// Numbers may come as texts, as they do from a query or a path. The text has to be a number from
// end to end: "12" counts, while "12x", " 12" and "" do not, nor does the floating number 12.0.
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

bool Fits(const json::value& value, char kind) {
    switch (kind) {
        case 'i': {
            const auto number = AsInteger(value);
            return number && std::in_range<int>(*number);
        }
        case 'l':
            return value.is_array();
        case 's':
            return value.is_string() || value.is_int64();
        case 'b':
            return value.is_bool();
        default:
            return true;
    }
}

json::object Envelope(const World& world, int code, json::value data) {
    return {{"code", code}, {"success", code == 200},  {"message", nullptr},
            {"msg", ""},    {"data", std::move(data)}, {"time", Moment(world.Now())}};
}

// Answers an event id the first time and repeats itself afterwards.
Answer AnswerOnce(const Endpoint& endpoint, const std::string& path, Call call) {
    constexpr Time RememberedFor = 2 * 3600;  // the game may repeat itself for an hour
    const std::string id = endpoint.again == EachCounts ? "" : call.Text("clientEventId");
    // The path belongs to the key, so one id on two paths is two events. The payload covers all
    // fields, wherever they came from.
    const std::string key = path + "|" + id, payload = Hash(json::serialize(call.values));
    const Time now = call.world.Now();
    auto& answers = call.world.state.answers[call.player.id];
    // Old answers go before the search; otherwise the last event of a player would be repeated
    // however late it came again.
    std::erase_if(answers, [&](const Remembered& known) { return known.since < now - RememberedFor; });
    if (!id.empty()) {
        for (const Remembered& known : answers) {
            if (known.key != key) continue;
            if (known.payload != payload) throw Refusal{"SystemMessages.IDEMPOTENCY_KEY_REUSED_WITH_DIFFERENT_PAYLOAD"};
            json::value data = known.data;
            if (!endpoint.again.empty()) data.as_object()[endpoint.again] = true;
            return Succeed(call.world, std::move(data));
        }
    }
    // A refusal thrown here leaves nothing remembered, so the same event id can be tried again.
    json::value data = endpoint.answer(call);
    if (!id.empty()) answers.push_back({key, payload, data, now});
    return Succeed(call.world, std::move(data));
}

}  // namespace

bool Fields::Has(std::string_view name) const {
    const auto* value = values.if_contains(name);
    return value && !value->is_null();
}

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

bool ReadsBack(const json::value& value) {
    boost::system::error_code failure;
    json::parse(json::serialize(value), failure);
    return !failure;
}

void Fields::ReadQuery(std::string_view query) {
    while (!query.empty()) {
        std::string_view value = CutAt(query, '&');
        // Cut at the first "=", so later ones stay in the value. Of a name given twice the last
        // value stays.
        const std::string name = Unescape(CutAt(value, '='), true);
        if (!name.empty()) values[name] = Unescape(value, true);
    }
}

bool Fields::ReadBody(const std::string& text) {
    if (text.empty()) return true;
    boost::system::error_code failure;
    const json::value body = json::parse(text, failure);
    if (failure || !body.is_object() || !ReadsBack(body)) return false;
    for (const auto& [name, value] : body.get_object()) values[name] = value;
    return true;
}

json::object Page(const json::array& all, long long number, long long size) {
    size = std::clamp(size, 1LL, 100LL);
    json::array rows;
    // A page past the end has no rows but still the true total; page 2 of 30 entries at 20 each
    // has the entries 20 to 29, counted from 0. The number is expected to have passed Check as one
    // of 32 bits, which keeps the product far from overflowing.
    const long long begin = (std::max(number, 1LL) - 1) * size, end = std::min<long long>(begin + size, all.size());
    for (long long i = begin; i < end; ++i) rows.push_back(all[i]);
    return {{"rows", std::move(rows)}, {"total", all.size()}};
}

Answer Succeed(const World& world, json::value data) {
    return {200, Envelope(world, 200, std::move(data))};
}

Answer Refuse(const World& world, const Refusal& refusal) {
    json::object body = Envelope(world, refusal.code, refusal.data);
    // Said outright, since the envelope would call a refusal with the code 200 a success.
    body["success"] = false;
    body["message"] = {{"messageCode", refusal.messageCode}, {"messageArgs", json::value_from(refusal.arguments)}};
    body["msg"] = world.tables.Find("ServerMessages", "Code", refusal.messageCode).Text("Text");
    // Who may not come in, or is nowhere, is told so by the status as well.
    const bool plain = refusal.code == 401 || refusal.code == 403 || refusal.code == 404;
    return {plain ? refusal.code : 200, std::move(body)};
}

Answer Play(World& world, Player& player, const std::string& accessToken, std::string_view method,
            const std::string& path, Fields& fields) {
    for (const auto domain : Domains()) {
        for (const Endpoint& endpoint : domain) {
            // The first endpoint that fits is taken, so the order of the tables counts where an
            // open part would also fit a fixed word. A known path with the wrong method fits
            // nothing and ends as not found.
            if (method != endpoint.method || !Matches(endpoint.path, path, fields)) continue;
            if (auto rejection = Check(endpoint.fields, fields)) return *rejection;
            Player before = player;
            const std::size_t pushesBefore = world.pushes.size();
            // The player and the pushes are put back, and nothing else. A rule that changes more
            // of the world must do so after its last chance to refuse.
            const auto undo = [&] {
                player = std::move(before);
                world.pushes.resize(pushesBefore);
            };
            try {
                return AnswerOnce(endpoint, path, Call{fields, world, player, accessToken});
            } catch (const Refusal& refusal) {
                undo();
                return Refuse(world, refusal);
            } catch (...) {
                undo();
                throw;
            }
        }
    }
    return Refuse(world, {"SystemMessages.NOT_FOUND", {path}, nullptr, 404});
}

std::optional<Answer> Check(std::string_view expected, const Fields& fields) {
    json::array wrong;
    while (!expected.empty()) {
        // "clientEventId s?" is cut into the name and "s?"; the "?" excuses a missing or null
        // value but not a wrong one. All faults are gathered, so that the game hears of them
        // together.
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

bool Matches(std::string_view pattern, std::string_view path, Fields& fields) {
    // Kept aside until the whole path has fitted, so that a near miss leaves `fields` alone. An
    // open part then replaces a field of that name from query or body.
    json::object open;
    while (!pattern.empty() || !path.empty()) {
        const std::string_view expected = CutAt(pattern, '/');
        const std::string_view part = CutAt(path, '/');
        if (expected.starts_with('{') && !part.empty()) {
            open[expected.substr(1, expected.size() - 2)] = Unescape(part);
        } else if (expected != part) {
            return false;
        }
    }
    for (auto& [name, value] : open) fields.values[name] = std::move(value);
    return true;
}

std::string Unescape(std::string_view text, bool inQuery) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); ++i) {
        unsigned value = 0;
        const char* const digits = text.data() + i + 1;
        // Both digits must be read: "%2F" becomes "/", while "%2" and "%zz" stay as they are.
        if (text[i] == '%' && i + 2 < text.size() && std::from_chars(digits, digits + 2, value, 16).ptr == digits + 2) {
            plain += static_cast<char>(value);
            i += 2;
        } else {
            plain += text[i] == '+' && inQuery ? ' ' : text[i];
        }
    }
    return plain;
}

}  // namespace localserver
