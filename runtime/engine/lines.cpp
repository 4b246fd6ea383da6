// Source lines of the running code, and the lines that execution writes into a trace.
#include "engine/engine.h"
#include "engine/runstate.h"
#include "loop.h"
#include "objmgr/activities.h"
#include "objmgr/tracecategories.h"
#include "opcodes.h"

namespace {

// Indexed by the number of operand words, from 0 to 5; the line comes after the operands.
constexpr const char* instruction_lines[] = {"Executing pcode #%d (%s) at line %d\n",
                                             "Executing pcode #%d (%s %d) at\tline %d\n",
                                             "Executing pcode #%d (%s %d\t%d)\tat line\t%d\n",
                                             "Executing pcode #%d (%s %d\t%d %d) at line %d\n",
                                             "Executing pcode #%d (%s %d\t%d %d %d) at line %d\n",
                                             "Executing pcode #%d (%s %d\t%d %d %d %d) at line %d\n"};

// Returns the index of the last line that begins at or before the place.
std::uint32_t line_index(const ob_pcode_blk& code, std::int64_t place) {
    const ob_pcode_line *first = code.table, *end = first + code.table_count;
    // Needs a table sorted by offset. With lines beginning at 0, 10 and 25, place 10 finds the
    // third entry as the next one and so yields index 1, while place 9 yields 0. A place before
    // the first line also yields 0.
    const ob_pcode_line* next = std::upper_bound(
        first, end, place, [](std::int64_t at, const ob_pcode_line& line) { return at < line.offset; });
    return next == first ? 0 : static_cast<std::uint32_t>(next - first - 1);
}

// Also records the found index in the run state. Without a routine or a line table it returns 0
// and leaves that index as it was.
std::uint32_t line_at(COB_THIS* session, std::int64_t place) {
    const ob_pcode_blk* code = session->current_routine;
    if (!code || !code->table_count) return 0;
    session->run->line_table_index = line_index(*code, place);
    return code->table[session->run->line_table_index].line;
}

void write_instruction(COB_THIS* session, std::uint32_t category, const std::uint16_t* ip,
                       std::uint32_t line) {
    const std::uint32_t words = opcode_table[*ip].words;
    const char* format = instruction_lines[words];
    std::uint32_t place = engine::program_counter(session);
    const char16_t* name = rt_pcode_name_index(*ip);
    // Holds up to five operands and the line right behind them. With two operands the line lands
    // in o[2], where the third format expects it; the zeros after it are passed but not printed.
    std::uint32_t o[6] = {};
    for (std::uint32_t i = 0; i < words; ++i) o[i] = ip[i + 1];
    o[words] = line;
    trace_line(session, category, format, place, name, o[0], o[1], o[2], o[3], o[4], o[5]);
}

}  // namespace

namespace engine {

// Unlike line_at, this works on any routine's code and leaves the session's line index alone.
std::uint16_t line_of(const ob_pcode_blk& code, std::uint32_t place) {
    return code.table_count ? code.table[line_index(code, place)].line : std::uint16_t{0};
}

bool traces_execution(const COB_THIS* session) {
    return is_told(session, activity::line) || shr_trace_category_on(session->trace, trace::lines) ||
           shr_trace_category_on(session->trace, trace::pcode);
}

}  // namespace engine

std::uint32_t rt_get_current_line(COB_THIS* session) {
    return line_at(session, engine::program_counter(session));
}

// While a handler runs, the counter already stands behind its instruction, which may be where the
// next line begins. One place back still lies within the instruction. The subtraction is signed
// and wide so that a counter of 0 gives -1, hence the first line, instead of wrapping round to the
// last.
std::uint32_t rt_get_error_line(COB_THIS* session) {
    if (!session->current_routine) return 0;
    return line_at(session, std::int64_t{engine::program_counter(session)} - 1);
}

void rt_set_line_table_index(COB_THIS* session, std::uint32_t index) {
    session->run->line_table_index = index;
}
std::uint32_t rt_get_trace_last_line(COB_THIS* session) { return session->run->trace_last_line; }
// Keeps only the low 16 bits. The loop's caller_state resets this line for each activation and
// afterwards puts the caller's back.
void rt_set_trace_last_line(COB_THIS* session, std::uint32_t line) {
    session->run->trace_last_line = static_cast<std::uint16_t>(line);
}
std::uint32_t rt_get_debug_last_line(COB_THIS* session) { return session->run->debug_last_line; }
void rt_set_debug_last_line(COB_THIS* session, std::uint32_t line) {
    session->run->debug_last_line = static_cast<std::uint16_t>(line);
}

// Categories in the pcode range write every instruction. Others write only when the line differs
// from the last one, so several instructions on one line give a single entry.
void rt_trace_instruction(COB_THIS* session, std::uint32_t category, const std::uint16_t* instruction) {
    std::uint32_t line = rt_get_current_line(session);
    if (category >= trace::pcode && category <= trace::last_pcode) {
        write_instruction(session, category, instruction, line);
    } else if (line != session->run->trace_last_line) {
        trace_line(session, trace::lines, "Executing instruction at line %d\n", line);
        tell_activity(session, activity::line, moment::point, line);
    }
    // Stored after instruction entries too, so a change to line tracing within a line doesn't
    // announce that line again.
    rt_set_trace_last_line(session, line);
}
