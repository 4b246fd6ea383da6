// Raising runtime errors.
//
// A record describes an error: number, text, and where it happened. Raising it makes an exception object of
// the record, which stays pending until the running code returns to its loop. The loop looks for a try
// statement that takes the exception; one that no routine takes is reported at the end (errorreport.cpp).
//
// If there is no memory for an exception object, the error can't be caught: the record waits in the session,
// and the running routines end.
#include "errors.h"

#include "engine/errornumbers.h"
#include "engine/missingobject.h"
#include "engine/namederror.h"
#include "engine/runstate.h"
#include "loop.h"
#include "objmgr/activities.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/rtdata.h"
#include "objmgr/variables.h"
#include "operandnames.h"
#include "shr/format.h"
#include "shr/text.h"
#include "stepping.h"
#include "systemtypes/base.h"
#include "translation/translations.h"
#include "values/lastingtexts.h"
#include "win/module.h"

namespace {

using namespace engine;

constexpr std::size_t longest_message = 999;

std::u16string formatted_text(std::uint32_t message, va_list arguments) {
    std::u16string text = shr::format_list(message_text(message).c_str(), arguments);
    text.resize(std::min(text.size(), longest_message));
    return text;
}

const char16_t* either(const char16_t* text, const char16_t* other) { return text ? text : other; }

ob_group* group_of(COB_THIS* session, const ob_script_line& where) {
    return where.group_id == no_index ? nullptr : find_group(session, where.group_id);
}

// Returns the name of a routine. The name of an event begins with a mark.
const char16_t* marked_name(COB_THIS* session, ob_group* group, const ob_script_line& where) {
    ob_class_entry* record = ob_get_class_entry(session, &group, where.class_id);
    return record ? ob_get_module_name(session, group, record, where.routine_index) : nullptr;
}

// Whether the host wants the numbers of the message table, and messages without a place.
bool wants_raw_errors(const COB_THIS* session) {
    constexpr std::uint32_t raw_errors = 0x20;
    return session->run_flags & raw_errors;
}

// Makes the record of an error. It borrows the text, to which the place may be added.
rt_error_record describe(COB_THIS* session, std::uint32_t message, std::u16string& text) {
    rt_error_record error = running_place(session);
    if (message == error::calls_too_deep) message = error::out_of_memory;
    error.number = static_cast<std::uint16_t>(message);
    if (!wants_raw_errors(session)) {
        error.number = rt_normalize_error_id(session, message);
        if (message < first_fatal_message) append_place(session, running_line(session), text);
    }
    error.text = text.c_str();
    return error;
}

// Returns a record that is made once for each line. Null in development, and when memory runs out.
template <typename Describe>
const rt_error_record* known(COB_THIS* session, std::uint32_t message, const ob_script_line& at,
                             Describe describe) {
    if (!session->translations || session->development_env) return nullptr;
    auto& known = session->translations->errors;
    auto [found, is_new] = known.try_emplace({message, at.group_id, at.class_id, at.routine_index, at.line});
    if (!is_new) return &found->second;
    found->second = describe();
    if (let_last(session, found->second)) return &found->second;
    known.erase(found);
    return nullptr;
}

// Returns the record of an error whose text is always the same for this line, or place in the code.
template <typename Text>
const rt_error_record* known_error(COB_THIS* session, std::uint32_t message, std::uint32_t place,
                                   Text text_here) {
    if (wants_raw_errors(session)) return nullptr;
    std::u16string text;
    return known(session, message | place << 16, running_line(session), [&] {
        text = text_here();
        return describe(session, message, text);
    });
}

// Returns false when the run is ending.
template <typename Raise>
bool make_pending(COB_THIS* session, const rt_error_record& error, Raise raise) {
    // An error while an exception object is made would need the next object, without end.
    if (session->run->making_exception) return true;
    tell_activity(session, activity::error, moment::point, std::uint32_t{error.number}, error.text);
    if (session->run_mode == mode_minimal) {
        FN_RtTerminate(session, 1);
        return false;
    }
    if (session->stop_requested) return false;
    if (!raise()) {
        rt_free_error_struct(session, std::exchange(session->run->current_error, copy_error(session, error)));
        session->routine_failed = 1;
    }
    tell_debugger(session, debug_event_error);
    return true;
}

// List controls fire the event itemfocuschanged for items that are gone, so its null objects are ignored.
bool is_ignored(std::uint32_t message, const rt_error_record& error) {
    return message == error::null_object && std::u16string_view(error.routine_name) == u"itemfocuschanged";
}

std::uint32_t raise(COB_THIS* session, std::uint32_t message, std::u16string text) {
    if (session->run->is_trying) return session->run->has_failed = true;
    const rt_error_record error = describe(session, message, text);
    return is_ignored(message, error) || rt_error_using_struct(session, &error, nullptr);
}

template <typename Text>
std::uint32_t raise_known(COB_THIS* session, std::uint32_t message, std::uint32_t place, Text text_here) {
    if (session->run->is_trying) return session->run->has_failed = true;
    const rt_error_record* known = known_error(session, message, place, text_here);
    if (!known) return raise(session, message, text_here());
    return is_ignored(message, *known) ||
           make_pending(session, *known, [&] { return raise_lasting(session, *known); });
}

}  // namespace

namespace engine {

std::u16string message_text(std::uint32_t message) {
    return std::u16string(win::find_string(message).substr(0, longest_message));
}

std::u16string formatted_message(std::uint32_t message, ...) {
    va_list arguments;
    va_start(arguments, message);
    std::u16string text = formatted_text(message, arguments);
    va_end(arguments);
    return text;
}

ob_script_line running_line(COB_THIS* session) {
    const ob_routine_instance* routine = session->current_routine_instance;
    if (!routine) return {no_index, no_class, no_index, 0};
    return {routine->group_id, routine->class_id, routine->routine_index,
            static_cast<std::uint16_t>(rt_get_error_line(session))};
}

rt_error_record place_of(COB_THIS* session, const ob_script_line& where) {
    rt_error_record place{session, u"", 0, 0, u"<no group>", u"<no class>", u"<no rout>"};
    ob_group* group = group_of(session, where);
    if (!group) return place;
    place.line = where.line;
    place.group_name = either(group->name(), place.group_name);
    place.class_name = either(ot_get_class_name(session, group, where.class_id), place.class_name);
    place.routine_name = objmgr::without_mark(either(marked_name(session, group, where), place.routine_name));
    return place;
}

const rt_error_record* known_place(COB_THIS* session, const ob_script_line& where) {
    constexpr std::uint32_t no_message = 0;
    return known(session, no_message, where, [&] { return place_of(session, where); });
}

void append_place(COB_THIS* session, const ob_script_line& where, std::u16string& message) {
    ob_group* group = group_of(session, where);
    if (!group) return;
    const rt_error_record place = place_of(session, where);
    const char16_t* marked = marked_name(session, group, where);
    bool is_event = marked && marked != objmgr::without_mark(marked);
    message += formatted_message(is_event ? error::at_line_in_event : error::at_line_in_function,
                                 std::uint32_t{place.line}, place.routine_name);
    if (is_event || group->system_type != system_type::function_object::id)
        message += shr_text_same_name(place.class_name, place.group_name)
                       ? formatted_message(error::of_object, place.class_name)
                       : formatted_message(error::of_object_of_group, place.class_name, place.group_name);
    message.resize(std::min(message.size(), longest_message));
}

bool tells_place(std::u16string_view message) {
    const std::u16string_view pattern = win::find_string(error::at_line_in_event);
    return message.find(pattern.substr(0, pattern.find(u'%'))) != message.npos;
}

void note_broken_off(COB_THIS* session) {
    FN_RTDATA* data = session->rtdata;
    if (!data || std::exchange(data->is_broken_off, 1)) return;
    std::u16string place;
    append_place(session, running_line(session), place);
    place.copy(data->broken_off_at, std::size(data->broken_off_at) - 1);
}

constexpr auto error_texts = {&rt_error_record::text, &rt_error_record::group_name,
                              &rt_error_record::class_name, &rt_error_record::routine_name};

bool let_last(COB_THIS* session, rt_error_record& error) {
    for (auto text : error_texts)
        if (!(error.*text = values::lasting_text(session, error.*text))) return false;
    return true;
}

rt_error_record* copy_error(COB_THIS* session, const rt_error_record& error) {
    auto* copy = static_cast<rt_error_record*>(shr_heap_alloc(session->heap, sizeof(rt_error_record), 0));
    if (!copy) return nullptr;
    *copy = error;
    copy->session = session;
    for (auto text : error_texts)
        copy->*text = ob_dup_string_in_subpool(session, either(error.*text, u""), 0);
    if (copy->text && copy->group_name && copy->class_name && copy->routine_name) return copy;
    rt_free_error_struct(session, copy);
    return nullptr;
}

}  // namespace engine

// Messages below 20500, about documents, tokens and encryption, keep their numbers.
std::uint16_t rt_normalize_error_id(COB_THIS*, std::uint32_t message) {
    if (message < 20500) return static_cast<std::uint16_t>(message);
    return static_cast<std::uint16_t>(message < first_fatal_message ? message - 20500 : message - 24999);
}

std::uint32_t rt_error(COB_THIS* session, std::uint32_t message) {
    return raise_known(session, message, 0, [&] { return message_text(message); });
}

std::uint32_t engine::raise_missing_object(COB_THIS* session, std::uint32_t operand) {
    const auto text = [&] {
        const std::u16string name = name_of_operand(session, operand);
        return message_text(error::null_object) +
               (name.empty() ? name : formatted_message(error::missing_object, name.c_str()));
    };
    // A debugger's expression is other code, where the same place in the code has another meaning.
    const ob_routine_instance* running = session->current_routine_instance;
    const bool is_routine = running && running->locals && running->locals->pcode == session->current_routine;
    return is_routine ? raise_known(session, error::null_object, program_counter(session), text)
                      : raise(session, error::null_object, text());
}

std::uint32_t engine::raise_missing(COB_THIS* session, std::uint32_t message, const char16_t* name) {
    return raise(session, message, message_text(message) + formatted_message(error::missing_object, name));
}

std::uint32_t rt_formatted_error(COB_THIS* session, std::uint32_t message, ...) {
    va_list arguments;
    va_start(arguments, message);
    std::u16string text = formatted_text(message, arguments);
    va_end(arguments);
    return raise(session, message, std::move(text));
}

std::uint32_t rt_error_using_struct(COB_THIS* session, const rt_error_record* error,
                                    const char16_t* exception_class) {
    return make_pending(session, *error, [&] { return raise_exception(session, *error, exception_class); });
}

rt_error_record* rt_build_error_struct(COB_THIS* session, std::uint32_t message, ...) {
    va_list arguments;
    va_start(arguments, message);
    std::u16string text = formatted_text(message, arguments);
    va_end(arguments);
    return copy_error(session, describe(session, message, text));
}

void rt_free_error_struct(COB_THIS* session, rt_error_record* error) {
    if (!error) return;
    for (const char16_t* text : {error->text, error->group_name, error->class_name, error->routine_name})
        shr_heap_free(session->heap, const_cast<char16_t*>(text));
    shr_heap_free(session->heap, error);
}

char16_t* rt_load_message_text(COB_THIS* session, std::uint32_t message, shr_subpool subpool) {
    return ob_dup_string_in_subpool(session, message_text(message).c_str(), subpool);
}
