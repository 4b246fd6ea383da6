// Variables of one routine that have the same name, each in a block of its own. The compiler adds a grave
// accent to the name of each further one. The code doesn't tell where blocks begin, but they have the order
// of their variables: so the running line means the last one that is used before the line's end.
#include <span>

#include "engine/debugger.h"
#include "objmgr/calls.h"
#include "opcodes.h"

static std::uint32_t end_of_running_line(COB_THIS* session) {
    const ob_pcode_blk& code = *session->current_routine;
    const auto place = (session->pcode_pc - code.code) * 2;
    for (const ob_pcode_line& each : std::span(code.table, code.table_count))
        if (each.offset > place) return each.offset / 2u;
    return code.code_bytes / 2;
}

static bool names_variable(const std::uint16_t* instruction, ob_index variable) {
    const char* operands = opcode_details[*instruction].operands;
    for (std::uint32_t i = 0; operands[i]; ++i)
        if (operands[i] == 'v' && instruction[i + 1] == variable) return true;
    return false;
}

static bool is_named_before(const ob_pcode_blk& code, std::uint32_t end, ob_index variable) {
    for (std::uint32_t at = 0; at < end; at += 1 + opcode_table[code.code[at]].words)
        if (names_variable(code.code + at, variable)) return true;
    return false;
}

ob_index rt_variable_in_sight(COB_THIS* session, ob_index first) {
    ob_looksym& locals = session->current_routine_instance->locals->locals;
    std::u16string name = locals.name(*locals.entry(first));
    ob_index found = first;
    while (session->current_routine) {
        const ob_index next = ob_looksym_reference(session, &locals, (name += u'`').c_str());
        if (next == no_index) break;
        if (is_named_before(*session->current_routine, end_of_running_line(session), next)) found = next;
    }
    return found;
}
