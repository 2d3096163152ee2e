// Points of light and the lines between them, faded by a mask over the whole picture. `uv` is the place in the light's
// texture, `uv2` the one in the mask. Light adds up.
#include Interface
#property texture _MainTex = white
#property texture _MaskTex = white
#property color _Color = 1 1 1 1

#fragment
vec4 Paint() {
    vec4 light = texture(_MainTex, uv) * Multiplied(color * _Color) * texture(_MaskTex, uv2).a;
    return vec4(light.rgb, light.a * 0.35);
}
