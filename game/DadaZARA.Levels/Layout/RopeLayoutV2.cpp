/*
 * Validates a rope layout, converts its strands to and from solver ropes, and holds the length and
 * hash helpers that the catalog and the migration share. A Validation runs once over a layout and
 * a context: context, header and pins first, then rope by rope, and the particle total last. It
 * collects errors and goes on, stopping within a rope only where later checks would build on
 * broken data. Ids and sockets seen so far are shared between ropes to find duplicates. Bake and
 * CaptureFrom rely on none of this; they copy what they are given.
 */
#include "DadaZARA.Levels/Layout/RopeLayoutV2.h"

#include <algorithm>
#include <numeric>
#include <set>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeRules.h"
#include "DadaZARA/Board/RopeBoardHash.h"
#include "DadaZARA/Solver/RopeSampling.h"
#include "crypto/Crypto.h"

namespace DadaZARA {

using engine::Format;

namespace {

bool IsPositive(float value) {
    return std::isfinite(value) && value > 0;
}

bool IsNotNegative(float value) {
    return std::isfinite(value) && value >= 0;
}

// One validation: what it has found, and the ids and sockets that its ropes have taken so far.
class Validation : Findings {
public:
    Validation(const RopeLayoutV2& layout, const RopeLayoutValidationContext& context)
        : layout(layout), context(context), board(context.Board) {}

    // Callable on a temporary only, because the report is moved out at the end.
    RopeLayoutReport Run() && {
        CheckContext();
        CheckHeader();
        // A missing board is already an error from CheckContext; the checks that need none still
        // run.
        if (board) CheckPins();
        if (context.Mode == RopeLayoutValidationMode::Published) CheckPublished();
        for (size_t i = 0; i < layout.Ropes.size(); ++i) {
            prefix = Format("绳{0}：", i);
            CheckRope(layout.Ropes[i]);
        }
        prefix.clear();
        // Waits for a report without errors, since the estimate divides by SegLen, which must have
        // proved positive, and sums lengths, which must be finite.
        if (context.Mode == RopeLayoutValidationMode::Published && report.Ok()) CheckParticles();
        return std::move(report);
    }

private:
    void CheckContext() {
        Require(board, "校验上下文没有 Board");
        Require(context.MinSchema >= 1 && context.MaxSchema >= context.MinSchema, "校验上下文的 schema 支持范围非法");
        Require(!context.SupportedRulesVersions.empty(), "校验上下文未提供支持的 rulesVersion");
        Require(!context.SupportedPhysicsProfiles.empty(), "校验上下文未提供支持的 physicsProfileId");
    }

    void CheckHeader() {
        Require(layout.Schema >= context.MinSchema && layout.Schema <= context.MaxSchema,
                "schema {0} 超出支持范围 [{1},{2}]", layout.Schema, context.MinSchema, context.MaxSchema);
        Require(!layout.LayoutId.empty(), "layoutId 不能为空");
        // Revision 0 passes here, while the catalog asks for at least 1.
        Require(layout.Revision >= 0, "layoutRevision 不能为负");
        Require(!layout.GeneratorVersion.empty(), "generatorVersion 不能为空");
        Require(!layout.RulesVersion.empty(), "rulesVersion 不能为空");
        Require(!layout.PhysicsProfileId.empty(), "physicsProfileId 不能为空");
        // An empty version is in no list, so it yields this error beside the one above.
        Require(ContainsOrdinal(context.SupportedRulesVersions, layout.RulesVersion), "不支持的 rulesVersion：{0}",
                layout.RulesVersion);
        Require(ContainsOrdinal(context.SupportedPhysicsProfiles, layout.PhysicsProfileId),
                "不支持的 physicsProfileId：{0}", layout.PhysicsProfileId);
    }

    void CheckPins() {
        Require(layout.BoardId == board->BoardId(), "boardId 不匹配：layout={0}，board={1}", layout.BoardId,
                board->BoardId());
        Require(layout.BoardRevision == board->Revision(), "boardRevision 不匹配：layout={0}，board={1}",
                layout.BoardRevision, board->Revision());
        Require(layout.GameplayHash == board->GameplayHash(), "gameplayHash 不匹配");
    }

    void CheckPublished() {
        Require(!layout.DifficultyBand.empty(), "发布摆法缺少 difficultyBand");
        Require(!layout.SolutionRef.empty(), "发布摆法缺少 solutionRef（禁止伪造解法）");
        Require(IsHex64(layout.ContentHash), "发布摆法的 contentHash 不是 64 位小写 hex");
        Require(!layout.Ropes.empty(), "发布摆法不能没有绳（空棋盘可以编辑，但不可发布）");

        Require(layout.Ropes.size() <= RopeLayoutV2::MaxPublishedRopes, "发布摆法的绳数 {0} 超出上限 {1}",
                layout.Ropes.size(), RopeLayoutV2::MaxPublishedRopes);
    }

    void CheckParticles() {
        // A sum of upper estimates, kept as double because each may be fractional.
        double particles = 0;
        for (const RopeLayoutStrandV2& rope : layout.Ropes) particles += rope.MostParticles();
        Require(particles <= RopeSampling::MostParticles, "发布摆法的关节总数 {0:F0} 超出上限 {1}", particles,
                RopeSampling::MostParticles);
    }

    void CheckRope(const RopeLayoutStrandV2& rope) {
        if (Require(!rope.RopeId.empty(), "缺少 ropeId"))
            Require(ropeIds.insert(rope.RopeId).second, "ropeId 重复：{0}", rope.RopeId);
        // The chain stops at the first failure: equal or missing ids are not looked up on the
        // board, and without a board there is nothing to look up.
        if (Require(!rope.StartSocketId.empty() && !rope.EndSocketId.empty(), "缺少端点 socketId") &&
            Require(rope.StartSocketId != rope.EndSocketId, "起点与终点不能是同一个 socket") && board) {
            CheckEndpoint("起点", rope.StartSocketId);
            CheckEndpoint("终点", rope.EndSocketId);
        }
        // The number of joints and rest lengths is derived from Segments, so a count out of range
        // ends the rope here. The upper bound also keeps Segments + 1 from overflowing.
        if (!Require(rope.Segments >= 2, "段数必须 ≥ 2") ||
            !Require(rope.Segments <= RopeLayoutV2::MaxSegments, "段数 {0} 超出预算上限 {1}", rope.Segments,
                     RopeLayoutV2::MaxSegments))
            return;
        CheckMaterial(rope);
        // Must hold before front and back are used below, as the list of joints might be empty.
        if (!CheckJoints(rope)) return;
        if (CheckRest(rope)) CheckLength(rope);
        if (!board) return;
        CheckPointAtSocket("起点", rope.Points.front(), board->TryGetSocket(rope.StartSocketId));
        CheckPointAtSocket("终点", rope.Points.back(), board->TryGetSocket(rope.EndSocketId));
    }

    void CheckEndpoint(std::string_view end, const std::string& socketId) {
        const BoardSocket* socket = board->TryGetSocket(socketId);
        if (Require(socket, "{0} socket 不存在：{1}", end, socketId) &&
            Require(RopeBoardHash::IsKnownKind(socket->Kind), "{0} socket 的 kind 未知：{1}", end,
                    static_cast<int>(socket->Kind)))
            Require(occupied.insert(socketId).second, "{0} socket 被重复占用：{1}", end, socketId);
    }

    // Zero is allowed for bend compliance and damping but not for segment length or radius. The
    // payouts may be negative, as long as they are finite.
    void CheckMaterial(const RopeLayoutStrandV2& rope) {
        Require(IsPositive(rope.SegLen), "segLen 必须为有限正数");
        Require(IsPositive(rope.Radius), "radius 必须为有限正数");
        Require(IsNotNegative(rope.BendCompliance), "bendCompliance 非法");
        Require(IsNotNegative(rope.Damping), "damping 非法");
        Require(std::isfinite(rope.StartPayout) && std::isfinite(rope.EndPayout), "卷盘账非法");
        // The first test sees three components of the tint, so alpha is tested by itself.
        Require(HasFiniteCoordinates(rope.Tint) && std::isfinite(rope.Tint.a), "tint 含非有限分量");
    }

    bool CheckJoints(const RopeLayoutStrandV2& rope) {
        const auto broken = std::ranges::find_if_not(rope.Points, HasFiniteCoordinates);
        // 4 segments need 5 joints. A wrong count hides the second message, so one fault is named
        // at a time.
        return Require(std::ssize(rope.Points) == rope.Segments + 1, "点数为 {0}，应为 {1}", rope.Points.size(),
                       rope.Segments + 1) &&
               Require(broken == rope.Points.end(), "第 {0} 个关节坐标非法", broken - rope.Points.begin());
    }

    bool CheckRest(const RopeLayoutStrandV2& rope) {
        // No list of rest lengths is valid: each segment then has the length SegLen.
        if (!rope.Rest) return true;
        const std::vector<float>& rest = *rope.Rest;
        const auto broken = std::ranges::find_if_not(rest, IsPositive);
        return Require(std::ssize(rest) == rope.Segments, "rest 项数为 {0}，应为 {1}", rest.size(), rope.Segments) &&
               Require(broken == rest.end(), "rest[{0}] 必须为有限正数", broken - rest.begin());
    }

    void CheckLength(const RopeLayoutStrandV2& rope) {
        const double path = PolylineLength(rope.Points), rest = rope.RestLength();
        const double limit = RopeLayoutV2::MaterialLimit(rest);
        // The order matters: the limit is derived from the rest length, and the path is compared
        // with it only once all three are known to fit a float.
        if (Require(path <= LargestFloat, "点间距离非有限或超出 float 范围") &&
            Require(std::isfinite(rest) && rest <= LargestFloat, "派生的静止总长超出 float 范围") &&
            Require(limit <= LargestFloat, "派生的材料上限溢出") &&
            Require(path <= limit, "折线长 {0:F3} 超过材料上限 {1:F3}（不得静默重烘）", path, limit) &&
            path < rest - std::max(0.02, 0.02 * rest))
            report.Warnings.push_back(Format("{0}折线长 {1:F3} 明显短于静止长度 {2:F3}", prefix, path, rest));
    }

    // Plane and height are tested apart, each with the full tolerance, so a joint may be off by
    // that much in both. The comparisons are written so that NaN fails them.
    void CheckPointAtSocket(std::string_view end, Vec3 joint, const BoardSocket* socket) {
        // A socket that does not exist has been reported by CheckEndpoint.
        if (!socket) return;
        constexpr float Tolerance = RopeLayoutV2::EndpointTolerance;
        const float height = board->HandleRestHeight();
        Require(Length({joint.x - socket->X, 0, joint.z - socket->Z}) <= Tolerance,
                "{0} 与 socket {1} 的 XZ 偏差超过 {2:F2}m（不做静默吸附）", end, socket->Id, Tolerance);
        Require(std::abs(joint.y - height) <= Tolerance,
                "{0} 高度 {1:F3} 与把手静止高度 {2:F3} 偏差超过 {3:F2}m（不做静默修正）", end, joint.y, height,
                Tolerance);
    }

    const RopeLayoutV2& layout;
    const RopeLayoutValidationContext& context;
    const IBoard* board;
    // Views into the layout's own strings, which therefore has to outlive the validation.
    std::set<std::string_view> ropeIds, occupied;
};

}  // namespace

// ---- A strand

double RopeLayoutStrandV2::RestLength() const {
    // The start value 0.0 makes the sum run in double. Without a list, 8 segments of 0.25 give 2;
    // a list of 0.25, 0.5 and 0.25 gives 1, whatever SegLen is.
    return Rest ? std::accumulate(Rest->begin(), Rest->end(), 0.0) : static_cast<double>(SegLen) * Segments;
}

// The larger of the joints present and those needed to cover the longer of path and rest length in
// steps of SegLen. With 9 joints, a path of 2, a rest length of 2.5 and steps of 0.25 it is max(9,
// 2.5 / 0.25 + 1) = 11. SegLen must be positive.
double RopeLayoutStrandV2::MostParticles() const {
    return std::max<double>(Points.size(), std::max(PolylineLength(Points), RestLength()) / SegLen + 1);
}

// The index serves only to name a strand that has no name: index 2 gives Rope2.
XpbdRope RopeLayoutStrandV2::Bake(int index) const {
    XpbdRope rope(Segments, SegLen, Radius);
    rope.Name = Name.empty() ? Format("Rope{0}", index) : Name;
    rope.BendCompliance = BendCompliance;
    rope.Damping = Damping;
    // ResolveRest supplies a length for each segment even if the strand lists none.
    rope.ResetDeployment({.Positions = Points,
                          .Rest = RopeLayoutV2::ResolveRest(*this),
                          .StartPayout = StartPayout,
                          .EndPayout = EndPayout});
    return rope;
}

// Takes over shape and material. Name, rope id, socket ids and tint are left as they are, so a
// caller who moves an end to another socket must set that id too.
void RopeLayoutStrandV2::CaptureFrom(const XpbdRope& rope) {
    Segments = rope.SegCount();
    SegLen = rope.SegLen;
    Radius = rope.Radius;
    BendCompliance = rope.BendCompliance;
    Damping = rope.Damping;
    Points = rope.P;
    Rest = rope.rest;
    StartPayout = rope.StartReelPayout;
    EndPayout = rope.EndReelPayout;
}

// ---- Validation

RopeLayoutValidationContext RopeLayoutValidationContext::Create(const IBoard* board, std::vector<std::string> rules,
                                                                std::vector<std::string> physics,
                                                                RopeLayoutValidationMode mode) {
    return {.Board = board,
            .SupportedRulesVersions = std::move(rules),
            .SupportedPhysicsProfiles = std::move(physics),
            .Mode = mode};
}

// Accepts the versions RopeRules lists, unlike ValidateAsDraft, which takes the layout's own.
RopeLayoutValidationContext RopeLayoutValidationContext::ForGame(const IBoard& board, RopeLayoutValidationMode mode) {
    return Create(&board, RopeRules::SupportedRules(), RopeRules::SupportedPhysics(), mode);
}

std::string RopeLayoutReport::Summary() const {
    // Two errors and one warning give both parts with a comma between them; 通过 appears only if
    // there is neither.
    const std::string errors = Format("错误 {0} 条", Errors.size()), warnings = Format("警告 {0} 条", Warnings.size());
    if (Warnings.empty()) return Ok() ? "通过" : errors;
    return Ok() ? warnings : errors + "，" + warnings;
}

// The separator goes before each error but the first. No errors give empty text, which the
// catalog's Validate reads as success.
std::string RopeLayoutReport::JoinedErrors(std::string_view between) const {
    std::string text;
    for (const std::string& error : Errors) text.append(text.empty() ? "" : between).append(error);
    return text;
}

RopeLayoutReport RopeLayoutV2::Validate(const RopeLayoutValidationContext& context) const {
    return Validation(*this, context).Run();
}

// Naming the layout's own versions as the supported ones leaves only empty versions to fail, so a
// draft with versions the game does not list can still be edited and migrated.
RopeLayoutReport RopeLayoutV2::ValidateAsDraft(const IBoard& board) const {
    return Validate(RopeLayoutValidationContext::Create(&board, {RulesVersion}, {PhysicsProfileId},
                                                        RopeLayoutValidationMode::EditableDraft));
}

// ---- A layout

void RopeLayoutV2::PinTo(const IBoard& board) {
    BoardId = board.BoardId();
    BoardRevision = board.Revision();
    GameplayHash = board.GameplayHash();
}

// Compares the same three fields that PinTo writes; a field added to one belongs in the other.
bool RopeLayoutV2::IsPinnedTo(const IBoard& board) const {
    return BoardId == board.BoardId() && BoardRevision == board.Revision() && GameplayHash == board.GameplayHash();
}

std::vector<float> RopeLayoutV2::ResolveRest(const RopeLayoutStrandV2& strand) {
    // A negative count would turn into a huge size in the vector below.
    if (strand.Segments <= 0) return {};
    // A list of the wrong length is passed over in favour of equal segments, so the result has one
    // length per segment even for a strand that was not validated.
    if (strand.Rest && std::ssize(*strand.Rest) == strand.Segments) return *strand.Rest;
    return std::vector<float>(strand.Segments, strand.SegLen);
}

// Shared by CheckLength and the migration, so both judge by one limit. The fixed part matters for
// short ropes: at rest length 0 there is still 0.01 plus LengthTolerance.
double RopeLayoutV2::MaterialLimit(double restLength) {
    return restLength * (1.0 + XpbdRope::MaxPathStretch) + 0.01 + LengthTolerance;
}

double PolylineLength(std::span<const Vec3> points) {
    double length = 0;
    // Widened to double before subtracting, so large coordinates do not overflow as floats. Fewer
    // than two points give 0; (0,0,0), (3,0,4), (3,0,6) give 5 + 2 = 7.
    for (size_t i = 1; i < points.size(); ++i)
        length += glm::distance(glm::dvec3(points[i]), glm::dvec3(points[i - 1]));
    return length;
}

// Capitals are refused because hashes are compared as text, and one hash must have one spelling.
bool IsHex64(std::string_view text) {
    return text.size() == 64 && text.find_first_not_of("0123456789abcdef") == text.npos;
}

std::string Sha256Hex(std::string_view bytes) {
    return engine::crypto::Hex(engine::crypto::Sha256(bytes));
}

bool ContainsOrdinal(const std::vector<std::string>& values, std::string_view value) {
    return !value.empty() && std::ranges::find(values, value) != values.end();
}

bool HasFiniteCoordinates(Vec3 point) {
    return std::isfinite(point.x) && std::isfinite(point.y) && std::isfinite(point.z);
}

// Goes 35% of the way to 1 in each component, alpha included: 0 becomes 0.35, 0.5 becomes 0.675,
// and 1 stays.
glm::vec4 Lighten(glm::vec4 tint) {
    return tint + (1.0f - tint) * 0.35f;
}

}  // namespace DadaZARA
