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
    target_object = 0,  // and its class
    target_class = 1,
    target_class_and_object = 2
};

struct rt_call_target {
    ob_class_hndl class_handle;
    OB_OBJECT* object;
    std::uint32_t kind;
    std::uint32_t native_caller;  // it runs for native code outside the scripts
};

enum rt_exec_result : std::uint32_t {
    routine_ran = 0,
    routine_absent = 1,  // an event without a script
    routine_failed = 2,
    routine_mismatch = 4  // the arguments don't fit
};

// Texts, blobs, dates, times, arrays and numbers in cells pass over to the routine, whatever the answer is,
// and leave null pointers behind; packets and objects stay the caller's. Strict: the arguments are converted.
// A mismatch raises error 20551, but not for events. An error that the routine did not handle stays pending,
// and is reported when no script runs any more.
OV_EXPORT std::uint32_t rtRoutineExec(COB_THIS* session, const rt_call_target* target,
                                      value_record* arguments, std::uint32_t count, std::uint16_t slot,
                                      std::uint32_t is_event, std::uint32_t strict);
OV_EXPORT std::uint32_t rtRoutineExecByName(COB_THIS* session, const char16_t* name,
                                            const rt_call_target* target, value_record* arguments,
                                            std::uint32_t count, std::uint32_t is_event,
                                            std::uint32_t silent);
// Always fails: calls are posted through requests.
OV_EXPORT std::uint32_t rtRoutineExecPosted(COB_THIS* session, const rt_call_target* target,
                                            value_record* arguments, std::uint32_t count, std::uint16_t slot,
                                            std::uint32_t is_event, std::uint32_t strict);
// The low 64 bits of the result, or the answer when the routine failed.
OV_EXPORT std::uint64_t rt_exec_routine_return_value(COB_THIS* session, const rt_call_target* target,
                                                     value_record* arguments, std::uint32_t count,
                                                     std::uint16_t slot, std::uint32_t is_event,
                                                     std::uint32_t strict);
// 0 as well for an event without a script; the slot is 65535 then.
OV_EXPORT std::uint32_t rtRoutineSearch(COB_THIS* session, const rt_call_target* target, const char16_t* name,
                                        const value_record* arguments, std::uint32_t count,
                                        std::uint32_t is_event, std::uint16_t* slot);
namespace objmgr {
// The routine that fits a call with these values. The situation is the caller's reference_situation.
ob_found_routine find_routine_for(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                  const char16_t* name, bool is_event, std::span<const value_record> values,
                                  std::uint32_t situation = 0);
}  // namespace objmgr
// The same for hosts. Group and class become those that have the routine. The status is one of proto_status.
OV_EXPORT std::uint32_t rt_lookup_routine_by_args(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                                  const char16_t* name, const value_record* arguments,
                                                  std::uint32_t count, std::uint32_t is_event,
                                                  std::uint16_t* slot, std::uint32_t* has_script,
                                                  std::uint32_t* status);

struct rt_routine_info {
    std::uint16_t group_id;
    const char16_t* name;
    const char16_t* alias;  // null for none, as the library
    const char16_t* library;
    std::uint16_t return_type;
    std::uint16_t argument_count;  // without a list of any length at the end
    std::uint32_t is_event;
    std::uint32_t access;
    value_record* arguments;  // type, flags and passing mode of each
    const char16_t** argument_names;
    std::uint32_t variable_arguments;
    const ob_arraydef** bounds;  // for each argument, null where it has none; null when none has any
    const char16_t* system_event;
};
OV_EXPORT std::uint32_t rtRoutineInfo(COB_THIS* session, const rt_call_target* target, std::uint16_t slot,
                                      rt_routine_info* info);
OV_EXPORT void rtRoutineInfoFree(COB_THIS* session, rt_routine_info* info);
// All slots, those of functions, those of events.
OV_EXPORT std::uint32_t rtRoutineCount(COB_THIS* session, const rt_call_target* target, std::uint16_t* slots,
                                       std::uint16_t* functions, std::uint16_t* events);
// Makes the arguments of a description ready to take values and to be passed; the second releases what they
// hold after the call.
OV_EXPORT std::uint32_t rtInitializeInfoForCall(COB_THIS* session, rt_routine_info* info);
OV_EXPORT std::uint32_t rtCleanupInfoAfterCall(COB_THIS* session, rt_routine_info* info);

struct rt_class_description {
    const char16_t* name;
    std::uint32_t flag;
    std::uint32_t is_main_class;  // of its group
};
OV_EXPORT std::uint32_t rtGetClassDescrip(COB_THIS* session, ob_class_hndl handle,
                                          rt_class_description* description, ob_class_id* system_ancestor);

struct rt_reference {
    std::uint32_t kind;  // 0
    value_record* value;
};
// Makes an argument that refers to the value. It is freed with rtReferenceArgFree.
OV_EXPORT std::uint32_t rtReferenceArgCreate(COB_THIS* session, value_record* argument,
                                             const rt_reference* reference);
// The copy owns its data: packets, cells and arrays are its own, and it is a holder of its object.
OV_EXPORT void rtDataCopy(COB_THIS* session, value_record* copy, const value_record* source,
                          std::uint32_t owning);
OV_EXPORT void rtDataFree(COB_THIS* session, value_record* value);
OV_EXPORT expr_stack_slot* rtReturnValGet(COB_THIS* session);
OV_EXPORT void rtReturnValFree(COB_THIS* session);

// A request that makes the call when it is dispatched. It takes over the arguments, which
// objmgr::keep_arguments made. Null when memory runs out; the arguments are released then.
OV_EXPORT class OB_REQUEST* create_posted_call_info(COB_THIS* session, const rt_call_target* target,
                                                    const char16_t* name, value_record* arguments,
                                                    std::uint16_t slot, std::uint32_t is_event,
                                                    std::uint32_t count, std::uint32_t strict);
namespace objmgr {
// Takes the topmost operands over into a block that outlives the caller. Null when memory runs out.
value_record* keep_arguments(COB_THIS* session, std::uint32_t count);
void release_kept_arguments(COB_THIS* session, value_record* arguments, std::uint32_t count);
}  // namespace objmgr
