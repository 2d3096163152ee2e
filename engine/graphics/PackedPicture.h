#pragma once
#include <glm/vec2.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "graphics/PixelBuffer.h"

namespace engine {

// A picture in blocks of 16 bytes (ASTC), which phones' GPUs read as they are: a ninth of the memory that its pixels
// take, with blocks of 6 x 6. It is packed as textures keep theirs: bottom row first, colours multiplied by alpha.
// Its file has the usual header of this form (.astc) and the blocks deflated, since most are empty.
struct PackedPicture {
    glm::ivec2 size{0};
    int blockSide = 0;  // in pixels: 4, 5 or 6
    PixelBuffer blocks;

    static bool Is(std::string_view file);
    // None for a file of another kind, and for a broken one.
    static std::optional<PackedPicture> In(std::string_view file);
    // Pictures that are nearly the same, such as one person's faces, are packaged as one of them and what the others
    // change in its blocks (each byte xor its own). This gives the file of such a one; empty if the two don't match.
    static std::string Over(std::string_view first, std::string_view change);
    // The pixels, for GPUs that lack this form. Blocks that are broken, or for colours brighter than white, come out
    // pink.
    PixelBuffer Unpack() const;

    static constexpr int HeaderSize = 16, BlockBytes = 16;
    size_t BytesOfBlocks() const;
};

}  // namespace engine
