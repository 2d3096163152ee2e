/*
 * Turns an island's plan into terrain, sand, trees and a bitmap of marks. Measure gives each
 * height sample its distances to fairway, water and sand, and HeightOf blends the levels by them.
 * The land has to be built first, since the sand's triangles and the trees' feet are taken from
 * its points; the shadows then need the trees. Chance comes only from the plan's seed, so the same
 * plan and slant give the same result.
 */
#include "Golf/Rules/Landscape.h"

#include <algorithm>
#include <glm/glm.hpp>

#include "core/maths/Maths.h"
#include "core/maths/Random.h"
#include "core/reflection/DataClass.h"

// Everything follows from distances: to the edge of the nearest fairway, water and bunker, below 0 inside. They are
// measured once for each height; between heights they are nearly straight, so edges stay smooth at any size.
namespace Golf {

REGISTER_DATA(IslandPlan)
namespace {

// A grid of 256 cells has 257 samples a side, which is why loops over heights run up to and
// including Cells.
constexpr int Cells = 256, WeightSamples = 512;
// Far stands for nothing near, as for a plan without bunkers. It must stay well above the ranges
// used below.
constexpr float Far = 1000, MarkRange = 8;
constexpr float SandLift = 0.02f, BunkerDepth = 0.9f;
constexpr float CrownHeight = 5.5f, CrownRadius = 3, TreeGap = 7.5f;

// Stretches noise from 0 to 1 into -1 to 1. A greater length makes broader waves, and a different
// shift reads another part of the noise, so that waves don't rise and fall together.
float Wave(glm::vec2 place, float length, float shift) {
    return 2 * Maths::Noise(place.x / length + shift, place.y / length - shift) - 1;
}

// 1 at `inside` and below, 0 at `outside` and beyond.
float Within(float distance, float inside, float outside) {
    return 1 - glm::smoothstep(inside, outside, distance);
}

// The smaller one, with the crease between them rounded.
float Joined(float one, float other, float round) {
    // Values at least `round` apart give the plain minimum. Two equal ones are lowered the most,
    // by a quarter of `round`: 4 and 4 with 8 give 2. `round` must be above 0.
    const float near = std::max(round - std::abs(one - other), 0.0f) / round;
    return std::min(one, other) - near * near * round / 4;
}

float DistanceTo(const std::vector<Stroke>& strokes, glm::vec2 place, float round) {
    float nearest = Far;
    for (const auto& [through] : strokes)
        for (size_t at = 0; at < through.size(); ++at) {
            // A stroke of several points is measured by its segments, each ending at `at`. One of
            // a single point has no segment and is taken as a disc.
            if (at == 0 && through.size() > 1) continue;
            const glm::vec3 from = through[at ? at - 1 : 0], way = through[at] - from;
            // How far along the segment the nearest spot lies, 0 at its start and 1 at its end.
            // The lower bound avoids a division by zero where both ends are the same.
            const float along = glm::dot(place - glm::vec2(from), glm::vec2(way)) /
                                std::max(glm::dot(glm::vec2(way), glm::vec2(way)), 1e-6f);
            // The radius is in z, so it changes evenly along the segment together with the place.
            // A place 5 from the middle line of a brush of radius 3 comes out as 2, one on the
            // line as -3.
            const glm::vec3 brush = from + way * glm::clamp(along, 0.0f, 1.0f);
            nearest = Joined(nearest, glm::distance(place, glm::vec2(brush)) - brush.z, round);
        }
    return nearest;
}

struct Distances {
    float fairway = Far, water = Far, sand = Far;
};

Distances Measure(const IslandPlan& plan, glm::vec2 exact) {
    const glm::vec2 bend(Wave(exact, 34, 3.7f), Wave(exact, 34, 11.3f));
    // The place is bent before measuring, so straight strokes and the coast get wavering outlines.
    // Water, fairway and sand share the bend and so keep their places to each other.
    const glm::vec2 place = exact + bend * 5.0f;
    constexpr float CoastCorner = 70, CoastMargin = 11;
    // The coast is a square with rounded corners. At width 300 the middle gives a sea distance of
    // 59 and the middle of a side 59 - 70 = -11, so before bending the shore runs 11 units inside
    // the edge.
    const glm::vec2 beyond = glm::max(glm::abs(place - plan.width / 2) - (plan.width / 2 - CoastCorner), 0.0f);
    const float sea = CoastCorner - CoastMargin - glm::length(beyond);
    const float water = Joined(DistanceTo(plan.waters, place, 6), sea, 8);
    // Joined on negated values gives the larger distance, so a fairway ends about 9 units before
    // water. A place 6 inside the stroke but 5 from water becomes 4 outside: -min(6, 5 - 9).
    return {.fairway = -Joined(-DistanceTo(plan.fairways, place, 8), water - 9, 8),
            .water = water,
            .sand = DistanceTo(plan.bunkers, place, 2)};
}

float HeightOf(const IslandPlan& plan, glm::vec2 place, const Distances& to) {
    const float hill = Within(DistanceTo(plan.hills, place, 4), -26, 4) * 8;
    const float rough = plan.roughLevel + Wave(place, 21, 5.1f) + hill;
    const float fairway = plan.fairwayLevel + 1.3f * Wave(place, 48, 8.9f);
    // Fairway level holds from 4 units inside the fairway and fades into the rough until 14
    // outside. The bunker is dug afterwards, so it has the same depth in either.
    const float dry = glm::mix(rough, fairway, Within(to.fairway, -4, 14)) - BunkerDepth * Within(to.sand, -5, 2.5f);
    // Water comes last and so overrules the rest. The shore starts to sink 12 units inland; at
    // distance 0, land of 28.6 is already down to about 25.8, under the default sea level of 26.5.
    return glm::mix(dry, plan.seaBed, Within(to.water, -9, 12));
}

Samples<float> Weights(const Samples<Distances>& field) {
    Samples<float> weights(glm::ivec2(WeightSamples), 3);
    for (int y = 0; y < WeightSamples; ++y)
        for (int x = 0; x < WeightSamples; ++x) {
            const glm::vec2 at = glm::vec2(x, y) * float(Cells) / float(WeightSamples - 1);
            // The last weight sample falls on 256 exactly. Kept in cell 255 with a share of 1, it
            // still has a neighbour to read at cell + 1.
            const glm::ivec2 cell = glm::min(glm::ivec2(at), Cells - 1);
            const glm::vec2 within = at - glm::vec2(cell);
            const auto row = [&](int z) {
                return glm::mix(field.At(cell.x, z).fairway, field.At(cell.x + 1, z).fairway, within.x);
            };
            // The distance is interpolated first and turned into a weight afterwards, which keeps
            // the edge smooth between the coarser height samples. Layers 0 and 1 must match the
            // order of the names given to TerrainData.
            const float fairway = Within(glm::mix(row(cell.y), row(cell.y + 1), within.y), -3, 3);
            weights.At(x, y, 0) = 1 - fairway;
            weights.At(x, y, 1) = fairway;
        }
    return weights;
}

// What lies in the sand of one triangle of the land. It rises from the edge, so a ball meets no step.
void AddSand(const std::array<glm::vec4, 3>& cornersWithDistance, std::vector<glm::vec3>& triangles) {
    // Cuts off the part of the triangle outside the sand by walking round its corners, with the
    // distance to the sand's edge in w. One corner inside leaves 3 points, two leave 4, none
    // leaves nothing.
    std::vector<glm::vec3> kept;
    for (size_t at = 0; at < 3; ++at) {
        const glm::vec4 from = cornersWithDistance[at], to = cornersWithDistance[(at + 1) % 3];
        // The lift grows to its full 0.02 at half a unit inside the edge; at a quarter it is 0.01.
        if (from.w < 0) kept.emplace_back(from.x, from.y + SandLift * std::min(-2 * from.w, 1.0f), from.z);
        // Adds the point where this side crosses the edge: from -1 to 3 it lies at -1 / (-1 - 3),
        // a quarter of the way.
        if ((from.w < 0) != (to.w < 0)) kept.emplace_back(glm::mix(from, to, from.w / (from.w - to.w)));
    }
    for (size_t at = 2; at < kept.size(); ++at) triangles.insert(triangles.end(), {kept[0], kept[at - 1], kept[at]});
}

std::vector<glm::vec3> Sand(const TerrainData& land, const Samples<Distances>& field) {
    std::vector<glm::vec3> triangles;
    for (int y = 0; y < Cells; ++y)
        for (int x = 0; x < Cells; ++x) {
            // One corner decides for the cell. Cells are 300 / 256 = 1.17 wide by default, so the
            // margin of 8 is far more than the way to the other corners.
            if (field.At(x, y).sand > MarkRange) continue;
            const auto corner = [&](size_t at) {
                const glm::ivec2 sample = glm::ivec2(x, y) + TerrainData::CellCorners[at];
                return glm::vec4(land.Point(sample), field.At(sample.x, sample.y).sand);
            };
            AddSand({corner(0), corner(1), corner(2)}, triangles);
            AddSand({corner(3), corner(4), corner(5)}, triangles);
        }
    return triangles;
}

// In groves, clear of everything that is played on.
std::vector<Landscape::Tree> Plant(const IslandPlan& plan, const TerrainData& land, const Samples<Distances>& field) {
    std::vector<Landscape::Tree> trees;
    Random random(static_cast<uint64_t>(plan.seed));
    // A crowded plan may end up with fewer trees than it asks for, since the tries are limited to
    // 200 for each.
    for (int tries = 0; tries < plan.trees * 200 && std::ssize(trees) < plan.trees; ++tries) {
        const glm::ivec2 sample{random.Range(Cells), random.Range(Cells)};
        const Distances& to = field.At(sample.x, sample.y);
        const glm::vec3 foot = land.Point(sample);
        const glm::vec2 place(foot.x, foot.z);
        if (to.fairway < 6 || to.water < 6 || to.sand < 5 || Wave(place, 30, 17.5f) < -0.12f) continue;
        if (std::ranges::any_of(trees, [&](auto& other) { return glm::distance(other.foot, foot) < TreeGap; }))
            continue;
        // Broad waves give neighbours similar kinds, and the random part mixes them at the seams.
        // This draw comes before the scale's; changing the order of draws changes the trees that a
        // seed gives.
        const float kind = 8 + 5 * Wave(place, 45, 23.2f) + random.Real(0, 2);
        trees.push_back({foot, random.Real(0.88f, 1.15f), static_cast<int>(kind)});
    }
    return trees;
}

void CastShadow(const Landscape::Tree& tree, glm::vec2 slant, float cellSize, Samples<float>& shadows) {
    const glm::vec2 foot(tree.foot.x, tree.foot.z), middle = foot + slant * CrownHeight * 0.5f;
    // Samples further than half of MarkRange outside the shadow come out as 0 in the marks anyway,
    // so the square need not reach them. The 2 makes up for rounding down.
    const int reach = static_cast<int>((CrownRadius * tree.scale + MarkRange / 2) / cellSize) + 2;
    const glm::ivec2 centre(middle / cellSize);
    for (int y = std::max(centre.y - reach, 0); y <= std::min(centre.y + reach, Cells); ++y)
        for (int x = std::max(centre.x - reach, 0); x <= std::min(centre.x + reach, Cells); ++x) {
            float& shadow = shadows.At(x, y);
            // Where shadows overlap the nearest edge counts, so the order of the trees doesn't
            // matter.
            shadow = std::min(shadow, glm::distance(glm::vec2(x, y) * cellSize, middle) - CrownRadius * tree.scale);
        }
}

}  // namespace

Landscape::Landscape(const IslandPlan& plan, glm::vec2 slant) : marks(glm::ivec2(Cells + 1), 4) {
    const float cellSize = plan.width / Cells;
    Samples<Distances> field(marks.size);
    Samples<float> heights(marks.size);
    for (int y = 0; y <= Cells; ++y)
        for (int x = 0; x <= Cells; ++x) {
            const glm::vec2 place = glm::vec2(x, y) * cellSize;
            field.At(x, y) = Measure(plan, place);
            // TerrainData takes heights as parts of its own height: 31.6 of 50 is 0.632.
            heights.At(x, y) = HeightOf(plan, place, field.At(x, y)) / plan.height;
        }
    land = std::make_shared<TerrainData>(glm::vec3(plan.width, plan.height, plan.width), std::move(heights),
                                         std::vector<std::string>{"rough", "fairway", "green"}, Weights(field));
    sand = Sand(*land, field);
    trees = Plant(plan, *land, field);

    Samples<float> shadows(marks.size, 1, Far);
    for (const Tree& tree : trees) CastShadow(tree, slant, cellSize, shadows);
    for (int y = 0; y <= Cells; ++y)
        for (int x = 0; x <= Cells; ++x) {
            const glm::vec3 outside(field.At(x, y).sand, shadows.At(x, y), land->Point({x, y}).y - plan.seaLevel);
            // Puts the edge at a half: 4 units outside gives 0, 4 inside gives 1. For water the
            // height above the sea stands in for the distance, so ground 2 below it gives 0.75.
            marks.Set(x, y, Color::From({0.5f - outside / MarkRange, 1}));
        }
}

}  // namespace Golf
