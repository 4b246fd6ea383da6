// The exact loop.
//
// Each call of a routine from native code is one activation of the loop; it gives back the state of its
// caller as it found it. Errors never jump: a handler leaves an exception pending, and the loop gives it to
// the innermost try statement of the routine, or leaves it to the caller.
#include "loop.h"

#include "exceptions.h"
#include "group.h"
#include "opcodes.h"

namespace {

constexpr std::uint32_t trace_calls = 30;
constexpr std::uint32_t nowhere = 0xFFFFFFFF;

enum class ending { finished, exception, stopped };

// What an activation changes of its caller's state.
class caller_state {
  public:
    explicit caller_state(COB_THIS* session)
        : session_(session),
          pc_(session->pcode_pc),
          code_(session->current_routine),
          class_(session->running_class_handle) {}
    ~caller_state() {
        session_->routine_done = 0;
        session_->pcode_pc = pc_;
        session_->current_routine = code_;
        session_->running_class_handle = class_;
    }
    caller_state(const caller_state&) = delete;
    caller_state& operator=(const caller_state&) = delete;

  private:
    COB_THIS* session_;
    const std::uint16_t* pc_;
    ob_pcode_blk* code_;
    ob_class_hndl class_;
};

// Executes the instruction at the program counter. Gives the end that it brings, or nothing.
inline std::optional<ending> execute(COB_THIS* session, expr_stack_slot* result) {
    const std::uint16_t* ip = session->pcode_pc;
    const opcode_entry& opcode = opcode_table[*ip];
    session->pcode_pc = ip + 1 + opcode.words;
    std::int32_t status = opcode.run(session, ip, session, result, 0);
    if (session->pending_exception) {
        if (!rt_catch_dispatch(session)) return ending::exception;
        status = 1;
    }
    if (session->stop_requested || status != 1) return ending::stopped;
    return {};
}

ending run(COB_THIS* session, const std::uint16_t* end, expr_stack_slot* result) {
    while (!session->routine_done && session->pcode_pc < end)
        if (std::optional<ending> ended = execute(session, result)) return *ended;
    return ending::finished;
}

// With an eye on every instruction.
ending run_watched(COB_THIS* session, const std::uint16_t* end, expr_stack_slot* result) {
    constexpr std::uint32_t trace_lines = 31, trace_pcode = 34;
    bool traced = engine::traces_execution(session);
    while (!session->routine_done && session->pcode_pc < end) {
        if (traced) {
            bool whole = shr_trace_category_on(session->trace, trace_pcode);
            rt_trace_instruction(session, whole ? trace_pcode : trace_lines, session->pcode_pc);
        }
        bool goes_on = !session->debugger || rt_debug_hook(session) == 1;
        if (session->debugger_jump != nowhere) {
            engine::jump(session, std::exchange(session->debugger_jump, nowhere));
            continue;
        }
        if (!goes_on) return ending::stopped;
        std::uint16_t line = session->debug_last_line;
        std::optional<ending> ended = execute(session, result);
        session->debug_last_line = line;
        if (ended) return *ended;
    }
    return ending::finished;
}

void jump_to(COB_THIS* session, std::uint32_t place, const char* message) {
    engine::jump(session, place);
    trace_line(session, trace_calls, message);
}

}  // namespace

std::uint32_t rt_grow_expr_stack(COB_THIS* session, const ob_pcode_blk* code, std::uint32_t,
                                 std::uint32_t minimum) {
    return objmgr::has_room(session, std::max<std::uint32_t>(code->stack_depth, minimum));
}

std::uint32_t rt_catch_dispatch(COB_THIS* session) {
    rt_exception_record* record = ob_get_routine_exception(session);
    if (!record) {
        ot_set_null_return_val(session, type_any);
        return 0;
    }
    engine::move_exception(session, &session->pending_exception, &session->caught_exception);
    switch (record->state) {
        case try_state::in_body:
            record->state = try_state::in_catch;
            objmgr::cut_stack(session, session->expr_stack_base + record->operands);
            jump_to(session, record->catch_at, "Jumping to Catch block.\n");
            break;
        case try_state::in_catch:
            record->state = try_state::in_finally;
            objmgr::cut_stack(session, session->expr_stack_base + record->operands);
            jump_to(session, record->finally_at, "Jumping to Finally block.\n");
            break;
        case try_state::in_finally:
        case try_state::finished: record->state = try_state::finished;
    }
    return 1;
}

ob_status rt_execute_pcode(COB_THIS* session, ob_class_entry* record, ob_pcode_blk* code) {
    constexpr std::uint32_t usual_growth = 20;
    caller_state caller(session);
    const ob_routine_instance* routine = session->current_routine_instance;
    session->debug_last_line = session->trace_last_line = no_index;
    session->line_table_index = 0;
    if (record)
        session->running_class_handle = class_handle(
            routine ? routine->group_id : group_of(session->running_class_handle), record->header->class_id);
    session->current_routine = code;
    session->pcode_pc = code->code;
    session->debugger_jump = nowhere;
    session->routine_done = 0;
    ob_status outcome = session->stop_requested && !session->in_close_event ? status::stopping : status::ok;
    if (!rt_grow_expr_stack(session, code, 0, usual_growth)) return status::unwound;

    expr_stack_slot* entry_top = session->expr_stack_top;
    const std::uint16_t* end = code->code + code->code_bytes / 2;
    bool watched = engine::traces_execution(session) || session->run_mode == mode_debug || session->debugger;
    expr_stack_slot* result = objmgr::result_register(session);
    ending ended = watched ? run_watched(session, end, result) : run(session, end, result);

    // What a finally block left unfinished holds goes on, too.
    ob_pop_routine_gosubs(session);
    ob_pop_routine_exceptions(session);
    if (session->expr_stack_top != entry_top) {
        if (ended == ending::finished)
            trace_line(session, trace_calls, "stack size changed during a routine call\n");
        objmgr::cut_stack(session, entry_top);
    }
    return ended == ending::stopped ? status::unwound : outcome;
}
