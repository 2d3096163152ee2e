// The shadow of a rope or a cup, drawn from its own mesh: pressed flat, moved to the lower right, and left hanging just
// under the rope's middle. The depth test does the rest: it lies on the board and on every rope that passes below, but
// not on its own rope, nor on one that passes above. What is lifted throws it farther.
#define MOVES_VERTICES
#include Mesh
#property color _Shade = 0.184 0.180 0.302 0.26
// Of the tube; 0 for a disc.
#property float _Radius = 0

#vertex
vec3 Moved() {
    vec3 outwards = normalize(worldNormal + 1e-9) * _Radius;
    vec3 middle = worldPosition - outwards;
    float lifted = max(middle.y - 0.15, 0.0);
    vec2 ground = middle.xz + outwards.xz * 1.45 + vec2(0.026, -0.036) * (1.0 + 3.0 * lifted);
    return vec3(ground.x, middle.y - 0.55 * _Radius, ground.y);
}

#fragment
vec4 Paint() {
    vec3 normal = normalize(worldNormal);
    vec3 along = cross(normal, worldTangent.xyz);
    float across = abs(dot(normal.xz, normalize(vec2(-along.z, along.x) + 1e-5)));
    float cover = worldTangent.w > 0.5 ? 1.0 - smoothstep(0.5, 1.0, across) : smoothstep(0.0, 0.24, uv.y);
    return Multiplied(vec4(_Shade.rgb, _Shade.a * cover));
}
