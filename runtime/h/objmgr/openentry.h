// The library and the entry that a session has open for reading or writing.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

struct shr_lib;
struct shr_list;

struct ob_open_entry {
    shr_lib* library;
    std::byte* buffer;
    std::byte* second_buffer;
    std::uint32_t cursor;
    std::uint32_t size;
    shr_list* names;                // takes the names of entries while they are listed
    std::uint32_t is_refused;       // what was written is not whole, so closing the entry stores nothing
    std::uint32_t stays;            // its bytes may be used where they lie, but not changed
    std::vector<std::byte>* image;  // if not null, what is written goes here instead of the library
};
