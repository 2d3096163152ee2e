// Ropes in one flat colour, for devices that refuse the better shader.
#include Mesh
#property color _BaseColor = 1 1 1 1

#fragment
vec4 Paint() { return Multiplied(_BaseColor * color); }
