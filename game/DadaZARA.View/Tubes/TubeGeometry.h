#pragma once
#include <array>
#include <glm/mat4x4.hpp>
#include <memory>
#include <string>
#include <vector>

#include "DadaZARA/Solver/RopeMath.h"

namespace engine {
class Mesh;
}

namespace DadaZARA {

class RopePathSmoother;

// A mesh of rings along a path. Its indices are written only when it outgrows its room, and its bounds never.
class TubeGeometry {
public:
    static constexpr int FewestSides = 4, MostSides = 12;

    struct Vertex {
        Vec3 Position, Normal;
        glm::vec4 Tangent;  // around the ring; w is 1
        Vec2 UV;            // the part of a turn, and metres from the start
    };
    struct Form {
        glm::mat4 ToLocal{1};  // from the path's space to the mesh's
        float Radius = 0;
        bool StartCap = false, EndCap = false;  // other ends stay open
    };

    TubeGeometry(std::string name, int sides);
    void Build(const RopePathSmoother& path, const Form& form);  // of at least two points

    const std::shared_ptr<engine::Mesh>& Mesh() const { return mesh; }
    int Radial() const { return radial; }
    int Rings() const { return static_cast<int>(vertices.size()) / radial; }
    std::span<const Vertex> Vertices() const { return vertices; }

private:
    void EnsureBuffers(int rings);

    std::shared_ptr<engine::Mesh> mesh;
    int radial, capacityRings = 0;
    std::array<Vec2, MostSides> circle{};
    std::vector<Vertex> vertices;
};

}  // namespace DadaZARA
