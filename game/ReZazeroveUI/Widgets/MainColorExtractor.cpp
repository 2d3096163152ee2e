/*
 * Reduces a picture to one colour: takes sparse samples, averages or counts them, and pulls the
 * result into a band of saturation and brightness. GetMainColorFromTexture tries the middle, then
 * the fullest box of the whole picture, and keeps the first result that IsColorValid accepts; the
 * average comes last and is not checked. Pixels are read through Sample, which visits nothing if
 * the picture is empty or has other than four channels, so such a picture ends as white.
 */
#include "ReZazeroveUI/Widgets/MainColorExtractor.h"

#include <algorithm>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <unordered_map>
#include <vector>

#include "core/Log.h"
#include "core/maths/Maths.h"
#include "graphics/Texture.h"

// Pictures are sampled on a coarse grid, so that a large one costs no more than a small one.
namespace ReZazerove {

namespace {
constexpr glm::vec3 White(1);

float Luma(glm::vec3 color) {
    return glm::dot(color, glm::vec3(0.299f, 0.587f, 0.114f));
}

glm::vec4 At(const Bitmap& picture, glm::ivec2 place) {
    // The middle region is at least 10 pixels wide and can reach beyond a smaller picture; there
    // the edge pixels are read again.
    place = glm::clamp(place, glm::ivec2(0), picture.size - 1);
    return picture.At(place.x, place.y).ToVector();
}

// About so many steps in each direction, at least `least` pixels long or each pixel.
glm::ivec2 StepFor(glm::ivec2 size, int steps, int least) {
    // A side of 620 in 31 steps gives 20, while a side of 50 gives 1, below a `least` of 2, so
    // each pixel is read. Sides shorter than `steps` divide to 0, which must become 1 or the loops
    // in Sample would not end.
    const glm::ivec2 step = size / steps;
    return {step.x >= least ? step.x : 1, step.y >= least ? step.y : 1};
}

template <class Visit>
void Sample(const Bitmap& picture, glm::ivec2 from, glm::ivec2 to, glm::ivec2 step, const Visit& visit) {
    if (picture.size.x <= 0 || picture.size.y <= 0 || picture.channels != 4) return;
    for (int y = from.y; y < to.y; y += step.y)
        for (int x = from.x; x < to.x; x += step.x) visit(At(picture, {x, y}));
}

struct Sum {
    glm::vec3 total{0};
    int count = 0;
    void Add(glm::vec3 color) { total += color, ++count; }
    // Needs at least one colour. Callers test the count first, and a box is created only to
    // receive a colour at once.
    glm::vec3 Average() const { return total / static_cast<float>(count); }
};

struct Band {
    float low, high;
};
glm::vec3 Tuned(glm::vec3 color, Band saturation, Band value, float stronger = 1) {
    glm::vec3 hsv = Maths::RgbToHsv(color);
    // The boost comes before the limits, so it cannot leave the band: 0.85 * 1.2 is 1.02 and ends
    // at 0.95. The hue is not touched.
    hsv.y = std::clamp(hsv.y * stronger, saturation.low, saturation.high);
    hsv.z = std::clamp(hsv.z, value.low, value.high);
    return Maths::HsvToRgb(hsv);
}

Color ToColor(glm::vec3 color) {
    return Color::From({color, 1});
}
}  // namespace

bool MainColorExtractor::IsColorValid(glm::vec3 color) {
    const float luma = Luma(color), most = std::max({color.r, color.g, color.b}),
                least = std::min({color.r, color.g, color.b});
    // The last test is the saturation of HSV: (0.5, 0.48, 0.47) has 0.03 / 0.5 = 0.06 and counts
    // as grey.
    return luma >= 0.15f && luma <= 0.95f && most > 0 && (most - least) / most >= 0.1f;
}

glm::vec3 MainColorExtractor::GetDominantColorFromCenter(const Bitmap& picture) {
    // The middle third each way: a picture of 300 x 150 gives a region of 100 x 50 that starts at
    // (100, 50).
    const glm::ivec2 region = glm::max(picture.size / 3, 10), from = (picture.size - region) / 2;
    Sum seen;
    Sample(picture, from, from + region, StepFor(region, 20, 1), [&](glm::vec4 color) {
        if (color.a >= 0.1f) seen.Add(color);
    });
    return seen.count ? Tuned(seen.Average(), {0.2f, 0.9f}, {0.3f, 1}) : GetDominantColorFromWholeTexture(picture);
}

glm::vec3 MainColorExtractor::GetDominantColorFromWholeTexture(const Bitmap& picture) {
    std::vector<glm::vec3> colors;
    Sample(picture, {0, 0}, picture.size, StepFor(picture.size, 31, 2), [&](glm::vec4 color) {
        // Nearly black and nearly white samples stay out, or a plain background would win the
        // count by its area alone.
        const float luma = Luma(color);
        if (color.a >= 0.1f && luma >= 0.05f && luma <= 0.95f) colors.emplace_back(color);
    });
    return FindDominantColorByQuantization(colors);
}

// Colours are counted in 4096 equal boxes; of equally full ones the first counts.
glm::vec3 MainColorExtractor::FindDominantColorByQuantization(std::span<const glm::vec3> colors) {
    std::unordered_map<int, size_t> boxOf;
    std::vector<Sum> boxes;
    for (const glm::vec3& color : colors) {
        // Each channel gets one of 16 levels, and the three are packed like digits: (1, 0.5, 0)
        // has levels 15, 7 and 0 and the key 15 * 256 + 7 * 16 = 3952.
        const glm::ivec3 level = glm::clamp(glm::ivec3(color * 15.0f), 0, 15);
        // A known key returns the index of its box. A new one is given boxes.size(), which tells
        // the next line to append the box before it is used.
        const size_t box = boxOf.try_emplace(level.r * 256 + level.g * 16 + level.b, boxes.size()).first->second;
        if (box == boxes.size()) boxes.emplace_back();
        boxes[box].Add(color);
    }
    const auto fullest =
        std::max_element(boxes.begin(), boxes.end(), [](const Sum& a, const Sum& b) { return a.count < b.count; });
    // The average of the colours inside is finer than the box's own level. Without any colours
    // max_element returns the end, hence white.
    return fullest == boxes.end() ? White : Tuned(fullest->Average(), {0.3f, 0.95f}, {0.4f, 0.9f});
}

glm::vec3 MainColorExtractor::GetAverageColor(const Bitmap& picture) {
    Sum seen;
    Sample(picture, {0, 0}, picture.size, StepFor(picture.size, 50, 2), [&](glm::vec4 color) {
        if (color.a > 0.1f) seen.Add(color);
    });
    return seen.count ? Tuned(seen.Average(), {0.2f, 0.95f}, {0.3f, 0.9f}, 1.1f) : White;
}

Color MainColorExtractor::GetMainColorFromTexture(const Texture* texture) {
    if (!texture) {
        Log::Error("Texture is null!");
        return ToColor(White);
    }
    const Bitmap picture = texture->Read();
    // White from a picture with nothing to count is refused as well, as its luma of 1 is above
    // 0.95, so the average is tried next.
    for (const auto find : {&GetDominantColorFromCenter, &GetDominantColorFromWholeTexture})
        if (const glm::vec3 color = find(picture); IsColorValid(color)) return ToColor(color);
    return ToColor(GetAverageColor(picture));
}

Color MainColorExtractor::GetMainColorFast(const Texture* texture) {
    const Bitmap picture = texture ? texture->Read() : Bitmap();
    const glm::ivec2 middle = picture.size / 2;
    const int away = std::min(picture.size.x, picture.size.y) / 4;
    Sum seen;
    // Three points each way: a picture of 100 x 80 has `away` 20, so x is 30, 50 and 70 and y is
    // 20, 40 and 60. The + 1 takes in the last one, because Sample stops before its end.
    Sample(picture, middle - away, middle + away + 1, glm::ivec2(std::max(1, away)), [&](glm::vec4 color) {
        if (color.a > 0.5f) seen.Add(color);
    });
    return ToColor(seen.count ? Tuned(seen.Average(), {0.3f, 0.95f}, {0.4f, 0.9f}, 1.2f) : White);
}

}  // namespace ReZazerove
