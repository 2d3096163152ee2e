// A surface in its own colour, whatever the light.
#include Mesh
#property texture _BaseMap = white
#property vector _BaseMapArea = 0 0 1 1
#property color _BaseColor = 1 1 1 1

#fragment
vec4 Paint() { return texture(_BaseMap, mix(_BaseMapArea.xy, _BaseMapArea.zw, uv)) * Multiplied(_BaseColor * color); }
