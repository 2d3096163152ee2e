/*
 * Turns a source text into characters that each point to a span, which is a complete style and not
 * a change of style. ReadMarkup walks the source once and offers what looks like a tag to
 * TagReader, which keeps the open tags with their styles; what it refuses is shown as text. Both
 * fill the same result, the reader its spans and links, ReadMarkup its characters.
 */
#include "text/Markup.h"

#include <algorithm>

#include "core/formats/Scan.h"
#include "core/formats/Unicode.h"

namespace engine {

namespace {

constexpr std::string_view Guard = "\u2060";  // EscapeMarkup puts it behind "<"
constexpr std::u32string_view LineEnds = U"\n\v\r\u0085\u2028\u2029";
constexpr float LargestSize = 500;
constexpr std::size_t MostOpen = 64;  // closing one costs a step for each that it overlaps

std::optional<float> ParseSize(std::string_view text) {
    float size = 0;
    // Written this way round, the test also refuses a size that is not a number.
    if (!ParseExactly(text, size) || !(size > 0)) return {};
    return std::min(size, LargestSize);
}

// Reads tags and knows which are open.
class TagReader {
public:
    explicit TagReader(MarkedText& result) : result(result) {}

    // `tag` is what stands between the angle brackets. False if it is none of ours.
    bool Read(std::string_view tag) {
        if (tag.starts_with('/')) return Close(tag.substr(1));
        if (open.size() == MostOpen) return false;
        const std::size_t equals = tag.find('=');
        const std::string_view name = tag.substr(0, equals);
        std::string_view value = equals == tag.npos ? "" : tag.substr(equals + 1);
        if (value.size() >= 2 && value.front() == '"' && value.back() == '"') value = value.substr(1, value.size() - 2);
        TextSpan span = Current();
        // Apply may have changed the span before it refuses; it is a copy, so the open tags stay
        // as they were.
        if (!Apply(name, value, equals != tag.npos, span)) return false;
        open.push_back({name, span});
        Use(span);
        return true;
    }

    std::uint32_t SpanIndex() const { return index; }

private:
    struct Open {
        std::string_view name;
        TextSpan span;
    };

    TextSpan Current() const { return open.empty() ? result.spans.front() : open.back().span; }

    bool Apply(std::string_view name, std::string_view value, bool hasValue, TextSpan& span) {
        if (name == "color") {
            for (const auto& [word, hex] :
                 {std::pair("white", "#FFF"), {"red", "#F00"}, {"green", "#0F0"}, {"yellow", "#FF0"}})
                if (value == word) value = hex;
            return value.starts_with('#') && TextForm<Color>::Parse(value, span.color.emplace());
        }
        if (name == "size") return (span.size = ParseSize(value)).has_value();
        if (name == "link" && !value.empty()) {
            // Each link tag gets an entry of its own, so two with the same value stay apart as
            // spans.
            span.link = static_cast<int>(result.links.size());
            result.links.emplace_back(value);
            return true;
        }
        // Only b, i and u are left, and they take no value; a link with an empty one is refused
        // here too.
        if (hasValue) return false;
        if (name == "b") return span.bold = true;
        if (name == "i") return span.italic = true;
        if (name == "u") return span.underlined = true;
        return false;
    }

    // Tags may overlap: the ones that were opened inside the closed one go on without it.
    bool Close(std::string_view name) {
        // Searched from the innermost outwards, so of two open tags with one name the later is
        // closed.
        const auto last = std::find_if(open.rbegin(), open.rend(), [=](const Open& tag) { return tag.name == name; });
        if (last == open.rend()) return false;
        const auto closed = std::prev(last.base());
        // Starts from the style below the closed tag and lays the later tags on it again, each
        // adding just its own property. With b, size and i open in this order, closing size leaves
        // b, then b with i.
        TextSpan without = closed == open.begin() ? result.spans.front() : std::prev(closed)->span;
        for (auto tag = std::next(closed); tag != open.end(); ++tag) {
            Copy(tag->name, tag->span, without);
            tag->span = without;
        }
        open.erase(closed);
        Use(Current());
        return true;
    }

    static void Copy(std::string_view name, const TextSpan& from, TextSpan& to) {
        if (name == "color") to.color = from.color;
        if (name == "size") to.size = from.size;
        if (name == "link") to.link = from.link;
        if (name == "b") to.bold = true;
        if (name == "i") to.italic = true;
        if (name == "u") to.underlined = true;
    }

    void Use(const TextSpan& span) {
        const auto known = std::find(result.spans.begin(), result.spans.end(), span);
        // Taken before push_back, which invalidates `known`; a new span gets just this place. A
        // return to an earlier style finds its old index: plain, bold, plain gives 0, 1, 0.
        index = static_cast<std::uint32_t>(known - result.spans.begin());
        if (known == result.spans.end()) result.spans.push_back(span);
    }

    MarkedText& result;
    std::vector<Open> open;
    std::uint32_t index = 0;
};

}  // namespace

void ReadMarkup(std::string_view source, bool markup, MarkedText& result) {
    result.characters.clear();
    result.spans.assign(1, {});
    result.links.clear();
    TagReader tags(result);
    for (std::string_view rest = source; !rest.empty();) {
        if (markup && rest.front() == '<') {
            // Another opening bracket or a line feed also ends the search, so a lone bracket is
            // shown as text and cannot swallow a real tag that follows it.
            const std::size_t end = rest.find_first_of("<>\n", 1);
            if (end != rest.npos && rest[end] == '>' && tags.Read(rest.substr(1, end - 1))) {
                rest.remove_prefix(end + 1);
                continue;
            }
        }
        const auto offset = static_cast<std::uint32_t>(source.size() - rest.size());
        const Characters::Iterator character(rest);
        char32_t code = *character;
        rest.remove_prefix(character.Bytes().size());
        // Of a CR LF pair the CR is skipped, and the LF with its own offset becomes the one line
        // end.
        if (code == '\r' && rest.starts_with('\n')) continue;
        if (LineEnds.find(code) != LineEnds.npos) code = '\n';
        result.characters.push_back({code, offset, tags.SpanIndex()});
        // The guard kept the bracket from being read as a tag and is itself not shown.
        if (code == '<' && rest.starts_with(Guard)) rest.remove_prefix(Guard.size());
    }
}

}  // namespace engine
