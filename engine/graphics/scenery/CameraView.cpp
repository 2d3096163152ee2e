/*
 * Builds a camera's matrices and carries points from the world to pixels and back. ToWorld undoes
 * Projection by hand with two of its entries, so a change to the projection must be made there
 * too. The third screen coordinate is the distance along the camera's z, not the depth that the
 * GPU stores.
 */
#include "graphics/scenery/CameraView.h"

#include <glm/ext/matrix_clip_space.hpp>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>
#include <glm/trigonometric.hpp>

namespace engine {
namespace {

glm::mat4 Unscaled(glm::mat4 placement) {
    // An axis of length 0 stays as it is, since dividing by it would fill the matrix with NaN.
    for (int axis = 0; axis < 3; ++axis)
        if (const float length = glm::length(placement[axis]); length > 0) placement[axis] /= length;
    return placement;
}

}  // namespace

glm::mat4 CameraView::View() const {
    return glm::inverse(Unscaled(placement));
}

glm::mat4 CameraView::Projection() const {
    const glm::vec2 size = glm::max(pixels.Size(), 1e-6f);
    const float shape = aspect > 0 ? aspect : size.x / size.y;
    if (orthographic)
        return glm::orthoLH_NO(-halfHeight * shape, halfHeight * shape, -halfHeight, halfHeight, nearPlane, farPlane);
    return glm::perspectiveLH_NO(glm::radians(glm::clamp(fieldOfView, 0.01f, 179.0f)), shape, nearPlane, farPlane);
}

glm::vec3 CameraView::ToScreen(glm::vec3 world) const {
    const glm::vec4 seen = View() * glm::vec4(world, 1);
    const glm::vec4 clip = Projection() * seen;
    const float divisor = clip.w == 0 ? 1e-6f : clip.w;
    return {pixels.At(glm::vec2(clip) / divisor * 0.5f + 0.5f), seen.z};
}

glm::vec3 CameraView::ToWorld(glm::vec3 screen) const {
    const glm::vec2 share = (glm::vec2(screen) - pixels.min) / glm::max(pixels.Size(), 1e-6f) * 2.0f - 1.0f;
    const glm::mat4 projection = Projection();
    // Perspective has divided by the distance, which is multiplied back here: with a field of view
    // of 90 degrees, the upper edge at distance 5 lies 5 units up.
    const float depth = orthographic ? 1 : screen.z;
    const glm::vec3 seen(share.x / projection[0][0] * depth, share.y / projection[1][1] * depth, screen.z);
    return glm::vec3(Unscaled(placement) * glm::vec4(seen, 1));
}

Ray CameraView::RayThrough(glm::vec2 pixel) const {
    const glm::vec3 ahead = ToWorld({pixel, 1});
    const glm::vec3 origin = orthographic ? ToWorld({pixel, 0}) : glm::vec3(placement[3]);
    return {origin, glm::normalize(ahead - origin)};
}

}  // namespace engine
