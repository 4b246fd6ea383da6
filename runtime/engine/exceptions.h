// The exception and gosub stacks: where the try statements of the running routines go on after an exception,
// and where finally blocks return to.
//
// An exception is held by the place that names it: pending until a loop looks for a try statement, caught
// until a catch clause claims it or the statement ends, saved in a gosub record while a finally block runs. A
// place whose exception is destroyed becomes null.
#pragma once

#include "engine/engine.h"
#include "objmgr/session.h"

enum class try_state : std::uint32_t { in_body, in_catch, in_finally, finished };

struct rt_exception_record {
    rt_exception_record* below;
    std::uint32_t catch_at;  // places in the code, in bytes
    std::uint32_t finally_at;
    std::int32_t level;      // nesting depth of the routine
    std::uint32_t operands;  // slots of the expression stack in use
    try_state state;
    OB_OBJECT* saved;
};

struct rt_gosub_record {
    rt_gosub_record* below;
    std::uint32_t return_at;
    std::int32_t level;
    OB_OBJECT* saved;
};

// 0 after the error that memory ran out.
std::uint32_t ob_push_exception(COB_THIS* session, std::uint32_t catch_at, std::uint32_t finally_at);
// These give the new innermost record. An exception that nobody claimed is pending again.
rt_exception_record* ob_pop_exception(COB_THIS* session);
rt_gosub_record* ob_pop_gosub(COB_THIS* session);
std::uint32_t ob_push_gosub(COB_THIS* session, std::uint32_t return_at);
// The innermost record if it is of the running routine.
rt_exception_record* ob_get_routine_exception(COB_THIS* session);
rt_gosub_record* ob_get_routine_gosub(COB_THIS* session);
void ob_pop_routine_exceptions(COB_THIS* session);
void ob_pop_routine_gosubs(COB_THIS* session);

namespace engine {
// Makes the exception pending. The runtime's own exceptions learn where they were thrown; a debugger is told.
void throw_exception(COB_THIS* session, OB_OBJECT* exception);

// Lets the place name the exception, in place of what it named.
void hold_exception(COB_THIS* session, OB_OBJECT** place, OB_OBJECT* exception);
// A runtime error gets the place that runs now.
void tell_place(COB_THIS* session, OB_OBJECT* exception);
// The same for one that has just been made of a system class or a plain descendant. The names last.
void place_new_error(OB_OBJECT* exception, const rt_error_record& place);
// The same for any other. False, and nothing has happened, when it has names that don't last.
bool change_place(OB_OBJECT* exception, const rt_error_record& place);
// The place that the exception leaves becomes null.
void move_exception(COB_THIS* session, OB_OBJECT** from, OB_OBJECT** to);

}  // namespace engine
