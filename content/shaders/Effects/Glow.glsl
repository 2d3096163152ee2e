// Gathers what is nearly white or brighter into a picture of an eighth the size.
#include Interface
#property texture _MainTex = black

#fragment
vec4 Paint() {
    vec2 stride = 4.0 / vec2(textureSize(_MainTex, 0));
    vec3 sum = vec3(0.0);
    for (float y = -1.5; y < 2.0; ++y)
        for (float x = -1.5; x < 2.0; ++x) sum += max(texture(_MainTex, uv + vec2(x, y) * stride).rgb - 0.8, 0.0);
    return vec4(sum / 16.0, 1.0);
}
