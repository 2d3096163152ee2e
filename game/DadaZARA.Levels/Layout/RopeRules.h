#pragma once
#include <string>
#include <string_view>
#include <vector>

// The rules and the physics that this build of the game can play. A layout names those for which it was laid out.
namespace DadaZARA::RopeRules {

inline constexpr std::string_view Version = "xpbd-rules-1", PhysicsProfile = "xpbd-default-1";

inline std::vector<std::string> SupportedRules() {
    return {std::string(Version)};
}
inline std::vector<std::string> SupportedPhysics() {
    return {std::string(PhysicsProfile)};
}

}  // namespace DadaZARA::RopeRules
