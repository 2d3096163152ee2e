#pragma once
#include <bit>
#include <cstdint>
#include <glm/mat4x4.hpp>
#include <span>

namespace engine {

// What a picture is made of, digested: who would make it of the same again can keep the one that is there.
struct Looks {
    void Add(uint64_t value) { digest = (digest ^ value) * 0x100000001B3; }
    void Add(const void* thing) { Add(reinterpret_cast<uintptr_t>(thing)); }
    void Add(std::span<const float> values) {
        for (const float value : values) Add(std::bit_cast<uint32_t>(value));
    }
    void Add(const glm::mat4& matrix) { Add(std::span(&matrix[0][0], 16)); }

    bool movesByItself = false;  // a shader reads the time
    bool changes = false;        // something of it is not at rest, so the next picture is another in any case
    uint64_t digest = 0xCBF29CE484222325;
    bool operator==(const Looks&) const = default;
};

}  // namespace engine
