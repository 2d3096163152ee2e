// A picture with its colours changed, softened or traced. `_EffectIntensity` mixes the result with the picture.
#include Interface
#property texture _MainTex = white
#property float _GrayScale = 0
#property float _Saturation = 1
#property float _Invert = 0
#property float _Contrast = 1
#property float _Brightness = 0
#property float _BlurRadius = 0
#property float _EdgeIntensity = 0
#property float _EffectIntensity = 0

#fragment
float Grey(vec3 shown) { return dot(shown, vec3(0.299, 0.587, 0.114)); }

vec4 Paint() {
    vec4 plain = texture(_MainTex, uv);
    vec2 texel = 1.0 / vec2(textureSize(_MainTex, 0));

    // Eight neighbours serve the blur and the edges: sums for the one, differences across for the other.
    vec2 reach = texel * max(_BlurRadius, 1.0);
    vec4 right = texture(_MainTex, uv + reach * vec2(1.0, 0.0)), left = texture(_MainTex, uv - reach * vec2(1.0, 0.0));
    vec4 above = texture(_MainTex, uv + reach * vec2(0.0, 1.0)), below = texture(_MainTex, uv - reach * vec2(0.0, 1.0));
    vec4 corners = texture(_MainTex, uv + reach * 0.7) + texture(_MainTex, uv - reach * 0.7) +
                   texture(_MainTex, uv + reach * vec2(0.7, -0.7)) + texture(_MainTex, uv + reach * vec2(-0.7, 0.7));
    vec4 soft = (plain * 2.0 + right + left + above + below + corners) / 10.0;
    vec4 shown = mix(plain, soft, min(_BlurRadius, 1.0));
    float edge = length(vec2(Grey(right.rgb) - Grey(left.rgb), Grey(above.rgb) - Grey(below.rgb)));

    // Colours are worked on without their alpha.
    vec3 tone = shown.rgb / max(shown.a, 1e-3);
    tone = mix(tone, vec3(Grey(tone)), _GrayScale);
    tone = mix(vec3(Grey(tone)), tone, _Saturation);
    tone = mix(tone, 1.0 - tone, _Invert);
    tone = (tone - 0.5) * _Contrast + 0.5 + _Brightness;
    tone = clamp(mix(tone, vec3(1.0 - min(edge * 4.0, 1.0)), _EdgeIntensity), 0.0, 1.0);
    return mix(plain, vec4(tone * shown.a, shown.a), _EffectIntensity) * Multiplied(color);
}
