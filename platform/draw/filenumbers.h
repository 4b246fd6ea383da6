// Reads and writes numbers in files. Most have their lowest byte first; a photograph says which order it has.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace draw {

// Returns 0 beyond the end.
inline std::uint32_t number(std::span<const std::byte> from, std::size_t place, int length,
                            std::endian order = std::endian::little) {
    std::uint32_t value = 0;
    if (place > from.size() || from.size() - place < static_cast<std::size_t>(length)) return 0;
    for (int i = 0; i < length; ++i)
        value |= std::to_integer<std::uint32_t>(from[place + i])
                 << (order == std::endian::little ? i : length - 1 - i) * 8;
    return value;
}

inline void append_number(std::vector<std::byte>& to, std::uint32_t value, int length) {
    for (int i = 0; i < length; ++i) to.push_back(static_cast<std::byte>(value >> i * 8));
}

}  // namespace draw
