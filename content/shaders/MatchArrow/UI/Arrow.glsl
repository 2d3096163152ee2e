// An arrow with edges that are soft by one pixel. `uv2.x` runs from 0 in the middle of a shape to ±1 on its outline;
// `uv2.y` is 1 on the lip, which takes the deeper, fuller shade of the colour.
#include Interface
#property texture _MainTex = white

#fragment
vec4 Paint() {
    vec3 shade = mix(color.rgb, pow(color.rgb, vec3(1.7)) * 0.88, uv2.y);
    float cover = clamp((1.0 - abs(uv2.x)) / max(length(vec2(dFdx(uv2.x), dFdy(uv2.x))), 1e-4), 0.0, 1.0);
    return texture(_MainTex, uv) * Multiplied(vec4(shade, color.a)) * cover;
}
