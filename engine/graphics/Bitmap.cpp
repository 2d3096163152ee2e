/*
 * Turns picture files into four-channel bitmaps and bitmaps into PNG. TryDecodeBitmap limits the
 * file's length and picks the decoder; both decoders read the header and check the size before
 * they allocate pixels. Failures come back as false with a reason.
 */
#include "graphics/Bitmap.h"

#include <stb/stb_image.h>
#include <stb/stb_image_write.h>
#include <webp/decode.h>

#include <algorithm>
#include <fstream>
#include <memory>

namespace engine {
namespace {

bool SizeIsSound(int width, int height, int largest, std::string& reason) {
    if (width > 0 && height > 0 && width <= largest && height <= largest) return true;
    reason = "its size of " + std::to_string(width) + " x " + std::to_string(height) + " is out of range";
    return false;
}

// The bitmap is replaced before the data is decoded, so after a failure there its former content
// is gone.
bool DecodeWebP(std::string_view file, Bitmap& bitmap, std::string& reason, int largest) {
    const auto* bytes = reinterpret_cast<const uint8_t*>(file.data());
    int width = 0, height = 0;
    if (!WebPGetInfo(bytes, file.size(), &width, &height)) return reason = "the WebP header is broken", false;
    if (!SizeIsSound(width, height, largest, reason)) return false;
    bitmap = Bitmap({width, height}, 4);
    if (WebPDecodeRGBAInto(bytes, file.size(), bitmap.pixels.data(), bitmap.pixels.size(), width * 4)) return true;
    return reason = "the WebP data is broken", false;
}

bool DecodeOther(std::string_view file, Bitmap& bitmap, std::string& reason, int largest) {
    const auto* bytes = reinterpret_cast<const stbi_uc*>(file.data());
    // Fits into an int because TryDecodeBitmap has turned away anything from 1 GiB up.
    const int length = static_cast<int>(file.size());
    int width = 0, height = 0, channels = 0;
    if (!stbi_info_from_memory(bytes, length, &width, &height, &channels))
        return reason = "it is no PNG, JPEG or WebP picture", false;
    if (!SizeIsSound(width, height, largest, reason)) return false;
    // The 4 makes stb deliver four channels whatever the file has; `channels` still receives the
    // file's own number. The pointer frees stb's memory on every way out.
    const std::unique_ptr<stbi_uc, decltype(&stbi_image_free)> pixels(
        stbi_load_from_memory(bytes, length, &width, &height, &channels, 4), stbi_image_free);
    if (!pixels) return reason = stbi_failure_reason(), false;
    bitmap = Bitmap({width, height}, 4);
    std::copy_n(pixels.get(), bitmap.pixels.size(), bitmap.pixels.data());
    return true;
}

}  // namespace

Bitmap::Bitmap(glm::ivec2 size, Color fill) : Bitmap(size, 4) {
    for (int y = 0; y < size.y; ++y)
        for (int x = 0; x < size.x; ++x) Set(x, y, fill);
}

// Rows follow each other without gaps: in a picture 10 wide, (3, 2) begins at byte (2 * 10 + 3) *
// 4 = 92. The place is not checked, so it must lie inside.
Color Bitmap::At(int x, int y) const {
    const uint8_t* pixel = &pixels[(size_t(y) * size.x + x) * 4];
    return {pixel[0], pixel[1], pixel[2], pixel[3]};
}

void Bitmap::Set(int x, int y, Color color) {
    uint8_t* pixel = &pixels[(size_t(y) * size.x + x) * 4];
    pixel[0] = color.red, pixel[1] = color.green, pixel[2] = color.blue, pixel[3] = color.alpha;
}

bool TryDecodeBitmap(std::string_view file, Bitmap& bitmap, std::string& reason, int largestSide) {
    if (file.size() >= size_t(1) << 30) return reason = "it is too large", false;
    // A RIFF file has its length in bytes 4 to 7 and its kind in the next four. The length check
    // comes first, as substr throws beyond the end.
    const bool webp = file.size() > 12 && file.starts_with("RIFF") && file.substr(8, 4) == "WEBP";
    return webp ? DecodeWebP(file, bitmap, reason, largestSide) : DecodeOther(file, bitmap, reason, largestSide);
}

std::string EncodePng(const Bitmap& bitmap) {
    std::string file;
    // stb passes the file on through this callback; `context` is the string being filled.
    const auto append = [](void* context, void* data, int size) {
        static_cast<std::string*>(context)->append(static_cast<const char*>(data), size);
    };
    stbi_write_png_to_func(append, &file, bitmap.size.x, bitmap.size.y, bitmap.channels, bitmap.pixels.data(),
                           bitmap.size.x * bitmap.channels);
    return file;
}

bool SavePng(const Bitmap& bitmap, const std::string& path) {
    // Binary, or Windows would change line ends among the bytes.
    std::ofstream file(path, std::ios::binary);
    file << EncodePng(bitmap);
    return file.good();
}

}  // namespace engine
