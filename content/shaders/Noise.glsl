// Soft noise for smoke and skies, the same on every GPU.
float Hash(vec2 cell) {
    vec3 mixed = fract(vec3(cell.xyx) * 0.1031);
    mixed += dot(mixed, mixed.yzx + 33.33);
    return fract((mixed.x + mixed.y) * mixed.z);
}

// From 0 to 1, one bump a unit.
float Noise(vec2 place) {
    vec2 cell = floor(place), within = fract(place);
    vec2 ease = within * within * (3.0 - 2.0 * within);
    float low = mix(Hash(cell), Hash(cell + vec2(1.0, 0.0)), ease.x);
    float high = mix(Hash(cell + vec2(0.0, 1.0)), Hash(cell + vec2(1.0, 1.0)), ease.x);
    return mix(low, high, ease.y);
}
