#include "contentbuild/Source.h"

#include <fmt/format.h>

#include <algorithm>
#include <fstream>
#include <ranges>
#include <set>
#include <sstream>

#include "core/formats/Authored.h"
#include "core/formats/Nearest.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"

namespace content {
namespace fs = std::filesystem;

std::string Mistakes::Told() const {
    return fmt::format("{}", fmt::join(all, "\n"));
}

void Mistakes::Throw() const {
    if (!all.empty()) throw Mistake(Told());
}

void Mistakes::Add(const std::string& lines) {
    std::istringstream in(lines);
    for (std::string line; std::getline(in, line);)
        if (std::ranges::count(all, line) == 0) all.push_back(line);
}

std::string ReadFile(const fs::path& file) {
    std::ifstream in(file, std::ios::binary);
    if (!in) throw Mistake(file.string() + ":1: error: cannot be read");
    return {std::istreambuf_iterator<char>(in), {}};
}

void WriteFile(const fs::path& file, std::string_view bytes) {
    std::error_code none;
    if (fs::file_size(file, none) == bytes.size() && !none && ReadFile(file) == bytes) return;
    if (file.has_parent_path()) fs::create_directories(file.parent_path());
    fs::path part = file;
    part += ".part";
    std::ofstream out(part, std::ios::binary);
    out.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    out.close();
    if (!out) throw std::runtime_error(file.string() + " cannot be written");
    fs::rename(part, file);
}

std::string Hash(std::string_view bytes) {
    return engine::crypto::Hex(engine::crypto::Sha256(bytes));
}

std::vector<fs::path> FilesBelow(const fs::path& folder) {
    std::vector<fs::path> files;
    if (!fs::exists(folder)) return files;
    if (fs::is_regular_file(folder)) return {folder};
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        const fs::path& path = entry.path();
        const bool content = path.filename().string()[0] != '.' && path.extension() != ".md";
        if (entry.is_regular_file() && content) files.push_back(path);
    }
    std::sort(files.begin(), files.end());
    return files;
}

std::vector<std::string> Words(std::string_view text) {
    std::istringstream in{std::string(text)};
    return {std::istream_iterator<std::string>(in), {}};
}

bool IsChinese(std::string_view text) {
    const engine::Characters characters(text);
    return std::any_of(characters.begin(), characters.end(), engine::IsCjk);
}

static void Refuse(const fs::path& file, const std::string& text, const engine::Unreadable& unreadable) {
    const auto line = 1 + std::count(text.begin(), text.begin() + static_cast<ptrdiff_t>(unreadable.at), '\n');
    throw Mistake(fmt::format("{}:{}: error: {}", file.string(), line, unreadable.why));
}

std::string ReadText(const fs::path& file) {
    std::string text = ReadFile(file);
    if (const auto unreadable = engine::FindUnreadable(text)) Refuse(file, text, *unreadable);
    return text;
}

Document::Document(fs::path path, std::string content) : file(std::move(path)), text(std::move(content)) {
    if (const auto unreadable = engine::LoadXml(tree, text, pugi::parse_default | pugi::parse_ws_pcdata_single))
        Refuse(file, text, *unreadable);
}

std::string Document::Complaint(pugi::xml_node where, std::string_view what) const {
    const auto offset = std::clamp<ptrdiff_t>(where.offset_debug(), 0, text.size());
    const auto line = 1 + std::count(text.begin(), text.begin() + offset, '\n');
    return fmt::format("{}:{}: error: {}", file.string(), line, what);
}

void Document::Fail(pugi::xml_node where, std::string_view what) const {
    throw Mistake(Complaint(where, what));
}

void Document::Expect(pugi::xml_node node, const Elements& known) const {
    Mistakes mistakes;
    const auto expect = [&](const char* name, const std::vector<std::string>& names) {
        if (std::ranges::count(names, name) > 0) return;
        mistakes.None(
            [&] { Fail(node, fmt::format("nobody reads \"{}\" here{}", name, engine::Suggest(name, names))); });
    };
    const auto names = std::views::keys(known);
    expect(node.name(), {names.begin(), names.end()});
    if (const auto element = known.find(node.name()); element != known.end())
        for (const pugi::xml_attribute attribute : node.attributes()) expect(attribute.name(), element->second);
    for (const pugi::xml_node child : node.children())
        if (child.type() == pugi::node_element) mistakes.None([&] { Expect(child, known); });
    mistakes.Throw();
}

std::vector<double> Document::Numbers(pugi::xml_node node, const char* attribute) const {
    std::vector<double> numbers;
    for (const std::string& word : Words(node.attribute(attribute).value())) {
        size_t used = 0;
        try {
            numbers.push_back(std::stod(word, &used));
        } catch (const std::exception&) {
        }
        if (used != word.size()) Fail(node, fmt::format("{}: \"{}\" is not a number", attribute, word));
    }
    return numbers;
}

double Document::Number(pugi::xml_node node, const char* attribute, double fallback) const {
    if (!node.attribute(attribute)) return fallback;
    const auto numbers = Numbers(node, attribute);
    if (numbers.size() != 1) Fail(node, fmt::format("{} must be one number", attribute));
    return numbers.front();
}

std::string Document::Text(pugi::xml_node node, const char* attribute) const {
    const std::string value = node.attribute(attribute).value();
    if (value.empty()) Fail(node, fmt::format("<{}> needs {}", node.name(), attribute));
    return value;
}

std::vector<std::pair<std::string, std::shared_ptr<const Document>>> Document::Family(std::string_view pattern) const {
    std::vector<std::pair<std::string, std::shared_ptr<const Document>>> members;
    std::set<std::string> names;
    for (const pugi::xml_node row : Root().children()) {
        if (row.type() != pugi::node_element || row.name() == pattern) continue;
        const std::string name = Text(row, "name");
        if (!names.insert(name).second) Fail(row, fmt::format("\"{}\" has a row already", name));
        std::string filled = text;
        for (const pugi::xml_attribute attribute : row.attributes()) {
            const std::string gap = fmt::format("{{{}}}", attribute.name()), value = attribute.value();
            for (size_t at = 0; (at = filled.find(gap, at)) != filled.npos; at += value.size())
                filled.replace(at, gap.size(), value);
        }
        members.emplace_back(name, std::make_shared<const Document>(file, std::move(filled)));
    }
    return members;
}

}  // namespace content
