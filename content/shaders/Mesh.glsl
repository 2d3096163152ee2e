// What the shaders of meshes and lines share. A shader includes this file and defines
//
//     vec4 Paint()
//
// which gives the pixel's colour multiplied by its alpha. `Lit` and `Sunlit` help with it.
precision highp float;
precision highp int;

uniform float _Time;           // seconds; stands still with the game
uniform vec4 _CameraPosition;

#vertex
layout(location = 0) in vec3 vertexPosition;
layout(location = 1) in vec4 vertexColor;
layout(location = 2) in vec2 vertexUv;
layout(location = 5) in vec3 vertexNormal;
layout(location = 6) in vec4 vertexTangent;
uniform mat4 _ViewProjection;
uniform mat4 _ObjectToWorld;

out vec4 color;
out vec2 uv;
out vec3 worldPosition;
out vec3 worldNormal;
out vec4 worldTangent;  // w is 0 for meshes that have none

void main() {
    color = vertexColor;
    uv = vertexUv;
    worldPosition = (_ObjectToWorld * vec4(vertexPosition, 1.0)).xyz;
    // Normals stay upright on surfaces that are stretched.
    mat3 axes = mat3(_ObjectToWorld);
    worldNormal = mat3(cross(axes[1], axes[2]), cross(axes[2], axes[0]), cross(axes[0], axes[1])) * vertexNormal;
    worldTangent = vec4(axes * vertexTangent.xyz, vertexTangent.w);
    gl_Position = _ViewProjection * vec4(worldPosition, 1.0);
}

#fragment
uniform vec4 _TowardsLight;
uniform vec4 _Light;
uniform vec4 _Sky;
uniform vec4 _Equator;
uniform vec4 _Ground;
uniform vec4 _Veil;  // what the interface lays over the world, multiplied by its alpha

in vec4 color;
in vec2 uv;
in vec3 worldPosition;
in vec3 worldNormal;
in vec4 worldTangent;
out vec4 result;

vec4 Paint();

vec4 Multiplied(vec4 straight) { return vec4(straight.rgb * straight.a, straight.a); }

// How much of the scene's light reaches this pixel: 0 in a cast shadow, 1 outside.
#ifdef SHADOWED
uniform highp sampler2DShadow _ShadowMap;
uniform mat4 _ToShadowMap;
uniform float _ShadowTexel;  // its side in the world

float Sunlit() {
    vec3 above = worldPosition + normalize(gl_FrontFacing ? worldNormal : -worldNormal) * 2.0 * _ShadowTexel;
    vec3 place = (_ToShadowMap * vec4(above, 1.0)).xyz;
    float beyond = smoothstep(0.95, 1.0, max(abs(place.x), abs(place.y)));
    vec3 texel = vec3(1.0 / vec2(textureSize(_ShadowMap, 0)), 0.0);
    float sum = 0.0;
    for (float y = -1.0; y < 2.0; ++y)
        for (float x = -1.0; x < 2.0; ++x) sum += texture(_ShadowMap, place * 0.5 + 0.5 + vec3(x, y, 0.0) * texel);
    return max(sum / 9.0, beyond);
}
#else
float Sunlit() { return 1.0; }
#endif

// What the scene's light makes of a surface: matt at smoothness 0, with a small bright gloss at 1.
vec3 Lit(vec3 surface, float smoothness) {
    vec3 normal = normalize(gl_FrontFacing ? worldNormal : -worldNormal);
    vec3 around = mix(_Equator.rgb, normal.y > 0.0 ? _Sky.rgb : _Ground.rgb, abs(normal.y));
    float facing = max(dot(normal, _TowardsLight.xyz), 0.0);
    vec3 halfway = normalize(_TowardsLight.xyz + normalize(_CameraPosition.xyz - worldPosition));
    float gloss = pow(max(dot(normal, halfway), 0.0), exp2(2.0 + 8.0 * smoothness)) * smoothness * smoothness;
    vec3 light = _Light.rgb * Sunlit();
    return surface * (around + light * facing) + light * gloss * step(0.001, facing);
}

#ifdef CASTING
void main() {}
#else
void main() {
    result = Paint();
    if (_Veil.a > 0.0) result.rgb = min(result.rgb, vec3(1.0));  // no light shines through that the screen can't show
    result.rgb = result.rgb * (1.0 - _Veil.a) + _Veil.rgb * result.a;
}
#endif
