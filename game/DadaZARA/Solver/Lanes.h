#pragma once
#include <array>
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

inline Lanes Min(Lanes a, Lanes b) {
    return a < b ? a : b;
}
inline Lanes Max(Lanes a, Lanes b) {
    return a > b ? a : b;
}
inline Lanes Clamp01(Lanes value) {
    return Min(Max(value, Lanes(0)), Lanes(1));
}

inline std::array<Lanes, 4> Transposed(const std::array<Lanes, 4>& rows) {
    const Lanes low01 = __builtin_shufflevector(rows[0], rows[1], 0, 4, 1, 5);
    const Lanes low23 = __builtin_shufflevector(rows[2], rows[3], 0, 4, 1, 5);
    const Lanes high01 = __builtin_shufflevector(rows[0], rows[1], 2, 6, 3, 7);
    const Lanes high23 = __builtin_shufflevector(rows[2], rows[3], 2, 6, 3, 7);
    return {__builtin_shufflevector(low01, low23, 0, 1, 4, 5), __builtin_shufflevector(low01, low23, 2, 3, 6, 7),
            __builtin_shufflevector(high01, high23, 0, 1, 4, 5), __builtin_shufflevector(high01, high23, 2, 3, 6, 7)};
}

// Bit i is set where lane i holds.
inline unsigned Bits(Mask mask) {
    using Flags = bool __attribute__((ext_vector_type(LaneCount)));
    return __builtin_bit_cast(uint8_t, __builtin_convertvector(mask, Flags)) & 0xFu;
}

}  // namespace DadaZARA
