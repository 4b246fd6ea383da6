// Calls of members that a class looks up when the program runs (openclasses.h): its function `invokemethod`
// gets the operands in an array, which lends them.
#include "objects/objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/backing.h"
#include "objmgr/calls.h"
#include "objmgr/callscopes.h"
#include "objmgr/openclasses.h"
#include "values/arrays.h"
#include "values/convert.h"

namespace {

// Returns null after a runtime error. The operands still own the items, which stay when the array is freed.
ob_array* array_of_operands(COB_THIS* session, std::uint32_t count) {
    ob_array* array = ot_array_create_unbounded(session, class_handle(no_index, type_any), 0);
    if (!array) return nullptr;
    // Set before the first item is stored, so that freeing a half-filled array on the error path
    // also leaves the operands' data alone.
    array->owns_items = false;
    // The top lies past the last operand: with three operands, the first is at top - 3.
    const expr_stack_slot* first = session->expr_stack_top - count;
    for (std::uint32_t i = 0; i < count; ++i) {
        value_record* item = array_item(array, i);
        if (!item) {
            ob_free_array(session, array);
            return nullptr;
        }
        *item = first[i].value;
        item->flags |= value_flag::takes_any;
    }
    return array;
}

}  // namespace

// Gives the native function that handles such calls directly, or null if the call must go through
// `invokemethod`. The direct way is open only while that slot holds a system routine; a routine of
// another kind has to run itself.
object_backing::member_call* objmgr::find_open_call(COB_THIS* session, const OB_RUNTIME_CLASS& its_class) {
    const open_class* open = find_open_class(session, class_handle(its_class.group->id, its_class.class_id));
    const std::span<const backing_function> backings =
        open ? backings_of(open->id) : std::span<const backing_function>();
    if (backings.empty()) return nullptr;
    const ob_called_routine body = find_routine(session, &its_class, open->invokemethod);
    return body && body.prototype().kind() == routine_system ? backings[0]().own_call() : nullptr;
}

bool objmgr::run_open_call(COB_THIS* session, object_backing::member_call& call, OB_OBJECT* object,
                           const named_operands& called) {
    // The operands are addressed from expr_stack_top afterwards, so this relies on begin_call
    // leaving the top where it is. If it fails, there is no frame to end.
    if (!begin_call(session, object)) return false;
    const bool is_done = call(session, called.name, {session->expr_stack_top - called.count, called.count});
    end_call(session);
    return is_done && !session->stop_requested;
}

ob_status objmgr::call_open_member(COB_THIS* session, const OB_RUNTIME_CLASS& its_class, OB_OBJECT* object,
                                   const named_operands& called, value_record* result) {
    const open_class* open = find_open_class(session, class_handle(its_class.group->id, its_class.class_id));
    // The same status as for an unknown name, so a class that is not open reports an ordinary
    // missing function.
    if (!open) return status::routine_not_found;
    if (object_backing::member_call* const call = find_open_call(session, its_class)) {
        const bool is_done = run_open_call(session, *call, object, called);
        if (is_done && result) take_result(session, result);
        return is_done ? status::ok : status::fail;
    }
    ob_array* array = array_of_operands(session, called.count);
    if (!array) return status::fail;
    // The parameters of `invokemethod`: the name, the number of operands and the array with them.
    value_record arguments[] = {{0, value_word::heap, type_string},
                                {called.count, value_word::inline16, type_uint},
                                {0, value_word::array, type_any}};
    // The argument is marked as heap data, which a call may take over, so it gets its own copy of
    // the name.
    arguments[0].set_pointer(ob_dup_string(session, called.name));
    arguments[2].set_pointer(array);
    // Calls by slot and without a name. A failed lookup then gives no_vtable_entry, not
    // routine_not_found, so invoke cannot come back here and recurse.
    return its_class.invoke(session, object, {open->invokemethod}, std::size(arguments), arguments, result);
}
