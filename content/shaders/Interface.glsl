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

out vec4 color;          // straight alpha, with the item's tint
out vec2 uv;
out vec2 uv2;
out vec2 ownPosition;    // in the item's space
out vec3 worldPosition;  // in the list's space, after all movement
out float groupAlpha;
out vec2 clipPosition;
flat out int picture;  // which of the textures _MainTex, _MainTex1 … is the item's

#ifdef MOVES_VERTICES
vec3 Move(vec3 position);
#endif

vec4 Row(uint slot, int row) {
    return texelFetch(_Placements, ivec2(int(slot & 255u) * 4 + row, int(slot >> 8u)), 0);
}

void main() {
    vec4 about = Row(vertexSlot, 3);  // alpha, clip, tint, picture
    uint tint = uint(about.z);
    color = vertexColor * vec4(vec3(tint >> 16u, tint >> 8u & 255u, tint & 255u) / 255.0, 1.0);
    uv = vertexUv;
    uv2 = vertexUv2;
    groupAlpha = about.x;
    picture = int(about.w);

    vec3 own = vertexPosition;
#ifdef MOVES_VERTICES
    own = Move(own);
#endif
    ownPosition = own.xy;
    vec4 position = vec4(own, 1.0);
    position = vec4(dot(Row(vertexSlot, 0), position), dot(Row(vertexSlot, 1), position),
                    dot(Row(vertexSlot, 2), position), 1.0);
    worldPosition = position.xyz;

    uint clip = uint(about.y);
    clipPosition = vec2(dot(Row(clip, 0), position), dot(Row(clip, 1), position));
    gl_Position = groupAlpha > 0.0 ? _ViewProjection * position : vec4(2.0, 2.0, 2.0, 1.0);
}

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

void main() {
    result = Paint() * (groupAlpha * Inside());
#ifdef MASK
    // The shape ends where half is covered. With several samples a pixel its edge is as smooth as a mesh's.
    result.a = clamp((result.a - 0.5) / max(fwidth(result.a), 1e-4) + 0.5, 0.0, 1.0);
    if (result.a < _LeastCover) discard;
#endif
}
