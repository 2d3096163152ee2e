#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

#include <glm/vec2.hpp>

#include "text/DistanceField.h"

namespace engine {

class FontFace;
class WorkerPool;

// The glyphs that were shown, as a picture of distances, on square pages of one byte per pixel.
//
// Asking for a glyph only reserves its place; `Draw` fills places in later, a few each frame, so that a long new
// text never holds up a frame: it is laid out at once and its characters appear within the next frames.
//
// To draw a pixel of text, take the sample s (0 to 1) of the page with linear filtering:
//     distance = (s * (Outside + Inside) - Outside) * units of the text per pixel of the page      positive inside
//     coverage = clamp(distance / units per screen pixel + 0.5, 0, 1)
// An outline of width w is the same with distance + w. Outlines, glows and soft shadows can reach a sixth of the text's
// size outwards, or a twelfth of a size above 64.
class GlyphAtlas {
public:
    static constexpr int PageSize = 2048;
    static constexpr float Outside = 8, Inside = 4;  // pixels of the page from the edge to the ends of the range

    struct Glyph {
        int page = -1;  // -1: nothing to see
        int pixelsPerEm = 1;
        glm::vec2 low{0}, high{0};                // place around the pen, per unit of text size, reach included
        glm::vec2 textureLow{0}, textureHigh{0};  // the same corners on the page, 0 to 1; the page's first row is 0
    };
    // Texts above 64 units get a larger picture of their own, so that their corners stay sharp.
    const Glyph& Find(const std::shared_ptr<const FontFace>& face, std::uint32_t glyph, float size);
    // A bar as thick as an underline, centred on the pen; stretch it to any width.
    const Glyph& Underline(float size);

    // Fills in up to `most` of the reserved places (a large picture counts as several), the oldest first, and says
    // how many are still waiting. Workers may help: the caller waits for them.
    static constexpr int PerFrame = 32;
    int Draw(int most = PerFrame, WorkerPool* workers = nullptr);

    // Once it has outgrown a few pages it forgets all glyphs, and says so. Every text must then be placed anew; the
    // next Draw fills in all that they ask for.
    bool ForgetIfFull();

    int GlyphCount() const { return static_cast<int>(glyphs.size()); }
    int PageCount() const { return static_cast<int>(pages.size()); }
    std::span<const std::uint8_t> Pixels(int page) const;

    // What has changed on a page since this was last asked; empty if nothing has. First row on top.
    struct Area {
        int x = 0, y = 0, width = 0, height = 0;
        bool Empty() const { return width == 0; }
    };
    Area TakeChanges(int page);

private:
    struct Page {
        std::vector<std::uint8_t> pixels;
        Area changed;
    };
    struct Shelf {
        int page, y, height, used;
    };
    struct Waiting {
        std::shared_ptr<const FontFace> face;  // none: the bar
        std::uint32_t glyph;
        int size;
        int page;
        Area area;
        glm::vec2 pen;  // from the area's lower left corner
    };

    Glyph Reserve(std::shared_ptr<const FontFace> face, std::uint32_t glyph, int size, glm::vec2 low, glm::vec2 high);
    Area Place(int width, int height, int& page);
    void Trace(const Waiting& next, DistanceField& field) const;
    void DrawNext(int count, WorkerPool* workers);

    std::unordered_map<std::uint64_t, Glyph> glyphs;
    std::vector<Page> pages;
    std::vector<Shelf> shelves;
    std::vector<Waiting> waiting;
    std::size_t nextWaiting = 0;
    std::vector<DistanceField> fields;  // of those that are drawn together
    static constexpr int UsualPages = 4;
    int mostPages = UsualPages;
    bool beginsAnew = false;
};

}  // namespace engine
