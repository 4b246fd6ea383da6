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

// Checks what a damaged entry may hold, once after reading: every count, offset, index and way to an ancestor
// that the runtime follows without a look. What merely leads nowhere is unset, for editing leaves such things
// behind; false means that the group is unusable.
[[nodiscard]] bool check_group(ob_group* group);
// The part that a group has of which only the global symbols were read.
[[nodiscard]] bool check_global_symbols(const ob_group* group);

// What a class had from its nearest ancestor of another entry when it was compiled; or what a class of
// another entry was like that this one uses.
struct class_inheritance {
    std::uint64_t digest;
    // 0 behind the last one. A main class that is used has its global symbol here, from 1; other types have
    // their number in the group.
    std::uint16_t class_id;
    std::uint16_t slots, own_slots;
    std::uint16_t used_fields;  // from 1, of a main class only its own ones; 0 for an ancestor

    bool is_of_ancestor() const { return !used_fields; }
    bool is_of_main() const { return used_fields && !is_group_class(class_id); }
    bool is_of_type() const { return used_fields && is_group_class(class_id); }
};
static_assert(sizeof(class_inheritance) == 16);

// What something of another entry was declared as, beside what an inheritance tells: of a class what it is
// (digests::kind), of a global function its arguments and result, of a global variable its type.
struct foreign_declaration {
    std::uint64_t digest;
    // As class_inheritance has it. Functions and variables have their global symbol here, too.
    std::uint16_t id;
    std::uint16_t spare;
    std::uint32_t bounds;  // digests::bounds; 0 in older entries
};
static_assert(sizeof(foreign_declaration) == sizeof(class_inheritance));

// What its classes have from those of other entries. Code names inherited functions and fields by their
// numbers, so a library that is added to a program with another version of an ancestor would call the wrong
// ones.
std::uint32_t write_inheritances(COB_THIS* session, const ob_group* group);
[[nodiscard]] bool read_inheritances(COB_THIS* session, ob_group* group);
// Before classes get their tables from ancestors in other libraries.
void renumber_ancestors(COB_THIS* session, ob_group* group);
// False when one does not fit its ancestor in another library, which library_fault tells then.
[[nodiscard]] bool fits_ancestors(COB_THIS* session, ob_group* group);
// The same for what the group uses, by the global symbol that has just been resolved.
[[nodiscard]] bool fits_symbol(COB_THIS* session, ob_group* group, std::uint32_t symbol,
                               const ob_glbsym_entry& found);

}  // namespace objmgr
