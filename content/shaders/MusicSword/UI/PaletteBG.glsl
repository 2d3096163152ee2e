// A slanting gradient of three colours with five large discs of light that wander. All of them are light that falls on a
// grape stage, and is added to it: mixed with it, green and orange would turn to mud.
#include Interface
#property color _GradColor0 = 0.059 0.047 0.161 1
#property color _GradColor1 = 0.188 0.169 0.388 1
#property color _GradColor2 = 0.141 0.141 0.243 1
#property color _OrbColor0 = 0.024 0.839 0.627 1
#property color _OrbColor1 = 0.067 0.541 0.698 1
#property color _OrbColor2 = 0.012 0.325 0.643 1
#property color _OrbColor3 = 0.027 0.231 0.298 1
#property color _OrbColor4 = 1 0.82 0.4 1
#property float _OrbMasterOpacity = 0.5
#property float _GradOpacity = 0.6

#fragment
const vec3 Stage = vec3(0.2, 0.15, 0.36);

vec3 WithOrb(vec3 below, vec3 orb, vec2 place, float number) {
    float turn = number * 2.513 + _Time * 0.08;  // each two fifths of a round from the last
    vec2 middle = vec2(0.5 + 0.45 * sin(turn), 0.8 + 0.62 * cos(turn) + 0.05 * sin(_Time * 0.3 + number));
    float radius = 0.3 - 0.035 * number;
    float near = 1.0 - smoothstep(radius * 0.85, radius * 1.15, distance(place, middle));
    return below + (1.0 - below) * orb * near * _OrbMasterOpacity * 0.7;
}

vec4 Paint() {
    vec2 place = vec2(uv.x, uv.y * 1.6);  // of a tall screen
    float along = clamp(uv.y * 0.85 + uv.x * 0.15, 0.0, 1.0);
    vec3 gradient = along < 0.5 ? mix(_GradColor0.rgb, _GradColor1.rgb, along * 2.0)
                                : mix(_GradColor1.rgb, _GradColor2.rgb, along * 2.0 - 1.0);
    vec3 sky = Stage + (1.0 - Stage) * gradient * _GradOpacity;
    sky = WithOrb(sky, _OrbColor0.rgb, place, 0.0);
    sky = WithOrb(sky, _OrbColor1.rgb, place, 1.0);
    sky = WithOrb(sky, _OrbColor2.rgb, place, 2.0);
    sky = WithOrb(sky, _OrbColor3.rgb, place, 3.0);
    sky = WithOrb(sky, _OrbColor4.rgb, place, 4.0);
    return Multiplied(vec4(sky * color.rgb, color.a));
}
