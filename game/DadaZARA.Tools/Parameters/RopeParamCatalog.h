#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace DadaZARA {

class RopeDemoBootstrap;
class RopeWorld;

enum class RopeParamGroup : uint8_t {
    Field,
    Simulation,
    Drag,
    Tighten,
    Retract,
    Rope,
    Startup,
    Test,
    Camera,
    Interaction
};
enum class RopeParamScope : uint8_t { Immediate, Rebuild, Startup };  // when a change takes effect
enum class RopeParamKind : uint8_t { Float, Int, Toggle, ReadOnly };

// One value of a world or of its host that a developer may see and turn. Where its owner is missing it reads as 0, or
// as "—", and takes nothing.
struct RopeParam {
    std::string_view Label, LabelEn, Tip;
    RopeParamGroup Group;
    RopeParamScope Scope;
    RopeParamKind Kind;
    float Min = 0, Max = 1;
    std::string_view Format;
    bool LockDuringGesture = false;

    float Get(RopeDemoBootstrap* host, RopeWorld* world) const;
    std::string GetText(RopeDemoBootstrap* host, RopeWorld* world) const;
    // Rounded to its kind and clamped; what is not finite is ignored. The owner may still refuse it.
    void Set(RopeDemoBootstrap* host, RopeWorld* world, float value) const;

    struct Access {
        float (*read)(RopeDemoBootstrap*, RopeWorld*) = nullptr;
        void (*write)(RopeDemoBootstrap*, RopeWorld*, float) = nullptr;
        std::string (*readText)(RopeDemoBootstrap*, RopeWorld*) = nullptr;
    } access;
};

namespace RopeParamCatalog {

std::span<const RopeParam> All();  // within a group, in the order in which they are shown
std::string_view GroupName(RopeParamGroup group, bool ascii);

}  // namespace RopeParamCatalog
}  // namespace DadaZARA
