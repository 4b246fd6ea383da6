/*
 * Lists what can be used of an object from outside, picks the function for a name and arguments,
 * and takes a pending exception off the session. Variables come from the field descriptions of the
 * object's class, functions from the slots of its virtual table. Both lists are built anew for
 * each call of public_members::of.
 */
#include "reflect/publicmembers.h"

#include "engine/pendingexception.h"
#include "engine/routineexec.h"
#include "objmgr/carriedtypes.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"

namespace reflection {

namespace {

std::u16string text_or_nothing(const char16_t* text) { return text ? text : u""; }

public_variable described(COB_THIS* session, const ob_field_info& told) {
    public_variable variable;
    variable.name = told.name;
    variable.is_constant = told.flags & field_is_constant;
    // An indirect variable is used through two functions: the first one writes, the second one
    // reads.
    if (told.flags & field_is_indirect) {
        variable.writer = text_or_nothing(told.functions[0]);
        variable.reader = text_or_nothing(told.functions[1]);
    }
    // The flag alone is not enough: a separate read access other than 0 makes the variable
    // unreadable here, and the next line treats writing alike.
    variable.can_be_read = told.flags & field_can_be_read && !told.read_access;
    variable.can_be_written = told.flags & field_can_be_written && !told.write_access;
    variable.place = objmgr::place_of_field(session, told);
    if (variable.is_constant) variable.constant = told.initial;
    return variable;
}

void add_variables(COB_THIS* session, OB_OBJECT* object, std::vector<public_variable>& all) {
    const OB_RUNTIME_CLASS& its_class = *ob_get_obinst_record(object);
    std::uint32_t first = 0, number = 0;
    object->getFirstUserField(&first);
    for (const ob_field_info& each : objmgr::fields_of(session, its_class, false)) {
        // Constants and indirect variables take no field number. The others must be counted before
        // anything is skipped, or later numbers would shift: with a private a, a constant b and a
        // public c, a is 0, b gets no_index and c is 1.
        const bool has_field = !(each.flags & (field_is_constant | field_is_indirect));
        const std::uint32_t field = has_field ? number++ : std::uint32_t{no_index};
        // Fields numbered below the first user field are left out, even when they are public.
        if (each.access != access_public || (has_field && field < first)) continue;
        public_variable variable = described(session, each);
        variable.field = field;
        if (variable.can_be_read || variable.can_be_written) all.push_back(std::move(variable));
    }
}

void add_functions(COB_THIS* session, const OB_RUNTIME_CLASS& its_class, std::vector<public_function>& all) {
    for (std::uint16_t slot = 0; slot < its_class.record->ext->vtable_count; ++slot) {
        const ob_called_routine routine = objmgr::find_routine(session, &its_class, slot);
        if (!routine || routine.prototype().is_event() || routine.prototype().access() != access_public)
            continue;
        all.push_back({objmgr::plain_name(routine.group, routine.prototype()), routine,
                       routine.group == session->system_typedef_group});
    }
    // The stable partition keeps the slot order within both halves: system, own, system, own
    // becomes the two own functions, then the two system ones.
    std::stable_partition(all.begin(), all.end(),
                          [](const public_function& each) { return !each.is_of_system; });
}

}  // namespace

public_members public_members::of(COB_THIS* session, OB_OBJECT* object) {
    public_members members;
    add_variables(session, object, members.variables);
    add_functions(session, *ob_get_obinst_record(object), members.functions);
    return members;
}

// The arguments take part in the choice, so the same name can lead to different slots. The result
// is no_index when nothing matches.
std::uint16_t find_public_function(COB_THIS* session, const OB_RUNTIME_CLASS& its_class, const char16_t* name,
                                   std::span<const value_record> arguments) {
    const ob_found_routine found = objmgr::find_routine_for(session, its_class.group, its_class.class_id,
                                                            name, false, arguments, from_elsewhere);
    return found.routine ? found.slot : std::uint16_t{no_index};
}

// Copies everything into strings and numbers before the error record is freed, and clears the
// pending exception last, since the object is read until then. When the exception yields no error
// record, only the class name is filled in.
std::optional<left_exception> take_exception(COB_THIS* session) {
    OB_OBJECT* const exception = session->pending_exception;
    if (!exception) return std::nullopt;
    left_exception left;
    const OB_RUNTIME_CLASS& its_class = *ob_get_obinst_record(exception);
    left.class_name =
        text_or_nothing(ob_class_name(session, class_handle(its_class.group->id, its_class.class_id)));
    if (rt_error_record* const error = engine::error_of_exception(session, exception)) {
        left.text = text_or_nothing(error->text);
        left.number = error->number;
        left.group = text_or_nothing(error->group_name);
        left.object = text_or_nothing(error->class_name);
        left.routine = text_or_nothing(error->routine_name);
        left.line = error->line;
        rt_free_error_struct(session, error);
    }
    engine::set_pending_exception(session, nullptr);
    return left;
}

}  // namespace reflection
