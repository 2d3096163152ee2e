/*
 * Keeps values in a map, reads them from one text file when constructed and writes the whole map
 * back in `Save`. `Load` accepts a file only if its first line, each value line and the final
 * count are right; otherwise the constructor drops what was read and renames the file. `changed`
 * links the setters to `Save`, which does nothing while it is false. `Files` is held by reference
 * and has to outlive the object.
 */
#include "storage/Preferences.h"

#include "core/Log.h"
#include "core/formats/Scan.h"
#include "storage/Files.h"

// One line per value, with tabs between its parts; the last line counts them, so a cut file is noticed:
//
//     preferences 1
//     integer  guideRecord.welcome  1
//     text     LocalData            {"LocalizationPreference":…}
//     end      2

namespace engine {
namespace {

// Compared as a whole, so a file that starts with anything else counts as damaged.
constexpr std::string_view FirstLine = "preferences 1";

// Keeps line feeds and tabs out of the parts, as they separate lines and parts. The backslash is
// doubled so that a text of backslash and "n" doesn't come back as a line feed.
std::string Escaped(std::string_view text) {
    std::string line;
    for (char c : text) {
        if (c == '\\')
            line += "\\\\";
        else if (c == '\n')
            line += "\\n";
        else if (c == '\t')
            line += "\\t";
        else
            line += c;
    }
    return line;
}

std::string Unescaped(std::string_view line) {
    std::string text;
    for (std::size_t i = 0; i < line.size(); ++i) {
        // A lone backslash at the end has nothing to escape and stays as it is.
        if (line[i] != '\\' || i + 1 == line.size()) {
            text += line[i];
            continue;
        }
        char c = line[++i];
        text += c == 'n' ? '\n' : c == 't' ? '\t' : c;
    }
    return text;
}

}  // namespace

Preferences::Preferences(Files& files, std::string name) : files(files), name(std::move(name)) {
    // A missing file, as on the first run, is no damage and leaves the map empty.
    if (!files.Exists(this->name)) return;
    std::optional<std::string> content = files.Read(this->name);
    if (content && Load(*content)) return;
    // `Load` stores values as it goes, so those before the damage have to be taken out again.
    values.clear();
    Log::Error("[Preferences] \"{}\" is damaged; it is kept as \"{}.damaged\"", this->name, this->name);
    // Out of the way of the next `Save`, which would otherwise replace it.
    files.Rename(this->name, this->name + ".damaged");
}

bool Preferences::Load(std::string_view content) {
    if (TakeUntil(content, '\n') != FirstLine) return false;
    while (!content.empty()) {
        std::string_view line = TakeUntil(content, '\n');
        std::string_view kind = TakeUntil(line, '\t');
        std::int32_t integer = 0;
        if (kind == "end") {
            // Nothing may follow the count. As it is compared with the size of the map, a key that
            // stands twice fails too: two lines, one entry.
            return content.empty() && ParseExactly(line, integer) &&
                   integer == static_cast<std::int32_t>(values.size());
        }
        std::string key = Unescaped(TakeUntil(line, '\t'));
        if (kind == "text") {
            // All that remains of the line, since tabs within the text are escaped.
            values[key] = Unescaped(line);
        } else if (kind == "integer" && ParseExactly(line, integer)) {
            values[key] = integer;
        } else {
            return false;
        }
    }
    return false;
}

std::string Preferences::Text(std::string_view key, std::string_view fallback) const {
    auto found = values.find(key);
    // `get_if` gives null for a value of the other kind, which then gets the fallback like a
    // missing key.
    const std::string* text = found == values.end() ? nullptr : std::get_if<std::string>(&found->second);
    return text ? *text : std::string(fallback);
}

std::int32_t Preferences::Integer(std::string_view key, std::int32_t fallback) const {
    auto found = values.find(key);
    const std::int32_t* integer = found == values.end() ? nullptr : std::get_if<std::int32_t>(&found->second);
    return integer ? *integer : fallback;
}

void Preferences::Set(std::string_view key, std::string_view text) {
    values.insert_or_assign(std::string(key), std::string(text));
    changed = true;
}

void Preferences::Set(std::string_view key, std::int32_t integer) {
    values.insert_or_assign(std::string(key), integer);
    changed = true;
}

void Preferences::Delete(std::string_view key) {
    auto found = values.find(key);
    if (found == values.end()) return;
    values.erase(found);
    changed = true;
}

void Preferences::DeleteAll() {
    // Earlier unsaved changes still count when the map is empty by now.
    changed = changed || !values.empty();
    values.clear();
}

bool Preferences::Save() {
    if (!changed) return true;
    std::string content = std::string(FirstLine) + "\n";
    for (const auto& [key, value] : values) {
        const std::string* text = std::get_if<std::string>(&value);
        content += text ? "text\t" : "integer\t";
        content += Escaped(key) + "\t";
        content += text ? Escaped(*text) : std::to_string(std::get<std::int32_t>(value));
        content += "\n";
    }
    content += "end\t" + std::to_string(values.size()) + "\n";
    // After a failed write `changed` stays true, so the next `Save` tries again.
    changed = !files.Write(name, content);
    return !changed;
}

}  // namespace engine
