// The messages of conversations between programs, as scripts can bind events to them. The first parameter is
// always the partner's window.
#pragma once

#include <cstdint>

inline constexpr std::uint32_t WM_DDE_INITIATE = 0x3E0;
inline constexpr std::uint32_t WM_DDE_TERMINATE = 0x3E1;
inline constexpr std::uint32_t WM_DDE_ADVISE = 0x3E2;
inline constexpr std::uint32_t WM_DDE_UNADVISE = 0x3E3;
inline constexpr std::uint32_t WM_DDE_ACK = 0x3E4;
inline constexpr std::uint32_t WM_DDE_DATA = 0x3E5;
inline constexpr std::uint32_t WM_DDE_REQUEST = 0x3E6;
inline constexpr std::uint32_t WM_DDE_POKE = 0x3E7;
inline constexpr std::uint32_t WM_DDE_EXECUTE = 0x3E8;
