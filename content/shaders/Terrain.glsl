// What the shaders of a Terrain share. Like Mesh.glsl it leaves `Paint` to them.
#include Mesh
#property texture _Weights = black
#property vector _Land = 0 0 1 1

#fragment
// Where this pixel lies in a map of the land whose first and last samples are on its edges.
vec2 InMap(sampler2D map) {
    vec2 samples = vec2(textureSize(map, 0));
    vec2 share = ((worldPosition.xz - _Land.xy) / _Land.zw * (samples - 1.0) + 0.5) / samples;
    return vec2(share.x, 1.0 - share.y);
}

// A map's value here. The GPU's own blend has only eight bits, which shows as teeth on an edge that is seen from near.
vec4 Exactly(sampler2D map) {
    ivec2 samples = textureSize(map, 0);
    vec2 place = clamp(InMap(map) * vec2(samples) - 0.5, vec2(0.0), vec2(samples) - 1.001);
    ivec2 first = ivec2(place);
    vec2 within = fract(place);
    return mix(mix(texelFetch(map, first, 0), texelFetch(map, first + ivec2(1, 0), 0), within.x),
               mix(texelFetch(map, first + ivec2(0, 1), 0), texelFetch(map, first + 1, 0), within.x), within.y);
}

// Of the four layers, blended over some samples so that a painted edge shows no stairs.
vec4 LayerWeights() {
    vec2 middle = InMap(_Weights), sampleSize = 1.0 / vec2(textureSize(_Weights, 0));
    vec3 three = 0.16 * texture(_Weights, middle).rgb;
    for (float angle = 0.3; angle < 6.5; angle += 0.8976)
        three += 0.12 * texture(_Weights, middle + 1.6 * sampleSize * vec2(cos(angle), sin(angle))).rgb;
    return vec4(three, max(1.0 - three.r - three.g - three.b, 0.0));
}
