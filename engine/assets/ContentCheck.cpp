/*
 * Tries out the packaged content and the bundles of the packaged catalog and returns what is wrong
 * with them. Mistakes() has CheckEntries() go through each list, which builds screens and scenes
 * below hidden nodes with Build() and reads data files into objects with CheckData(). A
 * ContentError becomes a line in the findings instead of ending the run. Data classes without a
 * file and the parts collected meanwhile come last.
 */
#include "assets/ContentCheck.h"

#include <pugixml.hpp>
#include <sstream>

#include "assets/ContentNames.h"
#include "core/Application.h"
#include "core/Node.h"
#include "core/reflection/DataClass.h"
#include "core/reflection/DataClasses.h"
#include "ui/Audience.h"
#include "ui/Sprites.h"

namespace engine {

std::vector<std::string> ContentCheck::Mistakes() {
    Application& application = Application::Current();
    Node& out = application.world.Scene().AddChild("check", Node::Shape::Point);
    out.SetActive(false);
    hidden = &out.AddChild("screens", Node::Shape::Rectangle);
    hiddenInSpace = &out.AddChild("things", Node::Shape::Point);

    application.Service<Audience>().watches = false;  // so no picture is decoded
    // Pictures that come later; that there are some of these names is settled by the content build.
    auto& more = application.Service<Sprites>().more;
    const auto findMore =
        std::exchange(more, [blank = std::make_shared<const Sprite>()](const std::string&) { return blank; });

    pugi::xml_document index, catalog;
    index.load_string(package("index.xml").value_or("").c_str());
    CheckEntries(index.document_element(), package);
    catalog.load_string(package("catalog.xml").value_or("").c_str());
    for (const pugi::xml_node bundle : catalog.document_element().children("bundle")) {
        const std::string bytes = package("remote/" + std::string(bundle.attribute("file").value())).value_or("");
        // The attribute holds offset and length: '4 3' in "cakered" is "red". An entry without
        // them, or with an offset beyond the bytes, counts as a missing file.
        CheckEntries(bundle, [&](const std::string& file) -> std::optional<std::string> {
            size_t from = 0, size = 0;
            std::istringstream place(bundle.find_child_by_attribute("file", file.c_str()).attribute("from").value());
            return place >> from >> size && from <= bytes.size() ? std::optional(bytes.substr(from, size))
                                                                 : std::nullopt;
        });
    }
    // Only now is dataRoots complete, with the package and all bundles read.
    for (const std::string_view root : DataClassRoots())
        if (!dataRoots.contains(root))
            findings.Note("data:1: no file begins with <" + std::string(root) +
                          ">, which the game reads: is one missing?");
    // By index and with a copy of the entry, because the list may grow and move while Build()
    // runs.
    for (size_t i = 0; i < findings.parts.size(); ++i) {
        const auto [part, isRectangle] = findings.parts[i];  // building it may add more
        Build(part, isRectangle);
    }

    more = findMore;
    Destroy(out);
    return findings.mistakes;
}

void ContentCheck::CheckEntries(const pugi::xml_node& entries, const Read& read) {
    Templates& templates = Application::Current().Service<Templates>();
    for (const pugi::xml_node entry : entries.children()) {
        const std::string_view kind = entry.name();
        if (kind != "screen" && kind != "scene" && kind != "data") continue;
        const std::string file = entry.attribute("file").value();
        // Each file is tried on its own, so a broken one is noted and the next is still read.
        try {
            const auto text = read(file);
            if (!text)
                findings.Note(file + ": there is no such file");
            else if (kind == "data")
                CheckData(*text, file);
            else
                Build(templates.Parse(*text, file, ModuleOf(file)), kind == "screen");
        } catch (const ContentError& error) {
            findings.Note(error.what());
        }
    }
}

void ContentCheck::CheckData(const std::string& text, const std::string& file) {
    const std::string root(RootName(text));
    const DataClass* known = DataClass::Find(root);
    dataRoots.insert(root);
    if (!known)
        throw ContentError(file, 1,
                           "the game knows no data class " + root + ": a misspelt root, or REGISTER_DATA lacks it");
    const auto data = known->make();
    const size_t before = findings.mistakes.size();
    ReadData(text, file, known->type(), data.get());
    // ReadData() can note mistakes without throwing, which the count shows. An object that was not
    // read without mistakes is not handed to loaded().
    if (findings.mistakes.size() == before) known->loaded(data.get());
}

void ContentCheck::Build(const TemplateRef& screen, bool isRectangle) {
    try {
        // What is built stays below the hidden nodes until Mistakes() destroys them.
        screen->Instantiate(isRectangle ? *hidden : *hiddenInSpace);
    } catch (const ContentError& error) {
        findings.Note(error.what());
    } catch (const std::exception&) {
        // A component misses the running game, which is not its file's fault.
    }
}

}  // namespace engine
