// A surface in its own colour, whatever the light.
#include Mesh
#property texture _BaseMap = white
#property color _BaseColor = 1 1 1 1

#fragment
vec4 Paint() { return texture(_BaseMap, uv) * Multiplied(_BaseColor * color); }
