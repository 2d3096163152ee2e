/*
 * Turns XML into trees of nodes and into described records. Templates keeps parsed screens and
 * scenes by path and hands them out as shared templates; building one sets up a TemplateReader,
 * which walks the elements, makes nodes and components from their TypeInfo and fills fields by
 * address. References and calls are gathered on the way and looked up once the reader's tree
 * stands. Styles are looked up while building, so AddStyles has to run before a template that uses
 * them is built. A mistake throws a ContentError, or is noted when a ContentFindings is current.
 */
#include "core/reflection/Template.h"

#include <algorithm>
#include <pugixml.hpp>

#include "core/Application.h"
#include "core/Log.h"
#include "core/formats/Nearest.h"
#include "core/maths/Euler.h"
#include "core/reflection/ContentFindings.h"

namespace engine {

ContentError::ContentError(const std::string& file, int line, const std::string& what)
    : std::runtime_error(file + ":" + std::to_string(line) + ": " + what) {}

namespace {
using Attributes = std::map<std::string, std::string>;

int LineAt(std::string_view source, std::ptrdiff_t offset) {
    return 1 + static_cast<int>(std::count(
                   source.begin(), source.begin() + std::clamp<std::ptrdiff_t>(offset, 0, std::ssize(source)), '\n'));
}

// The parser works on a copy of the text, so the source stays as it was and positions in the
// document can be turned into lines of it later.
std::shared_ptr<pugi::xml_document> ParseXml(const std::string& source, const std::string& file) {
    auto document = std::make_shared<pugi::xml_document>();
    const auto result = document->load_buffer(source.data(), source.size(), pugi::parse_default, pugi::encoding_utf8);
    if (!result) throw ContentError(file, LineAt(source, result.offset), result.description());
    if (!document->document_element()) throw ContentError(file, 1, "there is no element");
    return document;
}

constexpr std::string_view Blanks = " \t\r\n";
// The result is a view into the given text and must not outlive it. Text of nothing but blanks
// gives an empty view.
std::string_view Trimmed(std::string_view text) {
    const size_t first = text.find_first_not_of(Blanks);
    return first == std::string_view::npos ? std::string_view()
                                           : text.substr(first, text.find_last_not_of(Blanks) - first + 1);
}

// Visits the trimmed parts in order. Two separators in a row give an empty part, but one at the
// end adds none: with a comma, "1,,2" gives "1", "" and "2", while "1,2," gives "1" and "2". Blank
// text visits nothing.
template <class Visit>
void EachPart(std::string_view text, char separator, const Visit& visit) {
    while (!Trimmed(text).empty()) {
        const size_t end = text.find(separator);
        visit(Trimmed(text.substr(0, end)));
        if (end == std::string_view::npos) return;
        text.remove_prefix(end + 1);
    }
}

// Which edge an anchor holds on to: -1 left or bottom, 0 the middle, 1 right or top, 2 both edges.
struct AnchorName {
    std::string_view name;
    int x, y;
};
// Two numbers for each name, across and then up: "topFill" is {2, 1}, so it holds on to both sides
// and to the top edge.
constexpr AnchorName Anchors[] = {
    {"center", 0, 0},       {"top", 0, 1},       {"bottom", 0, -1},   {"left", -1, 0},
    {"right", 1, 0},        {"topLeft", -1, 1},  {"topRight", 1, 1},  {"bottomLeft", -1, -1},
    {"bottomRight", 1, -1}, {"fill", 2, 2},      {"topFill", 2, 1},   {"bottomFill", 2, -1},
    {"middleFill", 2, 0},   {"leftFill", -1, 2}, {"rightFill", 1, 2}, {"centerFill", 0, 2},
};
}  // namespace

// Builds one tree. Components are made first, all of them, then references and calls are looked up: they may point
// forwards. Hooks only run once the tree is taken in by a living parent.
class TemplateReader {
public:
    // Without a root the first node built becomes it. A depth is handed in when one screen uses
    // another, so that the count goes on across files. The template is held by reference and must
    // outlive the reader.
    TemplateReader(const Template& from, Node* root, int depth = 0) : from(from), root(root), depth(depth) {}

    std::unique_ptr<Node> Build(const pugi::xml_node& element, bool rectangle) {
        auto node = MakeNode(element, rectangle);
        if (!root) root = node.get();
        // After a mistake was noted, nodes may have been given up halfway, and the gathered
        // entries may hold addresses inside them. Looking them up would write into destroyed
        // objects, and would report names as missing just because their nodes were left out.
        if (isWhole) {
            for (const auto& late : references) Try([&] { Resolve(late); });
            for (const auto& late : calls) Try([&] { Resolve(late); });
        }
        return node;
    }

    // A data file can have megabytes, so its text is only borrowed.
    static void ReadFile(const std::string& text, const std::string& file, const TypeInfo& type, void* record) {
        Templates none;
        Template whole;
        whole.library = &none;
        // A shared pointer without an owner: it points at the caller's text, but its use count is
        // 0. Part recognises borrowed text by that count.
        whole.source = {std::shared_ptr<void>(), &text};
        whole.document = ParseXml(text, file);
        whole.file = file;
        TemplateReader(whole, nullptr).ReadRecord(whole.document->document_element(), type, record, nullptr);
    }

    // Attributes are read before child elements, so a child element of the same name has the last
    // word. Without a node, as for data files, styles play no part.
    void ReadRecord(const pugi::xml_node& element, const TypeInfo& type, void* record, Node* node, bool keyed = false) {
        const auto read = [&](std::string_view name, const std::string& text) {
            // The key has already chosen the map entry, so it is not looked for among the fields
            // of the record.
            if (keyed && name == "key") return;
            const Field& field = FieldOf(type, name, element);
            reading = field.name;
            ReadText(element, field.type(), field.In(record), text, node);
        };
        // Styles are merged in only where the record does not have a field called style itself;
        // there the attribute is an ordinary value.
        if (node && element.attribute("style") && !type.FindField("style"))
            for (const auto& [name, text] : AttributesOf(element)) Try([&] { read(name, text); });
        else
            for (const auto& attribute : element.attributes()) Try([&] { read(attribute.name(), attribute.value()); });
        for (const auto& child : element.children()) {
            if (child.type() != pugi::node_element) continue;
            Try([&] {
                const Field& field = FieldOf(type, child.name(), child);
                ReadValue(child, field.type(), field.In(record), node);
            });
        }
    }

private:
    // A reference to look up when the tree is complete. The address of the value is kept until
    // then, so whatever holds the value must not move it meanwhile. The element is there for the
    // line in an error message.
    struct Reference {
        const ValueType* type;
        void* value;
        std::string text;
        Node* node;
        pugi::xml_node element;
    };
    // The text of the call is already stored by then; only its target is still to be found.
    struct LateCall {
        Call* call;
        Node* node;
        pugi::xml_node element;
    };

    // A type of its own, so that Try can tell it from mistakes after which reading goes on.
    struct Endless : ContentError {
        explicit Endless(const ContentError& error) : ContentError(error) {}
    };

    // One level further down, while it lives. The limit also ends a screen that uses itself.
    struct Deeper {
        // Counts nodes and values alike. The outermost element is at depth 1, so 100 levels pass
        // and the next one throws.
        Deeper(TemplateReader& reader, const pugi::xml_node& element) : depth(++reader.depth) {
            if (depth > 100) throw Endless(reader.ErrorAt(element, "this is nested too deeply"));
        }
        ~Deeper() { --depth; }
        // Refers to the reader's own counter, which the destructor therefore lowers again.
        int& depth;
    };

    // Returns the field or throws, so callers need not check. The names are gathered for the
    // message only after the lookup has failed.
    const Field& FieldOf(const TypeInfo& type, std::string_view name, const pugi::xml_node& element) const {
        if (const Field* field = type.FindField(name)) return *field;
        std::vector<std::string> names;
        type.EachField([&](const Field& field) { names.emplace_back(field.name); });
        Fail(element, std::string(type.name) + " has no field " + std::string(name) + Suggest(name, names));
    }

    // Ends the sentence that ReadText begins when it refuses a text. For an enumeration it lists
    // the names, as in "one of Panel, Window, Tip".
    static std::string Wanted(const ValueType& type) {
        std::string names;
        for (const auto& [name, value] : type.names) names += (names.empty() ? "" : ", ") + std::string(name);
        switch (type.kind) {
            case Kind::Bool:
                return "true or false";
            case Kind::Integer:
                return "a whole number";
            case Kind::Real:
                return "a number";
            case Kind::Enum:
                return "one of " + names;
            default:
                return "a name that exists, or written as in other files";
        }
    }

    // One mistake does not hide the next from who gathers them.
    template <class Step>
    void Try(const Step& step) {
        // Without a collector the error passes through and the first mistake ends the whole build.
        // With one, the step is given up where it failed, and what it had done up to there
        // remains.
        ContentFindings* const findings = ContentFindings::Current();
        if (!findings) return step();
        try {
            step();
        } catch (const Endless&) {
            // Noting this one and going on with the next sibling would not end in practice: a
            // screen that uses itself twice would double the work at each level, up to the limit.
            throw;
        } catch (const ContentError& error) {
            findings->Note(error.what());
            // Keeps Build from looking up references and calls.
            isWhole = false;
        }
    }

    // The element's position counts in the text that was parsed, so the template's source has to
    // be that same text for the line to be right.
    ContentError ErrorAt(const pugi::xml_node& element, const std::string& what) const {
        return ContentError(from.file, LineAt(*from.source, element.offset_debug()), what);
    }
    [[noreturn]] void Fail(const pugi::xml_node& element, const std::string& what) const {
        throw ErrorAt(element, what);
    }

    std::vector<std::string> StyleNames() const {
        std::vector<std::string> names;
        for (const auto& [name, attributes] : from.library->styles) names.push_back(name);
        return names;
    }

    // Those of its styles first, then its own.
    Attributes AttributesOf(const pugi::xml_node& element) const {
        Attributes own, all;
        for (const auto& attribute : element.attributes()) own[attribute.name()] = attribute.value();
        EachPart(element.attribute("style").value(), ' ', [&](std::string_view name) {
            const auto style = from.library->styles.find(name);
            if (style == from.library->styles.end())
                Fail(element, "there is no style " + std::string(name) + Suggest(name, StyleNames()));
            // A later style wins over an earlier one: with style="a b", where a says width 10 and
            // b says width 20, the result is 20, unless the element gives a width of its own.
            for (const auto& [key, value] : style->second) all[key] = value;
        });
        // It has been dealt with, and would otherwise be taken for a field of the component.
        own.erase("style");
        for (auto& [key, value] : own) all[key] = std::move(value);
        return all;
    }

    // Makes the node, then its component, then fills fields and adds children, depth first.
    // References are only written down here, since their targets may come later in the file.
    std::unique_ptr<Node> MakeNode(const pugi::xml_node& element, bool rectangle) {
        const Deeper deeper(*this, element);
        const std::string_view name = element.name();
        Attributes attributes = AttributesOf(element);
        if (name == "Use") return UseScreen(element, attributes, rectangle);
        const TypeInfo* type = nullptr;
        if (name != "Node") {
            type = Application::Current().types.Find(from.module, name);
            // A class that is known but abstract has no create function and is refused like an
            // unknown one.
            if (!type || !type->create) Fail(element, "there is no component class " + std::string(name));
            // The flag is also passed on to the children, so everything below an interface
            // component is laid out as a rectangle too.
            rectangle |= type->hasRectangle;
        }
        auto node = std::make_unique<Node>(std::string(name), rectangle ? Node::Shape::Rectangle : Node::Shape::Point);
        // Takes out the attributes that belong to the node itself; what remains is meant for
        // components.
        Place(element, *node, attributes);
        Component* component = type ? &node->Add(*type) : nullptr;
        for (const auto& [key, value] : attributes) Try([&] { SetAttribute(element, *node, component, key, value); });
        for (const auto& child : element.children()) {
            if (child.type() != pugi::node_element) continue;
            // A child element named like a field of the component is that field's value; otherwise
            // it is a child node. The field wins if a component class has the same name.
            const Field* field = type ? type->FindField(child.name()) : nullptr;
            Try([&] {
                if (field)
                    ReadValue(child, field->type(), field->In(type->fromObject(component)), node.get());
                else
                    node->AddChild(MakeNode(child, rectangle));
            });
        }
        return node;
    }

    // Builds another screen in place of the element, then applies the attributes and children
    // given here on top of what that screen says itself.
    std::unique_ptr<Node> UseScreen(const pugi::xml_node& element, Attributes& attributes, bool rectangle) {
        const std::string screen = attributes["screen"];
        attributes.erase("screen");
        const TemplateRef other = from.library->Screen(screen);
        if (!other) Fail(element, "there is no screen " + screen);
        // The other screen needs its own reader: its errors carry its own file, its class names
        // are looked up from its own module, and its references are resolved within its own tree.
        TemplateReader reader(*other, nullptr, depth);
        auto node = reader.Build(*other->element, rectangle);
        // If something was left out of the inner screen, references from outside may aim at it, so
        // the outer lookup has to be skipped as well.
        isWhole &= reader.isWhole;
        // Unless it is given a place, it keeps the one that its own file says.
        constexpr const char* Placing[] = {"anchor", "pivot", "x",     "y",   "width",
                                           "height", "left",  "right", "top", "bottom"};
        const bool moves = std::ranges::any_of(Placing, [&](const char* name) { return attributes.contains(name); });
        // With none of these attributes PlaceRectangle would lay the node out as "fill", so its
        // own layout is saved here and put back after Place.
        const auto own = node->HasRect() && !moves ? std::optional(node->Layout()) : std::nullopt;
        Place(element, *node, attributes);
        if (own) node->SetLayout(*own);
        Component* component = node->Components().empty() ? nullptr : node->Components().front();
        // There is no Try in here, so the first wrong attribute or child gives up this whole use
        // of the screen.
        for (const auto& [key, value] : attributes) SetAttribute(element, *node, component, key, value);
        for (const auto& child : element.children()) {
            if (child.type() != pugi::node_element) continue;
            const Field* field = component ? component->Type().FindField(child.name()) : nullptr;
            // A used screen takes values for fields only; further child nodes cannot be added to
            // it from outside.
            if (!field) Fail(child, screen + " has no field " + child.name());
            ReadValue(child, field->type(), field->In(component->Type().fromObject(component)), node.get());
        }
        return node;
    }

    // A key with a dot goes to another component of the node: "Other.size" sets the field size of
    // the component Other, which is added if the node has none. Any other key goes to the
    // component of the element.
    void SetAttribute(const pugi::xml_node& element, Node& node, Component* component, const std::string& key,
                      const std::string& value) {
        std::string_view fieldName = key;
        if (const size_t dot = key.find('.'); dot != std::string::npos) {
            component = &Second(element, node, std::string_view(key).substr(0, dot));
            fieldName = std::string_view(key).substr(dot + 1);
        }
        if (!component) Fail(element, "Node has no field " + key);
        const Field& field = FieldOf(component->Type(), fieldName, element);
        reading = field.name;
        // Offsets count from the start of the described class, which need not be the address of
        // its Object part, so fromObject converts first.
        ReadText(element, field.type(), field.In(component->Type().fromObject(component)), value, &node);
    }

    // A component of a derived class counts as well. One is added only if none fits, so naming a
    // class in "with" and then setting its fields with dots reaches the same component.
    Component& Second(const pugi::xml_node& element, Node& node, std::string_view name) {
        const TypeInfo* type = Application::Current().types.Find(from.module, name);
        if (!type || !type->create) Fail(element, "there is no component class " + std::string(name));
        for (Component* component : node.Components())
            if (component->Type().Is(type->key)) return *component;
        return node.Add(*type);
    }

    // Removes the attribute, so that it is not read as a field afterwards. An absent one gives
    // nothing, which differs from one that is present but empty.
    static std::optional<std::string> Take(Attributes& attributes, const char* name) {
        auto found = attributes.extract(name);
        return found ? std::optional(std::move(found.mapped())) : std::nullopt;
    }
    // Nothing means that the attribute is absent, which callers need to tell from a given 0. Text
    // that is present but is no number fails.
    std::optional<float> TakeNumber(const pugi::xml_node& element, Attributes& attributes, const char* name) {
        const auto text = Take(attributes, name);
        float value = 0;
        if (text && !TypeOf<float>().parse(&value, *text)) Fail(element, std::string(name) + " is no number: " + *text);
        return text ? std::optional(value) : std::nullopt;
    }
    std::optional<glm::vec3> TakeTriple(const pugi::xml_node& element, Attributes& attributes, const char* name) {
        const auto text = Take(attributes, name);
        glm::vec3 value(0);
        if (text && !ParseNumbers(*text, value)) Fail(element, std::string(name) + " wants three numbers: " + *text);
        return text ? std::optional(value) : std::nullopt;
    }

    // Takes the attributes that every node has out of the list.
    void Place(const pugi::xml_node& element, Node& node, Attributes& attributes) {
        if (const auto name = Take(attributes, "name")) node.SetName(*name);
        if (const auto active = Take(attributes, "active")) {
            if (*active != "true" && *active != "false") Fail(element, "active is true or false");
            node.SetActive(*active == "true");
        }
        EachPart(Take(attributes, "with").value_or(""), ' ',
                 [&](std::string_view name) { Second(element, node, name); });
        if (const auto angle = TakeNumber(element, attributes, "angle")) node.SetAngle(*angle);
        if (const auto scale = TakeNumber(element, attributes, "scale")) node.SetScale(*scale);
        if (const auto degrees = TakeTriple(element, attributes, "rotation")) node.SetRotation(Euler(*degrees));
        // Multiplies the scale the node has by now, so it has to come after the scale attribute.
        if (const auto stretch = TakeTriple(element, attributes, "stretch")) node.SetScale(node.Scale() * *stretch);
        if (node.HasRect())
            PlaceRectangle(element, node, attributes);
        else
            PlacePoint(element, node, attributes);
    }

    void PlacePoint(const pugi::xml_node& element, Node& node, Attributes& attributes) {
        const auto number = [&](const char* name) { return TakeNumber(element, attributes, name); };
        const auto x = number("x"), y = number("y"), z = number("z");
        if (const auto position = TakeTriple(element, attributes, "position")) node.SetPosition(*position);
        // One of the three is enough to replace the whole position, with 0 for those not given:
        // position="1 2 3" with x="5" ends at 5, 0, 0.
        if (x || y || z) node.SetPosition({x.value_or(0), y.value_or(0), z.value_or(0)});
    }

    void PlaceRectangle(const pugi::xml_node& element, Node& node, Attributes& attributes) {
        const auto number = [&](const char* name) { return TakeNumber(element, attributes, name); };
        const auto x = number("x"), y = number("y"), z = number("z");
        const auto anchorName = Take(attributes, "anchor"), pivot = Take(attributes, "pivot");
        const std::optional<float> size[2] = {number("width"), number("height")};
        const std::optional<float> low[2] = {number("left"), number("bottom")},
                                   high[2] = {number("right"), number("top")};
        const bool placed =
            anchorName || pivot || x || y || size[0] || size[1] || low[0] || low[1] || high[0] || high[1];
        // A node that says nothing about its place fills its parent; one that gives a size,
        // offset, pivot or margin but no anchor is centred. A z alone does not count as a place.
        const std::string_view wanted = anchorName ? std::string_view(*anchorName) : placed ? "center" : "fill";
        const auto anchor = std::find_if(std::begin(Anchors), std::end(Anchors),
                                         [&](const AnchorName& known) { return known.name == wanted; });
        if (anchor == std::end(Anchors)) Fail(element, "there is no anchor " + std::string(wanted));
        RectLayout layout{.size = glm::vec2(0)};
        const std::optional<float> offset[2] = {x, y};
        const int edges[2] = {anchor->x, anchor->y};
        for (int axis = 0; axis < 2; ++axis) {
            const int edge = edges[axis];
            const bool fills = edge == 2;
            // Maps the edge to a fraction of the parent: -1 becomes 0, 0 becomes 0.5 and 1 becomes
            // 1. The pivot follows it, so a node anchored to the right is also held by its own
            // right edge.
            layout.anchorMin[axis] = fills ? 0 : 0.5f + 0.5f * static_cast<float>(edge);
            layout.anchorMax[axis] = fills ? 1 : layout.anchorMin[axis];
            layout.pivot[axis] = fills ? 0.5f : layout.anchorMin[axis];
        }
        // Has to come after the defaults, which it replaces, and before the loop below, which uses
        // the pivot for the margins.
        if (pivot && !ParseNumbers(*pivot, layout.pivot)) Fail(element, "pivot wants two numbers: " + *pivot);
        for (int axis = 0; axis < 2; ++axis) {
            const float inLow = low[axis].value_or(0), inHigh = high[axis].value_or(0);
            layout.position[axis] = offset[axis].value_or(0);
            if (edges[axis] == 2) {
                // On a filled axis the size is what the margins take away, and width or height are
                // not used. With the pivot in the middle, left 10 and right 30 give a size of -40
                // and a position of 10 * 0.5 - 30 * 0.5 = -10.
                layout.size[axis] = -inLow - inHigh;
                layout.position[axis] += inLow * (1 - layout.pivot[axis]) - inHigh * layout.pivot[axis];
            } else {
                layout.size[axis] = size[axis].value_or(0);
                // Margins push inwards from their side: left 10 moves the node by 10, right 20 by
                // -20.
                layout.position[axis] += inLow - inHigh;
            }
        }
        // An axis without a given size is fitted, unless its size already comes from the margins.
        layout.fitWidth = !size[0] && edges[0] != 2;
        layout.fitHeight = !size[1] && edges[1] != 2;
        node.SetLayout(layout);
        // Set after the layout, so that the x and y read back here are those that the layout has
        // produced.
        if (z) node.SetPosition({glm::vec2(node.Position()), *z});
    }

    // Wants exactly Count numbers. The count is checked before the address is taken, so a surplus
    // number is refused without being written. After a failure the first numbers may already have
    // been changed.
    template <int Count>
    static bool ParseNumbers(const std::string& text, glm::vec<Count, float>& numbers) {
        int count = 0;
        bool good = true;
        EachPart(text, ' ', [&](std::string_view part) {
            good = good && count < Count && TypeOf<float>().parse(&numbers[count++], part);
        });
        return good && count == Count;
    }

    // Reads a value from one piece of text. References and calls are only noted for later, lists
    // and optionals pass their parts on to this method again, and the rest goes to the parser of
    // the type.
    void ReadText(const pugi::xml_node& element, const ValueType& type, void* value, const std::string& text,
                  Node* node) {
        if (type.kind == Kind::Reference) {
            if (!text.empty()) references.push_back({&type, value, text, node, element});
        } else if (type.key == KeyOf<Call>()) {
            auto& call = *static_cast<Call*>(value);
            call.text = text;
            if (!text.empty()) calls.push_back({&call, node, element});
        } else if (type.kind == Kind::List) {
            // References keep the address of their item, so all items are made before the first is read.
            std::vector<std::string> parts;
            EachPart(text, ',', [&](std::string_view part) { parts.emplace_back(part); });
            // The list in the file replaces the items that the field had by default.
            type.clear(value);
            for (size_t i = 0; i < parts.size(); ++i) type.add(value, {});
            size_t next = 0;
            type.each(value, [&](std::string_view, void* item) {
                ReadText(element, type.element(), item, parts[next++], node);
            });
        } else if (type.kind == Kind::Optional) {
            ReadText(element, type.element(), type.add(value, {}), text, node);
        } else if (!type.parse ||
                   !type.parse(value, type.kind == Kind::Text ? std::string_view(text) : Trimmed(text))) {
            Fail(element, std::string(reading) + "=\"" + text + "\" must be " + Wanted(type));
        }
    }

    // Reads a value from an element of its own, which allows nested records, lists and maps where
    // an attribute has room for plain text only.
    void ReadValue(const pugi::xml_node& element, const ValueType& type, void* value, Node* node) {
        const Deeper deeper(*this, element);
        switch (type.kind) {
            case Kind::Record:
                ReadRecord(element, type.record(), value, node);
                break;
            case Kind::Optional:
            case Kind::Shared:
                // A template field keeps its piece of XML to be built later, so its content is not
                // read as a value now.
                if (type.key == KeyOf<TemplateRef>())
                    *static_cast<TemplateRef*>(value) = Part(element, node);
                else
                    ReadValue(element, type.element(), type.add(value, {}), node);
                break;
            case Kind::List: {
                type.clear(value);
                std::vector<pugi::xml_node> items;
                for (const auto& child : element.children())
                    if (child.type() == pugi::node_element) items.push_back(child);
                // As in ReadText, the items are made before the first is read; both loops run in
                // the same order, so items and elements match.
                for (size_t i = 0; i < items.size(); ++i) type.add(value, {});
                size_t next = 0;
                type.each(value,
                          [&](std::string_view, void* item) { ReadValue(items[next++], type.element(), item, node); });
                break;
            }
            case Kind::Map:
                // Unlike a list, a map is not cleared: entries add to those already there, and a
                // repeated key is read into the same entry again.
                for (const auto& child : element.children()) {
                    if (child.type() != pugi::node_element) continue;
                    const std::string key = child.attribute("key").value();
                    if (key.empty()) Fail(child, "an entry needs a key");
                    void* entry = type.add(value, key);
                    if (type.element().kind == Kind::Record)
                        ReadRecord(child, type.element().record(), entry, node, true);
                    else
                        ReadValue(child, type.element(), entry, node);
                }
                break;
            default:
                reading = element.name();
                // <size>4</size> and <size value="4"/> mean the same; the attribute wins if both
                // are there.
                ReadText(element, type, value,
                         element.attribute("value") ? element.attribute("value").value() : element.text().get(), node);
        }
    }

    // Makes a template of the single element inside. It shares the parsed document instead of
    // copying the XML.
    TemplateRef Part(const pugi::xml_node& element, const Node* node) const {
        pugi::xml_node inner;
        for (const auto& child : element.children()) {
            if (child.type() != pugi::node_element) continue;
            if (inner) Fail(child, std::string(element.name()) + " takes one element");
            inner = child;
        }
        if (!inner) Fail(element, std::string(element.name()) + " is empty");
        std::shared_ptr<Template> part(new Template);
        part->library = from.library;
        part->document = from.document;
        // Borrowed text belongs to the caller and may be gone when the part is built, so the part
        // gets a copy; otherwise it shares the text.
        const bool isBorrowed = from.source.use_count() == 0;
        part->source = isBorrowed ? std::make_shared<const std::string>(*from.source) : from.source;
        part->element = std::make_unique<pugi::xml_node>(inner);
        part->file = from.file;
        part->module = from.module;
        // The part is not built here, so mistakes inside it have not shown yet. Whoever gathers
        // findings receives it, together with whether it sits on a rectangle.
        if (ContentFindings* const findings = ContentFindings::Current())
            findings->Keep(part, inner.internal_object(), node && node->HasRect());
        return part;
    }

    // From the node itself, then from the top of the file: a path, or the name of a node anywhere.
    void Resolve(const Reference& late) {
        Node* target = nullptr;
        // The first hit wins, so a name close to the node hides the same name elsewhere in the
        // file.
        for (Node* start : {late.node, root}) {
            if (target || !start) continue;
            target = late.text == "." ? start : start->Find(late.text);
            // A text with a slash is a path and nothing else; only a plain name is searched for at
            // any depth.
            if (!target && late.text.find('/') == std::string::npos) target = start->FindDeep(late.text);
        }
        if (!target) Fail(late.element, "there is no node " + late.text);
        if (late.type->targetKey == KeyOf<Node>()) return late.type->assign(late.value, target, target);
        // Each component is compared along its chain of base classes, so a reference to a base
        // class accepts a derived one. The address comes from the type that matched, because the
        // reference expects a pointer to that class.
        for (Component* component : target->Components())
            for (auto* type = &component->Type(); type; type = type->base)
                if (type->key == late.type->targetKey)
                    return late.type->assign(late.value, component, type->fromObject(component));
        Fail(late.element, "the node " + late.text + " has no component of the right class");
    }

    // Takes the nearest component with such a method, from the node itself upwards. For
    // "Open(Shop)" the name is "Open"; without a parenthesis it is the whole text. A tree has no
    // parent until Build returns, so a screen's own calls cannot reach the nodes that will
    // surround it.
    void Resolve(const LateCall& late) {
        const std::string name = late.call->text.substr(0, late.call->text.find('('));
        for (Node* node = late.node; node; node = node->Parent())
            for (Component* component : node->Components())
                if (component->Type().FindMethod(name)) {
                    late.call->target = component;
                    return;
                }
        Fail(late.element, "nothing above has a method " + name);
    }

    const Template& from;
    Node* root;
    int depth;
    bool isWhole = true;       // nothing was left out, so everything that is named must be there
    std::string_view reading;  // the field whose text it is
    std::vector<Reference> references;
    std::vector<LateCall> calls;
};

// Does nothing as long as no target was found, as for an empty text. Otherwise the method exists,
// because Resolve chose the target by the same name.
void Call::operator()() const {
    if (!target) return;
    const size_t open = text.find('(');
    const Method* method = target->Type().FindMethod(text.substr(0, open));
    // The argument reaches from the first opening to the last closing parenthesis, so "Open(a(b))"
    // passes "a(b)". Without parentheses it is empty.
    const std::string argument = open == std::string::npos ? "" : text.substr(open + 1, text.rfind(')') - open - 1);
    method->call(target->Type().fromObject(target.Get()), argument);
}

Template::Template() = default;
Template::~Template() = default;

// Each call uses a reader of its own and makes a new tree, so one template can be built any number
// of times.
std::unique_ptr<Node> Template::Build(bool rectangle) const {
    return TemplateReader(*this, nullptr).Build(*element, rectangle);
}

// The tree is complete before the parent takes it in, so an error while building leaves the parent
// without a half-made child.
Node& Template::Instantiate(Node& parent) const {
    return parent.AddChild(Build(parent.HasRect()));
}

Templates::Templates() = default;
Templates::~Templates() = default;

// The text is moved to its final place before it is parsed, since later error messages count lines
// in it. The template keeps a plain pointer to this library, which therefore has to outlive its
// use.
TemplateRef Templates::Parse(std::string text, const std::string& file, const std::string& module) {
    std::shared_ptr<Template> made(new Template);
    made->library = this;
    made->source = std::make_shared<const std::string>(std::move(text));
    made->document = ParseXml(*made->source, file);
    made->element = std::make_unique<pugi::xml_node>(made->document->document_element());
    made->file = file;
    made->module = module;
    return made;
}

// Gives null if nothing can be read at the path. That is not remembered, so the next call tries
// again, whereas a parsed file is read only once.
TemplateRef Templates::Load(const std::string& folder, const std::string& name) {
    const std::string path = folder + "/" + name + ".xml";
    if (const auto known = loaded.find(path); known != loaded.end()) return known->second;
    auto text = read ? read(path) : std::nullopt;
    if (!text) return nullptr;
    const size_t slash = name.find('/');
    // The module is the part before the first slash: "MiniGames/WinPanel" belongs to "MiniGames",
    // and a name without a slash has an empty module. Parse runs before the entry is made, so a
    // malformed file leaves none behind.
    return loaded[path] = Parse(std::move(*text), path, slash == std::string::npos ? "" : name.substr(0, slash));
}

TemplateRef Templates::Screen(const std::string& name) {
    return Load("screens", name);
}
TemplateRef Templates::Scene(const std::string& name) {
    return Load("scenes", name);
}

// The order of the modules decides when several have a panel of this name.
TemplateRef Templates::Panel(const std::string& name) {
    for (const std::string& module : modules)
        if (TemplateRef found = Screen(module + "/" + name)) return found;
    return nullptr;
}

void Templates::AddStyles(const std::string& text, const std::string& file) {
    const auto document = ParseXml(text, file);
    for (const auto& element : document->document_element().children("style")) {
        const int line = LineAt(text, element.offset_debug());
        const std::string name = element.attribute("name").value();
        // Names are unique across all files added to this library, not just within one.
        if (name.empty() || styles.contains(name))
            throw ContentError(file, line, "a style needs a name of its own: " + name);
        auto& style = styles[name];
        // A base has to stand above the style, or come from a file added earlier. Its attributes
        // are copied in, so a stored style is already complete and AttributesOf need not follow
        // bases.
        EachPart(element.attribute("style").value(), ' ', [&](std::string_view base) {
            const auto found = styles.find(base);
            if (found == styles.end())
                throw ContentError(file, line, "there is no style " + std::string(base) + " above");
            for (const auto& [key, value] : found->second) style[key] = value;
        });
        // Own attributes come after the bases and so replace theirs.
        for (const auto& attribute : element.attributes())
            if (const std::string_view key = attribute.name(); key != "name" && key != "style")
                style[std::string(key)] = attribute.value();
    }
}

// Fills a record that already exists: fields which the file does not mention keep their values.
void ReadData(const std::string& text, const std::string& file, const TypeInfo& type, void* record) {
    TemplateReader::ReadFile(text, file, type, record);
}

}  // namespace engine
