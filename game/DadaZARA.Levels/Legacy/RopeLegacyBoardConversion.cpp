/*
 * Turns a schema 1 level into a RopeLayoutV2 pinned to the level's own board. A caller first makes
 * that board with TryCreateGridBoard, then passes it with the level and a context to
 * TryCreateLayoutV2 or TrySerializeConverted. Both go through Convert, which checks the source,
 * rebuilds the board to compare it with the one passed, and copies the ropes. A failed Demand ends
 * the work at once, and the Try functions report it through error.
 */
#include <algorithm>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA.Levels/Layout/RopeLayoutV2Json.h"
#include "DadaZARA.Levels/Legacy/RopeLevel.h"

namespace DadaZARA::RopeLegacyBoardConversion {
namespace {

// The order matters: points must exist before they are counted, and segments are bounded before 1
// is added to them. A rope of 4 segments needs 5 points and, if it has a rest list, 4 rest
// lengths. An absent rest list is fine, as ResolveRest supplies one later.
void CheckRope(const RopeLevel& level, size_t index) {
    const RopeLevelStrand& rope = level.ropes[index];
    const std::string tag = engine::Format("旧关卡第 {0} 根绳", index);
    Demand(rope.points.has_value(), "{0}缺少点云", tag);
    Demand(rope.segments >= 2 && rope.segments <= RopeLayoutV2::MaxSegments, "{0}的 segments 超出范围：{1}", tag,
           rope.segments);
    const std::vector<Vec3>& points = *rope.points;
    Demand(std::ssize(points) == rope.segments + 1, "{0}的点数为 {1}，应为 {2}", tag, points.size(), rope.segments + 1);
    for (size_t i = 0; i < points.size(); ++i) Demand(HasFiniteCoordinates(points[i]), "{0}第 {1} 个点非有限", tag, i);
    if (rope.rest) {
        const std::vector<float>& rest = *rope.rest;
        Demand(std::ssize(rest) == rope.segments, "{0}的 rest 项数应为 {1}", tag, rope.segments);
        for (size_t i = 0; i < rest.size(); ++i)
            Demand(std::isfinite(rest[i]) && rest[i] > 0, "{0}的 rest[{1}] 必须为有限正数", tag, i);
    }
    Demand(level.IsOnSite(rope.startCell) && level.IsOnSite(rope.endCell), "{0}的端点格点超出历史场地范围", tag);
}

// A level without ropes passes here; it is Inspect that demands one. The grid is checked before
// the ropes because CheckRope measures their cells against gridHalf.
void CheckSource(const RopeLevel& level) {
    Demand(level.schema == RopeLevel::CurrentSchema, "旧关卡 schema {0} 超出支持范围", level.schema);
    Demand(std::isfinite(level.gridSpacing) && level.gridSpacing > 0, "旧关卡 gridSpacing 必须为有限正数");
    Demand(level.gridHalf >= 1, "旧关卡 gridHalf 至少为 1");
    Demand(std::isfinite(level.handleHeight) && level.handleHeight >= 0, "旧关卡 handleHeight 必须为有限非负数");
    Demand(std::isfinite(level.floorY), "旧关卡 floorY 非有限值");
    for (size_t i = 0; i < level.ropes.size(); ++i) CheckRope(level, i);
}

std::shared_ptr<RopeGridBoard> SiteOf(const RopeLevel& level, std::string& error) {
    return RopeGridBoard::TryCreateSite(level.gridHalf, level.gridSpacing, level.handleHeight, level.floorY, error);
}

RopeLayoutV2 Convert(const RopeLevel& level, const RopeGridBoard& board, const LegacyLayoutConversionContext& context) {
    Demand(!context.LayoutId.empty(), "layoutId 未提供");
    Demand(context.Revision >= 0, "layoutRevision 不能为负");
    Demand(!context.RulesVersion.empty(), "rulesVersion 必须由调用方明确提供");
    Demand(!context.PhysicsProfileId.empty(), "physicsProfileId 必须由调用方明确提供");
    // Must come before the copying below, since ToLayoutStrand turns missing points into an empty
    // list without complaint.
    CheckSource(level);
    std::string error;
    // The board is built again from the level's four site values, so that a board with, say,
    // another spacing is refused instead of being pinned to ropes that were laid out on a
    // different grid.
    const auto own = SiteOf(level, error);
    Demand(own != nullptr, "无法按旧关卡重建对应的 GridBoard：{0}", error);
    // A grid's hash covers its spacing and heights exactly.
    Demand(own->BoardId() == board.BoardId() && own->GameplayHash() == board.GameplayHash(),
           "传入的 GridBoard 与这份旧关卡的历史 site 不一致");

    RopeLayoutV2 layout{.LayoutId = context.LayoutId,
                        .Revision = context.Revision,
                        .GeneratorVersion = context.GeneratorVersion,
                        .RulesVersion = context.RulesVersion,
                        .PhysicsProfileId = context.PhysicsProfileId,
                        .DifficultyBand = context.DifficultyBand,
                        .SolutionRef = context.SolutionRef};
    layout.PinTo(board);
    for (size_t i = 0; i < level.ropes.size(); ++i) {
        RopeLayoutStrandV2& strand = layout.Ropes.emplace_back(level.ropes[i].ToLayoutStrand());
        // ToLayoutStrand leaves the id and skin open. The id comes from the rope's place in the
        // level, so rope 7 is legacy-rope-007 at each conversion.
        strand.RopeId = engine::Format("legacy-rope-{0:D3}", i);
        strand.SkinId = context.DefaultSkinId;
    }
    return layout;
}

}  // namespace

bool TryValidateSource(const RopeLevel& level, std::string& error) {
    return Passes(error, [&] { CheckSource(level); });
}

// Needs both checks, as neither covers the other: CheckSource insists on finite values, while
// Inspect also refuses two handles on one cell and a path too long for its rope.
std::shared_ptr<RopeGridBoard> TryCreateGridBoard(const RopeLevel& level, std::string& error) {
    if (!TryValidateSource(level, error)) return nullptr;
    const RopeLevelReport report = level.Inspect();
    if (report.Ok()) return SiteOf(level, error);
    error = "旧关卡体检未通过：" + report.JoinedErrors();
    return nullptr;
}

// Returns the layout without running ValidateAsDraft on it; TrySerializeConverted adds that step.
std::optional<RopeLayoutV2> TryCreateLayoutV2(const RopeLevel& level, const RopeGridBoard& board,
                                              const LegacyLayoutConversionContext& context, std::string& error) {
    return TryMake(error, [&] { return Convert(level, board, context); });
}

std::optional<Converted> TrySerializeConverted(const RopeLevel& level, const RopeGridBoard& board,
                                               const LegacyLayoutConversionContext& context, bool pretty,
                                               std::string& error) {
    using RopeLayoutV2Json::Form;
    return TryMake(error, [&] {
        RopeLayoutV2 layout = Convert(level, board, context);
        const RopeLayoutReport report = layout.ValidateAsDraft(board);
        Demand(report.Ok(), "转换后的草稿校验未通过：{0}", report.JoinedErrors());
        std::string reason;
        const auto json = RopeLayoutV2Json::TrySerialize(layout, pretty ? Form::Pretty : Form::Compact, reason);
        // The reason is passed as an argument, so that braces in it are not taken for
        // placeholders.
        Demand(json.has_value(), "{0}", reason);
        return Converted{layout, *json};
    });
}

}  // namespace DadaZARA::RopeLegacyBoardConversion
