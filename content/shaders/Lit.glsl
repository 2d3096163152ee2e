// A surface in the scene's light.
#include Mesh
#property texture _BaseMap = white
#property vector _BaseMapArea = 0 0 1 1
#property color _BaseColor = 1 1 1 1
#property float _Smoothness = 0.5
#property color _EmissionColor = 0 0 0 1

#fragment
vec4 Paint() {
    vec4 surface = texture(_BaseMap, mix(_BaseMapArea.xy, _BaseMapArea.zw, uv)) * Multiplied(_BaseColor * color);
    return vec4(Lit(surface.rgb, _Smoothness) + _EmissionColor.rgb * surface.a, surface.a);
}
