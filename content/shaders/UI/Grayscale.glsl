// Pictures that lost their colour, by `_GrayIntensity`: 0 keeps all of it, 1 none. The town knows no plain grey, so what
// is left lies in the evening's shade: dark is ink, the middle lavender, and white stays white.
#include Interface
#property texture _MainTex = white
#property float _GrayIntensity = 1

#fragment
const vec3 Dark = vec3(0.184, 0.180, 0.302), Middle = vec3(0.58, 0.54, 0.76), Light = vec3(0.867, 0.835, 0.95);

vec3 InShade(float brightness) {
    vec3 tone = mix(Dark, Middle, clamp(brightness / 0.55, 0.0, 1.0));
    tone = mix(tone, Light, clamp((brightness - 0.55) / 0.3, 0.0, 1.0));
    return mix(tone, vec3(1.0), clamp((brightness - 0.85) / 0.15, 0.0, 1.0));
}

vec4 Paint() {
    vec4 shown = texture(_MainTex, uv) * Multiplied(color);
    float brightness = dot(shown.rgb, vec3(0.299, 0.587, 0.114)) / max(shown.a, 1e-4);
    return vec4(mix(shown.rgb, InShade(brightness) * shown.a, _GrayIntensity), shown.a);
}
