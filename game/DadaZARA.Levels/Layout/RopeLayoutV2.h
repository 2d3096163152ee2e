#pragma once
#include <glm/vec4.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "DadaZARA/Solver/XpbdRope.h"

namespace DadaZARA {

class IBoard;

// One rope of a layout, as it lies. Metres.
struct RopeLayoutStrandV2 {
    std::string RopeId, Name = "Rope";
    std::string StartSocketId, EndSocketId;
    int Segments = 0;
    float SegLen = 0.06625f, Radius = 0.055f;
    float BendCompliance = 0.00003f, Damping = 2;
    std::vector<Vec3> Points;                // one more than segments, the start first
    std::optional<std::vector<float>> Rest;  // of each segment; none: SegLen each
    float StartPayout = 0, EndPayout = 0;
    std::string SkinId;
    glm::vec4 Tint{1};

    double RestLength() const;
    double MostParticles() const;  // where contacts split all of it
    // The rope for a world, in this shape. One without a name is called after its `index`.
    XpbdRope Bake(int index) const;
    // Takes shape and material from a rope of a world.
    void CaptureFrom(const XpbdRope& rope);

    bool operator==(const RopeLayoutStrandV2&) const = default;
};

enum class RopeLayoutValidationMode { EditableDraft, Published };

struct RopeLayoutValidationContext {
    const IBoard* Board = nullptr;
    int MinSchema = 2, MaxSchema = 2;
    std::vector<std::string> SupportedRulesVersions, SupportedPhysicsProfiles;
    RopeLayoutValidationMode Mode = RopeLayoutValidationMode::EditableDraft;

    static RopeLayoutValidationContext Create(const IBoard* board, std::vector<std::string> rules,
                                              std::vector<std::string> physics, RopeLayoutValidationMode mode);
    // With the rules and the physics that the game supports.
    static RopeLayoutValidationContext ForGame(const IBoard& board, RopeLayoutValidationMode mode);
};

struct RopeLayoutReport {
    std::vector<std::string> Errors, Warnings;

    bool Ok() const { return Errors.empty(); }
    std::string Summary() const;
    std::string JoinedErrors(std::string_view between = "；") const;
};

// Ropes on one board, pinned to that board and to the rules for which they were laid out.
struct RopeLayoutV2 {
    static constexpr int CurrentSchema = 2, MaxSegments = 20000;
    static constexpr float LengthTolerance = 0.012f, EndpointTolerance = 0.02f;
    // More would freeze a phone, so no published layout has more.
    static constexpr size_t MaxPublishedRopes = 64;

    int Schema = CurrentSchema;
    std::string LayoutId;
    int Revision = 0;
    std::string BoardId;
    int BoardRevision = 0;
    std::string GameplayHash;
    std::string GeneratorVersion, RulesVersion, PhysicsProfileId;
    std::string ContentHash;  // set by the JSON reader and writer; stale after any change
    std::string DifficultyBand, SolutionRef;
    std::vector<RopeLayoutStrandV2> Ropes;

    // Finds all that is wrong, and corrects nothing.
    RopeLayoutReport Validate(const RopeLayoutValidationContext& context) const;
    // As a draft, under the rules that it names itself.
    RopeLayoutReport ValidateAsDraft(const IBoard& board) const;

    void PinTo(const IBoard& board);
    bool IsPinnedTo(const IBoard& board) const;

    static std::vector<float> ResolveRest(const RopeLayoutStrandV2& strand);
    // The longest path that a rope of this rest length may be stored with.
    static double MaterialLimit(double restLength);

    bool operator==(const RopeLayoutV2&) const = default;
};

double PolylineLength(std::span<const Vec3> points);  // summed in double precision
// 64 lower-case hexadecimal digits.
bool IsHex64(std::string_view text);
std::string Sha256Hex(std::string_view bytes);
bool ContainsOrdinal(const std::vector<std::string>& values, std::string_view value);
// Also where the squared length would overflow.
bool HasFiniteCoordinates(Vec3 point);
// The tint of a rope's handles.
glm::vec4 Lighten(glm::vec4 tint);

}  // namespace DadaZARA
