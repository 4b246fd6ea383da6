// The tables made from opcodes.def, and the stack effects that depend on operand words.
#include "opcodes.h"
#include "objmgr/tracecategories.h"

namespace {

// Each operand word has one letter in the string, so the string's length is the number of words
// behind the opcode. An opcode without operands needs an empty string, since the loop reads at
// least one character.
constexpr std::uint32_t word_count(const char* operands) {
    std::uint32_t count = 0;
    while (operands[count]) ++count;
    return count;
}

// The name that traces show: "SM_" and the opcode's name in capitals.
struct shown_name {
    // Has room for the prefix, a name of at most 36 characters and the terminating zero, which
    // comes from the initializer and not from add().
    char16_t text[40] = {};

    constexpr explicit shown_name(const char* name) {
        for (char c : {'S', 'M', '_'}) add(c);
        // Turns add_long into SM_ADD_LONG; digits and underscores pass unchanged.
        for (; *name; ++name) add(*name >= 'a' && *name <= 'z' ? *name - 'a' + 'A' : *name);
    }

  private:
    constexpr void add(int c) { text[length_++] = static_cast<char16_t>(c); }
    std::size_t length_ = 0;
};

constexpr shown_name names[] = {
#define OPCODE(number, name, words, taken, effect, family) shown_name(#name),
#include "opcodes.def"
#undef OPCODE
};

// The table is indexed by the opcode's word.
#define OPCODE(number, name, words, taken, effect, family) number,
constexpr std::uint16_t numbers[] = {
#include "opcodes.def"
};
#undef OPCODE
// Handlers, facts and names are stored in the order of opcodes.def but looked up by opcode word,
// so row i must carry number i. With too few rows the loop would read past the end, which a
// constant expression may not do, so that fails to compile too; the size check catches extra rows.
constexpr bool in_order() {
    for (std::uint16_t i = 0; i < opcode_count; ++i)
        if (numbers[i] != i) return false;
    return std::size(numbers) == opcode_count;
}
static_assert(in_order());

}  // namespace

const opcode_entry opcode_table[opcode_count] = {
#define OPCODE(number, name, words, taken, effect, family) {sm_##name, word_count(words), effect},
#include "opcodes.def"
#undef OPCODE
};

const opcode_facts opcode_details[opcode_count] = {
#define OPCODE(number, name, words, taken, effect, family) {words, taken, opcode_family::family},
#include "opcodes.def"
#undef OPCODE
};

namespace engine {

// Gives the operands left minus those taken. ip[0] is the opcode, so ip[1] is the first operand
// word. The table is indexed unchecked: callers must pass a known opcode.
std::int32_t stack_effect(const std::uint16_t* ip) {
    std::int32_t effect = opcode_table[*ip].effect;
    if (effect != varies) return effect;
    switch (*ip) {
        case op_store_return_val: return ip[1] ? -1 : 0;
        case op_dbopen:
        case op_dbexecute: return -2 - ip[1];
        case op_dbdelete:
        case op_dbupdate:
        case op_dbinsert:
        case op_dbexecutedyn: return -1 - ip[3];
        case op_dbfetch:
        case op_dbopendyn:
        case op_dbexecdynproc:
        case op_dbupdateblob:
        case op_dbdeletewithcurs:
        case op_dbupdatewithcurs: return -2 - ip[3];
        case op_dbselect:
        // Two counts add up here: with ip[3] = 2 and ip[4] = 1 the stack loses four operands.
        case op_dbselectblob: return -1 - ip[3] - ip[4];
        // The last result takes the place of the popped operands: a count of 3 gives -2, and a
        // count of 0 gives +1.
        case op_pop_n_times: return 1 - ip[1];
        case op_transform_bounded_to_bounded:
        case op_transform_unbounded_to_bounded:
        case op_transform_any_to_bounded: return -2 * ip[2];
        case op_calc_complex_array_bound: return ip[3] ? -3 : -2;
        case op_build_unbounded_arraylist:
        case op_build_bounded_arraylist: return 1 - ip[3];
        case op_lowerbound:
        case op_upperbound: return ip[1] == 2 ? -1 : 0;
        case op_blob: return ip[2] == 2 ? -1 : 0;
        default: return varies;
    }
}

// Counts what the instruction reads, including operands that it replaces by a result, so it can
// exceed the loss that stack_effect() reports.
std::uint32_t operands_taken(const std::uint16_t* ip) {
    std::uint32_t taken = opcode_details[*ip].taken;
    if (taken != varies) return taken;
    switch (*ip) {
        case op_dotfunccall:
        case op_dotfunccall_double:
        case op_dotfunccall_longlong:
        case op_dotfunccall_dec:
        // The arguments and, below them, the object that the method is called on: two arguments
        // make 3.
        case op_dotfunccall_any: return ip[3] + 1;
        case op_class_call:
        case op_class_call_double:
        case op_class_call_longlong:
        case op_class_call_dec:
        case op_class_call_any: return ip[2] + 1;
        case op_eventcall: return ip[2];
        case op_transform_bounded_to_bounded:
        case op_transform_unbounded_to_bounded:
        // One operand stays behind: with ip[2] = 2 five are taken and the effect is -4.
        case op_transform_any_to_bounded: return 1 + 2 * ip[2];
        case op_calc_complex_array_bound: return ip[3] ? 4 : 3;
        case op_pop_n_times: return ip[1];
        case op_build_unbounded_arraylist:
        case op_build_bounded_arraylist: return ip[3];
        case op_lowerbound:
        case op_upperbound: return ip[1] == 2 ? 2 : 1;
        case op_blob: return ip[2] == 2 ? 2 : 1;
        // All others leave nothing, and so take as many operands as the stack loses.
        default: return static_cast<std::uint32_t>(-stack_effect(ip));
    }
}

}  // namespace engine

// An unknown number gives 0, just as an opcode without operands does.
std::uint32_t rt_semfun_args_index(std::uint32_t number) {
    return number < opcode_count ? opcode_table[number].words : 0;
}

// The text is static, so callers must not free it. An unknown number gives an empty string, not
// null.
const char16_t* rt_pcode_name_index(std::uint32_t number) {
    return number < opcode_count ? names[number].text : u"";
}

std::int32_t ob_get_pcode_stack_effect(COB_THIS* session, const std::uint16_t* instruction) {
    // The range is checked first because stack_effect() indexes the table with the word as it is.
    std::int32_t effect = *instruction < opcode_count ? engine::stack_effect(instruction) : varies;
    if (effect != varies) return effect;
    constexpr char message[] = "Missing case in ob_get_pcode_stack_effect";
    trace_line(session, trace::always, "Internal Error: %S\n", message);
    shr_internal_error(message, "rtengine", __LINE__);
    return varies;
}
