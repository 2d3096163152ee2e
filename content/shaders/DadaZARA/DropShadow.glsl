// The shadow of a rope or a cup, drawn from its own mesh: pressed flat, moved to the lower right, and left hanging just
// under the rope's middle. The depth test does the rest: it lies on the board and on every rope that passes below, but
// not on its own rope, nor on one that passes above. What is lifted throws it farther.
#define MOVES_VERTICES
#include Mesh
#property color _Shade = 0.184 0.180 0.302 0.26
// Of the tube; 0 for a disc.
#property float _Radius = 0

#vertex
const vec2 Away = vec2(0.6, -0.8);  // from the sun: x and z

vec3 Moved() {
    vec3 outwards = normalize(worldNormal + 1e-9) * _Radius;
    vec3 middle = worldPosition - outwards;
    float lifted = max(middle.y - 0.15, 0.0);
    // The side towards the sun stays behind, so that a rope darkens what passes under it on both of its sides.
    float thrown = 1.0 - 0.8 * max(dot(outwards.xz, -Away) / max(_Radius, 1e-5), 0.0);
    vec2 ground = middle.xz + outwards.xz * 1.6 + Away * (0.042 * thrown + 0.13 * lifted);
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
