#include "errorsteps.h"

#include "../../errors.h"
#include "../../exceptions.h"
#include "engine/runstate.h"
#include "objectsteps.h"
#include "objmgr/classes.h"
#include "steps.h"
#include "systemtypes/base.h"
#include "values/assign.h"

namespace engine {

std::int32_t line_of(const rt_translation& code, const rt_instruction& ip) {
    return line_of(*code.code, ip.pc * std::uint32_t{sizeof(std::uint16_t)});
}

const rt_error_record* place_of_error(COB_THIS* session, std::int32_t line, const frame* at) {
    const rt_translation& code = *translation_of(at);
    if (!code.place) {
        rt_error_record place =
            place_of(session, {code.group->id, code.class_id, code.routine_index, std::uint16_t{0}});
        if (!let_last(session, place)) return nullptr;
        code.place = std::make_unique<rt_error_record>(place);
    }
    code.place->line = static_cast<std::uint16_t>(line);
    return code.place.get();
}

// A runtime error notes where it is thrown.
position throw_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    auto* thrown = holds_object(value) && !value.is_null() ? value.pointer<OB_OBJECT>() : nullptr;
    if (!thrown || !thrown->runtime_class) return bail_out(session, ip, at);
    const rt_translation& code = *translation_of(at);
    const rt_error_record* place = place_of_error(session, ip->b, at);
    bool knows_place = place && (!thrown->runtime_class->descends_from(system_type::runtimeerror::id) ||
                                 change_place(thrown, *place));
    if (!knows_place || !thrown->holders.add(&session->pending_exception, true))
        return bail_out(session, ip, at);
    session->run->last_thrown = session->pending_exception = thrown;
    session->run->last_throw = {code.group->id, code.class_id, code.routine_index, place->line};
    --thrown->on_stack.operands;
    return unwind(session, ip + 1, at);
}

position begin_try(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    session->pcode_pc += 1 + opcode_table[op_push_try].words;
    if (!ob_push_exception(session, ip->a, ip->b)) [[unlikely]]
        return leave(at);
    NEXT(ip + 1, at);
}
position end_try(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    ++session->pcode_pc;
    ob_pop_exception(session);
    return proceed(session, ip + 1, at);
}

// Runs the two opcodes of a catch through their handlers, as long as the class is not known.
static position catch_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    find_expected_class(session, ip);
    for (int i = 0; i < 2; ++i) {
        call_handler(session, session->pcode_pc);
        if (session->pending_exception || session->routine_failed) return leave(at);
    }
    return proceed(session, ip + 1, at);
}

position catch_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    OB_OBJECT* caught = session->run->caught_exception;
    if (!caught || !caught->runtime_class || !ip->data) return catch_first(session, ip, at);
    session->pcode_pc +=
        2 + opcode_table[op_push_local_var_rp].words + opcode_table[op_catch_exception].words;
    const bool is_caught = is_expected(ip, caught);
    if (is_caught) {
        ot_assign_lvalue_obinst(session, &slot(at, ip->a).value, caught, 0);
        hold_exception(session, &session->run->caught_exception, nullptr);
    }
    expr_stack_slot& answer = slot(at, ip->c);
    put_truth(answer, is_caught);
    answer.flags = 0;
    return proceed(session, ip + 1, at);
}

}  // namespace engine
