/*
 * Checks text that people wrote before pugixml sees it, and turns a failure into a byte offset and
 * a sentence. LoadXml empties the document, asks FindUnreadable for broken UTF-8 or merge marks,
 * and parses what passes. Where Explain has no words for a parser status, pugixml's own
 * description is used.
 */
#include "core/formats/Authored.h"

#include <algorithm>

#include "core/formats/Unicode.h"

namespace engine {

namespace {

// The middle mark needs a line end right behind it, so a line of eight equals signs passes.
constexpr std::string_view MergeMarks[] = {"<<<<<<< ", "=======\n", "=======\r", ">>>>>>> "};

std::string_view Explain(pugi::xml_parse_status status) {
    switch (status) {
        case pugi::status_no_document_element:
            return "the file is empty";
        case pugi::status_end_element_mismatch:
            return "a tag is closed here that is not open, or one above is not closed";
        case pugi::status_bad_attribute:
            return "an attribute must be written name=\"words\"; or the file ends too early";
        case pugi::status_bad_start_element:
        case pugi::status_unrecognized_tag:
            return "this is no tag; in words, < is written &lt;";
        case pugi::status_bad_comment:
            return "a comment must end with -->; or the file ends too early";
        default:
            return {};
    }
}

}  // namespace

std::optional<Unreadable> FindUnreadable(std::string_view text) {
    size_t at = 0;
    const Characters characters(text);
    for (auto character = characters.begin(); character != characters.end(); ++character) {
        const size_t size = character.Bytes().size();
        // A replacement character that was really typed takes three bytes in UTF-8; one that
        // covers a single byte stands for a byte that could not be decoded.
        if (*character == 0xFFFD && size == 1) return Unreadable{at, "this is not UTF-8: save the file as UTF-8"};
        at += size;
    }
    // Steps from line start to line start. Without a further newline, min gives the last index and
    // + 1 ends the loop.
    for (at = 0; at < text.size(); at = std::min(text.find('\n', at), text.size() - 1) + 1)
        for (const std::string_view mark : MergeMarks)
            if (text.substr(at).starts_with(mark))
                return Unreadable{at, "a merge has left its marks here: keep what is right and take them away"};
    return std::nullopt;
}

std::optional<Unreadable> LoadXml(pugi::xml_document& document, std::string_view text, unsigned options) {
    document.reset();
    if (auto unreadable = FindUnreadable(text)) return unreadable;
    const auto result = document.load_buffer(text.data(), text.size(), options, pugi::encoding_utf8);
    if (result) return std::nullopt;
    // A failed parse can leave the nodes read so far.
    document.reset();
    const std::string_view why = Explain(result.status);
    const size_t at = std::min(static_cast<size_t>(std::max<ptrdiff_t>(result.offset, 0)), text.size());
    return Unreadable{at, why.empty() ? result.description() : std::string(why)};
}

}  // namespace engine
