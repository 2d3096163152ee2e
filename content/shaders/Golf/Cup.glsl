// The inside of the cup. uv.y counts its bands: the cut turf, the wall, the floor.
#include Mesh
#property color _Turf = 1 1 1 1
#property color _Wall = 1 1 1 1
#property color _Floor = 1 1 1 1

#fragment
vec4 Paint() { return uv.y < 0.5 ? _Turf : uv.y < 1.5 ? mix(_Floor, _Wall, 0.12) : _Floor; }
