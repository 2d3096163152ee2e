// The links: rough, mown fairway and green by the land's layers; sand, beach and the trees' shadows by _Marks
// (Golf/Rules/Landscape.h). The shadows of ball and flag are worked out here, so they lie on every slope. Each of
// their vectors is a place and a radius.
#include Terrain
#include Tones
#include Noise
#property texture _Marks = black
#property vector _Ball = 0 0 0 0
#property vector _Flag = 0 0 0 0
#property color _Rough = 1 1 1 1
#property color _Fairway = 1 1 1 1
#property color _Green = 1 1 1 1
#property color _Sand = 1 1 1 1
#property color _SandEdge = 1 1 1 1
#property color _Shadow = 1 1 1 1
#property color _Haze = 1 1 1 1
#property color _Petal = 1 1 1 1
#property color _Pollen = 1 1 1 1
#property color _Blossom = 1 1 1 1

#fragment
// 0 or 1 by turns, fading to a half where the stripes get too thin to draw.
float Stripes(float along) {
    float blur = max(fwidth(along), 1e-5);
    return clamp((abs(fract(along) - 0.5) - 0.25) / blur + 0.5, 0.0, 1.0) * max(1.0 - 2.0 * blur, 0.0) +
           min(blur, 0.5);
}

// How far it is to the one dot that this share of the cells has.
float ToDot(vec2 place, float cellSize, float share) {
    vec2 cell = floor(place / cellSize);
    vec2 dot = (cell + 0.25 + 0.5 * vec2(Hash(cell + 7.0), Hash(cell + 19.0))) * cellSize;
    return Hash(cell) < share ? distance(place, dot) : cellSize;
}

float Spot(float away, float radius, float pixel) { return clamp((radius - away) / pixel + 0.5, 0.0, 1.0); }

// Mown in squares, with a ring around the cup.
vec3 Green(vec2 place, float pixel) {
    vec2 fromFlag = place - _Flag.xz;
    float squares = Stripes((fromFlag.x + fromFlag.y) / 5.0) + Stripes((fromFlag.x - fromFlag.y) / 5.0);
    vec3 green = mix(_Green.rgb, _Fairway.rgb, 0.17 * squares);
    return mix(green, _Petal.rgb, 0.6 * Spot(abs(length(fromFlag) - 2.6), 0.05, pixel));
}

vec3 Grass(vec2 place, float pixel) {
    vec3 rough = mix(_Fairway.rgb, _Rough.rgb, 0.36 + 0.08 * Beyond(0.56, Noise(place / 7.0)));
    vec3 fairway = mix(_Fairway.rgb, _Green.rgb, 0.34 * Stripes(place.x / 10.0));
    // Tufts and daisies are a third of the work, and most of the ground is too far away for them.
    float near = 1.0 - smoothstep(0.05, 0.2, pixel);
    if (near > 0.0) {
        rough = mix(rough, _Rough.rgb, 0.4 * near * Spot(ToDot(place, 0.8, 0.3), 0.07, pixel));
        float daisy = ToDot(place, 1.7, 0.22);
        rough = mix(rough, mix(_Petal.rgb, _Pollen.rgb, Spot(daisy, 0.045, pixel)), near * Spot(daisy, 0.12, pixel));
        fairway = mix(fairway, _Green.rgb, 0.45 * near * Spot(ToDot(place, 0.9, 0.25), 0.05, pixel));
    }
    vec3 green = Green(place, pixel);

    vec4 weights = LayerWeights();
    vec3 grass = mix(rough, mix(_Fairway.rgb, _Rough.rgb, 0.14), Beyond(0.2, weights.g));
    grass = mix(grass, fairway, Beyond(0.6, weights.g + weights.b));
    grass = mix(grass, mix(_Green.rgb, _Fairway.rgb, 0.5), Beyond(0.25, weights.b));
    grass = mix(grass, green, Beyond(0.7, weights.b));
    if (near > 0.0) {  // what the wind has brought from the trees
        float petal = ToDot(place, 0.8, 0.4 * smoothstep(0.5, 0.75, Noise(floor(place / 0.8) / 7.5)));
        grass = mix(grass, _Blossom.rgb, near * near * Spot(petal, 0.07, pixel));
    }
    return grass;
}

float Shadows(vec2 place, float trees) {
    vec2 slant = -_TowardsLight.xz / _TowardsLight.y;
    float height = max(_Ball.y - worldPosition.y, 0.0);
    float ball = distance(place, _Ball.xz + slant * min(height, 0.12)) - _Ball.w * (1.1 + 0.06 * height);

    vec2 fromPole = place - _Flag.xz;
    float up = dot(fromPole, slant) / dot(slant, slant);
    float aside = dot(fromPole, normalize(vec2(slant.y, -slant.x)));
    float pole = max(abs(aside) - 0.06, abs(up - 2.2) - 2.2);
    float cloth = max(-aside, abs(up - 3.75) - 0.6 + aside * 0.4);
    return max(Beyond(0.5, trees), max(Beyond(0.0, -ball), max(Beyond(0.0, -pole), Beyond(0.0, -cloth))));
}

vec4 Paint() {
    vec2 place = worldPosition.xz;
    float pixel = max(length(fwidth(place)) * 0.5, 1e-4);
    vec3 marks = Exactly(_Marks).rgb;

    vec3 sand = mix(_Sand.rgb, _SandEdge.rgb, 0.5 * Stripes(place.x * 0.9 + sin(place.y * 0.5)) * Beyond(0.64, marks.r));
    vec3 surface = mix(Grass(place, pixel), mix(_Fairway.rgb, _Rough.rgb, 0.55), Beyond(0.46, marks.r));
    surface = mix(surface, _SandEdge.rgb, Beyond(0.5, marks.r));
    surface = mix(surface, sand, max(Beyond(0.56, marks.r), Beyond(0.4, marks.b)));
    surface = mix(surface, _SandEdge.rgb, Beyond(0.475, marks.b));

    // Against level ground: slopes to the sun are lighter, those away from it darker.
    float sun = dot(normalize(worldNormal), _TowardsLight.xyz) - _TowardsLight.y;
    surface = mix(surface, LightOf(surface), clamp(sun * 1.6, 0.0, 0.3));
    surface = mix(surface, ShadeOf(surface), clamp(-sun * 2.6, 0.0, 0.6));
    surface = mix(surface, mix(ShadeOf(surface), _Shadow.rgb, 0.1), 0.75 * Shadows(place, marks.g));
    return vec4(mix(surface, _Haze.rgb, 0.4 * smoothstep(40.0, 320.0, distance(worldPosition, _CameraPosition.xyz))), 1.0);
}
