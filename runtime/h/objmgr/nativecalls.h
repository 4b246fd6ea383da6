// Calls of extensions' methods: their arguments, and the clean-up after a crash.
#pragma once

#include <tuple>

#include "objmgr/calls.h"

namespace objmgr {

// Returns a null of the type, for a variable, field or result that the group declares.
value_record null_of_type(COB_THIS* session, const ob_group* group, std::uint16_t type, bool is_array);

// Converts the arguments to the declared types, and copies those that the method may change. Returns false
// when one can't be converted. Also then, drop_native_parameters must free the copies.
bool take_native_parameters(COB_THIS* session, const ob_called_routine& routine, std::uint32_t count);
void drop_native_parameters(COB_THIS* session, std::uint32_t count);

// The members of the session that every call restores when it ends.
inline auto words_of_calls(COB_THIS* session) {
    return std::tie(session->pcode_pc, session->current_routine, session->current_group,
                    session->running_class_handle, session->arg_values, session->arg_groups,
                    session->arg_next, session->arg_size, session->nesting_depth,
                    session->event_nesting_count, session->routine_done, session->routine_failed,
                    session->native_caller);
}
template <typename... Words>
std::tuple<Words...> copy_of_words(const std::tuple<Words&...>& words) {
    return words;
}

// Remembers the state of a session's calls. When foreign code has crashed within a callback, restore() ends
// the calls that the callback had begun.
class call_mark {
  public:
    explicit call_mark(COB_THIS* session);
    void restore() const;

  private:
    COB_THIS* session_;
    decltype(copy_of_words(words_of_calls(nullptr))) words_;
    const ob_routine_instance* routine_;
    expr_stack_slot* operands_;
    ob_instance_frame* frame_;
    const void *exceptions_, *gosubs_;
};

// Returns null when no extension can have made anything for the object.
inline const ob_native_class* native_class_of(const OB_OBJECT* object) {
    const OB_RUNTIME_CLASS* each = object->runtime_class;
    while (each && !each->native_class) each = each->ancestor;
    return each ? each->native_class.load() : nullptr;
}

// Ends the routines that `last` has called directly or indirectly; null for all routines.
void end_routines(COB_THIS* session, const ob_routine_instance* last);
void release_variable(COB_THIS* session, expr_stack_slot& slot);

}  // namespace objmgr

namespace extension {
// Ends what an extension has made for the object, if there is anything.
void native_object_ends(COB_THIS* session, OB_OBJECT* object);
}  // namespace extension
