// A surface in the three tones of the look: light towards the scene's light, plain, and shade away from it.
#include Mesh
#include Tones
#property color _BaseColor = 1 1 1 1

#fragment
vec4 Paint() {
    vec4 surface = _BaseColor * color;
    float sun = dot(normalize(gl_FrontFacing ? worldNormal : -worldNormal), _TowardsLight.xyz);
    return Multiplied(vec4(mix(ShadeOf(surface.rgb), Toned(surface.rgb, sun, 0.25, 0.93), Sunlit()), surface.a));
}
