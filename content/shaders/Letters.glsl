// Letters from pictures of distances, for what includes Interface: `uv` is a glyph's place on its page, `uv2.x` how many
// units of the text one of the page's pixels covers.

// How far from a letter's edge the atlas keeps distances, in its pixels: outwards and inwards.
#property vector _AtlasReach = 8 4

#fragment
// Units of the text from the edge of the letter, positive inside. A page is a square of which only the upper part is
// there, as far down as it is filled.
float FromEdge(highp sampler2D page) {
    vec2 size = vec2(textureSize(page, 0));
    vec2 place = vec2(uv.x, 1.0 - (1.0 - uv.y) * size.x / size.y);
    return (textureLod(page, place, 0.0).r * (_AtlasReach.x + _AtlasReach.y) - _AtlasReach.x) * uv2.x;
}

// Units of the text that a pixel of the screen covers.
float PixelSize() { return max(length(vec4(dFdx(ownPosition), dFdy(ownPosition))) * 0.7071, 1e-5); }
