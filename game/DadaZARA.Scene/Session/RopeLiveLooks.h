#pragma once
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <optional>
#include <string>
#include <string_view>

namespace DadaZARA {

class RopeContactShadow;
class RopeRuntimeSession;
class RopeTubeRenderer;

// How single ropes of a session's current world look, changed without a new world. A replay shows the layout's own
// looks again; a capture takes these.
class RopeLiveLooks {
public:
    explicit RopeLiveLooks(RopeRuntimeSession& session) : session(session) {}

    // Empty for an index that names no rope.
    std::string GetRopeId(int index) const;
    std::string GetRopeSkinId(int index) const;
    std::optional<int> TryGetRopeIndex(std::string_view ropeId) const;
    RopeTubeRenderer* Tube(int index) const;
    RopeContactShadow* CurrentContactShadow() const;

    bool TrySetRopeTint(int index, glm::vec4 tint, std::string& error);
    bool TrySetRopeLook(int index, float lengthTiling, glm::vec4 emission, std::string& error);
    // True also for a skin that there is not: the rope falls back, keeps the id, and `error` says so.
    bool TrySetRopeSkin(int index, const std::string& skinId, std::string& error);

    // One rope at a time, and only until the world changes.
    void HighlightRope(std::string_view ropeId, bool on);
    void ClearHighlight();

private:
    RopeTubeRenderer& ChangeableTube(int index) const;

    RopeRuntimeSession& session;
    int highlighted = -1;
    glm::vec3 handleScale{1};  // before that
};

}  // namespace DadaZARA
