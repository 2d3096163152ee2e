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

// Of the four layers, blended over some samples so that a painted edge shows no stairs.
vec4 LayerWeights() {
    vec2 middle = InMap(_Weights), reach = vec2(1.1, 0.45) / vec2(textureSize(_Weights, 0));
    vec2 across = vec2(-reach.y, reach.x);
    vec3 three = 0.25 * (texture(_Weights, middle + reach) + texture(_Weights, middle - reach) +
                         texture(_Weights, middle + across) + texture(_Weights, middle - across)).rgb;
    return vec4(three, max(1.0 - three.r - three.g - three.b, 0.0));
}
