#pragma once
#include <functional>
#include <memory>

#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"
#include "DadaZARA/Board/RopeGridBoard.h"

namespace engine {
class Material;
}

namespace DadaZARA {

class RopeWorld;
struct RopeSettings;

struct RopeLevelStrand {
    std::string name = "Rope";
    int segments = 0;
    float segLen = 0.06625f, radius = 0.055f;
    float bendCompliance = 0.00003f, damping = 2;
    glm::vec4 color{0.92f, 0.3f, 0.32f, 1};
    GridCell startCell{0}, endCell{0};
    std::optional<std::vector<Vec3>> points;
    std::optional<std::vector<float>> rest;  // none: segLen each
    float startPayout = 0, endPayout = 0;

    // With its rest lengths spelled out, and without an id or a skin.
    RopeLayoutStrandV2 ToLayoutStrand() const;

    bool operator==(const RopeLevelStrand&) const = default;
};

using RopeLevelReport = RopeLayoutReport;

// A level file of schema 1, from before there were boards: a square grid, and ropes between its cells. The game plays
// one by converting it: see RopeLegacyBoardConversion.
struct RopeLevel {
    static constexpr int CurrentSchema = 1;

    int schema = CurrentSchema;
    std::string name = "level", note, createdUtc, bakedWith;
    float gridSpacing = 0.625f;
    int gridHalf = 5;
    float floorY = 0, handleHeight = 0.13f;
    std::vector<RopeLevelStrand> ropes;
    int RadialSegments = 16;  // not in the file

    // ---- Its file. Unknown keys are ignored, missing and null ones keep their defaults, and nothing is checked
    static std::optional<RopeLevel> TryParse(std::string_view json, std::string& error);
    std::string ToJson(bool pretty) const;

    RopeLevelReport Inspect() const;
    static std::vector<float> ResolveRest(const RopeLevelStrand& strand);
    static float RestLength(const RopeLevelStrand& strand);
    bool UsesLegacyFloorY() const;
    Vec3 CellToWorld(GridCell cell) const;
    bool IsOnSite(GridCell cell) const;

    // ---- Straight from and into a world on its own grid
    static std::optional<RopeLevel> TryCapture(RopeWorld& world, std::string_view name, std::string& error);
    using MaterialFor = std::function<std::shared_ptr<engine::Material>(glm::vec4 color)>;
    // Adds its ropes to those that the world has.
    bool TryApply(RopeWorld& world, const MaterialFor& materialFor, std::string& error) const;
    void ApplySite(RopeSettings& settings) const;
    void Round();  // lengths, to 0.1 mm

    bool operator==(const RopeLevel&) const = default;
};

struct LegacyLayoutConversionContext {
    std::string LayoutId;
    int Revision = 0;
    std::string GeneratorVersion = "rope-legacy-converter-b1", RulesVersion, PhysicsProfileId;
    std::string DifficultyBand = "legacy", SolutionRef, DefaultSkinId = "legacy-default";
};

namespace RopeLegacyBoardConversion {

// Stricter than inspection, and ends at the first fault.
bool TryValidateSource(const RopeLevel& level, std::string& error);
std::shared_ptr<RopeGridBoard> TryCreateGridBoard(const RopeLevel& level, std::string& error);
// `board` must be the level's own.
std::optional<RopeLayoutV2> TryCreateLayoutV2(const RopeLevel& level, const RopeGridBoard& board,
                                              const LegacyLayoutConversionContext& context, std::string& error);

struct Converted {
    RopeLayoutV2 layout;  // valid as a draft, with its content hash
    std::string json;
};
std::optional<Converted> TrySerializeConverted(const RopeLevel& level, const RopeGridBoard& board,
                                               const LegacyLayoutConversionContext& context, bool pretty,
                                               std::string& error);

}  // namespace RopeLegacyBoardConversion
}  // namespace DadaZARA
