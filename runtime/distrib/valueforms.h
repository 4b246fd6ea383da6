#pragma once

#include <cstdint>

namespace distrib::form {

inline constexpr std::uint8_t reference = 0x78, array = 0x79, enumerated = 0x7A, structure = 0x7C,
                              no_object = 0x7D, object = 0x7E;
inline constexpr std::uint8_t null_bit = 0x80, bounded_bit = 0x80;

}  // namespace distrib::form
