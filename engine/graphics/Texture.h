#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "graphics/Bitmap.h"
#include "graphics/PixelBuffer.h"
#include "graphics/gpu/ContextLife.h"

namespace engine {

class WorkerPool;

// A picture that can be drawn. It is counted: whoever shows it holds a shared_ptr. Making and writing one needs no
// GL context and no particular thread; it reaches the GPU when it is first drawn. One that comes from a file may leave
// the GPU again while nothing that is there could show it (see Gpu), and comes back when it is drawn.
//
// Texture coordinates run from (0, 0) at the lower left to (1, 1) at the upper right corner, for render textures too.
// Pixels are given top row first with straight alpha and kept with colours multiplied by it, which is what every
// shader reads and writes.
class Texture : public std::enable_shared_from_this<Texture> {
public:
    enum class Filter : uint8_t { Linear, Nearest };
    enum class Wrap : uint8_t { Clamp, Repeat };
    struct Options {
        Filter filter = Filter::Linear;
        Wrap wrap = Wrap::Clamp;
        bool mipmaps = false;
        bool opaque = false;     // no alpha to multiply by: faster for video frames
        bool wideRange = false;  // a render texture keeps what is brighter than white, where the GPU can
    };

    // Keeps a copy of the pixels: it can be written to, and outlives the context.
    static std::shared_ptr<Texture> FromBitmap(const Bitmap& bitmap, const Options& options);
    static std::shared_ptr<Texture> FromBitmap(const Bitmap& bitmap) { return FromBitmap(bitmap, Options()); }
    static std::shared_ptr<Texture> Solid(Color color);
    static std::shared_ptr<Texture> Blank(glm::ivec2 size, int channels);  // all zero

    // From the bytes of a packaged picture, a PNG, JPEG or WebP file, which are kept in place of the pixels. A broken
    // file gives one error with `name` in the log and a chequered stand-in.
    static std::shared_ptr<Texture> FromFile(std::string_view name, std::string file, const Options& options);
    static std::shared_ptr<Texture> FromFile(std::string_view name, std::string file) {
        return FromFile(name, std::move(file), Options());
    }

    // The same for a file of this size that is not decoded before its pixels are needed.
    static std::shared_ptr<Texture> Undecoded(std::string file, glm::ivec2 size);
    // The same for one that a worker reads and decodes. It is drawn as nothing until he is done.
    static std::shared_ptr<Texture> DecodedBy(WorkerPool& workers, std::string name, std::function<std::string()> read,
                                              glm::ivec2 size);

    virtual ~Texture() = default;
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    glm::ivec2 Size() const { return size; }
    int Channels() const { return channels; }
    bool IsStandIn() const { return standIn; }

    // Replaces a part; `corner` is its upper left pixel, (0, 0) the picture's. Rows are `stride` bytes apart (0: they
    // follow one another). Throws std::out_of_range for a part that sticks out.
    void Write(glm::ivec2 corner, glm::ivec2 partSize, const uint8_t* pixels, int stride = 0);
    void Write(glm::ivec2 corner, const Bitmap& part);
    // Replaces all of it without a copy, and gives back the memory of what was there. These are as the texture keeps
    // them: bottom row first, multiplied by alpha.
    PixelBuffer Exchange(glm::ivec2 newSize, PixelBuffer newPixels);

    // What was written, with straight alpha. Empty for a render texture: only the renderer can read those.
    Bitmap Read() const;

    // Another size, black until it is written or drawn into. What shows the texture goes on showing it.
    virtual void Resize(glm::ivec2 newSize);

    // Whether a worker still has it; until then it is drawn clear.
    bool IsOnItsWay();

protected:
    Texture() = default;
    friend class Gpu;

    glm::ivec2 size{0};
    int channels = 4;
    Options options;
    bool standIn = false;

private:
    struct Part {
        glm::ivec2 min{0}, max{0};  // in rows from the bottom
    };
    struct Decoding;
    static std::atomic<bool> gpuReadsPacked;
    void Decode(std::string_view name, bool staysPacked);
    void BeginDecoding(std::string name, std::function<std::string()> read);
    void HoldPixels(bool mayBePacked = false);

    std::string file;    // where the pixels come from, unless they were written to
    PixelBuffer pixels;  // bottom row first, as the GPU wants them
    int blockSide = 0;   // not 0: as PackedPicture has them, for a GPU that reads that
    std::shared_ptr<Decoding> decoding;
    Part changed;
    GpuName gpuTexture;
    uint64_t lastFrame = 0;         // that had it in its order of drawing
    bool gaveBack = false;          // left the GPU, and is to come back the way it came
    WorkerPool* workers = nullptr;  // who decodes it, if not the frame that needs it
};

// A texture that a camera or a canvas is drawn into; shown like any other. It has 24 bits of depth and 8 of stencil.
// Its contents are gone after a lost context and after a change of size.
class RenderTexture : public Texture {
public:
    explicit RenderTexture(glm::ivec2 size, const Options& options);
    explicit RenderTexture(glm::ivec2 size) : RenderTexture(size, Options()) {}
    void Resize(glm::ivec2 newSize) override;

private:
    friend class Gpu;
    GpuName framebuffer, depthStencil;
};

}  // namespace engine
