// The afternoon around the island, by the direction alone: sky, sun, drifting clouds, and hills across the bay.
#include Mesh
#include Tones
#include Noise
#property color _High = 1 1 1 1
#property color _Middle = 1 1 1 1
#property color _Low = 1 1 1 1
#property color _Cloud = 1 1 1 1
#property color _CloudShade = 1 1 1 1
#property color _Hills = 1 1 1 1
#property color _NearHills = 1 1 1 1
#property color _Sun = 1 1 1 1

#fragment
const float Turn = 6.2831853;

// A row of clouds around the sky, each three puffs on a flat bottom. `around` counts turns.
vec3 WithClouds(vec3 sky, float around, float up, float count, float height, float size) {
    float along = around * count, cell = mod(floor(along), count);
    float chance = Hash(vec2(cell, count));
    vec2 place = vec2((fract(along) - 0.5) * Turn / count, up - height * (0.75 + 0.5 * Hash(vec2(count, cell))));
    place /= size * (0.75 + 0.4 * chance);
    place.x *= chance < 0.5 ? -1.0 : 1.0;
    float puffs = min(distance(place, vec2(-0.1, 0.42)) - 0.62,
                      min(distance(place, vec2(-0.9, 0.22)) - 0.36, distance(place, vec2(0.72, 0.26)) - 0.44));
    float pixel = fwidth(up) / size;
    float cloud = clamp(0.5 - max(puffs, -place.y) / pixel, 0.0, 1.0);
    return mix(sky, mix(_Cloud.rgb, _CloudShade.rgb, 0.55 * clamp((0.14 - place.y) / pixel, 0.0, 1.0)), cloud);
}

vec4 Paint() {
    vec3 way = normalize(worldPosition - _CameraPosition.xyz);
    float around = atan(way.x, way.z) / Turn + 0.5;
    vec3 sky = mix(mix(_Low.rgb, _Middle.rgb, smoothstep(0.0, 0.14, way.y)), _High.rgb, smoothstep(0.1, 0.7, way.y));
    float sun = dot(way, _TowardsLight.xyz);
    sky = mix(sky, _Sun.rgb, 0.3 * Beyond(0.992, sun) + 0.7 * Beyond(0.997, sun));
    sky = WithClouds(sky, around + _Time * 0.0004, way.y, 17.0, 0.11, 0.034);
    sky = WithClouds(sky, around + _Time * 0.0008, way.y, 11.0, 0.22, 0.06);

    vec2 heading = normalize(way.xz + 1e-6);
    sky = mix(sky, _Hills.rgb, Beyond(way.y, 0.11 * Noise(heading * 3.5 + 9.0) - 0.02));
    sky = mix(sky, mix(_Hills.rgb, _NearHills.rgb, 0.3), Beyond(way.y, 0.08 * Noise(heading * 5.0 + 31.0) - 0.034));
    return vec4(sky, 1.0);
}
