// A heartbeat on a monitor. At first the trace is written from left to right, then it runs on while a gap sweeps over
// it. Lengths are shares of the picture's width and height; the image's colour is the line's.
#include Interface
#property texture _MainTex = white
#property vector _UvMin = 0 0
#property vector _UvSize = 1 1
#property vector _RectMin = 0 0
#property vector _RectSize = 1 1
#property float _LineWidth = 0.03
#property float _EdgeSoftness = 0.02
#property color _SoftColor = 1 1 1 0.35
#property float _Amplitude = 0.35
#property float _BeatInterval = 0.8
#property float _ScrollSpeed = 0.4
#property float _WaveTime = 0
#property float _Mode = 0
#property float _WrittenWidth = 1
#property float _GapStart = 0
#property float _GapWidth = 0

#fragment
float Hump(float at, float middle, float width) {
    float away = (at - middle) / width;
    return exp(-away * away);
}

// Height over one beat, `at` from 0 to 1: a small wave, the sharp spike between two dips, a broad wave.
float Beat(float at) {
    return 0.16 * Hump(at, 0.20, 0.035) - 0.14 * Hump(at, 0.345, 0.012) + 1.0 * Hump(at, 0.385, 0.014) -
           0.28 * Hump(at, 0.425, 0.014) + 0.26 * Hump(at, 0.62, 0.055);
}

float Trace(float across) {
    float seconds = across / max(_ScrollSpeed, 1e-3) + _WaveTime;
    return 0.5 + _Amplitude * Beat(fract(seconds / max(_BeatInterval, 1e-3)));
}

vec4 Paint() {
    vec2 place = (ownPosition - _RectMin.xy) / max(_RectSize.xy, vec2(1e-3));
    vec2 pixel = max(fwidth(place), vec2(1e-5));

    // The distance to a steep line is not the one straight up: look at the pieces of the line on both sides. They
    // start at fixed places, so that all pixels see the same line.
    float aspect = _RectSize.x / max(_RectSize.y, 1e-3);  // of widths in heights
    float piece = max(_LineWidth * 0.2, pixel.y) / aspect;
    float nearest = 1e3;
    for (int part = -5; part <= 5; ++part) {
        float from = (floor(place.x / piece) + float(part)) * piece, to = from + piece;
        vec2 start = vec2((from - place.x) * aspect, Trace(from) - place.y);
        vec2 run = vec2((to - place.x) * aspect, Trace(to) - place.y) - start;
        float along = clamp(-dot(start, run) / max(dot(run, run), 1e-9), 0.0, 1.0);
        nearest = min(nearest, length(start + run * along));
    }
    float line = clamp((_LineWidth * 0.5 - nearest) / pixel.y + 0.5, 0.0, 1.0);
    float soft = 1.0 - smoothstep(0.0, max(_EdgeSoftness, pixel.y), nearest - _LineWidth * 0.5);

    float written = clamp((_WrittenWidth - place.x) / pixel.x + 0.5, 0.0, 1.0);
    float inGap = fract(place.x - _GapStart);
    float gap = _GapWidth > 0.0 ? smoothstep(0.0, 0.02, inGap - _GapWidth) * smoothstep(0.0, 0.004, 1.0 - inGap) : 1.0;
    float shown = _Mode > 0.5 ? gap : written;

    vec4 trace = Multiplied(color) * line + Multiplied(_SoftColor * color) * soft * (1.0 - line);
    return trace * shown * texture(_MainTex, uv).a;
}
