#pragma once
#include <string>
#include <string_view>

// Lays a title out for a narrow card. Its length counts in units: a CJK character, or a word of any other script.
namespace MainGame::TopicTitleFormatter {

// Up to two units, or without CJK: one line. Up to four: two and the rest. More: four in a smaller size, and the rest.
std::string Format(std::string_view title);
std::string Normalize(std::string_view title);  // without size tags and line breaks

bool IsCjk(char32_t character);  // with the punctuation, kana, Hangul and full-width forms among the ideographs
bool ContainsCjk(std::string_view text);
size_t CountUnits(std::string_view text);
// Places are in bytes. After the first unit from `start` on, and after the first so many; npos when there are fewer.
size_t UnitEnd(std::string_view text, size_t start);
size_t FindSplitIndex(std::string_view text, size_t unitCount);

}  // namespace MainGame::TopicTitleFormatter
