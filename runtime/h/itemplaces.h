// Operands that lead to an item of an array: as the place that is assigned to, or by a reference packet.
#pragma once

#include "arrays.h"
#include "assign.h"

namespace objmgr {

inline bool is_item_place(const expr_stack_slot& slot) {
    return slot.flags & expr_stack_slot::item && !slot.value.is_packet();
}

// The item that the slot leads to; null when there is none.
inline const void* item_of(const expr_stack_slot& slot) {
    if (is_item_place(slot)) return slot.value.pointer<void>();
    if (!slot.value.is_packet() || !slot.value.bits) return nullptr;
    const auto* packet = slot.value.pointer<ot_refpak>();
    return packet->kind == refpak_variable && packet->item_index ? packet->target : nullptr;
}

inline bool lies_in(const void* item, const value_record* first, std::uint32_t count) {
    return item >= first && item < first + count;
}
// Items that were given up count too, as long as their memory is there.
inline bool has_item(const ob_array& array, const void* item) {
    if (!array.is_unbounded()) return lies_in(item, array.items, array.count);
    for (std::uint32_t i = 0; i < array.elements()->room; i += i + ob_dynarray::first_block)
        if (lies_in(item, array.elements()->at(i), i + ob_dynarray::first_block)) return true;
    return false;
}

}  // namespace objmgr
