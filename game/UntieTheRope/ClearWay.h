#pragma once

namespace DadaZARA {
struct BoardSocket;
struct RopeHandle;
class RopeWorld;
}  // namespace DadaZARA

namespace UntieTheRope {

// The socket nearest to where this end stands from which its rope, pulled straight, would cross no other; none if there
// is none within its reach, or if the rope lies under another: moving it would only wind it round that one.
const DadaZARA::BoardSocket* ClearSocketFor(const DadaZARA::RopeWorld& world, const DadaZARA::RopeHandle& end);

}  // namespace UntieTheRope
