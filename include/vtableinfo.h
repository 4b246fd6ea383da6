// The table with which a library of machine code tells which functions implement the classes of a library
// entry. For an entry w_main.win the library exports "_getVtableInfo_w_main@12"; ob_sanitize_ov_name replaces
// characters that a symbol can't have. The tables are valid as long as the library is loaded.
#pragma once

#include <cstdint>

struct COB_THIS;

struct ov_slot_function {
    std::uint16_t slot;
    void* function;
};

#pragma pack(push, 1)
struct ov_class_functions {
    std::uint32_t first;  // index into `functions` of ov_vtable_info
    std::uint32_t count;
    std::uint64_t reserved;
    std::uint16_t class_id;
};
#pragma pack(pop)
static_assert(sizeof(ov_class_functions) == 18);

struct ov_vtable_info {
    const ov_slot_function* functions;
    const ov_class_functions* classes;  // one for each class of the entry, in its order
};

// Sets `table` to null when the library has no functions for the entry.
using ov_get_vtable_info = void (*)(COB_THIS* session, std::uint32_t group_id, const ov_vtable_info** table);
