// Exception objects: making them from error records, reading them, and throwing them.
#include "engine/pendingexception.h"
#include "engine/runstate.h"
#include "errors.h"
#include "exceptions.h"
#include "objmgr/calls.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/variables.h"
#include "stepping.h"
#include "systemtypes/base.h"
#include "values/arguments.h"
#include "values/assign.h"
#include "values/convert.h"
#include "values/lastingtexts.h"

namespace {

using namespace engine;
using runtimeerror = system_type::runtimeerror;

// In its scope the engine makes an exception object, and fills it itself.
class making_exception {
  public:
    // While the flag is 1, fnRuntimeErrorCreate leaves the place alone, because the maker writes
    // the record's place afterwards. The flag doesn't count, so the end of an inner scope would
    // clear it for the outer one too.
    explicit making_exception(COB_THIS* session) : session_(session) { session_->run->making_exception = 1; }
    ~making_exception() { session_->run->making_exception = 0; }
    making_exception(const making_exception&) = delete;
    making_exception& operator=(const making_exception&) = delete;

  private:
    COB_THIS* session_;
};

// The numbers 1, 2 and 69 have classes of their own. Number 5, for example, falls through to the
// general class.
ob_class_id class_for(std::uint16_t number) {
    switch (number) {
        case 1: return system_type::dividebyzeroerror::id;
        case 2: return system_type::nullobjecterror::id;
        case 69: return system_type::gtruntimeerror::id;
        default: return runtimeerror::id;
    }
}

// Makes an exception object without running its event "create", whose work the caller does.
OB_OBJECT* make_plain_exception(COB_THIS* session, ob_class_id class_id) {
    // Without the group or the class the result is null, and raise_lasting then takes the longer
    // way through raise_exception.
    ob_group* group = session->system_typedef_group;
    OB_RUNTIME_CLASS* its_class = group ? ob_get_runtime_class(session, group, class_id) : nullptr;
    // The plain fields matter because raise_lasting writes straight into the object's fields and
    // bypasses the setters.
    const bool is_plain = its_class && OB_OBJECT_LOCAL::has_plain_fields(session, its_class);
    return is_plain ? OB_OBJECT_LOCAL::create_plain(session, its_class) : nullptr;
}

// Tries the named class first. If that gives no object, the class that belongs to the number steps
// in, so a bad name still ends in an exception. The flag stays set for both attempts.
OB_OBJECT* make_exception(COB_THIS* session, const rt_error_record& error, const char16_t* exception_class) {
    making_exception making(session);
    OB_OBJECT* exception = nullptr;
    if (exception_class) rt_create_obinst(session, exception_class, &exception);
    // The system classes come from the typedef group. When it can't be found, null goes back and
    // raise_exception returns false.
    if (!exception && find_group(session, typedef_group_id))
        ob_instantiate_system_object(session, class_for(error.number), &exception);
    return exception;
}

// A null field reads as an empty text, so callers can compare and dereference the result
// unchecked. The pointer leads into the object's own text and is good only until the field
// changes.
const char16_t* text_in(COB_THIS* session, OB_OBJECT* object, std::uint32_t field) {
    auto* text = static_cast<const char16_t*>(ob_get_ptr_field(session, object, field));
    return text ? text : u"";
}

// Writes a text into the field's own cell. False when there is no room, or an operand shares the cell.
bool overwrite(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, std::u16string_view text) {
    // Only a non-null string whose text the record owns may be overwritten. A lasting text is
    // shared with others and would change for them as well.
    value_record* record = ob_get_field_data(session, object, field);
    if (!record || record->type != type_string || record->is_null() || !values::owns_text(*record))
        return false;
    auto* cell = record->pointer<char16_t>();
    // The block's size is in bytes and has to include the closing zero. A block of 20 bytes has
    // room for 10 units, so 9 characters fit and 10 are refused.
    shr_block_measure block = shr_heap_measure(cell);
    if (!block.number || text.size() >= block.size / sizeof(char16_t) ||
        (session->shared_operands && objmgr::is_shared_by_operand(session, cell)))
        return false;
    text.copy(cell, text.size());
    // The zero and the block's number both have to follow the new length, which may be shorter
    // than the former one.
    cell[text.size()] = 0;
    *block.number = static_cast<std::uint32_t>(text.size());
    return true;
}

// Equal texts are left alone, since an error is often thrown where it was made.
void set_text(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, const char16_t* text) {
    // The comparison also catches a text that is the field's own, which thus is never copied onto
    // itself. A new string is allocated only when the cell can't be reused.
    if (std::u16string_view(text_in(session, object, field)) != text &&
        !overwrite(session, object, field, text))
        ob_set_ptr_field(session, object, field, ob_dup_string(session, text));
}

// The slower way, through the setters, which works whatever the fields hold now. Differing texts
// go in as copies, so the record has to last only for this call.
void tell(COB_THIS* session, OB_OBJECT* exception, const rt_error_record& place) {
    set_text(session, exception, runtimeerror::field::groupname, place.group_name);
    set_text(session, exception, runtimeerror::field::objectname, place.class_name);
    set_text(session, exception, runtimeerror::field::routinename, place.routine_name);
    ob_set_long_field(session, exception, runtimeerror::field::line, place.line);
}
void tell(COB_THIS* session, OB_OBJECT* exception, const ob_script_line& where) {
    // With a cached record it is enough to exchange pointers. If there is none, or change_place
    // refuses because a name would have to be freed, the place is built anew and copied in.
    const rt_error_record* known = known_place(session, where);
    if (!known || !exception->runtime_class || !change_place(exception, *known))
        tell(session, exception, place_of(session, where));
}

// An object without a class record counts as no runtime error.
bool is_runtime_error(OB_OBJECT* exception) {
    const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(exception);
    return its_class && its_class->descends_from(runtimeerror::id);
}

// Gives null unless a global of this name exists, holds an object and isn't null. Both users of
// this function then do nothing further.
OB_OBJECT* error_variable(COB_THIS* session) {
    const value_record* variable = ob_get_global_var_data(session, u"error");
    return variable && holds_object(*variable) && !variable->is_null() ? variable->pointer<OB_OBJECT>()
                                                                       : nullptr;
}

}  // namespace

namespace engine {

bool raise_exception(COB_THIS* session, const rt_error_record& error, const char16_t* exception_class) {
    OB_OBJECT* exception = make_exception(session, error, exception_class);
    if (!exception) return false;
    // From here on pending_exception holds the object. An exception that was pending before is
    // released.
    hold_exception(session, &session->pending_exception, exception);
    session->run->last_thrown = nullptr;  // the new object may have the same address
    // The place comes from the record, which needn't be the line that runs now.
    tell(session, exception, error);
    set_text(session, exception, runtimeerror::field::text, error.text);
    ob_set_long_field(session, exception, runtimeerror::field::number, error.number);
    return true;
}

bool raise_lasting(COB_THIS* session, const rt_error_record& error) {
    OB_OBJECT* exception = make_plain_exception(session, class_for(error.number));
    // The fallback copies the texts, which is slower but just as good for lasting ones.
    if (!exception) return raise_exception(session, error, nullptr);
    hold_exception(session, &session->pending_exception, exception);
    session->run->last_thrown = nullptr;
    // Writing without the setters is right only because the object is new and has plain fields:
    // there is no former text to free.
    place_new_error(exception, error);
    // The pointer is stored without a copy, so the text has to outlive the exception.
    exception->fields[runtimeerror::field::text].set_pointer(error.text);
    exception->fields[runtimeerror::field::number].bits = error.number;
    return true;
}

// Number and line are cut to 16 bits: a number of 70000 is read as 4464, and -1 as 65535.
bool read_exception(COB_THIS* session, OB_OBJECT* exception, rt_error_record* error) {
    using field = runtimeerror::field;
    // The caller's record stays untouched in this case.
    if (!is_runtime_error(exception)) return false;
    *error = {session,
              text_in(session, exception, field::text),
              static_cast<std::uint16_t>(ob_get_long_field(session, exception, field::number)),
              static_cast<std::uint16_t>(ob_get_long_field(session, exception, field::line)),
              text_in(session, exception, field::groupname),
              text_in(session, exception, field::objectname),
              text_in(session, exception, field::routinename)};
    return true;
}

// Reads runtime_class without a check, so it must be set. error_of_exception calls this only after
// read_exception has accepted the object.
std::u16string more_about(COB_THIS* session, OB_OBJECT* exception) {
    using of_extension = system_type::ovxruntimeerror;
    using of_program = system_type::oleruntimeerror;
    const auto text_of = [&](std::uint32_t field) { return text_in(session, exception, field); };
    std::u16string more;
    if (exception->runtime_class->descends_from(of_extension::id)) {
        if (const char16_t* const library = text_of(of_extension::field::librarypath); *library)
            more.append(u"\nLibrary: ").append(library);
    } else if (exception->runtime_class->descends_from(of_program::id)) {
        // The first text found starts a new line, and the second follows after a colon. Source
        // "Sheet" and description "Busy" give "\nSheet: Busy"; the description alone gives
        // "\nBusy".
        for (const std::uint32_t field : {of_program::field::source, of_program::field::description})
            if (const char16_t* const told = text_of(field); *told)
                more.append(more.empty() ? u"\n" : u": ").append(told);
    }
    return more;
}

void tell_place(COB_THIS* session, OB_OBJECT* exception) { tell(session, exception, running_line(session)); }

namespace {

struct placed_name {
    std::uint32_t field;
    const char16_t* text;
};
// Pairs each name with its field, so that checking and writing a place go through the same three
// names.
std::array<placed_name, 3> names_of(const rt_error_record& place) {
    return {{{runtimeerror::field::groupname, place.group_name},
             {runtimeerror::field::objectname, place.class_name},
             {runtimeerror::field::routinename, place.routine_name}}};
}

}  // namespace

// Overwrites the name pointers without freeing what they led to. Callers must know that the object
// owns none of these texts.
void place_new_error(OB_OBJECT* exception, const rt_error_record& place) {
    for (const placed_name& name : names_of(place)) exception->fields[name.field].set_pointer(name.text);
    exception->fields[runtimeerror::field::line].bits = place.line;
}

bool change_place(OB_OBJECT* exception, const rt_error_record& place) {
    value_record& line = exception->fields[runtimeerror::field::line];
    // A null line or name makes the function refuse, and tell then falls back on the setters.
    if (line.is_null()) return false;
    bool is_there = true;
    // All names are checked before anything is written, so a refusal leaves the old place whole.
    for (const placed_name& name : names_of(place)) {
        const value_record& record = exception->fields[name.field];
        // Compares addresses, not characters. A name that is already there needs no check of its
        // ownership, since it stays as it is.
        const bool is_same = record.pointer<char16_t>() == name.text;
        if (record.is_null() || !(is_same || values::owns_lasting_text(record))) return false;
        is_there &= is_same;
    }
    line.bits = place.line;
    if (!is_there) place_new_error(exception, place);
    return true;
}

void fill_error_variable(COB_THIS* session, const rt_error_record& error, std::int32_t number) {
    using field = system_type::error::field;
    OB_OBJECT* variable = error_variable(session);
    if (!variable) return;
    ob_set_long_field(session, variable, field::number, number);
    set_text(session, variable, field::text, error.text);
    set_text(session, variable, field::groupname, error.group_name);
    set_text(session, variable, field::objectname, error.class_name);
    set_text(session, variable, field::routinename, error.routine_name);
    ob_set_long_field(session, variable, field::line, error.line);
}

}  // namespace engine

rt_error_record* rt_get_current_error_struct(COB_THIS* session, COB_THIS* allocating_session) {
    using field = system_type::error::field;
    OB_OBJECT* variable = error_variable(session);
    if (!variable) return nullptr;
    // Number 0 means that the variable tells of no error. A negative number comes out as its low
    // 16 bits, so -1 gives 65535.
    auto number = static_cast<std::uint16_t>(ob_get_long_field(session, variable, field::number));
    if (!number) return nullptr;
    // The texts still belong to the variable. The copy lies in the heap of allocating_session, so
    // later changes to the variable don't reach it.
    return copy_error(
        allocating_session,
        {session, text_in(session, variable, field::text), number,
         static_cast<std::uint16_t>(ob_get_long_field(session, variable, field::line)),
         text_in(session, variable, field::groupname), text_in(session, variable, field::objectname),
         text_in(session, variable, field::routinename)});
}

// Unlike throw_exception, this leaves the error's place, last_thrown and last_throw alone and
// tells no debugger.
void engine::set_pending_exception(COB_THIS* session, OB_OBJECT* exception) {
    hold_exception(session, &session->pending_exception, exception);
}

rt_error_record* engine::error_of_exception(COB_THIS* session, OB_OBJECT* exception) {
    rt_error_record error;
    if (!read_exception(session, exception, &error)) return nullptr;
    const std::u16string text = error.text + more_about(session, exception);
    // The record now borrows from a local string, which lives until copy_error has made its own
    // copy.
    error.text = text.c_str();
    return copy_error(session, error);
}

void engine::throw_exception(COB_THIS* session, OB_OBJECT* exception) {
    hold_exception(session, &session->pending_exception, exception);
    // Remembers object and place of this throw. The raise functions reset last_thrown, so that a
    // new object at the same address isn't taken for this one.
    session->run->last_thrown = exception;
    session->run->last_throw = running_line(session);
    // Other exceptions may lack the fields for a place, so they are left as they are.
    if (is_runtime_error(exception)) tell(session, exception, session->run->last_throw);
    // Comes last, when the exception is pending and its place is written.
    tell_debugger(session, debug_event_error);
}

extern "C" {

// The body of the event "create" of runtime errors. An error that a script creates gets its present line.
OV_EXPORT std::uint32_t fnRuntimeErrorCreate(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* exception = session->current_object;
    // For an exception that the engine makes, the place follows from the error record, so the
    // running line isn't written here.
    if (exception && !session->run->making_exception) tell_place(session, exception);
    ot_no_return_val(session);
    return 1;
}

struct ot_exception_handler {
    std::uint32_t action;
    std::uint16_t type;
};

// Called by routines in machine code; their innermost handler is the last one. Returns how they go on: 0 to
// end, 2 and 3 for the actions 1 and 2.
OV_EXPORT std::uint32_t ot_handle_exception(COB_THIS* session, const ot_exception_handler* handlers,
                                            std::uint32_t count) {
    // Without a handler the exception stays pending, and the routine ends with null as its return
    // value.
    if (!count) {
        ot_set_null_return_val(session, type_any);
        return 0;
    }
    // The handler runs with the exception in caught_exception, and pending_exception is empty
    // again.
    move_exception(session, &session->pending_exception, &session->run->caught_exception);
    std::uint32_t action = handlers[count - 1].action;
    // With three handlers, handlers[2] decides: its action 2 gives 3, while an action such as 5
    // gives 0.
    return action == 1 || action == 2 ? action + 1 : 0;
}
}
