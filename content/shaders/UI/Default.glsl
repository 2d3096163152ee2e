// Pictures: the texture times the vertex colour.
#include Interface
#property texture _MainTex = white

#fragment
vec4 Paint() { return texture(_MainTex, uv) * Multiplied(color); }
