// The event "error", in which scripts decide what happens after a failed call to another program.
#include <span>
#include <vector>

#include "distrib/servers.h"
#include "engine/routineexec.h"
#include "systemtypes/enumerations.h"
#include "values/assign.h"

namespace distrib {

using action_item = system_type::exceptionaction::item;

std::uint32_t fire_error_event(COB_THIS* session, OB_OBJECT* object, const error_event& event,
                               const failure& why, std::int16_t& action, value_record* substitute) {
    if (!object) return routine_absent;
    value_record chosen{0, value_word::inline16 | value_flag::enumerated, system_type::exceptionaction::id};
    value_record result{0, value_word::inline32 | value_flag::null | value_flag::takes_any, type_any};
    std::vector<value_record> arguments = {{why.number, value_word::inline16, type_uint},
                                           {0, value_word::heap, type_string}};
    arguments[1].set_pointer(ob_dup_string(session, why.text.c_str()));
    arguments.resize(arguments.size() + event.null_texts,
                     {0, value_word::heap | value_flag::null, type_string});
    arguments.push_back({0, value_word::inline16 | value_flag::null, type_uint});
    const std::size_t values = arguments.size();
    arguments.insert(arguments.end(), {chosen, result});
    const rt_reference references[] = {{0, &chosen}, {0, &result}};
    rtReferenceArgCreate(session, &arguments[values], &references[0]);
    rtReferenceArgCreate(session, &arguments[values + 1], &references[1]);
    const rt_call_target target{0, object, target_object, 0};
    const std::uint32_t ran = rtRoutineExec(session, &target, arguments.data(),
                                            static_cast<std::uint32_t>(arguments.size()), event.slot, 1, 0);
    rtReturnValFree(session);
    for (value_record& argument : std::span(arguments).first(values)) ot_free_out_node(session, &argument);
    for (value_record& argument : std::span(arguments).subspan(values))
        rtReferenceArgFree(session, &argument);
    action = chosen.as_int();
    if (substitute && ran == routine_ran && action == action_item::exceptionsubstitutereturnvalue) {
        std::swap(*substitute, result);
        if (holds_object(*substitute) && substitute->bits)
            ob_update_back_reference(session, substitute->pointer<OB_OBJECT>(), &result, substitute);
    }
    ot_free_out_node(session, &result);
    return ran;
}

ob_status answer_failure(COB_THIS* session, OB_OBJECT* object, const error_event& event, const failure& why,
                         value_record* substitute, OB_OBJECT* exception) {
    std::int16_t action = 0;
    if (fire_error_event(session, object, event, why, action, substitute) == routine_ran) {
        switch (action) {
            case action_item::exceptionretry: return status::send_again;
            case action_item::exceptionignore:
            case action_item::exceptionsubstitutereturnvalue: return status::ok;
        }
    }
    raise(session, why, exception);
    return status::fail;
}

}  // namespace distrib
