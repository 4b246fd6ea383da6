// Storage of type records. Each lies in a slot with its header and its class extension; slots come in blocks
// and never move, so a record found once stays where it is while types are added.
#pragma once

#include "objmgr/typedef.h"

namespace objmgr {

// Adds cleared records to the table's capacity.
[[nodiscard]] bool add_type_slots(COB_THIS* session, ob_type_descript* descriptors, std::uint32_t count,
                                  shr_subpool subpool);
// Gives the record its class extension.
void make_class(ob_class_entry* record);
// Counts the events and functions of a class anew, since lists are allocated with these counts.
void count_prototypes(const ob_class_entry* record);
// The record behind an own or inherited type; null for a deleted type and for one of another group.
ob_class_entry* record_of(const ob_typedef* types, const ob_lookup_entry& name);
// Sets or clears a flag of a record.
inline void set_flag(std::uint16_t& flags, std::uint16_t flag, bool on) {
    flags = static_cast<std::uint16_t>(on ? flags | flag : flags & ~flag);
}

}  // namespace objmgr
