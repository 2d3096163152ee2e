/*
 * Turns PNG, JPEG and WebP files in memory into four-channel images and writes images out as PNG.
 * TryDecodeImage picks the decoder from the first bytes; each decoder reads the size from the
 * header and checks it before any pixel memory is taken. Failures come back as false with a reason
 * in words.
 */
#include "graphics/Image.h"

#include <stb/stb_image.h>
#include <stb/stb_image_write.h>
#include <webp/decode.h>

#include <algorithm>
#include <fstream>
#include <memory>

namespace engine {
namespace {

// Far above any texture that a phone takes; keeps a forged header from asking for the whole memory.
constexpr int LargestSide = 8192;

// At the limit an image takes 8192 x 8192 x 4 bytes, which is 256 MiB.
bool SizeIsSound(int width, int height, std::string& reason) {
    if (width > 0 && height > 0 && width <= LargestSide && height <= LargestSide) return true;
    reason = "its size of " + std::to_string(width) + " x " + std::to_string(height) + " is out of range";
    return false;
}

bool DecodeWebP(std::string_view file, Image& image, std::string& reason) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(file.data());
    int width = 0, height = 0;
    if (!WebPGetInfo(bytes, file.size(), &width, &height)) return reason = "the WebP header is broken", false;
    if (!SizeIsSound(width, height, reason)) return false;
    // Replaces the caller's image before the data is decoded, so its content counts only if the
    // result is true.
    image = Image({width, height}, 4);
    if (WebPDecodeRGBAInto(bytes, file.size(), image.pixels.data(), image.pixels.size(), width * 4)) return true;
    return reason = "the WebP data is broken", false;
}

bool DecodeOther(std::string_view file, Image& image, std::string& reason) {
    const auto* bytes = reinterpret_cast<const stbi_uc*>(file.data());
    // Fits an int because TryDecodeImage turns away files of 2^30 bytes or more.
    const int length = static_cast<int>(file.size());
    int width = 0, height = 0, channels = 0;
    if (!stbi_info_from_memory(bytes, length, &width, &height, &channels))
        return reason = "it is no PNG, JPEG or WebP picture", false;
    if (!SizeIsSound(width, height, reason)) return false;
    // The final 4 asks for RGBA whatever the file holds, which matches the four channels of the
    // image below. The pointer frees stb's buffer on every way out.
    const std::unique_ptr<stbi_uc, decltype(&stbi_image_free)> pixels(
        stbi_load_from_memory(bytes, length, &width, &height, &channels, 4), stbi_image_free);
    if (!pixels) return reason = stbi_failure_reason(), false;
    image = Image({width, height}, 4);
    std::copy_n(pixels.get(), image.pixels.size(), image.pixels.data());
    return true;
}

}  // namespace

Image::Image(glm::ivec2 size, Color fill) : Image(size, 4) {
    for (int y = 0; y < size.y; ++y)
        for (int x = 0; x < size.x; ++x) Set(x, y, fill);
}

// Expects four channels and a position inside the image. In an image 10 wide, x 2 and y 1 start at
// byte 48.
Color Image::At(int x, int y) const {
    const uint8_t* pixel = &pixels[(size_t(y) * size.x + x) * 4];
    return {pixel[0], pixel[1], pixel[2], pixel[3]};
}

void Image::Set(int x, int y, Color color) {
    uint8_t* pixel = &pixels[(size_t(y) * size.x + x) * 4];
    pixel[0] = color.red, pixel[1] = color.green, pixel[2] = color.blue, pixel[3] = color.alpha;
}

bool TryDecodeImage(std::string_view file, Image& image, std::string& reason) {
    if (file.size() >= size_t(1) << 30) return reason = "it is too large", false;
    // A WebP file starts with RIFF, four bytes of length, then WEBP. The size is tested first
    // because substr throws when it starts beyond the end.
    const bool webp = file.size() > 12 && file.starts_with("RIFF") && file.substr(8, 4) == "WEBP";
    return webp ? DecodeWebP(file, image, reason) : DecodeOther(file, image, reason);
}

std::string EncodePng(const Image& image) {
    std::string file;
    // Captures nothing, so that it converts to the plain function pointer stb wants; the string
    // comes in through context. It may be called several times, hence append.
    const auto append = [](void* context, void* data, int size) {
        static_cast<std::string*>(context)->append(static_cast<const char*>(data), size);
    };
    stbi_write_png_to_func(append, &file, image.size.x, image.size.y, image.channels, image.pixels.data(),
                           image.size.x * image.channels);
    return file;
}

bool SavePng(const Image& image, const std::string& path) {
    std::ofstream file(path, std::ios::binary);
    file << EncodePng(image);
    return file.good();
}

}  // namespace engine
