#pragma once
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/reflection/ContentFindings.h"

namespace pugi {
class xml_node;
}  // namespace pugi

namespace engine {

// Reads all content once, packaged or remote, as the game will: every screen and scene is built out of sight, with the
// parts that it keeps for later, and every data file read as the class that its root names. The game's own classes must
// have been made known before.
class ContentCheck {
public:
    using Read = std::function<std::optional<std::string>(const std::string& file)>;
    explicit ContentCheck(Read package) : package(std::move(package)) {}
    std::vector<std::string> Mistakes();  // "screens/Login.xml:12: …"

private:
    void CheckEntries(const pugi::xml_node& entries, const Read& read);
    void CheckData(const std::string& text, const std::string& file);
    void Build(const TemplateRef& screen, bool isRectangle);

    Read package;
    ContentFindings findings;
    std::set<std::string, std::less<>> dataRoots;  // that some file has
    Node *hidden = nullptr, *hiddenInSpace = nullptr;
};

}  // namespace engine
