// Runs a routine: the exact loop, and the places where it and translated code hand over to each other.
//
// Each call of a routine from native code is one activation; it gives back the state of its caller as it
// found it. Errors never jump: a handler leaves an exception pending, and the loop gives it to the innermost
// try statement of the routine, or ends the routine with it.
#include "loop.h"

#include <new>

#include "engine/errornumbers.h"
#include "engine/runstate.h"
#include "errors.h"
#include "exceptions.h"
#include "objmgr/activities.h"
#include "objmgr/tracecategories.h"
#include "opcodes.h"
#include "results.h"
#include "translation/calls/callways.h"
#include "translation/calls/frames.h"
#include "translation/translations.h"
#include "win/stack.h"

namespace {

constexpr std::uint32_t nowhere = 0xFFFFFFFF;

enum class ending { none, finished, exception, stopped };

// Saves what an activation changes of its caller's state, and restores it. An exception that is pending
// already, as while objects are destroyed, waits for the routine's end; if the routine leaves an exception of
// its own, that takes its place.
class caller_state {
  public:
    explicit caller_state(COB_THIS* session)
        : session_(session),
          pc_(session->pcode_pc),
          code_(session->current_routine),
          class_(session->running_class_handle),
          debugger_jump_(std::exchange(session->run->debugger_jump, nowhere)),
          debugger_line_(std::exchange(session->run->debug_last_line, no_index)),
          trace_line_(std::exchange(session->run->trace_last_line, no_index)) {
        if (!session->pending_exception) [[likely]]
            return;
        engine::move_exception(session, &session->pending_exception, &exception_);
        waits_ = 1;
        ++session->run->waiting_errors;
    }
    ~caller_state() {
        session_->run->waiting_errors -= waits_;
        if (exception_ && !session_->pending_exception)
            engine::move_exception(session_, &exception_, &session_->pending_exception);
        else if (exception_)
            engine::hold_exception(session_, &exception_, nullptr);
        session_->routine_done = session_->routine_failed = 0;
        session_->pcode_pc = pc_;
        session_->current_routine = code_;
        session_->running_class_handle = class_;
        session_->run->debugger_jump = debugger_jump_;
        session_->run->debug_last_line = debugger_line_;
        session_->run->trace_last_line = trace_line_;
    }
    caller_state(const caller_state&) = delete;
    caller_state& operator=(const caller_state&) = delete;

  private:
    COB_THIS* session_;
    const std::uint16_t* pc_;
    ob_pcode_blk* code_;
    ob_class_hndl class_;
    std::uint32_t debugger_jump_;
    std::uint16_t debugger_line_, trace_line_;
    OB_OBJECT* exception_ = nullptr;  // null again when a script has destroyed it
    std::uint32_t waits_ = 0;
};

class activation {
  public:
    // Without a translation every instruction runs through its handler.
    activation(COB_THIS* session, const rt_translation* translation)
        : activation(session, translation, session->call_stack_list) {}
    activation(COB_THIS* session, const rt_translation* translation, engine::frame* outermost)
        : session_(session), outermost_(outermost), translation_(translation) {}

    ending run() {
        // A stop request only takes effect after an instruction.
        if (session_->stop_requested) {
            if (session_->pcode_pc == code_end()) return ending::finished;
            execute();
        }
        engine::position next = engine::leave(outermost_);
        if (translation_) {
            engine::adopt(session_, outermost_, translation_);
            const rt_translation* fitting = engine::fitting_translation(session_);
            if (fitting) next = engine::go_to(fitting->entry(session_->pcode_pc), outermost_);
        }
        return run(next);
    }

    // Goes on at the position. A debugger's expression may run outside of all routines, without a frame.
    ending run(engine::position next) {
        for (bool has_run = translation_;; has_run = true) {
            while (const rt_instruction* ip = engine::instruction_of(next))
                next = ip->run(session_, ip, engine::frame_of(next));
            if (has_run && !engine::frame_of(next)) return ending::finished;
            ending ended = run_exactly(next);
            if (ended != ending::none) return ended;
        }
    }

  private:
    // Runs the innermost routine instruction by instruction, until translated code can go on or all has
    // ended.
    ending run_exactly(engine::position& next) {
        // If an exception ends the routine, operands that translated code has left incomplete aren't needed.
        if (translation_ && !session_->pending_exception) engine::end_waiting(session_);
        for (;;) {
            if (session_->pending_exception) {
                if (!rt_catch_dispatch(session_)) {
                    if (!leave_with_exception()) return ending::exception;
                    if (session_->pending_exception) continue;
                }
                if (translation_) engine::end_waiting(session_);
            } else if (session_->stop_requested || session_->routine_failed) {
                if (!session_->stop_requested && !session_->run->current_error)
                    engine::note_broken_off(session_);
                while (session_->call_stack_list != outermost_)
                    engine::close_frame(session_, session_->call_stack_list);
                return ending::stopped;
            } else if (session_->routine_done || session_->pcode_pc >= code_end()) {
                session_->routine_done = 0;
                if (session_->call_stack_list == outermost_) return ending::finished;
                // This runs the caller's translated code.
                next = engine::return_to_caller(session_, session_->call_stack_list);
                return ending::none;
            } else if (!execute()) {
                continue;
            }
            if (const rt_instruction* entry = translated_entry()) {
                next = engine::go_to(entry, session_->call_stack_list);
                return ending::none;
            }
        }
    }

    const std::uint16_t* code_end() const {
        return session_->current_routine->code + session_->current_routine->code_bytes / 2;
    }

    bool leave_with_exception() {
        if (session_->call_stack_list == outermost_) return false;
        const rt_instruction* call = session_->call_stack_list->caller_call;
        engine::close_frame(session_, session_->call_stack_list);
        engine::leave_null_result(session_, call, session_->call_stack_list);
        return true;
    }

    const rt_instruction* translated_entry() const {
        bool busy = session_->pending_exception || session_->stop_requested || session_->routine_failed ||
                    session_->routine_done || engine::is_watched(session_);
        if (busy || !translation_ || session_->pcode_pc >= code_end() || lacks_operands()) return nullptr;
        const rt_translation* code = engine::fitting_translation(session_);
        return code ? code->entry(session_->pcode_pc) : nullptr;
    }

    // Whether a finally block goes on after an error: it may lack operands that could not be computed.
    bool lacks_operands() const {
        const rt_exception_record* record = session_->run->exception_stack;
        return record && record->level == session_->nesting_depth && record->state == try_state::finished;
    }

    // Executes an instruction. Returns false when the debugger ended the routine or made it jump instead.
    bool execute() {
        bool watched = engine::is_watched(session_) || is_told(session_, activity::line);
        if (watched && !watch()) return false;
        std::uint16_t line = session_->run->debug_last_line;
        engine::call_handler(session_, session_->pcode_pc);
        if (watched) session_->run->debug_last_line = line;
        return true;
    }

    bool watch() {
        if (engine::traces_execution(session_)) {
            bool whole = shr_trace_category_on(session_->trace, trace::pcode);
            rt_trace_instruction(session_, whole ? trace::pcode : trace::lines, session_->pcode_pc);
        }
        if (session_->debugger && rt_debug_hook(session_) != 1) session_->routine_failed = 1;
        if (session_->run->debugger_jump == nowhere) return !session_->routine_failed;
        engine::jump(session_, std::exchange(session_->run->debugger_jump, nowhere));
        return false;
    }

    COB_THIS* session_;
    engine::frame* outermost_;
    const rt_translation* translation_;
};

// Whether translated code that stands at a call can run another routine above its operands.
bool can_call_from(COB_THIS* session, const engine::frame* caller) {
    constexpr std::size_t reserve = 256 * 1024;  // bytes that must be left on the thread's stack
    return caller && caller == session->current_routine_instance && caller->translated &&
           caller->translated->code == session->current_routine && !caller->translated->is_outdated &&
           !session->stop_requested && !engine::is_watched(session) && win::stack_room() >= reserve;
}

// Drops the result of a call that ended with an exception, as from a destructor. Otherwise the next call
// would release it, and scripts that run then would take the result of that call.
void drop_untaken_result(COB_THIS* session) {
    expr_stack_slot* const result = objmgr::result_register(session);
    if (result->value.bits) objmgr::release_result(session, *result);
}

void go_on_at(COB_THIS* session, const rt_exception_record& record, std::uint32_t place,
              const char* message) {
    drop_untaken_result(session);
    objmgr::cut_stack(session, session->expr_stack_base + record.operands);
    engine::jump(session, place);
    trace_line(session, trace::calls, message);
}

}  // namespace

void engine::call_handler(COB_THIS* session, const std::uint16_t* instruction) {
    const opcode_entry& opcode = opcode_table[*instruction];
    session->pcode_pc = instruction + 1 + opcode.words;
    expr_stack_slot* result = objmgr::result_register(session);
    try {
        if (opcode.run(session, instruction, session, result, 0) == 1 || session->pending_exception) return;
    } catch (const std::bad_alloc&) {
        if (rt_error(session, error::out_of_memory) && session->pending_exception) return;
    }
    session->routine_failed = 1;
    if (!session->stop_requested)
        trace_line(session, trace::calls, "%s ends the routine without an error\n",
                   rt_pcode_name_index(*instruction));
}

std::uint32_t rt_catch_dispatch(COB_THIS* session) {
    rt_exception_record* record = ob_get_routine_exception(session);
    if (!record) {
        drop_untaken_result(session);
        ot_set_null_return_val(session, type_any);
        return 0;
    }
    engine::move_exception(session, &session->pending_exception, &session->run->caught_exception);
    switch (record->state) {
        case try_state::in_body:
            record->state = try_state::in_catch;
            go_on_at(session, *record, record->catch_at, "Jumping to Catch block.\n");
            break;
        case try_state::in_catch:
            record->state = try_state::in_finally;
            go_on_at(session, *record, record->finally_at, "Jumping to Finally block.\n");
            break;
        case try_state::in_finally:
        case try_state::finished: record->state = try_state::finished;
    }
    return 1;
}

// Calls the event as translated code calls routines: its frame is only completed when other code needs it.
static ending run_above(COB_THIS* session, engine::frame* caller, const call_target& event,
                        engine::frame* callee, OB_OBJECT* object) {
    using namespace engine;
    caller_state state(session);
    const auto pc = static_cast<std::uint16_t>(session->pcode_pc - session->current_routine->code);
    const auto result =
        reinterpret_cast<std::byte*>(callee->operands()) - reinterpret_cast<std::byte*>(caller);
    const rt_instruction call[2] = {{end_outer_call, 0, 0, static_cast<std::int32_t>(result), pc, 0, {}},
                                    {end_outer_call, 0, 0, 0, pc, 0, {}}};
    callee->return_to = caller;
    callee->call = call;
    callee->object = object;
    callee->translated = event.code;
    ending ended = ending::finished;
    position next = go_to(event.start, callee);
    while (const rt_instruction* ip = instruction_of(next)) next = ip->run(session, ip, frame_of(next));
    // An exception may have ended the event already.
    if (frame_of(next) && session->call_stack_list != caller)
        ended = activation(session, event.code, callee).run(next);
    if (session->call_stack_list != caller) close_frame(session, callee);
    return ended;
}

bool engine::run_destroy_event(COB_THIS* session, OB_OBJECT* object) {
    frame* caller = session->call_stack_list;
    const call_target* event =
        can_call_from(session, caller) ? find_destroy_event(session, object->runtime_class) : nullptr;
    expr_stack_slot* top = session->expr_stack_top;
    auto* callee = event ? reinterpret_cast<frame*>(top + event->code->variable_count) : nullptr;
    if (!event || is_full(session, callee)) return false;
    ob_group* group = session->current_group;
    // The code that destroys the object looks at this.
    session->routine_failed = run_above(session, caller, *event, callee, object) == ending::stopped;
    session->expr_stack_top = top;
    session->current_group = group;
    return true;
}

ob_status rt_execute_pcode(COB_THIS* session, ob_class_entry* record, ob_pcode_blk* code) {
    constexpr std::uint32_t usual_growth = 20;
    caller_state caller(session);
    const ob_routine_instance* routine = session->current_routine_instance;
    session->run->line_table_index = 0;
    if (record)
        session->running_class_handle = class_handle(
            routine ? routine->group_id : group_of(session->running_class_handle), record->header->class_id);
    session->current_routine = code;
    session->pcode_pc = code->code;
    session->routine_done = session->routine_failed = 0;
    ob_status outcome =
        session->stop_requested && !session->run->in_close_event ? status::stopping : status::ok;
    engine::prepared_code prepared = engine::prepare(session, code);
    if (!prepared.is_sound) {
        if (!session->pending_exception) rt_error(session, error::damaged_code);
        return status::ok;
    }
    if (!objmgr::has_room(session, prepared.deepest + usual_growth)) return status::unwound;

    expr_stack_slot* entry_top = session->expr_stack_top;
    ending ended = activation(session, prepared.translation).run();
    // An exception that an unfinished finally block has saved becomes pending again here.
    ob_pop_routine_gosubs(session);
    ob_pop_routine_exceptions(session);
    if (session->expr_stack_top != entry_top && ended == ending::finished && !prepared.translation) {
        // An expression leaves its value on the stack. What a routine leaves there ends with its frame.
        trace_line(session, trace::calls, "stack size changed during a routine call\n");
        return outcome;
    }
    objmgr::cut_stack(session, entry_top);
    return ended == ending::stopped ? status::unwound : outcome;
}
