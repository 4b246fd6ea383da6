/*
 * Builds arrays of constants that stand in the instructions behind the step. While the step has no
 * model, the p-code handlers make the array, and a copy of its header becomes the model. Later
 * runs build from the model alone. When that fails, make_list falls back on make_first_list, which
 * runs the handlers again.
 */
#include "liststeps.h"

#include "../../results.h"
#include "objmgr/plainvalues.h"
#include "steps.h"

namespace engine {

namespace {

std::optional<ob_array>* model_of(const rt_instruction* ip) {
    return static_cast<std::optional<ob_array>*>(ip->data);
}

std::span<const rt_instruction> constants_of(const rt_instruction* ip) {
    return {ip + 1, static_cast<std::size_t>(ip->a)};
}

// Gives the item the constant, with data of its own. False when there is no memory.
bool copy_constant(COB_THIS* session, value_record& item, const rt_instruction& constant) {
    item.bits = constant.bits;
    if (item.kind() != storage_kind::heap || item.type == type_string) return true;  // texts are lasting ones
    // Other heap types have their value in bits itself, so the item points into the instruction
    // just until copy_of_cell has read it. A decimal's bits are used as they are.
    if (item.type != type_decimal) item.set_pointer(&constant.bits);
    void* cell = values::copy_of_cell(session, item);
    // Set even when cell is null, so that the item never keeps a pointer into the instruction.
    item.set_pointer(cell);
    if (cell && item.type == type_decimal) round_decimal(cell, constant.data, item);
    return cell;
}

// Makes an array of the constants. Null when there is no memory.
ob_array* list_like(COB_THIS* session, const ob_array& model, std::span<const rt_instruction> constants) {
    ob_array* made = values::make_unwritten_twin(session, model, static_cast<std::uint32_t>(constants.size()),
                                                 {constants[0].a, constants[0].b});
    const value_record empty{0, static_cast<std::uint16_t>(model.item_flags & ~value_flag::declared),
                             model.item_type};
    bool has_room = made;
    // The inner loop advances i, so each run starts at the first unwritten item. After a failed
    // copy the loop still goes on: if the second of five fails, the others behind it are set to
    // empty, and the array can be freed as a whole.
    for (std::uint32_t i = 0; made && i < constants.size();)
        for (value_record& item : made->run(i)) {
            item = empty;
            has_room = has_room && copy_constant(session, item, constants[i]);
            ++i;
        }
    if (made && !has_room) ob_free_array(session, made);
    return has_room ? made : nullptr;
}

position make_first_list(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    const std::uint16_t* end = at->translated->code->code + ip[1].c;
    // An exception or a failed routine ends the loop before the end of the list. Then no model is
    // kept.
    while (session->pcode_pc != end && !session->pending_exception && !session->routine_failed)
        call_handler(session, session->pcode_pc);
    value_record& made = slot(at, ip->c).value;
    if (session->pcode_pc == end && made.is_array() && made.bits) {
        // The first array gives way to one that is made as all later ones are, from the instruction's
        // constants.
        auto* first = made.pointer<ob_array>();
        *model_of(ip) = *first;
        // If this fails, the handlers' array stays in the slot as the result.
        if (ob_array* list = list_like(session, *first, constants_of(ip))) {
            made.set_pointer(list);
            ob_free_array(session, first);
        }
    }
    return proceed(session, ip + 1 + ip->a, at);
}

}  // namespace

position make_list(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const std::optional<ob_array>& model = *model_of(ip);
    ob_array* made = model ? list_like(session, *model, constants_of(ip)) : nullptr;
    if (!made) [[unlikely]]
        return make_first_list(session, ip, at);
    constexpr std::uint16_t of_items = value_flag::storage | value_flag::reference_mode;
    constexpr std::uint16_t of_arrays = value_flag::array | (value_word::heap & value_flag::storage);
    expr_stack_slot& to = slot(at, ip->c);
    to.value.set_pointer(made);
    // The items' own storage and reference bits would describe the slot wrongly: it holds an array
    // on the heap, whatever its items are.
    put_type(to, made->item_type, static_cast<std::uint16_t>((made->item_flags & ~of_items) | of_arrays));
    to.group_id = static_cast<std::uint16_t>(ip->b);
    to.flags = expr_stack_slot::owns_value;
    ip += 1 + ip->a;
    NEXT(ip, at);
}

}  // namespace engine
