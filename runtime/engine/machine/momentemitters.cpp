// Dates and times: comparisons, and what a date consists of. All others are left to the steps.
#include "../opcodes.h"
#include "../translation/momentsteps.h"
#include "foundtexts.h"
#include "layouts.h"
#include "shr/datetime.h"

namespace engine::machine {

namespace {

constexpr std::int32_t year_place = offsetof(shr_datetime, year), month_place = offsetof(shr_datetime, month),
                       day_place = offsetof(shr_datetime, day);

// Three fields in a row, from the greatest unit to the smallest, that become one number.
struct row_of_fields {
    opcode load_first;
    std::int32_t first, second;
    std::uint32_t factor;  // between neighbours
};
constexpr row_of_fields date_fields{load_int, year_place, month_place, 0x100},
    time_fields{load_byte, offsetof(shr_datetime, hour), offsetof(shr_datetime, minute), 60};

reg order_of(writer& code, reg moment, const row_of_fields& fields, reg factor) {
    const reg number = code.spare(), next = code.spare();
    code.emit(fields.load_first, number, memory{moment, fields.first});
    for (std::int32_t place : {fields.second, fields.second + 1}) {
        code.emit(multiply, number, factor);
        code.emit(load_byte, next, memory{moment, place});
        code.emit(add, number, next);
    }
    code.release(next);
    return number;
}

void add_comparison(emitter_table& table, std::uint16_t opcode, const row_of_fields& fields,
                    condition holds) {
    const auto compare_moments = [&fields](writer& code, const rt_instruction* ip) {
        const reg left = find_text(code, ip + 1), right = find_text(code, ip + 2), factor = code.spare();
        code.load_number(factor, fields.factor);
        const reg first = order_of(code, left, fields, factor);
        code.release(left);
        code.emit(compare, first, order_of(code, right, fields, factor));
    };
    add_pair_comparison(table, *find_moment_comparison(opcode), compare_moments, holds);
}

// Of a record that has a date: the number in a field, in which the first one is that.
void write_date_part(writer& code, const rt_instruction* ip, opcode load_part, std::int32_t place,
                     std::int32_t first) {
    constexpr std::int32_t no_date = 0x8001, years = 9000;  // from 1000 on
    const reg date = find_text(code, ip + 1), part = code.spare();
    code.emit(load_uint, part, memory{date, year_place});
    code.emit_number(compare, part, no_date);
    code.slow(is_equal);
    code.emit(load_byte, part, memory{date, day_place});
    code.emit(test, part, part);
    code.slow(is_equal);
    if (place != day_place) code.emit(load_part, part, memory{date, place});
    if (first) code.emit_number(add, part, first);
    if (place == year_place) {
        const reg distance = code.spare();
        code.emit(narrow(load_address), distance, memory{part, -1000});
        code.emit_number(compare, distance, years);
        code.slow(is_not_below);
    }
    put_operand(code, ip->c, part, type_int, value_word::inline16);
    code.take_next();
}

}  // namespace

void add_moments(emitter_table& table) {
#define ORDERED(type)                                                \
    add_comparison(table, op_eq_##type, type##_fields, is_equal);    \
    add_comparison(table, op_ne_##type, type##_fields, is_unequal);  \
    add_comparison(table, op_gt_##type, type##_fields, is_greater);  \
    add_comparison(table, op_ge_##type, type##_fields, is_not_less); \
    add_comparison(table, op_lt_##type, type##_fields, is_less);     \
    add_comparison(table, op_le_##type, type##_fields, is_not_greater);
    ORDERED(date)
    ORDERED(time)
#undef ORDERED
    struct date_part {
        std::u16string_view function;
        opcode load;
        std::int32_t place, first;
    };
    for (const date_part& each : {date_part{u"year", load_int, year_place, 1900},
                                  {u"month", load_byte, month_place, 1},
                                  {u"day", load_byte, day_place, 0}}) {
        const auto function = std::ranges::find(moment_functions(), each.function, &moment_function::name);
        table.add(
            function->run,
            [=](writer& code, const rt_instruction* ip) {
                write_date_part(code, ip, each.load, each.place, each.first);
            },
            may_come_back);
    }
}

}  // namespace engine::machine
