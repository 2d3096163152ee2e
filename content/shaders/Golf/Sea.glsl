// Sea and lake: lighter over the shallows, with foam along the shore.
#include Terrain
#include Tones
#include Noise
#property texture _Marks = black
#property color _Deep = 1 1 1 1
#property color _Shallow = 1 1 1 1
#property color _Foam = 1 1 1 1
#property color _Haze = 1 1 1 1

#fragment
vec4 Paint() {
    vec2 place = worldPosition.xz, inMap = InMap(_Marks);
    float beyondLand = length(max(abs(inMap - 0.5) - 0.5, 0.0)) * 60.0;
    float depth = (Exactly(_Marks).b - 0.5) * 8.0 + beyondLand;
    float far = distance(worldPosition, _CameraPosition.xyz);

    vec3 water = mix(mix(_Shallow.rgb, _Foam.rgb, 0.35), _Shallow.rgb, Beyond(0.7, depth));
    water = mix(water, mix(_Shallow.rgb, _Deep.rgb, 0.75), Beyond(1.7, depth));
    float glint = Beyond(0.8, Noise(place * vec2(0.16, 0.4) + vec2(_Time * 0.12, 0.0)) * 0.6 +
                              Noise(place * 0.3 - _Time * 0.15) * 0.4);
    water = mix(water, _Foam.rgb, 0.45 * glint * (1.0 - smoothstep(80.0, 300.0, far)));
    water = mix(_Foam.rgb, water, Beyond(0.14 + 0.06 * sin(_Time * 1.3 + place.x * 0.2), depth));
    return vec4(mix(water, _Haze.rgb, 0.6 * smoothstep(120.0, 1200.0, far)), 1.0);
}
