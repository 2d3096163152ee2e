// Stands in for a shader that can't be used.
#include Interface

#fragment
vec4 Paint() { return vec4(1.0, 0.0, 0.78, 1.0); }
