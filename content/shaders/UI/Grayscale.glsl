// Pictures that lost their colour, by `_GrayIntensity`: 0 all of it, 1 none.
#include Interface
#property texture _MainTex = white
#property float _GrayIntensity = 1

#fragment
vec4 Paint() {
    vec4 shown = texture(_MainTex, uv) * Multiplied(color);
    return vec4(mix(shown.rgb, vec3(dot(shown.rgb, vec3(0.299, 0.587, 0.114))), _GrayIntensity), shown.a);
}
