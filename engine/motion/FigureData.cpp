/*
 * Reads figures, fills their gaps from the files they are like, and checks the result before
 * handing it out. Load follows the chain from the nearest file to the farthest, with Inherit at
 * each step, and runs Check once on the merged whole. Figure builds on that check: it uses its
 * indices of animated bones and parts without testing them.
 */
#include "motion/FigureData.h"

#include <fmt/format.h>

#include <algorithm>

#include "core/formats/Scan.h"
#include "core/reflection/DataClass.h"
#include "core/reflection/Template.h"

namespace engine {

static const DataClass figures("Figure", std::type_identity<FigureData>());

namespace {

template <class List>
bool Has(const List& list, std::string_view name) {
    return std::any_of(list.begin(), list.end(), [=](const auto& item) { return item.name == name; });
}

// Zero or empty means that nothing was said. Bones and parts come over as whole lists, while
// animations are added by name. Since nearer files are merged first, what is already there wins.
void Inherit(FigureData& own, const FigureData& base) {
    if (own.width == 0) own.width = base.width;
    if (own.height == 0) own.height = base.height;
    if (own.pictures.empty()) own.pictures = base.pictures;
    if (own.start.empty()) own.start = base.start;
    if (own.bones.empty()) own.bones = base.bones;
    if (own.parts.empty()) own.parts = base.parts;
    for (const FigureAnimation& animation : base.animations)
        if (!own.Find(animation.name)) own.animations.push_back(animation);
}

void Check(const FigureData& figure, const std::string& file) {
    const auto fail = [&](const std::string& what) { throw ContentError(file, 1, what); };
    if (figure.bones.empty() || figure.parts.empty()) fail("a figure needs bones and parts");
    for (size_t i = 0; i < figure.bones.size(); i++) {
        const FigureBone& bone = figure.bones[i];
        // Looking just at the bones above finds doubles and also rules out a bone that is its own
        // ancestor. Figure::Update needs this order, as it computes parents first.
        const auto before = std::span(figure.bones).first(i);
        if (Has(before, bone.name)) fail("there are two bones \"" + bone.name + "\"");
        if (!bone.parent.empty() && !Has(before, bone.parent))
            fail("the bone \"" + bone.name + "\" needs its parent \"" + bone.parent + "\" above it");
    }
    for (const FigurePart& part : figure.parts)
        if (!Has(figure.bones, part.bone))
            fail("the part \"" + part.name + "\" hangs on a bone \"" + part.bone + "\", which is not there");
    for (const FigureAnimation& animation : figure.animations) {
        // Put as a negation so that NaN fails too. Figure takes the remainder by this length when
        // an animation loops, which needs more than 0.
        if (!(animation.seconds > 0)) fail("the animation \"" + animation.name + "\" takes no time");
        for (const auto& bone : animation.bones)
            if (!Has(figure.bones, bone.name))
                fail("\"" + animation.name + "\" moves a bone \"" + bone.name + "\", which is not there");
        for (const auto& part : animation.parts)
            if (!Has(figure.parts, part.name))
                fail("\"" + animation.name + "\" changes a part \"" + part.name + "\", which is not there");
    }
    // Looks through the merged animations, so the start may be an inherited one.
    if (!figure.start.empty() && !figure.Find(figure.start))
        fail("there is no animation \"" + figure.start + "\" to start with");
}

}  // namespace

bool TextForm<FigurePicture>::Parse(std::string_view text, FigurePicture& key) {
    const std::string_view time = TakeWord(text);
    key.picture = TakeWord(text);
    // Takes exactly two words: "2 smile" passes, "2" lacks the picture, and "2 smile now" leaves
    // something over.
    return text.empty() && !key.picture.empty() && ParseExactly(time, key.time);
}
std::string TextForm<FigurePicture>::Print(const FigurePicture& key) {
    return fmt::format("{} {}", key.time, key.picture);
}

bool TextForm<FigureColor>::Parse(std::string_view text, FigureColor& key) {
    const std::string_view time = TakeWord(text);
    // What follows the time is left to the form of Color.
    return ParseExactly(time, key.time) && TextForm<Color>::Parse(text, key.color);
}
std::string TextForm<FigureColor>::Print(const FigureColor& key) {
    return fmt::format("{} {}", key.time, TextForm<Color>::Print(key.color));
}

const FigureAnimation* FigureData::Find(std::string_view animation) const {
    const auto found =
        std::find_if(animations.begin(), animations.end(), [=](const auto& it) { return it.name == animation; });
    // Points into the vector, so it holds as long as `animations` stays unchanged; Load hands
    // figures out as const.
    return found == animations.end() ? nullptr : &*found;
}

std::shared_ptr<const FigureData> FigureData::Load(const std::string& name, const Read& read) {
    auto figure = std::make_shared<FigureData>(ReadData<FigureData>(read(name), name));
    std::vector<std::string> seen = {name};
    for (std::string like = figure->like; !like.empty();) {
        // The list begins with the figure's own name, so this catches a file that is like itself
        // as well as a longer circle, which would otherwise go round without end. The error names
        // the figure that was asked for.
        if (std::find(seen.begin(), seen.end(), like) != seen.end()) throw ContentError(name, 1, "is like itself");
        seen.push_back(like);
        const auto base = ReadData<FigureData>(read(like), like);
        Inherit(*figure, base);
        // Goes on from the base, because Inherit leaves `like` alone.
        like = base.like;
    }
    // Waits for the whole chain, as a file without bones or parts of its own is fine once it has
    // inherited them.
    Check(*figure, name);
    return figure;
}

}  // namespace engine
