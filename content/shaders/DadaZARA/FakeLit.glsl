// A braided cord, lit from the upper left of the screen whatever lights the scene has: plain on top, a dark band along
// the lower right, a light line along the upper left, and the bands of the braid. Handles and boards, which have no
// tangents, get the light alone.
#include Mesh
#property texture _BaseMap = white
#property color _BaseColor = 1 1 1 1
#property float _Smoothness = 0.45
#property float _LengthTiling = 0.5
#property color _EmissionColor = 0 0 0 1
#property float _BraidLength = 0.052

#fragment
const vec3 Ink = vec3(0.184, 0.180, 0.302);

vec4 Paint() {
    vec4 surface = texture(_BaseMap, vec2(uv.x, uv.y * _LengthTiling)) * Multiplied(_BaseColor * color);
    vec3 normal = normalize(gl_FrontFacing ? worldNormal : -worldNormal);
    float sun = dot(normal, normalize(vec3(-0.55, 0.62, 0.55)));
    float edge = max(fwidth(sun), 0.02);

    vec3 shade = mix(surface.rgb, Ink * surface.a, 0.34);
    vec3 light = mix(surface.rgb, vec3(surface.a), 0.45 + 0.3 * _Smoothness);
    vec3 toned = mix(shade, surface.rgb, smoothstep(0.12 - edge, 0.12 + edge, sun));
    toned = mix(toned, light, smoothstep(0.93 - edge, 0.93 + edge, sun) * step(0.2, _Smoothness));

    float turn = uv.y / _BraidLength;  // `uv.y` is the length of the cord so far
    float blur = max(fwidth(turn), 0.02);
    float band = (1.0 - smoothstep(0.11 - blur, 0.11 + blur, abs(fract(turn) - 0.5))) * worldTangent.w;
    toned = mix(toned, shade, 0.5 * band * (1.0 - smoothstep(0.4, 1.0, blur)));
    return vec4(toned + _EmissionColor.rgb * surface.a, surface.a);
}
