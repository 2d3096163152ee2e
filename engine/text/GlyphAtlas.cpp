#include "text/GlyphAtlas.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/WorkerPool.h"
#include "text/FontFace.h"

// Pictures are 48 pixels per em: sharp up to texts of 64, and about a thousand Chinese characters fit on a page.
// What is set larger (the word mark, big numbers) is rare and gets 96 pixels per em, or its corners would go round.
// Glyphs stand side by side on shelves of about their own height, and stay there until all are forgotten together.
namespace engine {

namespace {

constexpr int SmallPicture = 48, LargePicture = 96;
constexpr float LargestOfSmall = 64;
constexpr int UnderlineId = 0xFFFF;  // takes the place of a face's number
constexpr float UnderlineThickness = 0.055f;

int PictureFor(float size) {
    return size > LargestOfSmall ? LargePicture : SmallPicture;
}

}  // namespace

const GlyphAtlas::Glyph& GlyphAtlas::Find(const std::shared_ptr<const FontFace>& face, std::uint32_t glyph,
                                          float size) {
    const int picture = PictureFor(size);
    const std::uint64_t key =
        static_cast<std::uint64_t>(picture) << 48 | static_cast<std::uint64_t>(face->Id()) << 32 | glyph;
    const auto [entry, isNew] = glyphs.try_emplace(key);
    if (isNew) {
        const FontFace::Box ink = face->InkOf(glyph);
        if (!ink.Empty()) entry->second = Reserve(face, glyph, picture, ink.low, ink.high);
    }
    return entry->second;
}

const GlyphAtlas::Glyph& GlyphAtlas::Underline(float size) {
    const int picture = PictureFor(size);
    const std::uint64_t key = static_cast<std::uint64_t>(picture) << 48 | static_cast<std::uint64_t>(UnderlineId) << 32;
    const auto [entry, isNew] = glyphs.try_emplace(key);
    if (isNew) {
        Glyph bar = Reserve(nullptr, 0, picture, {0, -UnderlineThickness / 2}, {0, UnderlineThickness / 2});
        // Only the middle column is shown, so the bar's ends never are.
        bar.textureLow.x = bar.textureHigh.x = (bar.textureLow.x + bar.textureHigh.x) / 2;
        bar.low.x = bar.high.x = 0;
        entry->second = bar;
    }
    return entry->second;
}

GlyphAtlas::Glyph GlyphAtlas::Reserve(std::shared_ptr<const FontFace> face, std::uint32_t glyph, int size,
                                      glm::vec2 low, glm::vec2 high) {
    const int margin = static_cast<int>(Outside) + 1;
    const glm::ivec2 first = glm::ivec2(std::floor(low.x * size), std::floor(low.y * size)) - margin;
    const glm::ivec2 last = glm::ivec2(std::ceil(high.x * size), std::ceil(high.y * size)) + margin;
    // No honest glyph is as large as half a page.
    const glm::ivec2 extent(std::min(last.x - first.x, PageSize / 2), std::min(last.y - first.y, PageSize / 2));
    Glyph result;
    result.pixelsPerEm = size;
    const Area area = Place(extent.x, extent.y, result.page);
    result.low = glm::vec2(first) / static_cast<float>(size);
    result.high = glm::vec2(first + extent) / static_cast<float>(size);
    result.textureLow = glm::vec2(area.x, area.y + area.height) / static_cast<float>(PageSize);
    result.textureHigh = glm::vec2(area.x + area.width, area.y) / static_cast<float>(PageSize);
    waiting.push_back({std::move(face), glyph, size, result.page, area, -glm::vec2(first)});
    return result;
}

GlyphAtlas::Area GlyphAtlas::Place(int width, int height, int& page) {
    const auto fits = [&](const Shelf& shelf) {
        return shelf.height >= height && shelf.height <= height + height / 4 + 4 && shelf.used + width <= PageSize;
    };
    auto shelf = std::find_if(shelves.begin(), shelves.end(), fits);
    if (shelf == shelves.end()) {
        const int y = pages.empty() ? PageSize : shelves.back().y + shelves.back().height;
        const bool needsPage = y + height > PageSize;
        if (needsPage) pages.emplace_back().pixels.reserve(PageSize * PageSize);
        shelves.push_back({PageCount() - 1, needsPage ? 0 : y, height, 0});
        shelf = std::prev(shelves.end());
        // Cleared shelf by shelf: a whole page at once would hold up the frame.
        pages.back().pixels.resize(static_cast<std::size_t>(shelf->y + height) * PageSize);
    }
    page = shelf->page;
    shelf->used += width;
    return {shelf->used - width, shelf->y, width, height};
}

bool GlyphAtlas::ForgetIfFull() {
    if (PageCount() <= mostPages) return false;
    glyphs.clear();
    pages.clear();
    shelves.clear();
    waiting.clear();
    nextWaiting = 0;
    return beginsAnew = true;
}

int GlyphAtlas::Draw(int most, WorkerPool* workers) {
    if (std::exchange(beginsAnew, false)) {
        most = INT32_MAX;
        mostPages = std::max(UsualPages, 2 * PageCount());  // what is in sight must fit, or it would never rest
    }
    while (most > 0 && nextWaiting < waiting.size()) {
        int count = 0;
        for (; count < PerFrame && most > 0 && nextWaiting + count < waiting.size(); ++count) {
            const int size = waiting[nextWaiting + count].size;
            most -= size / SmallPicture * size / SmallPicture;
        }
        DrawNext(count, workers);
        nextWaiting += count;
    }
    if (nextWaiting == waiting.size()) {
        waiting.clear();
        nextWaiting = 0;
    }
    return static_cast<int>(waiting.size() - nextWaiting);
}

// Outlines are read here, for a font's files serve one thread at a time. Each picture has its own place on the page, so
// any thread may draw it.
void GlyphAtlas::DrawNext(int count, WorkerPool* workers) {
    fields.resize(std::max<std::size_t>(fields.size(), count));
    const Waiting* const first = &waiting[nextWaiting];
    for (int i = 0; i < count; ++i) Trace(first[i], fields[i]);
    const auto draw = [&](int begin, int end) {
        for (int i = begin; i < end; ++i) {
            const Area& area = first[i].area;
            std::uint8_t* const corner = &pages[first[i].page].pixels[std::size_t(area.y) * PageSize + area.x];
            fields[i].Draw({Outside, Inside}, corner, PageSize);
        }
    };
    if (workers && count > 1)
        workers->Complete(workers->Schedule(count, 1, draw));
    else
        draw(0, count);

    for (int i = 0; i < count; ++i) {
        const Area& area = first[i].area;
        Area& changed = pages[first[i].page].changed;
        if (changed.Empty()) {
            changed = area;
            continue;
        }
        const int right = std::max(changed.x + changed.width, area.x + area.width);
        const int bottom = std::max(changed.y + changed.height, area.y + area.height);
        changed.x = std::min(changed.x, area.x);
        changed.y = std::min(changed.y, area.y);
        changed.width = right - changed.x;
        changed.height = bottom - changed.y;
    }
}

void GlyphAtlas::Trace(const Waiting& next, DistanceField& field) const {
    field.Begin(next.area.width, next.area.height);
    if (next.face) return next.face->Trace(next.glyph, static_cast<float>(next.size), next.pen, field);
    const float half = UnderlineThickness / 2 * next.size, far = PageSize;
    field.MoveTo({-far, next.pen.y - half});
    field.LineTo({far, next.pen.y - half});
    field.LineTo({far, next.pen.y + half});
    field.LineTo({-far, next.pen.y + half});
}

std::span<const std::uint8_t> GlyphAtlas::Pixels(int page) const {
    return pages.at(page).pixels;
}

GlyphAtlas::Area GlyphAtlas::TakeChanges(int page) {
    return std::exchange(pages.at(page).changed, {});
}

}  // namespace engine
