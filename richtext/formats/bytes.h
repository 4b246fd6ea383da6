// Reads numbers from files, with the lowest byte first. Bytes beyond the end count as 0.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string_view>

namespace rich_text {

constexpr std::uint32_t number_at(std::string_view from, std::size_t place, std::size_t size) {
    std::uint32_t value = 0;
    for (std::size_t each = 0; each < size && place < from.size() && each < from.size() - place; ++each)
        value |= static_cast<std::uint32_t>(static_cast<unsigned char>(from[place + each])) << each * 8;
    return value;
}
constexpr std::int32_t signed_at(std::string_view from, std::size_t place) {  // 16 bits
    return static_cast<std::int16_t>(number_at(from, place, 2));
}

constexpr std::string_view part_of(std::string_view from, std::size_t place, std::size_t size) {
    return from.substr(std::min(place, from.size()), size);
}

}  // namespace rich_text
