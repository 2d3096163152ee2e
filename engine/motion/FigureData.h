#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/maths/Color.h"
#include "core/reflection/Reflect.h"
#include "motion/Keys.h"

// Drawn figures that move: pictures on bones, and animations that bend the bones and change the pictures. One file
// holds a figure:
//
//     <Figure width="720" height="960" pictures="people/xiaoman/" start="待机">
//       <bones>
//         <bone name="body" x="360" y="960"/>                       where it turns; y down, as in the drawing
//         <bone name="head" parent="body" x="352" y="540"/>
//       </bones>
//       <parts>                                                     the backmost first
//         <part name="hair" bone="head"/>                           the picture people/xiaoman/hair
//         <part name="face" bone="head" picture="calm"/>
//       </parts>
//       <animations>
//         <animation name="待机" seconds="3">
//           <bones> <bone name="head" turn="0 0, 1.5 -3, 3 0"/> </bones>          time and value, time and value …
//           <parts> <part name="face" picture="0 calm, 2 smile"/> </parts>
//         </animation>
//       </animations>
//     </Figure>
//
// Usually every picture covers the whole drawing, so at rest the parts simply lie on top of each other.
namespace engine {

// "2 smile": another picture from then on; "-" shows none.
struct FigurePicture {
    float time = 0;
    std::string picture;
};
// "0.5 #FFFFFF80"
struct FigureColor {
    float time = 0;
    Color color;
};
template <>
struct TextForm<FigurePicture> {
    static bool Parse(std::string_view text, FigurePicture& key);
    static std::string Print(const FigurePicture& key);
};
template <>
struct TextForm<FigureColor> {
    static bool Parse(std::string_view text, FigureColor& key);
    static std::string Print(const FigureColor& key);
};

struct FigureBone {
    std::string name, parent;
    float x = 0, y = 0;
    DESCRIBE(FigureBone, Record, name, parent, x, y)
};

struct FigurePart {
    std::string name, bone;
    std::string picture;  // none: the part's name
    float x = 0, y = 0;   // where the picture's upper left corner lies, for pictures that are smaller than the drawing
    Color color;
    DESCRIBE(FigurePart, Record, name, bone, picture, x, y, color)
};

struct FigureAnimation {
    // Against the rest: shifts in units of the drawing, degrees clockwise, factors of the size.
    struct Bone {
        std::string name;
        std::vector<TimedValue> x, y, turn, scaleX, scaleY;
        DESCRIBE(Bone, Record, name, x, y, turn, scaleX, scaleY)
    };
    struct Part {
        std::string name;
        std::vector<FigurePicture> picture;
        std::vector<FigureColor> color;
        DESCRIBE(Part, Record, name, picture, color)
    };
    std::string name;
    float seconds = 1;
    std::vector<Bone> bones;
    std::vector<Part> parts;
    DESCRIBE(FigureAnimation, Record, name, seconds, bones, parts)
};

// A figure as it is written, checked and ready to be played any number of times.
struct FigureData {
    float width = 0, height = 0;
    std::string pictures;  // stands before every picture's name
    std::string start;     // the animation that a new figure plays for ever; none: the rest
    std::string like;      // another file, which speaks wherever this one says nothing; animations count one by one
    std::vector<FigureBone> bones;
    std::vector<FigurePart> parts;
    std::vector<FigureAnimation> animations;
    DESCRIBE(FigureData, Record, width, height, pictures, start, like, bones, parts, animations)

    const FigureAnimation* Find(std::string_view animation) const;

    // `read` gives the text of another figure's file. Throws ContentError for a name that leads nowhere.
    using Read = std::function<std::string(const std::string& name)>;
    static std::shared_ptr<const FigureData> Load(const std::string& name, const Read& read);
};

}  // namespace engine
