// The soft shadow of ropes on the board; how dark it is at each place is in the vertices' alpha.
#include Mesh
#property color _Color = 0.184 0.180 0.302 1
#property float _Opacity = 1

#fragment
vec4 Paint() { return Multiplied(vec4(_Color.rgb, _Color.a * color.a * _Opacity)); }
