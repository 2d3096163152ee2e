// Toon, but what comes close to the camera thins out: the camera passes through trees and still sees the ball.
#include Mesh
#include Tones

#fragment
vec4 Paint() {
    float sun = dot(normalize(worldNormal), _TowardsLight.xyz);
    vec3 toned = Toned(color.rgb, sun, 0.25, 0.93);
    float solid = smoothstep(5.5, 7.5, distance(worldPosition.xz, _CameraPosition.xz));
    if (solid <= fract(dot(floor(gl_FragCoord.xy), vec2(0.7549, 0.5698))) * 0.999) discard;
    return vec4(toned, 1.0);
}
