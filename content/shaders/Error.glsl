// Stands in for a mesh's shader that can't be used.
#include Mesh

#fragment
vec4 Paint() { return vec4(1.0, 0.0, 0.78, 1.0); }
