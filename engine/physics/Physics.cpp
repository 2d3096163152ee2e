/*
 * Runs balls among standing shapes in a Bullet world and carries the result back to scene nodes.
 * An enabled collider either joins the trigger list or gets a shape and a body that Bullet knows.
 * Simulation calls Step, which cuts the time into parts; in each part Bullet detects and solves,
 * Dynamics thins out the contacts in between, and Roll reads what is left of them. Contacts hold
 * for one part, while meetings gather over the whole step and reach the listeners at its end.
 * Position, Velocity and Teleport need the Bullet object, which lives from OnEnabled to
 * OnDisabled.
 */
#include "physics/Physics.h"

#include <btBulletDynamicsCommon.h>

#include <algorithm>
#include <glm/glm.hpp>
#include <glm/gtc/quaternion.hpp>
#include <limits>

#include "core/Application.h"
#include "terrain/Terrain.h"

// Bullet finds the contacts and solves them. Three things are ours, because a small fast ball on a mesh needs them:
//
// - A step is cut into parts in which no ball moves further than half its radius, so its centre never gets behind a
//   surface.
// - Of contacts that push the same way only the deepest counts. The others are edges of neighbouring triangles, on
//   which a rolling ball would hop.
// - Drag, rolling resistance and rest, which Bullet has only in forms that never quite stop a ball.
namespace engine {
namespace {

constexpr float SleepSpeed = 0.1f, SleepSeconds = 0.5f;
// Serves twice: slower impacts get no bounce from Bullet's solver, and Roll reports no bump for
// them.
constexpr float LeastBounceSpeed = 1;
// The upper limit wins over the rule of half a radius. With radius 0.2 and a step of 0.02 s it is
// reached at about 64 * 0.1 / 0.02 = 320 units per second.
constexpr int FewestParts = 2, MostParts = 64;

btVector3 ToBullet(glm::vec3 value) {
    return {value.x, value.y, value.z};
}
glm::vec3 FromBullet(const btVector3& value) {
    return {value.x(), value.y(), value.z()};
}
btTransform At(glm::vec3 position) {
    return btTransform(btQuaternion::getIdentity(), ToBullet(position));
}
// The turn in the world: the parents' turns are applied from the left, up to the root. Scale is
// left out.
glm::quat TurnOf(const Node& node) {
    return node.Parent() ? TurnOf(*node.Parent()) * node.Rotation() : node.Rotation();
}
// Bullet's quaternion takes w last, while glm's constructor takes it first; PlaceNode has to turn
// the order round again.
btTransform PlaceOf(const Node& node) {
    const glm::quat turn = TurnOf(node);
    return btTransform({turn.x, turn.y, turn.z, turn.w}, ToBullet(node.WorldPosition()));
}
// Works because Collider::OnEnabled stores the collider as user pointer before the body enters the
// world. An object added without it would break casts and contacts.
Collider& OwnerOf(const btCollisionObject& object) {
    return *static_cast<Collider*>(object.getUserPointer());
}

// Triangles that are looked up when they are asked for.
class Surface : public btConcaveShape {
public:
    Surface(glm::vec3 low, glm::vec3 high) : low(ToBullet(low)), high(ToBullet(high)) {
        // This type lies in Bullet's range of concave shapes, so that Bullet asks
        // processAllTriangles for whatever is near a ball or a ray.
        m_shapeType = FAST_CONCAVE_MESH_PROXYTYPE;
    }
    void getAabb(const btTransform& placement, btVector3& min, btVector3& max) const override {
        btTransformAabb(low, high, 0, placement, min, max);
    }
    void setLocalScaling(const btVector3&) override {}
    const btVector3& getLocalScaling() const override { return scale; }
    void calculateLocalInertia(btScalar, btVector3& inertia) const override { inertia.setZero(); }
    const char* getName() const override { return "Surface"; }

private:
    btVector3 low, high, scale{1, 1, 1};
};

class Triangles : public Surface {
public:
    // The corners are a view into the MeshCollider's vector, not a copy. Whoever changes that
    // vector must rebuild the shape.
    Triangles(std::span<const glm::vec3> corners, glm::vec3 low, glm::vec3 high)
        : Surface(low, high), corners(corners) {}
    void processAllTriangles(btTriangleCallback* callback, const btVector3& min, const btVector3& max) const override {
        // One or two corners left over at the end make no triangle and are skipped.
        for (size_t at = 0; at + 2 < corners.size(); at += 3) {
            btVector3 triangle[] = {ToBullet(corners[at]), ToBullet(corners[at + 1]), ToBullet(corners[at + 2])};
            if (TestTriangleAgainstAabb2(triangle, min, max)) callback->processTriangle(triangle, 0, int(at / 3));
        }
    }

private:
    std::span<const glm::vec3> corners;
};

class Land : public Surface {
public:
    // The base is initialised first, so the size is read before the pointer is moved away. Sharing
    // the data keeps it alive as long as the shape.
    explicit Land(std::shared_ptr<const TerrainData> data) : Surface({0, 0, 0}, data->Size()), data(std::move(data)) {}
    void processAllTriangles(btTriangleCallback* callback, const btVector3& min, const btVector3& max) const override {
        // The box comes in the land's own space, so its x and z give the range of cells directly.
        // Height is left to the triangle test.
        const glm::ivec2 first = CellOf(min), last = CellOf(max);
        for (int row = first.y; row <= last.y; ++row)
            for (int column = first.x; column <= last.x; ++column) {
                const glm::ivec2 cell(column, row);
                // Asked anew in every query, which is why a new hole needs no Reshape.
                if (data->IsHole(cell)) continue;
                btVector3 corners[6];
                for (size_t at = 0; at < 6; ++at) corners[at] = ToBullet(data->Point(cell + data->CellCorners[at]));
                // Row and index together name one triangle: the second half of column 5 in row 3
                // is part 3, index 11.
                for (const int half : {0, 1})
                    if (TestTriangleAgainstAabb2(corners + 3 * half, min, max))
                        callback->processTriangle(corners + 3 * half, row, 2 * column + half);
            }
    }

private:
    glm::ivec2 CellOf(const btVector3& point) const {
        const auto cells = static_cast<float>(data->HolesResolution());
        const glm::vec2 share(point.x() / data->Size().x, point.z() / data->Size().z);
        // Clamping comes before the cut to whole numbers, so a point beyond the land falls into a
        // border cell. With 100 cells over a width of 200, x = 31 gives 15.5 and so cell 15, and x
        // = 250 gives cell 99.
        return glm::clamp(share * cells, 0.0f, cells - 1);
    }
    std::shared_ptr<const TerrainData> data;
};

// One of Bullet's searches for the closest hit, among the colliders that count.
template <class Search>
struct Cast : Search {
    Cast(glm::vec3 from, glm::vec3 to, uint32_t layers)
        : Search(ToBullet(from), ToBullet(to)), from(from), layers(layers) {}
    // Replaces Bullet's own filter by groups. A collider around the start has a distance of 0 or
    // less and is passed over; surfaces answer infinity and stay in. For a sphere cast it is the
    // centre of the sphere that counts, not its radius.
    bool needsCollision(btBroadphaseProxy* proxy) const override {
        const Collider& collider = OwnerOf(*static_cast<btCollisionObject*>(proxy->m_clientObject));
        return (layers >> collider.layer & 1) && collider.DistanceTo(from) > 0;
    }
    glm::vec3 from;
    uint32_t layers;
};

// A base of Dynamics, listed before Bullet's world, because the world holds pointers to these
// parts: they have to be built before it and destroyed after it.
struct Machinery {
    btDefaultCollisionConfiguration configuration{[] {
        btDefaultCollisionConstructionInfo few;
        few.m_defaultMaxPersistentManifoldPoolSize = few.m_defaultMaxCollisionAlgorithmPoolSize = 64;
        return few;
    }()};
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
};

}  // namespace

class Physics::Dynamics : private Machinery, public btDiscreteDynamicsWorld {
public:
    Dynamics() : btDiscreteDynamicsWorld(&dispatcher, &broadphase, &solver, &configuration) {
        // Bullet then refreshes the bounds of active bodies only. Standing and kinematic ones need
        // updateSingleAabb after a move, as in FollowNodes and Teleport.
        setForceUpdateAllAabbs(false);
        getSolverInfo().m_splitImpulsePenetrationThreshold = 0;  // being pushed out of the ground gives no speed
        getSolverInfo().m_restitutionVelocityThreshold = LeastBounceSpeed;
    }

    struct Contact {
        const btCollisionObject *body, *other;
        btVector3 normal;  // towards the body
        // Speed of the body against the normal, read before the solver changes it, so it is still
        // the speed of the impact. Below 0 when the body is leaving.
        float approach;
        btPersistentManifold* manifold;
        // A copy, because the manifold is emptied before the point may be put back.
        btManifoldPoint point;
    };
    std::vector<Contact> contacts;  // of the last part, the deepest first

    // Bullet calls this in each part, before it solves. Old points are thrown out first, as
    // manifolds outlive a part. Then all new points are taken out, and those that survive the
    // selection go back into their manifolds, which is all that the solver gets to see.
    void performDiscreteCollisionDetection() override {
        for (btPersistentManifold* manifold : Manifolds()) manifold->clearManifold();
        btDiscreteDynamicsWorld::performDiscreteCollisionDetection();

        found.clear();
        for (btPersistentManifold* manifold : Manifolds()) Take(*manifold);
        // The distance is negative where shapes overlap, so ascending order puts the deepest
        // first. The selection below and the search in Roll both rely on it.
        std::ranges::sort(found, {}, [](const Contact& contact) { return contact.point.getDistance(); });
        contacts.clear();
        for (const Contact& contact : found) {
            const auto pushesAlike = [&](const Contact& deeper) {
                // For unit normals, above 0.5 means less than 60 degrees apart. Floor and wall (0)
                // both stay; floor and a slope of 30 degrees (0.87) leave only the deeper.
                return deeper.body == contact.body && deeper.normal.dot(contact.normal) > 0.5f;
            };
            if (std::ranges::any_of(contacts, pushesAlike)) continue;
            contacts.push_back(contact);
            contact.manifold->addManifoldPoint(contact.point);
        }
    }

private:
    // Ask again after a detection: Bullet may have added or removed manifolds, and an earlier view
    // would be stale.
    std::span<btPersistentManifold*> Manifolds() {
        return {dispatcher.getInternalManifoldPointer(), static_cast<size_t>(dispatcher.getNumManifolds())};
    }
    void Take(btPersistentManifold& manifold) {
        const btCollisionObject *body = manifold.getBody0(), *other = manifold.getBody1();
        // Bullet's normal points towards body 0. If that is the standing one, the two are swapped
        // and the normal is turned round, so that it points towards the ball.
        const bool swapped = body->isStaticObject();
        if (swapped) std::swap(body, other);
        for (int at = 0; at < manifold.getNumContacts(); ++at) {
            const btManifoldPoint& point = manifold.getContactPoint(at);
            const btVector3 normal = swapped ? -point.m_normalWorldOnB : point.m_normalWorldOnB;
            const float approach = -normal.dot(btRigidBody::upcast(body)->getLinearVelocity());
            found.push_back({body, other, normal, approach, &manifold, point});
        }
        manifold.clearManifold();
    }
    std::vector<Contact> found;
};

// ---- Colliders

Collider::Collider() = default;
// Defined here because the unique pointers need Bullet's complete types to destroy what they hold.
Collider::~Collider() = default;

float Collider::DistanceTo(glm::vec3) const {
    return std::numeric_limits<float>::infinity();
}

void Collider::OnEnabled() {
    Physics& physics = Physics::Current();
    // A trigger gets no Bullet object at all, so neither contacts nor casts can meet it.
    // FindTriggers measures its distance instead.
    if (isTrigger) return physics.triggers.push_back(this);
    shape = MakeShape();
    // A mesh without triangles or a terrain without data stays out of the world until it is
    // enabled again or reshaped.
    if (!shape) return;

    // Mass 0 is what makes a body static for Bullet.
    const float mass = dynamic_cast<Rigidbody*>(this) ? 1 : 0;
    btRigidBody::btRigidBodyConstructionInfo how(mass, nullptr, shape.get());
    // Without this the inertia would stay 0, which Bullet takes as a body that cannot be turned.
    if (mass > 0) shape->calculateLocalInertia(mass, how.m_localInertia);
    how.m_startWorldTransform = PlaceOf(node);
    // Friction and bounce are copied here, so a later change counts only once the collider is
    // enabled anew. Roll reads rollingResistance afresh each time.
    how.m_friction = friction;
    how.m_restitution = bounce;
    object = std::make_unique<btRigidBody>(how);
    object->setUserPointer(this);
    physics.dynamics->addRigidBody(object.get());
}

void Collider::OnDisabled() {
    Physics& physics = Physics::Current();
    // Done without asking isTrigger, which may have changed since enabling.
    std::erase(physics.triggers, this);
    // The order matters: the world refers to the object and the object to the shape, so they go in
    // that order.
    if (object) physics.dynamics->removeRigidBody(object.get());
    object.reset();
    shape.reset();
}

void Collider::Reshape() {
    if (!Running()) return;
    OnDisabled();
    OnEnabled();
}

glm::vec3 SphereCollider::Centre() const {
    return node.WorldPosition();
}

// Goes through Centre, so a Rigidbody answers with its place in Bullet and not with that of its
// node, which may lag behind by interpolation.
float SphereCollider::DistanceTo(glm::vec3 point) const {
    return glm::distance(point, Centre()) - radius;
}

std::unique_ptr<btCollisionShape> SphereCollider::MakeShape() const {
    return std::make_unique<btSphereShape>(radius);
}

float BoxCollider::DistanceTo(glm::vec3 point) const {
    // The conjugate of a unit quaternion is its inverse, so this takes the point into the box's
    // own axes.
    const glm::vec3 local = glm::conjugate(TurnOf(node)) * (point - node.WorldPosition());
    const glm::vec3 beyond = glm::abs(local) - glm::vec3(width, height, depth) * 0.5f;
    // The first term counts outside, the second inside. For a cube of side 2, a point 3 from the
    // centre along x gives 2, and one 0.5 from the centre gives -0.5.
    return glm::length(glm::max(beyond, 0.0f)) + std::min(std::max({beyond.x, beyond.y, beyond.z}), 0.0f);
}

std::unique_ptr<btCollisionShape> BoxCollider::MakeShape() const {
    return std::make_unique<btBoxShape>(btVector3(width, height, depth) * 0.5f);
}

void MeshCollider::SetTriangles(std::vector<glm::vec3> threeCornersEach) {
    corners = std::move(threeCornersEach);
    // Has to follow at once, as a live shape still views the old corners.
    Reshape();
}

std::unique_ptr<btCollisionShape> MeshCollider::MakeShape() const {
    if (corners.empty()) return nullptr;
    glm::vec3 low = corners[0], high = low;
    for (const glm::vec3 corner : corners) low = glm::min(low, corner), high = glm::max(high, corner);
    return std::make_unique<Triangles>(corners, low, high);
}

std::unique_ptr<btCollisionShape> TerrainCollider::MakeShape() const {
    const Terrain* terrain = node.Get<Terrain>();
    return terrain && terrain->Data() ? std::make_unique<Land>(terrain->Data()) : nullptr;
}

// ---- Bodies

void Rigidbody::OnEnabled() {
    // As a trigger it would get no Bullet object, and the calls below would have nothing to work
    // on.
    isTrigger = false;
    SphereCollider::OnEnabled();
    Physics::Current().bodies.push_back(this);
    SetKinematic(kinematic);
}

void Rigidbody::OnDisabled() {
    std::erase(Physics::Current().bodies, this);
    // Forgotten, so that a ball enabled again within a trigger counts as entering it.
    inside.clear();
    SphereCollider::OnDisabled();
}

void Rigidbody::SetKinematic(bool value) {
    kinematic = value;
    if (!object) return;
    // Forced, because Bullet's plain setter refuses to leave either of these states. The ball is
    // kept from Bullet's own sleep, since Settle decides when it rests.
    object->forceActivationState(value ? DISABLE_SIMULATION : DISABLE_DEACTIVATION);
    previous = Position();
    slowSeconds = 0;
    PlaceNode(0);
}

glm::vec3 Rigidbody::Position() const {
    return FromBullet(object->getCenterOfMassPosition());
}

// Keeps the velocity but resets the turn. The bounds are refreshed so that a cast right afterwards
// finds the ball here, and setting `previous` stops interpolation from drawing it across the gap.
void Rigidbody::Teleport(glm::vec3 position) {
    object->setCenterOfMassTransform(At(position));
    Physics::Current().dynamics->updateSingleAabb(object.get());
    previous = position;
    PlaceNode(0);
}

glm::vec3 Rigidbody::Velocity() const {
    return FromBullet(object->getLinearVelocity());
}

void Rigidbody::SetVelocity(glm::vec3 value) {
    object->setLinearVelocity(ToBullet(value));
}

void Rigidbody::SetAngularVelocity(glm::vec3 value) {
    object->setAngularVelocity(ToBullet(value));
}

// Runs once per step with its full length. With drag 3 and 0.02 s a ball keeps 0.94 of its speed;
// a loss above 1 stops it instead of reversing it. Once it has touched something and been slow for
// SleepSeconds both speeds become 0, until it loses touch or gets faster.
void Rigidbody::Settle(float seconds) {
    slowSeconds = touches && glm::length(Velocity()) < SleepSpeed ? slowSeconds + seconds : 0;
    const auto kept = [&](float loss) { return slowSeconds < SleepSeconds ? std::max(1 - loss * seconds, 0.0f) : 0; };
    object->setLinearVelocity(object->getLinearVelocity() * kept(drag));
    object->setAngularVelocity(object->getAngularVelocity() * kept(angularDrag));
}

void Rigidbody::PlaceNode(float sinceStep) {
    // 0 is the place before the last step and 1 the place after it, so an interpolated node trails
    // by up to one step. The turn is not interpolated.
    const float share = interpolates ? sinceStep / static_cast<float>(World::PhysicsStep) : 1;
    const btQuaternion turn = object->getOrientation();
    node.SetWorldPosition(glm::mix(previous, Position(), share));
    // The node keeps its turn relative to its parent, so the parents' turn is taken off. The node
    // must have a parent.
    node.SetRotation(glm::conjugate(TurnOf(*node.Parent())) * glm::quat(turn.w(), turn.x(), turn.y(), turn.z()));
}

// ---- The world

Physics::Physics() : dynamics(std::make_unique<Dynamics>()) {}
Physics::~Physics() = default;

Physics& Physics::Current() {
    return Application::Current().Service<Physics>();
}

std::optional<Physics::Hit> Physics::Linecast(glm::vec3 from, glm::vec3 to, uint32_t layers) const {
    // A way without length has no direction for Bullet to normalise.
    if (from == to) return {};
    Cast<btCollisionWorld::ClosestRayResultCallback> cast(from, to, layers);
    dynamics->rayTest(ToBullet(from), ToBullet(to), cast);
    if (!cast.hasHit()) return {};
    return Hit{FromBullet(cast.m_hitPointWorld), OwnerOf(*cast.m_collisionObject)};
}

std::optional<Physics::Hit> Physics::SphereCast(glm::vec3 from, glm::vec3 to, float radius, uint32_t layers) const {
    if (from == to) return {};
    Cast<btCollisionWorld::ClosestConvexResultCallback> cast(from, to, layers);
    const btSphereShape sphere(radius);
    dynamics->convexSweepTest(&sphere, At(from), At(to), cast);
    if (!cast.hasHit()) return {};
    // The point is where the sphere touches, not where its centre is then.
    return Hit{FromBullet(cast.m_hitPointWorld), OwnerOf(*cast.m_hitCollisionObject)};
}

void Physics::FollowNodes() {
    btCollisionObjectArray& objects = dynamics->getCollisionObjectArray();
    for (int at = 0; at < objects.size(); ++at) {
        // Balls go the other way, from Bullet to the node. Step doesn't call this, so a standing
        // collider stays where it was enabled until somebody does.
        if (!objects[at]->isStaticObject()) continue;
        objects[at]->setWorldTransform(PlaceOf(OwnerOf(*objects[at]).node));
        dynamics->updateSingleAabb(objects[at]);
    }
}

void Physics::Step(float seconds) {
    for (Rigidbody* body : bodies) {
        body->previous = body->Position();
        body->object->setGravity(ToBullet(body->useGravity ? gravity : glm::vec3(0)));
        // Looked up before moving as well, for balls that were teleported into a trigger and for
        // kinematic ones, which StepPart skips.
        FindTriggers(*body);
    }
    const int parts = PartsOf(seconds);
    // Without a moving ball there are 0 parts, and the division is not reached.
    for (int part = 0; part < parts; ++part) StepPart(seconds / static_cast<float>(parts));
    for (Rigidbody* body : bodies)
        if (!body->kinematic) body->Settle(seconds);
    PlaceNodes(0);
    TellMeetings();
}

int Physics::PartsOf(float seconds) const {
    int parts = 0;
    for (const Rigidbody* body : bodies) {
        if (body->kinematic) continue;
        // An upper bound, as if gravity acted fully along the way. At speed 50 with radius 0.2 and
        // 0.02 s it is (50 + 0.196) * 0.02 = 1.004, and over 0.1 that makes 11 parts. The most
        // demanding ball decides for all.
        const float way = (glm::length(body->Velocity()) + glm::length(gravity) * seconds) * seconds;
        parts = std::max({parts, FewestParts, static_cast<int>(std::ceil(way / (body->radius / 2)))});
    }
    return std::min(parts, MostParts);
}

void Physics::StepPart(float seconds) {
    // With 0 substeps Bullet takes exactly this time in one go, instead of saving it up for fixed
    // steps of its own.
    dynamics->stepSimulation(seconds, 0);
    for (Rigidbody* body : bodies) {
        if (body->kinematic) continue;
        Roll(*body, seconds);
        FindTriggers(*body);
    }
}

// A constant force against the way along the surface, which also holds a ball on a gentle slope.
void Physics::Roll(Rigidbody& body, float seconds) {
    btRigidBody& object = *body.object;
    // The first match is the ball's deepest contact, given the order of the list.
    const auto contact = std::ranges::find(dynamics->contacts, &object, &Dynamics::Contact::body);
    body.touches = contact != dynamics->contacts.end();
    if (!body.touches) return;

    Collider& other = OwnerOf(*contact->other);
    if (contact->approach > LeastBounceSpeed) meetings.push_back({&body, &other, contact->approach});

    // Only the gravity that presses into the surface counts, so a ball under a ceiling gets 0.
    const float weight = std::max(-contact->normal.dot(object.getGravity()), 0.0f);
    const float loss = (body.rollingResistance + other.rollingResistance) * weight * seconds;
    const btVector3 velocity = object.getLinearVelocity();
    const btVector3 along = velocity - contact->normal * contact->normal.dot(velocity);
    // Also keeps 0 / 0 out of the next line, for a ball at rest without resistance.
    if (loss <= 0) return;
    // The share of speed lost, at most 1. A loss of 0.04 takes 0.02 of a speed of 2, and all of a
    // speed of 0.01. The spin loses the same share, so that rolling doesn't turn into sliding.
    const float lost = loss / std::max(along.length(), loss);
    object.setLinearVelocity(velocity - along * lost);
    object.setAngularVelocity(object.getAngularVelocity() * (1 - lost));
}

void Physics::FindTriggers(Rigidbody& body) {
    const auto isOutside = [&](const Ref<Collider>& trigger) {
        return !trigger || !trigger->Running() || trigger->DistanceTo(body.Position()) > body.radius;
    };
    // Those left behind go first, so that coming back counts as a new entry. A ball is in as soon
    // as its surface touches the trigger.
    std::erase_if(body.inside, isOutside);
    for (const Ref<Collider> trigger : triggers) {
        if (isOutside(trigger) || std::ranges::count(body.inside, trigger)) continue;
        body.inside.push_back(trigger);
        meetings.push_back({&body, trigger, 0});
    }
}

// Listeners may move, add and destroy anything, so they hear only when the step is over.
void Physics::TellMeetings() {
    for (const auto& [body, other, speed] : meetings) {
        // A listener called earlier in this loop may have destroyed or disabled either side.
        if (!body || !other || !body->Running() || !other->Running()) continue;
        if (!other->isTrigger) {
            body->bumped(*other, speed);
            continue;
        }
        other->triggerEntered(*body);
        body->triggerEntered(*other);
    }
    meetings.clear();
}

void Physics::PlaceNodes(float sinceStep) {
    for (Rigidbody* body : bodies)
        if (!body->kinematic) body->PlaceNode(sinceStep);
}

void Simulation::OnPhysicsStep() {
    Physics::Current().Step(static_cast<float>(World::PhysicsStep));
    // May fall below 0 for the moment; OnUpdate adds the frame's time and clamps, so that nodes
    // are not placed beyond the last two steps.
    sinceStep -= static_cast<float>(World::PhysicsStep);
}

void Simulation::OnUpdate() {
    sinceStep += static_cast<float>(Application::Current().clocks.Delta(Clock::Scaled));
    sinceStep = std::clamp(sinceStep, 0.0f, static_cast<float>(World::PhysicsStep));
    Physics::Current().PlaceNodes(sinceStep);
}

REGISTER(SphereCollider, BoxCollider, MeshCollider, TerrainCollider, Rigidbody, Simulation)

}  // namespace engine
