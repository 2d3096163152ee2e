#pragma once
#include <array>
#include <glm/mat4x4.hpp>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "graphics/FrameStatistics.h"
#include "graphics/Texture.h"
#include "graphics/gpu/ContextLife.h"
#include "graphics/gpu/GpuBuffer.h"
#include "graphics/gpu/Program.h"
#include "graphics/gpu/RenderState.h"

namespace engine {

class Material;
class PropertyBlock;
class RenderTexture;

// The one place that makes GL objects and remembers GL's state, so that nothing is sent twice. It makes an object
// from its description when it is first used in this life of the context.
class Gpu {
public:
    // With `packedPictures` it takes packaged ones as they are, where it can.
    Gpu(ShaderLibrary& shaders, bool packedPictures);

    // The context is a new one: forgets all that was made in the last.
    void Restart();
    // Deletes what lost its owner.
    void DeleteDiscarded();

    // Attributes keep these places in every shader.
    enum Attribute : unsigned { Position, Color, Uv, Uv2, Slot, Normal, Tangent };

    // All following draws go there; 0 is the window.
    void BindTarget(RenderTexture* target, glm::ivec2 windowSize);

    // Draws go to a buffer of the texture's size with so many samples a pixel, and reach the texture with Resolve.
    void BindMultisampled(RenderTexture& target, int samples);
    void Resolve(RenderTexture& target);

    // Draws go to the square of depths that shadowed shaders read. It is kept until it is released.
    void BindShadowMap(int side);
    void ReleaseShadowMap() { shadowMap = {}; }

    struct Sampling {
        bool anisotropic = false;
        int mipmapLimit = 0;
    };
    void SetSampling(const Sampling& value) { sampling = value; }

    void SetGlobal(Global global, std::span<const float> value);

    // Makes the shader's program current with all its values: those of `block` before those of `material`, and
    // `pictures` (none for those that are not set) before both. `fallback` names the shader to use when this one is
    // refused. False if nothing can be drawn.
    struct Look {
        const Material& material;
        const PropertyBlock* block = nullptr;
        std::span<Texture* const> pictures = {};
        const char* fallback;
        Variant variant = Variant::Plain;
    };
    bool Use(const Look& look);
    // Compiled now if it isn't yet; none if the shader can't be used.
    Program* Find(Shader& shader, Variant variant);

    void Apply(const RenderState& state);
    // Draws where (stencil & readMask) == (reference & readMask), then does `operation` to the bits of writeMask.
    struct Stencil {
        enum class Operation : uint8_t { Keep, Replace, Increase, Decrease };
        uint8_t reference = 0, readMask = 0, writeMask = 0;
        Operation operation = Operation::Keep;
        bool byAlpha = false;  // takes only as many of a pixel's samples as the colour's alpha says
        bool operator==(const Stencil&) const = default;
    };
    void Apply(const Stencil& stencil);
    // Depth and stencil, and the colour if there is one.
    void Clear(const glm::vec4* color);

    // Sends the changed part of `data`, or everything if the buffer is new or too small.
    enum class BufferUse : uint8_t { Vertices, Indices };
    void Update(GpuBuffer& buffer, BufferUse use, std::span<const std::byte> data, size_t elementSize);
    void BindVertexArray(unsigned name);
    unsigned MakeVertexArray(GpuName& name);

    void BindTexture(int unit, unsigned name);
    // Also makes it the one that GL's calls on textures mean.
    void BindToChange(int unit, unsigned name);
    void Upload(Texture& texture);
    // Whether the GPU has the texture as it is. Whoever draws into one says himself when he wants to do it again.
    bool Rests(const Texture& texture) const;
    // Whether it would be drawn as nothing, since a worker still has it.
    bool IsMissing(Texture& texture) const { return texture.IsOnItsWay(); }
    // Pictures from files that no order of drawing has any more, the longest gone first, leave the GPU as soon as they
    // have more pixels than this: as many as the screens between which a player goes to and fro, so that none of them
    // comes late. On a phone, which takes them packed, that is some ten megabytes. What lies hidden below a page counts
    // as there: it must show in the frame in which the page begins to leave.
    static constexpr size_t PixelsForGone = 16 << 20;
    bool HasNewPictures() const { return hasNewPictures; }
    void Note(Texture& texture) { texture.lastFrame = frame; }
    void GiveBackGone();
    void CountUpload(size_t bytes);

    const std::shared_ptr<ContextLife>& Life() const { return life; }
    FrameStatistics statistics;

    static constexpr int TextureUnits = 8;
    static constexpr int PlacementUnit = TextureUnits - 1;
    static constexpr int ScratchUnit = TextureUnits;  // for uploads, so that they change no shader's textures
    static constexpr int ShadowUnit = ScratchUnit + 1;

private:
    unsigned NameOf(Texture& texture);
    void SendPacked(const Texture& texture);
    void ApplySampling(unsigned texture);
    bool Compile(Shader& shader, Program& program, Variant variant);
    void SendGlobals(Program& program);
    void SendTexture(const Program::Uniform& uniform, const Look& look);
    Texture& BuiltIn(const std::string& name);

    ShaderLibrary& shaders;
    const bool packedPictures;
    std::shared_ptr<ContextLife> life = std::make_shared<ContextLife>();
    ContextLife::Names discarded;
    std::vector<std::weak_ptr<Texture>> fromFiles;
    uint64_t frame = 1;
    bool hasNewPictures = false;
    std::shared_ptr<Texture> white, black, clear;

    struct Multisampled {
        glm::ivec2 size{0};
        int samples = 0;
        unsigned format = 0;
        GpuName framebuffer, color, depthStencil;
    } multisampled;
    struct ShadowMap {
        int side = 0;
        GpuName framebuffer, depths;
    } shadowMap;
    std::optional<Sampling> sampling;  // none until somebody has a wish: textures stay as they were made

    struct GlobalValue {
        std::array<float, 16> floats{};
        uint32_t version = 1;
    };
    std::array<GlobalValue, GlobalCount> globals;

    // GL's state as we left it.
    unsigned program = 0, vertexArray = 0;
    std::array<unsigned, ShadowUnit + 1> boundTextures{};
    int activeUnit = -1;
    bool stateKnown = false;
    RenderState renderState;
    Stencil stencilState;
};

}  // namespace engine
