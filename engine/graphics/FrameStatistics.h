#pragma once
#include <cstdint>

namespace engine {

// What one frame cost. On a still screen everything but the draw calls is 0.
struct FrameStatistics {
    uint32_t drawCalls = 0;
    uint32_t triangles = 0;
    uint32_t meshesRebuilt = 0;  // shapes given to a DrawItem or a Mesh
    uint32_t listsRebuilt = 0;   // draw lists sorted into draw calls again
    uint32_t uploads = 0;        // pieces of vertices, placements or pixels sent to the GPU
    uint64_t uploadedBytes = 0;
    uint32_t allocations = 0;  // GPU objects made or grown
    uint32_t holes = 0;        // draws that showed nothing, because a worker still decodes their picture
};

}  // namespace engine
