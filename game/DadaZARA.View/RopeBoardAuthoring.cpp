/*
 * Turns a board laid out as nodes into a BoardSnapshot, or refuses it at the first fault.
 * TryCreateSnapshot gives the work to a BoardReader, which checks the fields and the root, then
 * the groups and sockets, and last derives the bounds from the sockets and the visuals. A failed
 * Demand ends the reading, and its text becomes the error. The reader moves `looksAt` along as it
 * goes, so after a refusal it still points to the node at fault.
 */
#include "DadaZARA.View/RopeBoardAuthoring.h"

#include <glm/gtc/quaternion.hpp>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "DadaZARA/Board/RopeBoardHash.h"
#include "core/formats/Unicode.h"
#include "crypto/Crypto.h"
#include "graphics/scenery/Scenery.h"

namespace DadaZARA {

using engine::Format;
using engine::Node;

REGISTER(RopeBoardSocket, RopeBoardAuthoring)

namespace {

bool Equal(Vec3 a, Vec3 b) {
    // Squared, so points count as equal when less than 0.00001 apart.
    return Squared(a - b) < 1e-10f;
}

bool IsIdentity(glm::quat turn) {
    // A quaternion and its negative are the same turn, so w may be near 1 or -1.
    return std::max({std::abs(turn.x), std::abs(turn.y), std::abs(turn.z), std::abs(std::abs(turn.w) - 1)}) < 1e-6f;
}

std::string Text(Vec3 value, std::string_view form) {
    return Format("({0}, {1}, {2})", engine::FormatNumber(value.x, form), engine::FormatNumber(value.y, form),
                  engine::FormatNumber(value.z, form));
}

// Each check first says which node it looks at.
class BoardReader {
public:
    // Reads one board once: Read moves the description away at its end.
    BoardReader(const RopeBoardAuthoring& authoring, engine::Ref<Node>& looksAt)
        : authoring(authoring), root(authoring.node), looksAt(looksAt) {}

    std::shared_ptr<BoardSnapshot> Read() {
        looksAt = &root;
        CheckFields();
        CheckRoot();
        Node &sockets = Group(RopeBoardAuthoring::SocketsGroupName),
             &visual = Group(RopeBoardAuthoring::VisualGroupName);
        // The group must exist exactly once, but its content is not read here.
        Group(RopeBoardAuthoring::FxGroupName);
        // The bounds below are built from the sockets, so these must be read first.
        ReadSockets(sockets);

        looksAt = &root;
        std::string error;
        board.playBounds = BoardBounds::TryCreateRect(PlayRect(), error);
        Demand(board.playBounds.has_value(), "无法生成棋盘范围：{0}", error);
        // Starts from the play area and only grows, so the visual bounds contain it even when
        // Visual is empty.
        board.visualBounds = PlayRect();
        visual.EachInSubtree<engine::Visual>([&](const engine::Visual& part) { TakeIn(part); });

        looksAt = &root;
        auto snapshot = BoardSnapshot::TryCreate(std::move(board), error);
        Demand(snapshot != nullptr, "生成棋盘快照失败：{0}", error);
        // Cleared on success, so that the caller gets a node only with a refusal.
        looksAt = nullptr;
        return snapshot;
    }

private:
    void CheckFields() const {
        Demand(!engine::IsBlank(board.boardId),
               "棋盘 BoardId 为空，无法生成快照。请重新添加 RopeBoardAuthoring 组件以生成身份 Id。");
        Demand(board.revision >= 1, "棋盘 Revision 必须大于等于 1，当前为 {0}。", board.revision);
        Demand(std::isfinite(board.handleRestHeight) && board.handleRestHeight >= 0,
               "HandleRestHeight 必须是有限的非负数，当前为 {0}。", board.handleRestHeight);
    }

    void CheckRoot() const {
        Vec3 scale(1);
        glm::quat turn(1, 0, 0, 0);
        // Gathers scale and turn up to the topmost node. World and local values are both checked
        // because they can cancel out: a parent scaled by 2 over a root scaled by 0.5 looks
        // unscaled in the world, yet is refused.
        for (const Node* above = &root; above; above = above->Parent()) {
            scale *= above->Scale();
            turn = above->Rotation() * turn;
        }
        const Vec3 place = root.WorldPosition();
        // Checked first, so that a NaN is reported as such and not as a displacement.
        for (const Vec3 value : {place, root.Position(), scale, root.Scale()})
            Demand(HasFiniteCoordinates(value), "棋盘根节点的变换包含非法数值。");
        Demand(Equal(place, Vec3(0)) && Equal(root.Position(), Vec3(0)),
               "棋盘根节点必须位于世界原点（当前 position = {0}），不支持带位移的根。", Text(place, "F6"));
        Demand(IsIdentity(turn) && IsIdentity(root.Rotation()),
               "棋盘根节点必须为无旋转（当前 rotation = {0}），不支持带旋转的根。", Text(Degrees(turn), "F3"));
        Demand(Equal(scale, Vec3(1)) && Equal(root.Scale(), Vec3(1)),
               "棋盘根节点必须为无缩放（当前 lossyScale = {0}），不支持带缩放的根。", Text(scale, "F3"));
    }

    // About z, then x, then y: a board that is only turned on the table has the one angle.
    static Vec3 Degrees(glm::quat turn) {
        const glm::mat3 m = glm::mat3_cast(turn);
        // The clamp keeps a rounding error from taking asin out of its range. A quarter turn about
        // y has m[2][0] = 1 and m[2][2] = 0, which gives (0, 90, 0).
        const Vec3 radians(std::asin(std::clamp(-m[2][1], -1.0f, 1.0f)), std::atan2(m[2][0], m[2][2]),
                           std::atan2(m[0][1], m[1][1]));
        // Brings the angles into 0 to 360, so -90 is shown as 270.
        return glm::mod(glm::degrees(radians) + 360.0f, 360.0f);
    }

    // Only direct children count. The name must be unique because Find returns a single node, and
    // a second group would be passed over in silence.
    Node& Group(std::string_view name) const {
        const auto count = std::ranges::count(root.Children(), name, &Node::Name);
        Demand(count > 0, "棋盘根节点缺少直属子节点 '{0}'。", name);
        Demand(count == 1, "棋盘根节点存在 {0} 个同名直属子节点 '{1}'，必须唯一。", count, name);
        return *root.Find(name);
    }

    void ReadSockets(Node& group) {
        looksAt = &group;
        const std::string& name = group.Name();
        Demand(HasFiniteCoordinates(group.Position()) && HasFiniteCoordinates(group.Scale()),
               "节点 '{0}' 的局部变换包含非法数值。", name);
        // With the group itself at rest, the positions of its children can be read as board
        // coordinates.
        Demand(Equal(group.Position(), Vec3(0)), "节点 '{0}' 的局部位移必须为 0（当前 = {1}）。", name,
               Text(group.Position(), "F6"));
        Demand(IsIdentity(group.Rotation()), "节点 '{0}' 的局部旋转必须为单位旋转。", name);
        Demand(Equal(group.Scale(), Vec3(1)), "节点 '{0}' 的局部缩放必须为 1（当前 = {1}）。", name,
               Text(group.Scale(), "F3"));
        // Searches the whole board, not just the group: a socket that was put elsewhere would
        // otherwise be left out without a word.
        root.EachInSubtree<RopeBoardSocket>([&](const RopeBoardSocket& socket) {
            looksAt = &socket.node;
            Demand(socket.node.IsBelow(group),
                   "挂点 '{0}' 不属于直属 Sockets 组。Visual / FX 等其它分组内不允许藏挂点。", socket.DisplayName());
        });

        // Points back to the group, since too many sockets are no single socket's fault.
        looksAt = &group;
        const std::vector<RopeBoardSocket*> sockets = authoring.GetSockets();
        Demand(sockets.size() <= RopeMatrixBoard::MaxSockets, "挂点数量 {0} 超过上限 {1}。", sockets.size(),
               RopeMatrixBoard::MaxSockets);
        for (const RopeBoardSocket* socket : sockets) ReadSocket(*socket);
    }

    void ReadSocket(const RopeBoardSocket& socket) {
        looksAt = &socket.node;
        const std::string &name = socket.DisplayName(), &id = socket.SocketId;
        Demand(!engine::IsBlank(id), "挂点 '{0}' 的 SocketId 为空。请重新添加该 RopeBoardSocket 组件以生成身份 Id。",
               name);
        // The set grows as sockets are read, so the later of two equal ids is the one reported.
        Demand(ids.insert(id).second, "挂点 '{0}' 的 SocketId 重复（'{1}'）。请手工修改以保证唯一，工具不会自动修复。",
               name, id);
        Demand(RopeBoardHash::IsKnownKind(socket.Kind), "挂点 '{0}' 的 Kind 非法，只能是 Normal 或 Locked。", name);

        // Goes through world space, so nodes between the group and the socket are accounted for.
        const Vec3 place = glm::inverse(root.ToWorld()) * glm::vec4(socket.node.WorldPosition(), 1);
        Demand(HasFiniteCoordinates(place), "挂点 '{0}' 的棋盘局部坐标包含非法数值。", name);
        Demand(std::abs(place.y) <= RopeBoardAuthoring::PlaneTolerance,
               "挂点 '{0}' 偏离棋盘面（局部 Y = {1:F6}），必须贴合 Y = 0 平面。", name, place.y);
        const auto x = RopeBoardHash::TryQuantizeGameplay(place.x), z = RopeBoardHash::TryQuantizeGameplay(place.z);
        Demand(x.has_value(), "挂点 '{0}' 的 X 坐标（{1:F6}）无法量化为玩法网格。", name, place.x);
        Demand(z.has_value(), "挂点 '{0}' 的 Z 坐标（{1:F6}）无法量化为玩法网格。", name, place.z);
        // Compares the rounded places, so two sockets clash even if their nodes differ slightly: 1
        // and 1.00004 share a cell.
        Demand(places.emplace(*x, *z).second, "挂点 '{0}' 与其它挂点占用同一量化格（X = {1:F6}, Z = {2:F6}）。", name,
               *x, *z);
        // The snapshot gets the rounded coordinates, not those of the node.
        board.sockets.push_back({id, *x, *z, socket.Kind, name});
    }

    BoardRect PlayRect() const {
        std::vector<Vec3> points;
        for (const BoardSocket& socket : board.sockets) points.emplace_back(socket.X, 0, socket.Z);
        // A board without sockets gets a square of 0.625 around the origin.
        if (points.empty()) points.emplace_back(0);
        const Bounds3 box = Bounds3::Of(points).Grown(RopeBoardAuthoring::RectMargin);
        return {box.Min.x, box.Min.z, box.Max.x, box.Max.z};
    }

    void TakeIn(const engine::Visual& part) {
        looksAt = &part.node;
        const auto [min, max] = part.WorldBounds();
        // Checked before merging, because one bad value would spoil the whole rectangle and hide
        // which part it came from.
        Demand(BoardRect{min.x, min.z, max.x, max.z}.IsFinite(), "Visual 子树中的 '{0}' 的 Renderer 范围包含非法数值。",
               part.node.Name());
        BoardRect& rect = board.visualBounds;
        rect = {Min(rect.XMin, min.x), Min(rect.ZMin, min.z), Max(rect.XMax, max.x), Max(rect.ZMax, max.z)};
    }

    const RopeBoardAuthoring& authoring;
    Node& root;
    engine::Ref<Node>& looksAt;
    // Filled from `authoring`, which must therefore be declared, and so initialised, before it.
    BoardSnapshot::Description board{.boardId = authoring.BoardId,
                                     .revision = authoring.Revision,
                                     .referenceSpacing = RopeBoardAuthoring::ReferenceSpacing,
                                     .handleRestHeight = authoring.HandleRestHeight};
    std::set<std::string> ids;
    std::set<std::pair<float, float>> places;
};

}  // namespace

const std::string& RopeBoardSocket::DisplayName() const {
    return node.Name();
}

void RopeBoardSocket::Reset() {
    if (SocketId.empty()) SocketId = engine::crypto::NewId();
}

std::shared_ptr<BoardSnapshot> RopeBoardAuthoring::TryCreateSnapshot(std::string& error) {
    engine::Ref<Node> problemObject;
    return TryCreateSnapshot(error, problemObject);
}

std::shared_ptr<BoardSnapshot> RopeBoardAuthoring::TryCreateSnapshot(std::string& error,
                                                                     engine::Ref<Node>& problemObject) {
    // A refusal leaves the optional empty and becomes a null pointer, with the reason in `error`.
    return TryMake(error, [&] { return BoardReader(*this, problemObject).Read(); }).value_or(nullptr);
}

std::vector<RopeBoardSocket*> RopeBoardAuthoring::GetSockets() const {
    std::vector<RopeBoardSocket*> sockets;
    // Without the group the list is empty rather than an error; the reader reports the missing
    // group itself.
    if (const Node* group = node.Find(SocketsGroupName))
        group->EachInSubtree<RopeBoardSocket>([&](RopeBoardSocket& socket) { sockets.push_back(&socket); });
    return sockets;
}

const std::string& RopeBoardAuthoring::DisplayName() const {
    return node.Name();
}

void RopeBoardAuthoring::Reset() {
    // A board that has an id keeps its revision too, since the two together identify it in the
    // catalog.
    if (!BoardId.empty()) return;
    BoardId = engine::crypto::NewId();
    Revision = 1;
}

}  // namespace DadaZARA
