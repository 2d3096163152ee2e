#pragma once

#include <filesystem>
#include <map>
#include <memory>
#include <pugixml.hpp>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

namespace content {

// Something wrong in a source file, told as "file:line: error: what", so that editors jump to it.
struct Mistake : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Gathers them, so that whoever has made several hears of all at once.
class Mistakes {
public:
    // Does the step, and returns whether it found nothing wrong.
    template <class Step>
    bool None(Step step) {
        try {
            step();
            return true;
        } catch (const Mistake& mistake) {
            Add(mistake.what());
            return false;
        }
    }
    void Add(const std::string& lines);  // several steps may trip over the same line
    std::string Told() const;            // a line each; empty for none
    void Throw() const;                  // if there are any

private:
    std::vector<std::string> all;
};

std::string ReadFile(const std::filesystem::path& file);
std::string ReadText(const std::filesystem::path& file);  // fails when it is none, or a merge has left its marks

// Leaves an equal file untouched, and never leaves half a file behind.
void WriteFile(const std::filesystem::path& file, std::string_view bytes);

// SHA-256 in hex.
std::string Hash(std::string_view bytes);

// All files below a folder, sorted, but for hidden ones and notes (.md); none if there is no such folder. A file is its
// own.
std::vector<std::filesystem::path> FilesBelow(const std::filesystem::path& folder);

std::vector<std::string> Words(std::string_view text);
bool IsChinese(std::string_view text);  // a character of it is enough

// An XML file that knows the lines of its elements.
class Document {
public:
    explicit Document(const std::filesystem::path& file) : Document(file, ReadFile(file)) {}
    Document(std::filesystem::path file, std::string text);

    pugi::xml_node Root() const { return tree.document_element(); }
    std::string Complaint(pugi::xml_node where, std::string_view what) const;  // "file:line: error: what"
    [[noreturn]] void Fail(pugi::xml_node where, std::string_view what) const;

    // Fails on elements and attributes below `node` that `known` does not have: whoever reads the file would pass over
    // a misspelt one.
    using Elements = std::map<std::string, std::vector<std::string>>;  // with their attributes
    void Expect(pugi::xml_node node, const Elements& known) const;

    // The attribute's number or numbers; fails on anything else.
    double Number(pugi::xml_node node, const char* attribute, double fallback = 0) const;
    std::vector<double> Numbers(pugi::xml_node node, const char* attribute) const;

    // The attribute's text; fails when it is missing or empty.
    std::string Text(pugi::xml_node node, const char* attribute) const;

    // Things alike come from one file: a `pattern` element, and beside it a row with a name for each of them. Each gets
    // the file with "{title}" and the like filled in from its row.
    std::vector<std::pair<std::string, std::shared_ptr<const Document>>> Family(std::string_view pattern) const;

private:
    std::filesystem::path file;
    std::string text;
    pugi::xml_document tree;
};

}  // namespace content
