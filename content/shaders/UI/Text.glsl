// Text with outlines, glows and shadows. `uv2.y` is the layer that this quad paints:
//
//     0  the letters            in the vertex colour
//     1  outline and glow       behind them
//     2  the shadow             behind both; moved by the shader
//
// A text that has an outline, a glow or a shadow brings its quads once for each of these layers, backmost first, so
// that no letter's outline lies over its neighbour. Widths, radii and offsets are in the text's units; all together
// may reach as far out as the atlas keeps distances, a sixth of the size; wider outlines end there.
#define MOVES_VERTICES
#include Interface
#include Letters
#property texture _MainTex = black
#property color _OutlineColor = 1 1 1 1
#property float _OutlineWidth = 0
#property color _GlowColor = 1 1 1 1
#property float _GlowRadius = 0
#property color _ShadowColor = 0.184 0.180 0.302 0.3
#property vector _ShadowOffset = 2 -4
#property float _ShadowSoftness = 2

#vertex
vec3 Move(vec3 position) { return vertexUv2.y > 1.5 ? position + vec3(_ShadowOffset.xy, 0.0) : position; }

#fragment
vec4 Paint() {
    float inside = FromEdge(_MainTex), pixel = PixelSize();

    if (uv2.y < 0.5) return Multiplied(color) * clamp(inside / pixel + 0.5, 0.0, 1.0);

    float outlined = inside + min(_OutlineWidth, (_AtlasReach.x - 0.7) * uv2.x);
    if (uv2.y > 1.5) {
        float soft = max(_ShadowSoftness, pixel);
        return Multiplied(_ShadowColor) * smoothstep(-0.5, 0.5, outlined / soft) * color.a;
    }
    float line = _OutlineWidth > 0.0 ? clamp(outlined / pixel + 0.5, 0.0, 1.0) : 0.0;
    float glow = _GlowRadius > 0.0 ? smoothstep(0.0, 1.0, 1.0 + outlined / _GlowRadius) : 0.0;
    vec4 behind = Multiplied(_GlowColor) * glow;
    vec4 front = Multiplied(_OutlineColor) * line;
    return (front + behind * (1.0 - front.a)) * color.a;
}
