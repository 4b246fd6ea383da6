// Running p-code. The exact loop executes instruction by instruction through the opcode table.
#pragma once

#include "engine/engine.h"
#include "objmgr/calls.h"

namespace engine {

// Place in the code of the next instruction, in bytes. 0 while no code runs.
inline std::uint32_t program_counter(const COB_THIS* session) {
    if (!session->current_routine) return 0;
    return static_cast<std::uint32_t>(session->pcode_pc - session->current_routine->code) * 2;
}
inline void jump(COB_THIS* session, std::uint32_t place) {
    session->pcode_pc = session->current_routine->code + place / 2;
}

// Runs the instruction through its handler, as the exact loop does.
void call_handler(COB_THIS* session, const std::uint16_t* instruction);

// Whether a debugger or a trace follows each instruction: translated code does not tell them.
inline bool is_watched(const COB_THIS* session) { return session->debugger || trace_active(session); }
// Returns the source line of a place in the code, in bytes; 0 when the code has no line table.
std::uint16_t line_of(const ob_pcode_blk& code, std::uint32_t place);

// Whether a trace or the profiler wants to see lines or instructions.
bool traces_execution(const COB_THIS* session);

}  // namespace engine

// Looks for a try statement of the running routine that takes the pending exception. Returns 1 if there is
// one: execution goes on at the program counter.
std::uint32_t rt_catch_dispatch(COB_THIS* session);
void rt_trace_instruction(COB_THIS* session, std::uint32_t category, const std::uint16_t* instruction);

// Line of the instruction that is executing.
std::uint32_t rt_get_error_line(COB_THIS* session);

// Asked before each instruction while a debugger is attached: 1 to go on, 0 to end the routine.
std::uint32_t rt_debug_hook(COB_THIS* session);
