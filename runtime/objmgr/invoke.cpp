// Running the routines of objects.
//
// Machine-code applications call through the table of their class. P-code is not run yet: such a call fails.
// An event that the class and its ancestors leave empty has nothing to run, which is no failure.
#include "calls.h"
#include "objectparts.h"

namespace {

constexpr ob_status event_is_empty = 0x00040C51;

using native_routine = std::uint32_t (*)(COB_THIS* session, std::uint32_t argument_count);

native_routine native_routine_of(const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot) {
    if (!runtime_class->functions || slot >= runtime_class->record->ext->vtable_count) return nullptr;
    return reinterpret_cast<native_routine>(runtime_class->functions[slot]);
}

// The object is current, and held, while its routine runs.
ob_status call_native(COB_THIS* session, OB_OBJECT* object, native_routine routine, std::uint32_t count,
                      value_record* result) {
    if (!ob_set_curr_rtinst_and_return(session, object)) return status::fail;
    std::uint32_t done = routine(session, count);
    ob_unset_curr_rtinst_and_return(session);
    if (session->stop_requested || !done) return status::fail;
    if (expr_stack_slot* returned = session->last_return_record) {
        *result = returned->value;
        returned->value.bits = 0;
    }
    return status::ok;
}

}  // namespace

bool objmgr::runs_event(const COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot) {
    if (session->native_code_app) return native_routine_of(runtime_class, slot);
    const ob_class_entry* record = runtime_class->record;
    return record->vtable && slot < record->ext->vtable_count && record->vtable[slot].routine_id != no_index;
}

ob_status OB_OBJECT_LOCAL::invokeStatic(OB_RUNTIME_CLASS* asked, std::uint16_t routine_id,
                                        std::uint32_t count, value_record*, value_record* result) {
    OB_RUNTIME_CLASS* target = asked ? asked : runtime_class;
    *result = {0, value_word::inline32 | value_flag::null, type_any};
    if (!session->native_code_app)
        return objmgr::runs_event(session, target, routine_id) || routine_id > 1 ? status::fail
                                                                                 : event_is_empty;
    native_routine routine = native_routine_of(target, routine_id);
    return routine ? call_native(session, this, routine, count, result) : event_is_empty;
}

ob_status OB_OBJECT_LOCAL::invokeDynamic(OB_RUNTIME_CLASS*, std::uint32_t, const char16_t*, std::uint32_t,
                                         value_record*, value_record*) {
    return status::fail;
}
ob_status OB_OBJECT_LOCAL::invokeDynamicAsync(OB_RUNTIME_CLASS*, std::uint32_t, const char16_t*,
                                              std::uint32_t, value_record*) {
    return status::fail;
}
ob_status OB_OBJECT_LOCAL::invokeStaticAsync(OB_RUNTIME_CLASS*, std::uint16_t, std::uint32_t, value_record*) {
    return status::fail;
}
ob_status OB_RUNTIME_CLASS::invoke(COB_THIS*, OB_OBJECT*, std::uint16_t, const char16_t*, std::uint32_t,
                                   std::uint32_t, value_record*, std::uint32_t, std::uint32_t,
                                   value_record*) {
    return status::fail;
}
ob_status OB_RUNTIME_CLASS::invokeAsync(COB_THIS*, OB_OBJECT*, std::uint16_t, const char16_t*, std::uint32_t,
                                        std::uint32_t, value_record*, std::uint32_t) {
    return status::fail;
}
