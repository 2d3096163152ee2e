/*
 * Carries a layout from one board to another by a table of sockets, or refuses with a reason.
 * TryMigrate checks the source and the table first, because the steps after them dereference
 * sockets without asking again. It then works on a copy of the ropes: MoveRope resolves both ends,
 * compares their distance with the rope's material, and lets Bend shift the joints. The finished
 * draft is validated on the new board. A refusal at any point is thrown as far as TryMake, and the
 * half-moved draft is lost with it.
 */
#include "DadaZARA.Levels/Layout/RopeLayoutMigration.h"

#include <set>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA/Board/RopeBoardHash.h"
#include "crypto/Crypto.h"

namespace DadaZARA::RopeLayoutMigration {
namespace {

// Gathers all errors into one refusal: with errors a and b, the heading is followed by a line for
// each.
void DemandValid(const RopeLayoutV2& layout, const IBoard& board, std::string_view heading) {
    const RopeLayoutReport report = layout.ValidateAsDraft(board);
    Demand(report.Ok(), "{0}\n· {1}", heading, report.JoinedErrors("\n· "));
}

// Of a source that passes, every end stands on a known socket, and joints and lengths are sound.
void CheckSource(const RopeLayoutV2& source, const IBoard& from) {
    Demand(source.Schema == RopeLayoutV2::CurrentSchema, "只支持 schema 2 迁移，源 schema={0}", source.Schema);
    Demand(source.BoardId == from.BoardId(), "源摆法的 boardId 与 from 不一致");
    Demand(source.BoardRevision == from.Revision(), "源摆法的 boardRevision 与 from 不一致");
    Demand(source.GameplayHash == from.GameplayHash(), "源摆法的 gameplayHash 与 from 不一致");
    DemandValid(source, from, "源摆法未通过 EditableDraft 结构校验（from 绑定）：");
}

// Tests all pairs, also those that no rope uses.
void CheckMapping(const Mapping& mapping, const IBoard& to) {
    for (const auto& [source, target] : mapping) {
        Demand(!source.empty(), "映射表含空的源 socketId");
        Demand(!target.empty(), "源端点 {0} 的目标 socketId 为空", source);
        const BoardSocket* socket = to.TryGetSocket(target);
        Demand(socket, "目标 socket 不存在：{0}（源端点 {1}）", target, source);
        Demand(RopeBoardHash::IsKnownKind(socket->Kind), "目标 socket {0} 的 kind 未知：{1}", target,
               static_cast<int>(socket->Kind));
    }
    std::set<std::string_view> targets;
    // With a → x and b → x the second insert fails and x is named. Two ends in one socket would
    // not pass validation either.
    for (const auto& [source, target] : mapping)
        Demand(targets.insert(target).second, "映射表把多个源端点指向同一目标 socket：{0}（不允许多对一）", target);
}

const BoardSocket& ResolveEndpoint(const IBoard& from, const IBoard& to, const Mapping& mapping,
                                   const std::string& socketId, std::string_view tag) {
    const auto mapped = mapping.find(socketId);
    Demand(mapped != mapping.end(), "{0} 没有映射（{1}）", tag, socketId);
    // Neither pointer is tested here: CheckSource has shown that the source socket exists,
    // CheckMapping that the target does.
    const BoardSocket &source = *from.TryGetSocket(socketId), &target = *to.TryGetSocket(mapped->second);
    const auto kind = [](const BoardSocket& socket) { return socket.IsPlacementCandidate() ? "Normal" : "Locked"; };
    Demand(source.Kind == target.Kind, "{0} 映射改变了可拖性（{1} → {2}），拒绝迁移", tag, kind(source), kind(target));
    return target;
}

// Each joint moves with the two ends, in the shares of its way along the rope.
void Bend(std::vector<Vec3>& joints, Vec3 start, Vec3 end) {
    std::vector<double> way{0};
    for (size_t i = 1; i < joints.size(); ++i)
        way.push_back(way.back() + glm::distance(glm::dvec3(joints[i]), glm::dvec3(joints[i - 1])));
    // Both shifts are taken before any joint moves. Take joints at x = 0, 1 and 4, with the start
    // going to 2 and the end staying: the shares are 0, 0.25 and 1, the shifts 2, 1.5 and 0, and
    // the middle joint lands at 2.5.
    const Vec3 atStart = start - joints.front(), atEnd = end - joints.back();
    for (size_t i = 0; i < joints.size(); ++i) {
        // If all joints coincide there is no length to divide by, so the index decides. A valid
        // source has at least three joints, so the divisor is not zero.
        const double share = way.back() > 0 ? way[i] / way.back() : static_cast<double>(i) / (joints.size() - 1);
        joints[i] += Lerp(atStart, atEnd, static_cast<float>(share));
    }
    // Set outright, as adding a float shift may miss the target by a rounding error.
    joints.front() = start;
    joints.back() = end;
}

void MoveRope(RopeLayoutStrandV2& rope, size_t index, const IBoard& from, const IBoard& to, const Mapping& mapping) {
    const std::string tag = engine::Format("第 {0} 根绳：", index);
    const BoardSocket& start = ResolveEndpoint(from, to, mapping, rope.StartSocketId, tag + "起点");
    const BoardSocket& end = ResolveEndpoint(from, to, mapping, rope.EndSocketId, tag + "终点");
    // Both new ends lie at the same height, so the distance in the plane is the whole distance.
    // The bent path can still be too long; the final validation finds that.
    const double span = glm::distance(glm::dvec2(start.X, start.Z), glm::dvec2(end.X, end.Z));
    const double limit = RopeLayoutV2::MaterialLimit(rope.RestLength());
    Demand(span <= limit, "{0}目标端点直线距离 {1:F3} 超过材料上限 {2:F3}（不自动减绳/吸附）", tag, span, limit);

    Bend(rope.Points, {start.X, to.HandleRestHeight(), start.Z}, {end.X, to.HandleRestHeight(), end.Z});
    for (size_t i = 0; i < rope.Points.size(); ++i)
        Demand(HasFiniteCoordinates(rope.Points[i]), "迁移后第 {0} 根绳第 {1} 个点非有限", index, i);
    rope.StartSocketId = start.Id;
    rope.EndSocketId = end.Id;
}

}  // namespace

std::optional<RopeLayoutV2> TryMigrate(const RopeLayoutV2& source, const IBoard& from, const IBoard& to,
                                       const Mapping& mapping, std::string& error) {
    return TryMake(error, [&] {
        CheckSource(source, from);
        CheckMapping(mapping, to);
        // Band, solution and content hash are not carried over, and a new id and revision 1 set
        // the draft apart from its source.
        RopeLayoutV2 draft{.LayoutId = engine::crypto::NewId(),
                           .Revision = 1,
                           .GeneratorVersion = "migration",
                           .RulesVersion = source.RulesVersion,
                           .PhysicsProfileId = source.PhysicsProfileId,
                           .Ropes = source.Ropes};
        draft.PinTo(to);
        for (size_t i = 0; i < draft.Ropes.size(); ++i) MoveRope(draft.Ropes[i], i, from, to, mapping);
        DemandValid(draft, to, "迁移结果未通过 EditableDraft 校验：");
        return draft;
    });
}

}  // namespace DadaZARA::RopeLayoutMigration
