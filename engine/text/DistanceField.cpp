#include "text/DistanceField.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include <glm/geometric.hpp>

// Exact distances to the outline itself, not to a drawn picture of it, so corners stay sharp at a small size.
// Each line only visits the pixels within reach of it, which makes a dense Chinese character cost about as much as
// drawing it twice. Inside and outside come from the winding number along each row, so the direction of the
// contours does not matter.
namespace engine {

namespace {

// Pixels that the inner loop takes at once, in one register of the processor; rows are padded to it.
constexpr int Lane = 4;
using Pack = float __attribute__((vector_size(Lane * sizeof(float))));
constexpr float Flatness = 0.05f;

// Lines that a curve needs whose second derivative is at most `bend`.
int PiecesFor(float bend) {
    return std::clamp(static_cast<int>(std::ceil(std::sqrt(bend / (8 * Flatness)))), 1, 32);
}

}  // namespace

void DistanceField::Begin(int newWidth, int newHeight) {
    width = newWidth;
    height = newHeight;
    rowLength = (width + Lane - 1) / Lane * Lane;
    lines.clear();
    start = pen = {0, 0};
}

void DistanceField::MoveTo(glm::vec2 point) {
    Close();
    start = pen = point;
}

void DistanceField::LineTo(glm::vec2 point) {
    if (point != pen) lines.push_back({pen, point});
    pen = point;
}

void DistanceField::QuadraticTo(glm::vec2 control, glm::vec2 point) {
    const glm::vec2 from = pen;
    const int pieces = PiecesFor(2 * glm::length(from - 2.f * control + point));
    for (int i = 1; i <= pieces; i++) {
        const float t = static_cast<float>(i) / pieces, u = 1 - t;
        LineTo(u * u * from + 2 * u * t * control + t * t * point);
    }
}

void DistanceField::CubicTo(glm::vec2 control1, glm::vec2 control2, glm::vec2 point) {
    const glm::vec2 from = pen;
    const int pieces = PiecesFor(
        6 * std::max(glm::length(from - 2.f * control1 + control2), glm::length(control1 - 2.f * control2 + point)));
    for (int i = 1; i <= pieces; i++) {
        const float t = static_cast<float>(i) / pieces, u = 1 - t;
        LineTo(u * u * u * from + 3 * u * u * t * control1 + 3 * u * t * t * control2 + t * t * t * point);
    }
}

void DistanceField::Close() {
    LineTo(start);
}

void DistanceField::Draw(Reach reach, std::uint8_t* pixels, int stride) {
    Close();
    const float farthest = std::max(reach.outside, reach.inside);
    distances.assign(static_cast<std::size_t>(rowLength) * height, farthest * farthest);
    crossings.assign(static_cast<std::size_t>(rowLength + 1) * height, 0);
    for (const Line& line : lines) {
        AddDistances(line, farthest);
        AddCrossings(line);
    }
    const float scale = 255 / (reach.outside + reach.inside);
    for (int y = 0; y < height; y++) {
        const float* distance = &distances[static_cast<std::size_t>(rowLength) * y];
        const std::int16_t* crossing = &crossings[static_cast<std::size_t>(rowLength + 1) * y];
        std::uint8_t* row = pixels + static_cast<std::ptrdiff_t>(stride) * (height - 1 - y);
        int winding = 0;
        for (int x = 0; x < width; x++) {
            winding += crossing[x];
            const float signedDistance = winding ? std::sqrt(distance[x]) : -std::sqrt(distance[x]);
            row[x] = static_cast<std::uint8_t>(std::clamp((signedDistance + reach.outside) * scale + 0.5f, 0.f, 255.f));
        }
    }
}

void DistanceField::AddDistances(const Line& line, float reach) {
    const glm::vec2 along = line.to - line.from;
    const float inverse = 1 / glm::dot(along, along);
    const glm::vec2 low = glm::min(line.from, line.to) - reach, high = glm::max(line.from, line.to) + reach;
    const int bottom = std::max(0, static_cast<int>(std::ceil(low.y - 0.5f)));
    const int top = std::min(height - 1, static_cast<int>(std::floor(high.y - 0.5f)));
    const int left = std::max(0, static_cast<int>(low.x)) / Lane * Lane;
    const int right = std::min(width, static_cast<int>(high.x) + 1);
    const Pack zero{}, one = zero + 1;
    for (int y = bottom; y <= top; y++) {
        const float py = y + 0.5f - line.from.y;
        Pack px = Pack{0, 1, 2, 3} + (left + 0.5f - line.from.x);
        float* row = &distances[static_cast<std::size_t>(rowLength) * y];
        for (int x = left; x < right; x += Lane, px += Lane) {
            Pack distance;
            std::memcpy(&distance, row + x, sizeof distance);
            Pack t = (px * along.x + py * along.y) * inverse;
            t = t > zero ? t : zero;
            t = t < one ? t : one;
            const Pack dx = px - t * along.x, dy = py - t * along.y, squared = dx * dx + dy * dy;
            distance = squared < distance ? squared : distance;
            std::memcpy(row + x, &distance, sizeof distance);
        }
    }
}

void DistanceField::AddCrossings(const Line& line) {
    const bool rises = line.to.y > line.from.y;
    const glm::vec2 low = rises ? line.from : line.to, high = rises ? line.to : line.from;
    const int bottom = std::max(0, static_cast<int>(std::ceil(low.y - 0.5f)));
    const int end = std::min(height, static_cast<int>(std::ceil(high.y - 0.5f)));
    if (bottom >= end) return;
    const float slope = (high.x - low.x) / (high.y - low.y);
    for (int y = bottom; y < end; y++) {
        const float x = low.x + (y + 0.5f - low.y) * slope;
        const int pixel = std::clamp(static_cast<int>(std::ceil(x - 0.5f)), 0, rowLength);
        crossings[static_cast<std::size_t>(rowLength + 1) * y + pixel] += rises ? 1 : -1;
    }
}

}  // namespace engine
