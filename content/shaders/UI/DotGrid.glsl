// A field of tiles with a dot on each, one for each cell of a board. It appears dot by dot, ripples, pulses along a path,
// and is swept away from the middle outwards. Times are seconds since an animation began; a negative one is not playing.
// Cells count from the lower left.
#include Interface
#property vector _GridSize = 32 32
#property float _DotRadius = 0.12
#property float _DotEdgeSoftness = 0.03
#property color _DotColor = 1 1 1 1
#property color _PulseColor = 1 1 1 1
#property color _TileColor = 0 0 0 0
#property float _GlowIntensity = 0.15

#property float _GlobalTime = -1
#property float _GlobalDuration = 2.5
#property float _GlobalSpreadFactor = 0.6
#property float _GlobalNoiseWeight = 0.4

#property float _GlobalOutroTime = -1
#property float _GlobalOutroDuration = 1
#property float _GlobalOutroWaveSpeed = 0.08
#property float _GlobalOutroBounceScale = 0.4
#property float _GlobalOutroPulseIntensity = 1

#property float _LocalTime = -1
#property vector _LocalCenter = 0 0
#property float _LocalDuration = 1
#property float _LocalWaveSpeed = 0.08
#property float _LocalEffectRadius = 10
#property float _LocalBounceScale = 0.4
#property float _LocalPulseIntensity = 1

#property float _TrailNow = 0
#property float _TrailPulseCount = 0
#property float _TrailPulseDuration = 0.45
#property float _TrailPulseScale = 0.5
#property float _TrailPulseIntensity = 1.2
#property vector _TrailPulseCells[48]
#property float _TrailPulseStartTimes[48]

#fragment
#include Noise

// Up and down again while `progress` runs from 0 to 1.
float Bump(float progress) { return progress > 0.0 && progress < 1.0 ? sin(progress * 3.14159) : 0.0; }

vec4 Paint() {
    vec2 grid = max(_GridSize.xy, vec2(1.0));
    vec2 place = uv * grid;
    vec2 cell = min(floor(place), grid - 1.0);
    float fromMiddle = length(cell + 0.5 - grid * 0.5);

    float scale = 1.0, light = 0.0, opacity = 1.0;
    if (_GlobalTime >= 0.0) {
        float outwards = fromMiddle / max(length(grid * 0.5), 0.5);
        float turn = mix(outwards, Hash(cell), _GlobalNoiseWeight);
        float progress = clamp(_GlobalTime / _GlobalDuration - turn * _GlobalSpreadFactor * 0.5, 0.0, 1.0);
        float late = 1.0 - progress;
        scale = 1.0 - late * late * late * (1.0 - 2.2 * progress);  // a little too large before it settles
        opacity = min(progress * 4.0, 1.0);
    }
    if (_GlobalOutroTime >= 0.0) {
        float progress = clamp((_GlobalOutroTime - fromMiddle * _GlobalOutroWaveSpeed) / _GlobalOutroDuration, 0.0, 1.0);
        float pulse = Bump(progress * 2.0);
        scale *= (1.0 + pulse * _GlobalOutroBounceScale) * (1.0 - smoothstep(0.4, 1.0, progress));
        light += pulse * _GlobalOutroPulseIntensity;
    }
    if (_LocalTime >= 0.0) {
        float away = distance(cell + 0.5, _LocalCenter.xy);
        float pulse = Bump((_LocalTime - away * _LocalWaveSpeed) / _LocalDuration);
        pulse *= clamp(1.0 - away / max(_LocalEffectRadius, 0.01), 0.0, 1.0);
        scale *= 1.0 + pulse * _LocalBounceScale;
        light += pulse * _LocalPulseIntensity;
    }
    int pulses = min(int(_TrailPulseCount), 48);
    for (int at = 0; at < pulses; ++at) {
        if (_TrailPulseCells[at].xy != cell) continue;
        float pulse = Bump((_TrailNow - _TrailPulseStartTimes[at]) / _TrailPulseDuration);
        scale *= 1.0 + pulse * _TrailPulseScale;
        light += pulse * _TrailPulseIntensity;
    }

    float away = length(place - cell - 0.5);
    float soft = max(_DotEdgeSoftness, fwidth(place.x));
    float radius = _DotRadius * scale;
    float disc = scale > 0.01 ? 1.0 - smoothstep(radius - soft * 0.5, radius + soft * 0.5, away) : 0.0;
    float halo = scale > 0.01 ? _GlowIntensity * (1.0 + 2.0 * light) * exp(-3.0 * away / max(radius * 2.0, 0.01)) : 0.0;
    halo *= 1.0 - smoothstep(0.35, 0.5, away);  // stays in its cell
    vec3 shade = mix(_DotColor.rgb, _PulseColor.rgb, min(light * 0.4, 0.8));
    float cover = max(disc, halo) * opacity * _DotColor.a;
    vec4 seen = Multiplied(vec4(shade * color.rgb, color.a)) * cover;

    const float HalfTile = 0.47, Corner = 0.14;
    vec2 beyond = abs(place - cell - 0.5) - HalfTile * min(scale, 1.0) + Corner;
    float outside = length(max(beyond, 0.0)) - Corner;
    float tile = clamp(0.5 - outside / fwidth(place.x), 0.0, 1.0) * step(0.01, scale) * opacity;
    return seen + Multiplied(vec4(_TileColor.rgb, _TileColor.a * color.a)) * tile * (1.0 - cover);
}
