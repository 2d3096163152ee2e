// Adds light: sparks, glows.
#include Interface
#property texture _MainTex = white

#fragment
vec4 Paint() {
    vec4 light = texture(_MainTex, uv) * Multiplied(color);
    return vec4(light.rgb, 0.0);
}
