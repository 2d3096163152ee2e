/*
 * When the first ball in the world is lost, WatchSplash keeps the view's world place and angles in
 * `stay`. While `stay` is set, each late update places the view between that pose and the rig's
 * present one through Look. When the flight is over `stay` is emptied and the node rests on its
 * parent again.
 */
#include "Golf/View/Onlooker.h"

#include "Golf/Directions.h"
#include "core/Now.h"

namespace Golf {
namespace {

// Together as long as the rig takes to its place behind the ball.
constexpr float WatchSeconds = 0.6f, FlightSeconds = 0.9f;
constexpr float Climb = 0.12f;  // for each unit of the way, so that no hill and no tree is in it

float PitchOf(glm::vec3 way) {
    return glm::degrees(std::asin(std::clamp(way.y, -1.0f, 1.0f)));
}

}  // namespace

void Onlooker::OnCreated() {
    if (Ball* ball = Application::Current().world.First<Ball>()) ball->OnBallLost.Add({this, &Onlooker::WatchSplash});
}

void Onlooker::WatchSplash(glm::vec3) {
    const glm::vec3 ahead = ForwardOf(node);
    stay = Stay{node.WorldPosition(), YawOf(ahead), PitchOf(ahead)};
}

void Onlooker::OnLateUpdate() {
    if (!stay) return;
    stay->seconds += FrameSeconds(Clock::Scaled);
    const float flown = std::clamp((stay->seconds - WatchSeconds) / FlightSeconds, 0.0f, 1.0f);
    // Slow at both ends: a quarter of the time covers about 0.16 of the way, half of it covers
    // half.
    const float share = flown * flown * (3 - 2 * flown);
    const Node& rig = *node.Parent();
    const glm::vec3 goal = rig.WorldPosition(), ahead = ForwardOf(rig);
    const float climb = Climb * glm::distance(stay->place, goal) * 4 * share * (1 - share);
    // The remainder turns the short way round: from 350 to 10 degrees it is +20, not -340.
    Look(glm::mix(stay->place, goal, share) + Up * climb,
         stay->yaw + share * std::remainder(YawOf(ahead) - stay->yaw, 360.0f),
         glm::mix(stay->pitch, PitchOf(ahead), share));
    if (flown < 1) return;
    stay.reset();
    node.SetPosition({0, 0, 0});
    node.SetRotation(glm::quat(1, 0, 0, 0));
}

void Onlooker::Look(glm::vec3 from, float yaw, float pitch) {
    const glm::vec3 ahead = FromYaw(yaw) * std::cos(glm::radians(pitch)) + Up * std::sin(glm::radians(pitch));
    node.SetWorldPosition(from);
    node.SetRotation(glm::inverse(node.Parent()->Rotation()) * glm::quatLookAtLH(ahead, Up));
}

REGISTER(Onlooker)

}  // namespace Golf
