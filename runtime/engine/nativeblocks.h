// Structures and arrays as C functions see them: one block of bytes, laid out as a C compiler does it, or
// without any padding when it is packed.
//
// Nested structures, arrays and blobs of a fixed length lie within the block; texts, other blobs and dates
// are addresses. What C does not know (any, objects, enumerations) takes no room.
#pragma once

#include "nativevalues.h"

namespace engine {

struct native_block {
    std::span<std::byte> bytes;
    const std::byte* sent = nullptr;  // a copy from before the call, for reading back
};

bool is_structure(const value_record& value);

// Makes the block of an array or a structure. Returns nothing when a structure in it has no instance.
std::optional<native_block> put_block(native_values& native, value_record& value, bool is_packed,
                                      bool is_read_back);
// Gives the value what the function has left in its block.
void get_block(native_values& native, value_record& value, bool is_packed, const native_block& block);

}  // namespace engine
