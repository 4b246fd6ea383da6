// Decimals of 16 bytes: a magnitude of 112 bits, the sign and the scale. Rounding goes half away from zero; numbers
// that differ in scale alone are equal.
#pragma once

#include <cstdint>

struct shr_dec {
    std::uint8_t magnitude[14];  // little-endian
    std::uint16_t flags;         // 0x200 always set; 0x8000 negative; low byte the scale
};
static_assert(sizeof(shr_dec) == 16);
