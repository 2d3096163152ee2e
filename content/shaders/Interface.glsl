// What every shader of the interface shares. A shader includes this file and defines
//
//     vec4 Paint()
//
// which gives the pixel's colour multiplied by its alpha; texels come that way already. Placement, group alpha, clips
// and masks are done here, so no shader can forget them. Paint may use the varyings below, and `_Time`.
//
// With `#define MOVES_VERTICES` before the include it also defines, for the vertex stage,
//
//     vec3 Move(vec3 position)
//
// Attributes and placements are laid out as in DrawData.h.
precision highp float;
precision highp int;

uniform float _Time;  // seconds; stands still with the game

#vertex
layout(location = 0) in vec3 vertexPosition;
layout(location = 1) in vec4 vertexColor;
layout(location = 2) in vec2 vertexUv;
layout(location = 3) in vec2 vertexUv2;
layout(location = 4) in uint vertexSlot;
uniform mat4 _ViewProjection;
uniform highp sampler2D _Placements;
uniform mat4 _Veils;  // for each its slot and the layer that it begins
uniform vec4 _Veil;   // what lies over the whole list, multiplied by its alpha

out vec4 color;          // straight alpha, with the item's tint
out vec2 uv;
out vec2 uv2;
out vec2 ownPosition;    // in the item's space
out vec3 worldPosition;  // in the list's space, after all movement
out float groupAlpha;
out vec2 clipPosition;
flat out int picture;  // which of the textures _MainTex, _MainTex1 … is the item's
flat out vec4 veil;    // what lies over the item, multiplied by its alpha

#ifdef MOVES_VERTICES
vec3 Move(vec3 position);
#endif

vec4 Row(uint slot, int row) {
    return texelFetch(_Placements, ivec2(int(slot & 255u) * 4 + row, int(slot >> 8u)), 0);
}

vec4 Placed(vec3 own) {
    vec4 position = vec4(own, 1.0);
    return vec4(dot(Row(vertexSlot, 0), position), dot(Row(vertexSlot, 1), position), dot(Row(vertexSlot, 2), position),
                1.0);
}

vec3 Tint(vec4 about) {
    uint tint = uint(about.z);
    return vec3(tint >> 16u, tint >> 8u & 255u, tint & 255u) / 255.0;
}

vec4 VeilsOver(float layer) {
    vec4 all = vec4(0.0);
    for (int at = 0; at < 4; ++at) {
        if (layer >= _Veils[at].y) continue;
        vec4 about = Row(uint(_Veils[at].x), 3);
        all = all * (1.0 - about.x) + vec4(Tint(about), 1.0) * about.x;
    }
    return all * (1.0 - _Veil.a) + _Veil;
}

// The order of drawing as a depth, in place of the point's own.
vec4 InLayer(float layer, vec4 point) { return vec4(point.xy, -layer / 4096.0 * point.w, point.w); }
const vec4 Nowhere = vec4(2.0, 2.0, 2.0, 1.0);

#ifdef CASTING
// A corner of an item's solid part. What a clip cuts off hides nothing, nor does the pixel that it cuts through.
void main() {
    vec4 about = Row(vertexSlot, 3);  // alpha, clip
    vec4 position = Placed(vertexPosition);
    uint clip = uint(about.y);
    bool hides = about.x >= 1.0;
    if (clip != 0u) {
        vec4 across = Row(clip, 0), up = Row(clip, 1);
        vec2 scale = vec2(across.x, up.y), middle = -vec2(across.w, up.w) / scale;
        vec2 reach = max(1.0 / abs(scale) - 1.0, 0.0);
        bool upright = across.yz == vec2(0.0) && up.xz == vec2(0.0) && Row(vertexSlot, 0).y == 0.0 &&
                       Row(vertexSlot, 1).x == 0.0 && Row(vertexSlot, 2).xy == vec2(0.0);
        hides = hides && upright && scale.x != 0.0 && scale.y != 0.0;
        position.xy = clamp(position.xy, middle - reach, middle + reach);
    }
    gl_Position = hides ? InLayer(vertexUv.x - 0.5, _ViewProjection * position) : Nowhere;
}
#else
void main() {
    vec4 about = Row(vertexSlot, 3);  // alpha, clip, tint, picture and layer
    float layer = float(int(about.w) >> 3);
    color = vertexColor * vec4(Tint(about), 1.0);
    veil = VeilsOver(layer);
    uv = vertexUv;
    uv2 = vertexUv2;
    groupAlpha = about.x;
    picture = int(about.w) & 7;

    vec3 own = vertexPosition;
#ifdef MOVES_VERTICES
    own = Move(own);
#endif
    ownPosition = own.xy;
    vec4 position = Placed(own);
    worldPosition = position.xyz;

    uint clip = uint(about.y);
    clipPosition = vec2(dot(Row(clip, 0), position), dot(Row(clip, 1), position));
    gl_Position = groupAlpha > 0.0 ? InLayer(layer, _ViewProjection * position) : Nowhere;
}
#endif

#fragment
uniform float _LeastCover;

in vec4 color;
in vec2 uv;
in vec2 uv2;
in vec2 ownPosition;
in vec3 worldPosition;
in float groupAlpha;
in vec2 clipPosition;
flat in int picture;
flat in vec4 veil;
out vec4 result;

vec4 Paint();

// A straight colour as Paint gives it.
vec4 Multiplied(vec4 straight) { return vec4(straight.rgb * straight.a, straight.a); }

// How much of this pixel lies inside the clip.
float Inside() {
    vec2 pixels = (1.0 - abs(clipPosition)) / max(fwidth(clipPosition), 1e-7);
    vec2 share = clamp(pixels + 0.5, 0.0, 1.0);
    return share.x * share.y;
}

#ifdef CASTING
void main() {}
#else
void main() {
    result = Paint() * (groupAlpha * Inside());
    result.rgb = result.rgb * (1.0 - veil.a) + veil.rgb * result.a;
#ifdef MASK
    // The shape ends where half is covered. With several samples a pixel its edge is as smooth as a mesh's.
    result.a = clamp((result.a - 0.5) / max(fwidth(result.a), 1e-4) + 0.5, 0.0, 1.0);
    if (result.a < _LeastCover) discard;
#endif
}
#endif
