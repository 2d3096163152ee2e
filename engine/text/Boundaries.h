#pragma once

#include <span>
#include <vector>

namespace engine {

enum class Boundary {
    Line,         // a line may end here
    ChineseLine,  // the same, with curly quotes as the opening and closing marks that they are in Chinese, and a
                  // short 《title》 in one piece
    Word,         // of a Chinese text; takes ICU's dictionary
    Sign,         // what a reader takes for one character ends here: a letter with its accents, a flag, a family
};

// For each character, whether there is such a boundary behind it, by Unicode's rules.
void FindBoundaries(std::span<const char32_t> text, Boundary kind, std::vector<char>& behind);

}  // namespace engine
