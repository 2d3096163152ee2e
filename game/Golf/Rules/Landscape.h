#pragma once
#include <memory>
#include <vector>

#include "graphics/Bitmap.h"
#include "terrain/TerrainData.h"
#include "ui/Theme.h"

namespace Golf {
using namespace engine;

// A brush stroke on the plan, through points of x, z and the brush's radius there.
struct Stroke {
    std::vector<glm::vec3> through;
    DESCRIBE(Stroke, Record, through)
};

// An island as its designer draws it. Only its fairways are high and flat enough for a tee or a hole.
struct IslandPlan : Record {
    float width = 300, height = 50;
    float seaBed = 24, seaLevel = 26.5f, roughLevel = 28.6f, fairwayLevel = 31.6f;
    std::vector<Stroke> fairways, waters, bunkers, hills;
    int trees = 0, seed = 1;
    DESCRIBE(IslandPlan, Record, width, height, seaBed, seaLevel, roughLevel, fairwayLevel, fairways, waters, bunkers,
             hills, trees, seed)
};

// What a plan comes to; always the same. Places count from the land's corner.
struct Landscape {
    // Shadows fall by `slant` for each unit of height.
    Landscape(const IslandPlan& plan, glm::vec2 slant);

    std::shared_ptr<TerrainData> land;  // its layers: "rough", "fairway", and "green", which has no weight yet
    std::vector<glm::vec3> sand;        // triangles, a hair above the land
    struct Tree {
        glm::vec3 foot;
        float scale;
        int kind;  // any number; neighbours tend to have the same
    };
    std::vector<Tree> trees;
    // For the shaders, a pixel for each height: red is sand, green the trees' shadow, blue water. A half lies on the
    // edge of each, and the whole range spans 8 units of distance, or of depth.
    Bitmap marks;
};

}  // namespace Golf
