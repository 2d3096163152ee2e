#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "core/Node.h"
#include "core/reflection/Reflect.h"

namespace pugi {
class xml_node;
class xml_document;
}  // namespace pugi

// Screens, scenes and data in XML, read through the descriptions of the classes themselves.
//
//     <LoginPanel phone="card/phone">                          a node with that component; `phone` is its field
//       <Column name="card" style="card" anchor="bottom">      style: a set of attributes from styles.xml
//         <TextField name="phone" GuideAnchor.id="phone"/>     a second component, with a field of its own
//         <Button text="登录" click="Login"/>                   calls the described method of the nearest panel above
//       </Column>
//       <rows> <item code="01201" count="3"/> </rows>          named like a field: that field's value
//       <Use screen="MainGame/TopBar" anchor="topFill"/>       another file, with this place
//     </LoginPanel>
//
// References take a path or a name. Whatever the classes do not know is an error with file and line.
namespace engine {

struct ContentError : std::runtime_error {
    ContentError(const std::string& file, int line, const std::string& what);
};

// What a control does when it is used: a described method, found by name on the nearest component above that has it,
// with one text if it wants one: "Close", "Open(SettingPanel)".
struct Call {
    Ref<Component> target;
    std::string text;
    void operator()() const;
    explicit operator bool() const { return !text.empty(); }
};

// A piece of a file, readable and never live. Fields of type TemplateRef take the element inside theirs.
class Template {
public:
    // Builds it below `parent`, hooks and all, and returns the new node.
    Node& Instantiate(Node& parent) const;
    const std::string& File() const { return file; }
    ~Template();

private:
    friend class Templates;
    friend class TemplateReader;
    Template();
    std::unique_ptr<Node> Build(bool rectangle) const;

    class Templates* library = nullptr;
    std::shared_ptr<const pugi::xml_document> document;
    std::shared_ptr<const std::string> source;
    std::unique_ptr<pugi::xml_node> element;
    std::string file, module;
};
using TemplateRef = std::shared_ptr<const Template>;

// All screens of an application: a service of it.
class Templates {
public:
    Templates();
    ~Templates();

    // Where files come from: the text of "screens/MainGame/LoginPanel.xml", or nothing.
    std::function<std::optional<std::string>(const std::string& path)> read;

    // "MainGame/LoginPanel" is read once. None if there is no such file; throws ContentError if it is broken.
    TemplateRef Screen(const std::string& name);
    TemplateRef Scene(const std::string& name);
    // The screen of this name, whatever its module: that of the scene in play first, since several games have a
    // panel of the same name.
    TemplateRef Panel(const std::string& name);
    std::vector<std::string> modules;  // where Panel looks, in this order
    TemplateRef Parse(std::string text, const std::string& file, const std::string& module = "");
    // `text` is a file like <styles><style name="card" sprite="ui/card" padding="24"/></styles>. A style may build on
    // another by `style`.
    void AddStyles(const std::string& text, const std::string& file);

private:
    friend class TemplateReader;
    TemplateRef Load(const std::string& folder, const std::string& name);
    std::map<std::string, TemplateRef> loaded;
    std::map<std::string, std::map<std::string, std::string>, std::less<>> styles;
};

// Reads a data file into a described record. Throws ContentError.
void ReadData(const std::string& text, const std::string& file, const TypeInfo& type, void* record);
template <class T>
T ReadData(const std::string& text, const std::string& file) {
    T record;
    ReadData(text, file, T::StaticType(), &record);
    return record;
}

}  // namespace engine
