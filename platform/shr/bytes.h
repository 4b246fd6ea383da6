// Byte order of stored records. They are little-endian, as the machine is, so these functions change nothing;
// they stay in the code to mark what is stored.
#pragma once

#include <cstdint>

inline void shr_swap16(void*) {}
inline void shr_swap32(void*) {}
inline void shr_swap_field(void*, int) {}
inline void shr_swap_records(void*, void (*)(void* record, int direction), std::uint32_t, int) {}

// Returns a number that is unique in the process, and never 0.
std::uint32_t shr_new_sequence_number();
