// Writes dates and times through a mask. Any record can be shown, also one whose fields name no day.
#include <cstdlib>

#include "shr/texts/maskcode.h"
#include "shr/wide.h"

namespace shr::mask {

namespace {

// Other fields of a section that change how one field is written.
struct around {
    const country& names;
    // has_halves switches hours to the clock of 12, and has_day picks the form of a month's full
    // name.
    bool has_halves, has_day;
};

void write_field(writer& out, char16_t field, int letters, const shr_datetime& value, const around& its) {
    // The record counts years from 1900. A year below 0 loses its sign, because put_number takes
    // no negative numbers.
    const auto full_year = static_cast<std::uint32_t>(std::abs(value.year + 1900));
    const bool is_morning = value.hour < 12;
    switch (field) {
        case day: {
            if (letters <= 2) return out.put_number(value.day, letters);
            return out.put(
                (letters == 3 ? its.names.short_days : its.names.days)[shr_date_day_number(&value)]);
        }
        case month: {
            if (letters <= 2) return out.put_number(value.month + 1u, letters);
            const auto& names = letters == 3  ? its.names.short_months
                                : its.has_day ? its.names.months
                                              : its.names.months_alone;
            // Months count from 0. The remainder keeps the index inside the list for a month that
            // is out of range.
            return out.put(names[value.month % names.size()]);
        }
        case year: return letters <= 2 ? out.put_number(full_year % 100, 2) : out.put_number(full_year, 4);
        // With halves, hour 0 becomes 12, 12 stays 12 and 13 becomes 1.
        case hour: return out.put_number(its.has_halves ? (value.hour + 11u) % 12 + 1 : value.hour, letters);
        case minute: return out.put_number(value.minute, letters);
        case second: return out.put_number(value.second, letters);
        case fraction:
            // Cuts and doesn't round: 123456 microseconds with three letters are divided by 1000
            // and give 123.
            return out.put_number(value.microsecond / static_cast<std::uint32_t>(power_of_ten[6 - letters]),
                                  letters);
        // The number of letters serves as the length, so `a/p` shows just the first letter.
        case half_of_day: return out.put({is_morning ? u"AM" : u"PM", static_cast<std::size_t>(letters)});
        default: return out.put({is_morning ? u"am" : u"pm", static_cast<std::size_t>(letters)});
    }
}

}  // namespace

void write_datetime(writer& out, const char16_t* compiled, const shr_datetime* record) {
    const country& names = take_country(compiled);
    // The section for null was compiled without fields, so the loop below doesn't touch the
    // missing record. take_country must come first, as sections are counted from behind it.
    const std::u16string_view fields = section(compiled, record ? 0 : 1);
    const auto has = [&](char16_t unit) { return fields.find(unit) != fields.npos; };
    // The whole section is searched in advance, because an hour can stand before the am/pm that
    // changes it.
    const around its{names, has(half_of_day) || has(small_half_of_day), has(day)};
    for (std::size_t i = 0; i < fields.size(); ++i) {
        const char16_t unit = fields[i];
        // This range relies on the order of the codes in the enum. `++i` steps over the number of
        // letters, which would otherwise be written as text.
        if (unit >= day && unit <= small_half_of_day)
            write_field(out, unit, fields[++i], *record, its);
        else
            out.put_literal(unit);
    }
}

}  // namespace shr::mask
