#pragma once
#include <glm/vec2.hpp>
#include <string>
#include <vector>

#include "DadaZARA/Board/BoardBounds.h"
#include "DadaZARA/Solver/RopeMath.h"
#include "core/Ref.h"

namespace engine {
class MeshRenderer;
class Node;
}  // namespace engine

namespace DadaZARA {

// All about a handle that a cancelled gesture puts back.
struct HandleState {
    Vec3 Pin{0};                         // where it is; its rope's end is pinned here
    Vec3 Desired{0};                     // where it is asked to be
    std::string SocketId, HomeSocketId;  // the one it holds, and the one it was made on
    std::string OwnerId;                 // under which it holds it
    glm::ivec2 Cell{0}, HomeCell{0};     // on grid boards
    float LiftTarget = 0;                // above the rest height
    bool PendingMove = false;            // a scripted move has not arrived yet
    bool MoveActive = false;
    bool Hidden = false;  // its rope is retracted
    bool SnapAssistActive = false;
    float SnapAssistLength = 0;  // rope that its last drop was granted beyond the limit
};

// The grip at one end of a rope. It lives as long as its world, at the same address.
//
// Whether it still moves has five answers, each as strict as its use:
//     IsSettled                       the judge: it rests where it belongs
//     RopeWorld::IsGestureActive      the board may not be changed while a finger or a script is busy
//     RopeActivity::WakeDrivenRopes   its rope may sleep once it has arrived to within a hair
//     RopeSampling::CanMergeSampling  particles may go while nothing at all pulls
//     RopeSolver::SubstepsFor         only one that is 10 cm behind needs shorter steps
struct RopeHandle : HandleState {
    int RopeIndex = 0;
    bool IsStart = false;
    engine::Ref<engine::Node> Tr;
    engine::Ref<engine::MeshRenderer> PickRenderer;  // what a press must hit, if not the node's own picture
    float AttachmentDepth = 0;                       // see RopeHandles::SetHandleAttachmentDepth
    std::vector<BoardPoint> MovePath;                // of a scripted move, the target last
    size_t MovePathIndex = 0;

    bool IsNear(Vec3 place) const { return Squared(place - Pin) <= 4e-4f; }
    bool IsSettled() const { return LiftTarget <= 0 && !PendingMove && IsNear(Desired); }
    void ClearMovePath() {
        MovePath.clear();
        MovePathIndex = 0;
    }
};

}  // namespace DadaZARA
