// Pictures, plain colours and plain texts, so that neighbours of all three are one draw call. `uv2.x` tells them apart:
//
//     0    a picture: the item's at `uv`
//     < 0  the colour alone
//     > 0  letters: `_Glyphs` at `uv`, as in UI/Text
#include Interface
#include Letters
#property texture _MainTex = white
#property texture _MainTex1 = white
#property texture _MainTex2 = white
#property texture _Glyphs = black

#fragment
vec4 Picture() {
    switch (picture) {
        case 0: return texture(_MainTex, uv);
        case 1: return texture(_MainTex1, uv);
        default: return texture(_MainTex2, uv);
    }
}

vec4 Paint() {
    if (uv2.x == 0.0) return Picture() * Multiplied(color);
    if (uv2.x < 0.0) return Multiplied(color);
    return Multiplied(color) * clamp(FromEdge(_Glyphs) / PixelSize() + 0.5, 0.0, 1.0);
}
