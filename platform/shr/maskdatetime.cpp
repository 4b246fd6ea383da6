// Dates and times through a mask. Any record can be shown, also one whose fields name no day.
#include <cstdlib>

#include "shr/maskcode.h"
#include "shr/wide.h"

namespace shr::mask {

namespace {

// Three letters are the short form of a name.
void write_named(writer& out, std::uint32_t number, std::u16string_view name, int letters) {
    // Up to two letters show the number, with the letters as its width: 5 is "5" for d and "05"
    // for dd.
    if (letters <= 2) return out.put_number(number, letters);
    out.put(letters == 3 ? name.substr(0, 3) : name);
}

void write_field(writer& out, char16_t field, int letters, const shr_datetime& value, bool has_halves) {
    // The record counts years from 1900 and months from 0, so year 126 and month 2 are March 2026.
    const auto full_year = static_cast<std::uint32_t>(std::abs(value.year + 1900));
    const bool is_morning = value.hour < 12;
    switch (field) {
        case day:
            return write_named(out, value.day, letters > 2 ? day_name(shr_date_day_number(&value)) : u"",
                               letters);
        case month: return write_named(out, value.month + 1u, month_name(value.month), letters);
        case year: return letters <= 2 ? out.put_number(full_year % 100, 2) : out.put_number(full_year, 4);
        // Hours 0 and 12 both give 12, and 13 gives (13 + 11) % 12 + 1 = 1.
        case hour: return out.put_number(has_halves ? (value.hour + 11u) % 12 + 1 : value.hour, letters);
        case minute: return out.put_number(value.minute, letters);
        case second: return out.put_number(value.second, letters);
        case fraction:
            // Cuts off, doesn't round: with three letters, 123456 / 1000 gives 123. The letters
            // must be 1 to 6 to stay within the table.
            return out.put_number(value.microsecond / static_cast<std::uint32_t>(power_of_ten[6 - letters]),
                                  letters);
        case half_of_day: return out.put({is_morning ? u"AM" : u"PM", static_cast<std::size_t>(letters)});
        default: return out.put({is_morning ? u"am" : u"pm", static_cast<std::size_t>(letters)});
    }
}

}  // namespace

void write_datetime(writer& out, const char16_t* compiled, const shr_datetime* record) {
    const std::u16string_view fields = section(compiled, record ? 0 : 1);
    // The whole section is searched first, because AM/PM usually stands behind the hour that it
    // changes.
    const bool has_halves = std::any_of(fields.begin(), fields.end(), [](char16_t unit) {
        return unit == half_of_day || unit == small_half_of_day;
    });
    for (std::size_t i = 0; i < fields.size(); ++i) {
        const char16_t unit = fields[i];
        // A field takes two units, its code and its number of letters, which ++i consumes. The
        // section for null must hold no field, since *record is read here.
        if (unit >= day && unit <= small_half_of_day)
            write_field(out, unit, fields[++i], *record, has_halves);
        else
            out.put_literal(unit);
    }
}

}  // namespace shr::mask
