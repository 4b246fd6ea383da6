// Running routines of classes and objects from native code, with what callers need to find them, to make
// their arguments and to read their results.
//
//     rt_call_target target{0, object, target_object};
//     value_record argument{5, value_word::inline32, type_long};
//     if (rtRoutineExec(session, &target, &argument, 1, slot, 1, 0) == routine_ran)
//         use(rtReturnValGet(session)->value);
//     rtReturnValFree(session);
#pragma once

#include "objmgr/prototypes.h"

enum rt_target_kind : std::uint32_t {
    target_object = 0,  // the object, with its own class
    target_class = 1,
    target_class_and_object = 2
};

struct rt_call_target {
    ob_class_hndl class_handle;
    OB_OBJECT* object;
    std::uint32_t kind;
    std::uint32_t native_caller;  // whether native code outside the scripts makes the call
};

enum rt_exec_result : std::uint32_t {
    routine_ran = 0,
    routine_absent = 1,  // an event without a script
    routine_failed = 2,
    routine_mismatch = 4  // the arguments don't fit
};

// Run a routine. Texts, blobs, dates, times, arrays and numbers in cells pass over to it, whatever the result
// is, and leave null pointers behind; packets and objects stay the caller's. With `strict` the arguments are
// converted. A mismatch raises error 20551, but not for events. An error that the routine did not handle
// stays pending, and is reported when no script runs any more.
OV_EXPORT std::uint32_t rtRoutineExec(COB_THIS* session, const rt_call_target* target,
                                      value_record* arguments, std::uint32_t count, std::uint16_t slot,
                                      std::uint32_t is_event, std::uint32_t strict);
OV_EXPORT std::uint32_t rtRoutineExecByName(COB_THIS* session, const char16_t* name,
                                            const rt_call_target* target, value_record* arguments,
                                            std::uint32_t count, std::uint32_t is_event,
                                            std::uint32_t silent);
// Always fails: calls are posted with create_posted_call_info.
OV_EXPORT std::uint32_t rtRoutineExecPosted(COB_THIS* session, const rt_call_target* target,
                                            value_record* arguments, std::uint32_t count, std::uint16_t slot,
                                            std::uint32_t is_event, std::uint32_t strict);
// Like rtRoutineExec, but returns the low 64 bits of the result, or an rt_exec_result after a failure.
OV_EXPORT std::uint64_t rt_exec_routine_return_value(COB_THIS* session, const rt_call_target* target,
                                                     value_record* arguments, std::uint32_t count,
                                                     std::uint16_t slot, std::uint32_t is_event,
                                                     std::uint32_t strict);
// Finds a routine's slot by its arguments. Returns 0, and the slot 65535, when there is none, or an event has
// no script.
OV_EXPORT std::uint32_t rtRoutineSearch(COB_THIS* session, const rt_call_target* target, const char16_t* name,
                                        const value_record* arguments, std::uint32_t count,
                                        std::uint32_t is_event, std::uint16_t* slot);
namespace objmgr {
// Finds the routine that fits a call with these values. The situation is the caller's reference_situation.
ob_found_routine find_routine_for(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                  const char16_t* name, bool is_event, std::span<const value_record> values,
                                  std::uint32_t situation = 0);
}  // namespace objmgr
// Finds a routine for hosts. Group and class become those that have it; status is one of proto_status.
OV_EXPORT std::uint32_t rt_lookup_routine_by_args(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                                  const char16_t* name, const value_record* arguments,
                                                  std::uint32_t count, std::uint32_t is_event,
                                                  std::uint16_t* slot, std::uint32_t* has_script,
                                                  std::uint32_t* status);

struct rt_routine_info {
    std::uint16_t group_id;
    const char16_t* name;
    const char16_t* alias;  // null when not declared, like the library
    const char16_t* library;
    std::uint16_t return_type;
    std::uint16_t argument_count;  // not counting a list of any length at the end
    std::uint32_t is_event;
    std::uint32_t access;
    value_record* arguments;  // type, flags and passing mode of each
    const char16_t** argument_names;
    std::uint32_t variable_arguments;
    const ob_arraydef** bounds;  // array bounds of each argument; null for no array
    const char16_t* system_event;
};
OV_EXPORT std::uint32_t rtRoutineInfo(COB_THIS* session, const rt_call_target* target, std::uint16_t slot,
                                      rt_routine_info* info);
OV_EXPORT void rtRoutineInfoFree(COB_THIS* session, rt_routine_info* info);
// Counts all slots of the class, those of functions and those of events.
OV_EXPORT std::uint32_t rtRoutineCount(COB_THIS* session, const rt_call_target* target, std::uint16_t* slots,
                                       std::uint16_t* functions, std::uint16_t* events);
// Make the described arguments ready to take values and be passed, and release their data after the call.
OV_EXPORT std::uint32_t rtInitializeInfoForCall(COB_THIS* session, rt_routine_info* info);
OV_EXPORT std::uint32_t rtCleanupInfoAfterCall(COB_THIS* session, rt_routine_info* info);

struct rt_class_description {
    const char16_t* name;
    std::uint32_t flag;
    std::uint32_t is_main_class;  // whether its group has the same name
};
OV_EXPORT std::uint32_t rtGetClassDescrip(COB_THIS* session, ob_class_hndl handle,
                                          rt_class_description* description, ob_class_id* system_ancestor);

struct rt_reference {
    std::uint32_t kind;  // always refpak_variable
    value_record* value;
};
// Makes an argument that refers to the value. It is freed with rtReferenceArgFree.
OV_EXPORT std::uint32_t rtReferenceArgCreate(COB_THIS* session, value_record* argument,
                                             const rt_reference* reference);
// Copies a value. With `owning` the copy has its own packet, cell or array, and is a holder of its object.
OV_EXPORT void rtDataCopy(COB_THIS* session, value_record* copy, const value_record* source,
                          std::uint32_t owning);
OV_EXPORT void rtDataFree(COB_THIS* session, value_record* value);
OV_EXPORT expr_stack_slot* rtReturnValGet(COB_THIS* session);
OV_EXPORT void rtReturnValFree(COB_THIS* session);

// Returns a request that makes the call when it is dispatched. It takes over the arguments, which
// objmgr::keep_arguments made. Null when memory runs out; the arguments are released then.
OV_EXPORT class OB_REQUEST* create_posted_call_info(COB_THIS* session, const rt_call_target* target,
                                                    const char16_t* name, value_record* arguments,
                                                    std::uint16_t slot, std::uint32_t is_event,
                                                    std::uint32_t count, std::uint32_t strict);
namespace objmgr {
// Moves the topmost operands into a block that outlives the caller. Returns null when memory runs out.
value_record* keep_arguments(COB_THIS* session, std::uint32_t count);
void release_kept_arguments(COB_THIS* session, value_record* arguments, std::uint32_t count);
}  // namespace objmgr
