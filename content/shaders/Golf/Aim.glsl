// The preview of a shot, in dashes that wander towards its end: their spacing shows the arc from straight behind.
#include Mesh
#property float _Dashes = 44

#fragment
vec4 Paint() {
    vec2 inDash = vec2(fract(sqrt(uv.x) * _Dashes - _Time * 1.2), uv.y) - 0.5;
    vec2 beyond = max(abs(inDash) - vec2(0.2, 0.0), 0.0) / vec2(0.1, 0.5);
    float end = smoothstep(0.25, 0.5, uv.x);  // from its highest point on it is seen along its length, and would splinter
    return Multiplied(color) * (1.0 - smoothstep(0.8, 1.0, length(beyond))) * (1.0 - end);
}
