// Chinese has no blanks between words, and telling them apart takes a dictionary of megabytes. The build has one, and
// the game uses few words, most of two characters: some thousand pairs in each script say enough. Where a pair is one
// word here and of two there (他|的确, 你的|确定), the more frequent reading holds; it is wrong for one in a hundred.
#include "contentbuild/WordPairs.h"

#include <map>

#include "core/formats/Unicode.h"
#include "text/Boundaries.h"

namespace content {
namespace {

// "小镇", "甜品店": so short a text is a name or a label of the game, whatever the dictionary says.
bool IsName(const std::u32string& text, size_t begin, size_t end) {
    constexpr size_t Longest = 3;
    return end - begin <= Longest && begin > 0 && text[begin - 1] == '"' && text[end] == '"';
}

// No reader pauses before 的, nor behind 一.
bool Leans(char32_t before, char32_t behind) {
    return before == U'一' || std::u32string_view(U"的了着著吗嗎吧呢啊们們").find(behind) != std::u32string_view::npos;
}

}  // namespace

std::string WordPairs(const std::vector<std::string>& texts) {
    constexpr int Always = 1000;
    std::map<std::u32string, int> pairs;  // how much more often they are of one word than of two
    for (const std::string& source : texts) {
        std::u32string text;
        for (const char32_t character : engine::Characters(source)) text += character;
        std::vector<char> wordEnds;
        engine::FindBoundaries(text, engine::Boundary::Word, wordEnds);
        for (size_t begin = 0, end = 0; begin < text.size(); begin = end + 1) {
            for (end = begin; end < text.size() && engine::IsCjk(text[end]);) ++end;
            const bool isName = IsName(text, begin, end);
            for (size_t i = begin + 1; i < end; ++i) {
                const bool isOne = isName || Leans(text[i - 1], text[i]);
                pairs[text.substr(i - 1, 2)] += isOne ? Always : wordEnds[i - 1] ? -1 : 1;
            }
        }
    }
    std::string joined;
    for (const auto& [pair, surplus] : pairs)
        if (surplus > 0)
            for (const char32_t character : pair) engine::Append(joined, character);
    return joined;
}

}  // namespace content
