// Text from distance fields. `uv` is a glyph's place in the atlas; `uv2.x` says how many units of the text one atlas
// pixel covers, `uv2.y` which layer this quad paints:
//
//     0  the letters            in the vertex colour
//     1  outline and glow       behind them
//     2  the shadow             behind both; moved by the shader
//
// A text that has an outline, a glow or a shadow brings its quads once for each of these layers, backmost first, so
// that no letter's outline lies over its neighbour. Widths, radii and offsets are in the text's units.
#define MOVES_VERTICES
#include Interface
#property texture _MainTex = black
#property vector _Reach = 8 4
#property float _Boldness = 0
#property color _OutlineColor = 1 1 1 1
#property float _OutlineWidth = 0
#property color _GlowColor = 1 1 1 0
#property float _GlowRadius = 0
#property color _ShadowColor = 0.184 0.180 0.302 0.3
#property vector _ShadowOffset = 0 -4
#property float _ShadowSoftness = 4

// _Reach: a texel is 0 at x pixels outside of the edge and 1 at y pixels inside.
// _Boldness: grows the letters by so much on each side.

#vertex
vec3 Move(vec3 position) { return vertexUv2.y > 1.5 ? position + vec3(_ShadowOffset.xy, 0.0) : position; }

#fragment
vec4 Paint() {
    // All distances are in atlas pixels, positive inside the letter.
    float perUnit = 1.0 / max(uv2.x, 1e-6);
    vec2 texels = fwidth(uv) * vec2(textureSize(_MainTex, 0));
    float soft = max(max(texels.x, texels.y), 1e-4);  // one screen pixel
    float inside = texture(_MainTex, uv).r * (_Reach.x + _Reach.y) - _Reach.x + _Boldness * perUnit;

    if (uv2.y < 0.5) return Multiplied(color) * clamp(inside / soft + 0.5, 0.0, 1.0);

    float outline = _OutlineWidth * perUnit;
    if (uv2.y < 1.5) {
        vec4 line = Multiplied(_OutlineColor) * clamp((inside + outline) / soft + 0.5, 0.0, 1.0);
        if (_OutlineWidth <= 0.0) line = vec4(0.0);
        float glow = smoothstep(0.0, 1.0, 1.0 + (inside + outline) / max(_GlowRadius * perUnit, soft));
        return (line + Multiplied(_GlowColor) * glow * (1.0 - line.a)) * color.a;
    }
    float blur = max(_ShadowSoftness * perUnit, soft);
    return Multiplied(_ShadowColor) * smoothstep(-0.5, 0.5, (inside + outline) / blur) * color.a;
}
