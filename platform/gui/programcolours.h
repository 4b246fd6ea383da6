// The colours that programs name with a flag in place of a number 0x00BBGGRR.
#pragma once

#include <cstdint>

inline constexpr std::uint32_t mixed_colour = 0x01000000;  // low bits: a colour that the user has mixed
inline constexpr std::uint32_t window_text_colour = 0x02000000;
inline constexpr std::uint32_t button_face_colour = 0x04000000;
inline constexpr std::uint32_t numbered_colour = 0x08000000;  // low bits: number of a system colour
inline constexpr std::uint32_t workspace_colour = 0x10000000;
inline constexpr std::uint32_t transparent_colour = 0x20000000;
inline constexpr std::uint32_t window_colour = 0x40000000;
inline constexpr std::uint32_t colour_below_flags = 0x00FFFFFF;
