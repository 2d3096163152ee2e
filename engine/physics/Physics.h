#pragma once
#include <cstdint>
#include <glm/vec3.hpp>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/Component.h"
#include "core/Event.h"

class btCollisionShape;
class btRigidBody;

// Balls that fly, bounce and roll among things that stand still. Colliders take their node's place and turn when they
// are enabled, and never its scale. Nothing moves unless the scene has a Simulation.
namespace engine {

// The shape of a node for bodies and for casts.
class Collider : public Component {
public:
    Collider();
    ~Collider() override;

    std::string tag;
    int layer = 0;           // 0 to 31, for the masks of casts
    bool isTrigger = false;  // spheres and boxes only: stops nothing, and no cast meets it
    // Of two that touch, frictions and bounces are multiplied; resistances, as parts of a ball's weight, are added.
    float friction = 1, bounce = 0, rollingResistance = 0;

    // To both sides, with the other one, after the step in which a body has come into a trigger.
    Event<Collider&> triggerEntered;

    // How far the point is outside; below 0 inside. Surfaces have no inside and say infinity.
    virtual float DistanceTo(glm::vec3 point) const;

    DESCRIBE(Collider, Component, tag, layer, isTrigger, friction, bounce, rollingResistance)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
    virtual std::unique_ptr<btCollisionShape> MakeShape() const = 0;  // none while it has no form
    void Reshape();

    std::unique_ptr<btCollisionShape> shape;
    std::unique_ptr<btRigidBody> object;
};

class SphereCollider : public Collider {
public:
    float radius = 0.5f;
    float DistanceTo(glm::vec3 point) const override;
    DESCRIBE(SphereCollider, Collider, radius)

protected:
    virtual glm::vec3 Centre() const;
    std::unique_ptr<btCollisionShape> MakeShape() const override;
};

class BoxCollider : public Collider {
public:
    float width = 1, height = 1, depth = 1;
    float DistanceTo(glm::vec3 point) const override;
    DESCRIBE(BoxCollider, Collider, width, height, depth)

protected:
    std::unique_ptr<btCollisionShape> MakeShape() const override;
};

// A few hundred triangles at most, solid from both sides.
class MeshCollider : public Collider {
public:
    void SetTriangles(std::vector<glm::vec3> threeCornersEach);
    DESCRIBE(MeshCollider, Collider)

protected:
    std::unique_ptr<btCollisionShape> MakeShape() const override;

private:
    std::vector<glm::vec3> corners;
};

// Of the Terrain on its node, which must have its data by then. It reads that data itself: a hole is open at once.
class TerrainCollider : public Collider {
public:
    DESCRIBE(TerrainCollider, Collider)

protected:
    std::unique_ptr<btCollisionShape> MakeShape() const override;
};

// A ball that moves, and moves its node.
class Rigidbody : public SphereCollider {
public:
    bool useGravity = true;
    bool interpolates = false;  // the node is between the last two steps, so that it moves evenly at any frame rate
    float drag = 0, angularDrag = 0;  // the share of its speed that it loses in a second; may exceed 1

    void SetKinematic(bool value);  // it then stays where it is put

    // ---- Of an enabled one
    glm::vec3 Position() const;  // as of the last step
    void Teleport(glm::vec3 position);
    glm::vec3 Velocity() const;
    void SetVelocity(glm::vec3 value);
    void SetAngularVelocity(glm::vec3 value);

    Event<Collider&, float> bumped;  // into what, and how fast towards it

    DESCRIBE(Rigidbody, SphereCollider, useGravity, interpolates, drag, angularDrag, kinematic)

protected:
    void OnEnabled() override;
    void OnDisabled() override;
    glm::vec3 Centre() const override { return Position(); }

private:
    friend class Physics;
    void Settle(float seconds);
    void PlaceNode(float sinceStep);

    bool kinematic = false, touches = false;
    float slowSeconds = 0;
    glm::vec3 previous{0};
    std::vector<Ref<Collider>> inside;  // triggers
};

// All of it together. A service of the application.
class Physics {
public:
    Physics();
    ~Physics();
    static Physics& Current();

    glm::vec3 gravity{0, -9.81f, 0};

    struct Hit {
        glm::vec3 point;
        Collider& collider;
    };
    static constexpr uint32_t AllLayers = ~0u;
    // The first thing on the way. Triggers don't count, nor does a collider in which the way begins.
    std::optional<Hit> Linecast(glm::vec3 from, glm::vec3 to, uint32_t layers = AllLayers) const;
    std::optional<Hit> SphereCast(glm::vec3 from, glm::vec3 to, float radius, uint32_t layers = AllLayers) const;

    // Takes all that stands still to where its node is by now, for casts among things that somebody has moved.
    void FollowNodes();

    void Step(float seconds);

private:
    friend class Collider;
    friend class Rigidbody;
    friend class Simulation;
    class Dynamics;
    struct Meeting {
        Ref<Rigidbody> body;
        Ref<Collider> other;
        float speed;
    };
    int PartsOf(float seconds) const;
    void StepPart(float seconds);
    void Roll(Rigidbody& body, float seconds);
    void FindTriggers(Rigidbody& body);
    void TellMeetings();
    void PlaceNodes(float sinceStep);

    std::unique_ptr<Dynamics> dynamics;
    std::vector<Rigidbody*> bodies;
    std::vector<Collider*> triggers;
    std::vector<Meeting> meetings;
};

// Moves the bodies on in every physics step, after the other components of its scene have had theirs.
class Simulation : public Component {
public:
    static constexpr int CreationOrder = 1000;
    DESCRIBE(Simulation, Component)

protected:
    void OnPhysicsStep() override;
    void OnUpdate() override;

private:
    float sinceStep = 0;
};

}  // namespace engine
