#pragma once
#include "DadaZARA.Levels/Layout/RopeContentCatalog.h"
#include "core/Component.h"

namespace DadaZARA {

DESCRIBE_ENUM(BoardSocketKind, Normal, Locked)

// Its node is a socket.
class RopeBoardSocket : public engine::Component {
public:
    std::string SocketId;
    BoardSocketKind Kind = BoardSocketKind::Normal;

    const std::string& DisplayName() const;
    void Reset();  // for a tool that adds one: a new id, if it has none

    DESCRIBE(RopeBoardSocket, Component, SocketId, Kind)
};

// A board that is laid out by hand. Nothing is repaired: a fault is refused, and the node at fault is named.
//
//     <RopeBoardAuthoring BoardId="ring">           at the origin, neither turned nor scaled
//       <Node name="Sockets"> <RopeBoardSocket SocketId="a" x="1"/> … </Node>      all at y = 0
//       <Node name="Visual"/> <Node name="FX"/>
//     </RopeBoardAuthoring>
class RopeBoardAuthoring : public engine::Component, public IRopeBoardSource {
public:
    static constexpr float ReferenceSpacing = 0.625f, RectMargin = 0.3125f, PlaneTolerance = 0.0001f;
    static constexpr std::string_view SocketsGroupName = "Sockets", VisualGroupName = "Visual", FxGroupName = "FX";

    std::string BoardId;
    int Revision = 1;
    float HandleRestHeight = 0.13f;

    std::shared_ptr<BoardSnapshot> TryCreateSnapshot(std::string& error) override;
    std::shared_ptr<BoardSnapshot> TryCreateSnapshot(std::string& error, engine::Ref<engine::Node>& problemObject);
    std::vector<RopeBoardSocket*> GetSockets() const;  // also the inactive ones

    const std::string& DisplayName() const;
    void Reset();  // for a tool that adds one: a new id, if it has none

    DESCRIBE(RopeBoardAuthoring, Component, BoardId, Revision, HandleRestHeight)
};

}  // namespace DadaZARA
