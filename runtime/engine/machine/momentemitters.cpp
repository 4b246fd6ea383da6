// Dates and times: comparisons, and what a date consists of. All others are left to the steps.
#include <bit>

#include "../opcodes.h"
#include "../translation/steps/momentsteps.h"
#include "foundtexts.h"
#include "layouts.h"
#include "placeemitters.h"
#include "shr/datetime.h"
#include "shr/daynumbers.h"

namespace engine::machine {

namespace {

constexpr std::int32_t year_place = offsetof(shr_datetime, year), month_place = offsetof(shr_datetime, month),
                       day_place = offsetof(shr_datetime, day), hour_place = offsetof(shr_datetime, hour);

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
        [=](writer& code, const rt_instruction* ip) { compare_both(code, ip, needs_order); }, holds, goes_on);
}

// Leaves its day.
void expect_date(writer& code, reg moment, reg part) {
    constexpr std::int32_t no_date = 0x8001;
    code.emit(load_uint, part, memory{moment, year_place});
    code.emit_number(compare, part, no_date);
    code.slow(is_equal);
    code.emit(load_byte, part, memory{moment, day_place});
    code.emit(test, part, part);
    code.slow(is_equal);
}

// The number in a field, in which the first one is that.
void write_date_part(writer& code, const rt_instruction* ip, opcode load_part, std::int32_t place,
                     std::int32_t first) {
    constexpr std::int32_t years = 9000;  // from 1000 on
    const reg date = find_text(code, ip + 1), part = code.spare();
    expect_date(code, date, part);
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

// ---- days, by the numbers of their months (shr/daynumbers.h)

struct numbered_day {
    reg month, day;
};
numbered_day find_day(writer& code, reg date) {
    const reg month = code.spare(), day = code.spare();
    code.emit(load_byte, day, memory{date, month_place});
    code.emit_number(compare, day, 12);
    code.slow(is_not_below);
    code.emit(load_int, month, memory{date, year_place});
    code.emit_number(multiply, month, 12);
    code.emit(add, month, day);
    code.emit_number(compare, month, shr::months_with_start);
    code.slow(is_not_below);
    code.emit(load_byte, day, memory{date, day_place});
    code.emit(test, day, day);
    code.slow(is_equal);
    return {month, day};
}
reg load_months(writer& code) {
    const reg months = code.spare();
    code.load_pointer(months, shr::days_before_months.data());
    return months;
}
constexpr std::uint8_t by_month = std::countr_zero(sizeof(shr::days_before_months[0]));
constexpr std::int32_t next_month = sizeof(shr::days_before_months[0]);

// From 1900-01-01 on, which is 1.
reg count_days(writer& code, reg date, reg months) {
    const auto [month, day] = find_day(code, date);
    code.emit(add, day, memory{months, 0, month, by_month});
    code.release(month);
    return day;
}

// The day before the month and the day of the month are less than this together.
constexpr std::int32_t most_days = 38;

void write_day_number(writer& code, const rt_instruction* ip) {
    constexpr std::int32_t seventh = 37;  // of 256, as far as that
    const auto [month, day] = find_day(code, find_text(code, ip + 1));
    const reg other = code.spare();
    code.load_pointer(other, shr::day_numbers_before.data());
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

void write_days_after(writer& code, const rt_instruction* ip) {
    const reg from = find_text(code, ip + 1), to = find_text(code, ip + 2), months = load_months(code),
              first = count_days(code, from, months);
    code.release(from);
    const reg last = count_days(code, to, months);
    code.emit(subtract, last, first);
    put_operand(code, ip->c, last, type_long, value_word::inline32);
    code.take_next(2);
}

// ---- moments that are only looked at, and lie in their slots

// Microseconds and date in `first`; `time` is the rest of the record, if any.
void put_moment(writer& code, std::int32_t slot, std::uint16_t type, reg first, reg time = no_register) {
    const memory rest{at_frame, cell_of(slot) + hour_place};
    code.put_own_cell(slot);
    code.put_number(cell_of(slot), first);
    time == no_register ? code.store_number(rest, 0) : code.emit(store, time, rest);
    code.put_type(slot, std::uint32_t{type} << 16 | value_word::heap);
    code.store_number(memory{at_frame, slot + group_place}, no_index);
    learn_lent_text(code, slot);
}

constexpr std::uint8_t date_shift = 8 * year_place, month_shift = 8 * (month_place - year_place),
                       day_shift = 8 * (day_place - year_place);

// Makes the fields of the month's number and the day. `year` is used.
void join_fields(writer& code, reg month, reg day, reg year) {
    constexpr std::int32_t twelfth = 5462;  // of 2^16, as far as there are months
    code.emit(load, year, month);
    code.emit_number(multiply, year, twelfth);
    code.shift(shift_right, year, 16);
    code.emit_number(multiply, year, (12 << month_shift) - 1);
    code.shift(shift_left, month, month_shift);
    code.emit(subtract, month, year);
    code.shift(shift_left, day, day_shift);
    code.emit(join, month, day);
}

// Mostly to a day that every month has, in the same one.
void write_relative_date(writer& code, const rt_instruction* ip) {
    constexpr std::int32_t days = 28, no_day = (1 << day_shift) - 1;
    code.take_next();
    if (!ip->bits) return code.slow(always);
    const reg date = find_text(code, ip + 1), distance = code.number(ip->a);
    const auto [month, day] = find_day(code, date);
    const reg months = load_months(code), other = code.spare();
    const assembler::label is_elsewhere = code.new_label(), is_done = code.new_label();
    code.emit(add, day, distance);
    code.emit(narrow(load_address), other, memory{day, -1});
    code.emit_number(compare, other, days);
    code.jump(is_not_below, is_elsewhere);
    code.emit(load, month, memory{date, year_place});
    code.emit_number(intersect, month, no_day);
    code.shift(shift_left, day, day_shift);
    code.emit(join, month, day);
    code.jump(always, is_done);
    code.place(is_elsewhere);
    code.emit(add, other, memory{months, 0, month, by_month});
    code.emit_number(compare, other, shr::days_with_month);
    code.slow(is_not_below);
    code.emit(load, month, other);
    code.emit_number(multiply, month, shr::months_per_day);
    code.shift(shift_right, month, shr::months_per_day_shift);
    code.emit(compare, other, memory{months, next_month, month, by_month});
    code.emit_number(subtract_borrow, month, -1);
    code.emit(subtract, other, memory{months, 0, month, by_month});
    code.emit(narrow(load_address), day, memory{other, 1});
    join_fields(code, month, day, other);
    code.place(is_done);
    code.shift(wide(shift_left), month, date_shift);
    put_moment(code, ip->c, type_date, month);
}

// Of year, month and day.
void write_date(writer& code, const rt_instruction* ip) {
    constexpr std::int32_t first_year = 1900;
    code.take_next();
    if (!ip->bits) return code.slow(always);
    const auto take = [&](reg to, std::int32_t place, std::int32_t first) {
        const reg number = code.number(place);
        code.emit(narrow(load_address), to, memory{number, -first});
        code.release(number);
    };
    const reg month = code.spare(), day = code.spare(), other = code.spare(), months = load_months(code);
    take(month, ip->a, first_year);
    take(other, ip->b, 1);
    take(day, ip[1].a, 1);
    for (const auto& [part, end] :
         {std::pair(month, std::int32_t{shr::months_with_start / 12}), std::pair(other, 12)}) {
        code.emit_number(compare, part, end);
        code.slow(is_not_below);
    }
    code.emit_number(multiply, month, 12);
    code.emit(add, month, other);
    code.emit(load, other, memory{months, next_month, month, by_month});
    code.emit(subtract, other, memory{months, 0, month, by_month});
    code.emit(compare, day, other);
    code.slow(is_not_below);
    code.emit_number(add, day, 1);
    join_fields(code, month, day, other);
    code.shift(wide(shift_left), month, date_shift);
    put_moment(code, ip->c, type_date, month);
}

// ---- halves of moments

// Year, month and day of a record that has them.
reg load_date(writer& code, reg moment) {
    const reg date = code.spare();
    expect_date(code, moment, date);
    code.emit(load, date, memory{moment, year_place});
    return date;
}
// Hour, minute and second of a record whose time exists. Added to a part that is too large, the border gives
// its highest bit.
reg load_time(writer& code, reg moment) {
    constexpr std::int32_t border = (128 - 24) | (128 - 60) << 8 | (128 - 60) << 16, highest = 0x808080,
                           all = 0xFFFFFF, microseconds = 1000000;
    const reg time = code.spare(), sum = code.spare();
    code.emit(load, time, memory{moment, hour_place});
    code.emit_number(intersect, time, all);
    code.emit(narrow(load_address), sum, memory{time, border});
    code.emit(join, sum, time);
    code.emit_number(test, sum, highest);
    code.slow(is_unequal);
    code.emit_number(compare, memory{moment}, microseconds);
    code.slow(is_not_below);
    code.release(sum);
    return time;
}

void write_time_part(writer& code, const rt_instruction* ip, std::uint8_t shift) {
    const reg time = load_time(code, find_text(code, ip + 1));
    if (shift) code.shift(shift_right, time, shift);
    code.emit_number(intersect, time, UINT8_MAX);
    put_operand(code, ip->c, time, type_int, value_word::inline16);
    code.take_next();
}

void write_seconds_after(writer& code, const rt_instruction* ip) {
    const reg from = find_text(code, ip + 1), to = find_text(code, ip + 2);
    for (reg each : {from, to}) code.release(load_time(code, each));
    const reg sixty = code.spare();
    code.load_number(sixty, 60);
    const reg first = seconds_of(code, from, sixty), last = seconds_of(code, to, sixty);
    code.emit(subtract, last, first);
    put_operand(code, ip->c, last, type_long, value_word::inline32);
    code.take_next(2);
}

void write_date_of(writer& code, const rt_instruction* ip) {
    code.take_next();
    if (!ip->bits) return code.slow(always);
    const reg date = load_date(code, find_text(code, ip + 1));
    code.shift(wide(shift_left), date, date_shift);
    put_moment(code, ip->c, type_date, date);
}

void write_time_of(writer& code, const rt_instruction* ip) {
    code.take_next();
    if (!ip->bits) return code.slow(always);
    const reg from = find_text(code, ip + 1), time = load_time(code, from), microsecond = code.spare();
    code.emit(load, microsecond, memory{from});
    put_moment(code, ip->c, type_time, microsecond, time);
}

void write_joined(writer& code, const rt_instruction* ip) {
    code.take_next(2);
    if (!ip->bits) return code.slow(always);
    const reg date = load_date(code, find_text(code, ip + 1)), from = find_text(code, ip + 2),
              time = load_time(code, from), microsecond = code.spare();
    code.shift(wide(shift_left), date, date_shift);
    code.emit(load, microsecond, memory{from});
    code.emit(wide(join), date, microsecond);
    put_moment(code, ip->c, type_datetime, date, time);
}

}  // namespace

// Into the block that a variable has.
void write_moment_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    code.take_next();
    const memory record = place.find(code, ip).record;
    if (record.base != at_frame) return code.slow(always);
    const reg from = find_text(code, ip + 1), to = code.number(record.distance), part = code.spare();
    slow_unless_own_block(code, record, part);
    code.slow_if_nothing(to);
    code.emit(wide(load), part, memory{from});
    code.emit(wide(store), part, memory{to});
    code.emit(load, part, memory{from, 8});
    code.emit(store, part, memory{to, 8});
}

static void add_by_name(emitter_table& table, std::u16string_view function, emitter write,
                        std::string_view takes = {}) {
    const auto is_meant = [&](const moment_function& each) {
        return each.name == function && (takes.empty() || each.takes == takes);
    };
    const auto called = std::ranges::find_if(moment_functions(), is_meant);
    // Those that make moments may have to make blocks for them.
    table.add(called->run, std::move(write), is_moment(called->result) ? may_come_back : goes_on);
}

static void add_parts(emitter_table& table) {
    struct date_part {
        std::u16string_view function;
        opcode load;
        std::int32_t place, first;
    };
    for (const date_part& each : {date_part{u"year", load_int, year_place, 1900},
                                  {u"month", load_byte, month_place, 1},
                                  {u"day", load_byte, day_place, 0}})
        add_by_name(table, each.function, [=](writer& code, const rt_instruction* ip) {
            write_date_part(code, ip, each.load, each.place, each.first);
        });
    std::uint8_t shift = 0;
    for (std::u16string_view function : {u"hour", u"minute", u"second"}) {
        add_by_name(table, function,
                    [=](writer& code, const rt_instruction* ip) { write_time_part(code, ip, shift); });
        shift += 8;
    }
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
    add_parts(table);
    add_by_name(table, u"daynumber", write_day_number);
    add_by_name(table, u"daysafter", write_days_after);
    add_by_name(table, u"relativedate", write_relative_date);
    add_by_name(table, u"secondsafter", write_seconds_after);
    add_by_name(table, u"datetime", write_joined);
    add_by_name(table, u"date", write_date_of, "m");
    add_by_name(table, u"time", write_time_of, "m");
    add_by_name(table, u"date", write_date, "nnn");
}

}  // namespace engine::machine
