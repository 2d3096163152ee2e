/*
 * Makes GL objects from the engine's textures, render targets, shaders and buffers when they are
 * used, and keeps a memory of GL's state so that unchanged values aren't sent again. A name that
 * reads 0 in the current life is made anew, so after a lost context Restart needs only a fresh
 * life and cleared bindings. For a draw, Use chooses the program and sends globals, textures and
 * values, while Apply sets blending, depth and stencil. The remembered state must agree with GL's,
 * so a GL call that changes it has to update the memory as well.
 */
#include "graphics/gpu/Gpu.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <cstring>

#include "core/Log.h"
#include "graphics/Material.h"
#include "graphics/Texture.h"

namespace engine {
namespace {

struct GlobalUniform {
    const char* name;
    int floats;
};
// Indexed by the value of Global, so the rows must stand in the order of that enum. The count of
// floats decides which call SendGlobals makes: 16 goes out as a matrix, so shaders see the four
// veils as a mat4 too.
constexpr GlobalUniform GlobalUniforms[GlobalCount] = {
    {"_Time", 1},           {"_LeastCover", 1},     {"_ViewProjection", 16}, {"_Veils", 16},     {"_Veil", 4},
    {"_ObjectToWorld", 16}, {"_CameraPosition", 4}, {"_TowardsLight", 4},    {"_Light", 4},      {"_Sky", 4},
    {"_Equator", 4},        {"_Ground", 4},         {"_ToShadowMap", 16},    {"_ShadowTexel", 1}};

void Delete(ContextLife::Kind kind, unsigned name) {
    switch (kind) {
        case ContextLife::Kind::Texture:
            return glDeleteTextures(1, &name);
        case ContextLife::Kind::Buffer:
            return glDeleteBuffers(1, &name);
        case ContextLife::Kind::VertexArray:
            return glDeleteVertexArrays(1, &name);
        case ContextLife::Kind::Framebuffer:
            return glDeleteFramebuffers(1, &name);
        case ContextLife::Kind::Renderbuffer:
            return glDeleteRenderbuffers(1, &name);
        case ContextLife::Kind::Program:
            return glDeleteProgram(name);
    }
}

// Without the extension a float texture can't be drawn into, so a wide range falls back to 8 bits
// a channel.
GLenum ColorFormat(const Texture::Options& options) {
    const bool floats = options.wideRange && epoxy_has_gl_extension("GL_EXT_color_buffer_float");
    return floats ? GL_RGBA16F : GL_RGBA8;
}

// Empty if it worked, else the compiler's words.
std::string CompileStage(GLenum stage, const std::string& source, Variant variant, unsigned into) {
    // Indexed by Variant, so the order must match that enum. The version has to be the first line
    // that the compiler reads, which is why the sources come without one.
    constexpr const char* Defines[] = {"", "#define MASK\n", "#define CASTING\n", "#define SHADOWED\n"};
    const unsigned shader = glCreateShader(stage);
    const char* parts[] = {"#version 300 es\n", Defines[static_cast<size_t>(variant)], source.c_str()};
    glShaderSource(shader, 3, parts, nullptr);
    glCompileShader(shader);
    int compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    char words[2048] = "";
    if (!compiled) glGetShaderInfoLog(shader, sizeof words, nullptr, words);
    glAttachShader(into, shader);
    glDeleteShader(shader);  // goes with the program
    return compiled ? "" : words[0] ? words : "the compiler gives no reason";
}

}  // namespace

Gpu::Gpu(ShaderLibrary& shaders, bool packedPictures)
    : shaders(shaders),
      packedPictures(packedPictures),
      white(Texture::Solid({})),
      black(Texture::Solid({0, 0, 0, 255})),
      clear(Texture::Solid({0, 0, 0, 0})) {
    Restart();
}

// Needs the new context to be current. The fresh life makes all earlier names read as 0, and what
// the old context had bound is forgotten, or the first bindings in the new one would be skipped as
// already done.
void Gpu::Restart() {
    life = std::make_shared<ContextLife>();
    program = vertexArray = 0;
    boundTextures.fill(0);
    activeUnit = -1;
    stateKnown = false;
    Texture::gpuReadsPacked = packedPictures && epoxy_has_gl_extension("GL_KHR_texture_compression_astc_ldr");
    // Rows lie in memory without padding. A one-channel picture 5 pixels wide has 5 bytes a row,
    // where GL's default alignment of 4 would step by 8.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glFrontFace(GL_CW);
    // What shaders see of values that a mesh doesn't have.
    glVertexAttrib4f(Color, 1, 1, 1, 1);
    glVertexAttrib4f(Normal, 0, 1, 0, 0);
    glVertexAttrib4f(Tangent, 1, 0, 0, 0);
}

// Takes only what was discarded in the current life. Names from an earlier one wait in that life's
// own list and are never deleted here, where the same number may belong to a new object.
void Gpu::DeleteDiscarded() {
    life->TakeDiscarded(discarded);
    for (const auto& [kind, name] : discarded) {
        Delete(kind, name);
        // GL gives names out again, so a remembered one must not match its successor.
        if (kind == ContextLife::Kind::Program && program == name) program = 0;
        if (kind == ContextLife::Kind::VertexArray && vertexArray == name) vertexArray = 0;
        if (kind == ContextLife::Kind::Texture) std::ranges::replace(boundTextures, name, 0u);
    }
}

void Gpu::GiveBackGone() {
    // The search runs only after a picture from a file was uploaded, as only then can their sum
    // have grown.
    if (std::exchange(hasNewPictures, false)) {
        const auto pixelsOf = [](const Texture& texture) { return size_t(texture.size.x) * texture.size.y; };
        std::vector<std::shared_ptr<Texture>> gone;
        size_t pixels = 0;
        // Besides filtering, this adds up the pictures that weren't used in this frame. Entries
        // leave the list if the texture is destroyed, has no name in this life or has no file;
        // Upload enters a texture again when it makes it anew.
        std::erase_if(fromFiles, [&](const std::weak_ptr<Texture>& known) {
            const auto texture = known.lock();
            if (!texture || !texture->gpuTexture.In(life) || texture->file.empty()) return true;
            if (texture->lastFrame == frame) return false;
            pixels += pixelsOf(*texture);
            gone.push_back(texture);
            return false;
        });
        std::ranges::sort(gone, {}, &Texture::lastFrame);
        // The longest unused go first, until the rest fits. With three of half the limit each, the
        // sum is 1.5 times the limit; one goes, and the remaining two just fit. Assigning an empty
        // GpuName swaps the old name into the temporary, whose end discards it for the next
        // DeleteDiscarded.
        for (auto texture = gone.begin(); texture != gone.end() && pixels > PixelsForGone; ++texture) {
            pixels -= pixelsOf(**texture);
            (*texture)->gpuTexture = GpuName();
            (*texture)->gaveBack = true;
        }
    }
    ++frame;
}

void Gpu::CountUpload(size_t bytes) {
    ++statistics.uploads;
    statistics.uploadedBytes += bytes;
}

// --- Textures

void Gpu::BindTexture(int unit, unsigned name) {
    // For drawing: if the unit already holds the texture, nothing is called, and another unit may
    // stay active.
    if (boundTextures[unit] != name) BindToChange(unit, name);
}

// For calls that change a texture, which act on the active unit. So it makes the unit active and
// binds even when the texture is already there.
void Gpu::BindToChange(int unit, unsigned name) {
    if (activeUnit != unit) glActiveTexture(GL_TEXTURE0 + unit);
    activeUnit = unit;
    glBindTexture(GL_TEXTURE_2D, name);
    boundTextures[unit] = name;
}

// Needs `sampling` to be set, as NameOf makes sure. A mipmap limit of 2 keeps the GPU from the two
// largest levels, 0 and 1.
void Gpu::ApplySampling(unsigned texture) {
    BindToChange(ScratchUnit, texture);
    glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_MIN_LOD, static_cast<float>(sampling->mipmapLimit));
    static const bool known = epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic");
    if (known) glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_MAX_ANISOTROPY_EXT, sampling->anisotropic ? 8 : 1);
}

// Gives a name that can be bound at once, uploading first if the texture has none in this life or
// its pixels changed. A texture still on its way shows as the clear one and is counted as a hole.
// An empty `changed`, with min equal to max, means that the GPU is up to date.
unsigned Gpu::NameOf(Texture& texture) {
    Note(texture);
    if (texture.IsOnItsWay()) {
        ++statistics.holes;
        return NameOf(*clear);
    }
    const unsigned name = texture.gpuTexture.In(life);
    if (name && sampling && texture.options.mipmaps) ApplySampling(name);
    if (name && texture.changed.min == texture.changed.max) return name;
    Upload(texture);
    return texture.gpuTexture.In(life);
}

// Tells whether NameOf could do without an upload, and makes nothing itself.
bool Gpu::Rests(const Texture& texture) const {
    return texture.gpuTexture.In(life) && texture.changed.min == texture.changed.max;
}

// A new texture gets its sampling and storage and then all of its pixels; a known one gets only
// the changed rectangle. Packed pictures go whole through SendPacked and skip the second part.
void Gpu::Upload(Texture& texture) {
    const bool single = texture.channels == 1;
    const GLenum format = single ? GL_RED : GL_RGBA;
    unsigned name = texture.gpuTexture.In(life);
    Texture::Part part = texture.changed;
    const bool isNew = name == 0;
    if (isNew) {
        // Packed blocks are ruled out where mipmaps are wanted, as glGenerateMipmap doesn't work
        // on compressed textures.
        texture.HoldPixels(Texture::gpuReadsPacked && !texture.options.mipmaps);
        glGenTextures(1, &name);
        texture.gpuTexture = GpuName(life, ContextLife::Kind::Texture, name);
        part = {{0, 0}, texture.size};
        ++statistics.allocations;
    }
    BindToChange(ScratchUnit, name);
    if (isNew) {
        const auto& options = texture.options;
        const bool linear = options.filter == Texture::Filter::Linear;
        const GLint wrap = options.wrap == Texture::Wrap::Repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
        const GLint mipmapped = linear ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_NEAREST;
        const GLint plain = linear ? GL_LINEAR : GL_NEAREST;
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, plain);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, options.mipmaps ? mipmapped : plain);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
        // Storage is made without pixels. A texture that has none, such as a render target, stays
        // like that, and for the others the next step fills it. GL takes a 16-bit float format
        // only together with a float type, even when no data is passed.
        const GLenum kept = single ? GL_R8 : ColorFormat(options);
        if (texture.blockSide > 0)
            SendPacked(texture);
        else
            glTexImage2D(GL_TEXTURE_2D, 0, kept, texture.size.x, texture.size.y, 0, format,
                         kept == GL_RGBA16F ? GL_HALF_FLOAT : GL_UNSIGNED_BYTE, nullptr);
    }
    if (!texture.pixels.Empty() && texture.blockSide == 0) {
        const glm::ivec2 size = part.max - part.min;
        // Lets GL step over the rest of each row. In a texture 100 wide with 4 channels, the part
        // from (10, 2) to (30, 5) starts at byte (2 * 100 + 10) * 4 = 840 and sends 20 * 3 * 4 =
        // 240 bytes.
        glPixelStorei(GL_UNPACK_ROW_LENGTH, texture.size.x);
        glTexSubImage2D(GL_TEXTURE_2D, 0, part.min.x, part.min.y, size.x, size.y, format, GL_UNSIGNED_BYTE,
                        &texture.pixels[(size_t(part.min.y) * texture.size.x + part.min.x) * texture.channels]);
        // The row length belongs to the context and not to the texture, so it would distort later
        // uploads.
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
        if (texture.options.mipmaps) glGenerateMipmap(GL_TEXTURE_2D);
        CountUpload(size_t(size.x) * size.y * texture.channels);
    }
    if (isNew && !texture.file.empty()) {
        // A weak pointer, so that the list doesn't keep alive a picture that nobody else holds.
        fromFiles.push_back(texture.weak_from_this());
        hasNewPictures = true;
    }
    texture.changed = {};
    // Pixels from a file needn't stay in memory; HoldPixels is called again before the texture is
    // next made.
    if (!texture.file.empty()) texture.pixels = {};
}

void Gpu::SendPacked(const Texture& texture) {
    // Chosen by the block's side less 4, so only sides from 4 to 6 are valid: 6 takes the last
    // entry.
    constexpr GLenum Forms[] = {GL_COMPRESSED_RGBA_ASTC_4x4_KHR, GL_COMPRESSED_RGBA_ASTC_5x5_KHR,
                                GL_COMPRESSED_RGBA_ASTC_6x6_KHR};
    glCompressedTexImage2D(GL_TEXTURE_2D, 0, Forms[texture.blockSide - 4], texture.size.x, texture.size.y, 0,
                           static_cast<int>(texture.pixels.Size()), &texture.pixels[0]);
    CountUpload(texture.pixels.Size());
}

Texture& Gpu::BuiltIn(const std::string& name) {
    // Any name but "clear" and "black" gives white.
    return name == "clear" ? *clear : name == "black" ? *black : *white;
}

void Gpu::BindMultisampled(RenderTexture& target, int samples) {
    // Makes sure that the target has its own framebuffer, which Resolve copies into. It also stays
    // bound if one sample is all there is.
    BindTarget(&target, target.size);
    int most = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    samples = std::min(samples, most);
    const GLenum colors = ColorFormat(target.options);
    // Compared after the limit is applied, or a wish beyond it would make new buffers every time.
    // The assignment discards the old names, so the framebuffer below reads 0 and is made again.
    if (multisampled.size != target.size || multisampled.samples != samples || multisampled.format != colors)
        multisampled = {target.size, samples, colors};
    if (samples <= 1) return;

    unsigned framebuffer = multisampled.framebuffer.In(life);
    const bool isNew = !framebuffer;
    if (isNew) glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    const auto attach = [&](GLenum format, GLenum place) {
        unsigned name = 0;
        glGenRenderbuffers(1, &name);
        glBindRenderbuffer(GL_RENDERBUFFER, name);
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, target.size.x, target.size.y);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, place, GL_RENDERBUFFER, name);
        ++statistics.allocations;
        return GpuName(life, ContextLife::Kind::Renderbuffer, name);
    };
    if (isNew) {
        multisampled.framebuffer = GpuName(life, ContextLife::Kind::Framebuffer, framebuffer);
        multisampled.color = attach(colors, GL_COLOR_ATTACHMENT0);
        multisampled.depthStencil = attach(GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
    }
    // Replaces the 0.5 that BindTarget has just set with half of one sample's share: 0.125 for 4
    // samples.
    const float leastCover = 0.5f / static_cast<float>(samples);
    SetGlobal(Global::LeastCover, {&leastCover, 1});
}

// Blends the samples into the target's texture. Only colour is copied, not depth or stencil.
// Without a multisampled framebuffer the frame was drawn straight into the target, and nothing is
// left to do.
void Gpu::Resolve(RenderTexture& target) {
    const unsigned from = multisampled.framebuffer.In(life);
    if (!from) return;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, target.framebuffer.In(life));
    const glm::ivec2 size = target.size;
    glBlitFramebuffer(0, 0, size.x, size.y, 0, 0, size.x, size.y, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

// A null target means the window, and only then does `windowSize` count.
void Gpu::BindTarget(RenderTexture* target, glm::ivec2 windowSize) {
    if (!target) {
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glViewport(0, 0, windowSize.x, windowSize.y);
        int samples = 0;
        // Answers for the framebuffer that is bound, so the window's must be bound before.
        glGetIntegerv(GL_SAMPLES, &samples);
        const float leastCover = samples > 1 ? 0.5f / samples : 0.5f;
        SetGlobal(Global::LeastCover, {&leastCover, 1});
        return;
    }
    unsigned framebuffer = target->framebuffer.In(life);
    if (!framebuffer) {
        // The texture is dropped so that NameOf makes it anew along with the framebuffer and the
        // depth buffer.
        target->gpuTexture = GpuName();
        const unsigned color = NameOf(*target);
        unsigned depthStencil = 0;
        glGenRenderbuffers(1, &depthStencil);
        target->depthStencil = GpuName(life, ContextLife::Kind::Renderbuffer, depthStencil);
        glBindRenderbuffer(GL_RENDERBUFFER, depthStencil);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, target->size.x, target->size.y);
        glGenFramebuffers(1, &framebuffer);
        target->framebuffer = GpuName(life, ContextLife::Kind::Framebuffer, framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, color, 0);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, depthStencil);
        statistics.allocations += 2;
    }
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glViewport(0, 0, target->size.x, target->size.y);
    constexpr float Half = 0.5f;
    SetGlobal(Global::LeastCover, {&Half, 1});
}

void Gpu::BindShadowMap(int side) {
    // One square map is kept. Another side or a new life replaces it, and the assignment discards
    // the old names.
    if (shadowMap.side != side || !shadowMap.framebuffer.In(life)) {
        unsigned depths = 0, framebuffer = 0;
        glGenTextures(1, &depths);
        glGenFramebuffers(1, &framebuffer);
        shadowMap = {side, GpuName(life, ContextLife::Kind::Framebuffer, framebuffer),
                     GpuName(life, ContextLife::Kind::Texture, depths)};
        // Bound to the unit that Compile gives to "_ShadowMap", not to the scratch unit, where the
        // next upload would push it out.
        BindToChange(ShadowUnit, depths);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT16, side, side);
        // One look-up compares four depths and blends the answers.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        // Depth is the only attachment; ES 3 accepts a framebuffer without colour.
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, depths, 0);
        ++statistics.allocations;
    }
    glBindFramebuffer(GL_FRAMEBUFFER, shadowMap.framebuffer.In(life));
    glViewport(0, 0, side, side);
}

// --- Shaders

bool Gpu::Compile(Shader& shader, Program& compiled, Variant variant) {
    const unsigned name = glCreateProgram();
    // A new GL program starts with its uniforms at zero, so the values remembered as sent to the
    // one before must go. The new name is owned at once, which also gets rid of a program that
    // fails to compile.
    compiled = Program();
    compiled.name = GpuName(life, ContextLife::Kind::Program, name);
    std::string complaint = CompileStage(GL_VERTEX_SHADER, shader.vertexSource, variant, name);
    if (complaint.empty()) complaint = CompileStage(GL_FRAGMENT_SHADER, shader.fragmentSource, variant, name);
    if (complaint.empty()) {
        glLinkProgram(name);
        int linked = 0;
        glGetProgramiv(name, GL_LINK_STATUS, &linked);
        char words[2048] = "";
        if (!linked) glGetProgramInfoLog(name, sizeof words, nullptr, words);
        if (!linked) complaint = words[0] ? words : "the linker gives no reason";
    }
    if (!complaint.empty()) {
        Log::Error("[Shader] \"{}\" doesn't compile:\n{}", shader.name, complaint);
        return false;
    }

    // glUniform calls act on the program in use, so it has to be in use before the units are
    // assigned below.
    glUseProgram(program = name);
    int unit = 0;
    for (const ShaderProperty& property : shader.properties) {
        const int location = glGetUniformLocation(name, property.name.c_str());
        // A property that the linked program doesn't use has no location and takes no unit. If the
        // second of three textures is unused, the other two get units 0 and 1.
        if (location < 0) continue;
        const bool texture = property.type == ShaderProperty::Type::Texture;
        if (texture) glUniform1i(location, unit);
        // Keeps a pointer into the shader's properties, so that list must not be changed while the
        // program is in use.
        compiled.uniforms.push_back({&property, location, texture ? unit++ : 0, Shader::PictureOf(property.id), {}});
    }
    // `unit` is now the number of textures, which fill the units from 0 on. As many as
    // PlacementUnit fit exactly; one more would take the place of the placements.
    if (unit > PlacementUnit) {
        Log::Error("[Shader] \"{}\" has more than {} textures", shader.name, PlacementUnit);
        return false;
    }
    glUniform1i(glGetUniformLocation(name, "_Placements"), PlacementUnit);
    glUniform1i(glGetUniformLocation(name, "_ShadowMap"), ShadowUnit);
    for (size_t global = 0; global < GlobalCount; ++global)
        compiled.globals[global] = glGetUniformLocation(name, GlobalUniforms[global].name);
    return true;
}

// Raises the version only when the value differs, and each program compares versions in
// SendGlobals. A value may be shorter than the room for it, but not longer; only as many floats as
// it has are compared and copied.
void Gpu::SetGlobal(Global global, std::span<const float> value) {
    GlobalValue& known = globals[static_cast<size_t>(global)];
    if (std::ranges::equal(value, std::span(known.floats).first(value.size()))) return;
    std::ranges::copy(value, known.floats.begin());
    ++known.version;
}

// The program must be in use. GL keeps uniforms by program, so each one remembers which version it
// got last.
void Gpu::SendGlobals(Program& current) {
    for (size_t index = 0; index < GlobalCount; ++index) {
        const GlobalValue& value = globals[index];
        const int location = current.globals[index];
        if (location < 0 || current.sentGlobals[index] == value.version) continue;
        current.sentGlobals[index] = value.version;
        switch (GlobalUniforms[index].floats) {
            case 1:
                glUniform1fv(location, 1, value.floats.data());
                break;
            case 4:
                glUniform4fv(location, 1, value.floats.data());
                break;
            default:
                glUniformMatrix4fv(location, 1, GL_FALSE, value.floats.data());
                break;
        }
    }
}

// The first that has a texture wins: the look's own pictures, its block, its material, and last
// the built-in one that the property names.
void Gpu::SendTexture(const Program::Uniform& uniform, const Look& look) {
    const PropertyId id = uniform.property->id;
    const auto picture = static_cast<size_t>(uniform.picture);  // none lies beyond all
    Texture* texture = picture < look.pictures.size() ? look.pictures[picture] : nullptr;
    if (!texture && look.block) texture = look.block->TextureOf(id).get();
    if (!texture) texture = look.material.TextureOf(id).get();
    if (!texture) texture = &BuiltIn(uniform.property->defaultTexture);
    // NameOf runs first and may upload through the scratch unit; BindTexture then returns to the
    // uniform's own unit if its binding must change.
    BindTexture(uniform.unit, NameOf(*texture));
}

// Compiles at the first use and again in each new life, as the name then reads 0. One variant that
// fails marks the whole shader as broken, so the error isn't logged and the compiler isn't run at
// every draw.
Program* Gpu::Find(Shader& shader, Variant variant) {
    if (shader.broken) return nullptr;
    if (!shader.programs) shader.programs = std::make_unique<Shader::Programs>();
    Program& found = shader.programs->variants[static_cast<size_t>(variant)];
    if (!found.name.In(life) && !Compile(shader, found, variant)) shader.broken = true;
    return shader.broken ? nullptr : &found;
}

// Readies everything that a draw needs from a look. If its shader is broken the fallback steps in,
// and if that is broken too the answer is false and no program has been chosen.
bool Gpu::Use(const Look& look) {
    Program* wanted = Find(*look.material.GetShader(), look.variant);
    if (!wanted) wanted = Find(*shaders.Find(look.fallback), look.variant);
    if (!wanted) return false;

    // A program compiled just now is already in use, as Compile remembers it too.
    if (const unsigned name = wanted->name.In(life); name != program) glUseProgram(program = name);
    SendGlobals(*wanted);
    for (Program::Uniform& uniform : wanted->uniforms) {
        const ShaderProperty& property = *uniform.property;
        if (property.type == ShaderProperty::Type::Texture) {
            SendTexture(uniform, look);
            continue;
        }
        std::span<const float> value;
        if (look.block) value = look.block->Values(property.id, property.type);
        if (value.empty()) value = look.material.Values(property.id, property.type);
        if (value.empty()) value = property.defaults;
        // The defaults set the size that the shader has room for. Of 8 floats for a property with
        // 4 defaults, the first 4 are sent, as one vector.
        value = value.first(std::min(value.size(), property.defaults.size()));
        if (std::ranges::equal(value, uniform.sent)) continue;
        uniform.sent.assign(value.begin(), value.end());
        if (property.type == ShaderProperty::Type::Float)
            glUniform1fv(uniform.location, static_cast<int>(value.size()), value.data());
        else
            glUniform4fv(uniform.location, static_cast<int>(value.size() / 4), value.data());
    }
    return true;
}

// --- State

void Gpu::Apply(const RenderState& state) {
    // After a restart the remembered state says nothing about the new context, so everything is
    // set once whatever it holds.
    if (stateKnown && state == renderState) return;
    const auto enable = [](GLenum what, bool on) { on ? glEnable(what) : glDisable(what); };
    enable(GL_BLEND, state.blend != Blend::Opaque);
    switch (state.blend) {
        case Blend::Opaque:
            break;
        case Blend::Over:
            // Colours come already multiplied by their alpha. White at half cover arrives as 0.5
            // and over 0.2 gives 0.5 + 0.2 * 0.5 = 0.6.
            glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
            break;
        case Blend::Add:
            // The target's own alpha stays as it is, here and when multiplying.
            glBlendFuncSeparate(GL_ONE, GL_ONE, GL_ZERO, GL_ONE);
            break;
        case Blend::Multiply:
            // Where alpha is below 1, part of the ground shows unchanged. A source of 0.3 with
            // alpha 0.5 over 0.8 gives 0.3 * 0.8 + 0.8 * 0.5 = 0.64.
            glBlendFuncSeparate(GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA, GL_ZERO, GL_ONE);
            break;
    }
    enable(GL_CULL_FACE, !state.twoSided);
    // GL writes no depth while the test is off, so a state that only writes switches it on and
    // lets everything pass.
    enable(GL_DEPTH_TEST, state.testsDepth || state.writesDepth);
    glDepthFunc(state.testsDepth ? GL_LEQUAL : GL_ALWAYS);
    glDepthMask(state.writesDepth);
    glColorMask(state.writesColor, state.writesColor, state.writesColor, state.writesColor);
    renderState = state;
    if (!stateKnown) {
        stateKnown = true;
        // Remembers a state unlike the default, so that the call after it doesn't return early and
        // really reaches GL.
        stencilState = {.reference = 1};
        Apply(Stencil());
    }
}

void Gpu::Apply(const Stencil& stencil) {
    if (stencil == stencilState) return;
    stencilState = stencil;
    stencil.byAlpha ? glEnable(GL_SAMPLE_ALPHA_TO_COVERAGE) : glDisable(GL_SAMPLE_ALPHA_TO_COVERAGE);
    // With nothing to read or write the test is switched off. The remembered state still changes,
    // so the next one that differs sets everything again.
    if (!stencil.readMask && !stencil.writeMask) return glDisable(GL_STENCIL_TEST);
    constexpr GLenum Operations[] = {GL_KEEP, GL_REPLACE, GL_INCR, GL_DECR};
    glEnable(GL_STENCIL_TEST);
    glStencilFunc(stencil.readMask ? GL_EQUAL : GL_ALWAYS, stencil.reference, stencil.readMask);
    // The stencil changes only where a fragment passes both the stencil and the depth test.
    glStencilOp(GL_KEEP, GL_KEEP, Operations[static_cast<int>(stencil.operation)]);
    glStencilMask(stencil.writeMask);
}

// glClear obeys the write masks, so the default state is applied and the stencil's mask opened
// first. A null colour leaves the picture and clears only depth and stencil.
void Gpu::Clear(const glm::vec4* color) {
    Apply(RenderState());
    glStencilMask(0xFF);
    // Multiplied by alpha as Blend::Over expects: (1, 0.5, 0) at alpha 0.5 becomes (0.5, 0.25, 0).
    if (color) glClearColor(color->r * color->a, color->g * color->a, color->b * color->a, color->a);
    glClear((color ? GL_COLOR_BUFFER_BIT : 0) | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    // Back to the mask that `stencilState` remembers, or the two would disagree.
    glStencilMask(stencilState.writeMask);
}

// --- Buffers

void Gpu::BindVertexArray(unsigned name) {
    if (vertexArray != name) glBindVertexArray(vertexArray = name);
}

// Leaves the new vertex array bound, ready for its attributes to be set.
unsigned Gpu::MakeVertexArray(GpuName& name) {
    unsigned made = 0;
    glGenVertexArrays(1, &made);
    name = GpuName(life, ContextLife::Kind::VertexArray, made);
    BindVertexArray(made);
    return made;
}

// Brings a buffer up to date with `data`. Ranges in `changed` count elements, the capacity counts
// bytes. GL keeps the index buffer's binding in the vertex array, so for indices the right one
// must be bound before the call.
void Gpu::Update(GpuBuffer& buffer, BufferUse use, std::span<const std::byte> data, size_t elementSize) {
    const GLenum target = use == BufferUse::Vertices ? GL_ARRAY_BUFFER : GL_ELEMENT_ARRAY_BUFFER;
    unsigned name = buffer.name.In(life);
    if (name && buffer.changed.Empty()) return;
    if (!name) {
        glGenBuffers(1, &name);
        buffer.name = GpuName(life, ContextLife::Kind::Buffer, name);
        // No storage exists under the new name, so any data at all counts as growth.
        buffer.capacity = 0;
    }
    glBindBuffer(target, name);
    const auto count = static_cast<uint32_t>(data.size() / elementSize);
    const bool grows = buffer.capacity < data.size();
    const auto changes = buffer.changed.All();
    if (grows || (changes.size() == 1 && changes[0].begin == 0 && changes[0].end >= count)) {
        // When everything is new, the GPU may go on reading the old memory.
        if (grows) buffer.capacity = std::max(data.size(), buffer.capacity * 3 / 2);
        // This drops the old contents, so the whole range is marked as changed and sent below.
        // Growing by at least half spares a new allocation for each small addition: from 1000
        // bytes, a need of 1100 gives 1500, and a need of 2000 gives 2000.
        glBufferData(target, buffer.capacity, nullptr, GL_DYNAMIC_DRAW);
        statistics.allocations += grows;
        buffer.changed.Clear();
        buffer.changed.Add(0, count);
    }
    // Each range must end within `data`. With elements of 4 bytes, the range from 10 to 15 sends
    // 20 bytes to offset 40.
    for (const auto [begin, end] : buffer.changed.All()) {
        const auto part = data.subspan(begin * elementSize, (end - begin) * elementSize);
        glBufferSubData(target, begin * elementSize, part.size(), part.data());
        CountUpload(part.size());
    }
    buffer.changed.Clear();
}

}  // namespace engine
