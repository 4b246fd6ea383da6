// The exception and gosub stacks: where the try statements of the running routines go on after an exception,
// and where finally blocks return to.
//
// The pointer that names an exception also holds it: pending_exception until a loop looks for a try
// statement, caught_exception until a catch clause claims it or the statement ends, and `saved` in a gosub
// record while a finally block runs. When the exception is destroyed, the pointer becomes null.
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

// When memory runs out, raises an error and returns 0.
std::uint32_t ob_push_exception(COB_THIS* session, std::uint32_t catch_at, std::uint32_t finally_at);
// These return the new innermost record. An exception that no catch clause claimed is pending again.
rt_exception_record* ob_pop_exception(COB_THIS* session);
rt_gosub_record* ob_pop_gosub(COB_THIS* session);
std::uint32_t ob_push_gosub(COB_THIS* session, std::uint32_t return_at);
// These return the innermost record if it is of the running routine, else null.
rt_exception_record* ob_get_routine_exception(COB_THIS* session);
rt_gosub_record* ob_get_routine_gosub(COB_THIS* session);
void ob_pop_routine_exceptions(COB_THIS* session);
void ob_pop_routine_gosubs(COB_THIS* session);

namespace engine {
// Makes the exception pending. A runtime error gets the place where it was thrown; a debugger is told.
void throw_exception(COB_THIS* session, OB_OBJECT* exception);

// Stores an exception in a pointer that holds it, and releases the former one.
void hold_exception(COB_THIS* session, OB_OBJECT** place, OB_OBJECT* exception);
// Writes the place that runs now into a runtime error.
void tell_place(COB_THIS* session, OB_OBJECT* exception);
// Writes the place into a new object of a system class or a plain descendant. Its names must last.
void place_new_error(OB_OBJECT* exception, const rt_error_record& place);
// Writes a place whose names last into any runtime error. Returns false, and does nothing, when the error has
// a name that would have to be freed.
bool change_place(OB_OBJECT* exception, const rt_error_record& place);
// Moves an exception from one pointer to another; the first becomes null.
void move_exception(COB_THIS* session, OB_OBJECT** from, OB_OBJECT** to);

}  // namespace engine
