/*
 * Keeps a picture's pixels in main memory, bottom row first and multiplied by alpha, and the file
 * they came from for as long as it still matches them. Pixels are made at once, when they are
 * first needed, or by a worker who fills a Texture inside a Decoding. HoldPixels is where these
 * ways meet, and Write calls it before it touches anything. Writing or replacing pixels drops the
 * file, so that old contents can't be decoded over new ones. The parts written are gathered into
 * one box in `changed`.
 */
#include "graphics/Texture.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <glm/common.hpp>
#include <stdexcept>
#include <utility>

#include "core/Changes.h"
#include "core/Log.h"
#include "core/WorkerPool.h"
#include "graphics/PackedPicture.h"

namespace engine {
namespace {

constexpr Color StandInColors[] = {Color::Hex(0xFF00C8), Color::Hex(0xFFFFFF)};

Bitmap StandIn() {
    Bitmap bitmap({64, 64}, 4);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) bitmap.Set(x, y, StandInColors[(x / 8 + y / 8) % 2]);
    return bitmap;
}

void CopyMultiplied(const uint8_t* from, uint8_t* to, int count) {
    for (; count > 0; --count, from += 4, to += 4) {
        const unsigned alpha = from[3];
        for (int channel = 0; channel < 3; ++channel) {
            // Divides by 255 with rounding, but without a division: 200 at alpha 128 gives 25728,
            // then (25728 + 100) >> 8 = 100. White at full alpha stays 255.
            const unsigned product = from[channel] * alpha + 128;
            to[channel] = static_cast<uint8_t>((product + (product >> 8)) >> 8);
        }
        to[3] = from[3];
    }
}

}  // namespace

std::atomic<bool> Texture::gpuReadsPacked = false;

std::shared_ptr<Texture> Texture::Blank(glm::ivec2 size, int channels) {
    const std::shared_ptr<Texture> texture(new Texture);
    texture->size = size;
    texture->channels = channels;
    texture->pixels = PixelBuffer(size_t(size.x) * size.y * channels);
    return texture;
}

std::shared_ptr<Texture> Texture::FromBitmap(const Bitmap& bitmap, const Options& options) {
    const auto texture = Blank(bitmap.size, bitmap.channels);
    // Set before Write, which looks at `opaque`.
    texture->options = options;
    texture->Write({0, 0}, bitmap);
    return texture;
}

std::shared_ptr<Texture> Texture::Solid(Color color) {
    return FromBitmap(Bitmap({1, 1}, color));
}

std::shared_ptr<Texture> Texture::FromFile(std::string_view name, std::string file, const Options& options) {
    const std::shared_ptr<Texture> texture(new Texture);
    texture->options = options;
    texture->file = std::move(file);
    texture->Decode(name, false);
    return texture;
}

std::shared_ptr<Texture> Texture::Undecoded(std::string file, glm::ivec2 size) {
    const std::shared_ptr<Texture> texture(new Texture);
    texture->file = std::move(file);
    texture->size = size;
    return texture;
}

// The worker fills a texture of his own, and nobody else touches that before he is done.
struct Texture::Decoding {
    // May be called by the worker and, through HoldPixels or Read, by another thread at the same
    // time.
    std::function<std::string()> read;
    Texture result;
    // Set last: whoever sees it true may take `result`.
    std::atomic<bool> done = false;
};

std::shared_ptr<Texture> Texture::DecodedBy(WorkerPool& workers, std::string name, std::function<std::string()> read,
                                            glm::ivec2 size) {
    const auto texture = Undecoded({}, size);
    // Kept for decoding it again later, so the pool has to outlive that.
    texture->workers = &workers;
    texture->BeginDecoding(std::move(name), std::move(read));
    return texture;
}

void Texture::BeginDecoding(std::string name, std::function<std::string()> read) {
    decoding.reset(new Decoding);
    decoding->read = std::move(read);
    // With a weak pointer, a task that has not begun drops out once the texture is gone or has let
    // go of the Decoding. Once locked, the Decoding lives until the worker is done with it,
    // whatever happens to the texture.
    workers->Run([name = std::move(name), wanted = std::weak_ptr(decoding)] {
        const auto decoding = wanted.lock();
        if (!decoding) return;
        const auto end = [&](std::string file, bool staysPacked) {
            decoding->result.file = std::move(file);
            decoding->result.Decode(name, staysPacked);
            decoding->done = true;
        };
        try {
            end(decoding->read(), gpuReadsPacked);
        } catch (...) {
            end({}, false);  // as a broken file
            throw;           // the pool logs why
        }
    });
}

bool Texture::IsOnItsWay() {
    // Starts again once for each time it left the GPU. The file moves into the task and comes back
    // with the result. The task returns a copy, since Read or HoldPixels may ask for the bytes as
    // well.
    if (std::exchange(gaveBack, false) && workers && !decoding && !file.empty())
        BeginDecoding({}, [bytes = std::move(file)] { return bytes; });
    return decoding && !decoding->done;
}

void Texture::Decode(std::string_view name, bool staysPacked) {
    if (auto packed = PackedPicture::In(file)) {
        size = packed->size;
        channels = 4;
        blockSide = staysPacked ? packed->blockSide : 0;
        pixels = staysPacked ? std::move(packed->blocks) : packed->Unpack();
        return;
    }
    Bitmap bitmap;
    std::string reason;
    if (!TryDecodeBitmap(file, bitmap, reason)) {
        Log::Error("[Texture] The picture \"{}\" can't be shown: {}", name, reason);
        bitmap = StandIn();
        standIn = true;
    }
    size = bitmap.size;
    channels = bitmap.channels;
    pixels = PixelBuffer(bitmap.pixels.size());
    std::string kept = std::move(file);
    file.clear();
    Write({0, 0}, bitmap);
    if (!standIn) file = std::move(kept);
}

void Texture::HoldPixels(bool mayBePacked) {
    // Taken out first, since Decode comes back here through Write. If the worker isn't done, the
    // file is read and decoded on this thread, and his result goes unused.
    if (const auto last = std::exchange(decoding, nullptr); last && !last->done) {
        file = last->read();
        Decode({}, mayBePacked);
    } else if (last) {
        Texture& result = last->result;
        size = result.size;
        channels = result.channels;
        standIn = result.standIn;
        file = std::move(result.file);
        pixels = std::move(result.pixels);
        blockSide = result.blockSide;
    }
    // For a file that was not decoded yet, and for blocks where the caller needs plain pixels:
    // those come from the file once more.
    if ((pixels.Empty() || (blockSide > 0 && !mayBePacked)) && !file.empty()) Decode({}, mayBePacked);
}

void Texture::Write(glm::ivec2 corner, const Bitmap& part) {
    if (part.channels != channels) throw std::invalid_argument("Texture::Write: the picture has other channels");
    Write(corner, part.size, part.pixels.data());
}

void Texture::Write(glm::ivec2 corner, glm::ivec2 partSize, const uint8_t* source, int stride) {
    const glm::ivec2 end = corner + partSize;
    if (corner.x < 0 || corner.y < 0 || partSize.x < 0 || partSize.y < 0 || end.x > size.x || end.y > size.y)
        throw std::out_of_range("Texture::Write: the part sticks out of the texture");
    if (partSize.x == 0 || partSize.y == 0) return;
    HoldPixels();
    if (pixels.Empty()) throw std::logic_error("Texture::Write: a render texture is drawn into, not written to");
    if (PackedPicture::Is(file)) gpuTexture = GpuName();  // which may be packed, too, and takes no parts
    file.clear();
    if (stride == 0) stride = partSize.x * channels;
    for (int row = 0; row < partSize.y; ++row, source += stride) {
        // Turns the rows over: in a texture of 4 x 4, a part of 2 x 2 at (2, 0) goes to rows 3 and
        // 2 from the bottom.
        uint8_t* target = &pixels[(size_t(size.y - 1 - corner.y - row) * size.x + corner.x) * channels];
        if (channels == 4 && !options.opaque)
            CopyMultiplied(source, target, partSize.x);
        else
            std::memcpy(target, source, size_t(partSize.x) * channels);
    }
    const glm::ivec2 low(corner.x, size.y - end.y), high(end.x, size.y - corner.y);
    // Equal corners mean that nothing is marked yet; else the box grows to hold both parts and
    // whatever lies between them.
    const bool clean = changed.min == changed.max;
    changed = {clean ? low : glm::min(changed.min, low), clean ? high : glm::max(changed.max, high)};
}

PixelBuffer Texture::Exchange(glm::ivec2 newSize, PixelBuffer newPixels) {
    if (newSize.x < 1 || newSize.y < 1 || newPixels.Size() < size_t(newSize.x) * newSize.y * channels)
        throw std::out_of_range("Texture::Exchange: the pixels are too few for this size");
    if (Changes(size, newSize)) gpuTexture = GpuName();
    file.clear();
    blockSide = 0;
    decoding = nullptr;
    standIn = false;
    changed = {{0, 0}, size};
    return std::exchange(pixels, std::move(newPixels));
}

Bitmap Texture::Read() const {
    if (pixels.Empty() || blockSide > 0) {
        // Being const, this decodes into a texture of its own and leaves the members as they are.
        // That one then holds plain pixels, so the inner Read doesn't come here again.
        Texture plain;
        plain.file = decoding ? decoding->read() : file;
        Bitmap bitmap;
        std::string reason;
        if (!PackedPicture::Is(plain.file)) return TryDecodeBitmap(plain.file, bitmap, reason), bitmap;
        plain.Decode({}, false);
        return plain.Read();
    }
    Bitmap bitmap(size, channels);
    const size_t row = size_t(size.x) * channels;
    for (int y = 0; y < size.y; ++y) std::copy_n(&pixels[(size_t(size.y) - 1 - y) * row], row, &bitmap.pixels[y * row]);
    if (channels != 4 || options.opaque) return bitmap;
    // Rounding makes this inexact: 200 at alpha 128 was kept as 100 and comes back as 199. Clear
    // pixels are left alone, as there is nothing to divide by.
    for (size_t pixel = 0; pixel < bitmap.pixels.size(); pixel += 4)
        for (size_t channel = pixel; channel < pixel + 3; ++channel)
            if (const unsigned alpha = bitmap.pixels[pixel + 3])
                bitmap.pixels[channel] =
                    static_cast<uint8_t>(std::min(255u, (bitmap.pixels[channel] * 255u + alpha / 2) / alpha));
    return bitmap;
}

void Texture::Resize(glm::ivec2 newSize) {
    newSize = glm::max(newSize, 1);
    if (newSize == size) return;
    size = newSize;
    file.clear();
    decoding = nullptr;
    standIn = false;
    pixels = PixelBuffer(size_t(size.x) * size.y * channels);
    blockSide = 0;
    changed = {};
    gpuTexture = GpuName();
}

RenderTexture::RenderTexture(glm::ivec2 size, const Options& options) {
    this->options = options;
    // The size starts at 0 and the new one is at least 1, so this doesn't return early.
    Resize(size);
}

void RenderTexture::Resize(glm::ivec2 newSize) {
    newSize = glm::max(newSize, 1);
    if (newSize == size) return;
    size = newSize;
    framebuffer = GpuName();
}

}  // namespace engine
