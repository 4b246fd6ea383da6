// Functions of an application that the Gridlet engine calls. It knows them by class and module index, and
// passes the addresses of its data, which it keeps.
#include "classes.h"
#include "convert.h"
#include "loader.h"
#include "numbers.h"
#include "prototypes.h"
#include "routineexec.h"
#include "shr/datetime.h"

namespace {

// False for types that it has no data of.
bool make_argument(COB_THIS* session, std::uint16_t type, const void* data, value_record& argument) {
    // Starts as a null of the wanted type, which is already the whole argument when the engine
    // passes no data.
    argument = {0, value_word::heap | value_flag::null, type};
    if (!data) return true;
    if (ot_type_attr(type) == 1) {
        expr_stack_slot slot{};
        numbers::visit(type, [&](auto number_type) {
            numbers::number<number_type> number;
            // Copied by bytes, so the engine's data need not be aligned for the number's type.
            std::memcpy(&number, data, sizeof number);
            numbers::put<number_type>(slot, number);
            return 0;
        });
        argument = slot.value;
        // A number kept in a cell would still point to what the local slot holds, so the argument
        // gets a cell of its own before the slot goes.
        if (argument.kind() == storage_kind::heap) ot_dup_heap_cell(session, &argument);
        return true;
    }
    argument.flags = value_word::heap;
    argument.set_pointer(data);
    if (!objmgr::has_data(argument) || type == type_blob) return false;
    // Up to here the argument points to the engine's data. The duplicate replaces that pointer, so
    // the routine works on a copy and the engine keeps its own.
    ot_duplicate_any(session, &argument);
    return true;
}

}  // namespace

expr_stack_slot* ot_func_call(COB_THIS* session, const ot_gridlet_call* call, const void* const* data) {
    ob_group* group = find_group(session, call->group_id);
    ob_class_entry* record = group ? ob_get_class_entry(session, &group, call->class_id) : nullptr;
    // The module index leads to a name entry, whose value is the index into the prototypes. That
    // index is checked against prototype_count before it is used below.
    const ob_lookup_entry* name = record ? record->prototype_names.entry(call->module_index) : nullptr;
    if (!name || !record->ext || name->value.as_uint() >= record->ext->prototype_count) return nullptr;
    std::vector<value_record> arguments(call->count);
    bool is_known = true;
    for (std::uint32_t i = 0; i < call->count; ++i)
        is_known = make_argument(session, call->types[i], data[i], arguments[i]) && is_known;
    // Uses group->id rather than call->group_id, since the class lookup got the group by address
    // and may have changed it. There is no object: the target is the class itself.
    const rt_call_target target{class_handle(group->id, call->class_id), nullptr, target_class, 0};
    std::uint16_t slot = record->prototypes[name->value.as_uint()].slot;
    // Runs only if every argument could be made. The result is the session's own return record and
    // not a copy; any other outcome gives null.
    if (is_known && rtRoutineExec(session, &target, arguments.data(), call->count, slot, 0, 0) == routine_ran)
        return session->last_return_record;
    for (value_record& argument : arguments) rtDataFree(session, &argument);
    return nullptr;
}
