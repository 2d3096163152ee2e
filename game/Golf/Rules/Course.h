#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/maths/Random.h"
#include "core/reflection/Reflect.h"
#include "terrain/TerrainData.h"

namespace Golf {
using namespace engine;

enum class Difficulty : int32_t { Easy, Medium, Hard };
DESCRIBE_ENUM(Difficulty, Easy, Medium, Hard)

// From the tee to the hole, in parts of the land's diagonal.
struct DistanceBand {
    float minRatio, maxRatio;
};
DistanceBand GetDistanceRatioForDifficulty(Difficulty difficulty);

struct CourseSettings {
    float slopeThreshold = 5;  // degrees
    float minWorldHeight = 30;
    int flatNeighborRadius = 3, minFlatNeighborCount = 15;
    int holeBrushSize = 2;          // cells
    std::string greenTerrainLayer;  // none: no green
    int greenBrushRadius = 40;      // samples of the layers' weights
    DESCRIBE(CourseSettings, Record, slopeThreshold, minWorldHeight, flatNeighborRadius, minFlatNeighborCount,
             holeBrushSize, greenTerrainLayer, greenBrushRadius)
};

// One hole on a piece of land that is the same every time: where it begins, where it ends, and what was changed for it.
class Course {
public:
    Course(std::shared_ptr<TerrainData> land, glm::vec3 origin, CourseSettings settings);

    // In place of the one before. Where no hole of this length fits, one of any length will do. False, with a warning
    // and the land as it was made, when there is none at all.
    bool LayOut(Difficulty difficulty, Random& random);
    glm::vec3 TeeWorldPos() const { return teeWorldPos; }
    glm::vec3 HoleWorldPos() const { return holeWorldPos; }
    glm::vec2 CutSize() const;  // of the square that is missing around the hole
    void RestoreTerrainHeightmap();

    // ---- Its steps. Points are samples of the heights.
    const std::vector<glm::ivec2>& ScanTerrainForValidPoints();
    float CalculateSlopeAtPixel(glm::ivec2 point) const;  // degrees
    struct Pair {
        glm::ivec2 tee, hole;
    };
    std::optional<Pair> PickTeeAndHole(DistanceBand band, Random& random) const;
    glm::vec3 HeightmapToWorld(glm::ivec2 point) const { return origin + land->Point(point); }
    void PaintHoleOnHeightmap(glm::ivec2 point);
    glm::vec3 CalculateHoleCenterWorld() const;

private:
    void PaintGreenAlphamap(glm::ivec2 point);

    template <class Value>
    struct Patch {
        glm::ivec2 corner;
        Samples<Value> before;
    };
    std::shared_ptr<TerrainData> land;
    glm::vec3 origin;
    CourseSettings settings;
    std::vector<glm::ivec2> validPoints;
    glm::vec3 teeWorldPos{0}, holeWorldPos{0};
    std::optional<Patch<TerrainData::Cell>> savedHolePatch;
    std::optional<Patch<float>> savedAlphaPatch;
};

}  // namespace Golf
