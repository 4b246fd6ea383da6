// Operands that lead to an item of an array: as the place that is assigned to, or by a reference packet.
#pragma once

#include "objmgr/arrays.h"
#include "objmgr/objects.h"
#include "values/assign.h"

namespace objmgr {

// Values of ot_refpak::item_index in packets to a variable. is_item: the variable is an item of an array.
// keeps_array: the same, and the array must be freed with the packet (free_waiting_array).
inline constexpr std::uint32_t is_item = 1, keeps_array = 2;
// Frees the array that ends with the packet. This may run a script.
void free_waiting_array(COB_THIS* session, const ot_refpak* packet);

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
// Whether the address lies in the array's memory, even if the item there has been cut off.
inline bool has_item(const ob_array& array, const void* item) {
    if (!array.is_unbounded()) return lies_in(item, array.items, array.count);
    for (std::uint32_t i = 0; i < array.elements()->room; i += i + ob_dynarray::first_block)
        if (lies_in(item, array.elements()->at(i), i + ob_dynarray::first_block)) return true;
    return false;
}

// Returns the array whose item the packet finds by the field and the position; null for other packets, and
// for those with a callback, which tells a window or another session of a change and needs the field.
inline const ob_array* array_of_field(const expr_stack_slot& slot) {
    if (!slot.value.is_packet() || !slot.value.bits) return nullptr;
    const auto* packet = slot.value.pointer<ot_refpak>();
    if (packet->kind != refpak_field_item || packet->update_callback || !packet->target) return nullptr;
    const value_record* fields = static_cast<OB_OBJECT*>(packet->target)->fields;
    if (!fields || !fields[packet->field_index].is_array()) return nullptr;
    const value_record& field = fields[packet->field_index];
    return field.kind() == storage_kind::heap ? field.pointer<ob_array>() : nullptr;
}

// Called before an array is replaced or emptied: arguments that find its items by the field and the position
// refer to the items themselves from now on. Returns whether an argument still needs the array.
bool keep_items_of_arguments(COB_THIS* session, const ob_array& array);

}  // namespace objmgr
