#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "DadaZARA/Solver/XpbdRope.h"

namespace DadaZARA {

struct RopeHandle;

// A solver may stop early, and ropes may sleep, when no contact is deeper than this.
inline constexpr float ResponsiveIterationContactTolerance = 0.0015f;

// What the parts of the solver share while one substep runs.
struct RopeSubstep {
    std::span<XpbdRope> ropes;
    float h = 0, floorY = 0;
    uint32_t serial = 0;

    // The end that the player or a script moves. It is pinned, yet contacts and its rope's length push it back
    // horizontally, and its handle follows: that keeps a fast finger from pulling ropes through each other.
    RopeHandle* drivenHandle = nullptr;
    int drivenRope = -1, drivenEnd = -1;
    bool lengthLimited = false, contactLimited = false;

    float residual = 0;  // the deepest contact since it was last cleared

    // Clean-up passes leave out the ropes that have settled, until a contact moves them.
    bool skipsSettled = false;
    std::vector<uint8_t> settled;
    bool Solves(int rope) const { return ropes[rope].Awake() && !(skipsSettled && settled[rope]); }

    bool IsDriven(int rope, int particle) const { return rope == drivenRope && particle == drivenEnd; }

    // How far a particle follows a push: by its inverse mass, and not into the floor.
    Vec3 ContactMobility(int rope, int particle, Vec3 gradient) const {
        if (IsDriven(rope, particle)) return Horizontal(gradient);
        const XpbdRope& body = ropes[rope];
        if (body.P[particle].y <= floorY + body.Radius + XpbdRope::FloorBand) gradient.y = Max(gradient.y, 0);
        return gradient * body.W[particle];
    }

    void ApplyContactCorrection(int rope, int particle, Vec3 correction) {
        XpbdRope& body = ropes[rope];
        Vec3 moved = body.P[particle] + correction;
        if (body.W[particle] > 0) moved.y = Max(floorY + body.Radius, moved.y);
        if (skipsSettled && moved != body.P[particle]) settled[rope] = false;
        body.P[particle] = moved;
    }
};

}  // namespace DadaZARA
