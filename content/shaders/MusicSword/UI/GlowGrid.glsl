// Bright lines of a net that sways. Lengths are shares of the picture's width.
#include Interface
#property color _BgColor = 0.02 0.02 0.08 1
#property color _LineColor = 0.2 0.5 1 1
#property color _GlowColor = 0.3 0.6 1 1
#property float _GridSpacing = 0.1
#property float _LineWidth = 0.003
#property float _GlowWidth = 0.03
#property float _GlowIntensity = 0.7
#property float _MoveSpeedX = 0.2
#property float _MoveSpeedY = 0.1
#property float _MoveAmplitude = 0.06
#property float _NoiseScale = 4

#fragment
#include Noise

vec4 Paint() {
    vec2 pixel = vec2(fwidth(uv.x), fwidth(uv.y));
    vec2 place = vec2(uv.x, uv.y * pixel.x / max(pixel.y, 1e-6));  // square cells on any picture
    vec2 sway = vec2(Noise(place * _NoiseScale + _Time * _MoveSpeedX), Noise(place * _NoiseScale + 9.0 - _Time * _MoveSpeedY));
    place += (sway - 0.5) * _MoveAmplitude;

    float spacing = max(_GridSpacing, 1e-3);
    vec2 away = abs(fract(place / spacing + 0.5) - 0.5) * spacing;
    float nearest = min(away.x, away.y);
    float line = 1.0 - smoothstep(_LineWidth * 0.5, _LineWidth * 0.5 + pixel.x, nearest);
    float glow = exp(-nearest / max(_GlowWidth * 0.5, 1e-4)) * _GlowIntensity;
    vec3 net = mix(_BgColor.rgb + _GlowColor.rgb * glow * 0.5, _LineColor.rgb, line);
    return Multiplied(vec4(net * color.rgb, _BgColor.a * color.a));
}
