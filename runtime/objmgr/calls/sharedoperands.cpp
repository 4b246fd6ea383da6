// Data that operands share while their routine calls another: in s + f(), the text of s, which f may replace.
//
// An argument that refers to an item of an array still does so when the array is replaced: the outermost such
// argument gets the old array, which is freed after its call. Until then an array in a field is found through
// the field.
#include "engine/itemplaces.h"
#include "objmgr/calls.h"
#include "objmgr/lifetimes.h"
#include "objmgr/plainvalues.h"
#include "sharedchains.h"
#include "values/convert.h"

using objmgr::array_of_field, objmgr::has_item, objmgr::is_item_place, objmgr::item_of;

// An array that was left to a packet for one of its items. The packet may have to wait for further arguments
// of its call, and the array is freed with it.
struct ob_waiting_array {
    const ot_refpak* packet;
    ob_array* left;
    ob_waiting_array* next;
};

namespace {

ob_call_stacks& stacks_of(const COB_THIS* session) {
    return *reinterpret_cast<ob_call_stacks*>(session->expr_stack_base);
}
ob_shared_chains& chains_of(const COB_THIS* session) {
    return *reinterpret_cast<ob_shared_chains*>(&stacks_of(session) + 1);
}

constexpr std::uint32_t items = 0;
std::uint32_t chain_of(std::uint64_t data) {
    return 1 + static_cast<std::uint32_t>(data * 0x9E3779B97F4A7C15 >> (64 - ob_shared_chains::bits));
}

// To walk along a chain: for (auto* each = innermost(session, chain); each; each = next(session, *each))
ob_shared_operand* numbered(const COB_THIS* session, std::uint32_t number) {
    return number ? &stacks_of(session).shared[number - 1] : nullptr;
}
ob_shared_operand* innermost(const COB_THIS* session, std::uint32_t chain) {
    return numbered(session, chains_of(session).innermost[chain]);
}
ob_shared_operand* next(const COB_THIS* session, const ob_shared_operand& after) {
    return numbered(session, chains_of(session).links[&after - stacks_of(session).shared].below);
}

void push(COB_THIS* session, expr_stack_slot* slot, std::uint32_t chain) {
    ob_shared_chains& chains = chains_of(session);
    stacks_of(session).shared[session->shared_operands] = {slot, nullptr};
    chains.links[session->shared_operands] = {chain, chains.innermost[chain]};
    chains.innermost[chain] = ++session->shared_operands;
}
const ob_shared_operand& last_of(const COB_THIS* session) {
    return stacks_of(session).shared[session->shared_operands - 1];
}
void pop(COB_THIS* session) {
    ob_shared_chains& chains = chains_of(session);
    const auto [chain, below] = chains.links[--session->shared_operands];
    chains.innermost[chain] = below;
}

// Whether an operand, or a variable that is a read-only parameter, borrows its data.
bool shares_data(const expr_stack_slot& slot) {
    if (slot.flags & (expr_stack_slot::holds_address | expr_stack_slot::owns_value)) return false;
    bool shares = slot.flags & expr_stack_slot::variable
                      ? slot.value.reference_mode() == value_flag::read_only
                      : slot.flags & expr_stack_slot::shares_value;
    return shares && objmgr::has_data(slot.value);
}

bool shares(const ob_shared_operand& operand, const void* cell) {
    return operand.slot->value.pointer<void>() == cell && shares_data(*operand.slot);
}
const ob_shared_operand* innermost_with(const COB_THIS* session, const void* cell) {
    return innermost(session, chain_of(reinterpret_cast<std::uintptr_t>(cell)));
}

void take_over(expr_stack_slot& slot) {
    slot.value.flags &= ~value_flag::reference_mode;
    slot.flags &= ~expr_stack_slot::shares_value;
    if (!(slot.flags & expr_stack_slot::variable)) slot.flags |= expr_stack_slot::owns_value;
}

// Empties operands that are to assign to an item of the array: what is assigned there is dropped. Returns the
// outermost argument that refers to an item, which lasts longest.
ob_shared_operand* detach_items(COB_THIS* session, const ob_array& array) {
    ob_shared_operand* argument = nullptr;
    for (auto* each = innermost(session, items); each; each = next(session, *each)) {
        const void* item = item_of(*each->slot);
        if (!item || !has_item(array, item)) continue;
        if (is_item_place(*each->slot)) {
            each->slot->value = {0, value_flag::null, each->slot->value.type};
            each->slot->flags = 0;
        } else if (!each->left) {
            argument = each;
        }
    }
    return argument;
}

// Whether the slot is an argument of a running routine, not an operand that waits for further ones.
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

// Keeps an array until its packet is freed; when memory runs out, as long as the session.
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
    for (const auto* each = innermost(session, items); each; each = next(session, *each)) {
        if (array_of_field(*each->slot) == &array && is_argument(session, each->slot))
            name_item(session, *each->slot->value.pointer<ot_refpak>(), array);
        const void* item = is_item_place(*each->slot) ? nullptr : item_of(*each->slot);
        is_needed |= item && has_item(array, item);
    }
    return is_needed;
}

void objmgr::note_shared_operands(COB_THIS* session, const ob_routine_instance* opened) {
    expr_stack_slot* first = opened->below ? opened->below->operands() : session->expr_stack_base;
    const expr_stack_slot* end = opened->variables + opened->argument_count;
    for (expr_stack_slot* slot = first; slot < end; ++slot) {
        if (shares_data(*slot))
            push(session, slot, chain_of(slot->value.bits));
        else if (item_of(*slot) || (slot >= opened->variables && array_of_field(*slot)))
            push(session, slot, items);
    }
}

void objmgr::forget_shared_operands(COB_THIS* session, const ob_routine_instance* ended) {
    expr_stack_slot* first = ended->below ? ended->below->operands() : session->expr_stack_base;
    while (session->shared_operands) {
        const ob_shared_operand last = last_of(session);
        if (last.slot < first) return;
        pop(session);
        if (!last.left) continue;
        if (last.slot < ended->variables && refers_to_left(last))
            let_wait(session, last);
        else
            ob_free_array(session, last.left);
    }
}

bool objmgr::forget_shared_operands_quietly(COB_THIS* session, const ob_routine_instance* ended) {
    for (; session->shared_operands; pop(session)) {
        const ob_shared_operand& last = last_of(session);
        if (last.slot < ended->below->operands()) break;
        if (last.left) return false;
    }
    return true;
}

// One operand takes over the data, others get copies.
bool objmgr::leave_cell_to_operand(COB_THIS* session, const void* cell) {
    bool taken = false;
    for (const auto* each = innermost_with(session, cell); each; each = next(session, *each)) {
        if (!shares(*each, cell)) continue;
        if (std::exchange(taken, true)) ot_duplicate_any(session, &each->slot->value);
        take_over(*each->slot);
    }
    return taken;
}

// If only an argument refers to an item, it keeps the array until its call has ended.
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
    for (const auto* each = innermost_with(session, cell); each; each = next(session, *each))
        if (shares(*each, cell)) return true;
    return false;
}

bool objmgr::shares_array_with_operand(const COB_THIS* session, const ob_array& array) {
    const bool has_data =
        array.may_own_cells() && !values::refers_to_object({0, array.item_flags, array.item_type});
    if (is_shared_by_operand(session, &array)) return true;
    const std::span all(stacks_of(session).shared, session->shared_operands);
    if (has_data && std::ranges::any_of(all, [](const auto& each) { return shares_data(*each.slot); }))
        return true;
    for (const auto* each = innermost(session, items); each; each = next(session, *each))
        if (const void* item = item_of(*each->slot);
            item ? has_item(array, item) : array_of_field(*each->slot) == &array)
            return true;
    return false;
}
