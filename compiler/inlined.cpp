// Calls of system functions that are instructions of their own.
#include "script.h"

namespace quillon {

namespace {

struct inlined_row {
    std::u16string_view word;
    std::uint16_t argument;  // type_void: any type
    std::uint16_t count;
    opcode code;
    std::uint16_t result;
    bool frees;  // whether the opcode is told that its argument is to be freed
};
constexpr inlined_row rows[] = {
#define INLINED(name, argument, count, opcode, result, frees) \
    {u## #name, argument, count, op_##opcode, result, frees},
#include "inlined.def"
#undef INLINED
};

const inlined_row* find_row(std::u16string_view word, std::size_t count, const value_type& type) {
    // A number without a row for its type is converted: to a double if there is a row for that, else to the
    // first type of number that has one.
    const inlined_row* found = nullptr;
    for (const inlined_row& each : rows) {
        if (each.word != word || each.count != count) continue;
        bool is_exact = each.argument == type.code || each.argument == type_void ||
                        (each.argument == type_string && type.code == type_char);
        if (is_exact) return &each;
        bool converts = is_number(each.argument) && is_number(type.code);
        if (converts && (!found || each.argument == type_double)) found = &each;
    }
    return found;
}

void emit_floor(code_writer& code, opcode ceiling, const value_type& type) {
    opcode negate = type.is(type_any)       ? op_negate_any
                    : type.is(type_decimal) ? op_negate_dec
                                            : op_negate_double;
    for (opcode each : {negate, ceiling, negate}) code.emit(each);
}

}  // namespace

// The bounds of arrays and the blob of an array of bytes have opcodes, too, which are not in the table.
const call_target* script_compiler::find_inlined(const call_use& use) {
    if (use.object || use.ancestor || use.is_event || use.is_posted || use.arguments.empty()) return nullptr;
    std::u16string_view word = use.word->text;
    value_type type = use.arguments[0]->type;
    std::size_t count = use.arguments.size();
    bool is_upper = word == u"upperbound";
    inlined_row bounds{word, type_void, 1, is_upper ? op_upperbound : op_lowerbound, type_long, true};
    inlined_row of_bytes{word, type_void, 1, op_blob, type_blob, true};
    const inlined_row* row = nullptr;
    if ((is_upper || word == u"lowerbound") && type.is_array && count <= 2) {
        if (count == 1 || is_number(use.arguments[1]->type.code)) row = &bounds;
    } else if (word == u"blob" && type.is_array && type.code == type_byte && count == 1) {
        row = &of_bytes;
    } else if (!type.is_array || word == u"isnull") {
        if (count == 2) type = common_type(unit_, type, use.arguments[1]->type);
        if (is_whole_number(type.code)) type = common_type(unit_, type, type);
        row = find_row(word, count, type);
    }
    if (!row) return nullptr;
    auto* target = unit_.memory.make<call_target>();
    std::vector<declared_parameter> parameters(count, {nullptr, {row->argument}, pass_value});
    if (row == &bounds && count == 2) parameters[1].type.code = type_int;
    *target = {call_target::inlined, 0,         no_class,  0, unit_.memory.keep(parameters),
               {row->result},        row->code, row->frees};
    return target;
}

// The opcode uses its arguments at once, so they needn't be copied.
holding script_compiler::emit_inlined(const call_use& use) {
    const call_target& target = *use.target;
    holding held = holding::plain;
    for (std::size_t i = 0; i < use.arguments.size(); ++i) {
        const value_type& wanted = target.parameters[i].type;
        holding last =
            wanted.code == type_void ? emit(*use.arguments[i]) : emit_as(*use.arguments[i], wanted);
        if (i == 0) held = last;
    }
    if (target.code == op_noop) return held;
    std::uint16_t frees = held == holding::owned;
    if (use.word->text == u"int")
        emit_floor(code_, target.code, target.result);
    else if (target.code == op_upperbound || target.code == op_lowerbound)
        code_.emit(target.code, {static_cast<std::uint16_t>(use.arguments.size()), frees});
    else if (target.code == op_blob)
        code_.emit(target.code, {frees, 1});
    else if (target.frees)
        code_.emit(target.code, {frees});
    else
        code_.emit(target.code);
    return target.result.is(type_string) || target.result.is(type_blob) ? holding::owned : holding::plain;
}

}  // namespace quillon
