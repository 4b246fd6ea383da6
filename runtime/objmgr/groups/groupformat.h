// A compiled group as a library entry holds it:
//
//   header (8 bytes)      format version, system type of the main object, flags
//   group record (24)     name, time stamps, flags
//   global symbols, constant pool, shared variables, types
//   inheritances          the last one is empty; older entries end before them
//   foreign declarations  likewise
//
// Little-endian. The version tells the layout; older ones are still read as far as global symbols.
#pragma once

#include "objmgr/group.h"

namespace objmgr {

struct group_entry_header {
    std::uint32_t version;
    std::uint16_t system_type;
    std::uint16_t flags;

    static constexpr std::uint16_t compiled = 1;
};
static_assert(sizeof(group_entry_header) == 8);

inline constexpr std::uint32_t oldest_group_version = 0x10000;

// Checks, once after reading, every count, offset, index and chain of ancestors that the runtime later
// follows unchecked, since an entry may be damaged. References that lead nowhere are only unset, because
// editing leaves such behind. Returns false when the group is unusable.
[[nodiscard]] bool check_group(ob_group* group);
// Checks a group of which only the global symbols were read.
[[nodiscard]] bool check_global_symbols(const ob_group* group);

// How a class in another entry was when this group was compiled:
//
//   the class there                     class_id                               used_fields
//   the nearest ancestor there of a     id of the class in this group          0
//     class of this group
//   a main class that this group uses   its global symbol, from 1              1 + number of its own fields
//   another type that this group uses   id of the type in this group           1 + number of fields or items
//
// The id of a class of this group can't be taken for a global symbol (is_group_class).
struct class_inheritance {
    std::uint64_t digest;
    std::uint16_t class_id;  // 0 ends the list
    std::uint16_t slots, own_slots;
    std::uint16_t used_fields;

    bool is_of_ancestor() const { return !used_fields; }
    bool is_of_main() const { return used_fields && !is_group_class(class_id); }
    bool is_of_type() const { return used_fields && is_group_class(class_id); }
};
static_assert(sizeof(class_inheritance) == 16);

// The digest of a declaration in another entry, beside its class_inheritance: for a class digests::kind, for
// a global function its arguments and result, for a global variable its type.
struct foreign_declaration {
    std::uint64_t digest;
    // As class_inheritance::class_id; for a function or variable its global symbol, from 1.
    std::uint16_t id;
    std::uint16_t spare;
    std::uint32_t bounds;  // digests::bounds; 0 in older entries
};
static_assert(sizeof(foreign_declaration) == sizeof(class_inheritance));

// Writes what the group uses from other entries, which is compared when the group is loaded. Code names
// inherited functions and fields by number, so with another version of an ancestor it would call the wrong
// ones.
std::uint32_t write_inheritances(COB_THIS* session, const ob_group* group);
[[nodiscard]] bool read_inheritances(COB_THIS* session, ob_group* group);
// Updates the ids of ancestors in other libraries, before classes get their tables.
void renumber_ancestors(COB_THIS* session, ob_group* group);
// Whether the classes still fit their ancestors in other libraries; if not, library_fault() tells which one.
[[nodiscard]] bool fits_ancestors(COB_THIS* session, ob_group* group);
// Whether what a global symbol was just resolved to is still declared as when the group was compiled.
[[nodiscard]] bool fits_symbol(COB_THIS* session, ob_group* group, std::uint32_t symbol,
                               const ob_glbsym_entry& found);

}  // namespace objmgr
