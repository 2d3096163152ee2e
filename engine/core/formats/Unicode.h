#pragma once
#include <cstddef>
#include <iterator>
#include <string>
#include <string_view>

// UTF-8 texts read character by character. Damaged bytes count as one U+FFFD each, so nothing here fails.
namespace engine {

// for (char32_t character : Characters(text)) …
class Characters {
public:
    class Iterator {
    public:
        using value_type = char32_t;
        using difference_type = std::ptrdiff_t;
        using iterator_category = std::input_iterator_tag;
        using pointer = void;
        using reference = char32_t;

        explicit Iterator(std::string_view rest) : rest(rest) { Read(); }
        char32_t operator*() const { return character; }
        // The bytes that make up this character.
        std::string_view Bytes() const { return rest.substr(0, size); }
        Iterator& operator++() {
            rest.remove_prefix(size);
            Read();
            return *this;
        }
        bool operator==(const Iterator& other) const { return rest.size() == other.rest.size(); }

    private:
        void Read();
        std::string_view rest;
        char32_t character = 0;
        size_t size = 0;
    };

    explicit Characters(std::string_view text) : text(text) {}
    Iterator begin() const { return Iterator(text); }
    Iterator end() const { return Iterator(text.substr(text.size())); }

private:
    std::string_view text;
};

void Append(std::string& text, char32_t character);

size_t CharacterCount(std::string_view text);
// The first `count` characters; all of a shorter text.
std::string_view FirstCharacters(std::string_view text, size_t count);
// Length in 16-bit units, for limits and formats that are counted so.
size_t Utf16Length(std::string_view text);
// No stray, overlong or surrogate bytes.
bool IsValidUtf8(std::string_view text);

// White space of every script, the full-width blank U+3000 included.
bool IsWhiteSpace(char32_t character);
std::string_view TrimStart(std::string_view text);
std::string_view TrimEnd(std::string_view text);
std::string_view Trim(std::string_view text);
bool IsBlank(std::string_view text);  // also when empty

// The same in every language. Latin, Greek, Cyrillic and full-width letters; one character stays one.
char32_t ToUpper(char32_t character);
char32_t ToLower(char32_t character);
std::string ToUpper(std::string_view text);
std::string ToLower(std::string_view text);
// Compares character by character, not by a language's rules.
bool EqualsIgnoreCase(std::string_view a, std::string_view b);

bool IsCjk(char32_t character);  // ideographs
// The value of a decimal digit of any script; -1 for anything else.
int DigitValue(char32_t character);

}  // namespace engine
