#pragma once
#include "DadaZARA/Solver/RopeMath.h"
#include "core/Ref.h"

// Lets panels that lie over the board keep their touches from the ropes of every world:
//
//     RopeInputGate::Register(RopeInputGate::Blocker::Of<&Hud::Covers>(this));
namespace DadaZARA::RopeInputGate {

// An owner and its method `bool (Vec2 screenPoint)`. It blocks nothing once the owner is gone.
class Blocker {
public:
    template <auto Method, class Owner>
    static Blocker Of(Owner* owner) {
        return {owner, [](engine::Object& self, Vec2 point) { return (static_cast<Owner&>(self).*Method)(point); }};
    }
    bool Live() const { return owner.Live(); }
    bool Covers(Vec2 point) const { return Live() && covers(*owner.Target(), point); }
    bool operator==(const Blocker&) const = default;

private:
    using Function = bool (*)(engine::Object&, Vec2);
    Blocker(engine::Object* owner, Function covers) : owner(owner), covers(covers) {}
    engine::AnyRef owner;
    Function covers;
};

void Register(const Blocker& blocker);  // once, however often it is called
void Unregister(const Blocker& blocker);
bool IsBlocked(Vec2 screenPoint);
void Clear();

}  // namespace DadaZARA::RopeInputGate
