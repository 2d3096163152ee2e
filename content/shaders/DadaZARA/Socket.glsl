// A socket's ring: in its own colours, and under the same shadows as the planks around it.
#include Mesh
#include Tones

#fragment
vec4 Paint() { return Multiplied(vec4(Shadowed(color.rgb, Sunlit()), color.a)); }
