/*
 * Opens one face of a font file twice over the same bytes: FreeType reads the outlines, while
 * HarfBuzz maps characters to glyph numbers, shapes them and gives advances. The measuring and
 * tracing methods take such a glyph number, and measures come back as fractions of an em. InkOf
 * and Trace both go through Load, which overwrites the face's single glyph slot, so although they
 * are const, two threads must not call them on one face at once.
 */
#include "text/FontFace.h"

#include <stdexcept>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include <hb.h>

#include "text/DistanceField.h"

namespace engine {

FontFace::FontFace(std::shared_ptr<FT_LibraryRec_> library, std::shared_ptr<hb_blob_t> bytesOfFile, int index,
                   int weight, int id, std::string fontName)
    : freetype(std::move(library)),
      file(std::move(bytesOfFile)),
      fontName(std::move(fontName)),
      id(id),
      weight(weight) {
    unsigned length = 0;
    const char* bytes = hb_blob_get_data(file.get(), &length);
    // FreeType does not copy these bytes but reads from them for as long as the face is open,
    // which is why `file` is kept as a member.
    const bool opened = FT_New_Memory_Face(freetype.get(), reinterpret_cast<const FT_Byte*>(bytes),
                                           static_cast<FT_Long>(length), index, &outlines) == 0;
    if (!opened || !FT_IS_SCALABLE(outlines)) {
        // The destructor does not run after a constructor that throws, so the face has to be
        // closed here.
        if (opened) FT_Done_Face(outlines);
        throw std::runtime_error("holds no outline font number " + std::to_string(index));
    }
    unitsPerEm = outlines->units_per_EM;
    hb_face_t* face = hb_face_create(file.get(), static_cast<unsigned>(index));
    shaper = hb_font_create(face);
    hb_face_destroy(face);
    // HarfBuzz then answers in the font's own units: with 1000 units per em, an advance of 500
    // becomes 0.5 in WidthOf.
    hb_font_set_scale(shaper, unitsPerEm, unitsPerEm);
}

FontFace::~FontFace() {
    hb_font_destroy(shaper);
    FT_Done_Face(outlines);
}

std::uint32_t FontFace::GlyphFor(char32_t character) const {
    hb_codepoint_t glyph = 0;
    return hb_font_get_nominal_glyph(shaper, character, &glyph) ? glyph : 0;
}

std::uint32_t FontFace::GlyphAmong(bool chinese, char32_t character) const {
    hb_buffer_t* buffer = hb_buffer_create();
    hb_buffer_add(buffer, character, 0);
    hb_buffer_set_content_type(buffer, HB_BUFFER_CONTENT_TYPE_UNICODE);
    hb_buffer_set_direction(buffer, HB_DIRECTION_LTR);
    hb_buffer_set_script(buffer, chinese ? HB_SCRIPT_HAN : HB_SCRIPT_LATIN);
    // Cut fonts have no rules for languages, but each has this form.
    const hb_feature_t latinWidth{HB_TAG('p', 'w', 'i', 'd'), 1, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END};
    hb_shape(shaper, buffer, &latinWidth, chinese ? 0 : 1);
    // Shaping has replaced the character in this field by the glyph that the font's rules for the
    // script chose.
    const std::uint32_t glyph = hb_buffer_get_glyph_infos(buffer, nullptr)->codepoint;
    hb_buffer_destroy(buffer);
    return glyph;
}

float FontFace::WidthOf(std::uint32_t glyph) const {
    return static_cast<float>(hb_font_get_glyph_h_advance(shaper, glyph)) / unitsPerEm;
}

bool FontFace::Load(std::uint32_t glyph) const {
    return FT_Load_Glyph(outlines, glyph, FT_LOAD_NO_SCALE) == 0 && outlines->glyph->format == FT_GLYPH_FORMAT_OUTLINE;
}

FontFace::Box FontFace::InkOf(std::uint32_t glyph) const {
    if (!Load(glyph) || outlines->glyph->outline.n_points == 0) return {};
    FT_BBox box;
    // This box encloses the curves' control points too, so it may be larger than the ink but does
    // not cut it.
    FT_Outline_Get_CBox(&outlines->glyph->outline, &box);
    const float scale = 1.f / unitsPerEm;
    return {{box.xMin * scale, box.yMin * scale}, {box.xMax * scale, box.yMax * scale}};
}

void FontFace::Trace(std::uint32_t glyph, float size, glm::vec2 origin, DistanceField& field) const {
    if (!Load(glyph)) return;
    struct Pencil {
        DistanceField& field;
        glm::vec2 origin;
        float scale;
        // At 48 pixels per em and 1000 units per em, a point at x = 500 lands 24 pixels right of
        // the origin.
        glm::vec2 operator()(const FT_Vector* point) const { return origin + scale * glm::vec2(point->x, point->y); }
    } pencil{field, origin, size / unitsPerEm};
    // Each step returns 0 because FT_Outline_Decompose stops at any other value.
    static constexpr FT_Outline_Funcs Steps = {
        [](const FT_Vector* to, void* user) {
            auto& at = *static_cast<Pencil*>(user);
            return at.field.MoveTo(at(to)), 0;
        },
        [](const FT_Vector* to, void* user) {
            auto& at = *static_cast<Pencil*>(user);
            return at.field.LineTo(at(to)), 0;
        },
        [](const FT_Vector* control, const FT_Vector* to, void* user) {
            auto& at = *static_cast<Pencil*>(user);
            return at.field.QuadraticTo(at(control), at(to)), 0;
        },
        [](const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* user) {
            auto& at = *static_cast<Pencil*>(user);
            return at.field.CubicTo(at(control1), at(control2), at(to)), 0;
        },
        0,
        0};
    FT_Outline_Decompose(&outlines->glyph->outline, &Steps, &pencil);
}

}  // namespace engine
