// The steps of the paint box, worked out from a plain colour. Shades get deeper and cooler, never grey.
#fragment
const vec3 Ink = vec3(0.184, 0.180, 0.302);

vec3 ShadeOf(vec3 plain) { return mix(plain * mix(vec3(1.0), plain, 0.62), Ink, 0.17); }
vec3 LightOf(vec3 plain) { return mix(plain, vec3(1.0, 0.99, 0.94), 0.56); }

// Under a cast shadow, by how much of the light arrives. A dark surface needs more and darker ink to show it.
vec3 Shadowed(vec3 toned, float sunlit) {
    float brightness = max(toned.r, max(toned.g, toned.b));
    return mix(toned, Ink * brightness, mix(0.5, 0.28, brightness) * (1.0 - sunlit));
}

// 0 below the edge and 1 above, a pixel wide.
float Beyond(float edge, float value) { return clamp((value - edge) / max(fwidth(value), 1e-5) + 0.5, 0.0, 1.0); }

// `sun` is how much the surface faces the light, from -1 to 1.
vec3 Toned(vec3 plain, float sun, float shadeBelow, float lightAbove) {
    return mix(mix(ShadeOf(plain), plain, Beyond(shadeBelow, sun)), LightOf(plain), Beyond(lightAbove, sun));
}
