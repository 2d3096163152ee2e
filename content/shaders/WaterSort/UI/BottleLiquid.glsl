// The drink in a bottle: flat bands with a light seam, a surface that stays level while the bottle tilts, and a veil
// over the bands that a player has not seen yet.
//
// Heights are shares of the bottle's upright bounds in the world, 0 at the bottom; `_FillRemap…` says which of them
// hold the drink. Across, 0 is the left and 1 the right side. Seams and the surface sag in the middle, as a round
// bottle shows them from a little above.
#include Interface
#property texture _MainTex = white
#property vector _UvMin = 0 0
#property vector _UvSize = 1 1
#property vector _WorldLiquidXRange = 0 1
#property vector _WorldLiquidYRange = 0 1

#property float _SegmentCount = 4
#property color _SegmentColor0 = 1 1 1 1
#property color _SegmentColor1 = 1 1 1 1
#property color _SegmentColor2 = 1 1 1 1
#property color _SegmentColor3 = 1 1 1 1
#property color _SegmentColor4 = 1 1 1 1
#property color _SegmentColor5 = 1 1 1 1
#property color _SegmentColor6 = 1 1 1 1
#property color _SegmentColor7 = 1 1 1 1
#property color _SegmentColor8 = 1 1 1 1
#property color _SegmentColor9 = 1 1 1 1
#property color _SegmentColor10 = 1 1 1 1
#property color _SegmentColor11 = 1 1 1 1
#property color _SegmentColor12 = 1 1 1 1
#property color _SegmentColor13 = 1 1 1 1
#property color _SegmentColor14 = 1 1 1 1
#property color _SegmentColor15 = 1 1 1 1
#property float _FillAmount = 1
#property float _FillRemapStart = 0
#property float _FillRemapEnd = 0.935

#property float _FullWaveMin = 0.05
#property float _WaveAmplitude = 0.025
#property float _WaveSecondaryAmplitude = 0.01
#property float _WaveFrequency = 1.4
#property float _WaveSecondaryFrequency = 2.8
#property float _WaveSpeed = 1.5
#property float _WaveTime = 0
#property float _EdgeLift = 0.015
#property float _EdgeLiftPower = 2.3
#property float _SurfaceSoftness = 0.005

#property float _HighlightWidth = 0.035
#property float _HighlightSoftness = 0.025
#property float _HighlightStrength = 0.45
#property color _HighlightColor = 1 1 1 1
#property float _LayerEllipseDepth = 0.035
#property float _TopEllipseHeight = 0.075
#property float _TopCapLightStrength = 0.22
#property float _TopCapLighten = 0.28
#property float _TopRimHighlightCenter = 0.5
#property float _TopRimHighlightRange = 0.45
#property float _TopRimHighlightFeather = 0.08
#property float _TopRimEdgeFalloffPower = 2.2
#property float _TopRimWaveLinkStrength = 0.06
#property float _SurfaceProtrudeWidth = 0.05
#property float _SurfaceProtrudeStrength = 0.6
#property float _LayerBlendPixels = 1
#property float _BodySideDarken = 0.2
#property float _BodyCenterBrighten = 0.16

#property float _HideLiquid = 0
#property float _VeilTime = 0
#property float _RevealMask = 0
#property float _GlowMask = 0
#property float _RevealProgress = 0
#property float _GlowAmount = 0
#property color _GlowColor = 1 1 1 1
#property color _HiddenTintColor = 0.42 0.43 0.46 1
#property float _HiddenSmokeScale = 2.4
#property float _HiddenSmokeSpeed = 0.28
#property float _HiddenSmokeWarp = 1.15
#property float _HiddenSmokeContrast = 0.34
#property float _HiddenGreyAmp = 0.09
#property float _HiddenGreySpeed = 0.22
#property float _HiddenIridescentSpread = 2.2
#property texture _QuestionTex = clear
#property color _QuestionColor = 1 1 1 1
#property float _QuestionOpacity = 0.92
#property float _QuestionSize = 0.62
#property vector _QuestionOffset = 0 0

#fragment
#include Noise

const vec3 Ink = vec3(0.184, 0.180, 0.302);

vec3 BandColor(int band) {
    vec4 colors[16] = vec4[16](_SegmentColor0, _SegmentColor1, _SegmentColor2, _SegmentColor3, _SegmentColor4,
                               _SegmentColor5, _SegmentColor6, _SegmentColor7, _SegmentColor8, _SegmentColor9,
                               _SegmentColor10, _SegmentColor11, _SegmentColor12, _SegmentColor13, _SegmentColor14,
                               _SegmentColor15);
    return colors[band].rgb;
}

bool Has(float mask, int band) { return (int(mask + 0.5) >> band & 1) == 1; }

// Grey smoke that drifts, with a breath of colour, and a question mark in each band.
vec3 Veil(vec2 place, int band, float bandHeight, vec2 size) {
    vec2 smoke = place * size / size.x * _HiddenSmokeScale;
    float drift = _VeilTime * _HiddenSmokeSpeed;
    vec2 warp = vec2(Noise(smoke + drift), Noise(smoke + vec2(7.3, 2.1) - drift)) * _HiddenSmokeWarp;
    float density = Noise(smoke + warp - vec2(0.0, drift)) - 0.5;
    float breath = sin(_VeilTime * _HiddenGreySpeed * 6.2832 + float(band)) * _HiddenGreyAmp * 0.5;
    vec3 hues = cos(vec3(0.0, 2.1, 4.2) + density * _HiddenIridescentSpread) * 0.03;
    vec3 veil = _HiddenTintColor.rgb * (1.0 + density * _HiddenSmokeContrast + breath) + hues;

    vec2 middle = vec2(0.5, (float(band) + 0.5) * bandHeight);
    vec2 mark = (place - middle) * size / (bandHeight * size.y * _QuestionSize) + 0.5 - _QuestionOffset.xy;
    vec4 question = texture(_QuestionTex, clamp(mark, 0.0, 1.0)) * _QuestionOpacity;
    if (any(notEqual(mark, clamp(mark, 0.0, 1.0)))) question = vec4(0.0);
    return veil * (1.0 - question.a) + question.rgb * _QuestionColor.rgb;
}

vec4 Paint() {
    vec2 size = vec2(_WorldLiquidXRange.y - _WorldLiquidXRange.x, _WorldLiquidYRange.y - _WorldLiquidYRange.x);
    vec2 place = (worldPosition.xy - vec2(_WorldLiquidXRange.x, _WorldLiquidYRange.x)) / max(size, vec2(1e-4));
    float room = max(_FillRemapEnd - _FillRemapStart, 1e-4);
    float height = (place.y - _FillRemapStart) / room;
    float pixel = max(fwidth(height), 1e-5);
    float across = clamp(place.x, 0.0, 1.0) * 2.0 - 1.0;
    float sag = sqrt(max(0.0, 1.0 - across * across));

    // The surface.
    float calm = mix(1.0, _FullWaveMin, smoothstep(0.85, 1.0, _FillAmount)) * smoothstep(0.0, 0.08, _FillAmount);
    float clock = _WaveTime * _WaveSpeed * 6.2832;
    float wave = sin(place.x * _WaveFrequency * 6.2832 + clock) * _WaveAmplitude +
                 sin(place.x * _WaveSecondaryFrequency * 6.2832 - clock * 1.3) * _WaveSecondaryAmplitude;
    float level = _FillAmount + (wave + pow(abs(across), _EdgeLiftPower) * _EdgeLift) * calm;
    float front = level - sag * _LayerEllipseDepth;  // the surface's edge on the viewer's side
    float back = level + sag * _TopEllipseHeight * smoothstep(0.0, 0.05, _FillAmount);
    float soft = max(_SurfaceSoftness, pixel);
    float drink = _FillAmount > 0.0 ? clamp((back - height) / soft + 0.5, 0.0, 1.0) : 0.0;
    float cap = clamp((height - front) / soft + 0.5, 0.0, 1.0);

    // The band, and how near its upper seam is.
    float bands = max(_SegmentCount, 1.0);
    float inBands = (min(height, front) + sag * _LayerEllipseDepth) * bands;
    float top = ceil(_FillAmount * bands - 0.01) - 1.0;
    int band = int(clamp(floor(inBands), 0.0, max(top, 0.0)));
    float underSeam = (float(band + 1) - inBands) / bands;

    bool hidden = _HideLiquid > 0.5 && !Has(_RevealMask, band);
    float glowing = Has(_GlowMask, band) ? 1.0 : 0.0;
    vec3 drinkColor = BandColor(band);
    if (hidden) drinkColor = mix(Veil(vec2(place.x, height), band, 1.0 / bands, size), drinkColor, glowing * _RevealProgress);

    // Flat tones: a light edge on the sun's side, a darker one away from it, a light line under each seam.
    vec2 own = (uv - _UvMin.xy) / max(_UvSize.xy, vec2(1e-4));
    float ownPixel = max(fwidth(own.x), 1e-5);
    vec3 body = mix(drinkColor, vec3(1.0), _BodyCenterBrighten * clamp((0.14 - own.x) / ownPixel + 0.5, 0.0, 1.0));
    body = mix(body, Ink, _BodySideDarken * 0.7 * clamp((own.x - 0.8) / ownPixel + 0.5, 0.0, 1.0));
    float seam = 1.0 - smoothstep(0.0, max(_LayerBlendPixels, 0.5) * pixel, underSeam - 0.012);
    body = mix(body, vec3(1.0), 0.35 * seam * (1.0 - cap));
    float lip = 1.0 - smoothstep(0.0, max(_SurfaceProtrudeWidth, pixel), front - height);
    body = mix(body, vec3(1.0), 0.12 * _SurfaceProtrudeStrength * lip * (1.0 - cap));

    // The surface seen from above, with a bright arc on its far rim.
    vec3 face = mix(drinkColor, vec3(1.0), min(_TopCapLighten + _TopCapLightStrength, 1.0));
    float reach = _TopRimHighlightRange * 0.5;
    float beside = abs(place.x - _TopRimHighlightCenter - wave * _TopRimWaveLinkStrength * 10.0);
    float arc = 1.0 - smoothstep(reach, reach + max(_TopRimHighlightFeather, 1e-3), beside);
    float rim = 1.0 - smoothstep(_HighlightWidth * 0.3, _HighlightWidth * 0.3 + max(_HighlightSoftness * 0.3, pixel), back - height);
    face = mix(face, _HighlightColor.rgb, _HighlightStrength * arc * rim * pow(sag, _TopRimEdgeFalloffPower));

    vec3 shown = mix(body, face, cap);
    shown = mix(shown, _GlowColor.rgb, glowing * _GlowAmount * 0.7);
    float cover = texture(_MainTex, uv).a * drink;
    return Multiplied(vec4(shown * color.rgb, color.a)) * cover;
}
