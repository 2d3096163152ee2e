#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>

namespace engine {

// The bytes of a picture, zero at first. They are not written to make them so: the system hands out each page when it
// is first used, where clearing a large picture would charge one frame for all of them.
class PixelBuffer {
public:
    PixelBuffer() : PixelBuffer(0) {}
    explicit PixelBuffer(size_t count);

    bool Empty() const { return !bytes; }
    size_t Size() const { return bytes ? bytes.get_deleter().count : 0; }
    uint8_t& operator[](size_t index) { return bytes[index]; }
    const uint8_t& operator[](size_t index) const { return bytes[index]; }

private:
    struct Free {
        size_t count;
        void operator()(uint8_t* memory) const;
    };
    std::unique_ptr<uint8_t[], Free> bytes;
};

}  // namespace engine
