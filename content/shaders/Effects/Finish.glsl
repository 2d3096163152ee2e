// The finished frame through a lens: colours part towards the rim, what is bright blooms, the corners darken.
#include Interface
#property texture _MainTex = black
#property texture _Glow = black
#property float _Bloom = 0
#property float _Fringes = 0
#property float _Vignette = 0

#fragment
vec3 Glow() {
    vec2 texel = 1.0 / vec2(textureSize(_Glow, 0));
    vec3 sum = vec3(0.0);
    for (float y = -1.0; y < 2.0; ++y)
        for (float x = -1.0; x < 2.0; ++x) sum += texture(_Glow, uv + vec2(x, y) * 1.4 * texel).rgb;
    return sum / 9.0;
}

vec4 Paint() {
    vec2 outwards = uv - 0.5;
    float rim = 2.0 * dot(outwards, outwards);  // 1 in the corners
    vec2 parted = outwards * rim * 0.08 * _Fringes;
    vec3 seen = vec3(texture(_MainTex, uv - parted).r, texture(_MainTex, uv).g, texture(_MainTex, uv + parted).b);
    seen = min(seen + Glow() * _Bloom, 1.0);
    return vec4(seen * (1.0 - min(_Vignette, 1.0) * smoothstep(0.1, 1.0, rim)), 1.0);
}
