// Where assignments go. The first operand word of an opcode that assigns says what the lvalue below the value
// is: 0 the address of a record, 1 a reference packet that is only lent, 2 the operand's own packet.
#pragma once

#include "arithmetic.h"

namespace engine {

// The place that an assignment writes to. It has neither record nor packet when the place could not be found.
struct target {
    value_record* record = nullptr;
    ot_refpak* packet = nullptr;

    explicit operator bool() const { return record || packet; }
    // Returns what the place holds. When the packet's object is gone, raises an error and returns null.
    value_record* current(COB_THIS* session) const {
        return packet ? objmgr::packet_target(session, *packet) : record;
    }
};

inline target target_in(const expr_stack_slot& lvalue, std::uint16_t form) {
    if (!(lvalue.flags & expr_stack_slot::holds_address)) return {};
    if (form == 0) return {lvalue.value.pointer<value_record>()};
    return {nullptr, lvalue.value.pointer<ot_refpak>()};
}

template <std::uint16_t type>
inline void store(COB_THIS* session, const target& to, const numbers::number<type>& value, bool null) {
    if (to.packet)
        values::assign_number<type>(session, to.packet, value, null);
    else if (to.record)
        values::store_as_declared<type>(session, to.record, value, null);
}

// Gives the record a copy of its constant: a variable's first value may be a constant that others share.
inline void own_constant(COB_THIS* session, value_record& record, std::uint16_t group_id) {
    if (record.kind() != storage_kind::constant) [[likely]]
        return;
    ob_group* group = group_id == no_index ? session->current_group : ob_group_data_srch(session, group_id);
    ot_copy_const_to_heap(session, group, &record);
}

}  // namespace engine
