/*
 * Loads a folder of XML tables into rows, checks them against the forms file beside the folder,
 * and answers look-ups. TableReader does its work in its constructor: patterns first, then each
 * file section by section, and at the end the checks of names that point to other sections.
 * Mistakes don't stop it; they gather in one list that the File objects share, and ThrowMistakes
 * raises them together. The rows go straight into the map that Tables owns, so they outlive the
 * reader. Afterwards Row and Tables only read.
 */
#include "tables/Tables.h"

#include <algorithm>
#include <fstream>
#include <functional>
#include <list>
#include <pugixml.hpp>
#include <set>
#include <sstream>

#include "core/formats/Authored.h"
#include "core/formats/Nearest.h"

namespace localserver {

namespace fs = std::filesystem;

const Cell& Row::Find(std::string_view column) const {
    static const Cell none{.integer = 0};
    // A row without cells stands for a look-up that found nothing, so any column may be asked of
    // it; in a row that was read, an unknown column is an error of the program.
    if (cells.empty()) return none;
    const auto found = cells.find(column);
    if (found == cells.end())
        throw std::logic_error("A table is asked for a column that it lacks: " + std::string(column));
    return found->second;
}

long long Row::Integer(std::string_view column) const {
    const Cell& cell = Find(column);
    if (!cell.integer)
        throw std::logic_error("A table is asked for a number in a column of texts: " + std::string(column));
    return *cell.integer;
}

double Row::Number(std::string_view column) const {
    const Cell& cell = Find(column);
    // Whole-number columns fill only the integer, and so does a fractional one that was left out,
    // which therefore reads as 0.
    return cell.number ? *cell.number : static_cast<double>(Integer(column));
}

namespace {

std::string Quoted(std::string_view text) {
    return '"' + std::string(text) + '"';
}

// A file with the line of each of its elements.
struct File {
    File(fs::path place, std::vector<std::string>& mistakes) : path(std::move(place)), mistakes(mistakes) {
        // Binary, so that the offsets of the XML parser match the bytes of the text in which lines
        // are counted.
        std::ifstream in(path, std::ios::binary);
        std::ostringstream content;
        content << in.rdbuf();
        text = content.str();
        if (const auto unreadable = engine::LoadXml(document, text))
            ComplainAt(static_cast<std::ptrdiff_t>(unreadable->at), in ? unreadable->why : "it cannot be read");
    }

    void Complain(pugi::xml_node where, const std::string& what) { ComplainAt(where.offset_debug(), what); }
    void ComplainAt(std::ptrdiff_t offset, const std::string& what) {
        const auto end = text.begin() + std::clamp<std::ptrdiff_t>(offset, 0, std::ssize(text));
        const auto line = 1 + std::count(text.begin(), end, '\n');
        mistakes.push_back(path.string() + ':' + std::to_string(line) + ": error: " + what);
    }

    const fs::path path;
    std::vector<std::string>& mistakes;
    std::string text;
    pugi::xml_document document;
};

}  // namespace

// Reads all files by their forms and gathers what is wrong. What the rows name is looked up once all of them are there.
class TableReader {
public:
    using Sections = std::map<std::string, std::vector<Row>, std::less<>>;

    TableReader(const fs::path& folder, Sections& sections)
        : sections(sections), forms(fs::path(folder).concat(".xml"), mistakes) {
        ReadPatterns();
        // The set sorts the paths, so mistakes come in the same order whatever order the directory
        // is listed in.
        std::set<fs::path> files;
        if (fs::exists(folder))
            for (const auto& entry : fs::recursive_directory_iterator(folder))
                if (entry.path().extension() == ".xml") files.insert(entry.path());
        for (const pugi::xml_node file : Root().children("file"))
            if (!files.contains(folder / file.attribute("name").value()))
                forms.Complain(file, "there is no table " + Quoted(file.attribute("name").value()));
        // The name is relative to the folder and has forward slashes, as in "server/Draw.xml", to
        // match the name attribute in the forms file on every platform.
        for (const fs::path& file : files) ReadFile(file, file.lexically_relative(folder).generic_string());
        // A row may name one in a file that is read later, so these checks wait until all files
        // are in.
        for (const auto& check : checks) check();
    }

    void ThrowMistakes() const {
        std::string all;
        for (const std::string& mistake : mistakes) all += (all.empty() ? "" : "\n") + mistake;
        if (!all.empty()) throw TableMistakes(all);
    }

private:
    using Columns = std::vector<std::pair<std::string, Form>>;

    pugi::xml_node Root() const { return forms.document.document_element(); }

    void ReadPatterns() {
        for (const pugi::xml_node node : Root().children("form")) try {
                // A broken expression throws before the entry is made, so a column that uses the
                // name is then told that there is no such form.
                patterns[node.attribute("name").value()] = {std::regex(node.attribute("like").value()),
                                                            node.child_value()};
            } catch (const std::regex_error& error) {
                forms.Complain(node, error.what());
            }
    }

    void ReadFile(const fs::path& path, const std::string& name) {
        const pugi::xml_node known = Root().find_child_by_attribute("file", "name", name.c_str());
        File& file = files.emplace_back(path, mistakes);
        const pugi::xml_node root = file.document.document_element();
        // Without a root element there is nothing to compare with the forms. Its sections stay out
        // of the map, which CheckNames relies on.
        if (!root) return;
        if (!known) return file.Complain(root, "nobody reads this table: " + forms.path.string() + " does not name it");

        std::vector<std::string> missing;
        for (const pugi::xml_node form : known.children())
            if (form.name() != std::string_view("never") && !root.child(form.name())) missing.emplace_back(form.name());
        for (const pugi::xml_node section : root.children()) {
            if (section.type() != pugi::node_element) continue;
            if (const pugi::xml_node form = known.child(section.name())) {
                // Two files have a section of this name.
                const std::string own = section.name();
                // In a file Intro.xml the rows go under "Intro/StoryTriggerData", so those of the
                // two files stay apart.
                ReadSection(file, section, form, own == "StoryTriggerData" ? path.stem().string() + "/" + own : own);
            } else {
                file.Complain(section, "there is no section " + Quoted(section.name()) +
                                           engine::Suggest(section.name(), missing));
                // The section that was probably meant is struck off, so that a misspelled name is
                // not reported again as a missing section.
                std::erase(missing, engine::Nearest(section.name(), missing));
            }
        }
        for (const std::string& section : missing)
            file.Complain(root, "the section " + Quoted(section) + " is missing");
        for (const pugi::xml_node rule : known.children("never")) CheckNever(file, rule);
    }

    // Rows that no single cell shows to be wrong.
    void CheckNever(File& file, pugi::xml_node rule) {
        // Each node that the rule's XPath finds is a mistake, with the rule's text as the message.
        // The expression should select elements, since the node of an attribute match is empty and
        // has no line. One that is malformed counts against the forms file.
        try {
            for (const pugi::xpath_node& found : file.document.select_nodes(rule.attribute("at").value()))
                file.Complain(found.node(), rule.child_value());
        } catch (const pugi::xpath_exception& error) {
            forms.Complain(rule, error.what());
        }
    }

    Columns ColumnsOf(pugi::xml_node form) {
        // A section may borrow the columns of a sibling by naming it in "like". This goes one step
        // only, and "rows" is still taken from the section's own form, because ReadSection looks
        // at that.
        if (const char* other = form.attribute("like").value(); *other) form = form.parent().child(other);
        Columns columns;
        for (const pugi::xml_attribute column : form.attributes()) try {
                if (column.name() == std::string_view("rows")) continue;
                columns.emplace_back(column.name(), Form(column.value(), patterns));
            } catch (const std::invalid_argument& error) {
                // The column is left out and the others are still read, so one run shows the
                // mistakes of all of them.
                forms.Complain(form, std::string(column.name()) + ": " + error.what());
            }
        return columns;
    }

    void ReadSection(File& file, pugi::xml_node section, pugi::xml_node form, const std::string& name) {
        const Columns columns = ColumnsOf(form);
        std::vector<std::string> names;
        for (const auto& [column, unused] : columns) names.push_back(column);
        std::vector<pugi::xml_node> places;
        // This makes the entry even if no row follows, which tells CheckNames that the section was
        // read. References into a std::map stay valid as it grows, so the delayed checks can keep
        // this one.
        std::vector<Row>& rows = sections[name];
        for (const pugi::xml_node info : section.children()) {
            if (info.type() != pugi::node_element) continue;
            if (info.name() != std::string_view("info")) {
                file.Complain(info, "a row is called \"info\", not " + Quoted(info.name()));
                continue;
            }
            for (const pugi::xml_attribute attribute : info.attributes())
                if (std::ranges::count(names, attribute.name()) == 0)
                    file.Complain(info, name + " has no column " + Quoted(attribute.name()) +
                                            engine::Suggest(attribute.name(), names));
                else if (info.attribute(attribute.name()) != attribute)
                    file.Complain(info, std::string(attribute.name()) + " stands twice in this row");
            // The element and its row are added together, since the checks use one index for both
            // to find the line of a mistake.
            places.push_back(info);
            rows.push_back(ReadRow(file, info, columns));
        }
        if (rows.empty() && form.attribute("rows").value() != std::string_view("maybe"))
            file.Complain(section, name + " needs rows");
        for (const auto& [column, how] : columns) {
            // Order and uniqueness need only this section and are checked at once; names have to
            // wait. The delayed check copies places and the form, which end with this call, but
            // refers to the file and the rows, which stay where they are.
            if (how.isUnique || how.counts) CheckOrder(file, places, rows, column, how);
            if (!how.section.empty())
                checks.push_back(
                    [this, &file, places, &rows, column, how] { CheckNames(file, places, rows, column, how); });
        }
    }

    // Every column of the form gets a cell, even if the row lacks the attribute: pugixml gives an
    // empty text for it, and the form decides whether that is allowed.
    static Row ReadRow(File& file, pugi::xml_node info, const Columns& columns) {
        Row row;
        for (const auto& [column, form] : columns) {
            const pugi::xml_attribute attribute = info.attribute(column.c_str());
            try {
                row.cells[column] = form.Read(attribute.value());
            } catch (const std::invalid_argument& right) {
                // A refused cell keeps its text and gets the integer 0, so that CheckOrder can
                // still ask for its number without an exception ending the run.
                row.cells[column] = {.text = attribute.value(), .integer = 0};
                file.Complain(info, attribute ? column + "=" + Quoted(attribute.value()) + " must be " + right.what()
                                              : column + " is missing: it must be " + right.what());
            }
        }
        return row;
    }

    static void CheckOrder(File& file, const std::vector<pugi::xml_node>& places, const std::vector<Row>& rows,
                           const std::string& column, const Form& form) {
        std::set<std::string> seen;
        // Empty cells are not compared for uniqueness. Counting compares with the row directly
        // above, not with a running number: in 1, 2, 5, 6 only the 5 is reported, with 3 as the
        // right value. The first row may start anywhere.
        for (std::size_t i = 0; i < rows.size(); ++i) {
            const std::string& text = rows[i].Text(column);
            if (!text.empty() && !seen.insert(text).second)
                file.Complain(places[i], "another row above has " + column + "=" + Quoted(text) + ", too");
            else if (form.counts && i > 0 && rows[i].Integer(column) != rows[i - 1].Integer(column) + 1)
                file.Complain(places[i], column + "=" + Quoted(text) + " must be one more than in the row above: " +
                                             std::to_string(rows[i - 1].Integer(column) + 1));
        }
    }

    void CheckNames(File& file, const std::vector<pugi::xml_node>& places, const std::vector<Row>& rows,
                    const std::string& column, const Form& form) {
        // Whoever names rows of a file that cannot be read is not to blame.
        if (!sections.contains(form.section) && Root().select_node(("file/" + form.section).c_str())) return;
        std::vector<std::string> known;
        for (const Row& row : sections[form.section])
            if (row.Has(form.column)) known.push_back(row.Text(form.column));
        const auto check = [&](std::size_t row, const std::string& name) {
            // An empty name is one that was left out; whether it may be was settled when the cell
            // was read.
            if (name.empty() || std::ranges::count(known, name) > 0 || (form.takesAll && name == "*")) return;
            file.Complain(places[row], column + " names " + Quoted(name) + ", which is no " + form.column + " of " +
                                           form.section + engine::Suggest(name, known));
        };
        for (std::size_t i = 0; i < rows.size(); ++i) {
            // Lists are checked item by item, and this covers rewards too, as their reader fills
            // the same amounts.
            for (const Amount& amount : rows[i].Amounts(column)) check(i, amount.itemCode);
            if (form.namesOne) check(i, rows[i].Text(column));
        }
    }

    Sections& sections;
    // Has to be declared before the forms, since members are built in this order and loading the
    // forms file may already add to it.
    std::vector<std::string> mistakes;
    File forms;
    Form::Patterns patterns;
    // A list, because the delayed checks hold references to its files, and these must not move
    // when another is added.
    std::list<File> files;
    std::vector<std::function<void()>> checks;
};

Tables::Tables(const fs::path& folder) {
    TableReader reader(folder, sections);
    // Throwing here, inside the constructor, means that no Tables object with mistakes in it ever
    // exists.
    reader.ThrowMistakes();
}

const std::vector<Row>& Tables::Rows(std::string_view section) const {
    static const std::vector<Row> none;
    const auto found = sections.find(section);
    return found == sections.end() ? none : found->second;
}

const Row& Tables::Find(std::string_view section, std::string_view attribute, std::string_view value) const {
    static const Row none;
    // Goes through the rows in order and compares the texts exactly. For a section with rows, a
    // column that it lacks throws instead of finding nothing.
    for (const Row& row : Rows(section))
        if (row.Text(attribute) == value) return row;
    return none;
}

const Row& Tables::Find(std::string_view section, std::string_view attribute, long long value) const {
    // Compares the number as text: 7 finds "7" but not "07" or "7.0".
    return Find(section, attribute, std::to_string(value));
}

}  // namespace localserver
