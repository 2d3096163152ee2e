/*
 * Finds a tee and a hole on existing land and cuts the hole into it. LayOut restores the land,
 * scans the heights for level points, picks two at a distance that suits the difficulty, and
 * paints the hole and its green. Before each change the old block is saved, and
 * RestoreTerrainHeightmap puts it back. Only one block of each sort is remembered, so a second
 * painting without a restore would make the first one permanent.
 */
#include "Golf/Rules/Course.h"

#include <algorithm>
#include <glm/glm.hpp>

#include "core/Log.h"
#include "core/maths/Maths.h"

namespace Golf {
namespace {

// Each tee is measured against all points, so this bounds a search that finds nothing to 200
// passes over the list.
constexpr size_t MostTeesTried = 200;

// Looks at a square of 2 * radius + 1 samples a side, cut off at the land's border. It expects
// `point` itself to be flat, since the count starts one lower for it.
bool HasFlatNeighbours(const Samples<uint8_t>& flat, glm::ivec2 point, int radius, int wanted) {
    const glm::ivec2 first = glm::max(point - radius, 0), last = glm::min(point + radius, flat.size - 1);
    int count = -1;  // the point itself is no neighbour
    for (int y = first.y; y <= last.y; ++y)
        for (int x = first.x; x <= last.x; ++x)
            if (flat.At(x, y) && ++count >= wanted) return true;
    return false;
}

}  // namespace

DistanceBand GetDistanceRatioForDifficulty(Difficulty difficulty) {
    if (difficulty == Difficulty::Medium) return {0.30f, 0.35f};
    if (difficulty == Difficulty::Hard) return {0.40f, 0.50f};
    return {0.20f, 0.25f};
}

Course::Course(std::shared_ptr<TerrainData> land, glm::vec3 origin, CourseSettings settings)
    : land(std::move(land)), origin(origin), settings(std::move(settings)) {}

bool Course::LayOut(Difficulty difficulty, Random& random) {
    // Has to come before painting, which would overwrite the saved blocks.
    RestoreTerrainHeightmap();
    if (ScanTerrainForValidPoints().size() < 2) {
        Log::Warning("[GolfManager] 可用点不足（至少需要2个），无法生成发球点和终点");
        return false;
    }
    const DistanceBand band = GetDistanceRatioForDifficulty(difficulty);
    std::optional<Pair> pair = PickTeeAndHole(band, random);
    if (!pair) {
        Log::Warning("[GolfManager] 在当前难度下找不到合适的发球点与终点配对");
        // The second try takes from a quarter of the band's lower end up to the whole diagonal,
        // for Hard 0.1 to 1. The lower end keeps the hole from landing right beside the tee.
        pair = PickTeeAndHole({band.minRatio / 4, 1}, random);
    }
    if (!pair) return false;

    teeWorldPos = HeightmapToWorld(pair->tee);
    PaintHoleOnHeightmap(pair->hole);
    // Reads the block saved by PaintHoleOnHeightmap, so it can't come earlier. The hole may have
    // moved away from the picked point.
    holeWorldPos = CalculateHoleCenterWorld();
    return true;
}

const std::vector<glm::ivec2>& Course::ScanTerrainForValidPoints() {
    const Samples<float>& heights = land->Heights();
    Samples<uint8_t> flat(heights.size);
    validPoints.clear();
    for (int y = 0; y < heights.size.y; ++y)
        for (int x = 0; x < heights.size.x; ++x) {
            // Heights are stored as parts of the land's height: 0.8 on land 50 high, with its
            // origin at 0, is 40.
            if (origin.y + land->Size().y * heights.At(x, y) < settings.minWorldHeight) continue;
            if (CalculateSlopeAtPixel({x, y}) > settings.slopeThreshold) continue;
            flat.At(x, y) = true;
            validPoints.emplace_back(x, y);
        }
    // Neighbours are counted in `flat`, not in the list, so dropping one point doesn't cost the
    // next one a neighbour.
    std::erase_if(validPoints, [&](glm::ivec2 point) {
        return !HasFlatNeighbours(flat, point, std::max(settings.flatNeighborRadius, 1), settings.minFlatNeighborCount);
    });
    return validPoints;
}

float Course::CalculateSlopeAtPixel(glm::ivec2 point) const {
    const int last = land->HeightmapResolution() - 1;
    // Samples on the border count as upright walls, which keeps tee and hole off the rim under any
    // threshold below 90.
    if (std::min(point.x, point.y) <= 0 || std::max(point.x, point.y) >= last) return 90;
    const glm::vec3 normal = land->Normal(point);
    // The angle between the normal and straight up: a normal of (0, 1, 0) gives 0, one with equal
    // level and upward parts gives 45.
    return glm::degrees(static_cast<float>(Maths::Atan2(glm::length(glm::vec2(normal.x, normal.z)), normal.y)));
}

// Goes through the points in random order and takes the first tee that has at least one hole
// within the band, then one of its holes at random. The points are copied because the shuffle must
// not disturb validPoints.
std::optional<Course::Pair> Course::PickTeeAndHole(DistanceBand band, Random& random) const {
    std::vector<glm::ivec2> points = validPoints;
    random.Shuffle(points);
    std::vector<glm::vec3> places;
    for (const glm::ivec2 point : points) places.push_back(HeightmapToWorld(point));

    // Measured on the level: land of 300 by 300 has about 424, so Easy asks for 85 to 106 units
    // between tee and hole.
    const float diagonal = glm::length(glm::vec2(land->Size().x, land->Size().z));
    std::vector<glm::ivec2> holes;
    for (size_t tee = 0; tee < std::min(points.size(), MostTeesTried); ++tee) {
        for (size_t hole = 0; hole < points.size(); ++hole) {
            const float distance = glm::distance(places[tee], places[hole]);
            if (hole != tee && distance >= band.minRatio * diagonal && distance <= band.maxRatio * diagonal)
                holes.push_back(points[hole]);
        }
        if (!holes.empty()) return Pair{points[tee], holes[random.Range(static_cast<int>(holes.size()))]};
    }
    return {};
}

void Course::PaintHoleOnHeightmap(glm::ivec2 point) {
    const glm::ivec2 size(std::clamp(settings.holeBrushSize, 1, land->HolesResolution()));
    // Near the far edge the block moves inwards whole instead of being cut, so the hole keeps its
    // size.
    const glm::ivec2 corner = glm::clamp(point, glm::ivec2(0), land->HolesResolution() - size);
    savedHolePatch = {corner, land->GetHoles(corner, size)};
    land->SetHoles(corner, {size, 1, TerrainData::Cell::Hole});
    PaintGreenAlphamap(point);
}

glm::vec2 Course::CutSize() const {
    const glm::vec2 cell = glm::vec2(land->Size().x, land->Size().z) / static_cast<float>(land->HolesResolution());
    return savedHolePatch ? cell * glm::vec2(savedHolePatch->before.size) : glm::vec2(0);
}

glm::vec3 Course::CalculateHoleCenterWorld() const {
    const glm::vec3 corner = land->Point(savedHolePatch.value().corner);
    const glm::vec2 middle = glm::vec2(corner.x, corner.z) + CutSize() * 0.5f;
    return origin + glm::vec3(middle.x, land->HeightAt(middle), middle.y);
}

void Course::PaintGreenAlphamap(glm::ivec2 point) {
    if (settings.greenTerrainLayer.empty()) return;
    const int green = land->FindLayer(settings.greenTerrainLayer);
    if (green < 0) return Log::Warning("[GolfManager] greenTerrainLayer 未添加到地形图层中");

    const int last = land->AlphamapResolution() - 1, radius = std::max(settings.greenBrushRadius, 1);
    // The layers' weights have their own resolution. With 65 heights and 129 weights a side,
    // height sample 30 is weight sample 60.
    const glm::dvec2 exact = glm::dvec2(point * last) / double(land->HeightmapResolution() - 1);
    const glm::ivec2 centre(Maths::RoundHalfEven(exact.x), Maths::RoundHalfEven(exact.y));
    const glm::ivec2 corner = glm::max(centre - radius, 0);
    Samples<float> block = land->GetAlphamaps(corner, glm::min(centre + radius, last) - corner + 1);
    // Copied before the loop below overwrites the block.
    savedAlphaPatch = {corner, block};
    for (int y = 0; y < block.size.y; ++y)
        for (int x = 0; x < block.size.x; ++x) {
            const glm::ivec2 off = corner + glm::ivec2(x, y) - centre;
            if (off.x * off.x + off.y * off.y > radius * radius) continue;
            // Green gets the full weight and the other layers none, so nothing of them shows
            // through within the disc.
            for (int layer = 0; layer < block.depth; ++layer) block.At(x, y, layer) = layer == green;
        }
    land->SetAlphamaps(corner, block);
}

void Course::RestoreTerrainHeightmap() {
    // The exchange empties the saved block, so a second call in a row changes nothing.
    if (const auto patch = std::exchange(savedHolePatch, {})) land->SetHoles(patch->corner, patch->before);
    if (const auto patch = std::exchange(savedAlphaPatch, {})) land->SetAlphamaps(patch->corner, patch->before);
}

}  // namespace Golf
