// Dates and times: comparisons, and what a date consists of. All others are left to the steps.
#include <tuple>

#include "../opcodes.h"
#include "../translation/momentsteps.h"
#include "foundtexts.h"
#include "layouts.h"
#include "placeemitters.h"
#include "shr/datetime.h"
#include "shr/daynumbers.h"

namespace engine::machine {

namespace {

constexpr std::int32_t year_place = offsetof(shr_datetime, year), month_place = offsetof(shr_datetime, month),
                       day_place = offsetof(shr_datetime, day);

// Year, month and day, from the upper half down. They lie in the order year, day and month from the top.
void order_fields(writer& code, reg date) {
    code.shift(rotate, date, 16);
    code.shift(rotate_int, date, 8);
}
void compare_dates(writer& code, const rt_instruction* ip, bool needs_order) {
    const reg left = find_text(code, ip + 1), right = find_text(code, ip + 2), first = code.spare();
    code.emit(load, first, memory{left, year_place});
    if (!needs_order) return code.emit(compare, first, memory{right, year_place});
    const reg second = code.spare();
    code.emit(load, second, memory{right, year_place});
    for (reg each : {first, second}) order_fields(code, each);
    code.emit(compare, first, second);
}

reg seconds_of(writer& code, reg time, reg sixty) {
    constexpr std::int32_t hour_place = offsetof(shr_datetime, hour);
    const reg number = code.spare(), next = code.spare();
    code.emit(load_byte, number, memory{time, hour_place});
    for (std::int32_t place : {hour_place + 1, hour_place + 2}) {
        code.emit(multiply, number, sixty);
        code.emit(load_byte, next, memory{time, place});
        code.emit(add, number, next);
    }
    code.release(next);
    return number;
}
void compare_times(writer& code, const rt_instruction* ip, bool) {
    const reg left = find_text(code, ip + 1), right = find_text(code, ip + 2), sixty = code.spare();
    code.load_number(sixty, 60);
    const reg first = seconds_of(code, left, sixty);
    code.release(left);
    code.emit(compare, first, seconds_of(code, right, sixty));
}

// `compare_both` sets the processor's flags.
void add_comparison(emitter_table& table, std::uint16_t opcode, condition holds,
                    void (*compare_both)(writer&, const rt_instruction*, bool needs_order)) {
    const bool needs_order = holds != is_equal && holds != is_unequal;
    add_pair_comparison(
        table, *find_moment_comparison(opcode),
        [=](writer& code, const rt_instruction* ip) { compare_both(code, ip, needs_order); }, holds);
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

// The day before the month and the day of the month are less than this together.
constexpr std::int32_t most_days = 38;

void write_day_number(writer& code, const rt_instruction* ip) {
    constexpr std::int32_t seventh = 37;  // of 256, as far as that
    const reg date = find_text(code, ip + 1), month = code.spare(), day = code.spare(), other = code.spare();
    code.emit(load_int, month, memory{date, year_place});
    code.emit_number(compare, month, shr::months_with_start / 12);
    code.slow(is_not_below);
    code.emit_number(multiply, month, 12);
    code.emit(load_byte, other, memory{date, month_place});
    code.emit(add, month, other);
    code.emit_number(compare, month, shr::months_with_start);
    code.slow(is_not_below);
    code.emit(load_byte, day, memory{date, day_place});
    code.emit(test, day, day);
    code.slow(is_equal);
    code.load_number(other, reinterpret_cast<std::uint64_t>(shr::day_numbers_before.data()));
    code.emit(load_byte, month, memory{other, 0, month});
    code.emit(add, day, month);
    code.emit_number(compare, day, most_days);
    code.slow(is_not_below);
    code.emit(load, other, day);
    code.emit_number(multiply, other, seventh);
    code.shift(shift_right, other, 8);
    code.emit_number(multiply, other, 7);
    code.emit(subtract, day, other);
    code.emit_number(add, day, 1);
    put_operand(code, ip->c, day, type_int, value_word::inline16);
    code.take_next();
}

// To a day that every month has, in the same one, when the next instruction stores it.
void write_relative_date(writer& code, const rt_instruction* ip) {
    constexpr std::int32_t days = 28, no_day = 0xFFFFFF, years = 8100, months = 12;
    code.take_next();
    if (!ip->bits) return code.slow(always);
    const reg date = find_text(code, ip + 1), distance = code.number(ip->a), day = code.spare(),
              fields = code.spare();
    for (const auto& [load_part, place, end] :
         {std::tuple(load_int, year_place, years), std::tuple(load_byte, month_place, months)}) {
        code.emit(load_part, day, memory{date, place});
        code.emit_number(compare, day, end);
        code.slow(is_not_below);
    }
    code.emit(load_byte, day, memory{date, day_place});
    code.emit(test, day, day);
    code.slow(is_equal);
    code.emit(add, day, distance);
    code.emit(narrow(load_address), fields, memory{day, -1});
    code.emit_number(compare, fields, days);
    code.slow(is_not_below);
    code.shift(shift_left, day, 24);
    code.emit(load, fields, memory{date, year_place});
    code.emit_number(intersect, fields, no_day);
    code.emit(join, fields, day);
    code.shift(wide(shift_left), fields, 32);
    code.put_own_cell(ip->c);
    code.put_number(cell_of(ip->c), fields);
    code.store_number(memory{at_frame, cell_of(ip->c) + 8}, 0);
    code.put_type(ip->c, std::uint32_t{type_date} << 16 | value_word::heap);
    code.store_number(memory{at_frame, ip->c + group_place}, no_index);
}

}  // namespace

// Into the block that a variable has.
void write_moment_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    constexpr std::int32_t kind =
        value_flag::storage | value_flag::reference_mode | value_flag::array | value_flag::null;
    code.take_next();
    const memory record = place.find(code, ip).record;
    if (record.base != at_frame) return code.slow(always);
    const reg from = find_text(code, ip + 1), to = code.number(record.distance), part = code.spare();
    code.emit(load, part, flags_at(record.distance));
    code.emit_number(intersect, part, kind);
    code.emit_number(compare, part, value_word::heap & kind);
    code.slow(is_unequal);
    code.slow_if_nothing(to);
    code.emit(wide(load), part, memory{from});
    code.emit(wide(store), part, memory{to});
    code.emit(load, part, memory{from, 8});
    code.emit(store, part, memory{to, 8});
}

void add_moments(emitter_table& table) {
#define ORDERED(type)                                                    \
    add_comparison(table, op_eq_##type, is_equal, compare_##type##s);    \
    add_comparison(table, op_ne_##type, is_unequal, compare_##type##s);  \
    add_comparison(table, op_gt_##type, is_greater, compare_##type##s);  \
    add_comparison(table, op_ge_##type, is_not_less, compare_##type##s); \
    add_comparison(table, op_lt_##type, is_less, compare_##type##s);     \
    add_comparison(table, op_le_##type, is_not_greater, compare_##type##s);
    ORDERED(date)
    ORDERED(time)
#undef ORDERED
    struct date_part {
        std::u16string_view function;
        opcode load;
        std::int32_t place, first;
    };
    const auto add = [&](std::u16string_view function, emitter write) {
        table.add(std::ranges::find(moment_functions(), function, &moment_function::name)->run,
                  std::move(write), may_come_back);
    };
    add(u"daynumber", write_day_number);
    add(u"relativedate", write_relative_date);
    for (const date_part& each : {date_part{u"year", load_int, year_place, 1900},
                                  {u"month", load_byte, month_place, 1},
                                  {u"day", load_byte, day_place, 0}})
        add(each.function, [=](writer& code, const rt_instruction* ip) {
            write_date_part(code, ip, each.load, each.place, each.first);
        });
}

}  // namespace engine::machine
