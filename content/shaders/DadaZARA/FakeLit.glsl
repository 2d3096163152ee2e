// A braided cord seen from above, lit from the upper left unless a light casts shadows: plain on top, shade along the
// lower right, a light line along the upper left. All of it is laid out by how far a pixel lies to the side of the
// cord's middle, not by the tube's own rings, so nothing turns when a rope does. Handles, marks and floors, which have
// no tangents, get the three tones alone; where their own colour is clear, they keep it and take no tint.
#include Mesh
#include Tones
#property texture _BaseMap = white
#property vector _BaseMapArea = 0 0 1 1
#property color _BaseColor = 1 1 1 1
#property float _Smoothness = 0.45
#property float _LengthTiling = 0.5
#property color _EmissionColor = 0 0 0 1
// Metres from one strand to the next; 1 for strands that meet in the middle, 0 for those that wind around.
#property float _StrandLength = 0.062
#property float _Plaited = 1

#fragment
// x and z. Shade and cast shadow must lie on the same side.
#ifdef SHADOWED
#define Sun normalize(_TowardsLight.xz + 1e-5)
#else
const vec2 Sun = vec2(-0.6, 0.8);
#endif

// 1 within `reach` of 0, with edges a pixel wide.
float Within(float reach, float value, float pixel) { return clamp((reach - abs(value)) / pixel + 0.5, 0.0, 1.0); }

vec3 Cord(vec3 plain, vec3 normal) {
    vec3 along = cross(normal, worldTangent.xyz);
    vec2 sideways = normalize(vec2(-along.z, along.x) + 1e-5);
    float across = clamp(dot(normal.xz, sideways), -1.0, 1.0);
    float sunSide = clamp(3.0 * dot(sideways, Sun), -1.0, 1.0);
    float lit = across * sunSide;

    float around = asin(across);
    float strand = uv.y / _StrandLength + 0.62 * mix(around, abs(around), _Plaited);
    float pixel = max(fwidth(strand), 1e-4);
    float place = fract(strand) - 0.5;
    float groove = Within(0.11, place, pixel) * (1.0 - smoothstep(0.3, 0.7, pixel));

    vec3 shade = ShadeOf(plain);
    float shaded = max(Beyond(0.52, -lit), Beyond(0.86, abs(across)) * 0.85);
    vec3 toned = mix(plain, shade, shaded);
    float line = Within(0.14 * abs(sunSide), across - 0.42 * sunSide, max(fwidth(across), 1e-4));
    line *= 1.0 - Within(0.17, place, pixel);
    toned = mix(toned, LightOf(plain), line * min(2.0 * _Smoothness, 1.0));
    return mix(toned, mix(shade, ShadeOf(shade), shaded), 0.55 * groove);
}

// The light stroke stays off the rim, where it would be lost against the wood.
vec3 Thing(vec3 plain, vec3 normal) {
    float slope = length(normal.xz), sun = dot(normal.xz, Sun);
    float shaded = max(Beyond(0.3, -sun), 0.6 * Beyond(0.86, slope));
    float stroke = Beyond(0.22, sun) * Beyond(0.8 * slope, sun) * (1.0 - Beyond(0.68, slope));
    return mix(mix(plain, ShadeOf(plain), shaded), LightOf(plain), stroke);
}

vec4 Paint() {
    vec2 onMap = mix(_BaseMapArea.xy, _BaseMapArea.zw, vec2(0.5, fract(uv.y * _LengthTiling)));
    vec3 plain = color.rgb * mix(vec3(1.0), _BaseColor.rgb, color.a) * textureLod(_BaseMap, onMap, 0.0).rgb;
    vec3 normal = normalize(gl_FrontFacing ? worldNormal : -worldNormal);
    vec3 toned = worldTangent.w > 0.5 ? Cord(plain, normal) : Thing(plain, normal);
    // What is turned from the light has its shade already.
    toned = Shadowed(toned, mix(1.0, Sunlit(), smoothstep(0.0, 0.25, dot(normal, _TowardsLight.xyz))));
    return Multiplied(vec4(toned + _EmissionColor.rgb, _BaseColor.a));
}
