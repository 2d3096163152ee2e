// The pegboard, of any size, on one flat tile: a plank for each row of sockets, with the sun edge, the lip and the soft
// shadow that everything in the town has. Lengths are metres.
#include Mesh
#include Noise
#include Tones
// The lower left and the upper right corner; then a corner of the sockets' cells, and their size.
#property vector _Outline = -1 -1 1 1
#property vector _Grid = 0 0 0.625 0
#property color _Wood = 1 1 1 1
#property color _Grain = 0.5 0.5 0.5 1
#property color _Lip = 0 0 0 1
#property color _SunEdge = 1 1 1 1
// A painted frame with a thin line inside it; clear for a board without one.
#property color _Frame = 0 0 0 0
#property color _FrameLine = 0 0 0 0

#fragment
float Outside(vec2 place, vec2 halfSize, float corner) {
    vec2 beyond = abs(place) - halfSize + corner;
    return length(max(beyond, 0.0)) + min(max(beyond.x, beyond.y), 0.0) - corner;
}

float OutsideBoard(vec2 place) {
    return Outside(place - (_Outline.xy + _Outline.zw) * 0.5, (_Outline.zw - _Outline.xy) * 0.5, 0.2);
}

float Covered(float outside, float pixel) { return clamp(0.5 - outside / pixel, 0.0, 1.0); }

// How much of a pixel is seam or grain.
float Marked(vec2 place, float pixel) {
    vec2 cells = (place - _Grid.xy) / _Grid.z;
    float seamAt = _Grid.y + round(cells.y) * _Grid.z;
    float inner = step(0.3, min(seamAt - _Outline.y, _Outline.w - seamAt));
    float seam = Covered(abs(place.y - seamAt) - 0.007, pixel) * inner;

    vec2 patches = cells * vec2(0.7, 4.0);
    patches.x += 7.0 * Hash(vec2(floor(patches.y), 3.0));
    vec2 plot = floor(patches), within = (fract(patches) - 0.5) / vec2(0.7, 4.0) * _Grid.z;
    float stroke = Outside(within, vec2(0.07 + 0.2 * Hash(plot + 11.0), 0.005), 0.005);
    float grain = Covered(stroke, pixel) * step(0.62, Hash(plot + 40.0));
    return max(0.75 * seam, 0.4 * grain) * step(OutsideBoard(place), -0.145);  // within the frame's line
}

vec4 Paint() {
    vec2 place = worldPosition.xz;
    float pixel = fwidth(place.x), inside = -OutsideBoard(place);
    vec3 face = mix(_Wood.rgb, _Grain.rgb, Marked(place, pixel));
    face = mix(face, _FrameLine.rgb, _FrameLine.a * Covered(abs(inside - 0.145) - 0.012, pixel));
    face = mix(face, _Frame.rgb, _Frame.a * Covered(inside - 0.11, pixel));
    face = mix(_SunEdge.rgb, face, Covered(OutsideBoard(place - vec2(0.014, -0.018)), pixel));

    vec4 seen = Multiplied(vec4(Ink, 0.3 * (1.0 - smoothstep(-0.1, 0.09, OutsideBoard(place - vec2(0.02, -0.1))))));
    seen = mix(seen, _Lip, Covered(OutsideBoard(place + vec2(0.0, 0.05)), pixel));
    return mix(seen, vec4(Shadowed(face, Sunlit()), 1.0), Covered(OutsideBoard(place), pixel));
}
