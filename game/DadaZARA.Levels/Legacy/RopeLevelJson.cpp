/*
 * Reads and writes the JSON of a schema 1 level. EachField and EachLevelField name each key once
 * and hand it with its field to a visitor, which is a Reader when parsing and a function from
 * Writer::Into when writing. Both visitors work recursively from the level through its ropes down
 * to vectors and numbers. TryParse fills a level that starts with its defaults and turns JSON
 * errors into refusals; judging the values is left to Inspect and the conversion.
 */
#include <fmt/format.h>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Legacy/RopeLevel.h"
#include "core/formats/Json.h"

namespace DadaZARA {

using engine::Json;

namespace {

// ---- The keys, in the order in which they are written

void EachField(auto& rope, const auto& visit) {
    // A field added here is both read and written. Reading goes by key, so the order shapes only
    // the written text.
    visit("name", rope.name);
    visit("segments", rope.segments);
    visit("segLen", rope.segLen);
    visit("radius", rope.radius);
    visit("bendCompliance", rope.bendCompliance);
    visit("damping", rope.damping);
    visit("color", rope.color);
    visit("startCell", rope.startCell);
    visit("endCell", rope.endCell);
    visit("startPayout", rope.startPayout);
    visit("endPayout", rope.endPayout);
    visit("rest", rope.rest);
    visit("points", rope.points);
}

void EachLevelField(auto& level, const auto& visit) {
    visit("schema", level.schema);
    visit("name", level.name);
    visit("note", level.note);
    visit("createdUtc", level.createdUtc);
    visit("bakedWith", level.bakedWith);
    visit("gridSpacing", level.gridSpacing);
    visit("gridHalf", level.gridHalf);
    visit("floorY", level.floorY);
    visit("handleHeight", level.handleHeight);
    visit("ropes", level.ropes);
}

// Four components are a colour, fewer are coordinates: size 2 and index 1 give "y". The index must
// be below the size.
std::string_view ComponentKey(int size, int index) {
    return std::string_view(size == 4 ? "rgba" : "xyz").substr(index, 1);
}

// ---- Reading

struct Reader {
    const Json& json;

    // The visitor itself. A missing or null key leaves the value untouched, which is how defaults
    // survive.
    template <class Value>
    void operator()(std::string_view key, Value& value) const {
        if (!json.AsObject()) throw engine::JsonError("an object is expected");
        if (json[key].HasValue()) Reader{json[key]}.Read(value);
    }

    template <class Scalar>
    void Read(Scalar& value) const {
        // A value that does not convert keeps the default as well, whereas a wrong kind of list or
        // object throws.
        value = json.To<Scalar>().value_or(value);
    }
    template <int Size, class Scalar>
    void Read(glm::vec<Size, Scalar>& vector) const {
        // Components are read one by one, so a rope colour with only "r" keeps its default green,
        // blue and alpha.
        for (int i = 0; i < Size; ++i) (*this)(ComponentKey(Size, i), vector[i]);
    }
    template <class Item>
    void Read(std::vector<Item>& items) const {
        if (!json.AsList()) throw engine::JsonError("a list is expected");
        // Each item starts from its type's own defaults, so an empty object among the ropes is a
        // default RopeLevelStrand.
        for (const Json& item : *json.AsList()) Reader{item}.Read(items.emplace_back(Item{}));
    }
    template <class Value>
    void Read(std::optional<Value>& value) const {
        // Reached only if the key has a value, so an absent or null list stays unset, while []
        // becomes a list that is set but empty.
        Read(value.emplace());
    }
    void Read(RopeLevelStrand& rope) const { EachField(rope, *this); }
};

// ---- Writing

struct Writer {
    bool pretty;
    int depth = 0;

    // One entry a line.
    std::string Block(char opening, const std::vector<std::string>& entries, char closing) const {
        // Entries stand one level deeper than the closing bracket, at four spaces a level. Compact
        // text has no line breaks, but keeps the space after a colon and those inside the braces
        // of a vector.
        const auto line = [&](int level) { return pretty ? "\n" + std::string(4 * level, ' ') : ""; };
        std::string text(1, opening);
        for (const std::string& entry : entries)
            text += (&entry == entries.data() ? "" : ",") + line(depth + 1) + entry;
        return text + line(depth) + closing;
    }
    // The returned function refers to members, which must outlive it. Its inner writer is one
    // level deeper, so that nested blocks are indented under their key.
    auto Into(std::vector<std::string>& members) const {
        return [&members, inner = Writer{pretty, depth + 1}](std::string_view key, const auto& value) {
            members.push_back(fmt::format("\"{}\": {}", key, inner.Text(value)));
        };
    }

    std::string Text(int value) const { return std::to_string(value); }
    std::string Text(float value) const {
        // JSON has no NaN or infinity, so both are written as 0. This also drops the sign of a
        // negative zero.
        if (!std::isfinite(value) || value == 0) return "0";
        const double rounded = engine::ParseDouble(engine::General(value, 7)).value_or(0);
        const std::string plain = engine::FormatNumber(rounded, "0.#######");
        // Seven digits keep 0.06625 from showing its float error. A value such as 0.00000001
        // vanishes in seven decimals, so it is written in round-trip form instead of as 0.
        return plain == "0" || plain == "-0" ? RopeGridBoard::Roundtrip(value) : plain;
    }
    std::string Text(const std::string& value) const {
        std::string text;
        RopeBoardHash::AppendQuoted(text, value);
        return text;
    }
    template <int Size, class Scalar>
    std::string Text(const glm::vec<Size, Scalar>& vector) const {
        std::vector<std::string> members;
        for (int i = 0; i < Size; ++i) Into(members)(ComponentKey(Size, i), vector[i]);
        return fmt::format("{{ {} }}", fmt::join(members, ", "));
    }
    template <class Item>
    std::string Text(const std::vector<Item>& items) const {
        std::vector<std::string> entries;
        for (const Item& item : items) entries.push_back(Writer{pretty, depth + 1}.Text(item));
        // Rest lengths share one line, while ropes and points get a line or block each.
        return std::is_same_v<Item, float> ? fmt::format("[{}]", fmt::join(entries, ", ")) : Block('[', entries, ']');
    }
    std::string Text(const std::optional<std::vector<float>>& rest) const { return rest ? Text(*rest) : "null"; }
    // Unlike rest, missing points are written as an empty list and are read back as one, not as
    // absent.
    std::string Text(const std::optional<std::vector<Vec3>>& points) const {
        return Text(points.value_or(std::vector<Vec3>()));
    }
    std::string Text(const RopeLevelStrand& rope) const {
        std::vector<std::string> members;
        EachField(rope, Into(members));
        return Block('{', members, '}');
    }
};

}  // namespace

std::optional<RopeLevel> RopeLevel::TryParse(std::string_view json, std::string& error) {
    constexpr std::string_view Malformed = "JSON 解析失败：{0}";
    return TryMake(error, [&] {
        Demand(!json.empty(), "内容为空");
        std::string reason;
        const auto root = engine::ParseJson(json, reason);
        Demand(root.has_value(), Malformed, reason);
        Demand(root->AsObject(), "JSON 里没有关卡对象");
        RopeLevel level;
        // A JsonError from any depth is caught here and refused with the same wording as malformed
        // text.
        try {
            EachLevelField(level, Reader{*root});
        } catch (const engine::JsonError& mistake) {
            Demand(false, Malformed, mistake.what());
        }
        return level;
    });
}

// The level's own braces are at depth 0, and Into puts its members at depth 1. Values are written
// as they stand: rounding lengths is up to Round.
std::string RopeLevel::ToJson(bool pretty) const {
    const Writer writer{pretty};
    std::vector<std::string> members;
    EachLevelField(*this, writer.Into(members));
    return writer.Block('{', members, '}');
}

}  // namespace DadaZARA
