// What operands share while their routine calls another: in s + f(), the text of s, which f may replace.
//
// An argument that refers to an item of an array goes on naming it when the array is replaced: the outermost
// one gets the array, which ends with its call. That of a field is found by the field until then.
#include "engine/itemplaces.h"
#include "objmgr/calls.h"
#include "objmgr/lifetimes.h"
#include "objmgr/plainvalues.h"
#include "values/convert.h"

using objmgr::array_of_field, objmgr::has_item, objmgr::is_item_place, objmgr::item_of;

// The packet of an item may have to wait for further arguments of its call. Then the array that was left to
// it stays as long as the packet.
struct ob_waiting_array {
    const ot_refpak* packet;
    ob_array* left;
    ob_waiting_array* next;
};

namespace {

std::span<ob_shared_operand> shared_operands(const COB_THIS* session) {
    auto* stacks = reinterpret_cast<ob_call_stacks*>(session->expr_stack_base);
    return {stacks->shared, session->shared_operands};
}

// Whether a variable's slot has the argument that a read-only parameter borrows.
bool shares_data(const expr_stack_slot& slot) {
    if (slot.flags & (expr_stack_slot::holds_address | expr_stack_slot::owns_value)) return false;
    bool shares = slot.flags & expr_stack_slot::variable
                      ? slot.value.reference_mode() == value_flag::read_only
                      : slot.flags & expr_stack_slot::shares_value;
    return shares && objmgr::has_data(slot.value);
}

void take_over(expr_stack_slot& slot) {
    slot.value.flags &= ~value_flag::reference_mode;
    slot.flags &= ~expr_stack_slot::shares_value;
    if (!(slot.flags & expr_stack_slot::variable)) slot.flags |= expr_stack_slot::owns_value;
}

// Operands lose the places that they have in the array: what is assigned there is dropped. The answer is the
// outermost argument that refers to an item, which lasts longest.
ob_shared_operand* detach_items(COB_THIS* session, const ob_array& array) {
    ob_shared_operand* argument = nullptr;
    for (ob_shared_operand& each : shared_operands(session)) {
        const void* item = item_of(*each.slot);
        if (!item || !has_item(array, item)) continue;
        if (is_item_place(*each.slot)) {
            each.slot->value = {0, value_flag::null, each.slot->value.type};
            each.slot->flags = 0;
        } else if (!argument && !each.left) {
            argument = &each;
        }
    }
    return argument;
}

// An operand that waits for further ones is none.
bool is_argument(const COB_THIS* session, const expr_stack_slot* slot) {
    const ob_routine_instance* its = session->call_stack_list;
    while (its && its->variables > slot) its = its->below;
    return its && slot < its->variables + its->argument_count;
}

void name_item(COB_THIS* session, ot_refpak& packet, const ob_array& array) {
    if (packet.item_index >= array.size()) return;
    value_record* item = &array.run(packet.item_index).front();
    const std::uint16_t class_group =
        is_class_type(item->type) ? array.group_of_items(packet.class_group) : std::uint16_t{no_index};
    ob_clear_instance_ref(session, &packet.target);
    packet = {refpak_variable, class_group, item->type, item->flags, item};
    packet.item_index = objmgr::is_item;
}

bool refers_to_left(const ob_shared_operand& operand) {
    const void* item = item_of(*operand.slot);
    return item && has_item(*operand.left, item);
}

// Without memory the array stays as long as the session.
void let_wait(COB_THIS* session, const ob_shared_operand& operand) {
    void* block = shr_heap_alloc(session->heap, sizeof(ob_waiting_array), session->value_subpool);
    if (!block) return;
    auto* packet = operand.slot->value.pointer<ot_refpak>();
    packet->item_index = objmgr::keeps_array;
    ob_waiting_array*& last = session->lifetimes->waiting_arrays;
    last = new (block) ob_waiting_array{packet, operand.left, last};
}

}  // namespace

void objmgr::free_waiting_array(COB_THIS* session, const ot_refpak* packet) {
    ob_waiting_array** place = &session->lifetimes->waiting_arrays;
    while (*place && (*place)->packet != packet) place = &(*place)->next;
    if (!*place) return;
    const ob_waiting_array ended = **place;
    shr_heap_free(session->heap, std::exchange(*place, ended.next));
    ob_free_array(session, ended.left);
}

bool objmgr::keep_items_of_arguments(COB_THIS* session, const ob_array& array) {
    bool is_needed = false;
    for (const ob_shared_operand& each : shared_operands(session)) {
        if (array_of_field(*each.slot) == &array && is_argument(session, each.slot))
            name_item(session, *each.slot->value.pointer<ot_refpak>(), array);
        const void* item = is_item_place(*each.slot) ? nullptr : item_of(*each.slot);
        is_needed |= item && has_item(array, item);
    }
    return is_needed;
}

void objmgr::note_shared_operands(COB_THIS* session, const ob_routine_instance* opened) {
    auto* stacks = reinterpret_cast<ob_call_stacks*>(session->expr_stack_base);
    expr_stack_slot* first = opened->below ? opened->below->operands() : session->expr_stack_base;
    const expr_stack_slot* end = opened->variables + opened->argument_count;
    for (expr_stack_slot* slot = first; slot < end; ++slot)
        if (shares_data(*slot) || item_of(*slot) || (slot >= opened->variables && array_of_field(*slot)))
            stacks->shared[session->shared_operands++] = {slot, nullptr};
}

void objmgr::forget_shared_operands(COB_THIS* session, const ob_routine_instance* ended) {
    expr_stack_slot* first = ended->below ? ended->below->operands() : session->expr_stack_base;
    while (session->shared_operands) {
        ob_shared_operand last = shared_operands(session).back();
        if (last.slot < first) return;
        --session->shared_operands;
        if (!last.left) continue;
        if (last.slot < ended->variables && refers_to_left(last))
            let_wait(session, last);
        else
            ob_free_array(session, last.left);
    }
}

bool objmgr::forget_shared_operands_quietly(COB_THIS* session, const ob_routine_instance* ended) {
    for (; session->shared_operands; --session->shared_operands) {
        const ob_shared_operand& last = shared_operands(session).back();
        if (last.slot < ended->below->operands()) break;
        if (last.left) return false;
    }
    return true;
}

// One operand takes it, others get copies.
bool objmgr::leave_cell_to_operand(COB_THIS* session, const void* cell) {
    bool taken = false;
    for (const ob_shared_operand& each : shared_operands(session)) {
        if (each.slot->value.pointer<void>() != cell || !shares_data(*each.slot)) continue;
        if (std::exchange(taken, true)) ot_duplicate_any(session, &each.slot->value);
        take_over(*each.slot);
    }
    return taken;
}

// For an argument that refers to an item the array stays until the call has ended.
bool objmgr::leave_array_to_operand(COB_THIS* session, ob_array* array) {
    ob_shared_operand* argument = detach_items(session, *array);
    if (leave_cell_to_operand(session, array)) return true;
    if (argument) argument->left = array;
    return argument;
}

bool objmgr::leave_items_to_operand(COB_THIS* session, const ob_array& array) {
    return detach_items(session, array);
}

bool objmgr::is_shared_by_operand(const COB_THIS* session, const void* cell) {
    std::span<ob_shared_operand> all = shared_operands(session);
    return std::any_of(all.begin(), all.end(), [cell](const ob_shared_operand& each) {
        return each.slot->value.pointer<void>() == cell && shares_data(*each.slot);
    });
}

bool objmgr::shares_array_with_operand(const COB_THIS* session, const ob_array& array) {
    const bool has_data =
        array.may_own_cells() && !values::refers_to_object({0, array.item_flags, array.item_type});
    std::span<ob_shared_operand> all = shared_operands(session);
    return std::any_of(all.begin(), all.end(), [&](const ob_shared_operand& each) {
        if (shares_data(*each.slot)) return has_data || each.slot->value.pointer<ob_array>() == &array;
        const void* item = item_of(*each.slot);
        return item ? has_item(array, item) : array_of_field(*each.slot) == &array;
    });
}
