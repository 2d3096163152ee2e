/*
 * Writes a layout as JSON and reads it back, with a SHA-256 over the payload's text to tie the two
 * together. The Describe functions list each record's keys and fields once, and Writer and Reader
 * both walk through them, so the two directions cannot drift apart. Writing checks for finite
 * numbers, builds the payload, hashes it and puts the wrapper round it. Reading goes the other way
 * and compares the hash before it looks at any field. Changing a key, the order of keys or the
 * form of a number changes the text, and with it the hash of every layout written.
 */
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"

#include <algorithm>

#include "DadaZARA.Levels/Layout/StrictJson.h"
#include "DadaZARA/Board/RopeBoardHash.h"

namespace DadaZARA::RopeLayoutV2Json {
namespace {

constexpr JsonDialect Dialect = JsonDialect::Layout;

// The format, for reader and writer alike: each object's keys in their order, and the fields in the same order.
constexpr std::string_view WrapperRequired[] = {"contentHash", "payload"};
constexpr std::string_view PointRequired[] = {"x", "y", "z"};
constexpr std::string_view TintRequired[] = {"r", "g", "b", "a"};
// A key must stand at the same place as its field in Describe. The compiler compares only how many
// there are, so two swapped fields of one type would compile and end up under each other's names.
constexpr std::string_view RopeRequired[] = {"ropeId", "name",        "startSocketId",  "endSocketId", "segments",
                                             "segLen", "radius",      "bendCompliance", "damping",     "points",
                                             "rest",   "startPayout", "endPayout",      "skinId",      "tint"};
constexpr std::string_view LayoutRequired[] = {"schema",           "layoutId",       "revision",         "boardId",
                                               "boardRevision",    "gameplayHash",   "generatorVersion", "rulesVersion",
                                               "physicsProfileId", "difficultyBand", "solutionRef",      "ropes"};

template <class Visit>
void Describe(Vec3& point, Visit& visit) {
    visit.Object("point", PointRequired, point.x, point.y, point.z);
}

template <class Visit>
void Describe(glm::vec4& tint, Visit& visit) {
    visit.Object("tint", TintRequired, tint.r, tint.g, tint.b, tint.a);
}

// The label "rope" serves the reader's error messages; the writer ignores it.
template <class Visit>
void Describe(RopeLayoutStrandV2& rope, Visit& visit) {
    visit.Object("rope", RopeRequired, rope.RopeId, rope.Name, rope.StartSocketId, rope.EndSocketId, rope.Segments,
                 rope.SegLen, rope.Radius, rope.BendCompliance, rope.Damping, rope.Points, rope.Rest, rope.StartPayout,
                 rope.EndPayout, rope.SkinId, rope.Tint);
}

template <class Visit>
void Describe(RopeLayoutV2& layout, Visit& visit) {
    visit.Object("payload", LayoutRequired, layout.Schema, layout.LayoutId, layout.Revision, layout.BoardId,
                 layout.BoardRevision, layout.GameplayHash, layout.GeneratorVersion, layout.RulesVersion,
                 layout.PhysicsProfileId, layout.DifficultyBand, layout.SolutionRef, layout.Ropes);
}

// Writes without any white space, because this text is what gets hashed and one layout must give
// one text.
struct Writer {
    std::string text;

    template <class... Fields>
    void Object(std::string_view, const std::string_view (&keys)[sizeof...(Fields)], Fields&... fields) {
        // The fold runs from left to right and next counts the fields: the first is preceded by an
        // opening brace, the others by a comma. A point at the origin becomes {"x":0,"y":0,"z":0}.
        size_t next = 0;
        ((text.append(next ? ",\"" : "{\"").append(keys[next]).append("\":"), Append(fields), ++next), ...);
        text += '}';
    }

    void Append(int value) { text += std::to_string(value); }
    // Nine significant digits are enough to bring any finite float back exactly. Negative zero
    // equals 0 and is written without its sign, so both zeros give the same hash.
    void Append(float value) { text += value == 0 ? "0" : engine::General(value, 9); }
    // The reference is not const because Describe hands out plain references for the reader's
    // sake. With a const one, the template for records below would be the better match and be
    // chosen for strings.
    void Append(std::string& value) { RopeBoardHash::AppendQuoted(text, value); }
    void Append(std::optional<std::vector<float>>& rest) { rest ? Append(*rest) : void(text += "null"); }
    template <class Item>
    void Append(std::vector<Item>& items) {
        text += '[';
        for (Item& item : items) {
            if (&item != items.data()) text += ',';
            Append(item);
        }
        text += ']';
    }
    // Catches what has no overload of its own: the records, which Describe takes apart again.
    template <class Record>
    void Append(Record& record) {
        Describe(record, *this);
    }
};

// Reads the fields of one JSON object. It holds only a reference, so the parsed tree must outlive
// it.
struct Reader {
    const JsonValue& object;

    template <class... Fields>
    void Object(std::string_view label, const std::string_view (&keys)[sizeof...(Fields)], Fields&... fields) {
        // Refuses missing and unknown keys before any field is filled. The order of keys in the
        // text is not checked.
        object.RequireExactKeys(label, keys, Dialect);
        size_t next = 0;
        (Read(keys[next++], fields), ...);
    }

    void Read(std::string_view key, int& value) { value = object.ReadInt(key, Dialect); }
    void Read(std::string_view key, std::string& value) { value = object.ReadString(key); }
    void Read(std::string_view key, float& value) {
        const double number = object.ReadNumber(key);
        // Must come before the cast, since converting a double beyond the range of float is
        // undefined. 1e39, for example, is refused here.
        Demand(std::abs(number) <= LargestFloat, "{0} 超出 float 范围", key);
        value = static_cast<float>(number);
    }
    // Needs no check of the kind here: the inner reader's RequireExactKeys refuses anything but an
    // object.
    void Read(std::string_view key, glm::vec4& tint) {
        Reader inner{object[key]};
        Describe(tint, inner);
    }
    void Read(std::string_view key, std::optional<std::vector<float>>& rest) {
        const JsonValue& list = object[key];
        // Leaves the field without a value, which means SegLen for each segment. An empty array,
        // by contrast, gives a list with no items.
        if (list.Kind == JsonKind::Null) return;
        Demand(list.Kind == JsonKind::Array, "rest 必须是数组或 null");
        rest.emplace();
        for (const JsonValue& item : list.Items) {
            Demand(item.Kind == JsonKind::Number, "rest[{0}] 必须是数字", rest->size());
            Demand(std::isfinite(static_cast<float>(item.Number)), "rest[{0}] 超出 float 范围", rest->size());
            rest->push_back(static_cast<float>(item.Number));
        }
    }
    template <class Record>
    void Read(std::string_view key, std::vector<Record>& records) {
        const JsonValue& list = object[key];
        Demand(list.Kind == JsonKind::Array, "{0} 必须是数组", key);
        for (const JsonValue& item : list.Items) {
            // Until the record is added, the size of the list is the index of the item being read,
            // as the message needs it.
            Demand(item.Kind == JsonKind::Object, "{0}[{1}] 必须是对象", key, records.size());
            Reader inner{item};
            Describe(records.emplace_back(), inner);
        }
    }
};

// JSON has no way to write infinity or NaN, so they must be stopped before the writer meets them.
void DemandFinite(const RopeLayoutStrandV2& rope, size_t index) {
    for (const float value :
         {rope.SegLen, rope.Radius, rope.BendCompliance, rope.Damping, rope.StartPayout, rope.EndPayout})
        Demand(std::isfinite(value), "第 {0} 根绳含非有限数值", index);
    // The check takes three coordinates, which leaves alpha to be tested by itself.
    Demand(HasFiniteCoordinates(rope.Tint) && std::isfinite(rope.Tint.a), "第 {0} 根绳的 tint 含非有限分量", index);
    for (size_t i = 0; i < rope.Points.size(); ++i)
        Demand(HasFiniteCoordinates(rope.Points[i]), "第 {0} 根绳第 {1} 个点非有限", index, i);
    for (size_t i = 0; rope.Rest && i < rope.Rest->size(); ++i)
        Demand(std::isfinite((*rope.Rest)[i]), "第 {0} 根绳 rest[{1}] 非有限", index, i);
}

}  // namespace

std::optional<std::string> TrySerialize(RopeLayoutV2& layout, Form form, std::string& error) {
    return TryMake(error, [&] {
        // Comes first, so a layout that is refused keeps the ContentHash it had.
        for (size_t i = 0; i < layout.Ropes.size(); ++i) DemandFinite(layout.Ropes[i], i);
        Writer payload;
        payload.text.reserve(4096);
        Describe(layout, payload);
        layout.ContentHash = Sha256Hex(payload.text);
        if (form == Form::Compact)
            return "{\"contentHash\":\"" + layout.ContentHash + "\",\"payload\":" + payload.text + "}";
        // Only the wrapper is spread over lines. Breaking up the payload as well would change the
        // characters that are hashed.
        return "{\n  \"contentHash\": \"" + layout.ContentHash + "\",\n  \"payload\": " + payload.text + "\n}\n";
    });
}

std::optional<RopeLayoutV2> TryDeserialize(std::string_view json, std::string& error) {
    return TryMake(error, [&] {
        Demand(!json.empty(), "内容为空");
        const JsonValue root = JsonValue::Parse(json, Dialect, "JSON 解析失败：{0}");
        Demand(root.Kind == JsonKind::Object, "根节点必须是对象");
        root.RequireExactKeys("wrapper", WrapperRequired, Dialect);

        RopeLayoutV2 layout{.ContentHash = root.ReadString("contentHash")};
        Demand(IsHex64(layout.ContentHash), "contentHash 不是 64 位小写 hex");
        Reader payload{root["payload"]};
        Demand(payload.object.Kind == JsonKind::Object, "payload 必须是对象");
        // Source is the payload exactly as it stands in the text, from brace to brace, so even a
        // blank added inside it is refused. With this check before Describe, a payload edited by
        // hand is reported as a wrong hash and not as a wrong field.
        Demand(Sha256Hex(payload.object.Source) == layout.ContentHash, "contentHash 与文件 payload 字节不一致");
        Describe(layout, payload);
        return layout;
    });
}

}  // namespace DadaZARA::RopeLayoutV2Json
