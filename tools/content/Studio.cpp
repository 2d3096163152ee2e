/*
 * Puts a picture or one moment of a film together from several SVG documents into one SVG text,
 * and turns such a text into pixels and a PNG. Compose picks a document by name and walks it with
 * CopyChildren and Copy, which call each other down the tree and hand parts, slices and faces to
 * methods that pull in further documents through the same walk. On the way Value checks colours
 * and renames ids, and Move turns timing into plain transforms. A Sheet carries the output and its
 * counters through one Compose; opened documents stay cached in the Studio. Draw and SavePng work
 * apart from it, on the finished text and the pixels.
 */
#include "contentbuild/Studio.h"

#include <cairo.h>
#include <fmt/format.h>
#include <librsvg/rsvg.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <regex>
#include <sstream>

namespace content {
namespace fs = std::filesystem;

// Fills one map with two kinds of key, names and hex values, both leading to the hex value, so
// that Find needs a single lookup.
PaintBox::PaintBox(const fs::path& tokens) {
    const Document file(tokens);
    for (const pugi::xml_node colour : file.Root().children("color")) {
        static const std::regex hex("#[0-9A-F]{6}");
        const std::string name = file.Text(colour, "name"), value = file.Text(colour, "value");
        // Capitals are required because lookups compare text exactly: "#ffc93f" would never match
        // "#FFC93F".
        if (!std::regex_match(value, hex)) file.Fail(colour, "value must be a colour such as #FFC93F");
        if (!byName.emplace(name, value).second)
            file.Fail(colour, fmt::format("another colour above is called \"{}\", too", name));
        // Two names may share a value: the second emplace then finds the key taken and changes
        // nothing.
        byName.emplace(value, value);
    }
    // The short form of white is accepted even if no token has that value.
    byName.emplace("#fff", "#FFFFFF");
}

// The lookup is exact, and an empty string_view finds nothing, which callers use as "no colour
// given".
std::optional<std::string> PaintBox::Find(std::string_view colour) const {
    const auto found = byName.find(colour);
    return found == byName.end() ? std::nullopt : std::optional(found->second);
}

// The picture that is being put together.
struct Studio::Sheet {
    pugi::xml_document svg;
    int instances = 0;  // makes ids unique, so that the same part can stand in it twice
    int depth = 0;      // of parts within parts
    // Value sets these while copying, for parts, slices and faces too; "none" sets neither.
    // Compose reads them once the copy is complete.
    bool usesOwnColour = false, usesOthers = false;
    // Infinity puts a still picture after the end of all moves: (infinity - at) / length clamps to
    // 1.
    double seconds = std::numeric_limits<double>::infinity();
};

// A file, and what its name picks in it.
struct Studio::Choice {
    // Null means that the name picked nothing; callers test this before they use the rest.
    std::shared_ptr<const Document> file;
    // Empty means not picked. The mood is the id of a group in people/faces, the group an id at
    // the root of the file, and the colour a hex value, no longer a name.
    std::string mood, group, colour;
    std::string each;  // what "*" stands for in the names of its parts
};

Studio::Studio(fs::path folder, fs::path tokens) : art(std::move(folder)), paints(tokens) {}

// Gives the cached document, or null if there is no such file. A miss is not remembered, so the
// disk is asked again next time.
std::shared_ptr<const Document> Studio::Open(std::string_view name) {
    if (const auto found = files.find(name); found != files.end()) return found->second;
    const fs::path path = art / fmt::format("{}.svg", name);
    if (!fs::exists(path)) return nullptr;
    auto file = std::make_shared<const Document>(path);
    // Checked once here, so that other methods can take box[2] and box[3] of an opened picture
    // without looking.
    if (file->Numbers(file->Root(), "viewBox").size() != 4) file->Fail(file->Root(), "a picture needs a viewBox");
    return files.emplace(name, std::move(file)).first->second;
}

// Reads the last word of a name as a pick inside a file. The order of the cases decides what a
// word means when it fits several: group, bare face, colour, expression.
Studio::Choice Studio::Choose(std::string_view name) {
    // A file with the full name wins over a pick: "people/xiaoman/smile" is an expression just
    // because no such file exists.
    if (auto file = Open(name)) return {std::move(file), {}, {}, {}, {}};
    const size_t slash = name.rfind('/');
    if (slash == name.npos) return {};
    Choice choice{Open(name.substr(0, slash)), {}, {}, {}, {}};
    if (!choice.file) return {};

    const std::string word(name.substr(slash + 1));
    // Looks at direct children of the root; a group deeper down cannot be picked.
    const auto hasGroup = [&](const Document& file, const std::string& id) {
        return !file.Root().find_child_by_attribute("g", "id", id.c_str()).empty();
    };
    // With data-each the word must name a picture of that folder. Groups, colours and expressions
    // of the file itself are not tried.
    if (const std::string folder = choice.file->Root().attribute("data-each").value(); !folder.empty()) {
        const auto other = Open(fmt::format("{}/{}", folder, word));
        if (!other) return {};
        choice.each = word;
        choice.colour = paints.Find(other->Root().attribute("data-colour").value()).value_or("");
    } else if (hasGroup(*choice.file, word)) {
        choice.group = word;
    } else if (word.starts_with("face-") && hasGroup(*choice.file, "face") && Open("people/faces") &&
               hasGroup(*Open("people/faces"), word.substr(5))) {
        // "face-smile" keeps just the group "face" and fills it with the expression "smile"; plain
        // "smile" further down keeps the whole figure.
        choice.group = "face";
        choice.mood = word.substr(5);
    } else if (const auto hex = paints.Find(word)) {
        choice.colour = *hex;
    } else if (hasGroup(*choice.file, "face") && Open("people/faces") && hasGroup(*Open("people/faces"), word)) {
        choice.mood = word;
    } else {
        return {};
    }
    return choice;
}

// Takes the name of an existing file, without a pick. In each result, name is what the picture is
// to be called and picture is what Compose understands.
std::vector<Studio::Variant> Studio::Variants(std::string_view name) {
    const auto file = Open(name);
    if (const std::string folder = file->Root().attribute("data-each").value(); !folder.empty()) {
        std::vector<Variant> variants;
        for (const fs::path& other : FilesBelow(art / folder)) {
            const std::string word = other.stem().string();
            const auto picture = Open(fmt::format("{}/{}", folder, word));  // none for the folder's art.xml
            if (!picture || !picture->Root().attribute("data-colour")) continue;
            // For a file "avatars/frame" and the person "yian" this gives the name "avatars/yian"
            // and the picture "avatars/frame/yian".
            variants.push_back(
                {fmt::format("{}/{}", name.substr(0, name.rfind('/')), word), fmt::format("{}/{}", name, word)});
        }
        return variants;
    }
    std::vector<Variant> variants{{std::string(name), std::string(name)}};
    for (const std::string& word : Words(file->Root().attribute("data-variants").value())) {
        // Without a colon this is npos, and npos + 1 wraps to 0, so the substr below takes the
        // whole word. In "phone_1:sky" the colon is at 7 and the pick starts at 8: "sky".
        const size_t colon = word.find(':');
        const std::string picture = fmt::format("{}/{}", name, word.substr(colon + 1));
        const bool named = colon != word.npos;
        variants.push_back(
            {named ? fmt::format("{}/{}", name.substr(0, name.rfind('/')), word.substr(0, colon)) : picture, picture});
        // The choice is thrown away: it is made to report a wrong word here, at the file that
        // holds it.
        if (!Choose(picture).file)
            file->Fail(file->Root(), fmt::format("\"{}\" is no colour, group or expression", word));
    }
    return variants;
}

// Lists names that Choose understands. Groups without an id are left out, and so are groups within
// groups.
std::vector<std::string> Studio::Pieces(std::string_view name) {
    std::vector<std::string> names;
    for (const pugi::xml_node group : Open(name)->Root().children("g")) {
        const std::string id = group.attribute("id").value();
        // The face is replaced by one piece for each expression. Without people/faces it is listed
        // like any other group.
        if (id == "face" && Open("people/faces")) {
            for (const pugi::xml_node mood : Open("people/faces")->Root().children("g")) {
                names.push_back(fmt::format("{}/face-{}", name, mood.attribute("id").value()));
            }
        } else if (!id.empty()) {
            names.push_back(fmt::format("{}/{}", name, id));
        }
    }
    return names;
}

// The colour is settled last, because the Sheet knows what the picture uses only after everything
// is copied.
Picture Studio::Compose(std::string_view name, std::string_view colour) {
    Choice choice = Choose(name);
    if (!choice.file) throw Mistake(fmt::format("{}/{}.svg:1: error: no such picture", art.string(), name));
    const Document& file = *choice.file;
    const pugi::xml_node root = file.Root();

    Sheet sheet;
    pugi::xml_node svg = sheet.svg.append_child("svg");
    svg.append_attribute("xmlns") = "http://www.w3.org/2000/svg";
    svg.append_attribute("viewBox") = root.attribute("viewBox").value();
    // Lets the drawing fill whatever width and height Draw is given, stretched if need be, instead
    // of leaving margins.
    svg.append_attribute("preserveAspectRatio") = "none";
    // The outer document has the prefix "a-"; everything put into it gets a number, "a1-", "a2-"
    // and so on, so ids cannot clash.
    CopyChildren(sheet, choice, root, svg, "a-");

    Picture picture;
    picture.width = file.Numbers(root, "viewBox")[2];
    picture.height = file.Numbers(root, "viewBox")[3];
    picture.slice = file.Numbers(root, "data-slice");
    picture.bleed = file.Numbers(root, "data-bleed");
    // Both lists empty is fine and means no nine-slice; one without the other fails.
    if (picture.slice.size() % 4 != 0 || picture.bleed.size() != picture.slice.size()) {
        file.Fail(root, "data-slice and data-bleed take four numbers each: left, top, right, bottom");
    }
    // A colour in the name goes before the argument. If neither gives one, a tintable picture
    // becomes white, and others take the first variant or, without variants, "ink".
    if (choice.colour.empty()) choice.colour = paints.Find(colour).value_or("");
    if (choice.colour.empty()) {
        const auto variants = Words(root.attribute("data-variants").value());
        picture.tintable = sheet.usesOwnColour && !sheet.usesOthers;
        choice.colour =
            picture.tintable
                ? "#FFFFFF"
                : paints.Find(variants.empty() ? "ink" : variants[0].substr(variants[0].find(':') + 1)).value_or("");
    }
    // One attribute at the root is enough: currentColor is left in the copy and inherits it,
    // unless a part on the way sets its own.
    svg.append_attribute("color") = choice.colour.c_str();

    std::ostringstream out;
    sheet.svg.save(out, "", pugi::format_raw | pugi::format_no_declaration);
    picture.svg = out.str();
    return picture;
}

// Copies the children of the scene, not the scene element, so of its attributes only the viewBox
// counts. With finite seconds, moves stand where they are at that time.
std::string Studio::Compose(std::shared_ptr<const Document> film, pugi::xml_node scene, double seconds) {
    Sheet sheet;
    sheet.seconds = seconds;
    pugi::xml_node svg = sheet.svg.append_child("svg");
    svg.append_attribute("xmlns") = "http://www.w3.org/2000/svg";
    svg.append_attribute("viewBox") = film->Text(scene, "viewBox").c_str();
    CopyChildren(sheet, {std::move(film), {}, {}, {}, {}}, scene, svg, "a-");
    std::ostringstream out;
    sheet.svg.save(out, "", pugi::format_raw | pugi::format_no_declaration);
    return out.str();
}

void Studio::CopyChildren(Sheet& sheet, const Choice& choice, pugi::xml_node from, pugi::xml_node to,
                          const std::string& ids) {
    for (const pugi::xml_node child : from.children()) {
        const std::string_view name = child.name();
        // A picked group limits the root level alone; below it everything is copied. Defs always
        // come along, since the group may refer to gradients or shapes in them.
        const bool chosen = choice.group.empty() || from != choice.file->Root() || name == "defs" ||
                            choice.group == child.attribute("id").value();
        // Titles are not drawn, and Move has already turned a move element into attributes of its
        // parent's copy.
        if (name != "title" && name != "move" && chosen) Copy(sheet, choice, child, to, ids);
    }
}

namespace {

// Opacity of a whole element costs a layer of its own. A shape that is only filled, or only a line, does without.
void SpareLayer(pugi::xml_node shape) {
    static constexpr std::string_view Shapes[] = {"path", "rect", "circle", "ellipse"};
    pugi::xml_attribute opacity = shape.attribute("opacity");
    if (!opacity || std::find(std::begin(Shapes), std::end(Shapes), shape.name()) == std::end(Shapes)) return;
    // Tells whether the shape is painted with this, by the nearest element that says so. It climbs
    // the output tree, where parents have their attributes before children are added. By default
    // SVG fills and does not draw a line.
    const auto inherited = [&](const char* name) {
        for (pugi::xml_node node = shape; node; node = node.parent()) {
            if (node.attribute(name)) return std::string_view(node.attribute(name).value()) != "none";
        }
        return std::string_view(name) == "fill";
    };
    const bool filled = inherited("fill"), drawn = inherited("stroke");
    const char* name = filled ? "fill-opacity" : "stroke-opacity";
    // With both fill and line the two would show through each other where they overlap, so opacity
    // has to stay. An existing fill-opacity or stroke-opacity also stops the renaming, as the
    // element would have the attribute twice.
    if (filled != drawn && !shape.attribute(name)) opacity.set_name(name);
}

}  // namespace

void Studio::Copy(Sheet& sheet, const Choice& choice, pugi::xml_node from, pugi::xml_node to, const std::string& ids) {
    const std::string_view name = from.name();
    if (name == "part") return PutPart(sheet, choice, from, to, ids);
    if (name == "slice") return PutSlice(sheet, choice, from, to, ids);
    // Text and the like have no attributes to translate and go over as they are.
    if (from.type() != pugi::node_element) {
        to.append_copy(from);
        return;
    }
    pugi::xml_node copy = to.append_child(from.name());
    for (const pugi::xml_attribute attribute : from.attributes()) {
        copy.append_attribute(attribute.name()) = Value(sheet, *choice.file, from, attribute, ids).c_str();
    }
    // Move needs the attributes in place, because it builds on the copied transform. SpareLayer
    // follows, so that it also sees an opacity that Move has worked out.
    Move(sheet, *choice.file, from, copy);
    SpareLayer(copy);
    // The expression is added before the element's own children, so those are drawn over it.
    if (!choice.mood.empty() && std::string_view(from.attribute("id").value()) == "face") PutFace(sheet, choice, copy);
    CopyChildren(sheet, choice, from, copy, ids);
}

// Colours come from the paint box, by name or by value; ids get the prefix of their instance.
std::string Studio::Value(Sheet& sheet, const Document& file, pugi::xml_node node, pugi::xml_attribute attribute,
                          const std::string& ids) {
    const std::string_view name = attribute.name();
    const std::string value = attribute.value();
    // The prefix must be the same here and in the two kinds of reference below, or they point to
    // nothing.
    if (name == "id") return ids + value;
    if (name == "href") {
        if (value[0] != '#') file.Fail(node, "href takes an id of the same file; <part> puts in another one");
        return "#" + ids + value.substr(1);
    }
    // With the prefix "a1-", "url(#glow)" becomes "url(#a1-glow)".
    if (value.starts_with("url(#")) return "url(#" + ids + value.substr(5);
    if (name != "fill" && name != "stroke" && name != "stop-color" && name != "color") return value;
    if (value == "none") return value;
    (value == "currentColor" ? sheet.usesOwnColour : sheet.usesOthers) = true;
    // Stays as it is, for the nearest color attribute above to decide when the picture is drawn.
    if (value == "currentColor") return value;
    const auto hex = paints.Find(value);
    if (!hex) file.Fail(node, fmt::format("{} \"{}\" is not in the paint box (tokens.xml)", name, value));
    return *hex;
}

// Puts another picture in as a nested svg, inside a group that carries the attributes and moves of
// the part element.
void Studio::PutPart(Sheet& sheet, const Choice& around, pugi::xml_node from, pugi::xml_node to,
                     const std::string& ids) {
    const Document& file = *around.file;
    std::string name = file.Text(from, "name");
    if (const size_t star = name.find('*'); star != name.npos) name.replace(star, 1, around.each);
    Choice part = Choose(name);
    if (!part.file) file.Fail(from, fmt::format("there is no picture \"{}\"", name));
    // Eight levels of parts may stand in each other; the ninth fails, which ends a circle of
    // files.
    if (sheet.depth == 8) file.Fail(from, fmt::format("\"{}\" contains itself", name));

    const auto box = part.file->Numbers(part.file->Root(), "viewBox");
    const double x = file.Number(from, "x"), y = file.Number(from, "y"), width = file.Number(from, "width", box[2]);
    pugi::xml_node place = to.append_child("g");
    for (const pugi::xml_attribute attribute : from.attributes()) {
        // These are used up for the placement. Others, such as opacity or transform, go to the
        // group.
        static constexpr std::string_view Ours[] = {"name", "x", "y", "width", "flip"};
        if (std::find(std::begin(Ours), std::end(Ours), attribute.name()) != std::end(Ours)) continue;
        place.append_attribute(attribute.name()) = Value(sheet, file, from, attribute, ids).c_str();
    }
    // A color on the part element wins over the one picked by its name.
    if (!part.colour.empty() && !from.attribute("color")) place.append_attribute("color") = part.colour.c_str();
    Move(sheet, file, from, place);
    if (from.attribute("flip").as_bool()) {
        place = place.append_child("g");
        // Mirrors the part in its own place. With x 50 and width 430 the shift is 530, so the edge
        // at 50 lands on 480 and the one at 480 on 50. The extra group keeps the mirror inside the
        // part's own transform and moves.
        place.append_attribute("transform") = fmt::format("translate({} 0) scale(-1 1)", 2 * x + width).c_str();
    }
    pugi::xml_node window = place.append_child("svg");
    window.append_attribute("x") = x;
    window.append_attribute("y") = y;
    window.append_attribute("width") = width;
    // Keeps the proportions: a viewBox of 200 by 100 at width 430 becomes 215 high.
    window.append_attribute("height") = width * box[3] / box[2];
    window.append_attribute("viewBox") = part.file->Root().attribute("viewBox").value();
    ++sheet.depth;
    // The number is counted up before the copy, so the same picture put in twice gets two
    // prefixes.
    CopyChildren(sheet, part, part.file->Root(), window, fmt::format("a{}-", ++sheet.instances));
    --sheet.depth;
}

// Draws a picture at any size with its corners unstretched: the content is stored once in defs and
// shown through up to nine windows.
void Studio::PutSlice(Sheet& sheet, const Choice& around, pugi::xml_node from, pugi::xml_node to,
                      const std::string& ids) {
    const Document& file = *around.file;
    const std::string name = file.Text(from, "name");
    const Choice part = Choose(name);
    if (!part.file) file.Fail(from, fmt::format("there is no picture \"{}\"", name));
    const pugi::xml_node root = part.file->Root();
    const auto box = part.file->Numbers(root, "viewBox"), edge = part.file->Numbers(root, "data-slice"),
               bleed = part.file->Numbers(root, "data-bleed");
    if (edge.size() != 4 || bleed.size() != 4) file.Fail(from, fmt::format("\"{}\" is no nine-slice", name));

    const std::string key = fmt::format("a{}-", ++sheet.instances);
    pugi::xml_node source = to.append_child("defs").append_child("g");
    source.append_attribute("id") = (key + "slice").c_str();
    CopyChildren(sheet, part, root, source, key);

    // Whole pairs of pixels, so that no seam shows between the nine pieces.
    const auto even = [](double value) { return 2 * std::round(value / 2); };
    // The element gives the body; the bleed is added around it. With x 32, width 600 and a bleed
    // of 10 left and right, the outer rectangle starts at 22 and is 620 wide.
    const double x = even(file.Number(from, "x") - bleed[0]), y = even(file.Number(from, "y") - bleed[1]);
    const double width = even(file.Number(from, "width") + bleed[0] + bleed[2]);
    const double height = even(file.Number(from, "height") + bleed[1] + bleed[3]);
    struct Band {
        // Where the band lies and how long it is, first on the canvas and then in the source
        // picture.
        double at, size, from, fromSize;
    };
    // Outer bands keep their source size, and the middle takes the rest: with edges of 40, a width
    // of 620 leaves 540 for it. Source positions count from 0, so the viewBox of a nine-slice has
    // to begin at 0 0.
    const Band columns[] = {{x, edge[0], 0, edge[0]},
                            {x + edge[0], width - edge[0] - edge[2], edge[0], box[2] - edge[0] - edge[2]},
                            {x + width - edge[2], edge[2], box[2] - edge[2], edge[2]}};
    const Band rows[] = {{y, edge[1], 0, edge[1]},
                         {y + edge[1], height - edge[1] - edge[3], edge[1], box[3] - edge[1] - edge[3]},
                         {y + height - edge[3], edge[3], box[3] - edge[3], edge[3]}};

    pugi::xml_node place = to.append_child("g");
    // Nothing else is passed on from the slice element. The color works through the use elements
    // below, which inherit it from this group.
    for (const char* passed : {"color", "opacity", "transform"}) {
        const pugi::xml_attribute attribute = from.attribute(passed);
        if (attribute) place.append_attribute(passed) = Value(sheet, file, from, attribute, ids).c_str();
    }
    if (!part.colour.empty() && !from.attribute("color")) place.append_attribute("color") = part.colour.c_str();
    Move(sheet, file, from, place);
    for (const Band& row : rows) {
        for (const Band& column : columns) {
            // An edge of 0, or a middle with no room left, has nothing to show.
            if (column.size <= 0 || row.size <= 0) continue;
            pugi::xml_node piece = place.append_child("svg");
            piece.append_attribute("x") = column.at;
            piece.append_attribute("y") = row.at;
            piece.append_attribute("width") = column.size;
            piece.append_attribute("height") = row.size;
            piece.append_attribute("viewBox") =
                fmt::format("{} {} {} {}", column.from, row.from, column.fromSize, row.fromSize).c_str();
            // Without this the middle bands would keep their proportions instead of stretching to
            // fill.
            piece.append_attribute("preserveAspectRatio") = "none";
            piece.append_child("use").append_attribute("href") = fmt::format("#{}slice", key).c_str();
        }
    }
}

namespace {

// Maps 0 to 0 and 1 to 1. An empty or unknown ease gets the last line, a gentle slowing down.
double Eased(std::string_view ease, double part) {
    const double rest = 1 - part;
    if (ease == "linear") return part;
    if (ease == "in-cubic") return part * part * part;
    if (ease == "out-cubic") return 1 - rest * rest * rest;
    // Goes past the goal and comes back: at part 0.5 it gives 1 - 0.25 * (1.35 - 1.7) = 1.0875.
    if (ease == "out-back") return 1 - rest * rest * (2.7 * rest - 1.7);
    return 1 - rest * rest;
}

}  // namespace

// Adds up all moves of an element at the Sheet's time: shifts and turns add, scales and opacities
// multiply, and the last "about" is the pivot for all of them.
void Studio::Move(Sheet& sheet, const Document& file, pugi::xml_node from, pugi::xml_node to) {
    double x = 0, y = 0, turn = 0, scale = 1, opacity = from.attribute("opacity").as_double(1);
    std::vector<double> about{0, 0};
    for (const pugi::xml_node move : from.children("move")) {
        const double at = file.Number(move, "at"), length = file.Number(move, "for");
        // Before its start a move holds its first value, after its end the second. With at 1 and
        // for .4, second 1.2 is half way. Without a length it jumps as soon as "at" is reached.
        const double part = length > 0 ? std::clamp((sheet.seconds - at) / length, 0., 1.) : sheet.seconds >= at;
        const double eased = Eased(move.attribute("ease").value(), part);
        const auto now = [&](const char* what, double still) {
            const auto ends = file.Numbers(move, what);
            if (ends.empty()) return still;
            if (ends.size() != 2) file.Fail(move, fmt::format("{} takes two numbers: from and to", what));
            // The eased value may exceed 1: y "300 0" with out-back stands at -26.25 half way. For
            // this reason opacity is clamped below and scale is kept from going under 0.
            return ends[0] + (ends[1] - ends[0]) * eased;
        };
        x += now("x", 0), y += now("y", 0), turn += now("turn", 0), scale *= now("scale", 1);
        opacity *= std::clamp(now("opacity", 1), 0., 1.);
        if (move.attribute("about")) about = file.Numbers(move, "about");
        if (about.size() != 2) file.Fail(move, "about takes a point: x and y");
    }
    if (from.child("move").empty()) return;
    const std::string transform =
        fmt::format("translate({} {}) rotate({}) scale({}) translate({} {}) {}", x + about[0], y + about[1], turn,
                    std::max(scale, 0.), -about[0], -about[1], to.attribute("transform").value());
    // Appending does not replace an attribute, so the old ones go first. Their values are already
    // in the transform text and in opacity.
    for (const char* name : {"transform", "opacity"}) to.remove_attribute(name);
    to.append_attribute("transform") = transform.c_str();
    if (opacity < 1) to.append_attribute("opacity") = opacity;
    if (opacity <= 0 || scale <= 0) to.append_attribute("display") = "none";
}

// Fills a face with the features of one expression. The mood comes from Choose, which sets it only
// if people/faces opens and has that group.
void Studio::PutFace(Sheet& sheet, const Choice& choice, pugi::xml_node to) {
    const Choice face{Open("people/faces"), {}, {}, {}, {}};
    const std::string ids = fmt::format("a{}-", ++sheet.instances);
    const bool lashes = std::string_view(choice.file->Root().attribute("data-lash").value()) != "no";
    for (const pugi::xml_node part : face.file->Root().children()) {
        // The features refer to these by id, so both are copied with the same prefix.
        if (std::string_view(part.name()) == "defs") Copy(sheet, face, part, to, ids);
        if (choice.mood != part.attribute("id").value()) continue;
        // The features go in without their group, whose own attributes are left behind.
        for (const pugi::xml_node feature : part.children()) {
            const bool lash = std::string_view(feature.attribute("href").value()) == "#lash";
            // A figure with data-lash="no" gets the expression without the features that use
            // "#lash".
            if (lashes || !lash) Copy(sheet, face, feature, to, ids);
        }
    }
}

namespace {

// The surface borrows the pixels: the image must outlive it, and its vector must not be resized
// meanwhile. Four bytes a pixel is exactly the row length cairo wants for this format.
cairo_surface_t* SurfaceOf(Image& image) {
    return cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(image.pixels.data()),
                                               CAIRO_FORMAT_ARGB32, image.width, image.height, image.width * 4);
}

}  // namespace

// Both loading and rendering report through the one error, which is checked at the end, after
// everything is released.
Image Draw(const std::string& svg, int width, int height) {
    GError* error = nullptr;
    RsvgHandle* handle = rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(svg.data()), svg.size(), &error);
    // The pixels start at zero, which is transparent. The size_t keeps the product from being
    // worked out in int.
    Image image{width, height, std::vector<uint32_t>(size_t(width) * height)};
    if (handle) {
        cairo_surface_t* surface = SurfaceOf(image);
        cairo_t* context = cairo_create(surface);
        const RsvgRectangle area{0, 0, double(width), double(height)};
        rsvg_handle_render_document(handle, context, &area, &error);
        cairo_destroy(context);
        // Ends cairo's work on the pixels, so it has to come before the image is returned.
        cairo_surface_destroy(surface);
        g_object_unref(handle);
    }
    if (!error) return image;
    // Copied first, because the message is freed along with the error.
    const std::string reason = error->message;
    g_error_free(error);
    throw std::runtime_error("drawing failed: " + reason);
}

// Takes the image by value, since cairo wants pixels it may write to, and the caller's stay
// untouched.
void SavePng(Image image, const fs::path& file) {
    cairo_surface_t* surface = SurfaceOf(image);
    const cairo_status_t status = cairo_surface_write_to_png(surface, file.c_str());
    cairo_surface_destroy(surface);
    if (status != CAIRO_STATUS_SUCCESS) throw std::runtime_error(file.string() + " cannot be written");
}

}  // namespace content
