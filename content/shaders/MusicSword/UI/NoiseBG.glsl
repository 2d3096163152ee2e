// Broad flat bands that flow through one another, of the second colour and of its shade, which the first colour tints:
// side by side, any two colours would quarrel. `_NoiseW` moves to another pattern.
#include Interface
#property color _Color1 = 0.01 0.02 0.08 1
#property color _Color2 = 0.25 0.45 0.9 1
#property float _ColorBias = 0.5
#property float _DriftSpeed = 0.03
#property float _NoiseW = 0

#fragment
#include Noise

vec4 Paint() {
    // Between two patterns the noise is mixed, so that any step of W is smooth.
    float drift = _Time * _DriftSpeed;
    vec2 place = uv * vec2(2.2, 3.4) + drift * vec2(1.0, 0.6);
    float slice = floor(_NoiseW);
    vec2 here = place + slice * vec2(5.7, 3.1), next = here + vec2(5.7, 3.1);
    float bend = Noise(place * 0.6 - drift) * 1.5;
    float density = mix(Noise(here + bend), Noise(next + bend), smoothstep(0.0, 1.0, _NoiseW - slice));

    float share = clamp(density + _ColorBias - 0.5, 0.0, 1.0);
    float edge = max(fwidth(share) * 5.0, 1e-4);
    float steps = share * 5.0;
    float flat5 = (floor(steps) + smoothstep(1.0 - edge, 1.0, fract(steps))) / 5.0;
    vec3 shade = _Color2.rgb * 0.65 + _Color1.rgb * 0.25;
    return Multiplied(vec4(mix(shade, _Color2.rgb, mix(share, flat5, 0.7)) * color.rgb, color.a));
}
