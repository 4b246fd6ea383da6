#include "distrib/servedobjects.h"

#include "engine/engine.h"
#include "engine/pendingexception.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "objmgr/callscopes.h"
#include "objmgr/crossing.h"
#include "objmgr/linker.h"
#include "systemtypes/base.h"

namespace distrib {

bool may_travel(COB_THIS* session, const OB_RUNTIME_CLASS* its_class) {
    return its_class &&
           ob_get_system_class(session, class_handle(its_class->group->id, its_class->class_id)) ==
               system_type::nonvisualobject::id;
}

OB_OBJECT* make_for_others(COB_THIS* session, const std::u16string& class_name, value_record& holder) {
    holder = {0, value_word::heap, system_type::kernobject::id};
    const OB_RUNTIME_CLASS* const its_class =
        ob_get_local_session(session)->getRuntimeClass(class_name.c_str());
    if (!may_travel(session, its_class) || is_system_class(its_class->class_id)) return nullptr;
    value_record made{};
    if (ob_create_object_using(session, &made, nullptr, class_name.c_str()) < 0 || !made.bits) return nullptr;
    objmgr::hold_received(&holder, made.pointer<OB_OBJECT>(), false);
    return holder.pointer<OB_OBJECT>();
}

failure take_script_error(COB_THIS* session) {
    if (!session->run->current_error && !session->pending_exception) return {};
    rt_error_record* error = std::exchange(session->run->current_error, nullptr);
    if (!error && session->pending_exception)
        error = engine::error_of_exception(session, session->pending_exception);
    failure told = failure_of(error);
    rt_free_error_struct(session, error);
    engine::set_pending_exception(session, nullptr);
    return told;
}

failure failure_of(const rt_error_record* error) {
    if (!error) return fail(failures::internal);
    const auto text = [](const char16_t* units) { return std::u16string(units ? units : u""); };
    return {status::fail,
            error->number,
            text(error->text),
            error->line,
            text(error->group_name),
            text(error->class_name),
            text(error->routine_name)};
}

failure fire_connection_event(COB_THIS* session, std::uint16_t event, const connect_texts& who,
                              std::uint16_t& result) {
    // An exception that the script does not handle is returned to the client.
    const objmgr::nesting_scope nesting(session);
    value_record arguments[3];
    const std::u16string* const texts[] = {&who.user, &who.password, &who.connect_string};
    for (int i = 0; i < 3; ++i) {
        arguments[i] = {0, value_word::heap, type_string};
        arguments[i].set_pointer(ob_dup_string(session, texts[i]->c_str()));
    }
    const rt_call_target application{0, session->appl_object, target_object, 1};
    const std::uint32_t ran = rtRoutineExec(session, &application, arguments, 3, event, 1, 0);
    for (value_record& argument : arguments) ot_free_out_node(session, &argument);
    failure error = take_script_error(session);
    if (!error && ran != routine_ran && ran != routine_absent) error = fail(failures::internal);
    if (const expr_stack_slot* const given = !error && ran == routine_ran ? rtReturnValGet(session) : nullptr)
        result = given->value.as_uint();
    rtReturnValFree(session);
    return error;
}

}  // namespace distrib
