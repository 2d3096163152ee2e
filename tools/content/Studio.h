#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "contentbuild/Source.h"

namespace content {

// Pixels as cairo keeps them: blue, green, red, alpha; colours multiplied by alpha.
struct Image {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;
};

// A picture as one plain SVG text, all that it is made of put in. Lengths are canvas units.
struct Picture {
    std::string svg;
    double width = 0, height = 0;
    std::vector<double> slice, bleed;  // left, top, right, bottom; empty unless it is a nine-slice
    bool tintable = false;             // one flat colour, drawn white: the game colours it
};

// The closed paint box: colours are named in tokens.xml, and nothing else may be used.
class PaintBox {
public:
    explicit PaintBox(const std::filesystem::path& tokens);

    // The hex value of a name or of a hex value that is in the box; none otherwise.
    std::optional<std::string> Find(std::string_view colour) const;

private:
    std::map<std::string, std::string, std::less<>> byName;
};

// Puts pictures together from the SVG files of a folder.
//
// A picture's name is its path without extension: "icons/close". One word more picks something in it: an expression
// for its face ("people/xiaoman/smile"), one of its groups ("people/xiaoman/hair"), the bare face
// ("people/xiaoman/face-smile") or the colour that stands for currentColor ("ui/plate/sun"). Files use two elements of
// ours beside plain SVG:
//
//     <part name="places/cafe" x="50" y="826" width="430"/>                 its height follows; flip="yes" mirrors it
//     <slice name="ui/card" x="32" y="40" width="600" height="148"/>       the rectangle is the body, without shadow
//
// A file with data-each="people" is drawn once for every picture of that folder that says its own data-colour: "*" in
// the names of its parts is that picture's name, currentColor its colour, and the result is called like it:
// "avatars/yian".
//
// In films anything may move. A still picture shows how it ends:
//
//     <g><move at="1" for=".4" y="300 0" scale=".8 1" about="540 960" opacity="0 1" ease="out-back"/>…</g>
class Studio {
public:
    Studio(std::filesystem::path art, std::filesystem::path tokens);

    // `colour` stands for currentColor unless the name says one.
    Picture Compose(std::string_view name, std::string_view colour = {});

    // One moment of a film: `scene` is an element of the file with a viewBox and pictures in it.
    std::string Compose(std::shared_ptr<const Document> film, pugi::xml_node scene, double seconds);

    // What a file asks to be drawn: itself, and one picture for each word in its data-variants. "sun" names the colour,
    // group or expression; "phone_1:sky" gives it a name of its own beside the file. Of coloured pictures the first
    // variant is also what the bare name shows.
    struct Variant {
        std::string name, picture;
    };
    std::vector<Variant> Variants(std::string_view file);

    // The names of all groups of a file, and of its face with each expression: the pieces of a figure that moves.
    std::vector<std::string> Pieces(std::string_view file);

private:
    struct Sheet;
    struct Choice;

    std::shared_ptr<const Document> Open(std::string_view name);
    Choice Choose(std::string_view name);
    void CopyChildren(Sheet& sheet, const Choice& choice, pugi::xml_node from, pugi::xml_node to,
                      const std::string& ids);
    void Copy(Sheet& sheet, const Choice& choice, pugi::xml_node from, pugi::xml_node to, const std::string& ids);
    void PutPart(Sheet& sheet, const Choice& around, pugi::xml_node from, pugi::xml_node to, const std::string& ids);
    void PutSlice(Sheet& sheet, const Choice& around, pugi::xml_node from, pugi::xml_node to, const std::string& ids);
    void PutFace(Sheet& sheet, const Choice& choice, pugi::xml_node to);
    void Move(Sheet& sheet, const Document& file, pugi::xml_node from, pugi::xml_node to);
    std::string Value(Sheet& sheet, const Document& file, pugi::xml_node node, pugi::xml_attribute attribute,
                      const std::string& ids);

    std::filesystem::path art;
    PaintBox paints;
    std::map<std::string, std::shared_ptr<const Document>, std::less<>> files;
};

Image Draw(const std::string& svg, int width, int height);
void SavePng(Image image, const std::filesystem::path& file);

}  // namespace content
