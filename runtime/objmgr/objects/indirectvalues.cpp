#include "indirectvalues.h"

#include "engine/routineexec.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/nativecalls.h"

namespace {

value_record* empty_value(COB_THIS* session, std::uint16_t type) {
    auto* made = static_cast<value_record*>(
        shr_heap_alloc(session->heap, sizeof(value_record), session->record_subpool));
    if (made) *made = objmgr::null_of_type(session, session->system_typedef_group, type, false);
    return made;
}

}  // namespace

value_record* ob_get_indirect_obdata(COB_THIS* session, OB_OBJECT* object, ob_indirect_value* wanted) {
    if (!wanted->getter) return empty_value(session, wanted->type);
    const rt_call_target target{0, object, target_object, 0};
    const bool ran = rtRoutineExecByName(session, wanted->getter, &target, nullptr, 0, 0, 0) == routine_ran;
    expr_stack_slot* given = ran ? rtReturnValGet(session) : nullptr;
    if (!given) return nullptr;
    const value_record& value = given->value;
    ob_group* system = session->system_typedef_group;
    if (!wanted->item_name && is_system_class(value.type) && ob_is_type_enum(session, system, value.type))
        wanted->item_name = ob_get_enum_item_name(session, system, value.type, value.as_int());
    return &given->value;
}
