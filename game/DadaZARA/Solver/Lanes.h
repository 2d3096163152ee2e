#pragma once
#include <cstdint>
#include <cstring>

// Four floats that go through one instruction together, on phones and desktops alike. Each lane is rounded exactly as
// a single float would be.
namespace DadaZARA {

inline constexpr int LaneCount = 4;
using Lanes = float __attribute__((ext_vector_type(LaneCount)));
using Mask = int32_t __attribute__((ext_vector_type(LaneCount)));  // what comparing them gives

inline Lanes Load(const float* values) {
    Lanes lanes;
    std::memcpy(&lanes, values, sizeof(lanes));
    return lanes;
}

// Bit i is set where lane i holds.
inline unsigned Bits(Mask mask) {
    using Flags = bool __attribute__((ext_vector_type(LaneCount)));
    return __builtin_bit_cast(uint8_t, __builtin_convertvector(mask, Flags)) & 0xFu;
}

}  // namespace DadaZARA
